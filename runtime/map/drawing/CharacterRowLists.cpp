#include "CharacterRowLists.h"

#include <algorithm>
#include <ranges>

#include "Game_Player.h"
#include "Game_System.h"
#include "MapDrawing.h"

namespace {

enum RowList { WalkedThrough, AmongTiles, OnTop };

RowList ListOf(const Game_Character& character) {
    return character.abovePriority ? OnTop : character.through ? WalkedThrough : AmongTiles;
}

// The order in which the items of one slot are drawn. Those of the same rank keep the order in which they were added.
enum Rank { Event, Party, EventOnTop, TileRow, rankCount };

// The exact positions along one axis of the map that lie from `first` to `last` game pixels behind the screen's edge.
class Stretch {
public:
    Stretch(const MapAxis& map, int64_t display, int first, int last)
        : begin_(LimitRealPosition(display) + first * quartersPerPixel),
          length_((last - first) * quartersPerPixel),
          lap_(map.loops ? map.Quarters() : 0) {
        if (map.loops) begin_ = OnRing(begin_, lap_);
    }

    bool Holds(int position) const {
        int behind = position - begin_;
        if (lap_ != 0) behind = OnRing(behind + (behind < 0) * lap_, lap_);
        return static_cast<unsigned>(behind) <= length_;
    }

private:
    int begin_;
    unsigned length_;
    int lap_;
};

// The screen is cut into slots, strips of a few pixels, by which the feet of characters are sorted.
class RowListBuilder {
public:
    explicit RowListBuilder(std::vector<RowItem>& items) : items_(items) {}

    // On a large map nearly all of them are far from the screen, and cost no more than a comparison or two.
    void AddEvents(int widestSprite) {
        constexpr int anywhere = largestRealPosition / quartersPerPixel;
        const int margin = 2 * TileSize();
        const int aside = gameMap.zoomPercent == MapZoom::normal ? widestSprite + margin : anywhere;
        const Stretch across(gameMap.AxisX(), gameMap.displayX - int64_t{gameMap.shakeOffsetX} * quartersPerPixel,
                             -aside, GameWidth() + aside);
        const Stretch down(gameMap.AxisY(), gameMap.displayY, -margin, slotEnd_ * slotHeight_);
        for (const Game_Map::Spot& spot : gameMap.eventSpots) {
            if (down.Holds(spot.y) && across.Holds(spot.x)) AddEvent(gameMap.events[&spot - gameMap.eventSpots.data()]);
        }
    }

    void AddPartyMember(Game_Character& member) {
        const int slot = SlotAt(std::max(member.GetScreenGroundY(), 0));
        if (member.isPlayer || slot <= BottomLimit(member)) Add({&member, 0, slot}, ListOf(gamePlayer), Party);
    }

    // Puts each row of tiles into the slot that begins at its bottom edge, to be drawn after the characters whose feet
    // are there.
    void AddTileRows(int scrollY) {
        const int above = scrollY - slotHeight_;
        int row = (above - FloorRemainder(above, TileSize())) / TileSize();
        for (int slot = FloorRemainder(-(scrollY / slotHeight_), slotsPerRow_); slot < slotEnd_; slot += slotsPerRow_) {
            Add({nullptr, row++, slot}, AmongTiles, TileRow);
        }
    }

private:
    static constexpr int rowsBelowScreen = 30;  // nothing further down is drawn, however tall it is

    void AddEvent(Game_Character& event) {
        const int slot = SlotAt(event.GetScreenGroundY());
        if (slot < 0 || slot > BottomLimit(event)) return;
        Add({&event, 0, slot}, ListOf(event), event.abovePriority ? EventOnTop : Event);
    }
    int SlotAt(int groundY) const { return groundY / slotHeight_ % slotsPerMap_; }
    // Who flies or jumps is seen above the place where it would stand.
    int64_t BottomLimit(const Game_Character& character) const {
        const int rise = std::max(character.GetScreenGroundY() - character.GetScreenY(true), 0);
        return ((int64_t{character.cellHeight} + rise) / TileSize() + screenRows_ + 2) * slotsPerRow_;
    }
    void Add(RowItem item, RowList list, Rank rank) {
        if (item.place >= slotEnd_) return;
        item.place = (list * slotEnd_ + item.place) * rankCount + rank;
        items_.push_back(item);
    }

    std::vector<RowItem>& items_;
    // Overlapping characters with their feet in one slot are drawn in the order of the events, the party last.
    const int slotsPerRow_ = TileSize() == 48 ? 6 : 8;
    const int slotHeight_ = TileSize() / slotsPerRow_;
    const int screenRows_ = GameHeight() / TileSize();
    const int slotsPerMap_ = slotsPerRow_ * (gameMap.GetMapHeight() + (gameMap.GetMapHeight() <= screenRows_ ? 3 : 1));
    const int slotEnd_ = std::min(slotsPerMap_ + 1, (screenRows_ + rowsBelowScreen) * slotsPerRow_);
};

}  // namespace

void BuildCharacterRowLists(std::vector<RowItem>& items, int scrollY, int widestSprite) {
    items.clear();
    RowListBuilder builder(items);
    builder.AddEvents(widestSprite);
    if (gameSystem.party.showsFollowers) {
        for (Game_Character& follower : gamePlayer.followers | std::views::reverse) builder.AddPartyMember(follower);
    }
    builder.AddPartyMember(gamePlayer);
    builder.AddTileRows(scrollY);
    std::ranges::stable_sort(items, {}, &RowItem::place);
}
