#pragma once

#include "QzLog.h"

namespace qz {

// Ends a step of an output's start: it logs the message and gives false.
inline bool FailStep(std::u16string_view message) {
    AddErrorLogTextUtf16(message);
    return false;
}

}  // namespace qz
