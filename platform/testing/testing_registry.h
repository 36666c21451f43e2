#pragma once

#include <string_view>

#include "registry.h"

// What tests may do to the registry.
namespace win::testing {

// From now on the key has this value. The keys on the way are made where they are missing.
void SetRegistryValue(HKEY root, std::u16string_view path, std::u16string_view name, std::u16string_view text);

void ClearRegistry();

}  // namespace win::testing
