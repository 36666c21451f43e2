/*
 * Writes a rectangle of a draw target or graph to a picture file in the format that the options
 * choose. The pixels are locked as a view, written straight from it, and unlocked. A whole texture
 * saved as DDS takes another way: copies of all its faces and mip levels are gathered first and
 * then written as one file.
 */
#include <span>
#include <vector>

#include "QzChar.h"
#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzLog.h"

// Draw targets and graphs as picture files.
namespace qz {

namespace {

int WriteImageFile(const std::u16string& path, const BaseImage& image, const ImageFileOptions& options) {
    switch (options.type) {
        case ImageFileType::Bmp:
            return WriteBaseImageBmp(path, image);
        case ImageFileType::Jpeg:
            return WriteBaseImageJpeg(path, image, options.jpegQuality);
        case ImageFileType::Png:
            return WriteBaseImagePng(path, image, options.pngLevel);
        case ImageFileType::Dds:
            return WriteBaseImageDds(path, std::span(&image, 1));
    }
    // Reached for a type that is none of the four above.
    return -1;
}

int SaveTarget(const RenderTarget& target, const RECT& area, const char* path, const ImageFileOptions& options) {
    BaseImage view;
    // Also fails when the area reaches outside the target, and then no file is written.
    if (LockDrawTargetPixels(area, view, &target) < 0) return -1;
    const int result = WriteImageFile(NarrowToWide(path), view, options);
    // The view is valid only up to here, so the file has to be written before. A failed write is
    // unlocked too.
    UnlockDrawTargetPixels();
    return result;
}

// All faces and mip levels of a texture.
int SaveTexture(const GraphRecord& graph, const char* path) {
    const GraphFormat& format = graph.source->format;
    std::vector<BaseImage> images;
    // The images are ordered face by face, and within a face from the largest level down, as a DDS
    // file stores them. A cube map with 3 levels gives 18 images.
    for (int face = 0; face < (format.isCubeMap ? 6 : 1); ++face) {
        for (int level = 0; level < format.mipLevels; ++level) {
            const SIZE size = CalcMipLevelSize(graph.width, graph.height, level);
            const RenderTarget target{graph.handle, face, level};
            BaseImage view;
            if (LockDrawTargetPixels({0, 0, size.cx, size.cy}, view, &target) < 0) return -1;
            // Only one lock can be open at a time, so each surface is copied and unlocked before
            // the next is locked. The unlock also comes before the check, so that a failed copy
            // leaves no lock behind.
            const int result = CloneBaseImage(view, images.emplace_back());
            UnlockDrawTargetPixels();
            if (result < 0) {
                return AddErrorLogTextUtf16(
                    u"描画対象にできるグラフィックハンドル保存処理で使用するメモリの確保に失敗しました\n");
            }
        }
    }
    return WriteBaseImageDds(NarrowToWide(path), images, format.isCubeMap, format.mipLevels);
}

}  // namespace

int SaveDrawTargetToImageFileByName(int x1, int y1, int x2, int y2, const char* path, const ImageFileOptions& options) {
    return SaveTarget(drawState.targets[0], {x1, y1, x2, y2}, path, options);
}

int SaveDrawTargetAsJpeg(int x1, int y1, int x2, int y2, const char* path, int quality) {
    return SaveDrawTargetToImageFileByName(x1, y1, x2, y2, path, {.type = ImageFileType::Jpeg, .jpegQuality = quality});
}

int SaveGraphToImageFileByName(int graph, int x1, int y1, int x2, int y2, const char* path,
                               const ImageFileOptions& options) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record) return -1;
    const RECT area{x1, y1, x2, y2};
    // Must match exactly. A smaller rectangle is saved as a single image, even as DDS.
    const bool whole = area == RECT{0, 0, record->width, record->height};
    if (whole && options.type == ImageFileType::Dds && record->source->format.isTexture) {
        return SaveTexture(*record, path);
    }
    return SaveTarget({.graph = graph}, area, path, options);
}

int SaveGraphAsPng(int graph, int x1, int y1, int x2, int y2, const char* path, int level) {
    return SaveGraphToImageFileByName(graph, x1, y1, x2, y2, path, {.type = ImageFileType::Png, .pngLevel = level});
}

}  // namespace qz
