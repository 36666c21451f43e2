// Game_System's record in a save. It has grown at its end from version to version, and its order is the format.

#include <bit>

#include "BuiltinText.h"
#include "Escapes.h"
#include "Game_Database.h"
#include "Game_System.h"
#include "QzWindow.h"
#include "SaveDataStream.h"

namespace {

// Stored with a count, though the game always has the same number of them.
template <class Element, size_t size>
void CountedArray(SaveDataStream& stream, std::array<Element, size>& array, const Element& missing,
                  void (SaveDataStream::*fields)(std::vector<Element>&)) {
    std::vector<Element> list(array.begin(), array.end());
    (stream.*fields)(list);
    list.resize(size, missing);
    std::move(list.begin(), list.end(), array.begin());
}

void Color(SaveDataStream& stream, ScreenColor& color) {
    for (int16_t& part : color) stream.Int16(part);
}

void ImageName(SaveDataStream& stream, std::string& name) {
    stream.UnsignedText16(name);
    if (stream.IsReading() && stream.version < saveVersion::escapeLengths) name = UpgradeOldEscapes(name);
}

void PlayingSound(SaveDataStream& stream, std::string& fileName, SoundFileParams& params) {
    stream.UnsignedText16(fileName);
    stream.Int32s(params.volume, params.tempo, params.loopPoint);
}

void Filters(SaveDataStream& stream, Game_System& system) {
    stream.Int32s(system.filterOn, system.mapFilter.hueMode, system.screenFilter.hueMode);
    for (ScreenFilterSet* set : {&system.mapFilter, &system.screenFilter}) {
        stream.Int32Array(set->hsbTarget);
        stream.Int32s(set->blurTarget, set->hsbCounter, set->blurCounter);
    }
    for (ScreenFilterSet* set : {&system.mapFilter, &system.screenFilter}) {
        stream.Int32Array(set->hsbOrigin);
        stream.Int32s(set->blurOrigin, set->hsbLength, set->blurLength);
    }
}

void FieldsOfEveryVersion(SaveDataStream& stream, Game_System& system) {
    stream.Byte(system.reservedByte0);
    stream.Byte(system.reservedByte1);
    stream.Int32s(system.playSeconds, system.reservedInt, system.currentBgmId, system.currentBgsId);
    // Written, but read into nothing: how many frames are skipped is the player's choice.
    int32_t drawRate = std::bit_cast<int32_t>(system.drawRate), frameSkip = system.frameSkip;
    stream.Int32s(drawRate, frameSkip);
    stream.Int32s(system.messages.faceNumber, system.messages.x, system.messages.y, system.choices.x, system.choices.y);
    stream.Int32s(system.choices.decisionSound, system.choices.cursorSound, system.choices.cancelSound,
                  system.choices.nextStart);
    Color(stream, system.tone.current);
    Color(stream, system.tone.target);
    Color(stream, system.tone.origin);
    stream.Int16(system.tone.counter);
    stream.Int16(system.tone.length);
    Color(stream, system.flash.color);
    stream.Int16(system.flash.counter);
    stream.Int16(system.flash.length);
    stream.Int32s(system.fontSize, system.panorama.number, system.panorama.speedX, system.panorama.speedY);
    stream.Int32s(system.fog.number, system.fog.speedX, system.fog.speedY, system.fogBlend, system.fogOpacity);
    stream.Byte(system.eventsMoveFreely);
    stream.Int16(system.party.playerShadow);
    stream.Int32s(system.keyRepeatDelay, system.keyRepeatInterval);
    stream.Int16(system.messages.keyWaitCursorX);
    stream.Int16(system.messages.keyWaitCursorY);
    stream.Int16(system.textInputX);
    stream.Int16(system.textInputY);
    stream.Int32s(system.messages.speed, system.pictureTextSpeed, system.messages.openingDelay);
    stream.Byte(system.choices.frameMode);
    if (stream.version <= 96) stream.Skip(4);
    stream.Int32(system.cameraLock);
}

void FieldsUpTo119(SaveDataStream& stream, Game_System& system) {
    if (stream.version >= 98) stream.Int32s(system.textShadow, system.mouseOperation);
    if (stream.version >= 100) {
        stream.Int32s(system.transition.imageId, system.transition.length);
        stream.Byte(system.transition.holds);
        stream.Text32List(system.party.names);
        CountedArray(stream, system.party.followerShadows, -1, &SaveDataStream::Int32List);
        stream.Int32s(system.choices.cursorBlend, system.panorama.parallaxDivisor, system.fog.parallaxDivisor);
        stream.Int32s(system.confirmRepeats, system.cancelRepeats);
    }
    if (stream.version >= 101) {
        auto& [keyboardCodes, padMasks] = system.keyConfig;
        for (size_t key = 0; key < keyboardCodes.size(); ++key) stream.Int32s(keyboardCodes[key], padMasks[key]);
    }
    if (stream.version >= 102) stream.Int16(system.party.followerSpacing);
    if (stream.version >= 103) {
        stream.UnsignedText16(system.messages.prefix);
        stream.UnsignedText16(system.messages.suffix);
    }
    if (stream.version >= 104) stream.Int32(system.frameCount);
    if (stream.version >= 106) stream.Int32s(system.bgmVolumePercent, system.bgsVolumePercent, system.seVolumePercent);
    if (stream.version >= 108) {
        PlayingSound(stream, system.bgmFileName, system.bgmFileParams);
        PlayingSound(stream, system.bgsFileName, system.bgsFileParams);
    }
    if (stream.version >= 109) {
        ImageName(stream, system.panorama.text);
        ImageName(stream, system.fog.text);
        stream.Byte(system.cursorVisible);
    }
    if (stream.version >= 110) stream.Byte(system.party.showsFollowers);
    if (stream.version >= 119) {
        for (size_t slot : {0, 2, 1}) ImageName(stream, system.reservedImageNames[slot]);
    }
}

void Fields(SaveDataStream& stream, Game_System& system) {
    FieldsOfEveryVersion(stream, system);
    FieldsUpTo119(stream, system);
    if (stream.version >= 121) stream.Int32(system.spriteOffsetY);
    if (stream.version >= 122) stream.Int32(system.textInputSmoothing);
    if (stream.version >= 124) stream.Int32(system.routesRunWhileMoving);
    if (stream.version >= 126) stream.Int32(system.rubySize);
    if (stream.version >= 128) stream.Int32(system.tileDrawingMode);
    if (stream.version >= 129) stream.Int32s(system.sharpPictures, system.fontThickness);
    if (stream.version >= 130) stream.Int32(system.smoothMapZoom);
    if (stream.version >= 131) stream.Int32(system.tilesNotSaved);
    if (stream.version >= 132) {
        stream.Int32s(system.diagonalSpeedX, system.diagonalSpeedY, system.cameraOffsetX, system.cameraOffsetY);
    }
    if (stream.version >= 134) stream.Byte(system.hatGivesDirections);
    if (stream.version >= 136) stream.Byte(system.leftStickGivesDirections);
    if (stream.version >= 137) {
        stream.Int32(system.mapDrawMode);
        Filters(stream, system);
    }
    if (stream.version >= saveVersion::language) {
        stream.Int32s(system.tileMaskMode, system.choices.marginX, system.choices.marginY, system.chosenLanguage);
        stream.Text32(system.reservedText);
        CountedArray(stream, system.fontNames, {}, &SaveDataStream::Text32List);
    }
    if (stream.version >= 142) {
        stream.Byte(system.bgmFileParams.setByEvent);
        stream.Byte(system.bgsFileParams.setByEvent);
    }
}

// A spare row will hold another sound by the time the save is loaded.
int SavedSoundRow(int row, int type) {
    return row < GetDbDataCount(systemDatabase, type) - spareSoundRows ? row : Game_System::soundPlayedByFile;
}

}  // namespace

void ResetSavedSettings(Game_System& system) {
    Game_System fresh;
    ResetSystemDefaults(fresh);
    auto written = SaveDataStream::Writer();
    Fields(written, fresh);
    const auto bytes = written.TakeBytes();
    auto stream = SaveDataStream::Reader(bytes);
    Fields(stream, system);
}

bool WriteSystemSave(SaveDataStream& stream, const Game_System& system) {
    Game_System saved = system;
    saved.currentBgmId = SavedSoundRow(system.currentBgmId, systemType::bgm);
    saved.currentBgsId = SavedSoundRow(system.currentBgsId, systemType::bgs);
    Fields(stream, saved);
    return stream.Good();
}

bool ReadSystemSave(SaveDataStream& stream, Game_System& system) {
    Fields(stream, system);
    if (!stream.Good()) return false;
    qz::SetCursorVisible(system.cursorVisible);
    if (stream.version >= saveVersion::language && system.chosenLanguage != -1)
        uiLanguage = UiLanguageOf(system.chosenLanguage);
    return true;
}
