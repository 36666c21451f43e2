#pragma once

#include <cstdint>
#include <span>

// One picture cut into many graphs, which share its pixels. Each function returns 0, or -1 on failure, and follows
// GetUseAsyncLoadFlag as other loads do. A load that fails leaves no new graph.
namespace qz {

// The cells are taken row by row, one for each of `graphs`. Sizes and steps may be fractions of pixels.
struct GraphCells {
    int columns = 1, rows = 1;
    float width = 0, height = 0;
    float stepX = 0, stepY = 0;            // from cell to cell; 0: their size
    bool mirror = false;                   // each cell is mirrored, and they keep their order
    std::span<const int> wantedHandles{};  // handle values for the new graphs; used only if there is one for each
};

int LoadDivGraphFile(const char* path, const GraphCells& cells, std::span<int> graphs);
int CreateDivGraphFromImageInMemory(std::span<const uint8_t> image, const GraphCells& cells, std::span<int> graphs,
                                    std::span<const uint8_t> alphaImage = {});

// Load into existing graphs, none of which may have a load pending. The picture must hold all columns and rows.
int ReloadDivGraphFile(const char* path, const GraphCells& cells, std::span<const int> graphs);
int RecreateDivGraphFromImageInMemory(std::span<const uint8_t> image, const GraphCells& cells,
                                      std::span<const int> graphs, std::span<const uint8_t> alphaImage = {});

}  // namespace qz
