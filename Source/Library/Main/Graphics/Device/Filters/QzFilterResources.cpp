/*
 * Keeps the pixel shaders, lookup graphs and work graphs of filters between runs, in state that
 * all filters share. The library holds the address of each kept handle and sets it to -1 on
 * deletion, so a negative handle is all that a getter tests before it makes the object again. Work
 * graphs are found by precision, rounded size and slot. A FilterWorkGraphs only remembers which of
 * them its filter has taken, so they are free for the next filter without being handed back.
 */
#include "QzFilterResources.h"

#include <algorithm>
#include <bit>
#include <map>

#include "QzDeviceBuffers.h"
#include "QzFilterTerms.h"
#include "QzGraph.h"
#include "QzGraphicsState.h"
#include "QzLog.h"
#include "QzTextureFormat.h"

namespace qz {

namespace {

// Becomes -1 again when what it names is deleted.
struct KeptHandle {
    int handle = -1;

    void Keep(int made) {
        handle = made;
        // The library writes to this address later, so a KeptHandle mustn't be moved or copied
        // once it holds something. The nodes of a std::map stay in place.
        if (made >= 0) SetHandleDeletedFlagAddress(made, &handle);
    }
    void KeepGraph(const GraphCreateSettings& settings, int width, int height) {
        Keep(MakeGraphWithSettings(settings, width, height));
        SetGraphLibraryOwned(handle, true);
    }
    // Can be const because the library, not this function, sets the handle back to -1.
    void Delete() const {
        if (handle >= 0) ReleaseHandle(handle);
    }
};

struct Precision {
    bool floatChannels = false;
    int channelBits = 0;  // 0: an ordinary picture
    auto operator<=>(const Precision&) const = default;
};
struct WorkGraphKey {
    Precision precision;
    // The slot tells apart graphs of the same size and precision that one filter needs at the same
    // time.
    int width, height, slot;
    auto operator<=>(const WorkGraphKey&) const = default;
};

// Entries are never taken out, since the handles point at them.
using FilterShaderHandleTable = std::map<FilterShaderName, KeptHandle>;
using FilterWorkGraphCache = std::map<WorkGraphKey, KeptHandle>;
FilterShaderHandleTable shaders;
FilterWorkGraphCache workGraphs;
KeptHandle gammaGraph, randomGraph;
// The gamma whose curve the graph holds now; nothing while it holds none.
std::optional<int> gammaInGraph;

Precision PrecisionOf(int picture) {
    if (const ShadowMapRecord* map = LookupShadowMap(picture)) return {map->floatDepths, 16};
    const GraphRecord* graph = LookupGraph(picture);
    if (!graph) return {};
    const ColorFormat& format = GetTextureColorFormat(graph->source->textureFormat);
    // Pictures of up to 8 bits a channel all share the ordinary work graphs, as does the screen.
    return format.channelBits > 8 ? Precision{format.floatChannels, format.channelBits} : Precision();
}

void LogShaderFailure(const FilterShaderName& name) {
    const std::string* file = std::get_if<std::string>(&name);
    if (!file) return static_cast<void>(AddLogFormatUtf16(u"RGBAMixS フィルター用シェーダーの作成に失敗しました"));
    AddLogFormatUtf16(u"%sフィルター用シェーダーの作成に失敗しました %s",
                      file->starts_with("RGBAMix_S") ? u"RGBAMixS " : u"",
                      std::u16string(file->begin(), file->end()).c_str());
}

}  // namespace

const ShaderRecord* GetFilterShader(DeviceBackEnd& device, const FilterShaderName& name) {
    // The first request adds an entry with -1. After a failure it stays at -1, which is what lets
    // the next request try again.
    KeptHandle& kept = shaders[name];
    if (kept.handle < 0) {
        const std::string* file = std::get_if<std::string>(&name);
        const auto code =
            file ? device.FindFilterShader(file->c_str()) : device.FindChannelMixShader(std::get<size_t>(name));
        if (!code.empty()) kept.Keep(CreateShaderFromBytes(ShaderKind::Pixel, code, false));
        if (kept.handle < 0) LogShaderFailure(name);
    }
    return LookupShader(kept.handle);
}

int GetGammaGraph(const LevelFilter& filter) {
    constexpr int levels = 256;
    if (gammaGraph.handle < 0) {
        gammaGraph.KeepGraph({.colorBits = 32}, levels, 1);
        // A new graph has no curve yet. Without this, an unchanged gamma would skip the upload
        // below.
        gammaInGraph.reset();
    }
    // Gamma is the only key, so the curve mustn't come to depend on other settings of the filter.
    if (gammaInGraph == filter.gamma) return gammaGraph.handle;

    BaseImage image;
    if (CreateBaseImageXRGB8(levels, 1, image) < 0) return -1;
    const auto curve = GammaCurveOf(filter);
    // All bytes of pixel x get the same value, so a shader can read the curve from any channel.
    for (int x = 0; x < levels; ++x) std::fill_n(image.Pixel(x, 0), image.format.bytesPerPixel, curve[x]);
    if (TransferBaseImageToGraph({0, 0, levels, 1}, 0, 0, gammaGraph.handle, image) < 0) return -1;
    // Set only after the upload, so that a failed one is repeated.
    gammaInGraph = filter.gamma;
    return gammaGraph.handle;
}

int GetSsaoRandomGraph() {
    constexpr int side = 4;
    // A Bayer matrix: sixteenths of the range, with neighbours as far apart as they can be.
    constexpr int order[side][side] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
    if (randomGraph.handle >= 0) return randomGraph.handle;

    BaseImage image;
    if (CreateBaseImageARGBF32(side, side, image) < 0) return -1;
    for (int i = 0; i < side * side; ++i) {
        // Centres the sixteen steps on 0: 0 becomes -0.9375, 15 becomes 0.9375, and neighbouring
        // steps lie 0.125 apart.
        const float value = (order[i / side][i % side] - 7.5f) / 8;
        std::ranges::copy(RowOf(value, value, value, 1), reinterpret_cast<float*>(image.Pixel(i % side, i / side)));
    }
    randomGraph.KeepGraph({.alphaChannel = true, .floatChannels = true, .channelCount = 4, .channelBits = 32}, side,
                          side);
    // A graph without its pattern would be returned as finished by the next call. Deleting it sets
    // the handle to -1, which is also what this call then returns.
    if (TransferBaseImageToGraph({0, 0, side, side}, 0, 0, randomGraph.handle, image) < 0) randomGraph.Delete();
    return randomGraph.handle;
}

void ResetGraphFilterShaderTable() {
    // The entries stay, with handles of -1, and the next request loads the shader anew.
    for (const auto& [name, kept] : shaders) kept.Delete();
    gammaGraph.Delete();
}

int FilterWorkGraphs::Take(SIZE size, int like) {
    // 640 x 480 becomes 1024 x 512. Rounding lets pictures of similar size share a graph.
    const auto rounded = [](int side) { return static_cast<int>(std::bit_ceil<unsigned>(side)); };
    // The search starts at slot 0 and passes over graphs that this filter has taken. It ends at
    // the latest at an entry not made yet, since -1 is never among the taken. A second picture of
    // equal size thus gets slot 1.
    WorkGraphKey key{PrecisionOf(like), rounded(size.cx), rounded(size.cy), 0};
    while (std::ranges::count(taken_, workGraphs[key].handle) > 0) ++key.slot;
    KeptHandle& kept = workGraphs[key];
    if (kept.handle < 0) {
        const auto [floatChannels, channelBits] = key.precision;
        kept.KeepGraph({.colorBits = 32,
                        .alphaChannel = true,
                        .renderTarget = true,
                        .floatChannels = floatChannels,
                        .channelCount = channelBits > 0 ? 4 : 0,
                        .channelBits = channelBits},
                       key.width, key.height);
    }
    if (kept.handle < 0)
        return AddErrorLogFormatUtf16(u"作業用描画可能テクスチャの作成に失敗しました Size:%dx%d", key.width,
                                      key.height);
    taken_.push_back(kept.handle);
    return kept.handle;
}

}  // namespace qz
