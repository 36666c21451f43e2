#include "BasicGameData.h"

#include <algorithm>

#include "SaveDataStream.h"

namespace {

// Any other value than those that are allowed gives the first of them.
void Choose(int& value, std::initializer_list<int> allowed) {
    if (std::ranges::find(allowed, value) == allowed.end()) value = *allowed.begin();
}

void BringIntoRange(BasicGameData& game) {
    constexpr int smallestSide = 16, largestSide = 4096;
    game.screenWidth = std::clamp(game.screenWidth, smallestSide, largestSide);
    game.screenHeight = std::clamp(game.screenHeight, smallestSide, largestSide);
    game.frameRate = game.frameRate < 1 ? 60 : std::min(game.frameRate, 60);
    game.locale = std::max(game.locale, 1);
    Choose(game.zoom, {1, 2, 3});
    Choose(game.colorBits, {32, 16});
    Choose(game.pictureSampling, {1, 0});
    Choose(game.tileSize, {32, 16, 40, 48});
    Choose(game.characterDirections, {4, 8});
    Choose(game.moveDirections, {8, 4});
    Choose(game.patternCount, {3, 5});
    if (game.uiLanguage != UiLanguage::Japanese) game.uiLanguage = UiLanguage::English;
    if (game.textSmoothing > TextSmoothing::PlainDoubled) game.textSmoothing = TextSmoothing::AntiAliased;
    for (int& speed : game.playerSpeeds) speed = std::max(speed, 1);
    for (int& speed : game.eventSpeeds) speed = std::max(speed, 1);
    for (int& count : game.variableCounts) count = std::clamp(count, 0, BasicGameData::mostVariables);
    game.stringVariableCount = std::clamp(game.stringVariableCount, 0, BasicGameData::mostVariables);
}

}  // namespace

void Fields(SaveDataStream& stream, BasicGameData& game) {
    stream.utf8 = true;  // it is this file that names the locale of the others
    stream.Text32(game.title);
    stream.Text32(game.titleSuffix);
    stream.Int16(game.version);

    stream.Int16(game.screenWidth);
    stream.Int16(game.screenHeight);
    stream.Byte(game.zoom);
    stream.Byte(game.colorBits);
    stream.Byte(game.frameRate);
    stream.Byte(game.pictureSampling);

    stream.Byte(game.tileSize);
    stream.Byte(game.characterDirections);
    stream.Byte(game.moveDirections);
    stream.Byte(game.patternCount);
    stream.Byte(game.wholeTileSteps);
    stream.Byte(game.tallBodies);
    stream.Byte(game.loopingAnimation);
    stream.Byte(game.characterShadows);
    for (int& speed : game.playerSpeeds) stream.Int16(speed);
    for (int& speed : game.eventSpeeds) stream.Int16(speed);

    stream.Byte(game.locale);
    stream.SignedByte(game.language);
    stream.Byte(game.uiLanguage);
    stream.Byte(game.textSmoothing);
    stream.SignedByte(game.characterSpacing);
    stream.SignedByte(game.lineSpacing);
    for (std::string& name : game.fontNames) stream.Text32(name);

    stream.Byte(game.usesMidi);
    stream.Int32Array(game.variableCounts);
    stream.Int32(game.stringVariableCount);
    if (stream.IsReading()) BringIntoRange(game);
}
