#pragma once

#include <optional>
#include <span>

#include "QzComPtr.h"
#include "QzDrawSetup.h"
#include "QzShaderPacks.h"
#include "d3d9.h"

// The shaders on a Direct3D 9 device: the library's own, which docs/shaders.md lists, and those of the program.
namespace qz {

// The packs that every device with shaders gets. They stay until the back end stops.
struct D3D9ShaderArchive {
    ShaderArchive base;
    ShaderTable channelMix;
    ShaderArchive filters;
};
extern std::optional<D3D9ShaderArchive> d3d9ShaderArchive;  // written by QzD3D9Shaders.cpp

bool D3D9_UnpackShaderArchive();  // true also when that has happened
void D3D9_ReleaseShaderArchive();

// Makes the base shaders. Where that can't be done, the fixed pipeline draws everything; the log tells which it is.
void D3D9_LoadBaseShaders();
void D3D9_ReleaseShaders();  // all of the library's
bool D3D9_UsesShaders();

// The object for a code in one of the library's packs, made when it is first asked for and released with the device.
// Null for an empty code, when the device refuses it, and while no shaders are used.
win::IDirect3DVertexShader9* D3D9_GetVertexShader(std::span<const uint8_t> code);
win::IDirect3DPixelShader9* D3D9_GetPixelShader(std::span<const uint8_t> code);

// Both are null while no shaders are used.
win::IDirect3DPixelShader9* D3D9_GetBasePixelShader(const DrawSettings& settings);
// The shader that ends a masked draw; without a channel, the one for the mask's own image.
win::IDirect3DPixelShader9* D3D9_GetMaskShader(std::optional<MaskChannel> channel, bool reversed);

void D3D9_SetNumberConstants();  // the few plain numbers that shaders find in their first register

struct D3D9ShaderObject : DeviceObject {
    ~D3D9ShaderObject() override;

    // One of the two.
    ComPtr<win::IDirect3DVertexShader9> vertexShader;
    ComPtr<win::IDirect3DPixelShader9> pixelShader;
    // If the code begins with a table of its constants: that table, and the number of its entries.
    std::span<const uint8_t> constantTable;
    uint32_t constantCount = 0;
};

// These return 0, or -1 on failure.
int D3D9_CreateShaderObject(ShaderRecord& shader);  // from its code; there are no geometry shaders
int D3D9State_SetUserVertexShader(int shader);      // a handle of that kind
int D3D9State_SetUserPixelShader(int shader);

}  // namespace qz
