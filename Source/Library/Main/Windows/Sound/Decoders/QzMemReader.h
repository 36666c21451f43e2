#pragma once

#include "QzThread.h"
#include "dshow_classes.h"

// A file in memory, as the source of a filter graph.
namespace qz {

class Q_CMemStream final : public win::CAsyncStream {
public:
    static constexpr uint32_t noLimit = 0xFFFFFFFF;

    // The data stays the caller's. With a limit it comes no faster than so many kilobytes a second.
    Q_CMemStream(std::span<const uint8_t> data, uint32_t rateLimit);

    win::HRESULT SetPointer(int64_t position) override;  // S_FALSE for one outside the data
    win::HRESULT Read(win::BYTE* buffer, win::DWORD count, win::BOOL aligned, win::DWORD* read) override;
    int64_t Size(int64_t* available) override;
    win::DWORD Alignment() override { return 1; }
    void Lock() override { lock_.Lock(); }
    void Unlock() override { lock_.Unlock(); }

private:
    uint32_t Age() const;  // in milliseconds

    LibCriticalSection lock_;
    const std::span<const uint8_t> data_;
    size_t position_ = 0;
    const uint32_t rateLimit_, startTime_;
};

class Q_CMemReader final : public win::CAsyncReader {
public:
    using CAsyncReader::CAsyncReader;
};

// Each gives null when memory runs out. The stream must outlive the reader, which has one reference.
std::unique_ptr<Q_CMemStream> CreateMemStream(std::span<const uint8_t> data,
                                              uint32_t rateLimit = Q_CMemStream::noLimit);
Q_CMemReader* CreateMemReader(Q_CMemStream& stream, const win::AM_MEDIA_TYPE& type);

}  // namespace qz
