/*
 * Sets the library's memory functions beside malloc and free, and its handle lookup beside plain
 * array access. The functions under test are template arguments, so both sides of a pair run the
 * same loop around them. Random numbers come from fixed seeds and are drawn before the timed
 * loops, which then measure little else than the calls.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <vector>

#include "QzHandle.h"
#include "QzMemory.h"

namespace {

using namespace qz;

// Has the form of std::malloc, so that both fit the `allocate` of the templates.
void* AllocateOurs(size_t size) { return AllocLibMemory(size); }

// One block of a handle record's size, taken and released.
template <auto allocate, auto release>
void TakeAndRelease(benchmark::State& state) {
    for (auto _ : state) {
        void* block = allocate(200);
        // Without this the compiler may drop an allocation that nobody uses.
        benchmark::DoNotOptimize(block);
        release(block);
    }
}
BENCHMARK(TakeAndRelease<AllocateOurs, FreeLibMemory>)->Name("SmallAllocation/ours");
BENCHMARK(TakeAndRelease<std::malloc, std::free>)->Name("SmallAllocation/malloc");

// Some hundred blocks of many sizes, replaced in any order.
template <auto allocate, auto release>
void ReplaceBlocks(benchmark::State& state) {
    std::vector<uint32_t> numbers(1 << 16);
    std::ranges::generate(numbers, std::mt19937(1));
    // The blocks start as null, so `release` has to accept null.
    std::vector<void*> blocks(256);
    size_t next = 0;
    for (auto _ : state) {
        const uint32_t number = numbers[next++ % numbers.size()];
        void*& block = blocks[number % blocks.size()];
        release(block);
        // Bits 0 to 7 of the number chose the block, and bits 8 to 18 choose the size, from 0 to
        // 2047. The number 0x12345 replaces block 69 by one of 291 bytes.
        block = allocate(number >> 8 & 2047);
    }
    std::ranges::for_each(blocks, release);
}
BENCHMARK(ReplaceBlocks<AllocateOurs, FreeLibMemory>)->Name("MixedAllocation/ours");
BENCHMARK(ReplaceBlocks<std::malloc, std::free>)->Name("MixedAllocation/malloc");

struct Thing : HandleHeader {
    static constexpr auto type = HandleType::Mask;
    int value = 1;
};

// What a draw call does first: from a number to the record behind it.
template <auto find>
void LookUp(benchmark::State& state) {
    RegisterHandleType<Thing>(1000, u"Mask");
    std::vector<int> handles(1000);
    for (int& handle : handles) handle = NewHandle(HandleType::Mask);
    std::vector<Thing*> things(handles.size());
    // Has to come before the shuffle: FindInArray takes the slot number in a handle as the index,
    // which fits only while the records stand in the order of their creation.
    std::ranges::transform(handles, things.begin(), FindHandleRecord<Thing>);
    std::ranges::shuffle(handles, std::mt19937(1));
    for (auto _ : state) {
        int sum = 0;
        // Reading `value` makes each lookup reach the record itself, in the shuffled order.
        for (const int handle : handles) sum += find(things, handle)->value;
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * handles.size());
    // The framework may call this function several times, and each call has to begin with an empty
    // table for the slots to count from zero again.
    UnregisterHandleType(HandleType::Mask);
}
Thing* FindByHandle(const std::vector<Thing*>&, int handle) { return FindHandleRecord<Thing>(handle); }
Thing* FindInArray(const std::vector<Thing*>& things, int handle) { return things[handle & handleSlotMask]; }
BENCHMARK(LookUp<FindByHandle>)->Name("HandleLookup/ours");
BENCHMARK(LookUp<FindInArray>)->Name("HandleLookup/array");

}  // namespace
