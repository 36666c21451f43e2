#include "TilePasses.h"

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "Game_System.h"
#include "MaskScreens.h"
#include "Numbers.h"

TilePasses::Axis::Axis(const MapAxis& axis, int64_t scroll)
    : map(axis),
      firstTile(static_cast<int>(scroll / TileSize())),
      offset(static_cast<int>(scroll % TileSize())),
      end((map.screen + TileSize() - 1) / TileSize() + 1) {
    constexpr int leastMargin = 32;
    if (end * TileSize() - map.screen < leastMargin) ++end;
}

int TilePasses::Axis::TileAt(int cell) const {
    const int tile = firstTile + cell;
    if (tile >= 0 && tile < map.tiles) return tile;
    return map.loops ? FloorRemainder(tile, map.tiles) : -1;
}

TilePasses::TilePasses(const Game_Tileset& tileset)
    : chips_(CachedGraphicAt(tileset.baseEntry)),
      columns_(gameMap.AxisX(), int64_t{gameMap.displayX / quartersPerPixel} - gameMap.shakeOffsetX),
      rows_(gameMap.AxisY(), int64_t{ScrollY()} - gameMap.shakeOffsetY) {
    for (int id = 0; id < firstChipId; ++id) autotiles_[id] = {&tileset.Autotile(id), tileset.CurrentAutotileFrame(id)};
}

int TilePasses::ScrollY() {
    const int scroll = gameMap.displayY / quartersPerPixel;
    return gameMap.loopY ? FloorRemainder(scroll, gameMap.AxisY().Pixels()) : scroll;
}

void TilePasses::DrawTileLayer(DrawClass pass) {
    BeginDrawing();
    if (pass == DrawClass::BelowCharacters) {
        for (int row = firstCell; row < rows_.end; ++row) BeginRow(row, pass);
    } else {
        for (Cell& cell : waiting_) DrawCell(cell, pass);
    }
}

void TilePasses::DrawTileRow(int mapRow) {
    const int row = mapRow - rows_.firstTile;
    if (row < firstCell - 1 || row > rows_.end) return;
    BeginDrawing();
    // This pass reaches a row further at either end than the others, which shows when the map is zoomed out.
    if (row < firstCell || row == rows_.end) return BeginRow(row, DrawClass::AmongCharacters);
    for (Cell& cell : std::ranges::equal_range(waiting_, row, {}, &Cell::row))
        DrawCell(cell, DrawClass::AmongCharacters);
}

void TilePasses::BeginDrawing() const {
    SetMaskedDrawing(gameSystem.mapDrawSetting == -1 ? 0 : gameSystem.mapDrawSetting);
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
}

void TilePasses::BeginRow(int row, DrawClass pass) {
    const int tileY = rows_.TileAt(row);
    if (tileY < 0 || zoom_.ShowsNothing()) return;
    for (int column = firstCell; column < columns_.end; ++column) {
        Cell cell{column, row, columns_.TileAt(column), tileY};
        if (cell.tileX >= 0 && !DrawCell(cell, pass) && pass == DrawClass::BelowCharacters) waiting_.push_back(cell);
    }
}

inline bool TilePasses::DrawCell(Cell& cell, DrawClass pass) {
    for (; cell.layer < MapData::layerCount && !failed_; ++cell.layer) {
        const int32_t value = gameMap.mapData.Tile(cell.layer, cell.tileX, cell.tileY);
        if (value == emptyTile) continue;
        if (value < 0) {
            ReportNegativeTile(value, cell);
        } else if (!DrawTile(value, columns_.Position(cell.column), rows_.Position(cell.row), pass)) {
            return false;
        }
    }
    return true;
}

// A tile without an image holds up none of those above it.
inline bool TilePasses::DrawTile(int32_t value, int x, int y, DrawClass pass) const {
    const int id = TileId(value);
    const bool hasImage =
        IsChip(value) ? value < chips_.CellCount() : id < firstChipId && autotiles_[id].image->CellCount() > 0;
    if (!hasImage) return true;
    if (DrawClassOf(id) > pass) return false;
    if (IsChip(value)) {
        DrawSquare(x, y, TileSize(), chips_.Graph(value + 1));
        return true;
    }
    const auto [image, frame] = autotiles_[id];
    const int half = TileSize() / 2;
#pragma GCC unroll 4  // so that the digits are found without a division
    for (int quarter = 0; quarter < 4; ++quarter) {
        DrawSquare(x + quarter % 2 * half, y + quarter / 2 * half, half,
                   image->Graph(AutotileCell(value, quarter, frame, image->columns)));
    }
    return true;
}

inline void TilePasses::DrawSquare(int x, int y, int side, int graph) const {
    if (zoom_.IsPixelForPixel()) {
        if (x > -side && y > -side && x < ScreenWidth() && y < ScreenHeight()) qz::DrawGraphAt(x, y, graph, true);
    } else {
        DrawZoomedSquare(x, y, side, graph);
    }
}

void TilePasses::DrawZoomedSquare(int x, int y, int side, int graph) const {
    const auto zoomed = [this](int position, int64_t center) {
        const double scaled = position * ScreenScale(), away = scaled - center * ScreenScale();
        return WithinReach(scaled + away * (zoom_.percent - MapZoom::normal) / MapZoom::normal);
    };
    const double left = zoomed(x, zoom_.centerX), right = zoomed(x + side, zoom_.centerX);
    const double top = zoomed(y, zoom_.centerY), bottom = zoomed(y + side, zoom_.centerY);
    if (gameSystem.smoothMapZoom == 1) {
        // Half a game pixel more keeps seams from opening between the rows.
        const double overlap = 0.5 * ScreenScale() * zoom_.percent / MapZoom::normal;
        qz::DrawGraphStretchedF(left, top, right, bottom + overlap, graph, true);
    } else {
        qz::DrawGraphStretched(left, top, right, bottom, graph, true);
    }
}

void TilePasses::ReportNegativeTile(int32_t value, const Cell& cell) {
    failed_ = true;
    ShowErrorBox(
        GetBuiltinText(u"【エラー】"),
        GetBuiltinText(u"存在しないタイル番号でマップを表示しています、指定箇所を今使用中のチップで上書きしてください"),
        FormatBuiltinText(u"　=>　タイルID %d 　座標(レイヤー%d X:%d Y:%d)", value, cell.layer + 1,
                          columns_.firstTile + cell.column, rows_.firstTile + cell.row));
}
