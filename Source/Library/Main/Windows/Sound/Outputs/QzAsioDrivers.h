#pragma once

#include <string>
#include <vector>

#include "types.h"

// The ASIO drivers that the registry lists.
namespace qz {

struct AsioDriverEntry {
    win::GUID classId;
    std::u16string name;  // its description, or else the name of its key
};

bool CanListAsioDrivers();  // the system has the functions that it takes

// Up to 32, whose files exist. Logs each step.
std::vector<AsioDriverEntry> ListAsioDrivers();

}  // namespace qz
