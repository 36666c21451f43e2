// Who and what is in the village.
#include "Story.h"

namespace {

// Decided while the game runs, not while the map is built, so both scripts end up in the event.
// Any value of `guide` other than GreatLamp gets the second one.
Script ByGuide(const Script& greatLamp, const Script& skyLanterns) {
    return If(guide, Is::Equal, GreatLamp, greatLamp, skyLanterns);
}

// The dog and the fisher pass the story back and forth through `chapter`: his bargain sets
// GetAFish, which opens the fisher's gift, and the gift sets FeedTheDog, which opens his digging.
void AddDog(MapData& map) {
    const Script bark = {Play(Cue::Bark), Hop(thisEventId), Say(Dog, "Woof!", "ワン！")};
    // There is no page of his own for GetAFish, so he repeats this until the fish is there.
    // Setting the same chapter again changes nothing.
    const Script bargain = {
        bark,
        Say(Mina, "Biscuit, where did you bury the key?\n...\\.\\.He won't tell. Not for nothing.",
            "ビスケ、カギをどこに埋めたの？\n……\\.\\.だめ。タダじゃ教えないって顔してる。"),
        Say(Mina, "He'd do anything for a {fish}, though.\nLet's ask Old Finn, down on the {pier}.",
            "でも{魚}のためなら、なんでもするよ。\n{桟橋}のフィンさんに聞いてみよう。"),
        Set(chapter, GetAFish),
    };
    // Four turns to the right make a full circle, so he ends up facing the way he did before. No
    // chapter is set here: the scene hands over to Nightfall(), and his next page waits for
    // GoToTheCape.
    const Script dig = {
        Tell("The fish is gone in one gulp.", "魚は、ひと口で消えた。"),
        Play(Cue::Bark),
        Walk(thisEventId, {{Go::Jump, 0, 0},
                           Go::TurnRight,
                           {Go::Wait, 6},
                           Go::TurnRight,
                           {Go::Wait, 6},
                           Go::TurnRight,
                           {Go::Wait, 6},
                           Go::TurnRight}),
        Play(Cue::Dig),
        Effect(thisEventId, CharacterEffectKind::Shake, 3, 0, 8, 3),
        Wait(60),
        Tell("Biscuit digs up a spoon, a slipper, another spoon,\nand at last...",
             "ビスケが掘り出したのは、スプーン、スリッパ、\nまたスプーン、そしてついに……"),
        Receive(Icon::Key, "the lighthouse key", "灯台のカギ"),
        Nightfall(),
    };
    // The row must be the one the event stands in, and its tile one of those paced: he starts at
    // 24, 15, the left end of three tiles.
    const MoveRouteData sniffs = Paces(24, 26, 15);
    // Since From() holds for its chapter and all later ones, several pages hold at once and the
    // last of them wins. The pages must therefore stand in the order of the chapters: with the
    // first one at the end he would bark for the whole game.
    AddEvent(map, "Biscuit", 24, 15,
             {Person({}, Dog, Direction::Left, sniffs, bark),
              Person({From(FindTheDog)}, Dog, Direction::Left, sniffs, bargain),
              Person({From(FeedTheDog)}, Dog, Direction::Left, sniffs, dig),
              Person({From(GoToTheCape)}, Dog, Direction::Down, LooksAround(), bark)});
}

void AddFisher(MapData& map) {
    // Figure, direction and habit are the same on all his pages, so only the condition and the
    // talk are given for each.
    const auto page = [](std::vector<Condition> when, const Script& talk) {
        return Person(when, Fisher, Direction::Down, Stands(), talk);
    };
    // The new chapter at the end also moves the fisher on to his next page, so the fish is given
    // once.
    const Script gift = {
        Say(Fisher, "A fish? For that four-legged pirate?\nHe has had two spoons off me this week.",
            "魚だと？　あの四本足の海賊にか？\nわしは今週、スプーンを二本やられたぞ。"),
        Say(Mina, "It's for the lighthouse, Finn. For Papa.", "灯台のためなの。お父さんのためなの。"),
        Say(Fisher, "...\\.\\.Take the big one.", "……\\.\\.いちばんでかいのを持っていけ。"),
        Receive(Icon::Fish, "a fat mackerel", "まるまる太ったサバ"),
        Set(chapter, FeedTheDog),
    };
    // The first page has no condition and fills every chapter before GetAFish. The others take
    // over one after the other.
    AddEvent(map, "Finn", 18, 19,
             {page({}, Say(Fisher, "Fog tonight. My left elbow says so,\nand it has never been wrong.",
                           "今夜は霧が出る。左ひじがそう言っとる。\nこいつは外れたことがない。")),
              page({From(GetAFish)}, gift),
              page({From(FeedTheDog)}, Say(Fisher, "If you come across my spoons,\nI'd like them back.",
                                           "わしのスプーンを見かけたら、\n取り返しておいてくれ。")),
              page({From(GoToTheCape)}, Say(Fisher, "Can't see my own float. Hurry, you two.",
                                            "自分のウキも見えん。急ぐんだ、ふたりとも。")),
              page({From(NextMorning)}, Say(Fisher, "Fair weather for your road.\nThe right elbow, that one.",
                                            "旅にはいい天気になるぞ。\nこっちは右ひじの担当だ。"))});
}

void AddBaker(MapData& map) {
    const auto page = [](std::vector<Condition> when, const Script& talk) {
        return Person(when, Baker, Direction::Down, LooksAround(), talk);
    };
    // Cancelling counts as option 1, "Maybe later". That leaves hasBun as it is, so the offer
    // stands the next time. Accepting sets hasBun, which switches to the page about the cat.
    const Script offer = Ask(
        Baker,
        {"Cherry buns, still warm!\nThe first is free for travellers.",
         "さくらパン、焼きたてだよ！\n旅人さんには、ひとつおまけ。"},
        {{{"Yes, please!", "いただきます！"}, {Set(hasBun, 1), Receive(Icon::Heart, "a cherry bun", "さくらパン")}},
         {{"Maybe later", "またあとで"}, Say(Baker, "Later they're only lukewarm, dear.", "あとじゃ、冷めちまうよ。")}},
        1);
    // The page for hasBun stands before those for the later chapters, so these win with or without
    // a bun. From GoToTheCape on, the offer is not made again.
    AddEvent(
        map, "Rosa", 14, 9,
        {page({}, offer),
         page({{hasBun, Is::Equal, 1}},
              Say(Baker,
                  "Have you seen my cat, {Duchess}? She's\nbeen gone three days. And she had grown\nso round lately...",
                  "うちのネコの{マダム}"
                  "を見なかったかい？\nもう三日も帰らないんだよ。\n近ごろ、ずいぶん丸くなってねえ……")),
         page({From(GoToTheCape)},
              Say(Baker, "Nobody is going to bed until that boat\nis in. If you need us, just ring the bell.",
                  "船が戻るまで、だれも寝やしないよ。\n手がいるときは、鐘を鳴らしておくれ。")),
         page(
             {From(NextMorning)},
             ByGuide(Say(Baker, "Three kittens, asleep in my bread basket!\nAnd their mother has taken a fancy to you.",
                         "パンかごに、子ネコが三匹！\n母親のほうは、あんたが気に入ったようだね。"),
                     Say(Baker, "I've carried milk up ninety-nine steps.\nDuchess didn't even say thank you.",
                         "九十九段のぼって、ミルクを届けたよ。\nマダムったら、お礼も言わないんだから。")))});
}

// He paces three tiles of row 13 and starts at the left end, 11. As with the dog, the row given to
// Paces() and that of the event must be changed together.
void AddBoy(MapData& map) {
    const auto page = [](std::vector<Condition> when, const Script& talk) {
        return Person(when, Boy, Direction::Down, Paces(11, 13, 13), talk);
    };
    AddEvent(
        map, "Pip", 11, 13,
        {page({},
              Say(Boy, "I've folded seventy {sky lanterns} for the\nsummer fair. It's only April.\nI like to be ready.",
                  "夏祭りの{空ランタン}を、七十個も折ったんだ。\nまだ四月だけど。\nそなえあれば、ってね。")),
         page({From(GoToTheCape)}, Say(Boy, "There's a ghost in the lighthouse.\nI've heard it. It goes {mew}.",
                                       "灯台には、おばけがいるんだよ。\nぼく聞いたもん。{ミィ}って鳴くんだ。")),
         page({From(NextMorning)},
              ByGuide(Say(Boy, "That beam went right through my bedroom!\nI'm going to be a lamplighter.",
                          "あの光、ぼくの部屋までとどいたよ！\nぼくも灯ともしになる！"),
                      Say(Boy, "Seventy lanterns, and every one flew!\nI told you I like to be ready.",
                          "七十個、ぜんぶ飛んだよ！\nね、そなえておいてよかったでしょ。")))});
}

// His only page waits for NextMorning. Until then no page holds, so there is nobody to meet at
// this place.
void AddCaptain(MapData& map) {
    const Script thanks = {
        ByGuide(Say(Captain, "We were a boat's length from the rocks\nwhen your beam cut through the fog.",
                    "岩まであと少しというところで、\nきみの光が霧を切りひらいてくれた。"),
                Say(Captain, "Thirty years at sea, and I never saw\nthe stars come up from a village before.",
                    "海に出て三十年になるが、\n村から星がのぼるのは、はじめて見たよ。")),
        Say(Captain, "There will always be a plate for you\nat our table, {name}.",
            "{name}、うちの食卓には\nいつでもきみの皿があるからな。"),
    };
    AddEvent(map, "Captain", 15, 18, {Person({From(NextMorning)}, Captain, Direction::Up, Stands(), thanks)});
}

// The sheets are empty because the signs, the well and the book are already drawn on the map. The
// events only add what happens when one looks at them, so they must move along with the map's
// tiles.
void AddSigns(MapData& map) {
    // The size and colour codes last until the next one, hence the return to \\c[0] after each
    // coloured word. \\r[...] takes a word and its reading, divided by a comma.
    AddEvent(map, "Village sign", 18, 12,
             {Thing({}, "",
                    Tell("\\f[32]\\c[4]\\r[Gullhaven,the harbour of gulls]\\f[20]\\c[0]  welcomes you!\n"
                         "\\f[17]41 people, \\c[5]1 cat\\c[0], {1 dog}  \\f[14]\\c[3](mind your spoons)",
                         "\\f[32]\\c[4]\\r[鴎,かもめ]\\r[ヶ浦,がうら]\\f[20]\\c[0]　へ ようこそ！\n"
                         "\\f[17]村人41人、\\c[5]ネコ1匹\\c[0]、{イヌ1匹}　\\f[14]\\c[3]（スプーンに注意）"))});
    AddEvent(map, "Road sign", 29, 9,
             {Thing({}, "", Tell("{East:} the cape and the lighthouse", "{東：}\\r[岬,みさき]と\\r[灯台,とうだい]"))});
    AddEvent(map, "Well", 15, 12,
             {Thing({}, "",
                    Tell("Far down, somebody with a lantern looks up at you.",
                         "井戸の底から、ランタンを持っただれかが見上げている。"))});
    AddEvent(map, "Book", 19, 9, {TravellersBook()});
}

void AddWildlife(MapData& map) {
    using enum Go;
    // The steps add up to nothing, so each round ends where it began: three to the right, one down
    // and right, one down and left, three to the left, and back up by the left. From 6, 18 the
    // gull covers columns 5 to 10 and rows 18 to 20. A round that didn't close would carry it
    // further away each time it is repeated.
    const EventPage gull = Flier("Things/Gull.png", 2, 3,
                                 {MoveRight, MoveRight, MoveRight, MoveDownRight, MoveDownLeft, MoveLeft, MoveLeft,
                                  MoveLeft, MoveUpLeft, MoveUpRight});
    // This one closes as well: two columns to the right and two back, two rows up and two down.
    const EventPage butterfly =
        Flier("Things/Butterfly.png", 1, 1, {MoveUpRight, MoveDownRight, MoveLeft, MoveUp, MoveDownLeft});
    AddEvent(map, "Gull", 6, 18, {gull});
    AddEvent(map, "Gull", 21, 19, {gull});
    AddEvent(map, "Butterfly", 7, 14, {butterfly});
    AddEvent(map, "Butterfly", 18, 8, {butterfly});
}

// Ways out of the village act when they are stepped on. Those that don't let the player through
// push them one tile back, so that they no longer stand on the threshold and can try again.
void AddWays(MapData& map) {
    AddEvent(map, "Keeper's door", 15, 6, {Threshold({}, {Play(Cue::Door), GoTo(HouseMap, 10, 9, Direction::Up)})});
    AddEvent(map, "Rosa's door", 6, 6,
             {Threshold({}, Tell("It's locked, and smells of bread.", "カギがかかっている。パンのにおいがする。"))});
    AddEvent(map, "Finn's door", 24, 6,
             {Threshold({}, Tell("A note on the door: “Gone fishing. As ever.”",
                                 "はり紙がある。「釣りに出ています。いつもどおり」"))});
    // The west road leaves at column 0, so back into the village is to the right. On the east
    // road, at column 31, it is to the left.
    const Script back = Walk(playerId, {Go::MoveRight});
    const Script stay = {Say(Mina, "{name}!\nYou can't leave us in the dark!", "{name}！　真っ暗なまま行っちゃだめ！"),
                         back};
    // Cancelling chooses option 1 and keeps the player in the village, so nobody ends the visit by
    // accident.
    const Script leave = Ask({"The road leads on to other towns.", "道は、つぎの町へとつづいている。"},
                             {{{"Travel on", "旅立つ"}, Farewell()}, {{"Stay a little", "もう少しいる"}, back}}, 1);
    const Script tooSoon = {Say(Mina, "That's the way to the lighthouse.\nBut we need oil and the key first.",
                                "この先が灯台だよ。\nでも、まずは油とカギがなくちゃ。"),
                            Walk(playerId, {Go::MoveLeft})};
    const Script noKey = {Say(Mina, "That's the way to the lighthouse.\nBut we need the key first.",
                              "この先が灯台だよ。\nでも、まずはカギがなくちゃ。"),
                          Walk(playerId, {Go::MoveLeft})};
    const Script noNeed = {Say(Mina, "The lighthouse can sleep now.\nIt's had a long night.",
                               "灯台は寝かせてあげよう。\n長い夜だったもん。"),
                           Walk(playerId, {Go::MoveLeft})};
    // The road is two tiles wide. Each row needs its own event, or one could walk past it.
    for (const int y : {10, 11}) {
        // Without a page for the time before SeeTheKeeper, nothing happens here until then.
        AddEvent(map, "West road", 0, y,
                 {Threshold({From(SeeTheKeeper)}, stay), Threshold({From(NextMorning)}, leave)});
        // The pages follow the chapters: first oil and key are lacking, from FindTheDog on only
        // the key, from GoToTheCape on the way is open, and from NextMorning on it is closed
        // again. Both rows lead to the same tile of the cape.
        AddEvent(map, "East road", 31, y,
                 {Threshold({}, tooSoon), Threshold({From(FindTheDog)}, noKey),
                  Threshold({From(GoToTheCape)}, GoTo(CapeMap, 1, 11, Direction::Right)),
                  Threshold({From(NextMorning)}, noNeed)});
    }
}

}  // namespace

// AddEvent() numbers the events in the order of these calls, beginning with Mina. Another order,
// or an event put in between, changes the ids of all that follow, which matters to whatever names
// an event by its id. The dog's script avoids this with thisEventId.
void PeopleVillage(MapData& map) {
    // Her first page has no condition and would hold for ever. The second one takes her off the
    // map from SeeTheKeeper on.
    AddEvent(map, "Mina", 8, 10, {Person({}, Mina, Direction::Down, Stands(), {}), Gone({From(SeeTheKeeper)})});
    AddDog(map);
    AddFisher(map);
    AddBaker(map);
    AddBoy(map);
    AddCaptain(map);
    AddSigns(map);
    AddWildlife(map);
    AddWays(map);
}
