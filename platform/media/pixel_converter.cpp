#include "pixel_converter.h"

#include <cstring>

namespace win {

const AVFrame* PixelConverter::Convert(const AVFrame& frame, AVPixelFormat format, SIZE size) {
    const Job job{{frame.width, frame.height}, size, frame.format, format, frame.color_range == AVCOL_RANGE_JPEG};
    const bool rangeFits = format != AV_PIX_FMT_YUV420P || !job.fromFullRange;
    if (job.from == job.to && job.fromFormat == job.toFormat && rangeFits) return &frame;
    if (job != job_ && !Prepare(job)) return nullptr;
    const int rows = av::sws_scale(scaler_.get(), frame.data, frame.linesize, 0, frame.height, converted_->data,
                                   converted_->linesize);
    return rows > 0 ? converted_.get() : nullptr;
}

bool PixelConverter::Prepare(const Job& job) {
    job_ = {};
    if (!av::LoadScaler()) return false;
    scaler_.reset(av::sws_getContext(job.from.cx, job.from.cy, static_cast<AVPixelFormat>(job.fromFormat), job.to.cx,
                                     job.to.cy, static_cast<AVPixelFormat>(job.toFormat),
                                     SWS_BILINEAR | SWS_ACCURATE_RND, nullptr, nullptr, nullptr));
    converted_.reset(av::av_frame_alloc());
    if (!scaler_ || !converted_) return false;
    if (job.fromFullRange) {
        constexpr int unchanged = 1 << 16;
        const int* matrix = av::sws_getCoefficients(SWS_CS_ITU601);
        av::sws_setColorspaceDetails(scaler_.get(), matrix, true, matrix, false, 0, unchanged, unchanged);
    }
    converted_->format = job.toFormat;
    converted_->width = job.to.cx;
    converted_->height = job.to.cy;
    if (av::av_frame_get_buffer(converted_.get(), 0) < 0) return false;
    job_ = job;
    return true;
}

void CopyPlane(const AVFrame& frame, int plane, SIZE bytes, BYTE* to, ptrdiff_t pitch) {
    for (ptrdiff_t y = 0; y < bytes.cy; ++y)
        std::memcpy(to + y * pitch, frame.data[plane] + y * frame.linesize[plane], bytes.cx);
}

}  // namespace win
