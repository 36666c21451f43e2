#include "QzGraph.h"

// Soft images: pictures under a handle that stay in the processor's memory.
namespace qz {

namespace {
constexpr int maximumSoftImages = 8192;
}

int RegisterSoftImageType() { return RegisterHandleType<SoftImageRecord>(maximumSoftImages, u"SoftImage"); }
int UnregisterSoftImageType() { return UnregisterHandleType(HandleType::SoftImage); }

int MakeSoftImageXRGB8(int width, int height) {
    BaseImage image;
    if (CreateBaseImageXRGB8(width, height, image) < 0) return -1;
    SoftImageRecord* record = FindHandleRecord<SoftImageRecord>(NewHandle(HandleType::SoftImage));
    if (!record) return -1;
    record->image = std::move(image);
    return record->handle;
}

int CaptureDrawTargetToSoftImage(int x1, int y1, int x2, int y2, int softImage) {
    SoftImageRecord* record = FindLoadedRecord<SoftImageRecord>(softImage);
    return record ? CopyDrawTargetToBaseImage(x1, y1, x2, y2, record->image) : -1;
}

int MakeGraphFromSoftImageHandle(int softImage) {
    const SoftImageRecord* record = FindLoadedRecord<SoftImageRecord>(softImage);
    return record ? BuildGraphFromBaseImage(record->image) : -1;
}

int DeleteSoftImageHandle(int softImage) {
    return FindLoadedRecord<SoftImageRecord>(softImage) ? ReleaseHandle(softImage) : -1;
}
int DeleteAllSoftImageHandles() { return ReleaseHandlesOfType(HandleType::SoftImage); }

}  // namespace qz
