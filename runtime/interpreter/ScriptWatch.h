#pragma once

#include <memory>

// Watches a script that is to finish what it has begun. Like a WaitingInterpreter it shares a note with the
// interpreter, which may be copied, moved or destroyed. A default one watches nobody.
class ScriptWatch {
public:
    // Whether the script was ended from outside, or lost with its page or its map, before it came to its end.
    bool IsCutShort() const { return note_ && !note_->ended && note_.use_count() == 1; }

private:
    friend struct Game_Interpreter;
    struct Note {
        bool ended = false;
    };
    std::shared_ptr<Note> note_;
};
