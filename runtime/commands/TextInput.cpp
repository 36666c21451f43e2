#include "TextInput.h"

#include <algorithm>
#include <optional>

#include "Commands.h"
#include "Escapes.h"
#include "Game_System.h"
#include "GlyphCache.h"
#include "QzColor.h"
#include "QzFont.h"
#include "QzGraphics.h"
#include "QzKeyInput.h"
#include "ScreenMetrics.h"
#include "Strings.h"

namespace {

constexpr int shortestField = 4, longestField = 5000;  // bytes
constexpr int entered = 0, cancelled = -1;

struct TextBox {
    int handle;
    int32_t target;
    EventPosition owner;
    WaitingInterpreter waitingInterpreter;
};
std::optional<TextBox> box;

// The library draws its fields in its default font.
void UseInputFont() {
    constexpr int largestSize = 400;
    constexpr qz::FontType types[] = {qz::QZ_FONTTYPE_NORMAL, qz::QZ_FONTTYPE_ANTIALIASING, qz::QZ_FONTTYPE_EDGE,
                                      qz::QZ_FONTTYPE_ANTIALIASING_EDGE};
    const std::string& face = gameSystem.inputBoxFace.empty() ? glyphCache.faces[0] : gameSystem.inputBoxFace;
    qz::SetDefaultFontName(face.c_str(), qz::charSet::utf8);
    qz::SetDefaultFontSize(std::clamp(gameSystem.fontSize, 1, largestSize) * ScreenScale());
    qz::SetDefaultFontType(types[gameSystem.textInputSmoothing & 3]);
}

void CloseTextBox() {
    qz::ReleaseKeyInputHandle(box->handle);
    qz::SetImeRequested(false);
    box->waitingInterpreter.Release();
    box.reset();
}

}  // namespace

void ExecTextInputCommand(Game_Interpreter& interpreter, const TextInputArguments& input) {
    // The text box opens a frame later, so that the key which led here isn't typed.
    if (box || !interpreter.IsRetry()) return interpreter.RetryNextFrame();
    const std::string initial = PlainTextOf(ExpandText(input.initial));
    if (!IsStringVariable(input.target)) return WriteStringVariable(input.target, initial);  // which reports it

    const int length = std::clamp(input.length, shortestField, longestField);
    const int handle = qz::CreateKeyInputHandle(length, {.cancelAllowed = input.cancelAllowed != 0});
    gameSystem.textInputResult = cancelled;
    if (handle < 0) return;
    qz::SetImeRequested(true);
    qz::ReplaceKeyInputTextNarrow(CutToBytes(initial, length), handle);
    qz::ActivateKeyInputHandle(handle);
    box = TextBox{handle, input.target, runningEventPosition, interpreter.WaitForWindow()};
}

void UpdateTextInput() {
    if (!box) return;
    const int status = qz::GetKeyInputStatus(box->handle);
    if (box->waitingInterpreter.IsGone() || status < 0) return CloseTextBox();
    std::string text;
    qz::CopyKeyInputText(text, box->handle);
    WriteStringVariable(box->target, std::move(text), box->owner);
    if (status == qz::keyInputStatus::editing) return;
    gameSystem.textInputResult = status == qz::keyInputStatus::finished ? entered : cancelled;
    CloseTextBox();
}

void DrawTextInput() {
    if (!box) return;
    const uint32_t white = qz::PackScreenColor(255, 255, 255), black = qz::PackScreenColor(0, 0, 0);
    UseInputFont();
    qz::SetKeyInputPalette({.text = white, .cursor = white, .textEdge = black});
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
    qz::SetBrightColor(255, 255, 255);
    qz::DrawKeyInputHandle(gameSystem.textInputX * ScreenScale(), gameSystem.textInputY * ScreenScale(), box->handle);
}

bool IsTextInputOpen() { return box.has_value(); }
