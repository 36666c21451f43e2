/*
 * Presents a DataStream to Media Foundation as a byte stream that can be read and sought.
 * BeginRead stores one request and signals an event; the worker thread fills the buffer and
 * invokes the callback, and EndRead hands over the count and makes room for the next request. The
 * source's position and the request are shared between threads under lock_. StartReadWorker must
 * have succeeded before BeginRead can work.
 */
#include "QzMediaByteStream.h"

#include "QzSoundSource.h"

namespace qz {

using namespace win;

Q_SoundConvertMFByteStream::Q_SoundConvertMFByteStream(DataStream& source)
    : length_(MeasureSoundSource(source)), source_(source) {
    WinApi().MFCreateAttributes(attributes_.Receive(), 0);
}

HRESULT Q_SoundConvertMFByteStream::StartReadWorker() {
    // Resets itself and starts unset: each signal releases one wait, and one given before the
    // worker waits is kept.
    wakeUp_ = WinApi().CreateEventA(nullptr, false, false, nullptr);
    worker_ = wakeUp_ ? WinApi().CreateThread(nullptr, 0, ReadWorker, this, 0, nullptr) : nullptr;
    if (!worker_) Close();
    return worker_ ? S_OK : E_FAIL;
}

HRESULT Q_SoundConvertMFByteStream::Close() {
    if (worker_) {
        {
            const LibLockGuard guard(lock_);
            // Set before the signal, so the woken worker sees it and leaves.
            stopRequested_ = true;
        }
        WinApi().SetEvent(wakeUp_);
        // The worker uses this object's members, so nothing may go before it has ended. Both
        // handles are nulled, which lets the destructor call Close again without effect.
        WinApi().WaitForSingleObject(worker_, INFINITE);
        WinApi().CloseHandle(std::exchange(worker_, nullptr));
    }
    if (wakeUp_) WinApi().CloseHandle(std::exchange(wakeUp_, nullptr));
    return S_OK;
}

HRESULT Q_SoundConvertMFByteStream::QueryInterface(const GUID& interfaceId, void** object) {
    if (!object) return E_INVALIDARG;
    IUnknown* found = nullptr;
    if (interfaceId == IID_IMFByteStream || interfaceId == IID_IUnknown) found = this;
    // A separate object, whose own count is raised. If its creation failed, the answer is
    // E_NOINTERFACE.
    if (interfaceId == IID_IMFAttributes) found = attributes_;
    if (found) found->AddRef();
    *object = found;
    return found ? S_OK : E_NOINTERFACE;
}

DWORD Q_SoundConvertMFByteStream::Release() {
    const DWORD left = --references_;
    if (left == 0) {
        references_ = 1;  // a reference that is taken and given up during the end must not end it again
        delete this;
    }
    return left;
}

HRESULT Q_SoundConvertMFByteStream::GetCapabilities(DWORD* capabilities) {
    *capabilities = MFBYTESTREAM_IS_READABLE | MFBYTESTREAM_IS_SEEKABLE;
    return S_OK;
}

HRESULT Q_SoundConvertMFByteStream::GetLength(uint64_t* length) {
    *length = length_;
    return S_OK;
}

HRESULT Q_SoundConvertMFByteStream::GetCurrentPosition(uint64_t* position) {
    const LibLockGuard guard(lock_);
    *position = source_.Tell();
    return S_OK;
}

HRESULT Q_SoundConvertMFByteStream::SetCurrentPosition(uint64_t position) {
    return Seek(msoBegin, static_cast<int64_t>(position), 0, nullptr);
}

HRESULT Q_SoundConvertMFByteStream::IsEndOfStream(BOOL* isAtEnd) {
    uint64_t position = 0;
    GetCurrentPosition(&position);
    *isAtEnd = position >= length_;
    return S_OK;
}

HRESULT Q_SoundConvertMFByteStream::Seek(MFBYTESTREAM_SEEK_ORIGIN origin, int64_t offset, DWORD, uint64_t* position) {
    if (origin != msoBegin && origin != msoCurrent) return E_INVALIDARG;
    const LibLockGuard guard(lock_);
    if (pending_) return S_OK;
    source_.Seek(offset, origin == msoBegin ? SeekOrigin::Start : SeekOrigin::Current);
    if (position) *position = source_.Tell();
    return S_OK;
}

HRESULT Q_SoundConvertMFByteStream::Read(BYTE* buffer, DWORD size, DWORD* read) {
    const LibLockGuard guard(lock_);
    if (pending_) return E_FAIL;
    // Near the end the count may be less than asked for; that is still S_OK.
    const size_t count = source_.Read(buffer, 1, size);
    if (read) *read = count;
    return S_OK;
}

HRESULT Q_SoundConvertMFByteStream::BeginRead(BYTE* buffer, DWORD size, IMFAsyncCallback* callback, IUnknown* state) {
    const LibLockGuard guard(lock_);
    if (pending_ || !worker_) return E_FAIL;
    const HRESULT result = WinApi().MFCreateAsyncResult(nullptr, callback, state, pending_.Receive());
    if (FAILED(result)) return result;
    pendingBuffer_ = {buffer, size};
    bytesRead_ = 0;
    // The worker may wake at once, but waits for the lock until this method returns.
    WinApi().SetEvent(wakeUp_);
    return S_OK;
}

HRESULT Q_SoundConvertMFByteStream::EndRead(IMFAsyncResult* result, DWORD* read) {
    const LibLockGuard guard(lock_);
    if (!pending_ || result != pending_) return E_FAIL;
    *read = bytesRead_;
    // Until this happens, pending_ blocks every further read.
    pending_.Reset();
    return S_OK;
}

DWORD Q_SoundConvertMFByteStream::ReadWorker(void* self) {
    auto& stream = *static_cast<Q_SoundConvertMFByteStream*>(self);
    while (WinApi().WaitForSingleObject(stream.wakeUp_, INFINITE) == WAIT_OBJECT_0 && stream.DoPendingRead()) continue;
    return 0;
}

bool Q_SoundConvertMFByteStream::DoPendingRead() {
    IMFAsyncResult* result = nullptr;
    {
        const LibLockGuard guard(lock_);
        // Woken without a request, the worker ends as it does on a stop.
        if (stopRequested_ || !pending_) return false;
        bytesRead_ = source_.Read(pendingBuffer_.data(), 1, pendingBuffer_.size());
        result = pending_;
    }
    // Called without the lock, so the EndRead and BeginRead that follow from the callback needn't
    // wait for this thread. pending_ still holds the reference to the result.
    WinApi().MFInvokeCallback(result);
    return true;
}

}  // namespace qz
