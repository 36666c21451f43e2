#include "ErrorReport.h"

#include <cstdio>

#include "Terminal.h"

namespace {

ErrorHandler errorHandler = nullptr;
ErrorReport lastError;
int limits = 0, boxesLeft = 0;

}  // namespace

std::string ErrorReport::Text() const {
    std::string text;
    for (const std::string& line : lines) {
        if (line.empty()) continue;
        if (!text.empty() && !text.ends_with('\n')) text += '\n';
        text += line;
    }
    return text;
}

ErrorBoxLimit::ErrorBoxLimit() {
    if (limits++ == 0) boxesLeft = boxes;
}

ErrorBoxLimit::~ErrorBoxLimit() { --limits; }

bool ErrorBoxLimit::IsReached() const { return boxesLeft == 0; }

const ErrorReport& LastError() { return lastError; }

void SetErrorHandler(ErrorHandler handler) { errorHandler = handler; }

void ShowErrorBox(std::string first, std::string second, std::string third) {
    if (limits > 0) {
        if (boxesLeft == 0) return;
        --boxesLeft;
    }
    const ErrorReport report{{std::move(first), std::move(second), std::move(third)}};
    lastError = report;
    if (errorHandler) {
        errorHandler(report);
    } else {
        std::fprintf(stderr, "%s\n", TerminalText(report.Text()).c_str());
    }
}
