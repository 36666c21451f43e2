#include "DebugWindow.h"

#include <cstdio>
#include <set>

#include "Escapes.h"
#include "RunState.h"
#include "Terminal.h"

namespace {

constexpr size_t mostKeptBytes = 1 << 20, mostKeptHints = 1000;

bool isOpen = false;
std::string keptText;
std::set<std::string> shownHints;

}  // namespace

void OpenDebugWindow() { isOpen = true; }
bool IsDebugWindowOpen() { return isOpen; }

void CloseDebugWindow() {
    isOpen = false;
    keptText.clear();
    shownHints.clear();
}

void AddDebugText(std::string_view line) {
    if (!isOpen) return;
    if (line.ends_with('\n')) line.remove_suffix(1);
    const std::string whole = DecodeEscapedBackslashes(line) + '\n';
    std::fputs(TerminalText(whole).c_str(), stdout);
    std::fflush(stdout);

    keptText += whole;
    if (keptText.size() > mostKeptBytes)
        keptText.erase(0, keptText.find('\n', keptText.size() - mostKeptBytes / 2) + 1);
}

void AddTestPlayHint(const std::string& line) {
    if (!isOpen || !TestPlayMode()) return;
    if (shownHints.size() >= mostKeptHints) shownHints.clear();
    if (shownHints.insert(line).second) AddDebugText(line);
}

const std::string& GetDebugText() { return keptText; }
