#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

class SaveDataStream;

// A database is a list of types, a type is a table: its rows are the data, its columns the items.

using DbValue = std::variant<int32_t, std::string>;

struct DbItem {
    std::string name;
    DbValue initial;  // of a new row's cell; it also tells whether the item holds numbers or strings
};

struct DbRow {
    std::vector<DbValue> cells;  // one for each item, of that item's kind
    std::string name;
};

enum class DatabaseKind : uint8_t { User, Changeable, System };

// Where the rows of a type take their names from.
enum class DataNameMode : uint8_t { Own, FirstString, PrecedingType, OtherType };

struct DbType {
    static constexpr int mostRows = 100'000, mostItems = 100;

    std::string name;
    std::vector<DbItem> items;
    std::vector<DbRow> rows;
    DataNameMode nameMode = DataNameMode::Own;
    DatabaseKind nameDatabase = DatabaseKind::User;  // these two name the other type
    int nameType = 0;

    DbRow NewRow() const;
    void Resize(int count);  // with new rows at the end. Leaves off when the game is over
};

struct Game_Database {
    static constexpr int mostTypes = 100;

    DatabaseKind kind = DatabaseKind::User;
    std::vector<DbType> types;
};

inline Game_Database userDatabase{DatabaseKind::User};
inline Game_Database changeableDatabase{DatabaseKind::Changeable};  // the only one that is saved
inline Game_Database systemDatabase{DatabaseKind::System};
Game_Database& GetDatabase(DatabaseKind kind);

// The types of the system database that the program itself reads.
namespace systemType {
inline constexpr int maps = 0, bgm = 1, bgs = 2, se = 3, characterGraphics = 8, shadows = 9, windowImages = 10,
                     transitions = 11, textColors = 12, panoramas = 13;
}
// The three sound lists get so many empty rows at their end when they are loaded, for sounds played by file name.
inline constexpr int spareSoundRows = 10;

// These six look-ups show no error box.
const DbType* FindDbType(const Game_Database& database, int type);             // null when it isn't there
DbValue* FindDbCell(Game_Database& database, int type, int data, int item);    // null when it isn't there
int GetDbDataCount(const Game_Database& database, int type);                   // -1 for a missing type
int GetDbItemCount(const Game_Database& database, int type);                   // -1 for a missing type
std::string GetDbTypeName(const Game_Database& database, int type);            // "×NoData" for a missing one
std::string GetDbDataName(const Game_Database& database, int type, int data);  // "×NoData", or "×LoopError"

// What reading gives: the cell or, beyond the rows, the item's initial value. Null when it is missing.
const DbValue* FindDbValue(const Game_Database& database, int type, int data, int item);
std::string WhyDbValueIsMissing(const Game_Database& database, int type, int data, int item);
std::string DescribeDbCell(const Game_Database& database, int type, int data, int item);

// What a game gets in place of a string that isn't there.
inline constexpr std::string_view noString = "<<ERROR>>";

// A missing type, a missing item and a negative data number are reported with an error box, and give 0 or noString, as
// a cell of the other kind does silently. Data beyond the rows have the items' initial values.
int GetDbNumber(const Game_Database& database, int type, int data, int item);
std::string GetDbString(const Game_Database& database, int type, int data, int item);

// False when the cell is missing or of the other kind.
bool SetDbNumber(Game_Database& database, int type, int data, int item, int value);
bool SetDbString(Game_Database& database, int type, int data, int item, std::string text);

// New rows have the initial values. False for a missing type and a count that it can't have.
bool ResizeDbType(Game_Database& database, int type, int count);

// The types without their rows: a ".project" file.
void DefinitionFields(SaveDataStream& stream, Game_Database& database);
// The rows: a ".dat" file, or part of a save. What is read is fitted to the types as they are defined now.
void Fields(SaveDataStream& stream, Game_Database& database);
