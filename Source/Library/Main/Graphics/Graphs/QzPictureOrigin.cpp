#include "QzPictureOrigin.h"

#include <algorithm>

#include "QzLog.h"
#include "QzStream.h"

namespace qz {

namespace {

bool CopyBytes(PictureOrigin& origin) {
    const std::span<const uint8_t> bytes = origin.source.memory, alphaBytes = origin.alphaBytes;
    auto copy = AllocLibBuffer<uint8_t>(bytes.size() + alphaBytes.size());
    if (!copy) return false;
    uint8_t* alphaCopy = std::ranges::copy(bytes, copy.get()).out;
    std::ranges::copy(alphaBytes, alphaCopy);
    origin.source.memory = {copy.get(), bytes.size()};
    origin.alphaBytes = {alphaCopy, alphaBytes.size()};
    origin.storage = std::make_shared<LibBuffer<uint8_t>>(std::move(copy));
    return true;
}

bool CopyImages(PictureOrigin& origin) {
    const auto copy = std::make_shared<GraphPicture>();
    if (CloneBaseImage(*origin.image, copy->image) < 0) return false;
    if (origin.alphaImage && CloneBaseImage(*origin.alphaImage, copy->alphaImage) < 0) return false;
    origin.image = &copy->image;
    origin.alphaImage = copy->Alpha();
    origin.storage = copy;
    return true;
}

// A view of the image, or a mirrored copy.
bool TakeImage(const BaseImage& image, bool mirror, BaseImage& taken) {
    if (mirror)
        return CloneBaseImage(image, taken) == 0 && ExpandDxtBaseImage(taken) == 0 &&
               MirrorBaseImageHorizontally(taken) == 0;
    taken = {image.format,    image.width,    image.height, image.pitch, BorrowPixels(image.pixels.get()),
             image.mipLevels, image.cubeFaces};
    return true;
}

bool ReadPicture(const PictureOrigin& origin, GraphPicture& picture) {
    if (origin.image) {
        return TakeImage(*origin.image, origin.mirror, picture.image) &&
               (!origin.alphaImage || TakeImage(*origin.alphaImage, origin.mirror, picture.alphaImage));
    }
    const ImageSource alphaSource(origin.alphaBytes);
    const bool wantsAlpha = origin.IsFile() ? origin.loadAlphaFile : !origin.alphaBytes.empty();
    return LoadImageWithAlphaFile(origin.source, origin.IsFile() ? nullptr : &alphaSource, picture.image,
                                  wantsAlpha ? &picture.alphaImage : nullptr, origin.mirror) >= 0;
}

}  // namespace

std::optional<PictureOrigin> MakeLastingOrigin(const PictureOrigin& origin) {
    PictureOrigin lasting = origin;
    if (origin.storage) return lasting;
    if (origin.IsFile()) {
        lasting.source.fileName = MakeFullPath(origin.source.fileName);
        return lasting;
    }
    if (origin.image ? CopyImages(lasting) : CopyBytes(lasting)) return lasting;
    AddErrorLogTextUtf16(origin.image ? u"転送する基本イメージを保存するメモリ領域の確保に失敗しました\n"
                                      : u"転送する画像データを保存するメモリ領域の確保に失敗しました\n");
    return std::nullopt;
}

std::optional<GraphPicture> LoadGraphPicture(const PictureOrigin& origin) {
    GraphPicture picture;
    if (!ReadPicture(origin, picture)) return std::nullopt;
    const BaseImage* alpha = picture.Alpha();
    if (alpha && (alpha->width != picture.image.width || alpha->height != picture.image.height)) return std::nullopt;
    return picture;
}

}  // namespace qz
