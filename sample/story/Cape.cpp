// What is on the cape.
#include "Story.h"

// Entering the lighthouse runs its steps in order: sound, text, then the lamp room. The road on
// the left edge leads to 30, 10 in the village.
void PeopleCape(MapData& map) {
    const Script enter = {
        Play(Cue::Chest),
        Tell("The key turns. Ninety-seven, ninety-eight...\nFrom above comes a very small sound.",
             "カギがまわった。九十七段、九十八段……\n上のほうから、とても小さな声がする。"),
        InTheLampRoom(),
    };
    AddEvent(map, "Lighthouse door", 13, 8, {Threshold({}, enter)});
    AddEvent(map, "Book", 10, 10, {TravellersBook()});
    AddEvent(map, "West road", 0, 11, {Threshold({}, GoTo(VillageMap, 30, 10, Direction::Left))});
}
