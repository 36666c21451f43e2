// Streams over data of a known size, and the one over a memory image.
#include <algorithm>
#include <cstring>

#include "QzStream.h"

namespace qz {

// An unknown origin fails before anything changes, so the position and the end mark stay as they
// were.
int SizedStream::Seek(int64_t offset, SeekOrigin origin) {
    if (origin != SeekOrigin::Start && origin != SeekOrigin::Current && origin != SeekOrigin::End) return -1;
    const auto size = static_cast<int64_t>(size_);
    const int64_t base = origin == SeekOrigin::End ? size : origin == SeekOrigin::Current ? Tell() : 0;
    // Compares before it adds, so that a huge offset can't overflow. With size 10 at position 4,
    // an offset of 100 exceeds 6 and gives 10, and -5 is below -4 and gives 0.
    position_ = static_cast<uint64_t>(offset < -base ? 0 : offset > size - base ? size : base + offset);
    eof_ = false;
    return 0;
}

size_t SizedStream::Read(void* buffer, size_t elementSize, size_t count) {
    if (elementSize == 0) return 0;
    const size_t elements = std::min<size_t>(count, Left() / elementSize);
    // ReadBytes leaves eof_ alone when asked for zero bytes, so the mark is set here.
    if (elements == 0) eof_ = true;
    return ReadBytes(buffer, elements * elementSize) / elementSize;
}

size_t SizedStream::ReadBytes(void* buffer, uint64_t size) {
    if (size == 0) return 0;
    const size_t read = ReadAt(position_, buffer, std::min(size, Left()));
    position_ += read;
    eof_ = read == 0;
    return read;
}

int MemoryStream::Seek(int64_t offset, SeekOrigin origin) {
    return SizedStream::Seek(offset, origin) == 0 ? 0 : SizedStream::Seek(0, SeekOrigin::Start);
}

size_t MemoryStream::Read(void* buffer, size_t elementSize, size_t count) {
    if (elementSize == 0 || count == 0) return 0;
    // Asks for at least one element, even when less is left. With 3 bytes left and elements of 4,
    // ReadBytes is asked for 4, copies 3, and the result is 1.
    const size_t elements = std::clamp<size_t>(Left() / elementSize, 1, count);
    return ReadBytes(buffer, elements * elementSize) ? elements : 0;
}

size_t MemoryStream::ReadAt(uint64_t position, void* buffer, size_t size) {
    if (size) std::memcpy(buffer, data_.data() + position, size);
    return size;
}

}  // namespace qz
