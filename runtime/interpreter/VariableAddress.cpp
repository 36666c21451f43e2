/*
 * Turns variable IDs into addresses, and the place of a database cell into its ID.
 * DecodeVariableId chooses by the block of a million in which the ID lies, and a helper splits the
 * rest into holder and slot. IDs that mean "this" event or common event take their holder from the
 * owner. Nothing is read or reported here; an ID without a meaning gives a default address.
 */
#include "VariableAddress.h"

#include "CommonEventData.h"
#include "Game_Variables.h"
#include "Numbers.h"

namespace {

using Range = VariableAddress::Range;
namespace ids = variableId;

constexpr int32_t million = 1'000'000;
constexpr int32_t idsPerType = million, idsPerRow = DbType::mostItems;
constexpr int lastFollower = -7, player = -2;
constexpr int imageItem = 9;
constexpr int32_t noSystemVariable = -1;  // reads as 0 or empty, and takes no value

VariableAddress CommonSelf(int32_t commonEvent, int32_t slot) {
    if (!HasIndex(commonEvents, commonEvent) || slot >= ids::commonSlots) return {};
    // Strings have an array of their own, so their slots are counted from its start.
    if (ids::IsCommonStringSlot(slot)) return {Range::CommonString, commonEvent, slot - ids::firstCommonString};
    return {Range::CommonNumber, commonEvent, slot};
}

VariableAddress SelfVariable(int32_t id, const EventPosition& owner) {
    const int32_t slot = id % ids::selfSlots;
    if (ids::InRange(id, ids::eventSelf)) return {Range::EventSelf, (id - ids::eventSelf) / ids::selfSlots, slot};
    if (ids::InRange(id, ids::thisEventSelf)) {
        // The owner's map goes along, so a script still reaches its own event's variables after a
        // transfer. Plain event IDs name no map here.
        return {owner.eventId >= 0 ? Range::EventSelf : Range::NoEventSelf, owner.eventId, slot, owner.mapId};
    }
    if (ids::InRange(id, ids::oldCommonSelf)) return {Range::OldCommonSelf};
    if (ids::InRange(id, ids::thisCommonSelf)) return CommonSelf(owner.commonEventId, id - ids::thisCommonSelf);
    return {};
}

// The party's ids are negative, so its items lie at the end of the system variables' range.
VariableAddress SystemOrCharacter(int32_t id, const EventPosition& owner) {
    const int32_t item = id % ids::characterItems;
    const Range range = item == imageItem ? Range::CharacterImage : Range::CharacterItem;
    // Taking the item off first makes the division exact. With 10 items each, an offset of -17 is
    // item 3 of character -2, but -17 / 10 would be cut to -1.
    const int32_t character = (id - item - ids::character) / ids::characterItems;
    if (character < lastFollower) return {Range::System, 0, id - ids::system};
    if (character <= player || (character >= 0 && id < ids::thisCharacter)) return {range, character, item};
    if (id >= ids::thisCharacter && id < ids::character + ids::rangeSize && owner.eventId >= 0) {
        // After a transfer the event is gone, and another may have its id.
        const bool gone = owner.mapId >= 0 && owner.mapId != gameVariables.currentMap;
        if (gone) return {item == imageItem ? Range::SystemString : Range::System, 0, noSystemVariable};
        return {range, owner.eventId, item};
    }
    if (id >= ids::systemString) return {Range::SystemString, 0, id - ids::systemString};
    return {};
}

VariableAddress DatabaseCell(int32_t id) {
    constexpr std::pair<int32_t, DatabaseKind> databases[] = {{ids::userDatabase, DatabaseKind::User},
                                                              {ids::changeableDatabase, DatabaseKind::Changeable},
                                                              {ids::systemDatabase, DatabaseKind::System}};
    for (const auto& [first, kind] : databases) {
        if (id < first || id >= first + Game_Database::mostTypes * idsPerType) continue;
        // Row and item come from the whole ID, which works because each database begins at a
        // multiple of a million.
        return {Range::Database, id % idsPerType / idsPerRow, id % idsPerRow, -1, kind, (id - first) / idsPerType};
    }
    return {};
}

}  // namespace

VariableAddress DecodeVariableId(int32_t id, const EventPosition& owner) {
    // ID 2,000,015 splits into 2,000,000, which picks the case, and 15. A negative ID leaves a
    // negative rest and fits no block.
    const int32_t rest = id % million;
    switch (id - rest) {
        case ids::eventSelf:
            return SelfVariable(id, owner);
        case ids::normal:
            return {Range::Number, rest / ids::rangeSize, rest % ids::rangeSize};
        case ids::string:
            return {Range::String, 0, rest};
        case ids::random:
            return {Range::Random, 0, rest};
        case ids::system:
            return SystemOrCharacter(id, owner);
        case ids::commonSelf:
            return CommonSelf(rest / ids::commonSlots, rest % ids::commonSlots);
        default:
            return DatabaseCell(id);
    }
}

int32_t DatabaseCellId(int32_t database, int32_t type, int32_t data, int32_t item) {
    // Without these limits a large item would run into the next row, and a large row into the next
    // type. Type 2, row 3, item 4 gives database + 2,000,000 + 3 * idsPerRow + 4, which
    // DatabaseCell takes apart again.
    const bool fits = type >= 0 && type < Game_Database::mostTypes && data >= 0 && data < idsPerType / idsPerRow &&
                      item >= 0 && item < idsPerRow;
    return fits ? database + type * idsPerType + data * idsPerRow + item : 0;
}
