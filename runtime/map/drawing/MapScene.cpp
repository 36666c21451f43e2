/*
 * Holds the one scene that shows the current map: tile set, panorama, fog, and a sprite each for
 * the player, the followers and the events. Before the scene is updated or drawn, CatchUpWithMap
 * compares it with the graphic cache and the map, because entry numbers lose their meaning once
 * the cache is emptied and event sprites are found by index. UpdateMapScene then scrolls the
 * backdrops and loads changed graphics, and DrawMapScene paints from back to front. Drawing relies
 * on shared state, namely brightness, sampling filter, blend and mask, which has to be set again
 * between the steps.
 */
#include "MapScene.h"

#include <utility>

#include "Backdrop.h"
#include "BasicGameData.h"
#include "CharacterRowLists.h"
#include "Game_CharacterSprite.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "ImagesAhead.h"
#include "MaskScreens.h"
#include "Numbers.h"
#include "PictureList.h"
#include "ScreenTone.h"
#include "TilePasses.h"

namespace {

struct Game_Scene {
    Game_Tileset tileset;
    Backdrop panorama{Backdrop::Kind::Panorama}, fog{Backdrop::Kind::Fog};
    Game_CharacterSprite playerSprite;
    std::array<Game_CharacterSprite, followerCount> followerSprites;
    std::vector<Game_CharacterSprite> eventSprites;  // in the order of the map's events
    std::vector<RowItem> rowItems;                   // kept for its memory only
    int widestSprite = 0;                            // of all that have been loaded
    int cacheGeneration = -1;                        // that of all the entry numbers above
} scene;

// Null for a character that is none of the scene's.
Game_CharacterSprite* SpriteOf(const Game_Character& character) {
    if (character.isPlayer) return &scene.playerSprite;
    if (character.isFollower) {
        // Follower ids count down: firstFollowerId is index 0, the id below it index 1. An id
        // outside the array is caught by HasIndex.
        const int64_t index = int64_t{firstFollowerId} - character.id;
        return HasIndex(scene.followerSprites, index) ? &scene.followerSprites[index] : nullptr;
    }
    return HasIndex(scene.eventSprites, character.eventIndex) ? &scene.eventSprites[character.eventIndex] : nullptr;
}

void LoadChipsOf(Game_Character& character) {
    if (Game_CharacterSprite* sprite = SpriteOf(character)) sprite->LoadCharacterChips(character);
    // Only ever raised, as row building needs an upper bound for all sprites; a new scene starts
    // again from 0.
    scene.widestSprite = std::max(scene.widestSprite, character.cellWidth);
}

// In the order in which they are loaded.
std::vector<std::string> NamesOfMissingSheets() {
    std::vector<std::string> names;
    const auto add = [&](const std::string& name) {
        if (FindCachedGraphic(name) == noGraphicEntry) names.push_back(name);
    };
    const auto addAllOf = [&](const Game_Character& character) {
        // A character shown as a chip uses the tile set's image and has no sheet of its own to
        // load.
        if (character.graphicNumber < 0) add(character.graphicName);
        std::ranges::for_each(character.layerNames, add);
    };
    addAllOf(gamePlayer);
    std::ranges::for_each(gamePlayer.followers, addAllOf);
    std::ranges::for_each(gameMap.events, addAllOf);
    return names;
}

void LoadAllChips() {
    const ImagesAhead ahead(NamesOfMissingSheets());
    LoadChipsOf(gamePlayer);
    for (Game_Character& follower : gamePlayer.followers) LoadChipsOf(follower);
    for (Game_Event& event : gameMap.events) LoadChipsOf(event);
}

void LoadAllImagesAnew() {
    // Noted before loading, so that the scene would still count as outdated if the cache were
    // emptied meanwhile.
    scene.cacheGeneration = GraphicCacheGeneration();
    scene.tileset.LoadTileset();
    scene.panorama.LoadImageAgain();
    scene.fog.LoadImageAgain();
    // Empty sprites make LoadCharacterChips see changed names and load everything; the old ones
    // would seem up to date and go on using entry numbers of the emptied cache.
    scene.playerSprite = {};
    scene.followerSprites = {};
    scene.eventSprites.assign(gameMap.events.size(), {});
    LoadAllChips();
}

void CatchUpWithMap(bool tilesetChanged = false) {
    if (scene.cacheGeneration != GraphicCacheGeneration() || scene.eventSprites.size() != gameMap.events.size()) {
        LoadAllImagesAnew();
    } else if (tilesetChanged || scene.tileset.baseFileName != gameMap.tilesetImage) {
        // Characters shown as chips follow by themselves, since their body's file name is compared
        // with the map's tile set image.
        scene.tileset.LoadTileset();
    }
}

void DrawPictures(PictureLayer layer) {
    qz::SetSamplingFilter(static_cast<qz::SamplingFilter>(basicGameData.pictureSampling));
    DrawPictureRange(layer);
    // Tiles and characters that follow the pictures count on the brightness of the tone, so it is
    // set again here, as is the filter below.
    ApplyScreenTone(TonePass::Brightness);
    qz::SetSamplingFilter(qz::SamplingFilter::Nearest);
}

bool DrawTilesAndCharacters() {
    const bool smooth = gameSystem.smoothMapZoom == 1;
    TilePasses tiles(scene.tileset);
    if (smooth) qz::SetSamplingFilter(qz::SamplingFilter::Anisotropic);
    tiles.DrawTileLayer(DrawClass::BelowCharacters);
    DrawPictures(PictureLayer::BehindCharacters);

    // DrawPictures has left the filter at Nearest, so that smooth zoom has to choose one again.
    if (smooth) qz::SetSamplingFilter(qz::SamplingFilter::Bilinear);
    BuildCharacterRowLists(scene.rowItems, TilePasses::ScrollY(), scene.widestSprite);
    for (const RowItem& item : scene.rowItems) {
        if (!item.character) {
            tiles.DrawTileRow(item.mapRow);
        } else if (Game_CharacterSprite* sprite = SpriteOf(*item.character)) {
            sprite->DrawCharacterSprite(*item.character);
        }
    }
    tiles.DrawTileLayer(DrawClass::AboveCharacters);
    // A bad tile doesn't cut the frame short: all passes are drawn before the stop is requested.
    if (tiles.Failed()) RequestStop(1);
    return !tiles.Failed();
}

}  // namespace

void ResetMapScene() {
    // The fog belongs to no map. Applied anew, it would lose the speeds that a script has given it.
    Backdrop fog = std::move(scene.fog);
    // A new scene has generation -1, which makes CatchUpWithMap load all images and not just the
    // tile set.
    scene = {};
    if (gameSystem.fog.number != BackdropSettings::none) scene.fog = std::move(fog);
    CatchUpWithMap();
}

void RestoreMapScene() {
    scene = {};
    CatchUpWithMap();
    scene.panorama.Restore();
    scene.fog.Restore();
}

void UpdateMapScene() {
    CatchUpWithMap();
    for (Backdrop* backdrop : {&scene.panorama, &scene.fog}) {
        backdrop->UpdateScroll();
        backdrop->ApplyChanges();  // what events read and save mustn't depend on whether frames are drawn
    }
    // Reads and clears the flag in one step, so that one change loads the graphics once.
    if (std::exchange(screenState.characterGraphicChanged, false)) LoadAllChips();
}

bool DrawMapScene() {
    CatchUpWithMap();
    ApplyScreenTone(TonePass::Brightness);
    qz::SetSamplingFilter(qz::SamplingFilter::Nearest);  // the frame before has left that of pictures
    scene.panorama.Draw();
    DrawPictures(PictureLayer::BehindMap);
    bool tilesAreSound = true;
    if (gameMap.Loaded()) {
        tilesAreSound = DrawTilesAndCharacters();
    } else {
        DrawPictures(PictureLayer::BehindCharacters);
    }
    scene.fog.Draw();
    // Characters set their own mask mode, which mustn't carry over to what is drawn after the
    // scene.
    SetMaskedDrawing(0);
    return tilesAreSound;
}

// Loads the tile set even if its name is the same as before.
void ChangeTileset() { CatchUpWithMap(true); }

void ChangePanorama() {
    CatchUpWithMap();
    scene.panorama.ApplyNumber();
}

void ChangeFog() {
    CatchUpWithMap();
    scene.fog.ApplyNumber();
}

void ForeseeBackdrops(Game_System& system) {
    scene.panorama.Foresee(system.panorama);
    scene.fog.Foresee(system.fog);
}

void LoadCharacterChips(Game_Character& character) {
    CatchUpWithMap();
    LoadChipsOf(character);
}

int DecodeAutotileId(AutotileQuestion question, int autotileNumber, int x2, int y2, int layer, bool quarterMode) {
    // The signs are tested first because division rounds towards zero: -1 / 2 is 0 and would pass
    // as a place on the map.
    const bool onMap = x2 >= 0 && y2 >= 0 && x2 / 2 < gameMap.GetMapWidth() && y2 / 2 < gameMap.GetMapHeight();
    if (!onMap || !HasIndex(gameMap.mapData.layers, layer)) return -1;
    CatchUpWithMap();
    const int32_t value = gameMap.mapData.Tile(layer, x2 / 2, y2 / 2);
    // Quarters run 0 and 1 in the upper half, 2 and 3 in the lower: (5, 2) is quarter 1 of tile
    // (2, 1). A chip counts as autotile 0, which has no frames.
    const int number = IsChip(value) ? 0 : TileId(value), quarter = x2 % 2 + 2 * (y2 % 2);
    const int frames = scene.tileset.AutotileFrames(number), frame = scene.tileset.CurrentAutotileFrame(number);
    switch (question) {
        case AutotileQuestion::Pattern:
            // Scripts count patterns from 1, in each of the four digits too.
            return quarterMode ? QuarterPattern(value, quarter) + 1 : value % patternDigitsEnd + 1111;
        case AutotileQuestion::Frame:
            return frame + 1;
        case AutotileQuestion::FrameCount:
            return frames;
        case AutotileQuestion::Cell:
            // With 3 frames there are 6 columns of quarters. Quarter 3 with pattern 2 in frame 1
            // lies in row 5 and column 3, which is cell 1 + 5 * 6 + 3 = 34. Without frames there
            // is no image to count in.
            return quarterMode && frames > 0 ? AutotileCell(value, quarter, frame, 2 * frames) : -1;
        case AutotileQuestion::CycleFrames:
            return frames * Game_Tileset::framesPerAutotilePicture;
        case AutotileQuestion::Number:
            return autotileNumber;
    }
    return static_cast<int>(question);
}
