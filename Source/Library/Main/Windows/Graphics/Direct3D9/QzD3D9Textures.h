#pragma once

#include <memory>
#include <vector>

#include "QzComPtr.h"
#include "QzDeviceBackEnd.h"
#include "d3d9.h"

// The textures of graphs on a Direct3D 9 device, and how pixels get into them. Each function that returns an int
// returns 0, or -1 with the reason in the log.
namespace qz {

struct D3D9TextureDescription {
    SIZE size;
    win::D3DFORMAT format{};
    int levels = 1;
    bool isCubeMap = false;
    bool isDynamic = false;  // is written often, and takes that directly
    bool isManaged = false;  // the same, through a copy that the device keeps; an Ex device and render targets don't
    bool isRenderTarget = false;
    // Of a render target that is no cube map. With several samples it has a depth buffer in any case.
    int samples = 0;
    win::DWORD sampleQuality = 0;
    int depthBits = 0;
    bool isShadowMap = false;  // only the log tells them apart
};

struct D3D9TextureRecord : DeviceTexture {
    ~D3D9TextureRecord() override;

    win::IDirect3DSurface9* Picture(int face, int level) const;  // null for one that it doesn't have
    // What a draw on that picture goes to.
    win::IDirect3DSurface9* Target(int face, int level) const {
        return multisample ? multisample.Get() : Picture(face, level);
    }

    D3D9TextureDescription description;  // as it was really made
    ComPtr<win::IDirect3DBaseTexture9> texture;
    std::vector<ComPtr<win::IDirect3DSurface9>> surfaces;  // face by face, each with its levels
    ComPtr<win::IDirect3DSurface9> multisample, depth;     // or null
};
inline const D3D9TextureRecord* D3D9_RecordOf(const DeviceTexture* texture) {
    return static_cast<const D3D9TextureRecord*>(texture);
}
inline win::IDirect3DBaseTexture9* D3D9_ObjectOf(const DeviceTexture* texture) {
    return texture ? D3D9_RecordOf(texture)->texture.Get() : nullptr;
}

// The first texture of a graph; null when it has none.
inline const D3D9TextureRecord* D3D9_FindTexture(const GraphRecord& graph) {
    return graph.source && !graph.source->parts.empty() ? D3D9_RecordOf(TextureOf(graph.source->parts.front()))
                                                        : nullptr;
}

// A render target is cleared. Null on failure, which it logs.
std::unique_ptr<D3D9TextureRecord> D3D9_CreateTexture(D3D9TextureDescription description);
std::unique_ptr<D3D9TextureRecord> D3D9_CreateSourceTexture(const GraphSource& source, const TexturePart& part);
win::D3DFORMAT D3D9_GetSourceFormat(const GraphSource& source);  // D3DFMT_UNKNOWN when the device has none

int D3D9_CreateShadowMapObjects(ShadowMapRecord& shadowMap);

int D3D9_UploadImageToTexture(const D3D9TextureRecord& texture, const TextureWrite& write);

// Copies, from the top left of a surface on the device, as much as the graph's image holds. -1 without a device.
int D3D9_CopyMovieFrameToGraph(win::IDirect3DSurface9& frame, const GraphRecord& graph);

}  // namespace qz
