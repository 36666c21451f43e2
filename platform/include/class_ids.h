#pragma once

#include "com.h"

namespace win {

// Reads an id as the registry has it, "{7D0A5100-1A2B-3C4D-5E6F-0000000000A5}", in either letter case.
HRESULT CLSIDFromString(const char16_t* text, GUID* id);

}  // namespace win
