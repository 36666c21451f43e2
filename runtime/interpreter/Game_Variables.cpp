/*
 * Reads and writes the numbers and strings that scripts address by ID. The public functions have
 * DecodeVariableId turn an ID into an address; ReadNumber, WriteNumber and WriteString then branch
 * on its range to reach gameVariables, a database cell, a system variable or a character. When
 * they refuse an address, the public function reports an error, while reading a string quietly
 * gives noString. The banks and the string list grow on demand within the counts of basicGameData.
 * Fields cuts loaded lists to the same counts, so basicGameData must be in place before a save is
 * read.
 */
#include "Game_Variables.h"

#include "BasicGameData.h"
#include "BuiltinText.h"
#include "CommonEventData.h"
#include "DatabaseCell.h"
#include "Game_Database.h"
#include "InterpreterClients.h"
#include "RandomSource.h"
#include "SaveDataStream.h"
#include "Strings.h"
#include "VariableAddress.h"

Game_Variables gameVariables;
bool variablesChanged = false;

namespace {

using Range = VariableAddress::Range;

// Makes the list long enough for the index, which must not be negative, and fills the gap with
// zeros or empty values. Reads come through here too, so they can lengthen a list as well. The
// reference holds only until the list grows again.
template <class Element>
Element& Grown(std::vector<Element>& list, int32_t index) {
    if (!HasIndex(list, index)) list.resize(index + 1);
    return list[index];
}

DatabaseCell CellAt(const VariableAddress& at) { return {at.database, at.type, at.holder, at.slot}; }

// The key into eventSelves. A map ID below 0 stands for the current map.
std::pair<int32_t, int32_t> EventAt(const VariableAddress& at) {
    return {at.mapId >= 0 ? at.mapId : gameVariables.currentMap, at.holder};
}

// Asked before Grown, so that a wrong ID is reported and doesn't swell the list.
bool GameHasNumber(const VariableAddress& at) { return at.slot < basicGameData.variableCounts[at.holder]; }
bool GameHasString(const VariableAddress& at) { return at.slot < basicGameData.stringVariableCount; }

// Nothing where the address names no number.
std::optional<int32_t> ReadNumber(const VariableAddress& at) {
    switch (at.range) {
        case Range::EventSelf: {
            // Looked up with find, because operator[] would add an entry, and so enlarge the save,
            // for each event that is merely read.
            const auto self = gameVariables.eventSelves.find(EventAt(at));
            return self == gameVariables.eventSelves.end() ? 0 : self->second[at.slot];
        }
        case Range::CommonNumber:
            return Grown(gameVariables.commonSelves, at.holder).numbers[at.slot];
        case Range::Number:
            if (!GameHasNumber(at)) return std::nullopt;
            // Once grown, a normal variable is within reach of the inline ReadVariable, which
            // comes here only for indices beyond the list.
            return Grown(gameVariables.numbers[at.holder], at.slot);
        case Range::Random:
            // The slot is the largest result: slot 5 takes the remainder of 6, which is at most 5.
            return RandomSource() % (at.slot + 1);
        case Range::System:
            return ReadSystemVariable(at.slot);
        case Range::CharacterItem:
            return ReadCharacterItem(at.holder, at.slot);
        case Range::Database: {
            const int32_t* number = std::get_if<int32_t>(&CellAt(at).Read());
            // A cell that holds a string reads as 0, without a report.
            return number ? *number : 0;
        }
        default:
            return std::nullopt;
    }
}

// False where the address takes no number.
bool WriteNumber(const VariableAddress& at, int32_t value) {
    switch (at.range) {
        case Range::EventSelf:
            gameVariables.eventSelves[EventAt(at)][at.slot] = value;
            return true;
        case Range::CommonNumber:
            Grown(gameVariables.commonSelves, at.holder).numbers[at.slot] = value;
            return true;
        case Range::Number:
            if (!GameHasNumber(at)) return false;
            Grown(gameVariables.numbers[at.holder], at.slot) = value;
            return true;
        case Range::System:
            // Counts as stored even if the number can only be read, so a script gets no error for
            // it. A missing character, below, does lead to one.
            WriteSystemVariable(at.slot, value);
            return true;
        case Range::CharacterItem:
            return WriteCharacterItem(at.holder, at.slot, value);
        case Range::Database:
            CellAt(at).Write(value);
            return true;
        // Random numbers end here too: they can be read but not written.
        default:
            return false;
    }
}

bool WriteString(const VariableAddress& at, const std::string& text) {
    switch (at.range) {
        case Range::CommonString:
            Grown(gameVariables.commonSelves, at.holder).strings[at.slot] = text;
            return true;
        case Range::String:
            if (!GameHasString(at)) return false;
            Grown(gameVariables.strings, at.slot) = text;
            return true;
        case Range::SystemString:
            WriteStringSystemVariable(at.slot, text);
            return true;
        case Range::CharacterImage:
            return WriteCharacterGraphic(at.holder, text);
        case Range::Database:
            CellAt(at).Write(text);
            return true;
        default:
            return false;
    }
}

std::string TooFewVariables(const VariableAddress& at) {
    // Slots count from 0, so slot 120 needs 121 variables.
    const int needed = at.slot + 1;
    if (at.holder == 0) {
        return FormatBuiltinText(text::tooFewNormalVariables, needed);
    }
    return FormatBuiltinText(text::tooFewSpareVariables, at.holder, needed);
}

// Database cells are left out, since such a cell may hold either kind; callers ask the cell
// itself.
bool IsStringOnly(const VariableAddress& at) {
    return at.range == Range::CommonString || at.range == Range::String || at.range == Range::SystemString ||
           at.range == Range::CharacterImage;
}

void ReportUnreadable(int32_t id, const VariableAddress& at) {
    // Stays empty for the other ranges, such as an item of a character that doesn't exist; the
    // report then says only which ID failed.
    std::string cause;
    if (IsStringOnly(at)) cause = GetBuiltinText(text::variableHoldsString);
    if (at.range == Range::Number) cause = TooFewVariables(at);
    if (at.range == Range::OldCommonSelf) {
        cause = GetBuiltinText(text::cannotReadOldCommonSelf);
    }
    ReportEventError(cause, FormatBuiltinText(text::variableIsUnreadable, id));
}

int32_t ReadOrReport(int32_t id, const VariableAddress& at) {
    const std::optional<int32_t> value = ReadNumber(at);
    if (!value) ReportUnreadable(id, at);
    return value.value_or(0);
}

std::string WhyUnwritable(int32_t id, const VariableAddress& at) {
    switch (at.range) {
        case Range::Number:
            return TooFewVariables(at);
        case Range::NoEventSelf:
            return FormatBuiltinText(text::selfVariableWithoutEvent, id);
        case Range::OldCommonSelf:
            return GetBuiltinText(text::cannotWriteOldCommonSelf);
        case Range::CommonString:
            return GetBuiltinText(text::numberIntoCommonString);
        default:
            // An ID from variableId::first on lies where variables may be, so no cause is named. A
            // smaller one is a plain number used as a target.
            if (id >= variableId::first) return {};
            return FormatBuiltinText(text::targetIsNoVariable, id);
    }
}

void EventSelfFields(SaveDataStream& stream, Game_Variables& variables) {
    using Entry = std::pair<std::pair<int32_t, int32_t>, Game_Variables::EventSelf>;
    // The keys inside a map are const and can't be filled by the stream, so the entries travel
    // through a list of pairs. After reading, the map is rebuilt from it, and of entries with the
    // same key one remains.
    std::vector<Entry> entries(variables.eventSelves.begin(), variables.eventSelves.end());
    stream.List32(entries, [&stream](Entry& entry) {
        stream.Int32s(entry.first.first, entry.first.second);
        stream.Int32Array(entry.second);
    });
    if (stream.IsReading()) variables.eventSelves = {entries.begin(), entries.end()};
}

// A save may come from a version of the game that had more variables.
void KeepAtMost(auto& list, size_t count) { list.resize(std::min(list.size(), count)); }

}  // namespace

int32_t ReadAnyVariable(int32_t id, const EventPosition& owner) {
    return ReadOrReport(id, DecodeVariableId(id, owner));
}

int32_t ReadVariableOnMap(int32_t id, int32_t mapId) {
    if (id < variableId::first) return id;
    VariableAddress at = DecodeVariableId(id, runningEventPosition);
    // Replaces even the map that the address took from its owner. Only the self variables of
    // events look at it; for other ranges it changes nothing.
    if (mapId >= 0) at.mapId = mapId;
    return ReadOrReport(id, at);
}

void WriteAnyVariable(int32_t id, int32_t value, const EventPosition& owner) {
    // Set before it is known whether the write succeeds; a refused one merely has the pages chosen
    // once more.
    variablesChanged = true;
    const VariableAddress at = DecodeVariableId(id, owner);
    if (WriteNumber(at, value)) return;
    ReportEventError(WhyUnwritable(id, at), FormatBuiltinText(text::cannotStoreNumber, id, value));
}

bool IsStringVariable(int32_t id, const EventPosition& owner) {
    const VariableAddress at = DecodeVariableId(id, owner);
    return IsStringOnly(at) || (at.range == Range::Database && CellAt(at).HoldsString());
}

std::string ReadStringVariable(int32_t id, const EventPosition& owner) {
    const VariableAddress at = DecodeVariableId(id, owner);
    std::optional<std::string> text;
    if (at.range == Range::CommonString) {
        text = Grown(gameVariables.commonSelves, at.holder).strings[at.slot];
    } else if (at.range == Range::String && GameHasString(at)) {
        text = Grown(gameVariables.strings, at.slot);
    } else if (at.range == Range::SystemString) {
        text = ReadStringSystemVariable(at.slot);
    } else if (at.range == Range::CharacterImage) {
        text = ReadCharacterGraphic(at.holder);
    } else if (at.range == Range::Database && CellAt(at).HoldsString()) {
        // HoldsString was asked first, so a number cell gives noString and not its digits.
        text = GetDbString(GetDatabase(at.database), at.type, at.holder, at.slot);
    }
    return text ? std::move(*text) : std::string(noString);
}

void WriteStringVariable(int32_t id, std::string text, const EventPosition& owner) {
    constexpr size_t shownBytes = 60;
    // Cut before the ID is decoded, so every kind of target gets the same limit. Unlike a number,
    // a stored string doesn't set variablesChanged.
    text.resize(CutToBytes(text, longestString).size());
    const VariableAddress at = DecodeVariableId(id, owner);
    if (WriteString(at, text)) return;
    const bool commonNumber = at.range == Range::CommonNumber;
    ReportEventError(commonNumber ? GetBuiltinText(text::stringIntoCommonNumber) : "",
                     FormatBuiltinText(text::cannotStoreString, id, std::string(CutToBytes(text, shownBytes))));
}

void Fields(SaveDataStream& stream, Game_Variables& variables) {
    // The order of these calls is the layout of the save, for reading and writing alike. The
    // number of banks is fixed and isn't stored, so changing variableId::banks would shift all
    // that follows.
    for (std::vector<int32_t>& bank : variables.numbers) stream.Int32List(bank);
    stream.Text32List(variables.strings);
    EventSelfFields(stream, variables);
    stream.List32(variables.commonSelves, [&stream](Game_Variables::CommonSelf& self) {
        stream.Int32Array(self.numbers);
        for (std::string& text : self.strings) stream.Text32(text);
    });
    stream.Int32(variables.currentMap);
    if (!stream.IsReading()) return;
    // This matters most for the normal variables: the inline ReadVariable and WriteVariable accept
    // each index within the list and don't ask for the game's count. With 500 saved and 300 in the
    // game, 300 remain; with 200 saved, the list stays at 200 and grows later.
    for (int bank = 0; bank < variableId::banks; ++bank) {
        KeepAtMost(variables.numbers[bank], basicGameData.variableCounts[bank]);
    }
    KeepAtMost(variables.strings, basicGameData.stringVariableCount);
}
