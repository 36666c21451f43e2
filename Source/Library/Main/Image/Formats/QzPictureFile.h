#pragma once

#include <initializer_list>
#include <optional>
#include <string>

#include "QzBaseImage.h"
#include "QzStream.h"

namespace qz {

// A picture on its way to the disk. It is deleted again unless all of it could be written.
class PictureFile {
public:
    explicit PictureFile(const std::u16string& name) : name_(name), file_(name) {}
    ~PictureFile() {
        if (file_.IsOpen()) Finish(false);
    }
    PictureFile(const PictureFile&) = delete;
    PictureFile& operator=(const PictureFile&) = delete;

    bool IsOpen() const { return file_.IsOpen(); }

    // A failure shows again in Finish.
    bool Write(const void* data, size_t size) { return file_.Write(data, size) == 0; }
    void Numbers(int bytesEach, std::initializer_list<uint32_t> values) {
        for (const uint32_t value : values) {
            const uint8_t bytes[4] = {static_cast<uint8_t>(value), static_cast<uint8_t>(value >> 8),
                                      static_cast<uint8_t>(value >> 16), static_cast<uint8_t>(value >> 24)};
            Write(bytes, bytesEach);
        }
    }

    // 0, or -1 when anything failed.
    int Finish(bool complete = true) {
        if (file_.Close() == 0 && complete) return 0;
        DeleteFileByPath(name_);
        return -1;
    }

private:
    std::u16string name_;
    WriteOnlyFile file_;
};

// The image itself, or for one of blocks its expanded copy, which `storage` keeps. Null when it can't be expanded or
// has no pixels.
inline const BaseImage* ImageOfPixels(const BaseImage& image, std::optional<BaseImage>& storage) {
    if (!image.pixels) return nullptr;
    if (image.format.block == BlockFormat::None) return &image;
    storage = ExpandedDxtCopy(image);
    return storage ? &*storage : nullptr;
}

}  // namespace qz
