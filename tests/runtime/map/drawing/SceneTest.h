/*
 * Sets up a small world of known pixels for tests of how the map is drawn. The constructor paints
 * plain images into Data and enters them in the tileset and the system tables. A test then gives
 * ShowMap rows of characters, which become the tiles of the global gameMap, moves time on with
 * Update and reads the screen with Draw or PureColorAt. The state lives in globals, so ShowMap
 * replaces gameMap and gamePlayer before it builds the new map.
 */
#pragma once

#include <gmock/gmock.h>

#include <cmath>

#include "BasicGameData.h"
#include "GameTest.h"
#include "Game_Database.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "MapScene.h"
#include "QzGraphics.h"
#include "ScreenMetrics.h"
#include "ScreenTone.h"
#include "TileValue.h"

// A screen of 8 x 6 tiles of 16 pixels, and images for it. In maps "." is grass, on which stand "|" an upright post,
// "O" a treetop, "w" a bush, "#" a wall and "~" water, an autotile of two frames; a blank is a hole.
class SceneTest : public GameTest {
protected:
    static constexpr int tile = 16, width = 8 * tile, height = 6 * tile;
    // The order is shared: it is that of the cells in chips.png, of the colours in ChipPixel and,
    // up to Wall, of the characters searched in ShowMap and of the flags pushed in the
    // constructor. A change here has to be made in all of them.
    enum Chip { Grass, Post, Treetop, Bush, Wall, Red, Green, Blue };
    // Each part is 0 or 0xFF, the form PureColorAt gives by spreading a part's top bit over the
    // whole part: 0xFF8040D0 becomes 0xFFFF00FF.
    static constexpr uint32_t red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF, white = 0xFFFFFFFF,
                              black = 0xFF000000;

    SceneTest() {
        screenMetrics.tileSize = basicGameData.tileSize = tile;
        OpenScreen(width, height);
        Paint("chips.png", 8 * tile, tile, [](int x, int y) { return ChipPixel(x / tile, x % tile, y); });
        Paint("water.png", 2 * tile, 5 * tile, WaterPixel);
        Paint("hero.png", 48, 96, [](int x, int y) { return FigurePixel(x, y, 0xFFD03030); });
        Paint("friend.png", 48, 96, [](int x, int y) { return FigurePixel(x, y, 0xFF8040D0); });
        // Only the top 4 rows of each 24 pixel cell are painted, so that a hat covers part of the
        // head and leaves the figure below to be seen.
        Paint("hat.png", 48, 96, [](int x, int y) { return y % 24 < 4 && x % 16 > 1 && x % 16 < 14 ? 0xFFFFE000 : 0; });
        // Cells of 16 by 6, three across and four down. The height is stretched by 2.5 before the
        // distance is taken, which flattens the disc to an ellipse.
        Paint("shadow.png", 48, 24,
              [](int x, int y) { return std::hypot(x % 16 - 7.5, (y % 6 - 2.5) * 2.5) < 8 ? 0x90000000 : 0; });
        Paint("white$.png", tile, tile, [](int, int) { return white; });
        Paint("sky.png", width, height,
              [](int x, int y) { return std::hypot(x - 20, y - 12) < 9 ? white : 0xFF5080FF + (y << 8); });
        // The stripes repeat every 32 pixels, which divides both 128 and 96, so the image joins
        // without a seam when it is repeated.
        Paint("fog.png", width, height, [](int x, int y) { return (x + y) % 32 < 10 ? 0xC0FFFFFF : 0; });
        ResizeDbType(systemDatabase, systemType::maps, 1);
        SetDbNumber(systemDatabase, systemType::maps, 0, 4, -2);  // the map leaves the panorama as it is
        AddSystemRow(systemType::shadows, {"shadow.png"});
        AddSystemRow(systemType::panoramas, {"sky.png", 0, 0, 2});
        AddSystemRow(systemType::panoramas, {"fog.png", 8, 0, 0});

        tilesets[0].imageNames = {"chips.png", "water.png"};
        // The entries below firstChipId are for autotiles, and the pushes below go on from there,
        // so chip c has its flags at firstChipId + c.
        tilesets[0].flags.resize(firstChipId);
        tilesets[0].flags[1] = TileFlag::Impassable;
        // The plus turns each flag into an int like the 0, since a braced list must have one type.
        for (int flags : {0, +TileFlag::Upright, +TileFlag::AboveCharacters, +TileFlag::Bush, +TileFlag::Impassable}) {
            tilesets[0].flags.push_back(flags);
        }
    }

    static void Paint(const std::string& name, int across, int down, const std::function<uint32_t(int, int)>& color) {
        WritePicture("Data/" + name, PaintPicture(across, down, color));
    }

    static void AddSystemRow(int type, std::vector<DbValue> cells) {
        systemDatabase.types[type].rows.push_back({std::move(cells), ""});
    }

    static MapEventData Figure(int id, int x, int y, std::string graphic = "friend.png") {
        EventPage page;
        page.graphicName = std::move(graphic);
        return {id, "", x, y, {page}};
    }

    // With an invisible player in its corner.
    static void ShowMap(const std::vector<std::string>& rows, std::vector<MapEventData> events = {}) {
        // The first row sets the width, so there must be one, and no other may be shorter.
        MapData map{.header = {"", 0, static_cast<int>(rows[0].size()), static_cast<int>(rows.size())},
                    .layers = {},
                    .events = events};
        for (auto& layer : map.layers) layer.assign(rows.size() * rows[0].size(), emptyTile);
        for (int y = 0; y < map.header.height; ++y) {
            for (int x = 0; x < map.header.width; ++x) {
                // The position in this string is the Chip: "." gives 0 and "#" gives 4. For a
                // blank or "~" the result is npos, which is greater than Wall and so fails the
                // test below.
                const size_t chip = std::string_view(".|Ow#").find(rows[y][x]);
                // Everything but a blank has grass under it; a blank stays empty in all layers.
                if (rows[y][x] != ' ') map.Tile(0, x, y) = Grass;
                if (rows[y][x] == '~') map.Tile(1, x, y) = AutotileValue(1);
                if (chip != Grass && chip <= Wall) map.Tile(1, x, y) = chip;
            }
        }
        // Has to come after the loops, as the shape of a water tile depends on its neighbours.
        JoinAutotiles(map, 1, {0, 0, map.header.width, map.header.height});
        gameMap = {};
        gamePlayer = {};
        gameMap.SetupMap(0, std::move(map));
        gameMap.RefreshAllEvents();
        ResetMapScene();
    }

    // Moves the world on without drawing it. The scene comes last, after the characters, the map
    // and the tone that it shows.
    static void Update(int frames = 1) {
        for (int frame = 0; frame < frames; ++frame) {
            UpdateAllCharacters(true);
            gameMap.UpdateGameMap();
            UpdateScreenTone();
            UpdateMapScene();
        }
    }

    // Clears first, so that a place nothing is drawn on doesn't keep its last pixels. EXPECT is
    // used because a fatal assertion can't stand in a function that returns a value.
    static TestPicture Draw() {
        qz::ClearDrawTarget();
        EXPECT_TRUE(DrawMapScene());
        return TakePicture();
    }

    // The colour at a point, with each of its parts either all there or not at all.
    static uint32_t PureColorAt(int x, int y) { return (Draw().At(x, y) >> 7 & 0x01010101) * 0xFF; }

private:
    static uint32_t ChipPixel(int chip, int x, int y) {
        const uint32_t colors[] = {x == 0 || y == 0 ? 0xFF409040 : 0xFF50A850,
                                   x > 3 && x < 12 ? 0xFF805020 : 0,
                                   std::hypot(x - 7.5, y - 7.5) < 8 ? 0xFF105020 : 0,
                                   x % 3 ? 0xFF90D030 : 0xFF306010,
                                   y % 4 == 3 ? 0xFF505050 : 0xFFA0A0A0,
                                   red,
                                   green,
                                   blue};
        return colors[chip];
    }

    // The five rows have their shore all around, at the sides, at top and bottom, in the corners
    // and nowhere. The second column repeats them in a lighter blue as the second frame.
    static uint32_t WaterPixel(int x, int y) {
        const bool side = x % tile < 3 || x % tile >= tile - 3, end = y % tile < 3 || y % tile >= tile - 3;
        const bool shore[] = {side || end, side, end, side && end, false};
        return shore[y / tile] ? 0xFFE8D8A0 : x < tile ? 0xFF2060E0 : 0xFF40A0F0;
    }

    // Its eyes tell the direction, and its legs the pattern.
    static uint32_t FigurePixel(int sheetX, int sheetY, uint32_t coat) {
        const int x = sheetX % 16, y = sheetY % 24, pattern = sheetX / 16, row = sheetY / 24;
        // Row 0 has both eyes, row 1 the left one, row 2 the right one and row 3 none.
        const bool eye = y / 2 == 3 && ((x / 2 == 2 && row < 2) || (x / 2 == 5 && row % 2 == 0));
        if (y < 11) return std::hypot(x - 7.5, y - 5.5) > 5.6 ? 0 : eye ? black : 0xFFFFD0A0;
        if (y < 19) return x > 2 && x < 13 ? coat : 0;
        // Pattern 0 lacks the left leg and pattern 2 the right one, while pattern 1 stands on
        // both.
        return (x / 3 == 1 && pattern != 0) || (x / 3 == 3 && pattern != 2) ? 0xFF202060 : 0;
    }
};
