#pragma once

#include <string>
#include <string_view>
#include <vector>

// The images of characters, tiles, backdrops and texts, each loaded once under the name that the game gives it. Names
// are relative to the data folder. Users keep an entry's number and look its graphs up whenever they draw, because a
// reload replaces them. Failures are shown in the error box.

// Why graphs must be made again.
enum class GraphicsReload {
    DeviceLost = 0,   // their handles live, their pixels are gone
    ModeChanged = 1,  // their handles are gone too, and must not be deleted: the numbers may be in use again
};

// The two ways to say how an image is cut into cells.
struct CellGrid {
    int columns = 1, rows = 1;
};
struct CellSize {
    int width = 1, height = 1;
};

struct CachedGraphic {
    std::vector<int> graphs;  // the whole image, then its cells row by row; no cells where they would have no pixels
    int columns = 0, rows = 0;
    int width = 0, height = 0;  // of the whole image

    int CellCount() const { return graphs.empty() ? 0 : static_cast<int>(graphs.size()) - 1; }

    // 0 is the whole image, cells count from 1; -1 where there is no such graph.
    int Graph(int number = 0) const { return static_cast<size_t>(number) < graphs.size() ? graphs[number] : -1; }
};

inline constexpr int noGraphicEntry = -1;

// Makes sure that the image is in the cache; its first division into cells stands. True also for an empty name, which
// gets no entry. A failed load is tried and reported again the next time; the box names its `user`.
bool LoadGraphic(const std::string& name, CellGrid grid = {}, const std::string& user = {});
bool LoadGraphic(const std::string& name, CellSize size);

// The entry's number, which holds until the cache is emptied, or noGraphicEntry.
int FindCachedGraphic(const std::string& name);

// A graphic without graphs for a number that has no entry. The reference holds until the cache is emptied.
const CachedGraphic& CachedGraphicAt(int entry);

void DeleteAllCachedGraphics();

// Changes whenever the cache is emptied, so that whoever keeps entry numbers can tell.
int GraphicCacheGeneration();

// Reads every image again, in the order of their names. False at the first file that is gone.
bool ReLoadGraphic(GraphicsReload reason);

// Loads an image past the cache and gives its graph, or -1; the caller deletes it. With more than one cell in the grid,
// `cells`, if given, receives the graphs as CachedGraphic holds them. `quiet`: a missing file is not reported.
int LoadDividedGraphic(const std::string& name, CellGrid grid = {}, std::vector<int>* cells = nullptr,
                       bool quiet = false);

// By its ending, in any letter case: ".avi", ".mp4", ".mpg", ".ogv".
bool IsMovieFileName(std::string_view name);
