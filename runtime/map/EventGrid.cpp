#include "EventGrid.h"

#include <bit>

#include "MapAxis.h"

void EventGrid::Reset(size_t eventCount, int cellsX, int cellsY) {
    constexpr size_t bucketsPerEvent = 8;
    cellsX_ = cellsX;
    cellsY_ = cellsY;
    heads_.assign(std::bit_ceil(eventCount * bucketsPerEvent), none);
    links_.assign(eventCount, {});
}

void EventGrid::Put(int event, int x, int y) {
    Unlink(event);
    const int bucket = BucketOf(x, y);
    links_[event] = {bucket, none, heads_[bucket]};
    if (heads_[bucket] != none) links_[heads_[bucket]].previous = event;
    heads_[bucket] = event;
}

// Neighbours in a row share a cache line, and the rows are scattered.
int EventGrid::BucketOf(int x, int y) const {
    constexpr uint32_t goldenRatio = 0x9E37'79B1;
    const uint32_t rowStart = static_cast<uint32_t>(OnRing(y, cellsY_)) * goldenRatio >> 12;
    return static_cast<int>((rowStart + OnRing(x, cellsX_)) & (heads_.size() - 1));
}

void EventGrid::Unlink(int event) {
    const Link link = links_[event];
    if (link.bucket == none) return;
    (link.previous == none ? heads_[link.bucket] : links_[link.previous].next) = link.next;
    if (link.next != none) links_[link.next].previous = link.previous;
}
