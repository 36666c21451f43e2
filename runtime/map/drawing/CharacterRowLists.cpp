#include "CharacterRowLists.h"

#include <algorithm>
#include <ranges>

#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_System.h"
#include "Numbers.h"
#include "ScreenMetrics.h"

namespace {

enum RowList { WalkedThrough, AmongTiles, OnTop };

RowList ListOf(const Game_Character& character) {
    return character.abovePriority ? OnTop : character.through ? WalkedThrough : AmongTiles;
}

// The order of what stands in one slot; that of their adding settles the rest.
enum Rank { Event, Party, EventOnTop, TileRow, rankCount };

// The screen is cut into slots, strips of a few pixels, by which the feet of characters are sorted.
class RowListBuilder {
public:
    explicit RowListBuilder(std::vector<RowItem>& items) : items_(items) {}

    void AddEvent(Game_Character& event) {
        // On a large map nearly all events end here, before any division.
        const int groundY = event.GetScreenGroundY();
        if (groundY <= -slotHeight_ || (groundY >= slotEnd_ * slotHeight_ && groundY < slotsPerMap_ * slotHeight_))
            return;
        const int slot = SlotAt(groundY);
        if (slot <= BottomLimit(event)) Add({&event, 0, slot}, ListOf(event), event.abovePriority ? EventOnTop : Event);
    }

    void AddPartyMember(Game_Character& member) {
        const int slot = SlotAt(std::max(member.GetScreenGroundY(), 0));
        if (member.isPlayer || slot <= BottomLimit(member)) Add({&member, 0, slot}, ListOf(gamePlayer), Party);
    }

    // Each after the slot that begins at its bottom edge, where the feet of those who stand on it are.
    void AddTileRows(int scrollY) {
        const int above = scrollY - slotHeight_;
        int row = (above - FloorRemainder(above, TileSize())) / TileSize();
        for (int slot = FloorRemainder(-(scrollY / slotHeight_), slotsPerRow_); slot < slotEnd_; slot += slotsPerRow_) {
            Add({nullptr, row++, slot}, AmongTiles, TileRow);
        }
    }

private:
    static constexpr int rowsBelowScreen = 30;  // nothing further down is drawn, however tall it is

    int SlotAt(int groundY) const { return groundY / slotHeight_ % slotsPerMap_; }
    int64_t BottomLimit(const Game_Character& character) const {
        return (int64_t{character.cellHeight} / TileSize() + screenRows_ + 2) * slotsPerRow_;
    }
    void Add(RowItem item, RowList list, Rank rank) {
        if (item.place >= slotEnd_) return;
        item.place = (list * slotEnd_ + item.place) * rankCount + rank;
        items_.push_back(item);
    }

    std::vector<RowItem>& items_;
    const int slotsPerRow_ = TileSize() == 48 ? 6 : 8;
    const int slotHeight_ = TileSize() / slotsPerRow_;
    const int screenRows_ = GameHeight() / TileSize();
    const int slotsPerMap_ = slotsPerRow_ * (gameMap.GetMapHeight() + (gameMap.GetMapHeight() <= screenRows_ ? 3 : 1));
    const int slotEnd_ = std::min(slotsPerMap_ + 1, (screenRows_ + rowsBelowScreen) * slotsPerRow_);
};

}  // namespace

void BuildCharacterRowLists(std::vector<RowItem>& items, int scrollY) {
    items.clear();
    RowListBuilder builder(items);
    for (Game_Event& event : gameMap.events) builder.AddEvent(event);
    if (gameSystem.partySwitch) {
        for (Game_Character& follower : gamePlayer.followers | std::views::reverse) builder.AddPartyMember(follower);
    }
    builder.AddPartyMember(gamePlayer);
    builder.AddTileRows(scrollY);
    std::ranges::stable_sort(items, {}, &RowItem::place);
}
