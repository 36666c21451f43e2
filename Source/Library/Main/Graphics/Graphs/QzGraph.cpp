#include "QzGraph.h"

#include <algorithm>
#include <utility>

#include "QzDeviceBuffers.h"
#include "QzGraphLoad.h"
#include "QzGraphTexture.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsState.h"
#include "QzHandleLoad.h"
#include "QzLog.h"
#include "QzMath.h"
#include "QzRect.h"
#include "QzSystem.h"

namespace qz {

namespace {

constexpr int maximumGraphs = 0x40000;

// What the settings come to on the back end in use.
GraphFormat MakeGraphFormat(const GraphCreateSettings& settings) {
    GraphFormat format{
        .isBlendImage = settings.blendImage, .hasAlpha = settings.alphaChannel, .colorBits = settings.colorBits};
    if (backEnd->Api() == GraphicsApi::Software) {
        format.isRenderTarget = !settings.blendImage;
        format.hasPalette = settings.palette;
        if (format.colorBits == 0) format.colorBits = GetScreenColorBits();
        return format;
    }

    format.isTexture = true;
    format.isCubeMap = settings.cubeMap;
    format.isRenderTarget = settings.renderTarget;
    format.hasAlpha |= settings.blendImage;
    format.hasAlphaTest = settings.alphaTest && !settings.renderTarget;
    format.block = settings.block;
    format.floatChannels = settings.floatChannels;
    format.channelCount = settings.channelCount;
    format.channelBits = settings.channelBits;
    format.mipLevels = settings.mipLevels;
    // A device has no palettes, and their colours are finer than a screen of 16 bits.
    if (settings.blendImage || settings.palette) format.colorBits = 32;
    if (format.colorBits == 0) format.colorBits = format.hasAlpha ? 32 : GetScreenColorBits();
    if (settings.renderTarget) {
        format.depthBits = settings.depthBits;
        format.multisampleCount = settings.multisampleCount;
        format.multisampleQuality = settings.multisampleQuality;
    }
    return format;
}

// Shows a part of the source; `part` lies within it.
void ShowPart(GraphRecord& graph, std::shared_ptr<GraphSource> source, const RECT& part, const RectF& exact) {
    graph.source = std::move(source);
    graph.x = part.left;
    graph.y = part.top;
    graph.width = Width(part);
    graph.height = Height(part);
    graph.exact = exact;
    if (graph.source->format.isTexture) {
        graph.tiles = MakeGraphTiles(*graph.source, exact);
    } else {
        MemImgMakeView(graph.image, graph.source->image, graph.x, graph.y, graph.width, graph.height);
    }
}

RectF ToFloat(const RECT& rect) {
    return {static_cast<float>(rect.left), static_cast<float>(rect.top), static_cast<float>(rect.right),
            static_cast<float>(rect.bottom)};
}

// The whole pixels of a part that may lie between pixels.
RECT ToWholePixels(const RectF& part) {
    return {TruncateToInt(part.left), TruncateToInt(part.top), TruncateToInt(part.right), TruncateToInt(part.bottom)};
}

// What of a part lies within a picture of that size; nothing when it begins outside or has no whole pixel.
std::optional<RectF> CutToSize(const RectF& part, int width, int height) {
    if (!(part.left >= 0 && part.top >= 0 && part.left < width && part.top < height)) return std::nullopt;
    const RectF inside{part.left, part.top, std::min(part.right, static_cast<float>(width)),
                       std::min(part.bottom, static_cast<float>(height))};
    return IsEmptyRect(ToWholePixels(inside)) ? std::nullopt : std::optional(inside);
}

void DumpGraphHandle(const GraphRecord& graph) {
    const char16_t* file = u"None";
    for (size_t i = 0; graph.source && i < graph.source->pictures.size(); ++i) {
        const PictureOrigin& origin = graph.source->pictures[i]->origin;
        if (origin.IsFile()) file = origin.source.fileName.c_str();
    }
    AddLogFormatUtf16(u"Handle:0x%08x Size:%dx%d UsePos:%d,%d File:%s", graph.handle, graph.width, graph.height,
                      graph.x, graph.y, file);
}

}  // namespace

GraphSource::~GraphSource() {
    if (movie >= 0) ReleaseHandle(movie);
    if (format.isTexture) backEnd->ReleaseGraphImage(*this);
}

GraphRecord::~GraphRecord() {
    DrawPendingModel();  // it may show this one
    if (drawState.targets[0].graph == handle) SelectDrawTarget(frontScreen);
    for (size_t slot = 1; slot < drawState.targets.size(); ++slot) {
        if (drawState.targets[slot].graph != handle) continue;
        StoreRenderTarget(static_cast<int>(slot), {});
        backEnd->SetRenderTargetSlot(static_cast<int>(slot));
    }
    if (drawState.depthGraph == handle) {
        StoreDepthGraph(backScreen);
        RestoreDrawTargetDepthBuffer();
    }
    if (graphDeletedFlag) *graphDeletedFlag = 1;
}

int RegisterGraphType() { return RegisterHandleType<GraphRecord, DumpGraphHandle>(maximumGraphs, u"Graph"); }
int UnregisterGraphType() { return UnregisterHandleType(HandleType::Graph); }

std::shared_ptr<GraphSource> MakeGraphSource(const GraphCreateSettings& settings, int width, int height) {
    if (width < 1 || height < 1) return nullptr;
    auto source = std::make_shared<GraphSource>();
    source->format = MakeGraphFormat(settings);
    source->width = width;
    source->height = height;
    source->transparentColor = settings.transparentColor;
    if (source->format.isTexture && !SplitIntoTextures(*source, settings)) return nullptr;
    return backEnd->CreateGraphImage(*source) < 0 ? nullptr : source;
}

int NewGraphHandle(const GraphCreateSettings& settings) {
    const int wanted = settings.wantedHandle > 0 ? settings.wantedHandle : -1;
    GraphRecord* graph = LookupGraph(NewHandle(HandleType::Graph, false, wanted));
    if (!graph) return -1;
    graph->isInternal = settings.isInternal;
    graph->isProtected = settings.isProtected;
    return graph->handle;
}

int SetupGraph(GraphRecord& graph, std::shared_ptr<GraphSource> source) {
    if (!source) return -1;
    const RECT whole{0, 0, source->width, source->height};
    ShowPart(graph, std::move(source), whole, ToFloat(whole));
    return 0;
}

int SetupDerivedGraph(GraphRecord& graph, const std::shared_ptr<GraphSource>& source, const RectF& part) {
    const auto inside = CutToSize(part, source->width, source->height);
    if (!inside) return -1;
    ShowPart(graph, source, ToWholePixels(*inside), *inside);
    return 0;
}

int MakeGraphWithSettings(const GraphCreateSettings& settings, int width, int height, bool asynchronous) {
    const int graph = NewGraphHandle(settings);
    const auto setup = [=] { return SetupGraph(*LookupGraph(graph), MakeGraphSource(settings, width, height)); };
    return LoadNewHandle(graph, asynchronous, [setup] { return RunOnMainThread(setup); });
}

int MakeEmptyGraph(int width, int height) {
    return MakeGraphWithSettings(newGraphSettings, width, height, GetUseAsyncLoadFlag());
}

int CreateRenderTargetGraph(int width, int height, bool alpha) {
    if (alpha && backEnd->Api() == GraphicsApi::Software) return -1;
    GraphCreateSettings settings = newGraphSettings;
    settings.renderTarget = true;
    settings.alphaChannel = alpha;
    return MakeGraphWithSettings(settings, width, height, GetUseAsyncLoadFlag());
}

int CreateDerivedGraph(int x, int y, int width, int height, int graph) {
    const GraphRecord* parent = LookupGraph(graph);
    if (!parent || x < 0 || y < 0 || x >= parent->width || y >= parent->height || width < 1 || height < 1) return -1;
    const RECT part{x, y, x + std::min(width, parent->width - x), y + std::min(height, parent->height - y)};
    return CreateDerivedGraphF(ToFloat(part), graph);
}

int CreateDerivedGraphF(const RectF& part, int graph) {
    const GraphRecord* parent = LookupGraph(graph);
    const auto cut = parent ? CutToSize(part, parent->width, parent->height) : std::nullopt;
    if (!cut) return -1;
    const RectF& inside = *cut;
    const RECT whole = ToWholePixels(inside);

    GraphRecord* derived = LookupGraph(NewHandle(HandleType::Graph));
    if (!derived) return -1;
    const RectF& exact = parent->exact;
    ShowPart(*derived, parent->source,
             {parent->x + whole.left, parent->y + whole.top, parent->x + whole.right, parent->y + whole.bottom},
             {exact.left + inside.left, exact.top + inside.top, exact.left + inside.right, exact.top + inside.bottom});
    derived->isInternal = parent->isInternal;
    derived->isProtected = parent->isProtected;
    return derived->handle;
}

int DeleteGraphHandle(int handle) { return ReleaseHandle(handle); }

int DeleteAllGraphHandles() {
    ReleaseHandlesOfType(HandleType::ShadowMap);
    const int result = ReleaseHandlesOfType(HandleType::Graph, [](HandleHeader& record) {
        const auto& graph = static_cast<const GraphRecord&>(record);
        return graph.isInternal || (graph.isProtected && !graphicsSystem.ending);
    });
    backEnd->ReleasePooledSurfaces();
    return result;
}

int DeleteLibraryOwnedGraphs() {
    return ReleaseHandlesOfType(HandleType::Graph, [](HandleHeader& record) {
        return !static_cast<const GraphRecord&>(record).isLibraryOwned;
    });
}

int GetGraphHandleCount() { return handleTypes[static_cast<int>(HandleType::Graph)].count; }
bool IsGraphHandleValid(int graph) { return LookupGraph(graph) != nullptr; }

bool IsGraphRenderTexture(int graph) {
    const GraphRecord* record = LookupGraph(graph);
    return record && record->source->format.multisampleCount > 0;
}

int SetGraphDeletedFlag(int graph, int* flag) {
    GraphRecord* record = LookupGraph(graph);
    if (!record) return -1;
    record->graphDeletedFlag = flag;
    if (flag) *flag = 0;
    return 0;
}

int SetGraphLibraryOwned(int graph, bool owned) {
    GraphRecord* record = LookupGraph(graph);
    if (!record) return -1;
    record->isLibraryOwned = owned;
    return 0;
}

SIZE CalcMipLevelSize(int width, int height, int level) {
    for (; level > 0 && (width > 1 || height > 1); --level) {
        width = std::max(width / 2, 1);
        height = std::max(height / 2, 1);
    }
    return {width, height};
}

std::optional<SIZE> FindTargetSize(const RenderTarget& target) {
    if (target.graph == backScreen || target.graph == frontScreen) {
        return SIZE{screenSettings.width, screenSettings.height};
    }
    if (const GraphRecord* graph = LookupGraph(target.graph))
        return CalcMipLevelSize(graph->width, graph->height, target.mipLevel);
    const ShadowMapRecord* map = LookupShadowMap(target.graph);
    return map ? std::optional(SIZE{map->width, map->height}) : std::nullopt;
}

int QueryGraphSize(int graph, int* width, int* height) {
    const auto size = FindTargetSize({.graph = graph});
    if (!size) return -1;
    if (width) *width = size->cx;
    if (height) *height = size->cy;
    return 0;
}

int QueryGraphTextureSize(int graph, int* width, int* height) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record || record->source->parts.empty()) return QueryGraphSize(graph, width, height);
    const TexturePart& part = record->source->parts.front();
    if (width) *width = part.textureWidth;
    if (height) *height = part.textureHeight;
    return 0;
}

}  // namespace qz
