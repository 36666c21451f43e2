#include <pthread.h>
#include <sys/prctl.h>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <optional>
#include <utility>

#include "desktop.h"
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

}  // namespace

int MessageBoxW(HWND owner, const char16_t* text, const char16_t* title, UINT type) {
    constexpr UINT buttonMask = 0xF, iconMask = 0xF0;
    const UINT icon = type & iconMask;
    const bool justTells = (type & buttonMask) == MB_OK, asksYesNo = (type & buttonMask) == MB_YESNO;
    if (testAnswer) {
        testTexts.emplace_back(text);
        return *testAnswer;
    }

    // Whoever started the program from a terminal reads it there, even when no box can be shown.
    const std::string message = Utf16ToUtf8(text), caption = Utf16ToUtf8(title ? title : u"");
    std::fprintf(stderr, "%s: %s\n", caption.c_str(), message.c_str());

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
