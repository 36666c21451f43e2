#include "Game_Tileset.h"

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "ScreenMetrics.h"

namespace {

constexpr int patternsPerAutotile = 5;

void ReportWrongSize(std::string what) {
    ShowErrorBox(std::move(what), GetBuiltinText(u"このままでは強制終了の可能性があります。"),
                 GetBuiltinText(u"「タイルセット設定」で適切なタイル用ファイルを選択してください"));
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
        ReportWrongSize(FormatBuiltinText(u"基本タイルセットの横サイズが%dピクセルになっていません！ => 横%dピクセル",
                                          chipsPerRow * TileSize(), width));
    }
    return entry;
}

int LoadAutotileImage(const std::string& name) {
    const int entry = LoadCells(name, TileSize() / 2);
    const int width = CachedGraphicAt(entry).width, height = CachedGraphicAt(entry).height;
    if (entry != noGraphicEntry && (width < TileSize() || height < patternsPerAutotile * TileSize())) {
        ReportWrongSize(
            FormatBuiltinText(u"オートタイル「%s」が既定値より小さいサイズです！ => 横%d x 縦%dピクセル(既定 %d x %d)",
                              name, width, height, TileSize(), patternsPerAutotile * TileSize()));
    }
    return entry;
}

}  // namespace

void Game_Tileset::LoadTileset() {
    LoadTilesetImages();
    const size_t idCount = firstChipId + chipsPerRow * (CachedGraphicAt(baseEntry).height / TileSize());
    if (gameMap.tileFlags.size() < idCount) gameMap.tileFlags.resize(idCount);
}

void Game_Tileset::LoadTilesetImages() {
    baseFileName = gameMap.tilesetImage;
    baseEntry = LoadBaseImage(baseFileName);
    autotileEntries.clear();
    for (const std::string& name : gameMap.autotileImages) autotileEntries.push_back(LoadAutotileImage(name));
}

const CachedGraphic& Game_Tileset::Autotile(int number) const {
    return CachedGraphicAt(HasIndex(autotileEntries, number - 1) ? autotileEntries[number - 1] : noGraphicEntry);
}

int Game_Tileset::AutotileFrames(int number) const { return Autotile(number).width / TileSize(); }

int Game_Tileset::CurrentAutotileFrame(int number) const {
    return FloorRemainder(gameMap.frameCounter / framesPerAutotilePicture, std::max(AutotileFrames(number), 1));
}
