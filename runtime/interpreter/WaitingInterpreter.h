#pragma once

#include <cstdint>
#include <memory>
#include <optional>

// A window's hold on the interpreter that waits for it. Both share one small note and neither points at the other, so
// the interpreter may be copied, moved or destroyed meanwhile. A default one holds nobody.
class WaitingInterpreter {
public:
    // Lets the interpreter go on in its next run, and holds nobody afterwards.
    void Release() {
        if (note_) note_->released = true;
        note_.reset();
    }
    // The same for a choice: the interpreter puts `result` into the branch state of the line that asked.
    void Release(int32_t result) {
        if (note_) note_->result = result;
        Release();
    }

    explicit operator bool() const { return note_ != nullptr; }
    // Whether the interpreter was ended or destroyed while it waited; the window should then close.
    bool IsGone() const { return note_ && note_->interpreter.expired(); }

private:
    friend struct Game_Interpreter;
    struct Note {
        bool released = false;
        std::optional<int32_t> result;
        std::weak_ptr<void> interpreter;
    };
    std::shared_ptr<Note> note_;
};
