#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <vector>

#include "d3d11_types.h"

// What tests may do to the graphics card. Methods fail through FailCall, by names like "ID3D11Device::CreateTexture2D";
// HideFunction takes "CreateDXGIFactory2" and its kin away.
namespace win::testing {

struct TestAdapter {
    std::u16string description;
    size_t videoMemory = 0;
    std::vector<size_t> monitors;  // its outputs, as positions in the list of SetMonitors
};

struct GraphicsSwitches {
    // These three count until the card is first asked for.
    bool allowSoftwareOpenGl = false;  // as ALLOW_SOFTWARE_GL=1 does for the real program
    bool reportOpenGlErrors = false;   // each as it happens, and in the driver's words
    bool skipSelfCheck = false;        // for a driver that is told to draw nothing

    int largestTexture = 0;                     // in texels a side; 0 leaves it to the driver
    std::vector<GUID> hiddenInterfaces;         // such as IID_IDXGIFactory6: QueryInterface doesn't find them
    std::map<DXGI_FORMAT, UINT> formatSupport;  // the only D3D11_FORMAT_SUPPORT_ bits that these formats may have
    D3D_FEATURE_LEVEL highestFeatureLevel = D3D_FEATURE_LEVEL_11_1;
    std::vector<TestAdapter> adapters;  // in place of the card's own, which has all monitors
};
inline GraphicsSwitches graphics;

struct GraphicsCounts {
    int liveObjects = 0;  // interfaces of either Direct3D, and the textures, buffers and shaders behind them
    // Since the process began:
    int creations = 0;  // of such objects
    int draws = 0;      // that reached OpenGL
    int compiles = 0;   // of a shader, or a link of a program
    int readBacks = 0;
    int presents = 0;
};
GraphicsCounts CountGraphics();

// The errors of OpenGL, and the calls that the layer dropped, since the last time.
std::vector<std::string> TakeGraphicsErrors();

}  // namespace win::testing
