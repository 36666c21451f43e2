// The half of Game_CharacterSprite that chooses a character's cell and puts it on the screen.

#include "BasicGameData.h"
#include "Game_CharacterSprite.h"
#include "Game_System.h"
#include "MapDrawing.h"
#include "MaskScreens.h"
#include "Numbers.h"
#include "ScreenTone.h"
#include "TileValue.h"

namespace {

constexpr int full = 255;

// The cell of a sheet in the row of the character's direction, from 1.
int CellFacing(const Game_Character& character, int columns, int64_t column) {
    const int direction = character.direction;
    // Directions 2, 4, 6 and 8 give rows 0 to 3. On a sheet without diagonals, rounding sends 1
    // and 3 to row 0, 7 to row 2 and 9 to row 3.
    int64_t row = (int64_t{direction} - 2) / 2;
    if (character.eightDirectionChip && (direction == 1 || direction == 3 || direction == 7 || direction == 9)) {
        // Directions 1, 3, 7 and 9 give rows 0 to 3, in the right half of the sheet.
        row = direction < 5 ? direction / 2 : direction / 2 - 1;
        column += columns / 2;
    }
    // Direction 8 with 6 columns and column 2 is cell 3 * 6 + 2 + 1 = 21. A huge pattern is
    // clamped instead of overflowing, and DrawCharacterSprite then refuses the cell.
    return ClampToInt(row * columns + column + 1);
}

bool StandsInBush(const Game_Character& character) {
    const auto& flags = gameMap.tileFlags;
    // A character in the air is in no bush. The test for an empty list also makes flags.back()
    // valid below, which stands in for ids beyond the list.
    if (character.jumpCount != 0 || character.altitude >= 1 || flags.empty()) return false;
    const auto isBush = [&](int x, int layer) {
        const int id = gameMap.GetTileAt(x, character.y + 1, layer);
        return (HasIndex(flags, id) ? flags[id] : flags.back()) & TileFlag::Bush;
    };
    for (int layer = 0; layer < MapData::layerCount; ++layer) {
        // Both places must be bush in the same layer, so a character that is only half over a bush
        // is drawn whole.
        if (isBush(character.x, layer) && isBush(character.x + 1, layer)) return true;
    }
    return false;
}

// Where a character stands on the zoomed map, and the drawing of cells there.
struct Stand {
    enum class Part { Whole, Feet, AboveFeet };

    explicit Stand(const Game_Character& character)
        : x(zoom.Place(int64_t{character.GetScreenX(true)} + gameMap.shakeOffsetX, zoom.centerX)),
          y(zoom.Place(int64_t{character.GetScreenY(true)} + gameMap.shakeOffsetY, zoom.centerY)),
          ground(zoom.Place(int64_t{character.GetScreenGroundY()} + gameMap.shakeOffsetY, zoom.centerY)) {}

    bool IsOffScreen(const SpriteSheet& sheet) const {
        const int64_t width = zoom.Length(sheet.cellWidth), height = zoom.Length(sheet.cellHeight);
        // The upper limit goes by the ground and not by y, so that a character that has risen out
        // of view still gets its shadow drawn.
        return x + width < -TileSize() || x - width > GameWidth() + TileSize() || ground < -4 * TileSize() ||
               y - height > GameHeight() + TileSize();
    }

    static int OnScreen(int64_t position) { return static_cast<int>(WithinReach(position * ScreenScale())); }

    // It narrows and flattens as the character rises.
    void DrawShadow(const SpriteSheet& sheet, int cell, int altitude) const {
        const CachedGraphic& image = CachedGraphicAt(sheet.entry);
        if (image.CellCount() == 0) return;
        const int64_t halfWidth = zoom.Length(sheet.cellWidth / 2), rise = std::max(altitude, 0);
        // For a half width of 16 and an altitude of 40, the upper and lower edges move in by
        // min(8, 5) = 5 and the sides by min(12, 10) = 10, so a width of 32 shrinks to 12. The
        // limits keep the sides from crossing, however high the character is.
        const int64_t flatter = std::min(halfWidth / 2, rise / 8), narrower = std::min(4 * halfWidth / 5, rise / 4);
        qz::DrawGraphStretched(OnScreen(x - halfWidth + narrower),
                               OnScreen(ground - zoom.Length(sheet.cellHeight) + flatter),
                               OnScreen(x + halfWidth - narrower), OnScreen(ground - flatter),
                               image.Graph(std::clamp(cell, 1, image.CellCount())), true);
    }

    void DrawCell(const SpriteSheet& sheet, int cell, Part part) const {
        const int graph = CachedGraphicAt(sheet.entry).Graph(cell);
        if (graph < 0) return;
        const int64_t halfWidth = zoom.Length(sheet.cellWidth / 2), top = y - zoom.Length(sheet.cellHeight);
        const int left = OnScreen(x - halfWidth);
        if (part == Part::Whole) {
            if (zoom.IsPixelForPixel()) {
                qz::DrawGraphAt(left, OnScreen(top), graph, true);
            } else {
                qz::DrawGraphStretched(left, OnScreen(top), OnScreen(x + halfWidth), OnScreen(y), graph, true);
            }
            return;
        }
        const bool isFeet = part == Part::Feet;
        // The feet are the lowest half tile, or the whole cell if it is lower than that. With
        // tiles of 32 and a cell 48 high, they are the rows 32 to 47, and the rest is rows 0 to
        // 31. If nothing is left above the feet, that part has height 0 and is skipped.
        const int feet = std::min(TileSize() / 2, sheet.cellHeight), rest = sheet.cellHeight - feet;
        const int source = isFeet ? rest : 0, height = isFeet ? feet : rest;
        // Both parts end at this same line, so that rounding in a zoomed map leaves neither a gap
        // nor an overlap between them.
        const int64_t cut = y - zoom.Length(feet);
        const int from = OnScreen(isFeet ? cut : top), to = OnScreen(isFeet ? y : cut);
        if (height == 0) return;
        if (zoom.IsPixelForPixel()) {
            qz::DrawGraphPart(left, from, 0, source, sheet.cellWidth, height, graph, true);
        } else {
            qz::DrawGraphPartStretchedF(left, from, OnScreen(x - halfWidth + zoom.Length(sheet.cellWidth)), to, 0,
                                        source, sheet.cellWidth, height, graph, true);
        }
    }

    // Must stay declared before x, y and ground: members are initialized in this order, and the
    // constructor computes those from the zoom.
    const MapZoom zoom;
    // x is the middle of the cell, y its lower edge, and ground the line on which the shadow lies.
    // They are zoomed game pixels; OnScreen adds the screen's scale.
    int64_t x, y, ground;
};

// A character's blend numbers. Plain multiplying would ignore the alpha of its sheet and draw a black box around it.
qz::BlendMode BlendOf(const Game_Character& character) {
    constexpr std::array modes{qz::BlendMode::Alpha, qz::BlendMode::Add, qz::BlendMode::Subtract,
                               qz::BlendMode::MultiplyByParameter};
    // An unknown number is drawn as Alpha.
    return modes[HasIndex(modes, character.blendMode) ? character.blendMode : 0];
}

// On top of the tone's darkness.
void Darken(const std::array<int, 3>& effect) {
    std::array<int, 3> brightness;
    qz::GetBrightColor(&brightness[0], &brightness[1], &brightness[2]);
    // A brightness of 200 with an effect of -51 becomes 200 * 204 / 255 = 160. Positive effects
    // change nothing here, as they are left to ShowOnlyWhatIsAdded.
    const auto part = [&](int index) { return brightness[index] * std::clamp(full + effect[index], 0, full) / full; };
    qz::SetBrightColor(part(0), part(1), part(2));
}

void ShowOnlyWhatIsAdded(const std::array<int, 3>& effect) {
    const auto part = [&](int index) { return std::clamp(effect[index], 0, full); };
    qz::SetBrightColor(part(0), part(1), part(2));
}

}  // namespace

std::optional<std::array<int, 3>> ColorEffectOf(const Game_Character& character) {
    if (character.flash.left <= 0 && character.pulse.period <= 0) return {};
    constexpr int whole = 1000, unchanged = 100;
    const auto share = [](int64_t part, int of) {
        // In thousandths: 5 frames left of 20 give 250. The max guards against a total of 0.
        return std::clamp<int64_t>(part * whole / std::max(of, 1), 0, whole);
    };
    const int64_t flash = share(character.flash.left, character.flash.total);
    const int64_t pulse = share(character.pulse.Strength(), character.pulse.period);

    std::array<int, 3> effect;
    for (int part = 0; part < 3; ++part) {
        const auto levels = [part](int color, int64_t strength) {
            // Red is in the highest of the three bytes. Each byte is a percentage in which 100
            // changes nothing: 200 at a strength of 500 gives 100 * 500 / 1000 = 50, times 2.55
            // about 127, and values below 100 give negative levels.
            const int percent = color >> (16 - 8 * part) & 0xFF;
            return (percent - unchanged) * strength / whole * 2.55;
        };
        const int byFlash = static_cast<int>(levels(character.flashColor, flash));
        effect[part] = static_cast<int>(levels(character.pulseColor, pulse) + byFlash);
    }
    return effect;
}

int Game_CharacterSprite::Cell(const Game_Character& character) const {
    // Chips count from 0, cells from 1.
    if (tileGraphic_ >= 0) return ClampToInt(int64_t{tileGraphic_} + 1);
    if (chipKind_ == ChipKind::Single) return 1;
    // A fixed cell beyond the sheet is ignored, and the character is animated as usual.
    if (character.fixedCell >= 1 && character.fixedCell <= CachedGraphicAt(body_.entry).CellCount()) {
        return character.fixedCell;
    }
    const bool animates = character.moving || character.movingPrev || character.movingPrev2 || character.animMode == 1;
    int64_t column = character.pattern;
    // Column 0 is the standing cell, so walking pattern 2 is in column 3.
    if (chipKind_ == ChipKind::WithStandingCell) column = animates ? column + 1 : 0;
    // The standing cycle comes first: with 3 patterns, walking pattern 1 is in column 4.
    if (chipKind_ == ChipKind::WithStandingCycle && animates) column += basicGameData.patternCount;
    return CellFacing(character, body_.columns, column);
}

void Game_CharacterSprite::DrawCharacterSprite(Game_Character& character) {
    // Has to come first, since the entry and the cell size that are used below may change here.
    LoadCharacterChips(character);
    if (layerIsMissing_ || body_.entry == noGraphicEntry) return;
    Stand stand(character);
    if (stand.zoom.ShowsNothing() || stand.IsOffScreen(body_)) return;
    const int cell = Cell(character);
    const int opacity = static_cast<int>(std::clamp<int64_t>(
        int64_t{std::min(character.opacity, HighestOpacity())} + character.OpacityOffset(), 0, full));
    // Leaves before any blend, mask or brightness has been changed, so there is nothing to
    // restore.
    if (opacity == 0 || cell < 1 || cell > CachedGraphicAt(body_.entry).CellCount()) return;
    // Added after the zoom, so the shift is the same number of game pixels at every zoom.
    stand.y += gameSystem.spriteOffsetY;
    stand.ground += gameSystem.spriteOffsetY;

    const bool inBush = StandsInBush(character);
    const auto drawPart = [&](Stand::Part part) {
        stand.DrawCell(body_, cell, part);
        for (const SpriteSheet& layer : layers_) stand.DrawCell(layer, cell, part);
    };
    // The blend mode that is set holds for the feet, or for all of a character outside a bush.
    const auto drawFigure = [&](qz::BlendMode aboveFeet) {
        drawPart(inBush ? Stand::Part::Feet : Stand::Part::Whole);
        if (!inBush) return;
        // In a bush, the feet were drawn with the fainter setting made by the caller; only the
        // rest gets the full opacity of the character.
        SetBlend(aboveFeet, opacity);
        drawPart(Stand::Part::AboveFeet);
    };

    SetMaskedDrawing(character.maskMode);
    // In a bush, the shadow and the feet get a third of the opacity: 85 of 255.
    SetBlend(BlendOf(character), inBush ? opacity / 3 : opacity);
    // A chip or a single picture has no rows for directions, so its shadow always shows the first
    // cell.
    const bool turns = tileGraphic_ < 0 && chipKind_ != ChipKind::Single;
    stand.DrawShadow(shadow_, turns ? CellFacing(character, shadow_.columns, character.pattern) : 1,
                     character.altitude);

    // What the effect takes away darkens the figure; what it adds is a second one on top.
    const auto effect = ColorEffectOf(character);
    if (effect) Darken(*effect);
    drawFigure(BlendOf(character));
    if (!effect) return;
    ShowOnlyWhatIsAdded(*effect);
    // The feet, or the whole figure outside a bush, are added in this mode; the part above the
    // feet sets its own in drawFigure.
    qz::ChangeDrawBlendMode(qz::BlendMode::Add, full);
    drawFigure(qz::BlendMode::Add);
    // Both passes have changed the brightness, and whatever is drawn next would be tinted without
    // this.
    ApplyScreenTone(TonePass::Brightness);
}
