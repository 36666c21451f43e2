#pragma once

#include "../../../platform/include/types.h"

namespace qz {

using win::GUID;
using win::POINT;
using win::RECT;
using win::SIZE;

struct DateData {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    bool operator==(const DateData&) const = default;
};

}  // namespace qz
