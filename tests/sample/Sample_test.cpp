/*
 * Plays the sample game from its title onward, with keys, a pad or the mouse, and checks what
 * comes of it: pictures, the save, variables, music, message sizes and memory. Each test puts the
 * game into a folder first and then calls StartGame, since the helpers need a running program.
 * PlayStory ends on the morning after, from where the west road leads to the ending and back to
 * the title. Tests that measure during play hang a function on afterFrame.
 */
#include <gmock/gmock.h>
#include <malloc.h>

#include <random>

#include "ControlCodes.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "Game_TextObject.h"
#include "Game_Variables.h"
#include "Hearing.h"
#include "Program.h"
#include "QzGraphics.h"
#include "SampleTest.h"
#include "TestDevice.h"
#include "TextInput.h"
#include "testing.h"

#ifdef __SANITIZE_ADDRESS__
extern "C" size_t __sanitizer_get_current_allocated_bytes();
#endif

namespace {

using testing::HasSubstr;

class WholeWay : public SampleTest {
protected:
    // Saves on the morning after, plays to the end, and goes on from the save.
    void Play(const std::filesystem::path& game, Language tongue, Guide choice) {
        const std::string pictures = std::string(TEST_DATA "/") + (tongue == English ? "english-" : "japanese-");
        StartGame(game);
        PlayStory(tongue, choice, [&](const std::string& place) {
            EXPECT_TRUE(LooksLike(Shrink(Look(), 4), pictures + place + ".png", 12, 60));
        });
        Visit("Book");
        Pick(0);
        ReadOn();
        // A failed ASSERT leaves only Play, not the test that called it, whose later lines still
        // run.
        ASSERT_TRUE(exists(game / "Save/SaveData01.sav"));
        const std::pair place{gamePlayer.x, gamePlayer.y};

        Visit("West road");
        Pick(0);
        ReadOn();
        ASSERT_EQ(ReadVariable(chapter), AtTheTitle);
        Pick(1);
        ReadOn();
        EXPECT_EQ(std::pair(gamePlayer.x, gamePlayer.y), place);
        EXPECT_EQ(ReadVariable(chapter), NextMorning);
        EXPECT_EQ(ReadVariable(guide), choice);
        EXPECT_EQ(ReadStringVariable(heroName), tongue == English ? "Ash" : "あかり");
        EXPECT_EQ(gamePlayer.followers[0].graphicName, "People/Mina.png");
        EXPECT_EQ(gamePlayer.followers[1].graphicName, choice == GreatLamp ? "People/Cat.png" : "");
        Visit("Keeper's door");
        // `at` throws when the map has no chest, so this also shows that the door led to the right
        // map.
        EXPECT_EQ(gameMap.FindEvent(gameMap.eventIdByName.at("Chest"))->graphicName, "Things/OpenChest$.png");
    }
};

TEST_F(WholeWay, LeadsToTheEndInEnglishByTheGreatLamp) {
    CopyGame(folder);
    Play(folder, English, GreatLamp);
}

TEST_F(WholeWay, IsTheSameFromAnArchive) {
    PackGame(folder);
    Play(folder, English, GreatLamp);
}

TEST_F(WholeWay, LeadsToTheEndInJapaneseByLanternsFromAFolderWithAnOddName) {
    CopyGame(folder / oddName);
    Play(folder / oddName, Japanese, SkyLanterns);
}

// A device's frames are compared with the pictures that software has drawn, and never stored. Smooth text and sprites
// are a little fainter in those.
class WholeWayOnDevice : public WholeWay, public testing::WithParamInterface<TestDevice> {
protected:
    WholeWayOnDevice() { unsetenv("STORE_PICTURES"); }
    DeviceAtHand device{GetParam()};
};

TEST_P(WholeWayOnDevice, LooksAsInSoftware) {
    CopyGame(folder);
    Play(folder, English, GreatLamp);
    EXPECT_TRUE(device.Draws());
    // The program ends before the count below, for while it runs it still holds objects on the
    // device.
    EXPECT_EQ(EndProgram(), 0);
    EXPECT_EQ(win::testing::CountGraphics().liveObjects, 0);
}

INSTANTIATE_TEST_SUITE_P(, WholeWayOnDevice, fastDevices, testing::PrintToStringParamName());

TEST_F(SampleTest, CanBePlayedToItsEndWithAPadAlone) {
    CopyGame(folder);
    StartGame(folder);
    player::Pad onlyDevice(player::Pad::controller);
    pad = &onlyDevice;
    PlayStory(English, SkyLanterns, [](const std::string&) {});
    EXPECT_EQ(ReadStringVariable(heroName), "Robin");
    Visit("West road");
    Pick(0);
    // The words stop the reading inside the ending. ReadOn also stops when he is free or has to
    // choose, so the text is checked afterwards.
    ReadOn("Every spring since");
    EXPECT_THAT(screenState.windows.message.text, HasSubstr("Every spring since"));
}

// A click anywhere decides for the choice under the cursor, which begins on "New game" and on "Robin".
TEST_F(SampleTest, ItsMenusAndMessagesObeyTheMouse) {
    CopyGame(folder);
    StartGame(folder);
    // At most 50 clicks of 2 * 40 frames, so a game that is stuck leaves the loop after 4000
    // frames and fails below.
    for (int clicks = 0; clicks < 50 && !IsFree(); ++clicks) {
        for (const bool down : {true, false}) {
            player::SetMouseButton(SDL_BUTTON_LEFT, down, 100, 100);
            Step(40);
        }
    }
    EXPECT_TRUE(IsFree());
    EXPECT_EQ(ReadStringVariable(heroName), "Robin");
}

// A wave that is cut off has a sharper bend than any in the music, and so has a volume that leaps. The machine is busy:
// the game falls behind, and then catches up with the sound card in one go.
TEST_F(SampleTest, TheTitlesMusicGivesWayToTheVillagesWithoutAClick) {
    constexpr int samplesOfAFrame = hearing::cardRate / 60, framesAtOnce = 10, fade = 90;
    win::testing::SetSoundCard({.rate = hearing::cardRate});
    CopyGame(folder);
    StartGame(folder);
    hearing::Frames heard;
    size_t arrival = 0;
    afterFrame = [&] {
        gameSystem.seVolumePercent = 0;
        // Moves along until the village is there. If that happens in frame 1234, `arrival` was
        // last set in 1233 and marks the end of the block heard at 1230; the block at 1240 is the
        // first after it.
        if (gameMap.mapId != VillageMap) arrival = heard.size();
        if (framesPlayed % framesAtOnce != 0) return;
        std::ranges::copy(win::testing::HearSoundCard(framesAtOnce * samplesOfAFrame), std::back_inserter(heard));
    };
    Pick(0);
    ReadOn();

    const auto sharpestBend = [&](int firstFrame, int endFrame) {
        float bend = 0;
        for (size_t i = arrival + firstFrame * samplesOfAFrame; i < arrival + endFrame * samplesOfAFrame; ++i) {
            // This second difference is 0 on a straight line: 0.1, 0.2, 0.3 gives nothing, but
            // 0.1, 0.2, 0.9 gives 0.6. `at` throws if less was heard than the span asks for.
            bend = std::max(bend, std::abs(heard.at(i).left - 2 * heard.at(i - 1).left + heard.at(i - 2).left));
        }
        return bend;
    };
    // The measure is the title's music just before the change, and the village's from 20 frames
    // after the fade.
    const float ofTheMusic = std::max(sharpestBend(-30, 0), sharpestBend(fade + 20, fade + 50));
    // Silence would give 0 on both sides and let the next check pass.
    EXPECT_GT(ofTheMusic, 0);
    EXPECT_LE(sharpestBend(0, fade + 20), 1.5 * ofTheMusic);
}

// Nothing wraps by itself, so a line that is too long would run out of the window.
TEST_F(SampleTest, EveryMessageFitsItsWindow) {
    constexpr int width = 590, height = 104;
    CopyGame(folder);
    StartGame(folder);
    WriteStringVariable(heroName, "Wilhelmina Rose");  // as long as a name can be
    int measured = 0;
    const auto measure = [&](const EventCommandList& script) {
        for (const EventCommand& command : script) {
            if (command.code != EventCommandCode::Message) continue;
            Game_TextObject text;
            text.SetText(ExpandControlCodes({}, command.texts[0], {.atLine = true}));
            const TextSize size = MeasureText(text);
            EXPECT_TRUE(size.width <= width && size.height <= height)
                << size.width << " x " << size.height << ": " << command.texts[0];
            ++measured;
        }
    };
    for (const CommonEventData& event : commonEvents) measure(event.commands);
    for (const int number : {VillageMap, HouseMap, CapeMap}) {
        MapData map;
        ASSERT_TRUE(LoadMapFile(map, GetDbString(systemDatabase, systemType::maps, number, 0)));
        for (const MapEventData& event : map.events) {
            for (const EventPage& page : event.pages) measure(page.commands);
        }
    }
    // Guards against a pass in which hardly a message was found.
    EXPECT_GT(measured, 100);
}

// The sanitizer brings its own allocator, of which mallinfo2 knows nothing. Without it, blocks in
// the heap and large ones that are mapped by themselves are counted apart, so both numbers are
// added.
size_t MemoryInUse() {
#ifdef __SANITIZE_ADDRESS__
    return __sanitizer_get_current_allocated_bytes();
#else
    return mallinfo2().uordblks + mallinfo2().hblkhd;
#endif
}

// By turns the player hammers on the keys and goes to see somebody, which leads through the story again and again.
class LongPlay : public SampleTest {
protected:
    void DoSomething() {
        constexpr int quit = 3;
        constexpr SDL_Scancode keys[] = {SDL_SCANCODE_UP,    SDL_SCANCODE_DOWN,   SDL_SCANCODE_LEFT,
                                         SDL_SCANCODE_RIGHT, SDL_SCANCODE_RETURN, SDL_SCANCODE_Z,
                                         SDL_SCANCODE_X,     SDL_SCANCODE_ESCAPE};
        if (ReadVariable(chapter) == AtTheTitle) {
            ReadOn();
            // UpTo(3) gives 0 to 2, so quitting, which is entry 3, is never picked and the program
            // goes on.
            if (IsChoosing()) Pick(UpTo(quit));
        } else if (IsTextInputOpen()) {
            TypeName(UpTo(2) ? "\\v[" : "");
            Tap(SDL_SCANCODE_RETURN);
        } else if (IsFree() && UpTo(3) == 0) {
            const Game_Event& event = gameMap.events[UpTo(gameMap.events.size())];
            if (!event.commands.empty()) Approach(event.eventData.name);
        } else {
            const SDL_Scancode key = keys[UpTo(std::size(keys))];
            // Held for 1 to 20 frames and then let go for one, so that the next press of the same
            // key counts as new.
            SetKey(key, true);
            Step(1 + UpTo(20));
            SetKey(key, false);
            Step();
        }
    }

    // Needs `end` above 0. A plain remainder gives the same numbers with any standard library,
    // which the library's distributions don't promise.
    int UpTo(size_t end) { return static_cast<int>(chance() % end); }
    std::mt19937 chance{17};
};

// PLAY_MINUTES=60 makes it an hour, and DRAW_EVERY=1 draws all of its frames.
TEST_F(LongPlay, ShowsNoErrorAndLeavesNothing) {
    const char* asked = std::getenv("PLAY_MINUTES");
    // Minutes at 60 frames a second: the usual 2 make 7200 frames. Text that is no number gives 0
    // and skips the random play.
    const int64_t frames = (asked ? std::atoi(asked) : 2) * 3600;
    CopyGame(folder);
    StartGame(folder);

    // Both ways through the story show how much the game needs.
    struct Need {
        size_t memory = 0;
        int graphs = 0;
    } most;
    afterFrame = [&] {
        if (framesPlayed % 16 == 0)
            most = {std::max(most.memory, MemoryInUse()), std::max(most.graphs, qz::GetGraphHandleCount())};
    };
    if (const char* share = std::getenv("DRAW_EVERY")) drawEvery = std::atoi(share);
    for (const auto& [tongue, choice] : {std::pair{Japanese, SkyLanterns}, {English, GreatLamp}}) {
        PlayStory(tongue, choice, [](const std::string&) {});
        Visit("West road");
        Pick(0);
        ReadOn();
    }
    // Takes the story's peaks away and starts again from 0, so that the two parts can be compared.
    const Need story = std::exchange(most, {});

    int endings = 0;
    for (const int64_t end = framesPlayed + frames; framesPlayed < end;) {
        const int before = ReadVariable(chapter);
        DoSomething();
        // Counts an ending only when one move leads from GoToTheCape to NextMorning; loading that
        // morning from the title starts at AtTheTitle.
        endings += before == GoToTheCape && ReadVariable(chapter) == NextMorning;
    }
    std::printf("%d endings; at most %zu bytes and %d graphs, after %zu and %d in the story\n", endings, most.memory,
                most.graphs, story.memory, story.graphs);
    EXPECT_LE(most.memory, story.memory + story.memory / 20);
    // A twentieth of slack: 200 graphs allow 210, but fewer than 20 allow no more, as the division
    // drops the rest.
    EXPECT_LE(most.graphs, story.graphs + story.graphs / 20);
    EXPECT_EQ(EndProgram(), 0);
    EXPECT_THAT(Read("Log.txt"), HasSubstr("Alloc num:0\r\n"));
}

}  // namespace
