/*
 * Keeps the images of one character loaded: a body, a shadow and the layers on top of the body,
 * all cut into equal cells. LoadCharacterChips compares what was loaded last with what the
 * character asks for now, and loads only the sheets that differ. The body goes first, because its
 * columns and cell size are the measure by which layers are cut and checked. A sheet holds an
 * entry number of the graphic cache instead of pixels, so a sprite must be replaced once the cache
 * has been emptied.
 */
#include "Game_CharacterSprite.h"

#include "BasicGameData.h"
#include "BuiltinText.h"
#include "ErrorReport.h"
#include "EventPosition.h"
#include "Game_Database.h"
#include "Game_Map.h"
#include "ScreenMetrics.h"
#include "TileValue.h"

namespace {

constexpr int directionRows = 4;

// With a patternCount of 3, a sheet has 3 columns, 4 with a standing cell and 6 with a standing
// cycle. Diagonal directions double that: they take the right half of the sheet.
int ColumnsOf(int chipKind, bool withDiagonals) {
    if (chipKind == ChipKind::Single) return 1;
    const int patterns = basicGameData.patternCount;
    const int standing = chipKind == ChipKind::WithStandingCell    ? 1
                         : chipKind == ChipKind::WithStandingCycle ? patterns
                                                                   : 0;
    return (standing + patterns) * (withDiagonals ? 2 : 1);
}

// False when the file can't be loaded; an empty name gives a sheet without an image.
bool LoadSheet(SpriteSheet& sheet, const std::string& fileName, CellGrid grid, const Game_Character& character) {
    const bool isEvent = !character.InParty();
    const bool loaded =
        LoadGraphic(fileName, grid, isEvent ? FormatBuiltinText(text::locationMapEvent, character.id) : "");
    const int entry = FindCachedGraphic(fileName);
    const CachedGraphic& image = CachedGraphicAt(entry);
    // The name is kept even when loading failed, so that the next comparison finds no change and
    // doesn't try again. Cell sizes are rounded down: 100 pixels in 3 columns make cells of 33,
    // and one pixel belongs to no cell.
    sheet = {fileName, entry, grid.columns, image.width / grid.columns, image.height / grid.rows};
    return loaded;
}

const std::string& BodyFileOf(const Game_Character& character) {
    return character.graphicNumber >= 0 ? gameMap.tilesetImage : character.graphicName;
}

std::string ShadowFileOf(const Game_Character& character) {
    const bool hasShadow = basicGameData.characterShadows && character.shadowNumber != noShadow &&
                           !character.graphicName.empty() && GetDbItemCount(systemDatabase, systemType::shadows) > 0;
    return hasShadow ? GetDbString(systemDatabase, systemType::shadows, character.shadowNumber, 0) : "";
}

}  // namespace

void Game_CharacterSprite::LoadCharacterChips(Game_Character& character) {
    const bool bodyChanged = tileGraphic_ != character.graphicNumber || chipKind_ != character.chipKind ||
                             body_.fileName != BodyFileOf(character);
    if (bodyChanged) LoadBody(character);
    // A new body can change the shadow too, since ShadowFileOf gives none to a character without a
    // graphic name and the columns follow eightDirectionChip.
    if (bodyChanged || character.shadowLoaded != character.shadowNumber) LoadShadow(character);
    character.cellWidth = body_.cellWidth;
    character.cellHeight = body_.cellHeight;
    // Layers wait for a body, by which they are cut and measured.
    const bool layersChanged = character.layersChanged || layers_.size() != character.layerNames.size();
    // Until there is a body, layersChanged stays set, so that a later call still loads them.
    if (layersChanged && body_.entry != noGraphicEntry) LoadLayers(character);
}

CellGrid Game_CharacterSprite::Grid() const {
    return {body_.columns, chipKind_ == ChipKind::Single ? 1 : directionRows};
}

void Game_CharacterSprite::LoadBody(const Game_Character& character) {
    tileGraphic_ = character.graphicNumber;
    chipKind_ = character.chipKind;
    const std::string& fileName = BodyFileOf(character);
    if (tileGraphic_ >= 0) {
        // The tile set has loaded the image, or reported why not.
        body_ = {fileName, FindCachedGraphic(fileName), chipsPerRow, TileSize(), TileSize()};
    } else {
        // Must be set before the call below, because Grid() reads it.
        body_.columns = ColumnsOf(chipKind_, character.eightDirectionChip);
        LoadSheet(body_, fileName, Grid(), character);
    }
}

void Game_CharacterSprite::LoadShadow(Game_Character& character) {
    // Noted before loading, so that a shadow that fails isn't tried again at every call.
    character.shadowLoaded = character.shadowNumber;
    LoadSheet(shadow_, ShadowFileOf(character),
              {ColumnsOf(ChipKind::Plain, character.eightDirectionChip), directionRows}, character);
}

void Game_CharacterSprite::LoadLayers(Game_Character& character) {
    // Cleared before the loop, so that a layer that can't be loaded is reported once.
    // layerIsMissing_ then keeps the character from being drawn until its layers change.
    character.layersChanged = layerIsMissing_ = false;
    layers_.resize(character.layerNames.size());
    for (size_t index = 0; index < layers_.size(); ++index) {
        SpriteSheet& layer = layers_[index];
        if (!LoadSheet(layer, character.layerNames[index], Grid(), character)) {
            layerIsMissing_ = true;
            return;
        }
        if (layer.entry == noGraphicEntry || FitsBody(layer)) continue;
        const CachedGraphic& image = CachedGraphicAt(layer.entry);
        ShowErrorBox(FormatBuiltinText(text::layerDiffersFromBody, image.width, image.height,
                                       body_.cellWidth * Grid().columns, body_.cellHeight * Grid().rows),
                     layer.fileName, FormatEventLocation());
        // A layer of the wrong size is only taken off, and the others are still drawn. Its empty
        // name stays in the list, so that both lists remain equally long and no reload is
        // triggered.
        character.layerNames[index].clear();
        layer = {};
    }
}

// Pixels that belong to no cell may be there or not, as long as it is the body's size with or without them.
bool Game_CharacterSprite::FitsBody(const SpriteSheet& layer) const {
    // For a body of 100 x 128 pixels in 3 columns and 4 rows, the cells are 33 x 32, so a layer
    // may be 100 x 128 or 99 x 128.
    const CachedGraphic &image = CachedGraphicAt(layer.entry), &body = CachedGraphicAt(body_.entry);
    return (image.width == body.width && image.height == body.height) ||
           (image.width == body_.cellWidth * Grid().columns && image.height == body_.cellHeight * Grid().rows);
}
