/*
 * Serves a file in memory to DirectShow's asynchronous reader, if wanted no faster than a given
 * rate.
 */
#include "QzMemReader.h"

#include <algorithm>

#include "QzWinAPI.h"

namespace qz {

using namespace win;

Q_CMemStream::Q_CMemStream(std::span<const uint8_t> data, uint32_t rateLimit)
    : data_(data), rateLimit_(std::max(rateLimit, 1u)), startTime_(WinApi().timeGetTime()) {}

HRESULT Q_CMemStream::SetPointer(int64_t position) {
    // The position just past the last byte is allowed; a read there gives 0 bytes.
    if (position < 0 || position > std::ssize(data_)) return S_FALSE;
    position_ = position;
    return S_OK;
}

HRESULT Q_CMemStream::Read(BYTE* buffer, DWORD count, BOOL, DWORD* read) {
    const LibLockGuard guard(lock_);
    *read = static_cast<DWORD>(std::min<size_t>(count, data_.size() - position_));
    if (rateLimit_ != noLimit) {
        // Kilobytes a second are bytes a millisecond, so the division gives the time when the last
        // byte is due. At a limit of 100, a read ending at byte 50,000 is due after 500 ms; at an
        // age of 300 it sleeps for 200.
        const int64_t early = static_cast<int64_t>((position_ + *read) / rateLimit_) - Age();
        if (early > 0) SleepLibThread(static_cast<int>(early));
    }
    std::copy_n(data_.begin() + position_, *read, buffer);
    position_ += *read;
    return S_OK;
}

int64_t Q_CMemStream::Size(int64_t* available) {
    const uint64_t come = rateLimit_ == noLimit ? data_.size() : uint64_t{Age()} * rateLimit_;
    if (available) *available = static_cast<int64_t>(std::min<uint64_t>(data_.size(), come));
    return std::ssize(data_);
}

// Unsigned, so it stays right when the timer wraps: from 0xFFFFFFF0 to 0x10 are 32 ms.
uint32_t Q_CMemStream::Age() const { return WinApi().timeGetTime() - startTime_; }

std::unique_ptr<Q_CMemStream> CreateMemStream(std::span<const uint8_t> data, uint32_t rateLimit) {
    return std::unique_ptr<Q_CMemStream>(new (std::nothrow) Q_CMemStream(data, rateLimit));
}

Q_CMemReader* CreateMemReader(Q_CMemStream& stream, const AM_MEDIA_TYPE& type) {
    return new (std::nothrow) Q_CMemReader(stream, type);
}

}  // namespace qz
