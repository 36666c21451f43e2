#pragma once

#include <memory>
#include <span>

#include "mfapi.h"

namespace win {

// The bytes of a media file, wherever they lie.
class MediaBytes {
public:
    virtual ~MediaBytes() = default;

    virtual int64_t Length() = 0;  // negative on a failure
    virtual bool Seek(int64_t position) = 0;
    virtual int Read(std::span<BYTE> buffer) = 0;  // how many were read: 0 at the end, negative on a failure
    virtual int ReadPackets(std::span<BYTE> buffer) { return Read(buffer); }  // the same, once the headers are known
};

std::unique_ptr<MediaBytes> OpenFileBytes(const char16_t* path);  // null when there is no such file
// The result holds a reference to the stream, and reads packets through its asynchronous reads.
std::unique_ptr<MediaBytes> OpenStreamBytes(IMFByteStream& stream);

}  // namespace win
