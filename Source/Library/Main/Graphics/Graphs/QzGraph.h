#pragma once

#include <optional>

#include "QzGraphicsTypes.h"

// Graphs as the rest of the library makes and changes them. Each function that returns an int returns 0 or a handle,
// and -1 on failure, unless it says otherwise.
namespace qz {

inline GraphRecord* LookupGraph(int graph) { return FindLoadedRecord<GraphRecord>(graph); }

int MakeGraphWithSettings(const GraphCreateSettings& settings, int width, int height, bool asynchronous = false);
int MakeGraphFromBaseImage(const BaseImage& image, const BaseImage* alphaImage = nullptr);  // always at once
// Makes a graph as a load does: by a job while GetUseAsyncLoadFlag says so, and with a copy kept to restore it after a
// lost device. With `reusedGraph` it reloads that graph and gives 0.
int BuildGraphFromBaseImage(const BaseImage& image, const BaseImage* alphaImage = nullptr, int reusedGraph = -1);
int CreateDerivedGraphF(const RectF& part, int graph);  // `part` may lie between pixels
int GetWhiteGraph();                                    // 8 x 8, made when first asked for

// The steps of making a graph. A load hands out the handle first and gives it its image later.
int NewGraphHandle(const GraphCreateSettings& settings);
std::shared_ptr<GraphSource> MakeGraphSource(const GraphCreateSettings& settings, int width, int height);  // or null
// Makes the graph show the whole source; -1 for a null source.
int SetupGraph(GraphRecord& graph, std::shared_ptr<GraphSource> source);
int SetupDerivedGraph(GraphRecord& graph, const std::shared_ptr<GraphSource>& source, const RectF& part);

int QueryGraphTextureSize(int graph, int* width, int* height);
bool IsGraphRenderTexture(int graph);                            // whether it is multisampled
SIZE CalcMipLevelSize(int width, int height, int level);         // at least 1 x 1
std::optional<SIZE> FindTargetSize(const RenderTarget& target);  // nothing for what is no graph, screen or shadow map

// `*flag` becomes 0 now and 1 when the graph is deleted; null cancels that.
int SetGraphDeletedFlag(int graph, int* flag);
int SetGraphLibraryOwned(int graph, bool owned);
int DeleteLibraryOwnedGraphs();

// Fills a graph from (x, y) of a picture on, and keeps the picture to restore it after a lost device.
int TransferBitmapToGraph(const BaseImage& image, const BaseImage* alphaImage, int x, int y, int graph);
// Puts a rectangle of a picture at (x, y) of a graph. What lies outside either of them is left out.
int TransferBaseImageToGraph(const RECT& area, int x, int y, int graph, const BaseImage& image,
                             const BaseImage* alphaImage = nullptr, bool colorKeyTransparency = false);

// `source`: a graph or a screen. The rectangle must lie within it and fit into the destination.
int CopyGraphArea(const RenderTarget& source, const RECT& area, int x, int y, int destination);

// A view of a rectangle of a draw target, until it is unlocked. Only one lock at a time. A null `target` means the
// current one.
int LockDrawTargetPixels(const RECT& area, BaseImage& view, const RenderTarget* target = nullptr);
int UnlockDrawTargetPixels();
int GetDrawTargetPixel(int x, int y);  // as the target stores it; -1 outside
int CopyDrawTargetToBaseImage(int x1, int y1, int x2, int y2, BaseImage& image, int x = 0, int y = 0);

void EndGraphsAhead();  // gives up all loads that LoadGraphAhead has begun

// After the device was lost.
int RunGraphRestoreHandler();  // runs the installed handler, then rebuilds the fonts
int RestoreGraphicsDevice();   // once all queued loads have run

int RegisterGraphType();
int UnregisterGraphType();    // with all graphs
int RegisterSoftImageType();  // -1 when that has happened already
int UnregisterSoftImageType();

}  // namespace qz
