/*
 * Creates textures together with their surfaces, writes pixels into them, and takes them out of
 * the cached state when they are destroyed. Source textures and shadow maps both go through
 * D3D9_CreateTexture, which makes samples and depth first, then the texture, then fetches a
 * surface for each face and level. A step that fails drops the half-built record, and its
 * destructor cleans up what was made. Uploads lock managed and dynamic textures directly; the
 * others are written by way of a pooled staging object in system memory, which is released whether
 * or not the transfer succeeds.
 */
#include "QzD3D9Textures.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "QzD3D9BackEnd.h"
#include "QzD3D9Formats.h"
#include "QzD3D9Pools.h"
#include "QzLog.h"
#include "QzRect.h"
#include "QzTextureFormat.h"

namespace qz {

using namespace win;

namespace {

constexpr int cubeFaces = 6;

// A shadow map's own prefix takes the place of `owner`, so the two never appear together.
int LogFailure(const D3D9TextureDescription& description, const char16_t* step, const char16_t* owner = u"") {
    return AddErrorLogFormatUtf16(u"%s%sに失敗しました", description.isShadowMap ? u"シャドウマップ用" : owner, step);
}

// Works on the description inside the record, so that later readers see the sample settings that
// the surfaces were made with.
int CreateSamplesAndDepth(D3D9TextureRecord& record) {
    D3D9TextureDescription& description = record.description;
    const auto [width, height] = description.size;
    if (description.samples > 0)
        D3D9Obj_FitMultiSample(description.format, description.samples, description.sampleQuality);
    // A test of its own and not an else, so it covers a fit that ends at 0 samples as well as a
    // request for none.
    if (description.samples == 0) description.sampleQuality = 0;
    if (description.samples > 0 && FAILED(d3d9.device->CreateRenderTarget(
                                       width, height, description.format, description.samples,
                                       description.sampleQuality, false, record.multisample.Receive(), nullptr))) {
        return LogFailure(description, u"書き込み専用サーフェスの作成");
    }
    // Samples bring a depth surface even if no depth bits were asked for, because a depth buffer
    // has to match its target's sample type and quality. With 4 samples and 0 bits one is made
    // with 4 samples; with 0 and 24, one without multisampling; with 0 and 0, none.
    if (description.samples == 0 && description.depthBits == 0) return 0;
    if (FAILED(d3d9.device->CreateDepthStencilSurface(width, height, d3d9Formats.Depth(description.depthBits),
                                                      description.samples, description.sampleQuality, false,
                                                      record.depth.Receive(), nullptr))) {
        return LogFailure(description, u"深度サーフェスの作成", u"書き込み専用マルチサンプル");
    }
    return 0;
}

int FetchSurfaces(D3D9TextureRecord& record) {
    const D3D9TextureDescription& description = record.description;
    // All levels of one face lie together, then those of the next; Picture relies on this order. A
    // cube map with 3 levels has 18 surfaces, and index 7 is face 7 / 3 = 2, level 7 % 3 = 1.
    record.surfaces.resize((description.isCubeMap ? cubeFaces : 1) * description.levels);
    for (int index = 0; index < std::ssize(record.surfaces); ++index) {
        IDirect3DSurface9** surface = record.surfaces[index].Receive();
        if (!description.isCubeMap) {
            if (!FAILED(static_cast<IDirect3DTexture9&>(*record.texture).GetSurfaceLevel(index, surface))) continue;
            return LogFailure(description, u"テクスチャのサーフェスアドレスの取得");
        }
        auto& cube = static_cast<IDirect3DCubeTexture9&>(*record.texture);
        if (!FAILED(cube.GetCubeMapSurface(index / description.levels, index % description.levels, surface))) continue;
        return LogFailure(description, u"キューブテクスチャのサーフェスアドレスの取得");
    }
    return 0;
}

// Copied row by row, since the driver's pitch may be larger than a row and differ from that of the
// source. The rows and their bytes come from the write, so they must fit the rectangle that was
// locked.
void CopyRows(const D3DLOCKED_RECT& locked, const TextureWrite& write) {
    for (ptrdiff_t row = 0; row < write.rows; ++row) {
        std::memcpy(static_cast<uint8_t*>(locked.pBits) + row * locked.Pitch, write.pixels + row * write.pitch,
                    write.rowBytes);
    }
}

int LogLockFailure(const D3D9TextureDescription& description) {
    if (description.levels < 2) return AddErrorLogTextUtf16(u"テクスチャのロックに失敗しました\n");
    return AddErrorLogTextUtf16(description.isCubeMap ? u"キューブマップミップマップテクスチャのロックに失敗しました\n"
                                                      : u"ミップマップテクスチャのロックに失敗しました\n");
}

int LogStagingFailure(const D3D9TextureDescription& description) {
    return AddErrorLogTextUtf16(description.levels < 2
                                    ? u"画像転送用のシステムメモリテクスチャの作成に失敗しました\n"
                                    : u"ミップマップテクスチャ用のメモリサーフェスの取得に失敗しました\n");
}

int WriteSurface(IDirect3DSurface9& surface, const RECT& area, const D3D9TextureDescription& description,
                 const TextureWrite& write) {
    D3DLOCKED_RECT locked;
    // No discard flag: the pixels outside the area have to survive. pBits points at the area's
    // corner, so the source starts with the area's first pixel too.
    if (FAILED(surface.LockRect(&locked, &area, 0))) return LogLockFailure(description);
    CopyRows(locked, write);
    return D3D9_ResultOf(surface.UnlockRect());
}

// For a texture of one picture, all of which is written.
int WriteThroughTexture(const D3D9TextureRecord& record, const TextureWrite& write) {
    const D3D9TextureDescription& description = record.description;
    // The staging texture has the same size, format and single level as the target, as
    // UpdateTexture requires. What it held from an earlier use doesn't matter, because all of it
    // is overwritten.
    const int index = D3D9_GetSysMemTexture(false, record.width, record.height, 1, description.format);
    if (index < 0) return LogStagingFailure(description);
    auto& staging = static_cast<IDirect3DTexture9&>(*D3D9_PooledTexture(index));
    ComPtr<IDirect3DSurface9> surface;
    // Each step runs only if the one before it worked, and all outcomes reach the release below.
    const bool isSent = !FAILED(staging.GetSurfaceLevel(0, surface.Receive())) &&
                        WriteSurface(*surface, write.area, description, write) == 0 &&
                        !FAILED(d3d9.device->UpdateTexture(&staging, record.texture));
    D3D9_ReleaseSysMemTexture(index);
    return isSent ? 0 : -1;
}

int WriteThroughSurface(IDirect3DSurface9& picture, const D3D9TextureDescription& description,
                        const TextureWrite& write) {
    // Rounded up, so that the glyphs of a font share a few small surfaces.
    const RECT whole = D3D9_GetSurfaceRect(picture), area{0, 0, Width(write.area), Height(write.area)};
    const auto roundUp = [](unsigned side, unsigned most) {
        // A side of 20 becomes 32. On a picture 300 wide, a side of 200 becomes 256, while 290
        // would become 512 and is cut to 300.
        return static_cast<int>(std::min(std::bit_ceil(side), most));
    };
    const int index =
        D3D9_GetSysMemSurface(roundUp(area.right, whole.right), roundUp(area.bottom, whole.bottom), description.format);
    if (index < 0) return LogStagingFailure(description);
    IDirect3DSurface9* staging = D3D9_PooledSurface(index);
    const POINT corner{write.area.left, write.area.top};
    // The pixels sit at the staging surface's origin, and the corner says where they go. A write
    // to {40, 8, 60, 38} fills {0, 0, 20, 30} of the staging surface and lands at (40, 8).
    const bool isSent = WriteSurface(*staging, area, description, write) == 0 &&
                        !FAILED(d3d9.device->UpdateSurface(staging, &area, &picture, &corner));
    D3D9_ReleaseSysMemSurface(index);
    return isSent ? 0 : -1;
}

}  // namespace

// The body runs before the members are released, so the state lets go of these pointers while they
// are still valid. Otherwise a new object at the same address could be taken for one that is
// already bound. Records dropped halfway through creation come here too, so some of the pointers
// may be null.
D3D9TextureRecord::~D3D9TextureRecord() {
    d3d9BackEnd.ForgetTexture(*this);
    D3D9State_ForgetTexture(texture);
    for (const auto& surface : surfaces) D3D9State_ForgetSurface(surface);
    D3D9State_ForgetSurface(multisample);
    D3D9State_ForgetSurface(depth);
}

IDirect3DSurface9* D3D9TextureRecord::Picture(int face, int level) const {
    const bool exists =
        face >= 0 && face < (description.isCubeMap ? cubeFaces : 1) && level >= 0 && level < description.levels;
    // Follows the order in which FetchSurfaces filled the list. A face or level out of range gives
    // null instead of another picture's surface.
    return exists ? surfaces[face * description.levels + level].Get() : nullptr;
}

std::unique_ptr<D3D9TextureRecord> D3D9_CreateTexture(D3D9TextureDescription description) {
    // Limited to a full chain down to 1x1: 256x64 allows bit_width(256) = 9 levels. At least 1,
    // because Direct3D reads 0 as a full chain, and FetchSurfaces needs the exact count.
    description.levels = std::clamp<int>(description.levels, 1,
                                         std::bit_width<unsigned>(std::max(description.size.cx, description.size.cy)));
    // Direct3D 9Ex devices have no managed pool, and render targets must be in the default pool.
    if (D3D9ObjEx_Exists() || description.isRenderTarget) description.isManaged = false;
    auto record = std::make_unique<D3D9TextureRecord>();
    record->width = description.size.cx;
    record->height = description.size.cy;
    record->description = description;
    // Cube map targets get neither samples nor a depth surface of their own.
    if (description.isRenderTarget && !description.isCubeMap && CreateSamplesAndDepth(*record) != 0) return nullptr;

    // The render target comes first, since Direct3D 9 doesn't allow it to be combined with dynamic
    // usage.
    const DWORD usage = description.isRenderTarget ? D3DUSAGE_RENDERTARGET
                        : description.isDynamic    ? D3DUSAGE_DYNAMIC
                                                   : 0;
    if (FAILED(D3D9Dev_CreateAnyTexture(description.isCubeMap, description.size, description.levels, usage,
                                        description.format, description.isManaged ? D3DPOOL_MANAGED : D3DPOOL_DEFAULT,
                                        record->texture))) {
        LogFailure(description, u"テクスチャの作成", description.isCubeMap ? u"キューブマップ" : u"");
        return nullptr;
    }
    if (FetchSurfaces(*record) != 0) return nullptr;
    // The contents of a new render target are undefined, so the pictures and the samples both
    // start as transparent black.
    if (description.isRenderTarget) {
        for (const auto& surface : record->surfaces) d3d9.device->ColorFill(surface, nullptr, 0);
        if (record->multisample) d3d9.device->ColorFill(record->multisample, nullptr, 0);
    }
    return record;
}

std::unique_ptr<D3D9TextureRecord> D3D9_CreateSourceTexture(const GraphSource& source, const TexturePart& part) {
    const GraphFormat& format = source.format;
    const D3DFORMAT chosen = D3D9_GetSourceFormat(source);
    if (chosen == D3DFMT_UNKNOWN) {
        AddErrorLogTextUtf16(u"指定のフォーマットで作成できるテクスチャフォーマットがありませんでした\n");
        return nullptr;
    }
    // The size is that of the texture, not of the picture in it. The number of levels is passed on
    // as it stands, and D3D9_CreateTexture limits it.
    return D3D9_CreateTexture({.size = {part.textureWidth, part.textureHeight},
                               .format = chosen,
                               .levels = format.mipLevels,
                               .isCubeMap = format.isCubeMap,
                               .isRenderTarget = format.isRenderTarget,
                               .samples = format.multisampleCount,
                               .sampleQuality = static_cast<DWORD>(format.multisampleQuality),
                               .depthBits = format.depthBits});
}

// The result can be D3DFMT_UNKNOWN, which callers must test for before they create anything.
D3DFORMAT D3D9_GetSourceFormat(const GraphSource& source) {
    return d3d9Formats.byIndex[ChooseTextureColorFormatIndex(source.format)];
}

int D3D9_CreateShadowMapObjects(ShadowMapRecord& shadowMap) {
    if (!D3D9Dev_Exists()) return -1;
    const D3DFORMAT format =
        d3d9Formats.byIndex[shadowMap.floatDepths ? D3D9FormatTable::floatShadowMap : D3D9FormatTable::shadowMap];
    if (format == D3DFMT_UNKNOWN) {
        return AddErrorLogTextUtf16(
            u"シャドウマップデータ用のフォーマットで作成できるテクスチャフォーマットがありませんでした\n");
    }
    // If there was an object before, it is let go only after the new one has been attempted. A
    // failure leaves null here.
    shadowMap.object = D3D9_CreateTexture({.size = {shadowMap.width, shadowMap.height},
                                           .format = format,
                                           .isRenderTarget = true,
                                           .depthBits = shadowMap.depthBits,
                                           .isShadowMap = true});
    return shadowMap.object ? 0 : -1;
}

int D3D9_UploadImageToTexture(const D3D9TextureRecord& texture, const TextureWrite& write) {
    const D3D9TextureDescription& description = texture.description;
    IDirect3DSurface9* picture = texture.Picture(write.face, write.mipLevel);
    if (!picture) return -1;
    // These can be locked in place. Other textures are in the default pool, where a lock isn't
    // possible, and need staging.
    if (description.isManaged || description.isDynamic) return WriteSurface(*picture, write.area, description, write);

    // UpdateTexture sends a whole texture, so it serves only one with a single surface that is
    // written in full. With 9 levels, or for part of a picture, just the affected surface is
    // updated.
    const bool isAll = texture.surfaces.size() == 1 && write.area == RECT{0, 0, texture.width, texture.height};
    const int result = isAll ? WriteThroughTexture(texture, write) : WriteThroughSurface(*picture, description, write);
    if (!description.isRenderTarget) return result;
    if (result != 0) return AddErrorLogTextUtf16(u"描画可能テクスチャへの画像の転送に失敗しました\n");
    // The samples belong to level 0, so writes to smaller levels end here.
    if (!texture.multisample || write.mipLevel > 0) return 0;
    // The samples get the pixels too, or the next resolve would undo the write.
    return D3D9_ResultOf(
        d3d9.device->StretchRect(picture, &write.area, texture.multisample, &write.area, D3DTEXF_NONE));
}

int D3D9_CopyMovieFrameToGraph(IDirect3DSurface9& frame, const GraphRecord& graph) {
    const D3D9TextureRecord* texture = D3D9_FindTexture(graph);
    if (!D3D9Dev_Exists() || !texture) return -1;
    // Draws still in the batch may use this graph and must show the frame that it had when they
    // were issued.
    d3d9BackEnd.FlushDrawBatch();
    const TexturePart& part = graph.source->parts.front();
    // The picture's size, which can be smaller than the texture's. Both sides use the same
    // rectangle, so the frame is copied unscaled.
    const RECT area{0, 0, part.width, part.height};
    return D3D9_ResultOf(d3d9.device->StretchRect(&frame, &area, texture->Picture(0, 0), &area, D3DTEXF_NONE));
}

}  // namespace qz
