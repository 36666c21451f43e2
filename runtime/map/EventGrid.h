#pragma once

#include <cstddef>
#include <vector>

// Which events stand on a half tile, so that a step costs the same among ten events and among ten thousand. Events are
// named by their place in the map's list. Its size follows the number of events, not that of the map.
class EventGrid {
public:
    // Empties it, for so many events on a map of so many cells.
    void Reset(size_t eventCount, int cellsX, int cellsY);
    // Notes where the event stands now.
    void Put(int event, int x, int y);

    // Whether `test` holds for one of the candidates: the events on this cell, on any lap of the map, and a few others.
    template <class Test>
    bool AnyNear(int x, int y, Test test) const {
        for (int event = heads_[BucketOf(x, y)]; event != none; event = links_[event].next) {
            if (test(event)) return true;
        }
        return false;
    }

private:
    static constexpr int none = -1;
    struct Link {
        int bucket = none, previous = none, next = none;
    };

    int BucketOf(int x, int y) const;
    void Unlink(int event);

    int cellsX_ = 0, cellsY_ = 0;
    std::vector<int> heads_{none};  // a power of two
    std::vector<Link> links_;
};
