#include <algorithm>
#include <cstring>

#include "QzStream.h"

namespace qz {

int MemoryStream::Seek(int64_t offset, SeekOrigin origin) {
    const auto size = static_cast<int64_t>(data_.size());
    const int64_t base = origin == SeekOrigin::End ? size : origin == SeekOrigin::Current ? Tell() : 0;
    position_ = static_cast<size_t>(offset < -base ? 0 : offset > size - base ? size : base + offset);
    eof_ = false;
    return 0;
}

size_t MemoryStream::Read(void* buffer, size_t elementSize, size_t count) {
    const size_t left = data_.size() - position_;
    eof_ = left == 0;
    if (left == 0 || elementSize == 0 || count == 0) return 0;
    const size_t elements = std::min(count, left / elementSize);
    const size_t bytes = elements ? elements * elementSize : left;
    std::memcpy(buffer, data_.data() + position_, bytes);
    position_ += bytes;
    return std::max<size_t>(elements, 1);
}

}  // namespace qz
