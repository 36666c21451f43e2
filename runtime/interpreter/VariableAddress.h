#pragma once

#include <cstdint>

#include "EventPosition.h"
#include "Game_Database.h"

// A variable ID taken apart.
struct VariableAddress {
    enum class Range {
        Nothing,
        EventSelf,      // `holder` is the event
        NoEventSelf,    // "this event" where there is none
        OldCommonSelf,  // refused
        CommonNumber,   // `holder` is the common event
        CommonString,   // the same; `slot` counts its strings
        Number,         // `holder` is the bank
        String,
        Random,  // `slot` is the highest value
        System,
        SystemString,
        CharacterItem,   // `holder` is the character
        CharacterImage,  // the same
        Database,        // `holder` is the row, `slot` the item
    };
    Range range = Range::Nothing;
    int32_t holder = 0, slot = 0;
    int32_t mapId = -1;  // of an event, where the ID settles it
    DatabaseKind database = DatabaseKind::User;
    int32_t type = 0;
};

// Says nothing on whether the game has so many variables, such a character or such a cell.
VariableAddress DecodeVariableId(int32_t id, const EventPosition& owner);
