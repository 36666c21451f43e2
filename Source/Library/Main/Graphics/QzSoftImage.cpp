#include "QzGraph.h"
#include "QzGraphLoad.h"

namespace qz {

int RegisterSoftImageType() { return RegisterHandleType<SoftImageRecord>(8192, u"SoftImage"); }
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
    if (!record) return -1;
    const BaseImage& image = record->image;
    const int graph = MakeGraphFromBaseImage(image);
    if (graph >= 0) {
        KeepPicture(*LookupGraph(graph)->source, {{0, 0, image.width, image.height}}, image,
                    newGraphSettings.colorKeyTransparency);
    }
    return graph;
}

int DeleteSoftImageHandle(int softImage) {
    return FindLoadedRecord<SoftImageRecord>(softImage) ? ReleaseHandle(softImage) : -1;
}
int DeleteAllSoftImageHandles() { return ReleaseHandlesOfType(HandleType::SoftImage); }

}  // namespace qz
