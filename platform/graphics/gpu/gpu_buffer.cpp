#include "gpu_buffer.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "opengl_state.h"

namespace win::gpu {

std::shared_ptr<Buffer> Buffer::Create(size_t size) {
    constexpr size_t largest = size_t{1} << 30;
    if (size == 0 || size > largest) return nullptr;
    try {
        return std::shared_ptr<Buffer>(new Buffer(size));
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

Buffer::~Buffer() {
    if (!name_ || !UseContext()) return;
    ForgetBuffer(name_);
    gl.DeleteBuffers(1, &name_);
}

void Buffer::Write(size_t offset, const void* bytes, size_t count) {
    if (offset > bytes_.size() || count > bytes_.size() - offset) return ReportError("A write doesn't fit its buffer");
    if (count > 0 && std::memcmp(&bytes_[offset], bytes, count) != 0)
        std::memmove(Edit(offset, count).data(), bytes, count);
}

std::span<uint8_t> Buffer::Edit(size_t offset, size_t count) {
    if (offset > bytes_.size() || count > bytes_.size() - offset) return {};
    changedFrom_ = changedFrom_ == changedTo_ ? offset : std::min(changedFrom_, offset);
    changedTo_ = std::max(changedTo_, offset + count);
    return std::span(bytes_).subspan(offset, count);
}

unsigned Buffer::Use(size_t atLeast) {
    const size_t size = std::max({bytes_.size(), atLeast, sizeOnCard_}), changed = changedTo_ - changedFrom_;
    if (size == sizeOnCard_ && changed == 0) return name_;
    if (!name_) gl.GenBuffers(1, &name_);
    gl.BindBuffer(GL_COPY_WRITE_BUFFER, name_);

    // A write into storage that the card still reads may have to wait for it. Fresh storage never does.
    constexpr size_t small = 16384;
    if (size == sizeOnCard_ && size > small && changed < size / 2) {
        gl.BufferSubData(GL_COPY_WRITE_BUFFER, changedFrom_, changed, &bytes_[changedFrom_]);
    } else if (size == bytes_.size()) {
        gl.BufferData(GL_COPY_WRITE_BUFFER, size, bytes_.data(), GL_DYNAMIC_DRAW);
    } else {
        std::vector<uint8_t> filledUp = bytes_;
        filledUp.resize(size);
        gl.BufferData(GL_COPY_WRITE_BUFFER, size, filledUp.data(), GL_DYNAMIC_DRAW);
    }
    sizeOnCard_ = size;
    changedFrom_ = changedTo_ = 0;
    return name_;
}

}  // namespace win::gpu
