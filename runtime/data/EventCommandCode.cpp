#include "EventCommandCode.h"

#include <algorithm>

int CommandLayout::Count(Kind kind) const {
    return static_cast<int>(std::ranges::count(arguments, kind, &Argument::kind));
}

std::span<const CommandLayout> CommandLayouts() {
    using Kind = CommandLayout::Kind;
    static const CommandLayout layouts[] = {
#define COMMAND(name, code, arguments) {EventCommandCode::name, #name, {arguments}},
#define NUMBER(name) {Kind::Number, #name},
#define VALUE(name) {Kind::Value, #name},
#define NUMBERS(name) {Kind::Numbers, #name},
#define TEXT(name) {Kind::Text, #name},
#define TEXTS(name) {Kind::Texts, #name},
#define ROUTE(name) {Kind::Route, #name},
#include "layouts/All.inc"
    };
    return layouts;
}
