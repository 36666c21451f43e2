/*
 * Loads the images of the current map's tile set and keeps their entry numbers in the graphic
 * cache. The base image is cut into whole tiles, autotile images into quarters of a tile, which is
 * what AutotileCell counts in. The frame that an autotile shows is not stored, but worked out from
 * the map's frame counter at each call.
 */
#include "Game_Tileset.h"

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "ImagesAhead.h"
#include "ScreenMetrics.h"

namespace {

constexpr int patternsPerAutotile = 5;

void ReportWrongSize(std::string what) {
    ShowErrorBox(std::move(what), GetBuiltinText(text::gameMayCrash), GetBuiltinText(text::chooseSuitableTileFile));
}

int LoadCells(const std::string& name, int side) {
    LoadGraphic(name, CellSize{side, side});
    return FindCachedGraphic(name);
}

int LoadBaseImage(const std::string& name) {
    const int entry = LoadCells(name, TileSize());
    if (entry == noGraphicEntry) return entry;
    const int width = CachedGraphicAt(entry).width;
    if (width != chipsPerRow * TileSize()) {
        ReportWrongSize(FormatBuiltinText(text::tilesetHasWrongWidth, chipsPerRow * TileSize(), width));
    }
    return entry;
}

int LoadAutotileImage(const std::string& name) {
    const int entry = LoadCells(name, TileSize() / 2);
    const int width = CachedGraphicAt(entry).width, height = CachedGraphicAt(entry).height;
    // With tiles of 32 pixels, an autotile needs at least 32 x 160: one frame across, five
    // patterns down.
    if (entry != noGraphicEntry && (width < TileSize() || height < patternsPerAutotile * TileSize())) {
        ReportWrongSize(FormatBuiltinText(text::autotileIsTooSmall, name, width, height, TileSize(),
                                          patternsPerAutotile * TileSize()));
    }
    return entry;
}

}  // namespace

void Game_Tileset::LoadTileset() {
    LoadTilesetImages();
    // Flags are looked up by tile id, and chips follow the ids of autotiles. The list only grows,
    // and new flags are 0, which puts a tile below the characters.
    const size_t idCount = firstChipId + chipsPerRow * (CachedGraphicAt(baseEntry).height / TileSize());
    if (gameMap.tileFlags.size() < idCount) gameMap.tileFlags.resize(idCount);
}

void Game_Tileset::LoadTilesetImages() {
    std::vector<std::string> names{gameMap.tilesetImage};
    names.insert(names.end(), gameMap.autotileImages.begin(), gameMap.autotileImages.end());
    const ImagesAhead ahead(names);
    baseFileName = gameMap.tilesetImage;
    baseEntry = LoadBaseImage(baseFileName);
    // Every name gets an entry, even without an image, so that autotile n stays at index n - 1.
    autotileEntries.clear();
    for (const std::string& name : gameMap.autotileImages) autotileEntries.push_back(LoadAutotileImage(name));
}

const CachedGraphic& Game_Tileset::Autotile(int number) const {
    return CachedGraphicAt(HasIndex(autotileEntries, number - 1) ? autotileEntries[number - 1] : noGraphicEntry);
}

int Game_Tileset::AutotileFrames(int number) const { return Autotile(number).width / TileSize(); }

int Game_Tileset::CurrentAutotileFrame(int number) const {
    // At counter 50, an autotile of 4 frames shows frame 50 / 20 = 2. Without an image there are 0
    // frames, and the max prevents a division by zero.
    return FloorRemainder(gameMap.frameCounter / framesPerAutotilePicture, std::max(AutotileFrames(number), 1));
}
