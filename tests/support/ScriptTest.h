#pragma once

#include <gmock/gmock.h>

#include "CommonEventData.h"
#include "EventStart.h"
#include "GameTest.h"
#include "Game_Variables.h"
#include "SaveDataStream.h"
#include "ScriptFlow.h"
#include "ScriptVariable.h"

// A game of nothing but scripts: no screen, and no frame besides the main interpreter's.
class ScriptTest : public GameTest {
protected:
    ScriptTest() { SetupMainInterpreter(mainInterpreter, true); }

    // Starts the script as the main event and runs its first frame.
    static void Play(const script::Script& lines, const EventPosition& owner = {}) {
        mainInterpreter.Start(lines, owner);
        Step();
    }
    static void Step(int frames = 1) {
        while (frames-- > 0) {
            frameCommandCount = 0;
            StartPendingEvent(mainInterpreter);
            RunInterpreter(mainInterpreter);
        }
    }

    static int AddCommonEvent(const script::Script& lines, std::string name = {}) {
        commonEvents.push_back({.name = std::move(name), .commands = lines});
        return static_cast<int>(commonEvents.size()) - 1;
    }

    // A script shows the way that it takes by leaving notes. Reading them wipes them.
    static script::Script Note(std::string text) { return script::Append(script::S(0), std::move(text)); }
    static std::string Notes() {
        std::string notes = ReadStringVariable(script::S(0));
        WriteStringVariable(script::S(0), {});
        return notes;
    }

    // Exactly one error box was shown, and it holds these words.
    static testing::AssertionResult Reported(const std::string& words) {
        const std::vector<std::string> errors = TakeErrors();
        if (errors.size() == 1 && errors[0].find(words) != std::string::npos) return testing::AssertionSuccess();
        return testing::AssertionFailure() << testing::PrintToString(errors);
    }
};

// The record as a save gives it back.
template <class Record>
Record ThroughASave(Record record) {
    SaveDataStream writer = SaveDataStream::Writer();
    Fields(writer, record);
    const std::vector<uint8_t> bytes = writer.TakeBytes();
    SaveDataStream reader = SaveDataStream::Reader(bytes);
    Record loaded{};
    Fields(reader, loaded);
    EXPECT_TRUE(reader.Good());
    EXPECT_EQ(reader.Remaining(), 0u);
    return loaded;
}
