// What happens once in the village: the player comes, night falls, the player leaves.
#include "Story.h"

namespace {

// The language is looked up when the game runs, not when the script is built. Both the ready-made
// answer in Arrival and TypeName use this.
Script UsualName() { return If(language, Is::Equal, English, SetText(heroName, "Robin"), SetText(heroName, "ロビン")); }

Script TypeName() {
    // The limit counts bytes, not letters, so a Japanese name can hold fewer signs than an English
    // one.
    constexpr int longestName = 15;  // bytes
    // The place of the input is set before TextInput opens it. The check after it reads \s[0],
    // which is heroName written out by its number; should heroName move, this has to follow.
    // Erasing from nameFrame to namePrompt, 132 to 134, takes nameLine, 133, along.
    return {
        Frame(picture::nameFrame, 380, 112, {.x = 130, .y = 96}),
        Write(picture::namePrompt,
              {"\\f[17]\\c[2]Type your name, then press {Enter}", "\\f[17]\\c[2]なまえを入力して {Enter}"},
              {.x = 320, .y = 120, .anchor = PictureAnchor::TopCenter}),
        ShowShape(picture::nameLine, "<SQUARE>", 300, 2, {.x = 170, .y = 184, .red = 85, .green = 70, .blue = 48}),
        Set(setting::inputX, 178),
        Set(setting::inputY, 158),
        line::TextInput{.target = heroName, .length = longestName},
        IfSame("\\s[0]", "", UsualName()),
        ErasePictures({picture::nameFrame, picture::namePrompt}),
        Play(Cue::Decide),
    };
}

}  // namespace

Script Arrival() {
    // The player enters at x 0 and walks four steps, to x 4. Mina is at first an event of the map,
    // the village's event 0. ThroughOn lets her last step pass through whoever stands there, and
    // after it she is set as party member 2 and the party is gathered. The chapter changes only
    // after the talk, so the first goal appears when the player is free to walk.
    return {
        ErasePictures({picture::logo, picture::keys}, 30),
        Wait(30),
        Tell("Lamplighters walk from town to town, and see to it\nthat nobody has to come home in the dark.",
             "灯ともしは、町から町へと旅をする。\nだれも暗い夜道を帰らなくてすむように。"),
        Tell("One day in spring, the road of a young one\nended at the sea.",
             "ある春の日、ひとりの若い灯ともしが\n海辺の村にたどりついた。"),
        line::SetPartyMember{1, SheetOf(Traveller)},
        CrossFade(60,
                  {EraseScene(), Transfer(VillageMap, 0, 10, Direction::Right), Play(Music::Day, 90), SetTheLight()}),
        Walk(playerId, {Go::MoveRight, Go::MoveRight, Go::MoveRight, Go::MoveRight}),
        Walk(minaEvent, {Go::FaceLeft, {Go::Jump, 0, 0}, {Go::MoveSpeed, 4}, Go::MoveLeft, Go::MoveLeft, Go::MoveLeft}),
        // Who plays with a pad can't type.
        Ask(Mina,
            {"A lantern! A hood! You're a {lamplighter},\na real one! I'm Mina. What's your name?",
             "ランタンに、フード！\nほんものの{灯ともし}さんだ！\nわたしはミナ。あなたのなまえは？"},
            {{{"Robin", "ロビン"}, UsualName()}, {{"Type a name", "なまえを入力する"}, TypeName()}}),
        Say(Mina,
            "Just in time, {name}!\nOur lighthouse has been dark for days,\nand {Papa's boat} comes home tonight.",
            "{name}、ちょうどよかった！\n灯台の火が、もう三晩も消えたままなの。\n今夜は{お父さんの船}"
            "が帰ってくるのに。"),
        Say(Traveller, "Then we'd better light it.\nWho looks after it?",
            "それなら、火をともさなくちゃ。\n灯台守はだれ？"),
        Say(Mina, "Grandpa does. He lives in the house with\nthe {red roof}. I'll come with you!",
            "うちのおじいちゃん。{赤い屋根}の家にいるよ。\nわたしもいっしょに行く！"),
        Welcome({"Mina", "ミナ"}),
        Walk(minaEvent, {Go::ThroughOn, {Go::MoveSpeed, 3}, Go::MoveLeft}),
        Set(chapter, SeeTheKeeper),
        line::SetPartyMember{2, SheetOf(Mina)},
        line::GatherParty{},
        Walk(playerId, {Go::MoveRight}),
    };
}

Script Nightfall() {
    // The tone darkens over 100 frames while the bell rings. Then the chapter has to be set before
    // SetTheLight: with the old chapter, Light would put the tone back to 0 and end, and there
    // would be no fog or lamps. The same chapter also starts the common event "Own light".
    return {
        Stop(SoundType::Bgm, 120),
        Tone(10, -50, -80, 100, true),
        Play(Cue::Bell),
        Tell("The evening bell rang.\nOut on the water, the fog began to rise.",
             "夕べの鐘が鳴った。\n海の上に、霧が立ちはじめた。"),
        Play(Music::Night, 60),
        CrossFade(90, {Set(chapter, GoToTheCape), SetTheLight()}),
        Say(Mina, "It's dark already! Papa will never find\nthe harbour in this. Quick, the {east road}!",
            "もう真っ暗！　この霧じゃ、お父さん、\n港が見つけられないよ。{東の道}へ急ごう！"),
    };
}

Script Farewell() {
    // The closing words depend on guide, and each tells of the choice that was not made. Music and
    // curtain both take 60 frames, and the wait of 62 lets them finish before the title returns.
    return {
        Say(Mina, "Will you come back, {name}?\nOne of the kittens is named after you.\nThe sleepiest one.",
            "{name}、来年の春もきてくれる？\n子ネコの一匹に、あなたのなまえをつけたの。\nいちばんよく寝る子に。"),
        Say(Traveller, "I will. Leave a light on for me.", "もちろん。灯りをつけて待っていて。"),
        Play(Music::Harbour, 90),
        CrossFade(90, {ShowHarbour(Daytime::Evening),
                       ShowLogo({"The End. Thank you for playing!", "おしまい　あそんでくれて ありがとう"})}),
        Wait(60),
        If(guide, Is::Equal, GreatLamp,
           Tell("The great lamp never went out again.\nBut what if you had let the kittens sleep?",
                "大きな灯は、二度と消えることがなかった。\nでも、もし子ネコを寝かせておいたなら……？"),
           Tell("Every spring since, the village has sent up lanterns.\nBut what if you had lit the great lamp?",
                "それから村では、春ごとにランタンを飛ばしている。\nでも、もし大きな灯をともしていたなら……？")),
        Stop(SoundType::Bgm, 60),
        Curtain(60),
        Wait(62),
        line::ReturnToTitle{},
    };
}
