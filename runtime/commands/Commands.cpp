#include "Commands.h"

#include "BuiltinText.h"
#include "ControlCodes.h"
#include "Escapes.h"
#include "InterpreterClients.h"

namespace {

// Hands out a line's arguments in order. That they are there was checked when the list was decoded.
struct ArgumentReader {
    const EventCommand& command;
    size_t numbers = 0, texts = 0;

    int32_t Number() { return command.numbers[numbers++]; }
    const std::string& Text() { return command.texts[texts++]; }
    std::span<const int32_t> Numbers() const { return std::span(command.numbers).subspan(numbers); }
    std::span<const std::string> Texts() const { return std::span(command.texts).subspan(texts); }
};

std::string Expand(const std::string& text, bool valuesOnly) {
    return ExpandControlCodes(runningEventPosition, text, {.valuesOnly = valuesOnly});
}

// Only a MoveRoute walks one. With another command its author may wait for steps that never come.
void HintAtUnusedRoute(const EventCommand& command) {
    const CommandLayout& layout = CommandLayouts()[command.row];
    if (layout.Count(CommandLayout::Kind::Route) > 0) return;
    HintAtEvent(FormatBuiltinText(text::hintUnusedRoute, std::string(layout.name)));
}

}  // namespace

// Made from the same rows as the codes, so no command can lack its handler.
constexpr CommandHandler commandHandlers[] = {
#define COMMAND(name, code, arguments)                                \
    [](Game_Interpreter& interpreter, const EventCommand& command) {  \
        [[maybe_unused]] ArgumentReader next{command};                \
        if (!command.route.steps.empty()) HintAtUnusedRoute(command); \
        Exec##name##Command(interpreter, {command, arguments});       \
    },
#define NUMBER(name) next.Number(),
#define VALUE(name) ReadVariable(next.Number()),
#define NUMBERS(name) next.Numbers(),
#define TEXT(name) next.Text(),
#define TEXTS(name) next.Texts(),
#define ROUTE(name) command.route,
#include "layouts/All.inc"
};

std::string ExpandText(const std::string& text) { return Expand(text, false); }

std::string ExpandName(const std::string& text, bool valuesOnly) {
    return RevertArglessEscapes(Expand(text, valuesOnly));
}

std::string ReadAsText(int32_t id) {
    return IsStringVariable(id) ? ReadStringVariable(id) : std::to_string(ReadVariable(id));
}
