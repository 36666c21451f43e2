// Reading the three databases and changing the changeable one.

#include <algorithm>

#include "BuiltinText.h"
#include "Commands.h"
#include "DatabaseCell.h"
#include "Numbers.h"
#include "Strings.h"

namespace {

enum class DatabaseQuestion { TypeCount, DataCount, ItemCount, TypeName, DataName, ItemName };
enum class Sought { Type, Data, Item };
enum class RowOperation { Reset, Insert, Remove, Resize };

// Null, after a report, for a number that names none.
const Game_Database* FindDatabase(int32_t number) {
    if (number >= 0 && number <= static_cast<int>(DatabaseKind::System)) {
        return &GetDatabase(static_cast<DatabaseKind>(number));
    }
    const EventPosition& at = runningEventPosition;
    ReportEventError(FormatBuiltinText(text::databaseIsMissing, at.eventId, at.commonEventId, at.line));
    return nullptr;
}

void Store(int32_t target, DbValue value) {
    if (auto* text = std::get_if<std::string>(&value)) return WriteStringVariable(target, std::move(*text));
    const int32_t number = std::get<int32_t>(value);
    if (IsStringVariable(target)) return WriteStringVariable(target, std::to_string(number));
    WriteVariable(target, number);
}

DbValue Answer(const Game_Database& database, const AskDatabaseArguments& ask) {
    switch (static_cast<DatabaseQuestion>(ask.question)) {
        case DatabaseQuestion::TypeCount:
            return static_cast<int32_t>(database.types.size());
        case DatabaseQuestion::DataCount:
            return GetDbDataCount(database, ask.type);
        case DatabaseQuestion::ItemCount:
            return GetDbItemCount(database, ask.type);
        case DatabaseQuestion::TypeName:
            return GetDbTypeName(database, ask.type);
        case DatabaseQuestion::DataName:
            return GetDbDataName(database, ask.type, ask.index);
        case DatabaseQuestion::ItemName: {
            const DbType* type = FindDbType(database, ask.type);
            return type && HasIndex(type->items, ask.index) ? type->items[ask.index].name
                                                            : GetBuiltinText(text::noData);
        }
    }
    return 0;
}

int IndexOfName(const auto& list, const std::string& name) {
    const auto found = std::ranges::find_if(list, [&name](const auto& entry) { return entry.name == name; });
    return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}

int Find(const Game_Database& database, Sought what, int typeNumber, const std::string& name) {
    if (what == Sought::Type) return IndexOfName(database.types, name);
    const DbType* type = FindDbType(database, typeNumber);
    if (!type) return -1;
    if (what == Sought::Item) return IndexOfName(type->items, name);
    for (int data = 0; what == Sought::Data && data < std::ssize(type->rows); ++data) {
        if (GetDbDataName(database, typeNumber, data) == name) return data;
    }
    return -1;
}

void ChangeRows(DbType& type, RowOperation operation, int data) {
    std::vector<DbRow>& rows = type.rows;
    switch (operation) {
        case RowOperation::Reset:
            if (HasIndex(rows, data)) rows[data].cells = type.NewRow().cells;
            break;
        case RowOperation::Insert:
            if (rows.size() >= DbType::mostRows) break;
            rows.insert(rows.begin() + std::min<size_t>(data, rows.size()), type.NewRow());
            break;
        case RowOperation::Remove:
            if (HasIndex(rows, data)) rows.erase(rows.begin() + data);
            break;
        case RowOperation::Resize:
            type.Resize(std::min(data, DbType::mostRows));
            break;
    }
}

}  // namespace

void ExecReadDatabaseCommand(Game_Interpreter&, const ReadDatabaseArguments& read) {
    const Game_Database* database = FindDatabase(read.database);
    if (database) Store(read.target, DatabaseCell{database->kind, read.type, read.data, read.item}.Read());
}

void ExecWriteDatabaseCommand(Game_Interpreter&, const WriteDatabaseArguments& write) {
    const DatabaseCell cell{DatabaseKind::Changeable, write.type, write.data, write.item};
    const bool asText = cell.HoldsString() || IsStringVariable(write.source);
    cell.Write(asText ? DbValue(ReadAsText(write.source)) : DbValue(ReadVariable(write.source)));
}

void ExecWriteDatabaseTextCommand(Game_Interpreter&, const WriteDatabaseTextArguments& write) {
    const DatabaseCell cell{DatabaseKind::Changeable, write.type, write.data, write.item};
    cell.Write(std::string(CutToBytes(ExpandText(write.text), longestString)));
}

void ExecAskDatabaseCommand(Game_Interpreter&, const AskDatabaseArguments& ask) {
    if (const Game_Database* database = FindDatabase(ask.database)) Store(ask.target, Answer(*database, ask));
}

void ExecFindInDatabaseCommand(Game_Interpreter&, const FindInDatabaseArguments& find) {
    const Game_Database* database = FindDatabase(find.database);
    if (!database) return;
    const std::string expanded = ExpandName(find.name);
    int found = Find(*database, static_cast<Sought>(find.what), find.type, expanded);
    // A name keeps its codes as they were typed, and may have been written out here.
    if (found == -1 && expanded != find.name) {
        found = Find(*database, static_cast<Sought>(find.what), find.type, find.name);
    }
    Store(find.target, found);
}

void ExecChangeDatabaseRowsCommand(Game_Interpreter&, const ChangeDatabaseRowsArguments& change) {
    if (!HasIndex(changeableDatabase.types, change.type)) {
        ReportEventError(FormatBuiltinText(text::typeToChangeIsMissing, change.type));
    } else if (change.data < 0) {
        ReportEventError(FormatBuiltinText(text::dataNumberIsNegative, change.data));
    } else {
        ChangeRows(changeableDatabase.types[change.type], static_cast<RowOperation>(change.operation), change.data);
        variablesChanged = true;
    }
}
