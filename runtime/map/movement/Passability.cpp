#include "Passability.h"

#include "BasicGameData.h"
#include "Game_Map.h"
#include "Game_Player.h"

namespace {

constexpr int topLayer = MapData::layerCount - 1;

bool IsOdd(int cell) { return (cell & 1) != 0; }

// Whether a body at (x, y) lies on the map. A tall one is tested at the row above its own too.
bool BodyFitsOnMap(int x, int y, bool tall) {
    const MapAxis across = gameMap.AxisX(), down = gameMap.AxisY();
    const bool fitsAcross = across.loops ? x == LimitGridPosition(x) : x >= 0 && x < across.Cells() - 1;
    const bool fitsDown = down.loops ? y == LimitGridPosition(y) : y >= (tall ? -1 : 0) && y < down.Cells() - 1;
    return fitsAcross && fitsDown;
}

enum class Verdict { Blocked, Free, AskBelow };

// Asks the tiles of a cell from the top down. An empty tile counts only on the lowest layer; one without flags blocks.
template <class Judge>
bool IsCellFree(int x, int y, Judge judge) {
    for (int layer = topLayer; layer >= 0; --layer) {
        const int tile = gameMap.GetTileAt(x, y, layer);
        if (tile == TileId(emptyTile) && layer > 0) continue;
        if (!HasIndex(gameMap.tileFlags, tile)) return false;
        const Verdict verdict = judge(gameMap.tileFlags[tile]);
        if (verdict != Verdict::AskBelow) return verdict == Verdict::Free;
    }
    return true;
}

bool IsImpassable(int flags) { return (flags & TileFlag::Impassable) == TileFlag::Impassable; }

bool BlocksQuarter(int flags, int x, int y) { return (flags & (8 >> (IsOdd(x) + 2 * IsOdd(y)))) != 0; }

// Whether a side of the tile under one column (0 or 1) of a body at (x, y) is in the way.
bool BlocksSide(int flags, int x, int y, int column, int direction, int stepSize) {
    const bool whole = stepSize == 2;
    switch (direction) {
        case Direction::Down:
            return (flags & TileFlag::BlocksDown) && (whole || !IsOdd(y));
        case Direction::Up:
            return (flags & TileFlag::BlocksUp) && (whole || IsOdd(y));
        case Direction::Left:
            return (flags & TileFlag::BlocksLeft) && (whole || column == IsOdd(x));
        case Direction::Right:
            return (flags & TileFlag::BlocksRight) && (whole || column == 0);
    }
    return false;
}

bool StandsAt(const Game_Character& character, int x, int y) {
    return gameMap.AxisX().Wrap(character.x) == x && gameMap.AxisY().Wrap(character.y) == y;
}

// Whether an event that passes the test stands on this very cell.
template <class Test>
bool AnyEventAt(int x, int y, Test test) {
    x = gameMap.AxisX().Wrap(x);
    y = gameMap.AxisY().Wrap(y);
    return gameMap.eventGrid.AnyNear(x, y, [&](int index) {
        const Game_Event& event = gameMap.events[index];
        return !event.through && StandsAt(event, x, y) && test(event);
    });
}

// With half steps a tall body needs both of its rows free.
bool NeedsTwoRows(int stepSize, bool tall) { return tall && stepSize == 1; }
bool NeedsTwoRows(const Game_Character& character) { return NeedsTwoRows(character.stepSize, character.tall); }

// Whether the two stand in each other, as after one has appeared or was placed there, and the mover goes out of it.
bool PartsFrom(const Game_Character& other, const Game_Character& mover, int direction) {
    const int columns = gameMap.AxisX().Shortest(mover.x - other.x), rows = gameMap.AxisY().Shortest(mover.y - other.y);
    const bool standInEachOther = std::abs(columns) <= 1 && rows >= -other.tall && rows <= NeedsTwoRows(mover);
    return standInEachOther && IsDirection(direction) && DeltaX(direction) * columns + DeltaY(direction) * rows >= 0;
}

// The party walks through events that can't be seen.
bool EventIsInTheWay(const Game_Character& mover, int x, int y, int direction) {
    const auto blocks = [&](const Game_Event& event) {
        return event.id != mover.id && (event.HasGraphic() || !mover.InParty()) && !PartsFrom(event, mover, direction);
    };
    const auto blocksRowAbove = [&](const Game_Event& event) { return event.tall && blocks(event); };
    for (int column = x - 1; column <= x + 1; ++column) {
        if (AnyEventAt(column, y, blocks) || AnyEventAt(column, y + 1, blocksRowAbove)) return true;
    }
    return false;
}

// Events that can't be seen walk through the player.
bool PlayerIsInTheWay(const Game_Character& mover, int x, int y, int direction) {
    if (mover.isPlayer || gamePlayer.through || !mover.HasGraphic()) return false;
    const MapAxis across = gameMap.AxisX(), down = gameMap.AxisY();
    const int rowsBelow = down.Wrap(gamePlayer.y - y), columnsFromLeft = across.Wrap(gamePlayer.x - (x - 1));
    return (rowsBelow == 0 || (rowsBelow == 1 && gamePlayer.tall)) && columnsFromLeft >= 0 && columnsFromLeft <= 2 &&
           !PartsFrom(gamePlayer, mover, direction);
}

bool IsRowPassable(const Game_Character& mover, int x, int y, int direction) {
    const int toX = x + DeltaX(direction) * mover.stepSize, toY = y + DeltaY(direction) * mover.stepSize;
    if (!BodyFitsOnMap(toX, toY, mover.tall)) return false;
    if (mover.through) return true;
    return CheckTilePassable(x, y, direction, mover.stepSize, mover.tall) &&
           CheckTilePassable(toX, toY, Opposite(direction), mover.stepSize, mover.tall) &&
           !EventIsInTheWay(mover, toX, toY, direction) && !PlayerIsInTheWay(mover, toX, toY, direction);
}

bool IsCounterCell(int x, int y) {
    for (int layer = topLayer; layer >= 0; --layer) {
        const int tile = gameMap.GetTileAt(x, y, layer);
        if (HasIndex(gameMap.tileFlags, tile) && (gameMap.tileFlags[tile] & TileFlag::Counter)) return true;
    }
    return false;
}

int TagOfCell(int x, int y, int layer) {
    const int tile = gameMap.GetTileAt(x, y, layer);
    return HasIndex(gameMap.tileTags, tile) ? gameMap.tileTags[tile] : 0;
}

}  // namespace

bool IsCharacterPassable(const Game_Character& character, int x, int y, int direction) {
    return IsRowPassable(character, x, y, direction) &&
           (!NeedsTwoRows(character) || IsRowPassable(character, x, y - 1, direction));
}

bool CheckTilePassable(int x, int y, int direction, int stepSize, bool tall) {
    if (!BodyFitsOnMap(x, y, tall)) return false;
    const auto isColumnFree = [&](int column) {
        return IsCellFree(x + column, y + 1, [&](int flags) {
            const bool blocked =
                flags & TileFlag::Quarters
                    ? (stepSize == 2 ? (flags & TileFlag::Impassable) != 0 : BlocksQuarter(flags, x + column, y + 1))
                    : IsImpassable(flags) || BlocksSide(flags, x, y, column, direction, stepSize);
            if (blocked) return Verdict::Blocked;
            return flags & TileFlag::FollowsBelow ? Verdict::AskBelow : Verdict::Free;
        });
    };
    return isColumnFree(0) && isColumnFree(1);
}

bool HasRoomOnTiles(int x, int y, int stepSize, bool tall) {
    return CheckTilePassable(x, y, Direction::None, stepSize, tall) &&
           (!NeedsTwoRows(stepSize, tall) || CheckTilePassable(x, y - 1, Direction::None, stepSize, tall));
}

bool IsTilePassableAt(int x, int y) {
    const auto outside = [](const MapAxis& axis, int cell) {
        return !axis.loops && (cell < 0 || cell >= axis.Cells());
    };
    if (outside(gameMap.AxisX(), x) || outside(gameMap.AxisY(), y)) return false;
    return IsCellFree(x, y, [&](int flags) {
        if (IsImpassable(flags)) return Verdict::Blocked;
        if (flags & TileFlag::FollowsBelow) return Verdict::AskBelow;
        if (flags & TileFlag::Quarters) return BlocksQuarter(flags, x, y) ? Verdict::Blocked : Verdict::Free;
        // Unlike for a step, a tile that is drawn above characters leaves it to the one below.
        return flags & TileFlag::AboveCharacters ? Verdict::AskBelow : Verdict::Free;
    });
}

bool IsCounterTileAt(int x, int y) {
    if (basicGameData.wholeTileSteps) return IsCounterCell(x, y);
    for (int column = x - 1; column <= x + 1; ++column) {
        if (IsCounterCell(column, y) || IsCounterCell(column, y + 1)) return true;
    }
    return false;
}

int GetTileTagAt(int x, int y) {
    for (int layer = topLayer; layer >= 0; --layer) {
        if (const int tag = std::max(TagOfCell(x, y + 1, layer), TagOfCell(x + 1, y + 1, layer))) return tag;
    }
    return 0;
}

bool IsFreeOfEvents(int x, int y) {
    const auto seen = [](const Game_Event& event) { return event.HasGraphic(); };
    const auto seenAndTall = [](const Game_Event& event) { return event.HasGraphic() && event.tall; };
    for (int column = x - 1; column <= x; ++column) {
        if (AnyEventAt(column, y, seen) || AnyEventAt(column, y - 1, seenAndTall)) return false;
    }
    return true;
}

int DefaultStepSize() { return basicGameData.wholeTileSteps ? 2 : 1; }
