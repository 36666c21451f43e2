#include "GraphicCache.h"

#include <algorithm>
#include <deque>
#include <map>
#include <utility>

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "EventPosition.h"
#include "GameFolder.h"
#include "ImagesAhead.h"
#include "Numbers.h"
#include "QzGraphics.h"
#include "RunState.h"
#include "Strings.h"

namespace {

struct Game_GraphicCache {
    std::map<std::string, int> entryByName;
    std::deque<CachedGraphic> entries;
    int generation = 0;
} cache;

CachedGraphic WholeImage(int graph) {
    CachedGraphic graphic{.graphs = {graph}};
    qz::QueryGraphSize(graph, &graphic.width, &graphic.height);
    return graphic;
}

CachedGraphic Divide(CachedGraphic graphic, CellGrid grid) {
    graphic.columns = grid.columns;
    graphic.rows = grid.rows;
    if (grid.columns < 1 || grid.rows < 1) return graphic;
    const int width = graphic.width / grid.columns, height = graphic.height / grid.rows;
    if (width == 0 || height == 0) return graphic;
    for (int row = 0; row < grid.rows; ++row) {
        for (int column = 0; column < grid.columns; ++column) {
            graphic.graphs.push_back(
                qz::CreateDerivedGraph(column * width, row * height, width, height, graphic.Graph()));
        }
    }
    return graphic;
}

// The graph of an image that is to be cached; -1 after the failure has been reported.
int ReadGraph(const std::string& name, const std::string& user) {
    if (!ResolveDataFile(name)) return -1;
    const int graphAhead = IsMovieFileName(name) ? -1 : TakeImageAhead(name);
    if (graphAhead >= 0) return graphAhead;
    const auto file = ReadDataFile(name);
    if (!file) {
        ShowErrorBox(GetBuiltinText(text::graphicIsMissing),
                     FormatBuiltinText(text::missingGraphicPath, DataFolder() + name) + user,
                     GetBuiltinText(text::readErrorMayCrash));
        return -1;
    }
    const int graph = qz::CreateGraphFromImageInMemory(*file);
    if (graph >= 0) return graph;
    if (IsMovieFileName(name)) {
        ShowErrorBox(GetBuiltinText(text::graphicIsAMovie), name, user);
    } else {
        ShowErrorBox(FormatBuiltinText(text::fileIsNoImage, DataFolder() + name), user);
    }
    return -1;
}

// A text or a backdrop that came first has loaded the image of a character or of tiles in one piece.
void DivideWholeImage(CachedGraphic& graphic, CellGrid grid) {
    if (graphic.columns != 1 || graphic.rows != 1 || (grid.columns == 1 && grid.rows == 1)) return;
    for (int cell = 1; cell <= graphic.CellCount(); ++cell) qz::DeleteGraphHandle(graphic.Graph(cell));
    graphic.graphs.resize(1);
    graphic = Divide(std::move(graphic), grid);
}

bool LoadEntry(const std::string& name, const std::string& user, const auto& gridOfImage) {
    if (name.empty()) return true;
    if (const auto known = cache.entryByName.find(name); known != cache.entryByName.end()) {
        CachedGraphic& graphic = cache.entries[known->second];
        DivideWholeImage(graphic, gridOfImage(graphic));
        return true;
    }
    const int graph = ReadGraph(name, user);
    if (graph < 0) return false;
    const CachedGraphic whole = WholeImage(graph);
    cache.entryByName.emplace(name, static_cast<int>(cache.entries.size()));
    cache.entries.push_back(Divide(whole, gridOfImage(whole)));
    return true;
}

}  // namespace

bool LoadGraphic(const std::string& name, CellGrid grid, const std::string& user) {
    return LoadEntry(name, user, [grid](const CachedGraphic&) { return grid; });
}

bool LoadGraphic(const std::string& name, CellSize size) {
    return LoadEntry(name, {}, [size](const CachedGraphic& image) {
        return CellGrid{image.width / std::max(size.width, 1), image.height / std::max(size.height, 1)};
    });
}

int FindCachedGraphic(const std::string& name) {
    const auto found = cache.entryByName.find(name);
    return found == cache.entryByName.end() ? noGraphicEntry : found->second;
}

const CachedGraphic& CachedGraphicAt(int entry) {
    static const CachedGraphic nothing;
    return HasIndex(cache.entries, entry) ? cache.entries[entry] : nothing;
}

void DeleteAllCachedGraphics() {
    for (const CachedGraphic& graphic : cache.entries) {
        for (int graph : graphic.graphs) qz::DeleteGraphHandle(graph);
    }
    cache.entries.clear();
    cache.entryByName.clear();
    ++cache.generation;
}

int GraphicCacheGeneration() { return cache.generation; }

bool ReLoadGraphic(GraphicsReload reason) {
    std::vector<std::string> names;
    if (reason == GraphicsReload::ModeChanged) {
        for (CachedGraphic& graphic : cache.entries) graphic.graphs.clear();
        for (const auto& [name, entry] : cache.entryByName) names.push_back(name);
    }
    const ImagesAhead ahead(names);
    for (const auto& [name, entry] : cache.entryByName) {
        CachedGraphic& graphic = cache.entries[entry];
        int graph = graphic.Graph() < 0 ? TakeImageAhead(name) : -1;
        const auto file = graph < 0 ? ReadDataFile(name) : FileBytes();
        if (!file) {
            ShowErrorBox(FormatBuiltinText(text::reloadedGraphicIsMissing, DataFolder() + name, name),
                         GetBuiltinText(text::fileReadErrorTitle));
            return false;
        }
        if (graphic.Graph() >= 0) {
            qz::RecreateGraphFromImageInMemory(*file, graphic.Graph());
            continue;
        }
        if (graph < 0) graph = qz::CreateGraphFromImageInMemory(*file);
        graphic = Divide(WholeImage(graph), {graphic.columns, graphic.rows});
    }
    return true;
}

int LoadDividedGraphic(const std::string& name, CellGrid grid, std::vector<int>* cells, bool quiet) {
    if (name.empty()) return -1;
    const auto path = ResolveDataFile(name);
    if (!path) return -1;
    if (!DataFileExists(name)) {
        if (!quiet) {
            ShowErrorBox(FormatBuiltinText(text::dividedGraphicIsMissing, DataFolder() + name, grid.columns, grid.rows),
                         GetBuiltinText(text::fileReadErrorTitle));
        }
        return -1;
    }
    // In test play the author goes on editing the files, so the library mustn't come back to them.
    const int graph = TestPlayMode() ? qz::CreateGraphFromImageInMemory(ReadDataFile(name).value_or(FileBytes()))
                                     : qz::LoadGraphFile(path->c_str());
    if (graph < 0) {
        ShowErrorBox(FormatBuiltinText(text::fileIsUnreadable, name), {}, FormatEventLocation());
        return -1;
    }
    if (cells && (grid.columns > 1 || grid.rows > 1)) *cells = Divide(WholeImage(graph), grid).graphs;
    return graph;
}

bool IsMovieFileName(std::string_view name) {
    constexpr size_t endingSize = 4;
    if (name.size() < endingSize) return false;
    const std::string ending = AsciiLowerCase(name.substr(name.size() - endingSize));
    return ending == ".avi" || ending == ".mp4" || ending == ".mpg" || ending == ".ogv";
}
