#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "Game_Tileset.h"
#include "MapDrawing.h"

// The tiles of one frame, drawn in three passes so that characters can stand between them. The layers of a cell are
// always drawn in their order: a tile belongs to the latest pass of itself and of those under it.
class TilePasses {
public:
    // Sorts the tiles of the current map, as it is scrolled and shaken now, into the passes.
    explicit TilePasses(const Game_Tileset& tileset);

    // The top of the screen on the map in game pixels, without the shake; on a looping map within its first lap.
    static int ScrollY();

    // Draws, in every row, the tiles up to this class that haven't been drawn yet.
    void DrawTileLayer(DrawClass pass);
    // Draws one row of the map among the characters. Rows count on beyond the edge of a looping map.
    void DrawTileRow(int mapRow);

    // A tile with a negative value was met and reported. Those after it are not drawn.
    bool Failed() const { return failed_; }

private:
    // The cells along one side of the screen. Cell 0 is the one at its edge.
    struct Axis {
        Axis(const MapAxis& map, int64_t scroll);
        int TileAt(int cell) const;  // -1 beyond the map
        int Position(int cell) const { return cell * TileSize() - offset; }

        MapAxis map;
        int firstTile, offset;
        int first = -1, end;  // of the cells that are drawn
    };

    // A chip or a quarter of an autotile, on the screen before the zoom.
    struct Square {
        int x, y, side, row;
        int graph;  // -1 once it has been drawn
    };

    struct Autotile {
        const CachedGraphic* image;
        int frame;
    };

    std::vector<Square>& Squares(DrawClass pass) { return passes_[static_cast<int>(pass)]; }
    // No tile of the row is drawn before `firstPass`, and one that belongs after `lastPass` is left out.
    void SortRow(int row, DrawClass firstPass, DrawClass lastPass);
    bool HasImage(int32_t value) const;
    void AddQuarters(std::vector<Square>& squares, int32_t value, int column, int row) const;
    void Draw(std::span<Square> squares) const;
    double Zoomed(int position, int64_t center) const;  // in screen pixels
    void DrawZoomed(const Square& square) const;
    void ReportNegativeTile(int32_t value, int layer, int column, int row);

    const CachedGraphic& chips_;
    std::array<Autotile, firstChipId> autotiles_;  // by tile id
    const MapZoom zoom_;
    const Axis columns_, rows_;
    std::array<std::vector<Square>, 3> passes_;  // by DrawClass, each row by row
    bool failed_ = false;
};
