#include "QzGraphicsBackEnd.h"

// The list of back ends for graphics devices.
namespace qz {

// None yet: software draws.
std::span<GraphicsBackEnd* const> GetDeviceBackEnds() { return {}; }

}  // namespace qz
