#pragma once

#include "Game_Database.h"

// A cell as scripts reach it, by its variable ID or by a database command.
struct DatabaseCell {
    DatabaseKind database;
    int type, data, item;

    // Whether its item holds strings. False also for a type or an item that isn't there.
    bool HoldsString() const;
    // The cell's value. A missing one is reported with the running line, and reads as 0.
    const DbValue& Read() const;
    // The changeable database grows to have the row. A cell that is missing or of the other kind is reported.
    void Write(DbValue value) const;
};
