#pragma once

#include <algorithm>
#include <cstdint>

// A row of the table of system variables, for numbers and strings alike.
template <class Value>
struct SystemVariable {
    int32_t number;
    Value (*read)();
    void (*write)(Value) = nullptr;  // null: it can only be read
};

template <class Value, size_t size>
constexpr bool IsInOrder(const SystemVariable<Value> (&table)[size]) {
    return std::ranges::adjacent_find(table, std::greater_equal{}, &SystemVariable<Value>::number) == table + size;
}

template <class Value, size_t size>
const SystemVariable<Value>* FindInTable(const SystemVariable<Value> (&table)[size], int32_t number) {
    const auto* row = std::ranges::lower_bound(table, number, {}, &SystemVariable<Value>::number);
    return row != table + size && row->number == number ? row : nullptr;
}

auto ReadFromTable(const auto& table, int32_t number) {
    const auto* row = FindInTable(table, number);
    return row ? row->read() : decltype(row->read()){};
}

void WriteToTable(const auto& table, int32_t number, const auto& value) {
    const auto* row = FindInTable(table, number);
    if (row && row->write) row->write(value);
}
