#pragma once

#include <optional>
#include <span>
#include <vector>

#include "QzD3D11Ptr.h"
#include "QzGraphicsTypes.h"
#include "QzShaderPacks.h"

// The library's own shaders on the device. docs/shaders.md lists the slots of each pack.
namespace qz {

using ShaderCode = std::span<const uint8_t>;

// A table of shaders with their objects, each made when it is first asked for. The objects are released with the
// device; the code stays until the back end stops.
class D3D11ShaderPack {
public:
    constexpr D3D11ShaderPack(const std::string_view& pack, size_t count) : pack_(pack), count_(count) {}

    bool Unpack();                 // true also when that has happened; any thread may call it
    ShaderCode Code(size_t slot);  // empty for an absent shader, and when the pack can't be unpacked

    // Null when there is no code, or the device refuses it.
    win::ID3D11VertexShader* VertexShader(size_t slot) { return Find(vertexShaders_, slot); }
    win::ID3D11PixelShader* PixelShader(size_t slot) { return Find(pixelShaders_, slot); }

    // For all packs that are unpacked.
    static void ReleaseAllObjects();
    static void FreeAll();

private:
    template <class Shader>
    Shader* Find(std::vector<D3D11Ptr<Shader>>& objects, size_t slot) {
        if (slot < objects.size() && objects[slot]) return objects[slot];
        const ShaderCode code = Code(slot);
        if (code.empty()) return nullptr;
        objects.resize(count_);
        objects[slot].Create(code.data(), code.size());
        return objects[slot];
    }

    const std::string_view& pack_;
    const size_t count_;
    std::optional<ShaderTable> table_;
    std::vector<D3D11Ptr<win::ID3D11VertexShader>> vertexShaders_;
    std::vector<D3D11Ptr<win::ID3D11PixelShader>> pixelShaders_;
};

// Where the groups of the base pack begin.
namespace d3d11BaseSlot {
inline constexpr size_t draw = 0, shape = 7, graph = 21;
inline constexpr size_t mask = 245, reversedMask = 246, graphMask = 247, reversedGraphMask = 251;
inline constexpr size_t copyVertices = 255, copyEightCoordinates = 256, copyPixels = 257;
}  // namespace d3d11BaseSlot

// All written by QzD3D11Shaders.cpp.
extern D3D11ShaderPack d3d11BaseShaders;
extern D3D11ShaderPack d3d11ChannelMixShaders;
extern std::optional<ShaderArchive> d3d11FilterShaders;

bool D3D11_UnpackShaderCode();   // of the three above; true also when that has happened
void D3D11_ReleaseShaderCode();  // of every pack

int D3D11_CreateBaseShaders();   // 0, or -1 with the reason in the log
int D3D11_ReleaseBaseShaders();  // and those of every other pack; -1 without a device

// Make a shader of each code in turn; an empty code leaves its shader null. 0, or -1 - i when entry i fails.
int D3D11_CreateVertexShaders(std::span<const ShaderCode> codes, std::span<D3D11Ptr<win::ID3D11VertexShader>> shaders);
int D3D11_CreatePixelShaderList(std::span<const ShaderCode> codes, std::span<D3D11Ptr<win::ID3D11PixelShader>> shaders);

// Shaders test for "greater" by themselves. Another function needs the variant that reads it from the constants.
constexpr bool D3D11_NeedsAlphaTestVariant(bool testsAlpha, int function) {
    return testsAlpha && function != comparison::greater;
}

}  // namespace qz
