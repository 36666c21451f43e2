#include "QzD3D11BackEnd.h"
#include "QzD3D9BackEnd.h"

// The list of back ends for graphics devices.
namespace qz {

std::span<GraphicsBackEnd* const> GetDeviceBackEnds() {
    static GraphicsBackEnd* const backEnds[] = {&d3d11BackEnd, &d3d9BackEnd};
    return backEnds;
}

}  // namespace qz
