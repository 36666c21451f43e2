#include "TilePasses.h"

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "Game_System.h"
#include "MaskScreens.h"
#include "Numbers.h"
#include "QzMask.h"

TilePasses::Axis::Axis(const MapAxis& axis, int64_t scroll)
    : map(axis),
      firstTile(static_cast<int>(scroll / TileSize())),
      offset(static_cast<int>(scroll % TileSize())),
      end((map.screen + TileSize() - 1) / TileSize() + 1) {
    constexpr int leastMargin = 32;
    if (end * TileSize() - map.screen < leastMargin) ++end;
    // Only a zoom can bring the cells of the margin into view.
    if (gameMap.zoomPercent != MapZoom::normal) return;
    while (Position(first + 1) <= 0) ++first;
    while (Position(end - 1) >= map.screen) --end;
}

int TilePasses::Axis::TileAt(int cell) const {
    const int tile = firstTile + cell;
    if (tile >= 0 && tile < map.tiles) return tile;
    return map.loops ? FloorRemainder(tile, map.tiles) : -1;
}

TilePasses::TilePasses(const Game_Tileset& tileset)
    : chips_(CachedGraphicAt(tileset.baseEntry)),
      columns_(gameMap.AxisX(),
               int64_t{gameMap.AxisX().OnFirstLap(gameMap.displayX) / quartersPerPixel} - gameMap.shakeOffsetX),
      rows_(gameMap.AxisY(), int64_t{ScrollY()} - gameMap.shakeOffsetY) {
    if (zoom_.ShowsNothing()) return;
    for (int id = 0; id < firstChipId; ++id) autotiles_[id] = {&tileset.Autotile(id), tileset.CurrentAutotileFrame(id)};
    for (auto& squares : passes_) squares.reserve(static_cast<size_t>(columns_.end) * rows_.end * MapData::layerCount);

    using enum DrawClass;
    for (int row = rows_.first; row < rows_.end; ++row) SortRow(row, BelowCharacters, AboveCharacters);
    // The middle pass reaches a row further than the first, which shows when the map is zoomed out.
    if (zoom_.percent < MapZoom::normal) SortRow(rows_.end, AmongCharacters, AboveCharacters);
}

int TilePasses::ScrollY() { return gameMap.AxisY().OnFirstLap(gameMap.displayY) / quartersPerPixel; }

// A tile without an image doesn't put those above it off to a later pass.
void TilePasses::SortRow(int row, DrawClass firstPass, DrawClass lastPass) {
    const int tileY = rows_.TileAt(row), y = rows_.Position(row);
    if (tileY < 0 || failed_) return;
    for (int column = columns_.first; column < columns_.end; ++column) {
        const int tileX = columns_.TileAt(column);
        if (tileX < 0) continue;
        DrawClass pass = firstPass;
        for (int layer = 0; layer < MapData::layerCount; ++layer) {
            const int32_t value = gameMap.mapData.Tile(layer, tileX, tileY);
            if (value < 0) return ReportNegativeTile(value, layer, column, row);
            if (value == emptyTile || !HasImage(value)) continue;
            pass = std::max(pass, DrawClassOf(TileId(value)));
            if (pass > lastPass) break;
            if (IsChip(value)) {
                Squares(pass).emplace_back(columns_.Position(column), y, TileSize(), row, chips_.Graph(value + 1));
            } else {
                AddQuarters(Squares(pass), value, column, row);
            }
        }
    }
}

inline bool TilePasses::HasImage(int32_t value) const {
    if (IsChip(value)) return chips_.Graph(value + 1) >= 0;
    return HasIndex(autotiles_, TileId(value)) && autotiles_[TileId(value)].image->CellCount() > 0;
}

void TilePasses::AddQuarters(std::vector<Square>& squares, int32_t value, int column, int row) const {
    const int x = columns_.Position(column), y = rows_.Position(row), half = HalfTile();
    const auto [image, frame] = autotiles_[TileId(value)];
#pragma GCC unroll 4  // so that the digits are found without a division
    for (int quarter = 0; quarter < 4; ++quarter) {
        squares.emplace_back(x + quarter % 2 * half, y + quarter / 2 * half, half, row,
                             image->Graph(AutotileCell(value, quarter, frame, image->columns)));
    }
}

void TilePasses::DrawTileLayer(DrawClass pass) {
    for (std::vector<Square>& squares : std::span(passes_).first(static_cast<int>(pass) + 1)) {
        Draw(squares);
        squares.clear();
    }
}

void TilePasses::DrawTileRow(int mapRow) {
    const int row = mapRow - rows_.firstTile;
    if (row <= rows_.end) Draw(std::ranges::equal_range(Squares(DrawClass::AmongCharacters), row, {}, &Square::row));
}

void TilePasses::Draw(std::span<Square> squares) const {
    SetMaskedDrawing(gameSystem.tileMaskMode == -1 ? 0 : gameSystem.tileMaskMode);
    qz::ChangeDrawBlendMode(qz::BlendMode::None, 255);
    const bool pixelForPixel = zoom_.IsPixelForPixel();
    // On a graphics card each masked draw costs two copies, so all tiles share them.
    const bool masked = !squares.empty() && qz::GetUseMaskScreenFlag();
    if (masked) {
        const auto edge = [this](int y) { return static_cast<int>(Zoomed(y, zoom_.centerY)); };
        const int bottom = squares.back().y + squares.back().side;
        qz::BeginMaskedDraw({0, edge(squares.front().y) - 1, ScreenWidth(), edge(bottom + 1) + 1});
    }
    for (Square& square : squares) {
        if (square.graph < 0) continue;
        if (pixelForPixel) {
            qz::DrawGraphAt(square.x, square.y, square.graph, true);
        } else {
            DrawZoomed(square);
        }
        square.graph = -1;
    }
    if (masked) qz::EndMaskedDraw();
}

double TilePasses::Zoomed(int position, int64_t center) const {
    const double scaled = position * ScreenScale(), away = scaled - center * ScreenScale();
    return WithinReach(scaled + away * (zoom_.percent - MapZoom::normal) / MapZoom::normal);
}

void TilePasses::DrawZoomed(const Square& square) const {
    const double left = Zoomed(square.x, zoom_.centerX), right = Zoomed(square.x + square.side, zoom_.centerX);
    const double top = Zoomed(square.y, zoom_.centerY), bottom = Zoomed(square.y + square.side, zoom_.centerY);
    if (gameSystem.smoothMapZoom == 1) {
        // Half a game pixel more keeps seams from opening between the rows.
        const double overlap = 0.5 * ScreenScale() * zoom_.percent / MapZoom::normal;
        qz::DrawGraphStretchedF(left, top, right, bottom + overlap, square.graph, true);
    } else {
        qz::DrawGraphStretched(left, top, right, bottom, square.graph, true);
    }
}

void TilePasses::ReportNegativeTile(int32_t value, int layer, int column, int row) {
    failed_ = true;
    ShowErrorBox(
        GetBuiltinText(text::errorHeading), GetBuiltinText(text::tileNumberIsInvalid),
        FormatBuiltinText(text::tileAndPlace, value, layer + 1, columns_.firstTile + column, rows_.firstTile + row));
}
