// The harbour as a picture, and the title over it.
#include "Harbour.h"
#include "Story.h"
#include "VillagePainting.h"

namespace {

constexpr int anHour = 60 * 60 * 60;  // what takes so long seems to go on for ever

// Kept apart from the picture so that the language choice in Title() can write the texts again
// without redrawing the harbour, which would start the sails afresh.
Script TitleTexts() {
    return {
        ShowLogo({"a tale of five minutes", "五分間のものがたり"}),
        ShowShape(picture::keysBand, "<SQUARE>", 640, 52,
                  {.y = 428, .opacity = 215, .red = 14, .green = 13, .blue = 24}),
        Write(picture::keys,
              {"\\f[15]<C>{Arrows} walk     {Enter} talk, choose     {Esc} cancel\n"
               "{F4} window size     {F11} full screen     {F12} title",
               "\\f[15]<C>{矢印キー} 歩く　　{Enter} 話す・決定　　{Esc} キャンセル\n"
               "{F4} 画面の大きさ　　{F11} 全画面　　{F12} タイトルへ"},
              {.x = 320, .y = 436, .anchor = PictureAnchor::TopCenter}),
    };
}

}  // namespace

Script ShowHarbour(Daytime time) {
    const Look sails{.x = millAxis.x * artScale, .y = millAxis.y * artScale, .anchor = PictureAnchor::Center};
    Look turned = sails;
    // The angle is tied to the duration, so the speed doesn't depend on anHour: 864000 units over
    // 216000 frames are 4 a frame. The position is that of `sails`, so they turn on the spot.
    turned.frames = anHour;
    turned.angle = 4 * anHour;
    return {
        EraseScene(),
        ShowImage(picture::view, HarbourPicture("Harbour", time)),
        ShowImage(picture::water, HarbourPicture("Water", time), {.y = horizon * artScale, .divY = waterFrames}),
        Effect(picture::water, PictureEffectKind::AnimateLoop, 1, waterFrames, 0, 12),
        ShowImage(picture::sails, HarbourPicture("Sails", time), sails),
        MovePictures(picture::sails, turned),
    };
}

Script ShowLogo(const Text& subtitle) {
    return {
        ShowTranslated(picture::logo, {"Pictures/LogoEnglish.png", "Pictures/LogoJapanese.png"}, {.x = 110, .y = 26}),
        Write(picture::subtitle, {"\\f[17]" + subtitle.english, "\\f[17]" + subtitle.japanese},
              {.x = 320, .y = 132, .anchor = PictureAnchor::TopCenter}),
    };
}

Script Curtain(int frames) {
    return ShowShape(picture::curtain, "<SQUARE>", 640, 480, {.frames = frames, .red = 0, .green = 0, .blue = 0});
}

// The C++ loop writes one block for each picture number, and Loop() repeats the blocks in the
// game. Grain() is asked while the script is built, so a petal takes the same path in each round.
// The check in each block ends the event at the next petal once picture::view is gone.
Script Petals() {
    constexpr int32_t isHarbour = CSelf(0);
    Script petals;
    for (int i = 0; picture::firstDrifting + i <= picture::lastDrifting; ++i) {
        const int number = picture::firstDrifting + i, x = 470 + Grain(i, 0, 60) * 2 / 3;
        // A number comes round again after 70 frames for each number there is, which has to
        // outlast a fall of 620 frames and more: ten numbers would give 700. At y = 490 a petal is
        // below the 480 lines of the screen.
        petals += {
            AskPicture(isHarbour, picture::view, PictureInfoKind::InUse),
            If(isHarbour, Is::Equal, 0, EndEvent()),
            ShowImage(number, "Pictures/Petal.png", {.x = x, .y = 30, .anchor = PictureAnchor::Center}),
            MovePictures(number,
                         {.x = x - 260 - Grain(i, 1, 60), .y = 490, .frames = 620 + Grain(i, 2, 60), .angle = 14000}),
            Wait(70),
        };
    }
    return Loop(petals);
}

Script Title() {
    constexpr int32_t hasSave = CSelf(0);
    // Break() leaves the menu's loop, which is what leads on to Arrival().
    const Script newGame = {Set(chapter, Arriving), Break()};
    // The message is reached only if the load hasn't taken the game elsewhere. Then the menu comes
    // round again.
    const Script goOn = {
        line::Load{saveSlot},
        Tell("There is no saved game to go on with.\nThe book in the village square will keep one for you.",
             "つづきから始められるセーブがありません。\n村の広場にある本で、セーブできます。"),
    };
    // Subtracting from Japanese swaps the two languages as long as English is 0. The first choice,
    // counted from 0, stays on this option.
    const Script otherLanguage = {Calculate(language, Japanese, Operation::Subtract, language), TitleTexts(),
                                  Set(setting::firstChoice, 2)};
    // The curtain comes down at once, before the move to HouseMap, to hide it. CheckSave must run
    // before firstChoice takes its result: 0 starts on "New game", 1 on "Continue".
    return {
        SetUpWindows(),
        Curtain(0),
        Transfer(HouseMap, 0, 0),  // parallel events, which draw the windows, need a map
        Play(Music::Harbour),
        Play(Ambience::Waves, 120),
        CrossFade(20, {ShowHarbour(Daytime::Evening), TitleTexts()}),
        line::CheckSave{hasSave, saveSlot},
        Set(setting::firstChoice, hasSave),
        Loop({
            Set(setting::choiceX, 320),
            Set(setting::choiceY, 290),
            Choose({{{"New game", "はじめから"}, newGame},
                    {{"Continue", "つづきから"}, goOn},
                    {{"日本語", "English"}, otherLanguage},
                    {{"Quit", "おわる"}, line::EndGame{}}}),
        }),
        Arrival(),
    };
}
