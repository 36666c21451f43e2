#pragma once

// What tests may do to the platform. None of it is used outside of tests.
namespace win::testing {

// The module, or the function whatever its module, is no longer found by the look-ups that follow.
void HideModule(const char* name);
void HideFunction(const char* name);

// The `call`-th call from now (1 is the next) of the function fails as it would on a real system, and with `times`
// the ones after it.
void FailCall(const char* function, int call = 1, int times = 1);

// Back to a system where everything works.
void Reset();

}  // namespace win::testing
