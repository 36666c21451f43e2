// The system variables that hold strings, as docs/variables.md lists them.

#include <optional>

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "Escapes.h"
#include "GameFolder.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "GlyphCache.h"
#include "InterpreterClients.h"
#include "KeyCodes.h"
#include "QzSystem.h"
#include "RunState.h"
#include "Strings.h"
#include "SystemVariableTable.h"
#include "TextConvert.h"

namespace {

// The player is asked once in a run.
std::string ClipboardIfAllowed() {
    static const bool allowed =
        AskYesOrNo(GetBuiltinText(text::confirmTitle), GetBuiltinText(text::mayGameReadClipboard));
    const std::optional<std::u16string> text = allowed ? qz::GetClipboardText() : std::nullopt;
    return text ? ReplaceAll(WideToUtf8(*text), "\r", "") : "";
}

// From the event that was started to the one that it has called last.
std::string MainEventPath() {
    std::string path;
    const auto add = [&path](const EventPosition& at) {
        path += "[Ev" + std::to_string(at.eventId) + "/" + FormatBuiltinText(text::pathCommonEvent, at.commonEventId) +
                FormatBuiltinText(text::pathLine, at.line - 1);
    };
    for (const RunningList& caller : mainInterpreter.callers) add(caller.position);
    if (!mainInterpreter.IsIdle()) add(mainInterpreter.position);
    return path;
}

constexpr int player = -2;

#define READ(expression) []() -> std::string { return expression; }
#define WRITE(statements) [](std::string text) { statements; }
#define STORED(field) READ(field), WRITE(field = text)
#define PARTY(member) \
    READ(ReadCharacterGraphic(player - member).value_or("")), WRITE(WriteCharacterGraphic(player - member, text))
#define CHOICE(index) READ(screenState.windows.choiceTexts[index])
#define FONT(slot) READ(gameSystem.fontNames[slot]), WRITE(SetFontName(slot, RevertArglessEscapes(text)))

constexpr SystemVariable<std::string> strings[] = {
    {0, READ(KeyboardKeyName(gameSystem.keyConfig.keyboardCodes[0]))},
    {1, READ(KeyboardKeyName(gameSystem.keyConfig.keyboardCodes[1]))},
    {2, READ(KeyboardKeyName(gameSystem.keyConfig.keyboardCodes[2]))},
    {3, READ(PadButtonName(PadCodeOf(gameSystem.keyConfig.padMasks[0])))},
    {4, READ(PadButtonName(PadCodeOf(gameSystem.keyConfig.padMasks[1])))},
    {5, READ(PadButtonName(PadCodeOf(gameSystem.keyConfig.padMasks[2])))},

    {10, PARTY(0)},
    {11, PARTY(1)},
    {12, PARTY(2)},
    {13, PARTY(3)},
    {14, PARTY(4)},
    {15, PARTY(5)},

    {25, READ(screenState.windows.message.text)},
    {26, STORED(gameSystem.messages.prefix)},
    {27, STORED(gameSystem.messages.suffix)},
    {30, READ(gameSystem.panorama.text),
     WRITE(gameSystem.panorama.text = text; screenState.panoramaTextChanged = true)},
    {31, READ(gameSystem.fog.text), WRITE(gameSystem.fog.text = text; screenState.fogTextChanged = true)},
    {33, READ(gameSystem.bgmFileName)},
    {34, READ(gameSystem.bgsFileName)},

    {40, CHOICE(0)},
    {41, CHOICE(1)},
    {42, CHOICE(2)},
    {43, CHOICE(3)},
    {44, CHOICE(4)},
    {45, CHOICE(5)},
    {46, CHOICE(6)},
    {47, CHOICE(7)},
    {48, CHOICE(8)},
    {49, CHOICE(9)},

    {50, READ(DataFolder())},
    {51, READ(LastError().Text())},
    {52, MainEventPath},
    {53, ClipboardIfAllowed},
    {54, READ(runState.titleOverride), WRITE(runState.titleOverride = PlainTextOf(text))},

    {60, FONT(0)},
    {61, FONT(1)},
    {62, FONT(2)},
    {63, FONT(3)},
    {64, FONT(inputBoxFontSlot)},
};
static_assert(IsInOrder(strings));

}  // namespace

std::string ReadStringSystemVariable(int32_t number) { return ReadFromTable(strings, number); }

void WriteStringSystemVariable(int32_t number, const std::string& text) { WriteToTable(strings, number, text); }
