#include <pthread.h>
#include <sys/prctl.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <optional>
#include <utility>

#include "desktop.h"
#include "launch.h"
#include "modules.h"
#include "testing.h"
#include "unicode.h"

// Message boxes: shown by the desktop, or answered by a test.
namespace win {

namespace {

std::optional<int> testAnswer;
std::vector<std::u16string> testTexts;

// Nobody reads events while a box stands, so the signals that would ask the program to quit end it at once. SDL shows
// the box from a child process, which must not outlive the program.
class OpenBox {
public:
    OpenBox() {
        [[maybe_unused]] static const int registered = pthread_atfork(nullptr, nullptr, [] {
            if (isOpen_) prctl(PR_SET_PDEATHSIG, SIGKILL);
        });
        isOpen_ = true;
        for (auto& [number, before] : signals_) {
            sigaction(number, nullptr, &before);
            if (before.sa_handler != SIG_IGN) std::signal(number, SIG_DFL);
        }
    }
    ~OpenBox() {
        for (const auto& [number, before] : signals_) sigaction(number, &before, nullptr);
        isOpen_ = false;
    }
    OpenBox(const OpenBox&) = delete;
    OpenBox& operator=(const OpenBox&) = delete;

private:
    static inline std::atomic<bool> isOpen_ = false;
    std::pair<int, struct sigaction> signals_[2] = {{SIGINT, {}}, {SIGTERM, {}}};
};

// How wide SDL draws a character, in halves of a Chinese one.
int ColumnsOf(char16_t unit) {
    constexpr char16_t firstWide = 0x1100, firstLowSurrogate = 0xDC00, lastLowSurrogate = 0xDFFF;
    if (unit == u'\r' || (unit >= firstLowSurrogate && unit <= lastLowSurrogate)) return 0;
    return unit >= firstWide ? 2 : 1;
}

}  // namespace

std::u16string BreakLongLines(std::u16string_view text) {
    constexpr int longestLine = 72;
    std::u16string broken;
    while (!text.empty()) {
        size_t length = 0;
        for (int columns = 0; length < text.size() && text[length] != u'\n'; ++length) {
            columns += ColumnsOf(text[length]);
            if (columns > longestLine) break;
        }
        const bool fits = length == text.size() || text[length] == u'\n';
        const size_t blank = text.rfind(u' ', length);
        if (fits) {
            length = std::min(length + 1, text.size());
        } else if (blank != text.npos && blank >= length / 2) {
            length = blank + 1;
        }
        broken.append(text.substr(0, length));
        if (!fits) broken += u'\n';
        text.remove_prefix(length);
    }
    return broken;
}

int MessageBoxW(HWND owner, const char16_t* text, const char16_t* title, UINT type) {
    constexpr UINT buttonMask = 0xF, iconMask = 0xF0;
    const UINT icon = type & iconMask;
    const bool justTells = (type & buttonMask) == MB_OK, asksYesNo = (type & buttonMask) == MB_YESNO;
    if (testAnswer) {
        testTexts.emplace_back(text);
        return *testAnswer;
    }

    // Whoever started the program from a terminal reads it there, even when no box can be shown.
    const std::string caption = Utf16ToUtf8(title ? title : u""), message = Utf16ToUtf8(BreakLongLines(text));
    std::fprintf(stderr, "%s: %s\n", TerminalText(title ? title : u"").c_str(), TerminalText(text).c_str());

    const SDL_MessageBoxButtonData buttons[] = {
        {SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, asksYesNo ? IDYES : IDOK, asksYesNo ? "Yes" : "OK"},
        {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, asksYesNo ? IDNO : IDCANCEL, asksYesNo ? "No" : "Cancel"},
    };
    const SDL_MessageBoxData box = {
        .flags = icon == MB_ICONERROR     ? SDL_MESSAGEBOX_ERROR
                 : icon == MB_ICONWARNING ? SDL_MESSAGEBOX_WARNING
                                          : SDL_MESSAGEBOX_INFORMATION,
        .window = IsOwn(owner) ? owner->native : nullptr,
        .title = caption.c_str(),
        .message = message.c_str(),
        .numbuttons = justTells ? 1 : 2,
        .buttons = buttons,
        .colorScheme = nullptr,
    };
    constexpr int closed = -1;
    int answer = closed;
    if (StartDesktop() && HasScreen()) {
        const OpenBox open;
        SDL_ShowMessageBox(&box, &answer);
    }
    return answer == closed ? buttons[box.numbuttons - 1].buttonid : answer;
}

void testing::AnswerMessageBoxes(int answer) { testAnswer = answer; }
std::vector<std::u16string> testing::TakeMessageBoxes() { return std::exchange(testTexts, {}); }

static const Export exports[] = {{"MessageBoxW", MessageBoxW}};
extern const ExportTable messageBoxExports{"user32.dll", exports};

}  // namespace win
