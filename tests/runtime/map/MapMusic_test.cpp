#include "MapTransfer.h"
#include "SoundManagerTest.h"
#include "TextMap.h"

namespace {

using MapMusicTest = SoundManagerTest;

TEST_F(MapMusicTest, ATransferStartsKeepsOrStopsMusicAndAmbience) {
    const int theme = AddRow(bgm, Ramp("Theme.wav"), 60);
    const std::string rain = Ramp("Rain.wav") + "\n40\n100";
    RestartSoundManager();
    const auto transfer = [&](int mapId, int musicRow, int ambienceRow) {
        ASSERT_TRUE(TextMap(1, 1).Store(mapId));
        SetDbNumber(systemDatabase, systemType::maps, mapId, 1, musicRow);
        SetDbNumber(systemDatabase, systemType::maps, mapId, 2, ambienceRow);
        SetDbString(systemDatabase, systemType::maps, mapId, 6, rain);
        ASSERT_TRUE(TransferMap(mapId, 0, 0));
        Update(10);
    };
    constexpr int stop = -1, keep = -2, byFile = -3;

    gameSystem.bgmVolumePercent = 50;
    transfer(0, theme, byFile);
    EXPECT_EQ(gameSystem.currentBgmId, theme);
    EXPECT_EQ(soundManager.bgm.volume, 30);
    EXPECT_EQ(soundManager.bgs.volume, 40);
    const int rainHandle = soundManager.bgs.currentHandle;

    transfer(1, keep, byFile);
    EXPECT_EQ(gameSystem.currentBgmId, theme);
    EXPECT_EQ(soundManager.bgs.currentHandle, rainHandle);
    EXPECT_FALSE(IsSilent());

    transfer(2, stop, stop);
    EXPECT_TRUE(IsSilent());
}

}  // namespace
