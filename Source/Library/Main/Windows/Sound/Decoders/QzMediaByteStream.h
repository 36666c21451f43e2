#pragma once

#include "QzComPtr.h"
#include "QzStream.h"
#include "QzThread.h"

namespace qz {

// Hands the bytes of a sound file to Media Foundation. A thread of its own does the asynchronous reads. While one is
// pending, further reads fail and seeks move nothing.
class Q_SoundConvertMFByteStream final : public win::IMFByteStream {
public:
    // With one reference. The source must outlive it.
    static Q_SoundConvertMFByteStream* Create(DataStream& source) { return new Q_SoundConvertMFByteStream(source); }

    win::HRESULT StartReadWorker();

    win::HRESULT QueryInterface(const win::GUID& interfaceId, void** object) override;
    win::DWORD AddRef() override { return ++references_; }
    win::DWORD Release() override;

    win::HRESULT GetCapabilities(win::DWORD* capabilities) override;
    win::HRESULT GetLength(uint64_t* length) override;
    win::HRESULT GetCurrentPosition(uint64_t* position) override;
    win::HRESULT SetCurrentPosition(uint64_t position) override;
    win::HRESULT IsEndOfStream(win::BOOL* isAtEnd) override;
    win::HRESULT Read(win::BYTE* buffer, win::DWORD size, win::DWORD* read) override;
    win::HRESULT BeginRead(win::BYTE* buffer, win::DWORD size, win::IMFAsyncCallback* callback,
                           win::IUnknown* state) override;
    win::HRESULT EndRead(win::IMFAsyncResult* result, win::DWORD* read) override;
    win::HRESULT Seek(win::MFBYTESTREAM_SEEK_ORIGIN origin, int64_t offset, win::DWORD flags,
                      uint64_t* position) override;
    win::HRESULT Close() override;  // stops the thread and waits for it

    win::HRESULT SetLength(uint64_t) override { return win::E_NOTIMPL; }
    win::HRESULT Write(const win::BYTE*, win::DWORD, win::DWORD*) override { return win::E_NOTIMPL; }
    win::HRESULT BeginWrite(const win::BYTE*, win::DWORD, win::IMFAsyncCallback*, win::IUnknown*) override {
        return win::E_NOTIMPL;
    }
    win::HRESULT EndWrite(win::IMFAsyncResult*, win::DWORD*) override { return win::E_NOTIMPL; }
    win::HRESULT Flush() override { return win::E_NOTIMPL; }

private:
    explicit Q_SoundConvertMFByteStream(DataStream& source);
    ~Q_SoundConvertMFByteStream() { Close(); }

    static win::DWORD ReadWorker(void* self);
    bool DoPendingRead();

    std::atomic<win::DWORD> references_ = 1;
    const uint64_t length_;
    ComPtr<win::IMFAttributes> attributes_;
    win::HANDLE worker_ = nullptr, wakeUp_ = nullptr;

    LibCriticalSection lock_;  // for all that follows
    DataStream& source_;
    ComPtr<win::IMFAsyncResult> pending_;
    std::span<uint8_t> pendingBuffer_;
    win::DWORD bytesRead_ = 0;
    bool stopRequested_ = false;
};

}  // namespace qz
