// The choice at the top of the lighthouse, and what comes of it, told in pictures.
#include "Harbour.h"
#include "Story.h"
#include "VillagePainting.h"

namespace {

// Picture numbers do the layering here: the beams are 44 and the glow 45, so both lie in front of
// the boat at 43. Both fall within firstOfScene to lastOfScene, 40 to 124, so EraseScene takes
// them away with the rest.
Script Beams() {
    const Look look{.x = beacon.x * artScale + 1,
                    .y = beacon.y * artScale,
                    .blend = additive,
                    .zoomX = 15,
                    .zoomY = 100,
                    .anchor = PictureAnchor::Center};
    // Copied before the zoom is changed, so the glow keeps the centre and the additive blend of
    // the beams and differs only in size.
    Look glow = look;
    glow.zoomX = glow.zoomY = 160;
    return {
        ShowImage(picture::beams, "Pictures/Beams.png", look),
        Effect(picture::beams, PictureEffectKind::Breathing, 120, 0, 0, 130),
        ShowImage(picture::glow, "Pictures/Glow.png", glow),
    };
}

// Lantern number `i` comes up over the roofs, and the wind takes it out over the bay.
Script Flight(int i, int number, const std::string& file, Look look) {
    constexpr int rising = 40, drifting = 560;
    // A move states opacity, blend and zoom anew. The picture is first shown with opacity 0, so
    // the first move fades it in to the look's opacity while it climbs from y 250 to 230.
    const auto moveTo = [&](int x, int y, int frames, int delay) {
        return MovePictures(number, {x, y, frames, delay, look.opacity, 1, look.blend, look.zoomX});
    };
    // Path and start hang on i, not on the picture number, so a glow and a lantern made with the
    // same i fly together. Lantern 5 starts at frame 46 and drifts from frame 86, when its 40
    // frames of rising are over, to x 24 + 655 % 560 = 119. The remainder keeps that x between 24
    // and 583.
    const int x = 10 + Grain(i, 0, 70), start = 1 + i * 9;
    return {
        ShowImage(number, file, {.x = x, .y = 250, .opacity = 0, .anchor = PictureAnchor::Center}),
        moveTo(x, 230, rising, start),
        moveTo(24 + i * 131 % 560, 18 + Grain(i, 2, 70) * 3 / 4, drifting, start + rising),
    };
}

Script RisingLanterns() {
    Script lanterns;
    // Each lantern takes two numbers, the glow the lower one so that it lies behind: 50 and 51,
    // then 52 and 53, up to 118 and 119. That makes 35 lanterns. The last starts at frame 307,
    // before the Wait(330) in CallTheVillage is over.
    for (int i = 0, number = picture::firstDrifting; number < picture::lastDrifting; ++i, number += 2) {
        // Every third lantern, from the first on, is half as large. Whole-number division gives
        // its glow zoom 33, and the others 66.
        const int size = i % 3 ? 100 : 50;
        lanterns += Flight(i, number, "Pictures/Glow.png", {.opacity = 170, .blend = additive, .zoomX = size * 2 / 3});
        lanterns += Flight(i, number + 1, "Pictures/Lantern.png", {.zoomX = size});
    }
    return lanterns;
}

Script ShowBoat(Daytime time, int x, int frames = 0) {
    return ShowImage(picture::boat, HarbourPicture("Boat", time), {.x = x, .y = 290, .frames = frames});
}

Script LightTheLamp() {
    // The choice is kept in guide, since the end of InTheLampRoom and Farewell still have to know
    // it. The flame is shown under the same number as the kittens, picture::view, and so takes
    // their place.
    return {
        Set(guide, GreatLamp),
        Tell("One by one, the kittens move into Mina's apron.\nDuchess counts them twice. Then you pour the oil.",
             "子ネコは一匹ずつ、ミナのエプロンへ。\nマダムが二度かぞえなおす。そして、油をそそいだ。"),
        Play(Cue::Flame),
        Wait(20),
        Flash(255, 244, 210, 70),
        ShowImage(picture::view, "Pictures/Flame.png"),
        Play(Music::Harbour, 60),
        Wait(80),
        Say(Mina, "It's like holding the sun!\nPapa! Over here!", "お日さまみたい！\nお父さーん！　こっちだよー！"),
        CrossFade(90, {ShowHarbour(Daytime::Night), Beams()}),
        Wait(90),
    };
}

Script CallTheVillage() {
    return {
        Set(guide, SkyLanterns),
        Say(Traveller,
            "Let them sleep. A light doesn't have to be\nbig, if there are enough of them.\nMina, ring the bell!",
            "寝かせておこう。小さな灯でも、\nたくさん集まれば遠くまでとどく。\nミナ、鐘を鳴らして！"),
        Play(Cue::Bell),
        CrossFade(90, ShowHarbour(Daytime::Night)),
        Tell("Door after door opened. Pip fetched his lanterns,\nand you gave a drop of oil to every one.",
             "家々の戸が開いた。ピップが空ランタンを運び出し、\nそのひとつひとつに、油を一滴ずつ分けた。"),
        Play(Cue::Flame),
        Flash(255, 200, 130, 50),
        Play(Music::Harbour, 60),
        RisingLanterns(),
        Wait(330),
    };
}

Script TheBoatComesIn() {
    // Both choices lead here. The boat's move ends at x 350, and the morning boat is shown at 350
    // too, so the night and morning pictures agree; change the two together.
    return {
        ShowBoat(Daytime::Night, 490, 90),
        Wait(90),
        MovePictures(picture::boat, {.x = 350, .y = 290, .frames = 420}),
        Wait(150),
        Say(Mina, "There! A sail! It's him, it's him!", "あっ、帆が見える！　お父さんだ！"),
        Wait(120),
        CrossFade(120, {ShowHarbour(Daytime::Morning), ShowBoat(Daytime::Morning, 350)}),
        Tell("The boat came in with the first grey of the morning,\nand everybody had breakfast on the quay.",
             "空が白むころ、船は港に入った。\nみんなで波止場に出て、朝ごはんを食べた。"),
        If(hasBun, Is::Equal, 1,
           Tell("The cherry bun in your pocket had gone a little flat.\nYou shared it with Mina. It was the best one "
                "ever.",
                "ポケットから、少しつぶれたさくらパンが出てきた。\nミナと半分こした。今まででいちばんおいしかった。")),
    };
}

}  // namespace

Script InTheLampRoom() {
    // The order inside the last CrossFade matters: SetTheLight looks at the chapter and the map,
    // so it comes after NextMorning is set and the village is entered. Before that it would still
    // find the chapter of the night. Duchess becomes party member 3 only if the great lamp was
    // lit.
    return {
        CrossFade(60, {ErasePictures({picture::firstLight, picture::lastLight}),
                       ShowImage(picture::view, "Pictures/Kittens.png")}),
        Play(Cue::Mew),
        Wait(70),
        Say(Mina, "It's Duchess, the baker's cat!\nShe's had her kittens {in the lamp}!",
            "パン屋さんのマダムだ！\n{ランプの中}で赤ちゃんを産んだんだ！"),
        Say(Cat, "Mrrr.", "ゴロゴロ……"),
        Ask(Mina,
            {"They've only just fallen asleep...\nBut Papa needs a light. What do we do?",
             "やっと眠ったところみたい……\nでも、お父さんには灯りがいる。どうしよう？"},
            {{{"Move them, and light the lamp", "そっと移して、灯をともす"}, LightTheLamp()},
             {{"Let them sleep, find another light", "寝かせておいて、別の灯をさがす"}, CallTheVillage()}}),
        TheBoatComesIn(),
        CrossFade(60, {Set(chapter, NextMorning), EraseScene(), Transfer(VillageMap, 15, 14, Direction::Down),
                       Play(Music::Day, 90), SetTheLight()}),
        If(guide, Is::Equal, GreatLamp, line::SetPartyMember{3, SheetOf(Cat)}),
        Walk(playerId, {Go::MoveDown, Go::MoveDown}),
        If(guide, Is::Equal, GreatLamp, {Play(Cue::Mew), Wait(40), Welcome({"Duchess", "マダム"})}),
    };
}
