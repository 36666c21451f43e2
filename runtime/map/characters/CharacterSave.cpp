#include "CharacterSave.h"

#include "CharacterEffects.h"
#include "Game_Player.h"
#include "MapAxis.h"
#include "MapData.h"
#include "SaveDataStream.h"

namespace {

void Bytes(SaveDataStream& stream, auto&... fields) { (stream.Byte(fields), ...); }
void Int16s(SaveDataStream& stream, auto&... fields) { (stream.Int16(fields), ...); }

void LayerFields(SaveDataStream& stream, Game_Character& character) {
    stream.List16(character.layerNames, [&](std::string& name) { stream.UnconvertedText16(name); });
    if (!stream.IsReading()) return;
    const std::vector<std::string> names = character.layerNames;
    character.ClearChipLayers();
    for (int index = 0; index < std::ssize(names); ++index) character.SetCharacterChipLayer(names[index], index + 1);
}

void StandingFields(SaveDataStream& stream, Game_Character& c) {
    stream.Int32s(c.id, c.x, c.y, c.altitude);
    stream.Byte(c.erased);
    stream.Int32(c.graphicNumber);
    stream.Text16(c.graphicName);
    Int16s(stream, c.opacity, c.blendMode, c.direction, c.pattern);
    Bytes(stream, c.forcedRouteActive, c.through);
    Fields(stream, c.moveRoute);
    Fields(stream, c.savedMoveRoute);
    Int16s(stream, c.moveType, c.moveSpeed, c.moveFrequency, c.animSpeed, c.routeIndex, c.savedRouteIndex);
    Bytes(stream, c.directionFix, c.abovePriority, c.turnedToPlayer);
    stream.Int32List(c.reservedInts);
    if (stream.version >= 112) Bytes(stream, c.walkAnime, c.stepAnime);
    if (stream.version >= 115) stream.Int32s(c.pulseColor, c.pulse.period, c.pulse.counter, c.pulse.mode);
    if (stream.version >= 120) stream.Int32(c.stepSize);
    if (stream.version >= 133)
        stream.Int32s(c.opacityOffset.target[0], c.opacityOffset.frames.total, c.opacityOffset.frames.left);
    if (stream.version >= 138) {
        LayerFields(stream, c);
        stream.Int32(c.fixedCell);
        stream.Byte(c.maskMode);
        stream.Int32s(c.pixelOffsetX, c.pixelOffsetY);
    }
    if (stream.version >= 139) stream.Int32(c.animMode);
    if (stream.version >= 140) Int16s(stream, c.standPattern, c.pageDirection);
}

void MotionFields(SaveDataStream& stream, Game_Character& c) {
    stream.Int32s(c.realX, c.realY, c.stopCount, c.jumpCount, c.jumpPeak, c.waitCount);
    stream.Int32s(c.routeIndex, c.savedRouteIndex);  // routes may be longer than the 16 bits above can tell
    Bytes(stream, c.directionBeforeStart, c.lastMoveDirection, c.tall, c.shadowNumber, c.slideThisStep);
    Bytes(stream, c.moving, c.movingPrev, c.movingPrev2, c.pixelMoved, c.crossedCell, c.animPhase);
    stream.Int32s(c.pixelMoveX, c.pixelMoveY, c.frameDeltaX, c.frameDeltaY);
    stream.Int32s(c.flashColor, c.flash.total, c.flash.left, c.opacityOffset.start[0]);
    stream.Int32s(c.shake.x, c.shake.y, c.shake.swings, c.shake.swingFrames, c.shake.counter);
    stream.Int32s(c.shakeOffsetX, c.shakeOffsetY);

    double quarterTicks = c.animCount * 4;
    stream.Int32(quarterTicks);
    if (stream.IsReading()) c.animCount = quarterTicks / 4;
}

void LimitWhatWasRead(Game_Character& c) {
    c.SetGridPosition(LimitGridPosition(c.x), LimitGridPosition(c.y));
    c.realX = LimitRealPosition(c.realX);
    c.realY = LimitRealPosition(c.realY);
    Limit(c.id, firstFollowerId - (followerCount - 1), largestEventId);
    Limit(c.pixelOffsetX, 0, HalfTile() - 1);
    Limit(c.pixelOffsetY, 0, HalfTile() - 1);
    Limit(c.stepSize, 1, 2);
    Limit(c.opacity, 0, 255);
    Limit(c.jumpPeak, 0, largestGridPosition);
    Limit(c.jumpCount, 0, 2 * c.jumpPeak);
    Limit(c.routeIndex, 0, MoveRouteData::mostSteps);
    Limit(c.savedRouteIndex, 0, MoveRouteData::mostSteps);
    c.SetAltitude(c.altitude);
    LimitCharacterEffects(c);
}

}  // namespace

void CharacterFields(SaveDataStream& stream, Game_Character& character) {
    const bool withMotion = stream.version >= saveVersion::motion;
    StandingFields(stream, character);
    if (withMotion) MotionFields(stream, character);
    if (!stream.IsReading()) return;

    LimitWhatWasRead(character);
    character.SetCharacterGraphic(character.graphicName);
    if (!withMotion) character.EndGlide();
}
