// The system's message boxes.
#include "ErrorReport.h"
#include "QzWindow.h"
#include "TextConvert.h"
#include "user.h"

namespace {

int ShowBox(std::string_view title, std::string_view text, win::UINT type) {
    return win::MessageBoxW(qz::GetMainWindowHandle(), Utf8ToWide(text).c_str(), Utf8ToWide(title).c_str(), type);
}

}  // namespace

void ShowSystemMessage(std::string_view title, std::string_view text) {
    ShowBox(title, text, win::MB_OK | win::MB_ICONWARNING);
}

bool AskYesOrNo(std::string_view title, std::string_view question) {
    return ShowBox(title, question, win::MB_YESNO | win::MB_ICONQUESTION) == win::IDYES;
}
