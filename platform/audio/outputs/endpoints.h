#pragma once

#include "wasapi.h"

namespace win {

// Calls every notification client that is registered.
void TellDefaultDeviceChanged(EDataFlow flow, ERole role);

}  // namespace win
