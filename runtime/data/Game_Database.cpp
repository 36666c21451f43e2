#include "Game_Database.h"

#include "BuiltinText.h"
#include "ErrorReport.h"
#include "LongWork.h"
#include "Numbers.h"
#include "SaveDataStream.h"

namespace {

constexpr int deepestNameChain = 50;

std::string NameOf(DatabaseKind kind) {
    constexpr const char16_t* names[] = {text::userDatabase, text::changeableDatabase, text::systemDatabase};
    return GetBuiltinText(names[static_cast<int>(kind)]);
}

// Null after an error box.
const DbValue* CellOrReport(const Game_Database& database, int type, int data, int item) {
    const DbValue* cell = FindDbValue(database, type, data, item);
    if (!cell) ShowErrorBox(WhyDbValueIsMissing(database, type, data, item));
    return cell;
}

bool SetCell(Game_Database& database, int type, int data, int item, DbValue value) {
    DbValue* cell = FindDbCell(database, type, data, item);
    if (!cell || cell->index() != value.index()) return false;
    *cell = std::move(value);
    return true;
}

std::string FirstString(const DbRow& row) {
    for (const DbValue& cell : row.cells) {
        if (const auto* text = std::get_if<std::string>(&cell)) return *text;
    }
    return {};
}

void ValueFields(SaveDataStream& stream, DbValue& value) {
    uint8_t kind = value.index();
    stream.Byte(kind);
    if (!stream.RequireRange(text::fieldValueKind, kind, 0, std::variant_size_v<DbValue> - 1)) return;
    if (kind != value.index()) value = kind == 0 ? DbValue(0) : DbValue(std::string());
    if (auto* text = std::get_if<std::string>(&value)) {
        stream.Text32(*text);
    } else {
        stream.Int32(std::get<int32_t>(value));
    }
}

// A save may be older than the game's last change: cells that are missing or of the wrong kind get the initial values.
void FitRow(DbRow& row, const std::vector<DbItem>& items) {
    const size_t stored = row.cells.size();
    row.cells.resize(items.size());
    for (size_t item = 0; item < items.size(); ++item) {
        if (item >= stored || row.cells[item].index() != items[item].initial.index())
            row.cells[item] = items[item].initial;
    }
}

void RowFields(SaveDataStream& stream, DbType& type) {
    stream.List32(type.rows, text::placeRow, [&](DbRow& row) {
        stream.Text32(row.name);
        stream.List32(row.cells, text::placeItem, [&](DbValue& cell) { ValueFields(stream, cell); });
        if (stream.IsReading()) {
            FitRow(row, type.items);
            watchMemory();  // a row without cells takes nine bytes in the file, and as much as its type says in memory
        }
        stream.RequireRange(text::fieldRows, &row - type.rows.data() + 1, 0, DbType::mostRows);
    });
}

}  // namespace

DbRow DbType::NewRow() const {
    DbRow row;
    FitRow(row, items);
    return row;
}

void DbType::Resize(int count) {
    if (count < std::ssize(rows)) rows.erase(rows.begin() + count, rows.end());
    const DbRow row = NewRow();
    while (std::ssize(rows) < count && !IsGameOver()) {
        rows.push_back(row);
        lookUp();  // for each, since a row may hold long texts
    }
}

Game_Database& GetDatabase(DatabaseKind kind) {
    return kind == DatabaseKind::User         ? userDatabase
           : kind == DatabaseKind::Changeable ? changeableDatabase
                                              : systemDatabase;
}

const DbType* FindDbType(const Game_Database& database, int type) {
    return HasIndex(database.types, type) ? &database.types[type] : nullptr;
}

DbValue* FindDbCell(Game_Database& database, int type, int data, int item) {
    if (!HasIndex(database.types, type)) return nullptr;
    std::vector<DbRow>& rows = database.types[type].rows;
    return HasIndex(rows, data) && HasIndex(rows[data].cells, item) ? &rows[data].cells[item] : nullptr;
}

const DbValue* FindDbValue(const Game_Database& database, int type, int data, int item) {
    const DbType* table = FindDbType(database, type);
    if (!table || data < 0 || !HasIndex(table->items, item)) return nullptr;
    return HasIndex(table->rows, data) ? &table->rows[data].cells[item] : &table->items[item].initial;
}

std::string DescribeDbCell(const Game_Database& database, int type, int data, int item) {
    return FormatBuiltinText(text::databaseCell, NameOf(database.kind), type, data, item,
                             std::max(GetDbItemCount(database, type), 0));
}

std::string WhyDbValueIsMissing(const Game_Database& database, int type, int data, int item) {
    const std::string name = NameOf(database.kind);
    const DbType* table = FindDbType(database, type);
    if (!table) {
        return FormatBuiltinText(text::databaseTypeIsMissing, name, type);
    }
    if (data < 0 || HasIndex(table->items, item)) {
        return FormatBuiltinText(text::databaseRowIsMissing, name, type, data);
    }
    return GetBuiltinText(text::databaseItemIsMissing) + ("\n" + DescribeDbCell(database, type, data, item));
}

int GetDbDataCount(const Game_Database& database, int type) {
    const DbType* table = FindDbType(database, type);
    return table ? static_cast<int>(table->rows.size()) : -1;
}

int GetDbItemCount(const Game_Database& database, int type) {
    const DbType* table = FindDbType(database, type);
    return table ? static_cast<int>(table->items.size()) : -1;
}

std::string GetDbTypeName(const Game_Database& database, int type) {
    const DbType* table = FindDbType(database, type);
    return table ? table->name : GetBuiltinText(text::noData);
}

std::string GetDbDataName(const Game_Database& database, int type, int data) {
    const Game_Database* source = &database;
    for (int depth = 0; depth <= deepestNameChain; ++depth) {
        const DbType* table = FindDbType(*source, type);
        if (!table || !HasIndex(table->rows, data)) return GetBuiltinText(text::noData);
        switch (table->nameMode) {
            case DataNameMode::Own:
                return table->rows[data].name;
            case DataNameMode::FirstString:
                return FirstString(table->rows[data]);
            case DataNameMode::PrecedingType:
                --type;
                break;
            case DataNameMode::OtherType:
                source = &GetDatabase(table->nameDatabase);
                type = table->nameType;
        }
    }
    return GetBuiltinText(text::nameLoopError);
}

int GetDbNumber(const Game_Database& database, int type, int data, int item) {
    const int32_t* number = std::get_if<int32_t>(CellOrReport(database, type, data, item));
    return number ? *number : 0;
}

std::string GetDbString(const Game_Database& database, int type, int data, int item) {
    const std::string* text = std::get_if<std::string>(CellOrReport(database, type, data, item));
    return text ? *text : std::string(noString);
}

bool SetDbNumber(Game_Database& database, int type, int data, int item, int value) {
    return SetCell(database, type, data, item, value);
}

bool SetDbString(Game_Database& database, int type, int data, int item, std::string text) {
    return SetCell(database, type, data, item, std::move(text));
}

bool ResizeDbType(Game_Database& database, int type, int count) {
    if (!HasIndex(database.types, type) || count < 0 || count > DbType::mostRows) return false;
    database.types[type].Resize(count);
    return true;
}

void DefinitionFields(SaveDataStream& stream, Game_Database& database) {
    stream.List32(database.types, text::placeType, [&](DbType& type) {
        stream.Text32(type.name);
        stream.Byte(type.nameMode);
        stream.Byte(type.nameDatabase);
        stream.Int32(type.nameType);
        stream.List32(type.items, text::placeItem, [&](DbItem& item) {
            stream.Text32(item.name);
            ValueFields(stream, item.initial);
        });
        stream.RequireRange(text::fieldNameMode, type.nameMode, 0, DataNameMode::OtherType);
        stream.RequireRange(text::fieldNameDatabase, type.nameDatabase, 0, DatabaseKind::System);
        stream.RequireRange(text::fieldItems, type.items.size(), 0, DbType::mostItems);
    });
    stream.RequireRange(text::fieldTypes, database.types.size(), 0, Game_Database::mostTypes);
}

void Fields(SaveDataStream& stream, Game_Database& database) {
    const size_t count = stream.Count(database.types.size(), sizeof(int32_t));
    DbType dropped;  // takes the rows of types that the game no longer has
    for (size_t type = 0; type < count && stream.Good(); ++type) {
        RowFields(stream, type < database.types.size() ? database.types[type] : dropped);
        stream.NamePlace(text::placeType, static_cast<int>(type));
    }
}
