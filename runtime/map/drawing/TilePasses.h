#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "Game_Tileset.h"
#include "MapDrawing.h"

// The tiles of one frame, drawn in three passes so that characters can stand between them. The layers of a cell are
// always drawn in their order: a pass stops at the first tile that belongs to a later one, which goes on from there.
class TilePasses {
public:
    // For the current map, as it is scrolled and shaken now.
    explicit TilePasses(const Game_Tileset& tileset);

    // The top of the screen on the map in game pixels, without the shake; on a looping map within its first lap.
    static int ScrollY();

    // What is left of every row up to this class. BelowCharacters comes first, and once.
    void DrawTileLayer(DrawClass pass);
    // The same for one row of the map among the characters. Rows count on beyond the edge of a looping map.
    void DrawTileRow(int mapRow);

    // A tile with a negative value was met and reported. Nothing more is drawn then.
    bool Failed() const { return failed_; }

private:
    // The cells along one side of the screen. Cell 0 is the one at its edge.
    struct Axis {
        Axis(const MapAxis& map, int64_t scroll);
        int TileAt(int cell) const;  // -1 beyond the map
        int Position(int cell) const { return cell * TileSize() - offset; }

        MapAxis map;
        int firstTile, offset;
        int end;  // of the cells that are drawn, which begin at firstCell
    };

    static constexpr int firstCell = -1;

    struct Cell {
        int column, row;
        int tileX, tileY;
        int layer = 0;  // the next to be drawn
    };

    struct Autotile {
        const CachedGraphic* image;
        int frame;
    };

    void BeginDrawing() const;
    void BeginRow(int row, DrawClass pass);
    // Both give false when a tile waits for a later pass.
    bool DrawCell(Cell& cell, DrawClass pass);
    bool DrawTile(int32_t value, int x, int y, DrawClass pass) const;
    void DrawSquare(int x, int y, int side, int graph) const;
    void DrawZoomedSquare(int x, int y, int side, int graph) const;
    void ReportNegativeTile(int32_t value, const Cell& cell);

    const CachedGraphic& chips_;
    std::array<Autotile, firstChipId> autotiles_;  // by tile id
    const MapZoom zoom_;
    const Axis columns_, rows_;
    std::vector<Cell> waiting_;  // those that the first pass has left unfinished, row by row
    bool failed_ = false;
};
