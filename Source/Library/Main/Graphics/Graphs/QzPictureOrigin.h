#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "QzBaseImage.h"

// Where the pictures of graphs come from.
namespace qz {

struct GraphPicture {
    BaseImage image;
    BaseImage alphaImage;  // of the same size, or empty; its red part is the alpha of the picture

    const BaseImage* Alpha() const { return alphaImage.pixels ? &alphaImage : nullptr; }
    RECT Whole() const { return {0, 0, image.width, image.height}; }
};

// A file, the bytes of one, or a picture that needs no decoding.
struct PictureOrigin {
    ImageSource source{std::span<const uint8_t>()};
    std::span<const uint8_t> alphaBytes{};  // for a source in memory; may be empty
    const BaseImage* image = nullptr;       // if given, `source` is ignored
    const BaseImage* alphaImage = nullptr;
    bool loadAlphaFile = false;  // for a source that is a file
    bool mirror = false;
    std::shared_ptr<const void> storage{};  // holds what the members point to; null while that is the caller's

    bool IsFile() const { return !image && !source.fromMemory; }
};

// A copy of the origin that depends on neither the caller's memory nor the current directory. Nothing, with a line in
// the log, when memory runs out.
std::optional<PictureOrigin> MakeLastingOrigin(const PictureOrigin& origin);

// Nothing when it can't be read, and for an alpha picture of another size. It may borrow the origin's pixels.
std::optional<GraphPicture> LoadGraphPicture(const PictureOrigin& origin);

}  // namespace qz
