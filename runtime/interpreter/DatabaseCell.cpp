#include "DatabaseCell.h"

#include "BuiltinText.h"
#include "Game_Variables.h"
#include "Numbers.h"

namespace {

const DbItem* FindItem(const DatabaseCell& cell) {
    const DbType* type = FindDbType(GetDatabase(cell.database), cell.type);
    return type && HasIndex(type->items, cell.item) ? &type->items[cell.item] : nullptr;
}

void Report(const DatabaseCell& cell, const std::string& fault) {
    ReportEventError(fault, DescribeDbCell(GetDatabase(cell.database), cell.type, cell.data, cell.item));
}

}  // namespace

bool DatabaseCell::HoldsString() const {
    const DbItem* definition = FindItem(*this);
    return definition && std::holds_alternative<std::string>(definition->initial);
}

const DbValue& DatabaseCell::Read() const {
    static const DbValue zero;
    const DbValue* value = FindDbValue(GetDatabase(database), type, data, item);
    if (!value) ReportEventError(WhyDbValueIsMissing(GetDatabase(database), type, data, item));
    return value ? *value : zero;
}

void DatabaseCell::Write(DbValue value) const {
    Game_Database& target = GetDatabase(database);
    const DbItem* definition = FindItem(*this);
    if (data < 0) return Report(*this, FormatBuiltinText(text::dataNumberIsNegative, data));
    if (definition && definition->initial.index() != value.index()) {
        return Report(*this, GetBuiltinText(HoldsString() ? text::numberIntoStringCell : text::stringIntoNumberCell));
    }
    const bool grows = definition && database == DatabaseKind::Changeable && data < DbType::mostRows;
    if (grows && data >= GetDbDataCount(target, type)) ResizeDbType(target, type, data + 1);
    DbValue* cell = FindDbCell(target, type, data, item);
    if (!cell) return ReportEventError(WhyDbValueIsMissing(target, type, data, item));
    *cell = std::move(value);
    variablesChanged = true;
}
