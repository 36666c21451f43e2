#include "SoundRows.h"

#include "DataVersions.h"
#include "Game_Database.h"
#include "IniSettings.h"
#include "Numbers.h"
#include "QzSound.h"

int SoundDbType(SoundType type) { return systemType::bgm + static_cast<int>(type); }

int RegularRowCount(SoundType type) {
    return std::max(GetDbDataCount(systemDatabase, SoundDbType(type)) - spareSoundRows, 0);
}

std::string RowFileName(SoundType type, int row) {
    return GetDbString(systemDatabase, SoundDbType(type), row, static_cast<int>(SoundItem::FileName));
}

int RowNumber(SoundType type, int row, SoundItem item) {
    return GetDbNumber(systemDatabase, SoundDbType(type), row, static_cast<int>(item));
}

int RowPercent(SoundType type, int row, SoundItem item) {
    const int percent = RowNumber(type, row, item);
    return percent == 0 ? 100 : percent;
}

bool IsSoundTypeOn(SoundType type) {
    constexpr int effectsOnly = 1, musicOnly = 2, both = 3;
    return iniSettings.sound == both || iniSettings.sound == (type == SoundType::Se ? effectsOnly : musicOnly);
}

SavedTrack Saved(SoundType type) {
    if (type == SoundType::Bgm) return {gameSystem.currentBgmId, gameSystem.bgmFileName, gameSystem.bgmFileParams};
    return {gameSystem.currentBgsId, gameSystem.bgsFileName, gameSystem.bgsFileParams};
}

int ScaleBySetting(SoundType type, int volume) {
    const int settings[] = {gameSystem.bgmVolumePercent, gameSystem.bgsVolumePercent, gameSystem.seVolumePercent};
    return ClampToInt(int64_t{volume} * settings[static_cast<int>(type)] / 100);
}

bool HasOldVolumes() { return !GameDataHas(dataVersion::fullVolumes); }

void SetSoundVolume(int handle, int volume) {
    const double volumeScale = HasOldVolumes() ? 1.0 : 2.5;
    qz::SetSoundHandleVolume(TruncateToInt(volume * volumeScale), handle);
}

void SetSoundTempo(int handle, int baseFrequency, int tempo) {
    qz::SetSoundHandleFrequency(tempo > 0 ? ClampToInt(int64_t{baseFrequency} * tempo / 100) : -1, handle);
}
