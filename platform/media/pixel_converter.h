#pragma once

#include "libav.h"
#include "types.h"

namespace win {

// Brings decoded pictures into one format and size. YUV that it makes has video range.
class PixelConverter {
public:
    // The frame itself when it has that format and size, or else a converted one that is valid until the next call.
    // Null on a failure.
    const AVFrame* Convert(const AVFrame& frame, AVPixelFormat format, SIZE size);

private:
    struct Job {
        SIZE from, to;
        int fromFormat = AV_PIX_FMT_NONE, toFormat = AV_PIX_FMT_NONE;
        bool fromFullRange = false;
        bool operator==(const Job&) const = default;
    };
    bool Prepare(const Job& job);

    Job job_;
    av::Owned<SwsContext> scaler_;
    av::Owned<AVFrame> converted_;
};

// Copies the first bytes of the first rows of a plane. The pitch may be negative.
void CopyPlane(const AVFrame& frame, int plane, SIZE bytes, BYTE* to, ptrdiff_t pitch);

}  // namespace win
