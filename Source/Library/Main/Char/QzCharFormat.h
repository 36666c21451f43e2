#pragma once

#include <string>

namespace qz {

// The text of a floating-point conversion (one of "eEfgGaA") without sign and padding. The value is not negative, but
// may be NaN; a precision below 0 means 6. The digits are those that plain double arithmetic gives, one after the
// other.
std::string FormatFloatText(double value, char conversion, int precision, bool alternate);

}  // namespace qz
