/*
 * Builds random event scripts by composing small generators, each of which draws a branch number
 * and returns the commands for that branch. Scene and Background are the long forms: they append
 * pieces from Talk, ChangeScene, ChangePlace and Command until their count is used up. Command
 * fans out to the generators for characters, pictures, sound, texts and records, and Decide leads
 * from there back into Command for nested bodies. The pieces are coupled through the small sets of
 * variables, strings and picture numbers they share, so one generator's output can alter what
 * another's reads.
 */
#include "UsualScripts.h"

#include "ScriptMap.h"
#include "ScriptMessage.h"
#include "ScriptPicture.h"
#include "ScriptScreen.h"
#include "ScriptSound.h"
#include "ScriptVariable.h"

using namespace script;

// Each round draws Talk first and ChangeScene only if that fails, so the shares are 1/3 Talk, 2/3
// x 1/5 = 2/15 ChangeScene and 8/15 Command. A count of zero or less gives an empty script. The
// count is of pieces, not of commands, since one piece can hold many.
Script UsualScripts::Scene(int commands) {
    Script scene;
    for (; commands > 0; --commands) scene += OneIn(3) ? Talk() : OneIn(5) ? ChangeScene() : Command();
    return scene;
}

// Talks and moves to another place are much rarer than in Scene: 1/12 for Talk, 11/12 x 1/25, or
// about 4 in 100, for ChangePlace, and 88 in 100 for Command. It calls ChangePlace directly rather
// than ChangeScene, because ChangeScene itself calls Background.
Script UsualScripts::Background(int commands) {
    Script background;
    for (; commands > 0; --commands) background += OneIn(12) ? Talk() : OneIn(25) ? ChangePlace() : Command();
    return background;
}

Script UsualScripts::Talk() {
    switch (Between(0, 7)) {
        case 0:
            // All three candidates are built before one is picked, so the random draws of the two
            // that are dropped are used up as well. The last is wrapped in Script to give the list
            // a single type.
            return OneOf({ChooseAmongPictures(), Menu(), Script(line::TextInput{S(1), 9, Between(0, 1), "Ann"})});
        case 1:
            return ChangeSetting();
        case 2:
            return {Set(Sys(1), Between(-1, 100)), Set(Sys(2), Between(-1, 100))};  // their place
        case 3:
        case 4:
            // The middle answer calls Talk again, so talks can nest. Two draws in eight reach this
            // branch and each makes just one inner Talk, which keeps the expected depth small;
            // more nested calls or more cases here would lengthen scripts quickly.
            return {line::Message{Words()},
                    Choice({Words(), "No", "\\c[1]Never"}, {Case(0, Command()), Case(1, Talk()), Case(2, Command())},
                           {.cancel = Between(-1, 2)})};
        default:
            return line::Message{Words()};
    }
}

Script UsualScripts::ChangeSetting() {
    // The setting numbers are grouped by the range of values they are given: a number is drawn
    // from the group, then a value from that group's range. A new number belongs in the group
    // whose range suits it, the last being for values of 0 or 1.
    switch (Between(0, 3)) {
        case 0:
            return Set(Sys(OneOf({8, 9, 15})), Between(8, 60));  // the sizes and the speeds of texts and keys
        case 1:
            return Set(Sys(OneOf({5, 6, 10, 21, 26, 27, 37, 131, 132})), Between(0, 20));  // places and distances
        case 2:
            return Set(Sys(OneOf({64, 125})), Between(0, 3));
        default:
            return Set(Sys(OneOf({14, 22, 50, 59, 60, 122, 123})), Between(0, 1));
    }
}

Script UsualScripts::ChooseAmongPictures() {
    // Keys live in V(5) to V(9), apart from V(0) to V(4), which Decide, KeepText and KeepRecord
    // write to, so those cannot overwrite a pressed key. The row does come from the shared five
    // and may start at whatever they left there.
    const int key = V(Between(5, 9)), row = V(Between(0, 4)), cursor = Between(1, 3);
    // The wait fills the key before the two tests read it. Any other key adds 1 to the row and
    // moves the cursor picture to it: from 4, three such presses bring the row to 7. Nothing in
    // the loop sets the row back, and the texts 11 to 13 are erased only after a Break.
    return {ShowText({11, 13}, Words(), {.x = 40, .y = 40, .frames = Frames()}),
            Loop({WaitForKey(key), If(key, Is::Equal, confirmKey, Break()), If(key, Is::Equal, cancelKey, Break()),
                  Add(row, 1), MovePictures(cursor, {.x = 40, .y = row, .frames = Frames()})}),
            ErasePictures({11, 13}, Frames())};
}

Script UsualScripts::Menu() {
    const int key = V(Between(5, 9)), row = V(Between(0, 4));
    Script polled{line::KeyInput{.target = key, .directions = OneOf({4, 8}), .confirm = 1, .cancel = 1, .sub = 1}};
    // Leaving is tested before moving, so a value of confirmKey or above ends the loop without
    // also reaching the test for values over 0.
    polled += If(key, Is::GreaterOrEqual, confirmKey, Break());
    polled +=
        If(key, Is::Greater, 0, {Add(row, 1), MovePictures(Between(1, 3), {.x = key, .y = row, .frames = Frames()})});
    // Unlike ChooseAmongPictures, whose loop stops at WaitForKey, this one polls, so each pass
    // that does not break ends with a wait of its own.
    polled += Wait(Between(1, 3));
    return {ShowShape(10, "<SQUARE>", 100, row, {.frames = Frames()}), Loop(polled), ErasePictures(10)};
}

Script UsualScripts::ChangeScene() {
    // Draws 3 to 5 fall to the default, so half of the results are a plain change of place.
    switch (Between(0, 5)) {
        case 0:
            return ChangeOver(Background(Between(1, 3)));
        case 1:
            return line::SetTransition{.image = Between(-1, 1), .frames = Between(1, 40), .hold = Between(0, 1)};
        case 2:
            return line::WaitForAllRoutes{};
        default:
            return ChangePlace();
    }
}

Script UsualScripts::ChangePlace() {
    // The second and third arguments span 0 to 19 and 0 to 14, the same ranges that PlaceCharacter
    // and QueryPlace get below; a change to one of them should be weighed for all three.
    return Transfer(Between(0, 1), Between(0, 19), Between(0, 14), OneOf({0, 2, 8}), Between(0, 2));
}

Script UsualScripts::Command() {
    // Sixteen draws: cases in pairs weigh 2/16, and so does the default, with draws 14 and 15. No
    // branch leads to Talk, ChangeScene or ChangePlace, so those stay under the control of the
    // callers' own odds.
    switch (Between(0, 15)) {
        case 0:
            return ChangeMap();
        case 1:
            return ChangeCharacter();
        case 2:
        case 3:
            return MoveSomebody();
        case 4:
        case 5:
            return ShowPicture();
        case 6:
        case 7:
            return ChangePicture();
        case 8:
            return ColorScreen();
        case 9:
            return PlaySound();
        case 10:
            // Interfere cuts into other events, so it is kept to 1/16 x 1/20, or one command in
            // 320.
            return OneIn(20) ? Interfere() : Decide();
        case 11:
            return KeepText();
        case 12:
            return KeepRecord();
        case 13:
            return Ask();
        default:
            return Wait(Between(1, 12));
    }
}

Script UsualScripts::MoveSomebody() {
    using Kind = CharacterEffectKind;
    switch (Between(0, 9)) {
        case 0:
            return line::PlaceCharacter{
                .character = Character(), .x = Between(0, 19), .y = Between(0, 14), .halfTiles = Between(0, 1)};
        case 1:
            return Effect(Character(), Kind::MovePixels, Between(-20, 20), Between(-20, 20));
        case 2:
            // One side is wrapped in Script because the two commands are different types and the
            // conditional needs a common one; the other side then converts.
            return OneIn(2) ? Script(line::GatherParty{}) : line::FollowersLockstep{Between(0, 1)};
        case 3:
            return OneIn(2) ? Script(line::EventsMoveFreely{Between(0, 1)})
                            : line::AllowKeys{Between(0, 1), 1, Between(0, 1), 1, Between(0, 1)};
        case 4:
            // WaitUntilEnd goes with a route that runs once, and Repeat below goes without it.
            // Together they would make the script wait for a route that starts over each time.
            return line::MoveRoute{Character(), Route(MoveRouteData::SkipBlocked | MoveRouteData::WaitUntilEnd)};
        case 5:
            return line::MoveRoute{Character(), Route(MoveRouteData::SkipBlocked | MoveRouteData::Repeat)};
        default:
            return line::MoveRoute{Character(), Route(MoveRouteData::SkipBlocked)};
    }
}

Script UsualScripts::ChangeCharacter() {
    using Kind = CharacterEffectKind;
    switch (Between(0, 8)) {
        case 0:
            return Effect(Character(), Kind::Flash, 200, Between(0, 200), 0, Frames());
        case 1:
            return Effect(Character(), Kind::Shake, Between(0, 9), Between(0, 9), Between(1, 9), Between(1, 9));
        case 2:
            return Effect(Character(), OneOf({Kind::Blink, Kind::SawBlink}), 0, Between(0, 200), 200, Frames());
        case 3:
            return Effect(Character(), Kind::OpacityOffset, Between(-200, 0), 0, 0, Frames());
        case 4:
            return Effect(Character(), Kind::Layer, Between(1, 2), 0, 0, 0, OneOf({"", "Hero.png"}));
        case 5:
            return line::SpriteMode{.character = Character(), .cell = Between(0, 12), .walksOnTheSpot = Between(0, 1)};
        case 6:
            // Replacing and removing start at 2, so neither is ever aimed at member 1, while
            // inserting may be.
            return OneOf({Script(line::SetPartyMember{Between(2, 4), OneOf({"", "Hero.png"})}),
                          Script(line::InsertPartyMember{Between(1, 4), "Hero.png"}),
                          Script(line::RemovePartyMember{Between(2, 4)})});
        case 7:
            return line::ShowFollowers{Between(0, 1)};
        default:
            return Set(ItemOf(Character(), OneOf({4, 5, 6})), OneOf({0, 2, 4, 6, 8}));
    }
}

Script UsualScripts::ChangeMap() {
    switch (Between(0, 9)) {
        case 0:
            return line::Scroll{Between(-60, 60), Between(-60, 60), Between(0, 5), Between(0, 1)};
        case 1:
            return line::LockCamera{Between(0, 1)};
        case 2:
            return line::ShakeScreen{Between(1, 3), Between(1, 9), Between(1, 9), Frames()};
        case 3:
            return Effect(MapEffectKind::Zoom, Between(0, 320), Between(0, 240), Between(100, 200), Frames());
        case 4:
            return line::SetMapTile{
                Between(0, 2), Between(0, 15), Between(0, 10), Between(1, 4), Between(1, 4), Between(32, 33), -1};
        case 5:
            return line::SwitchTileset{Between(0, 1)};
        case 6:
            return Set(Sys(OneOf({61, 66})), Between(-1, 1));  // the fog, the panorama
        case 7:
            return SetText(SysS(OneOf({30, 31})), OneOf({"Sky.png", ""}));
        default:
            return line::EraseEvent{Between(0, 4), Frames()};
    }
}

Script UsualScripts::ShowPicture() {
    // The look is drawn before the branch and serves the shapes, texts and images alike; the
    // erasing branch leaves it unused. The pattern stays within 1 to 3 to match the three columns
    // of divX. Listing 100 twice makes the normal zoom come up half the time.
    Look look{.x = Between(0, 300),
              .y = Between(0, 200),
              .frames = Frames(),
              .delay = OneIn(4) ? Frames() : 0,
              .opacity = Between(100, 255),
              .pattern = Between(1, 3),
              .blend = OneIn(4) ? Between(0, 3) : 0,
              .zoomX = OneOf({100, 100, 50, 150}),
              .angle = OneIn(4) ? Between(0, 3600) : 0,
              .divX = 3,
              .anchor = OneOf({PictureAnchor::TopLeft, PictureAnchor::Center}),
              .relative = OneIn(8),
              .mapLinked = OneIn(4)};
    // Only 1, 2 and 3 are numbers that ChangePicture also picks; the others show pictures that it
    // leaves alone.
    const int number = OneOf({-100'001, -1, 1, 2, 3, 100'001});
    switch (Between(0, 5)) {
        case 0:
            return ErasePictures({1, Between(1, 3)}, Frames(), OneIn(4) ? Frames() : 0);
        case 1:
            return ShowShape(number, OneOf({"<SQUARE>", "<CIRCLE>", "<LINE>", "<GRADX-900-009>", "Hero.png"}),
                             Between(1, 200), Between(1, 99), look);
        case 2:
        case 3:
            return ShowText(number, Words(), look);
        case 4:
            if (OneIn(2)) look.corners = {Between(0, 300), 10, 20, Between(0, 200), 150, Between(0, 200)};
            // The pair is a first and a last number, so 3 gives either {3, 3} or {3, 4}. The
            // screenshot is offered for positive numbers only, and negative ones get Sky.png in
            // its place.
            return ShowImage(
                {number, number + Between(0, 1)},
                OneOf({"Hero.png", number > 0 ? "<MAP_SCREENSHOT>" : "Sky.png", "<CUT/X10-30/Y0-20>Hero.png"}), look);
        default:
            return ShowImage(number, "Hero.png", look);
    }
}

Script UsualScripts::ChangePicture() {
    using Kind = PictureEffectKind;
    // Nothing checks that the picture has been shown, so a move or an effect may also come before
    // its picture, or after it was erased.
    const int number = Between(1, 3);
    if (OneIn(3)) {
        // keepPictureValue marks what the move leaves as it is: pattern and red every time,
        // opacity, zoomX and angle half the time. The place is always given anew.
        return MovePictures(number, {.x = Between(0, 300),
                                     .y = Between(0, 200),
                                     .frames = Frames(),
                                     .delay = OneIn(4) ? Frames() : 0,
                                     .opacity = OneIn(2) ? keepPictureValue : Between(0, 255),
                                     .pattern = keepPictureValue,
                                     .zoomX = OneIn(2) ? keepPictureValue : Between(50, 200),
                                     .angle = OneIn(2) ? keepPictureValue : Between(0, 3600),
                                     .red = keepPictureValue});
    }
    switch (Between(0, 7)) {
        case 0:
            return Effect(number, OneOf({Kind::Flash, Kind::Pulse, Kind::Tint, Kind::Blink, Kind::SawBlink}),
                          Between(-100, 200), Between(-100, 200), 0, Frames());
        case 1:
            return Effect(number, OneOf({Kind::Shift, Kind::Orbit}), Between(-50, 50), Between(-50, 50), 0, Frames());
        case 2:
            return Effect(number, OneOf({Kind::Zoom, Kind::PivotScale}), Between(50, 150), Between(50, 150),
                          Between(50, 150), Frames());
        case 3:
            return Effect(number, OneOf({Kind::AnimateOnce, Kind::AnimateLoop, Kind::AnimateBackAndForth}), 1, 3, 0,
                          Between(0, 9));
        case 4:
            return Effect(number, OneOf({Kind::AngleOffset, Kind::OpacityOffset}), Between(-200, 200), 0, 0, Frames());
        case 5:
            return Effect(number, OneOf({Kind::Invert, Kind::TurnHue, Kind::Reset, Kind::ResetFilters, Kind::MaskOn}),
                          90);
        case 6:
            // With number 3 the range is {3, 4}, which reaches the extra picture that ShowPicture
            // can make beside picture 3.
            return Effect({number, number + 1}, OneOf({Kind::Copy, Kind::Move}), Between(1, 3));
        default:
            return Effect(number, OneOf({Kind::Shake, Kind::Breathing}), Between(1, 20), Between(1, 20), Between(1, 9),
                          Between(0, 9));
    }
}

Script UsualScripts::ColorScreen() {
    const int red = Between(-128, 128), green = Between(-128, 128);
    switch (Between(0, 4)) {
        case 0:
            return Flash(255, 255, Between(0, 255), Frames());
        case 1:
            return line::ColorFilter{.layer = Between(0, 1), .hue = Between(0, 360), .frames = Frames()};
        case 2:
            // Removal outweighs blurring five to one here, which is 1/6 of all calls against 1/30,
            // so filters do not simply pile up over a long script.
            return OneIn(6) ? Script(line::BlurFilter{Between(0, 1), Between(0, 9), Frames()}) : line::RemoveFilters{};
        case 3:
            return Effect(OneOf({MaskEffectKind::OpenAll, MaskEffectKind::PutImage, MaskEffectKind::Clear}), "Hero.png",
                          Between(0, 200), Between(0, 200));
        default:
            return Tone(red, green, 0, Frames(), OneIn(4));
    }
}

Script UsualScripts::PlaySound() {
    const SoundType type = OneOf({SoundType::Bgm, SoundType::Bgs, SoundType::Se});
    switch (Between(0, 6)) {
        case 0:
            return Stop(type, Frames());
        case 1:
            return Set(Sys(OneOf({95, 96, 97, 98, 100, 101, 102})), Between(0, 100));  // volumes and tempos
        case 2:
        case 3:
            return Play(type, OneOf({"Song.wav", "Rain.wav"}), Frames(), Between(0, 100));
        default:
            // Three draws in seven end here, where the sound is chosen by number; cases 2 and 3
            // choose it by file name.
            return Play(type, Between(0, 1), Frames());
    }
}

Script UsualScripts::Decide() {
    const int number = V(Between(0, 4));
    switch (Between(0, 6)) {
        case 0:
            // Both bodies come from Command, which may return to Decide, so conditions and loops
            // can nest. Only two of the seven draws here do so, and Command seldom picks Decide,
            // so the nesting stays shallow.
            return If(number, Is::Greater, Between(0, 3), Command(), Command());
        case 1:
            return Repeat(Between(1, 3), {Command(), Wait(Between(1, 4))});
        case 2:
            return Call(calledEvent_, {Between(0, 9), number}, {Words()}, OneOf({0, number, S(1)}));
        case 3:
            return Add(OneOf({number, SelfOf(Between(0, 4), 1), Cdb(0, 0, 0)}), 1);
        default:
            // Switches are addressed as variables from firstSwitch upwards, and five of them are
            // set to 0 or 1.
            return Set(V(firstSwitch + Between(0, 4)), Between(0, 1));
    }
}

Script UsualScripts::KeepText() {
    const int text = S(Between(0, 3));
    switch (Between(0, 6)) {
        case 0:
            // Source and target are drawn separately from the same four strings, so one time in
            // four a string takes a line from itself.
            return line::TakeLine{text, S(Between(0, 3))};
        case 1:
            return line::Substring{text, Between(0, 5), Between(-1, 9), Words()};
        case 2:
            return line::StringOperation{text, Between(0, 3), OneOf({"1", "o", "\\s[1]", "\\pic[2]"}), "\\v[2]"};
        case 3:
            return line::MeasureString{V(Between(0, 4)), Between(0, 2), Words(), {}};
        default:
            return OneIn(2) ? SetText(text, Words()) : Append(text, OneOf({"\n", "!", "\\v[1]", "\\cself[5]"}));
    }
}

Script UsualScripts::KeepRecord() {
    // A row is either a plain number or a variable reference, since both travel as int. The
    // variable is read when the script runs and may then hold a value outside 0 to 5.
    const int row = OneIn(2) ? Between(0, 5) : V(Between(0, 4)), number = V(Between(0, 4));
    switch (Between(0, 5)) {
        case 0:
            return line::WriteDatabase{0, row, 0, number};
        case 1:
            return line::WriteDatabaseText{0, row, 1, Words()};
        case 2:
            // Column 0 holds numbers and column 1 texts, as the two writes above show. Column 0
            // may be read into a variable or a string, but column 1 goes only into a string.
            return line::ReadDatabase{OneOf({number, S(1)}), 1, 0, row, 0};
        case 3:
            return line::ReadDatabase{S(1), 1, 0, row, 1};
        case 4:
            return line::ChangeDatabaseRows{Between(0, 3), 0, Between(0, 5)};
        default:
            return line::AskDatabase{number, 1, 1, 0, 0};
    }
}

Script UsualScripts::Ask() {
    // Answers go to V(10) to V(19), clear of the variables that the other generators use for
    // counting and for keys.
    const int number = V(Between(10, 19));
    switch (Between(0, 5)) {
        case 0:
            return line::QueryPlace{number, Between(0, 19), Between(0, 14), Between(0, 1), Between(0, 8)};
        case 1:
            return line::QueryPicture{number, Between(1, 4), Between(0, 12)};
        case 2:
            // None of these numbers is among those that the Set calls elsewhere write, so they are
            // only read here.
            return Set(number, Sys(OneOf({12, 13, 20, 28, 35, 103, 104})));
        case 3:
            return Set(ItemOf(Between(0, 4), 2), ItemOf(-2, 2));  // an event rides along
        default:
            return line::QueryCharacter{number, Character(), Between(0, 20)};
    }
}

// With an event that runs at the same time.
Script UsualScripts::Interfere() {
    return OneOf({Script(line::AbortMainEvent{}), Script(line::CloseMessage{}), Script(line::CloseChoice{}),
                  Script(line::WaitForAllRoutes{}), Script(line::CallMapEvent{Between(0, 4), 0})});
}

Script UsualScripts::Display() {
    const int number = V(Between(0, 4));
    // The text refers to variables, strings and records that Decide, KeepText and KeepRecord
    // change, so their effects become visible. Picture 21 is cut into 3 x 4 cells, hence patterns
    // 1 to 12. Numbers 20 and 21 keep clear of the menus' 10 to 13, and half the time an empty
    // Script stands in for a picture change.
    return {
        ShowText(20, OneOf({"\\v[0] \\s[1]", "\\v[1]\n\\cdb[0:0:0]", "\\cdb[0:1:1] \\pic[2]"}), {.x = 200}),
        ShowImage(21, "Hero.png", {.x = ItemOf(-2, 7), .y = number, .pattern = Between(1, 12), .divX = 3, .divY = 4}),
        OneIn(2) ? ChangePicture() : Script()};
}

MoveRouteData UsualScripts::Route(int flags) {
    // The qualifier is needed: inside the class, plain Route finds this method and hides the
    // function of the namespace.
    MoveRouteData route = script::Route({}, flags);
    // At least one step is made, so the route is never empty, even when it is set to repeat.
    for (int steps = Between(1, 6); steps > 0; --steps) {
        // Taking a RouteStep lets callers pass a braced step with its numbers or a bare Go value,
        // which converts.
        const auto step = [&](RouteStep made) { route.steps.push_back(made); };
        switch (Between(0, 12)) {
            case 0:
                step({Go::Wait, Between(1, 9)});
                break;
            case 1:
                step({Go::Jump, Between(-2, 2), Between(-2, 2)});
                break;
            case 2:
                step(OneOf({Go::FaceLeft, Go::ThroughOn, Go::ThroughOff, Go::MoveTowardPlayer, Go::MoveRandom}));
                break;
            case 3:
                step({Go::MoveSpeed, Between(1, 5)});
                break;
            case 4:
                step(OneOf({Go::MoveForward, Go::MoveBackward, Go::TurnRight, Go::TurnRightOrLeft, Go::FacePlayer,
                            Go::MoveAwayFromPlayer}));
                break;
            case 5:
                // The type is spelled out because nested braces have none from which OneOf could
                // deduce it.
                step(OneOf<RouteStep>({{Go::AddToVariable, V(1), 1},
                                       {Go::Opacity, 90},
                                       {Go::Altitude, 9},
                                       {Go::ApproachCharacter, 1},
                                       {Go::ApproachPosition, 3, 4}}));
                break;
            case 6:
                step(OneOf({Go::HalfTileSteps, Go::WholeTileSteps, Go::DirectionFixOn, Go::DirectionFixOff,
                            Go::AbovePriorityOn}));
                break;
            default:
                // Draws 6 to 12 land here, so 7 steps in 13 are plain moves.
                step(OneOf({Go::MoveDown, Go::MoveLeft, Go::MoveRight, Go::MoveUp, Go::MoveDownRight}));
        }
    }
    return route;
}

MoveRouteData UsualScripts::Patrol() {
    // The steps are made whatever moveType is drawn next, so a route also exists for types other
    // than MoveType::Route.
    MoveRouteData route = Route(MoveRouteData::SkipBlocked | MoveRouteData::Repeat);
    route.moveType = OneOf({MoveType::None, MoveType::Route, MoveType::Random, MoveType::Approach});
    // Values 0 to 63 cover every combination of the six lowest bits; 37, for example, sets bits 0,
    // 2 and 5. The casts here lose nothing, as all four ranges fit in eight bits.
    route.options = static_cast<uint8_t>(Between(0, 63));
    route.animSpeed = static_cast<uint8_t>(Between(0, 6));
    route.moveSpeed = static_cast<uint8_t>(Between(1, 5));
    route.moveFrequency = static_cast<uint8_t>(Between(0, 3));
    return route;
}

std::string UsualScripts::Words() {
    // The fixed start keeps the text from ever being empty; one time in six no part follows it.
    std::string words = "So";
    for (int parts = Between(0, 5); parts > 0; --parts) {
        // Parts are drawn independently, so one can repeat or open something that is never closed.
        // A doubled backslash puts a single one in the text, while \n is a real line break. The
        // first entry is listed twice to double its odds, to 2 in 19.
        words += OneOf({"\\.", "\\.", " and then\n", "\\!", "\\c[1]red", "\\v[1] coins", "\\f[18]big", "\\^",
                        "\\sp[20]slow", "\\i[1]", "\\r[up,on]", "<C>", "\\font[1]", "\\E", "\\my[9]", "\\space[9]",
                        "\\img[Hero.png]", "\\>at once\\<", " much, much more"});
    }
    return words;
}
