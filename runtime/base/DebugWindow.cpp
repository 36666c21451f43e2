#include "DebugWindow.h"

#include <cstdio>

#include "Escapes.h"

namespace {

constexpr size_t mostKeptBytes = 1 << 20;

bool isOpen = false;
std::string keptText;

}  // namespace

void OpenDebugWindow() { isOpen = true; }
bool IsDebugWindowOpen() { return isOpen; }

void CloseDebugWindow() {
    isOpen = false;
    keptText.clear();
}

void AddDebugText(std::string_view line) {
    if (!isOpen) return;
    if (line.ends_with('\n')) line.remove_suffix(1);
    const std::string whole = DecodeEscapedBackslashes(line) + '\n';
    std::fputs(whole.c_str(), stdout);
    std::fflush(stdout);

    keptText += whole;
    if (keptText.size() > mostKeptBytes)
        keptText.erase(0, keptText.find('\n', keptText.size() - mostKeptBytes / 2) + 1);
}

const std::string& GetDebugText() { return keptText; }
