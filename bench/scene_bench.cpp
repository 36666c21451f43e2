/*
 * Measures a frame of the map scene against bare copies of the pictures that are in view. Scene
 * builds the world for both: it writes plain images to a temporary folder and fills the global
 * database, tileset and map, which its destructor clears again in part. VisibleTiles and CellOf
 * read those globals, so a Scene must be alive when they are called. Another pair of benchmarks
 * compares frames that choose the same transition again with frames that leave it alone.
 */
#include <benchmark/benchmark.h>

#include <filesystem>

#include "GameData.h"
#include "GameFolder.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "GraphicCache.h"
#include "MapScene.h"
#include "QzChar.h"
#include "QzGraph.h"
#include "ScreenMetrics.h"
#include "SoftwareScreen.h"
#include "TileValue.h"
#include "Transition.h"

// A screen of 640 x 480 full of ground, with autotiles, upright tiles, treetops and some thirty characters: drawn as
// the map scene, and as nothing but the copies of the pictures that can be seen, from a list that is ready.
namespace {

constexpr int width = 640, height = 480, tile = 32, figureHeight = 48;
// Neither is a multiple of the tile size, so tiles are cut at the edges: 44 is one tile and 12
// pixels, and the view touches columns 1 to 21 and rows 1 to 16.
constexpr int scrollX = 44, scrollY = 52;
constexpr int mostEvents = 2'000;

void WriteImage(const std::string& name, int across, int down) {
    const int graph = qz::MakeEmptyGraph(across, down);
    qz::FillGraphColor(graph, 60, 160, 80, 255);
    qz::SaveGraphAsPng(graph, 0, 0, across, down, (DataPath() + name).c_str());
}

// Thirty stand in the first screen, and up to mostEvents in all further on.
std::vector<MapEventData> MakeEvents(int side) {
    EventPage page;
    page.graphicName = "figure.png";
    std::vector<MapEventData> events;
    // The columns run from 2 to 19 and the rows from 3 to 15, all within the view. As 18 and 13
    // have no common divisor, no two of the thirty share a tile.
    for (int id = 0; id < 30; ++id) events.push_back({id, "", 2 + id * 7 % 18, 3 + id * 5 % 13, {page}});
    // With a side of 30 the bound is 900 / 100 = 9, so the loop doesn't run and the remainder by
    // side - 30 = 0 is never taken. With 500 it is 2500, cut to 2000, and the columns start at 30,
    // to the right of the view.
    for (int id = 30; id < std::min(side * side / 100, mostEvents); ++id) {
        events.push_back({id, "", 30 + id * 37 % (side - 30), id * 11 % side, {page}});
    }
    return events;
}

MapData MakeMap(int side) {
    MapData map{{"", 0, side, side}, {}, MakeEvents(side)};
    for (auto& layer : map.layers) layer.assign(side * side, emptyTile);
    for (int x = 0; x < side; ++x) {
        for (int y = 0; y < side; ++y) {
            map.Tile(0, x, y) = (x + y) % 4;
            if ((x / 3 + y / 2) % 5 == 0) map.Tile(1, x, y) = AutotileValue(1);
            // These are chips 4 to 6, of which Scene flags 5 as upright and 6 as above the
            // characters.
            if ((x * 3 + y) % 7 == 0) map.Tile(2, x, y) = 4 + (x + y) % 3;
        }
    }
    // This comes after the loops, so that it finds the autotiles of layer 1 complete.
    JoinAutotiles(map, 1, {0, 0, side, side});
    return map;
}

// Works on global state, so two of them must not be alive at once. The base class is built first
// and destroyed last, so the cached graphics are deleted while the screen still exists.
struct Scene : SoftwareScreen {
    explicit Scene(int side) : SoftwareScreen(width, height) {
        qz::SetCharCode(qz::charCode::utf8);
        screenMetrics = {};
        systemDatabase = GameData().system;
        gameFolders.game = (std::filesystem::temp_directory_path() / "tekto-scene/").string();
        std::filesystem::create_directories(DataPath());
        WriteImage("chips.png", chipsPerRow * tile, tile);
        WriteImage("water.png", 3 * tile, 5 * tile);
        WriteImage("figure.png", 3 * tile, 4 * figureHeight);
        tilesets[0].imageNames = {"chips.png", "water.png"};
        tilesets[0].flags.assign(firstChipId + chipsPerRow, 0);
        tilesets[0].flags[TileId(5)] = TileFlag::Upright;
        tilesets[0].flags[TileId(6)] = TileFlag::AboveCharacters;
        gameMap.SetupMap(0, MakeMap(side));
        gameMap.RefreshAllEvents();
        gameMap.displayX = scrollX * quartersPerPixel;
        gameMap.displayY = scrollY * quartersPerPixel;
        ResetMapScene();
    }
    ~Scene() {
        DeleteAllCachedGraphics();
        gameMap = {};
        std::filesystem::remove_all(gameFolders.game);
        gameFolders = {};
    }
};

void OurScene(benchmark::State& state, int side) {
    const Scene scene(side);
    for (auto _ : state) DrawMapScene();
}

struct Copy {
    int x, y, graph;
};

int CellOf(const std::string& name, int cell) { return CachedGraphicAt(FindCachedGraphic(name)).Graph(cell); }

// Collects the copies in drawing order, layer by layer within each tile. Each CellOf looks its
// picture up by name, so the list is made before the timed loop.
std::vector<Copy> VisibleTiles() {
    std::vector<Copy> copies;
    for (int y = scrollY / tile; y * tile < scrollY + height; ++y) {
        for (int x = scrollX / tile; x * tile < scrollX + width; ++x) {
            for (int layer = 0; layer < MapData::layerCount; ++layer) {
                const int value = gameMap.mapData.Tile(layer, x, y), left = x * tile - scrollX,
                          top = y * tile - scrollY;
                // Cells are counted from 1 here, so chip 0 is cell 1.
                if (IsChip(value)) copies.push_back({left, top, CellOf("chips.png", value + 1)});
                for (int quarter = 0; value > emptyTile && quarter < 4; ++quarter) {
                    // The image is 3 tiles wide, which makes 6 half tiles in a row, and each
                    // pattern takes two such rows. Pattern 2 with quarter 3, the lower right one,
                    // gives 1 + (4 + 1) * 6 + 1 = 32.
                    const int cell = 1 + (2 * QuarterPattern(value, quarter) + quarter / 2) * 6 + quarter % 2;
                    copies.push_back(
                        {left + quarter % 2 * tile / 2, top + quarter / 2 * tile / 2, CellOf("water.png", cell)});
                }
            }
        }
    }
    return copies;
}

void BareCopies(benchmark::State& state, int side) {
    const Scene scene(side);
    const std::vector<Copy> tiles = VisibleTiles();
    std::vector<Copy> sprites;
    for (const Game_Event& event : gameMap.events) {
        // The position of an event is taken as the middle of its feet, so half the width and the
        // full height lead to the upper left corner.
        const int x = event.GetScreenX(true) - tile / 2, y = event.GetScreenY(true) - figureHeight;
        // Testing the right and lower edges is enough: the first thirty events are in view, and
        // the others lie to the right of it.
        if (x < width && y < height) sprites.push_back({x, y, CellOf("figure.png", 2)});
    }
    for (auto _ : state) {
        qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
        for (const Copy& copy : tiles) qz::DrawGraphAt(copy.x, copy.y, copy.graph, true);
        qz::ChangeDrawBlendMode(qz::BlendMode::Alpha, 254);
        for (const Copy& copy : sprites) qz::DrawGraphAt(copy.x, copy.y, copy.graph, true);
    }
}

// A transition is set again in every frame, with a rule image as large as a screen can be.
void SetTransition(benchmark::State& state, bool again) {
    const Scene scene(30);
    WriteImage("rule.png", 1920, 1080);
    ResizeDbType(systemDatabase, systemType::transitions, 1);
    SetDbString(systemDatabase, systemType::transitions, 0, 0, "rule.png");
    // Both variants choose the transition once before the loop, so they differ only in the
    // repeated call. Entry 0 is the one that was just given the rule image.
    ChooseTransition({.imageId = 0});
    for (auto _ : state) {
        if (again) ChooseTransition({.imageId = 0});
        DrawMapScene();
    }
    // This runs before the destructor of scene, which deletes the cached graphics.
    DeleteTransitionGraphics();
}
BENCHMARK_CAPTURE(SetTransition, , true)->Name("SameTransition/ours");
BENCHMARK_CAPTURE(SetTransition, , false)->Name("SameTransition/a frame without it");

// The view shows the same ground and the same thirty figures on both sizes of map. What differs is
// what lies outside it: 250,000 cells a layer and 2000 events against 900 cells and 30 events.
BENCHMARK_CAPTURE(OurScene, , 500)->Name("MapScene/ours");
BENCHMARK_CAPTURE(BareCopies, , 500)->Name("MapScene/bare copies");
BENCHMARK_CAPTURE(OurScene, , 30)->Name("MapScene on a small map/ours");
BENCHMARK_CAPTURE(BareCopies, , 30)->Name("MapScene on a small map/bare copies");

}  // namespace
