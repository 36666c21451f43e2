#pragma once

#include <cstdint>
#include <functional>

// Threads that are kept to share the work on large images.
namespace qz {

// How many bands an image of so many pixels is worth: one for a small image, and where there is one processor.
int CountBands(int64_t pixels);
// Where a band of the image's rows, or of its columns, begins. The last one ends where the one behind it would begin.
inline int StartOfBand(int length, int band, int bands) { return static_cast<int>(int64_t{length} * band / bands); }

// Calls `work` for each band, from 0 on, and returns when all is done. The caller's thread does what the others don't:
// everything while they are busy with another image. Throws what a band has thrown, once none works any more.
void WorkOnBands(int bands, const std::function<void(int band)>& work);

// How many threads share an image, with the caller's; gives the former number. The start value is the number of
// processors, up to four.
int SetBandThreadCount(int count);

// Ends the threads, which the next large image starts again.
void StopBandThreads();

}  // namespace qz
