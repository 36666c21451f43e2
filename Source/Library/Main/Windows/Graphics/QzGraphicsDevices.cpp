#include "QzGraphicsBackEnd.h"

namespace qz {

// None yet: software draws.
std::span<GraphicsBackEnd* const> GetDeviceBackEnds() { return {}; }

}  // namespace qz
