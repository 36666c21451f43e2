#pragma once

#include <array>
#include <string>
#include <string_view>

// Telling the player, and the game's author, that something is wrong. All texts are UTF-8.

// An error of the running game.
struct ErrorReport {
    std::array<std::string, 3> lines;

    std::string Text() const;  // the lines that aren't empty, with line feeds between them
};

// Shows the error over the game and returns when the player has dismissed it; the game goes on. Window messages are
// pumped meanwhile, but no frame runs.
void ShowErrorBox(std::string first, std::string second = {}, std::string third = {});

// While one lives, only the first few errors are shown: work on thousands of things would else report one fault for
// each.
class ErrorBoxLimit {
public:
    static constexpr int boxes = 5;

    ErrorBoxLimit();
    ErrorBoxLimit(const ErrorBoxLimit&) = delete;
    ~ErrorBoxLimit();

    bool IsReached() const;
};

const ErrorReport& LastError();  // of this run; empty before the first

// Who shows the errors. Without a handler they go to the terminal.
using ErrorHandler = void (*)(const ErrorReport& report);
void SetErrorHandler(ErrorHandler handler);

// Message boxes of the system, for when the game can't draw or mustn't imitate them. A message goes to the terminal
// too.
void ShowSystemMessage(std::string_view title, std::string_view text);
bool AskYesOrNo(std::string_view title, std::string_view question);
