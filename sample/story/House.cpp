// Who and what is in the keeper's house.
#include "Story.h"

namespace {

// AddEvent numbers events in the order in which they are added, so this holds only while the
// keeper is the first event of the house. The chest's script uses it to make him hop.
constexpr int keeperEvent = 0;

void AddKeeper(MapData& map) {
    // All of the keeper's pages share figure, direction and habit, and differ only in when they
    // hold and what he says.
    const auto page = [](std::vector<Condition> when, const Script& talk) {
        return Person(when, Keeper, Direction::Down, LooksAround(), talk);
    };
    // Setting the chapter at the end is what moves things on: it makes the chest's opening page
    // due and gives the keeper his next page, so this welcome is not told again.
    const Script welcome = {
        Say(Mina, "Grandpa, look! I found a lamplighter!", "おじいちゃん、見て！　灯ともしさんだよ！"),
        Say(Keeper,
            "Bless my beard. Forty years I've climbed\nthose ninety-nine steps, and on Monday\nmy knees gave notice.",
            "こりゃありがたい。九十九段の階段を\n四十年のぼってきたが、月曜日に\nひざが辞表を出しおってな。"),
        Say(Keeper, "You'll need oil and the key.\nBoth are in the {chest} there, by the bed.",
            "{name}、油とカギを持っていきなさい。\nどちらもベッドのそばの{宝箱}の中じゃ。"),
        Set(chapter, OpenTheChest),
    };
    // The page without a condition stands first and the others follow in the order of the story.
    // Keep a new page in that order. GetAFish and FeedTheDog have no page of their own.
    AddEvent(
        map, "Tobias", 9, 6,
        {page({}, welcome),
         page({From(OpenTheChest)},
              Say(Keeper, "The {chest} by the bed. It doesn't bite.", "ベッドのそばの{宝箱}じゃ。かみつきはせんよ。")),
         page({From(FindTheDog)}, Say(Keeper, "That dog buries whatever shines.\nI keep my hat on, out of doors.",
                                      "あの犬は、光るものなら何でも埋める。\nわしは外では帽子をぬがんことにしとる。")),
         page({From(GoToTheCape)},
              Say(Keeper, "Remember: it isn't the lamp that matters.\nIt's that somebody is waiting.",
                  "おぼえておきなさい。大事なのは灯そのもの\nではない。だれかが待っておることじゃ。")),
         page({From(NextMorning)}, Say(Keeper, "Mina will do the stairs from now on.\nI'll do the advice.",
                                       "これからは、階段はミナの係じゃ。\nわしは口を出す係をやる。"))});
}

void AddChest(MapData& map) {
    // The chest is marked open right after its sound, before the wait and the talk, so its open
    // picture is due early. The chapter changes only at the end, once Mina has said where the dog
    // is.
    const Script opening = {
        Play(Cue::Chest),
        Set(chestIsOpen, 1),
        Wait(24),
        Receive(Icon::Oil, "a flask of lamp oil", "灯油のびん"),
        Tell("There is no key.\nThere is, however, a muddy {paw print}.",
             "カギは入っていない。\nかわりに、どろだらけの{足あと}がひとつ。"),
        Hop(keeperEvent),
        Say(Keeper, "\\f[32]BISCUIT!", "\\f[32]ビスケーッ！"),
        Say(Mina, "That's our dog. He'll be under the\n{cherry tree}, east of the square.",
            "うちの犬だよ。きっと広場の東の\n{さくらの木}の下にいる。"),
        Set(chapter, FindTheDog),
    };
    // Three states: shut before the keeper has been asked, shut but ready to open, and open. The
    // last hangs on chestIsOpen and not on the chapter, so the chest stays open for the rest of
    // the story.
    AddEvent(map, "Chest", 13, 4,
             {Thing({}, "Things/ShutChest$.png",
                    Say(Mina, "That's Grandpa's. Let's ask him first.", "おじいちゃんのだよ。先に話をしよう。")),
              Thing({From(OpenTheChest)}, "Things/ShutChest$.png", opening),
              Thing({{chestIsOpen, Is::Equal, 1}}, "Things/OpenChest$.png",
                    Tell("Empty, but for the paw print.", "足あとのほかは、からっぽだ。"))});
}

}  // namespace

void PeopleHouse(MapData& map) {
    // This must come first, on a map that has no events yet, or keeperEvent would point at
    // something else.
    AddKeeper(map);
    AddChest(map);
    AddEvent(map, "Fire", 10, 4,
             {Thing({}, "Things/Fire.png",
                    Tell("A well-kept fire. You nod to a colleague's work.",
                         "よく手入れされた火だ。同業者として感心する。"))});
    for (const int x : {6, 7}) {
        AddEvent(
            map, "Shelf", x, 4,
            {Thing({}, "",
                   Tell("The keeper's log. Its last line reads:\n“Lamp still warm. Left its little door open to air.”",
                        "灯台日誌だ。最後の行には、こうある。\n「ランプはまだ温かい。小窓をあけて風を通す」"))});
    }
    // A Threshold starts when the player touches it, with no key pressed. GoTo also sets the
    // light, so the village appears right for the chapter.
    AddEvent(map, "Door", 10, 10, {Threshold({}, {Play(Cue::Door), GoTo(VillageMap, 15, 7, Direction::Down)})});
}
