// The windows, the line that tells the next goal, and the light of day and night.
#include "Harbour.h"
#include "Story.h"

namespace {

// The frame, the face and the text all take their height from windowTop: the text starts at 344 +
// 15 = 359, and the frame ends at 344 + 128 = 472. Moving windowTop moves them together.
constexpr int windowTop = 344, windowHeight = 128;
// They must match the places of Diamonds.png and Fog.png among the rows that AddStagecraft adds.
constexpr int diamonds = 0, seaFog = 0;  // rows of the transitions, and of the fogs

// The program draws only a message's text. This puts a frame and a face behind it.
Script MessageWindow() {
    // The event runs again and again, and shown must keep its value from run to run, so that the
    // pictures are made anew only when something has changed.
    constexpr int32_t shown = CSelf(0), wanted = CSelf(1);  // 0 no window, else the face's number + 1
    const Pictures portrait{picture::faceBackdrop, picture::face};
    // wanted is (face + 1) * messageIsOpen. With face 2 and an open window it is 3; with no face,
    // 1, which gives a frame alone; with the window closed, 0, which erases everything. shown is
    // updated before the drawing, because the script may end early after it. The pattern is handed
    // the number of the variable setting::face, so the face is looked up at run time.
    return {
        Calculate(wanted, setting::face, Operation::Add, 1),
        Calculate(wanted, wanted, Operation::Multiply, setting::messageIsOpen),
        If(wanted, Is::Equal, shown, EndEvent()),
        Set(shown, wanted),
        ErasePictures(portrait),
        If(shown, Is::Equal, 0, {ErasePictures(picture::messageFrame), EndEvent()}),
        Frame(picture::messageFrame, 624, windowHeight, {.x = 8, .y = windowTop}),
        If(setting::face, Is::Equal, 0, EndEvent()),
        ShowShape(picture::faceBackdrop, "<GRADY-346-767>", 96, 96, {.x = 24, .y = windowTop + 16}),
        ShowImage(picture::face, "Window/Faces.png",
                  {.x = 24, .y = windowTop + 16, .pattern = setting::face, .divX = figureCount}),
    };
}

// It stands in the corner whenever the player can walk.
Script GoalLine() {
    constexpr int32_t shown = CSelf(0), wanted = CSelf(1), width = CSelf(2);
    // Builds the line for one chapter. Only the one whose chapter equals shown writes its text,
    // and all of them share one picture number.
    const auto goal = [&](Chapter when, Icon icon, const std::string& english, const std::string& japanese) {
        const std::string start = "\\f[16]" + IconCode(icon) + " \\my[-3]";
        return If(shown, Is::Equal, when,
                  Write(picture::goal, {start + english, start + japanese}, {.x = 24, .y = 18, .frames = 15}));
    };
    // While an event runs, wanted is 0, which is below SeeTheKeeper, so the line is erased and
    // nothing new is drawn. When the event ends, wanted is the chapter again and the line returns.
    // The text must be written before its width is asked for. A text 200 wide gets a frame of 234,
    // from x 8 to 242, while the text runs from 24 to 224. A new chapter needs a goal here too,
    // since the frame is measured from it.
    return {
        If(setting::eventRuns, Is::Equal, 0, Set(wanted, chapter), Set(wanted, 0)),
        If(wanted, Is::Equal, shown, EndEvent()),
        Set(shown, wanted),
        ErasePictures({picture::goalFrame, picture::goal}),
        If(shown, Is::Less, SeeTheKeeper, EndEvent()),
        goal(SeeTheKeeper, Icon::Star, "Talk to Grandpa, under the red roof", "赤い屋根の家で、おじいさんと話そう"),
        goal(OpenTheChest, Icon::Oil, "Open Grandpa's chest", "おじいさんの宝箱をあけよう"),
        goal(FindTheDog, Icon::Key, "Find the dog, east of the square", "広場の東にいる犬をさがそう"),
        goal(GetAFish, Icon::Fish, "Ask for a fish on the pier", "桟橋で魚をもらおう"),
        goal(FeedTheDog, Icon::Fish, "Bring Biscuit the fish", "ビスケに魚をあげよう"),
        goal(GoToTheCape, Icon::Key, "Follow the road east to the lighthouse", "東の道から灯台へ行こう"),
        goal(NextMorning, Icon::Heart, "Say goodbye, and leave by the west road", "みんなと話して、西の道から旅立とう"),
        AskPicture(width, picture::goal, PictureInfoKind::Width),
        Add(width, 34),
        Frame(picture::goalFrame, width, 42, {.x = 8, .y = 8, .frames = 15, .opacity = 225}),
    };
}

// A picture that is linked to the map is shown at a place of the screen, but moved to one of the map.
Script Lights(const std::vector<Spot>& lights) {
    Script script;
    // Lights count up from picture 1, and the moon has 38, so a map has room for 37 lights.
    for (int number = picture::firstLight; const auto [x, y] : lights) {
        const Look look{.x = x,
                        .y = y,
                        .opacity = 220,
                        .blend = additive,
                        .zoomX = 130,
                        .anchor = PictureAnchor::Center,
                        .mapLinked = true};
        // The picture is made first and then moved with the same look, which turns the spot from a
        // place on the screen into one on the map.
        script += {ShowImage(number, "Pictures/Glow.png", look), MovePictures(number, look)};
        ++number;
    }
    return script;
}

Script Light(const std::vector<Scenery>& places) {
    constexpr int32_t map = CSelf(0);
    Script lamps;
    // A place's position in the list is taken as its map number, so places must be in the order of
    // MapNumber: village, house, cape. The lights of all maps are built in, and the check picks
    // one set at run time.
    for (int number = 0; const Scenery& place : places) lamps += If(map, Is::Equal, number++, Lights(place.lights));
    // First everything from the last call is cleared, lights, moon and fog, so that no early end
    // leaves night behind. By day the script stops after resetting the tone; in the house at
    // night, after a dim one. Fog and lamps are thus for outdoors at night. The player's own light
    // is shown with opacity 0 and waits for OwnLight to move it and make it visible.
    return {
        line::QueryMap{.resultTo = map},
        ErasePictures({picture::firstLight, picture::lastLight}),
        Set(setting::fog, -1),
        If(map, Is::Equal, HouseMap, Stop(SoundType::Bgs, 30), Play(Ambience::Waves, 60)),
        If(chapter, Is::NotEqual, GoToTheCape, {Tone(0, 0, 0, 0), EndEvent()}),
        If(map, Is::Equal, HouseMap, {Tone(-10, -36, -56, 0), EndEvent()}),
        Tone(nightRed, nightGreen, nightBlue, 0),
        Set(setting::fog, seaFog),
        Set(setting::fogOpacity, 75),
        lamps,
        ShowImage(picture::ownLight, "Pictures/Glow.png", {.opacity = 0, .anchor = PictureAnchor::Center}),
        If(map, Is::Equal, CapeMap,
           ShowImage(picture::moon, "Pictures/Moon.png",
                     {.x = moonOverSea.x * artScale + 1,
                      .y = moonOverSea.y * artScale + 1,
                      .opacity = 220,
                      .anchor = PictureAnchor::Center})),
    };
}

// The light of the player's lantern goes where he goes.
Script OwnLight() {
    constexpr int32_t x = CSelf(0), y = CSelf(1);
    // The picture itself comes from Light; this only moves it. x and y are passed as variable
    // numbers, and the glow sits 14 above the height that the query gives.
    return {
        Query(x, playerId, CharacterQuestion::ScreenX),
        Query(y, playerId, CharacterQuestion::ScreenY),
        Subtract(y, 14),
        MovePictures(picture::ownLight, {.x = x, .y = y, .opacity = 90, .blend = additive, .zoomX = 200}),
    };
}

void AddTextColors(GameData& game) {
    constexpr std::pair<TextColor, int> colors[] = {{Plain, 0xFFF6DC}, {Stress, 0xFFD070},  {Speaker, 0x8FD8D8},
                                                    {Faint, 0x8F94B4}, {SeaBlue, 0x8CC4F4}, {Rose, 0xF8A8B8},
                                                    {Ruby, 0xD8D8E8}};
    // The rows must exist before they are filled. Ruby is 13, so there are 14 rows, and those from
    // 6 to 12 get no colour here.
    ResizeDbType(game.system, systemType::textColors, Ruby + 1);
    for (const auto& [row, color] : colors) {
        // Splits a colour written as 0xRRGGBB into red, green and blue: 0xFFD070 becomes 255, 208,
        // 112.
        game.system.types[systemType::textColors].rows[row].cells = {color >> 16, color >> 8 & 0xFF, color & 0xFF};
    }
}

}  // namespace

void AddStagecraft(GameData& game, const std::vector<Scenery>& places) {
    AddTextColors(game);
    game.AddSystemRow(systemType::shadows, {"People/Shadow.png"});
    game.AddSystemRow(systemType::windowImages, {"Window/Wait.png", 6});
    game.AddSystemRow(systemType::windowImages, {"Window/Frame.png"});
    game.AddSystemRow(systemType::windowImages, {"Window/Cursor.png"});
    game.AddSystemRow(systemType::transitions, {"Pictures/Diamonds.png"});
    game.AddSystemRow(systemType::panoramas, {"Pictures/Fog.png", -3, 0, 1});
    game.commonEvents.push_back({"Message window", CommonEventTrigger::AlwaysParallel, {}, MessageWindow()});
    game.commonEvents.push_back({"Goal", CommonEventTrigger::AlwaysParallel, {}, GoalLine()});
    game.commonEvents.push_back(
        {"Own light", CommonEventTrigger::Parallel, {{chapter, Is::Equal, GoToTheCape}}, OwnLight()});
    // SetTheLight calls this event by its name, so the two strings must stay the same.
    game.commonEvents.push_back({"Light", CommonEventTrigger::Called, {}, Light(places)});
}

Script SetUpWindows() {
    return {
        Set(setting::textSize, 20),
        Set(setting::rubySize, 12),
        Set(setting::textShadow, 1),
        Set(setting::messageSpeed, 40),
        Set(setting::messageX, 22),
        Set(setting::messageY, windowTop + 15),
        Set(setting::waitCursorX, 608),
        Set(setting::waitCursorDrop, 86),
        Set(setting::choiceMarginX, 24),
        Set(setting::choiceMarginY, 16),
        Set(setting::decideSound, static_cast<int>(Cue::Decide)),
        Set(setting::cursorSound, static_cast<int>(Cue::Cursor)),
        Set(setting::cancelSound, static_cast<int>(Cue::Cancel)),
        Set(setting::followerGap, 1),
        Set(setting::mouseWorks, 1),
    };
}

// The call is made when the script reaches it, so put it after any change of map or chapter that
// it should take into account.
Script SetTheLight() { return Call("Light"); }

Script GoTo(MapNumber map, int x, int y, int direction) {
    // The transition is chosen before the change it applies to. Map and light change together, so
    // the new map is not seen in the light of the old one.
    return {line::SetTransition{.image = diamonds, .frames = 26},
            ChangeOver({Transfer(map, x, y, direction), SetTheLight()})};
}

EventPage TravellersBook() {
    const Script saved = {Play(Cue::Saved),
                          Tell("Your journey is written down.\n{Continue} at the title brings you back here.",
                               "旅の記録をつけた。\nタイトルの{つづきから}で、ここに戻れる。")};
    // A loaded game goes on right after the save command, so the same lines serve both cases.
    // wasLoaded is asked first: it tells a return from a fresh save, and only then does wasSaved
    // tell whether the writing worked.
    const Script save = {
        line::Save{saveSlot},
        If(setting::wasLoaded, Is::Equal, 1, Tell("Welcome back, {name}.", "おかえりなさい、{name}。"),
           If(setting::wasSaved, Is::Equal, 1, saved,
              Tell("The ink will not hold.\nThe game was not saved.", "インクがのらない。\nセーブできなかった。"))),
    };
    return Thing({}, "Things/Book.png",
                 Ask({"A book in which travellers write their way.\nSave the game?",
                      "旅人たちが道のりを書きのこす本だ。\nセーブしますか？"},
                     {{{"Save", "セーブする"}, save}, {{"Not now", "やめておく"}, {}}}, 1));
}
