/*
 * Holds a movie's current frame and hands it to the movie's callback. One of the Create functions
 * fixes the form, planes or an image of colours, and Take and Deliver follow that choice, so it
 * has to come first. Take copies a frame in and marks it as undelivered; Deliver passes it on
 * once, uploading planes to graphs beforehand. The packing functions keep a YUV frame in a single
 * block, for storage outside a picture.
 */
#include "QzMoviePicture.h"

#include <cstring>

#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzImageReaders.h"

namespace qz {

bool CanShowPlanes(int width, int height) {
    constexpr int leastShaderModel = 200;
    // Plane graphs are made undivided, so the longer side has to fit into one texture.
    return backEnd->QueryShaderModel() >= leastShaderModel &&
           std::max(width, height) <= graphicsSystem.device.maximumTextureSize;
}

void PackPlanes(const YuvPicture& frame, uint8_t* block) {
    YuvPictureToPlanes(frame, block, block + frame.width * frame.height, 2 * frame.chromaWidth);
}

YuvPicture ViewPackedPlanes(const uint8_t* block, SIZE size, SIZE chroma) {
    // U and V alternate, so both have a step of 2 and V starts one byte after U. For 640x480 with
    // chrominance of 320x240, the pairs start at byte 307200 in rows of 640 bytes, and the block
    // ends at 460800.
    const uint8_t* pairs = block + size.cx * size.cy;
    return {{block, size.cx}, {pairs, 2 * chroma.cx, 2}, {pairs + 1, 2 * chroma.cx, 2}, size.cx, size.cy, chroma.cx,
            chroma.cy};
}

MoviePicture::Plane::~Plane() { DeleteGraphHandle(graph); }

bool MoviePicture::Plane::Create(SIZE size, int channels) {
    ColorFormat format;
    SetupColorFormatFromMasks(format, 0, 0, 0, 0, 0, channels, 8);
    auto image = NewImage(format, size.cx, size.cy);
    if (image) samples = *std::move(image);
    return image.has_value();
}

bool MoviePicture::Plane::Upload() {
    if (graph < 0) {
        const GraphCreateSettings settings{
            .colorBits = 32, .channelCount = samples.format.channelCount, .channelBits = 8, .undivided = true};
        graph = MakeGraphWithSettings(settings, samples.width, samples.height);
        SetGraphLibraryOwned(graph, true);
        // The address of `graph` is registered here, so a Plane must stay where it is in memory;
        // its copy operations are deleted.
        SetHandleDeletedFlagAddress(graph, &graph);
    }
    return TransferBaseImageToGraph({0, 0, samples.width, samples.height}, 0, 0, graph, samples) == 0;
}

bool MoviePicture::CreateForYuv(SIZE size, SIZE chroma, bool mayUsePlanes) {
    format_ = {.width = size.cx, .height = size.cy, .hasPlanes = mayUsePlanes && CanShowPlanes(size.cx, size.cy)};
    if (format_.hasPlanes) return yPlane_.Create(size, 1) && uvPlane_.Create(chroma, 2);
    return CreateBaseImageXRGB8(size.cx, size.cy, image_) == 0;
}

bool MoviePicture::CreateForColors(SIZE size, const ColorFormat& format) {
    // A format with a palette is reported as having no alpha, whatever HasAlpha says.
    format_ = {.width = size.cx, .height = size.cy, .hasAlpha = format.HasAlpha() && !format.HasPalette()};
    return CreateBaseImageWithFormat(size.cx, size.cy, format, image_) == 0;
}

void MoviePicture::Take(const YuvPicture& frame) {
    if (format_.hasPlanes) {
        YuvPictureToPlanes(frame, yPlane_.samples.Row(0), uvPlane_.samples.Row(0), uvPlane_.samples.pitch);
    } else {
        YuvPictureToImage(frame, YuvRange::Video, image_);
    }
    hasFrame_ = true;
    delivered_ = false;
}

void MoviePicture::Take(const BaseImage& frame) {
    for (int y = 0; y < frame.height; ++y) {
        // Rows are copied one by one because the two images may differ in pitch.
        std::memcpy(image_.Row(y), frame.Row(y), frame.width * frame.format.bytesPerPixel);
    }
    hasFrame_ = true;
    delivered_ = false;
}

void MoviePicture::Deliver(const MovieFrameCallback& callback) {
    // A graph that is missing has to be made anew and starts without the frame, so even a
    // delivered frame goes out again.
    if (format_.hasPlanes && (yPlane_.graph < 0 || uvPlane_.graph < 0)) Invalidate();
    if (!hasFrame_ || delivered_) return;
    if (!format_.hasPlanes) {
        delivered_ = callback({.image = &image_});
    } else if (yPlane_.Upload() && uvPlane_.Upload()) {
        // When the callback gives false or an upload fails, the frame stays undelivered and the
        // next call tries again.
        delivered_ = callback({.yPlaneGraph = yPlane_.graph, .uvPlaneGraph = uvPlane_.graph});
    }
}

}  // namespace qz
