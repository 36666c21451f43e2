#include "ErrorReport.h"

#include <cstdio>

namespace {

ErrorHandler errorHandler = nullptr;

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

void SetErrorHandler(ErrorHandler handler) { errorHandler = handler; }

void ShowErrorBox(std::string first, std::string second, std::string third) {
    const ErrorReport report{{std::move(first), std::move(second), std::move(third)}};
    if (errorHandler) {
        errorHandler(report);
    } else {
        std::fprintf(stderr, "%s\n", report.Text().c_str());
    }
}
