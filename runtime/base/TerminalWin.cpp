#include "Terminal.h"
#include "TextConvert.h"
#include "launch.h"

std::string TerminalText(std::string_view text) { return win::TerminalText(Utf8ToWide(text)); }
