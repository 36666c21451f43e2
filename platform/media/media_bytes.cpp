/*
 * Reads media bytes from a file handle or from a Media Foundation byte stream behind one
 * interface. The file reader owns its handle and closes it; the stream reader holds a reference.
 * Both turn failures into -1 or false. Stream packets are read by an asynchronous call whose
 * callback wakes the waiting caller.
 */
#include "media_bytes.h"

#include "files.h"
#include "single_interface.h"
#include "waits.h"

namespace win {

namespace {

class FileBytes : public MediaBytes {
public:
    explicit FileBytes(HANDLE file) : file_(file) {}
    ~FileBytes() override { CloseHandle(file_); }

    int64_t Length() override {
        int64_t size = 0;
        return GetFileSizeEx(file_, &size) ? size : -1;
    }
    bool Seek(int64_t position) override { return SetFilePointerEx(file_, position, nullptr, FILE_BEGIN); }
    int Read(std::span<BYTE> buffer) override {
        // At the end of a file ReadFile succeeds with no bytes, which gives 0 and not -1.
        DWORD read = 0;
        return ReadFile(file_, buffer.data(), buffer.size(), &read, nullptr) ? static_cast<int>(read) : -1;
    }

private:
    const HANDLE file_;
};

struct ReadCallback : SingleInterface<IMFAsyncCallback> {
    explicit ReadCallback(IMFByteStream& stream) : stream(stream) {}
    HRESULT Invoke(IMFAsyncResult* result) override {
        // Size and outcome are stored before the signal, so the waiter finds them complete.
        outcome = stream.EndRead(result, &size);
        done.Set(true);
        return S_OK;
    }

    IMFByteStream& stream;
    HRESULT outcome = E_FAIL;
    DWORD size = 0;
    Signal done;
};

class StreamBytes : public MediaBytes {
public:
    explicit StreamBytes(IMFByteStream& stream) : stream_(stream) { stream_.AddRef(); }
    ~StreamBytes() override { stream_.Release(); }

    int64_t Length() override {
        uint64_t length = 0;
        return FAILED(stream_.GetLength(&length)) ? -1 : static_cast<int64_t>(length);
    }
    bool Seek(int64_t position) override { return !FAILED(stream_.SetCurrentPosition(position)); }
    int Read(std::span<BYTE> buffer) override {
        DWORD read = 0;
        return FAILED(stream_.Read(buffer.data(), buffer.size(), &read)) ? -1 : static_cast<int>(read);
    }
    int ReadPackets(std::span<BYTE> buffer) override {
        auto* callback = new ReadCallback(stream_);
        const bool hasBegun = !FAILED(stream_.BeginRead(buffer.data(), buffer.size(), callback, nullptr));
        // The caller's buffer must stay valid until the read has ended, so this waits without a
        // limit. When BeginRead fails no callback is due, and waiting would never end.
        if (hasBegun) callback->done.Wait(INFINITE);
        const int read = hasBegun && !FAILED(callback->outcome) ? static_cast<int>(callback->size) : -1;
        // Gives up the creator's reference; the stream may still hold its own.
        callback->Release();
        return read;
    }

private:
    IMFByteStream& stream_;
};

}  // namespace

std::unique_ptr<MediaBytes> OpenFileBytes(const char16_t* path) {
    const HANDLE file =
        CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
    return file == INVALID_HANDLE_VALUE ? nullptr : std::make_unique<FileBytes>(file);
}

std::unique_ptr<MediaBytes> OpenStreamBytes(IMFByteStream& stream) { return std::make_unique<StreamBytes>(stream); }

}  // namespace win
