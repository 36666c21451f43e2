#pragma once

#include "QzMoviePicture.h"
#include "QzThread.h"
#include "dshow_classes.h"

namespace qz {

// The end of a movie's filter graph. It keeps the latest frame that the graph's thread has sent, for the main thread:
// as colours, or as planes when it is YUV and the device can convert that.
class Q_CMovieRender final : public win::CBaseVideoRenderer {
public:
    Q_CMovieRender();

    win::HRESULT CheckMediaType(const win::AM_MEDIA_TYPE* type) override;
    win::HRESULT SetMediaType(const win::AM_MEDIA_TYPE* type) override;
    win::HRESULT DoRenderSample(win::IMediaSample* sample) override;  // a sample that is too short fails

    // Makes the picture fit for the frames. False without a media type, and when memory runs out.
    bool CreatePicture(MoviePicture& picture, const MovieLoadParams& params);
    void TakeNewFrame(MoviePicture& picture);  // when one has come since the last time

    struct Format;

private:
    bool AllocateBuffers();
    bool CopyColors(std::span<const uint8_t> sample);
    bool ConvertYuv(std::span<const uint8_t> sample);

    LibCriticalSection lock_;
    const Format* format_ = nullptr;
    SIZE size_, chromaSize_;
    bool bottomUp_ = false, wantsPlanes_ = false;
    ColorFormat colors_;

    BaseImage frame_;
    LibBuffer<uint8_t> planes_;  // Y, then pairs of U and V
    bool hasNewFrame_ = false;
};

Q_CMovieRender* NewMovieRender();  // with one reference; null when memory runs out

}  // namespace qz
