/*
 * Builds and frees the device buffers that models are drawn from. The triangle lists of a base are
 * sorted into groups by vertex layout; each group is filled in system memory and then handed to
 * the device in one call on the main thread. Models get extra buffers of their own for meshes with
 * shapes, and these depend on the groups, so they are made after the base's and freed when the
 * base's go. Loading may run on another thread, but creating buffers and destroying groups is
 * passed to the main one.
 */
#include "QzModelBuffers.h"

#include <algorithm>

#include "QzASyncLoad.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsState.h"
#include "QzModel.h"
#include "QzModelBackEnd.h"
#include "QzModelVertices.h"

namespace qz {

namespace {

// A group stays below both.
constexpr int groupVertexLimit = 0x60000, groupIndexLimit = 0xC0000;
// How many vertices a 16-bit index can reach, counted from the list's first.
constexpr size_t indexRange = 0x10000;

using Group = ModelVertexBufferGroup;

// Whether the list's vertices are stored once for each instance. Free bones rule that out: the processor skins them.
bool IsReplicated(const ModelBase& base, const ModelTriangleList& list) {
    return base.replicates && list.kind != VertexKind::FreeBones;
}
int CountCopies(const ModelBase& base, const ModelTriangleList& list) {
    return IsReplicated(base, list) ? list.replicaCount : 1;
}
int CountMatrices(const ModelTriangleList& list) {
    return list.kind == VertexKind::Rigid ? 1 : static_cast<int>(list.bones.size());
}

// One list that fails this makes the build of the whole base fail. Each copy needs its own
// matrices, so 4 copies of a list with 10 bones take 40. The copies also share one index range: 20
// copies of 3000 vertices fit into 65536, 22 don't.
bool CanBeDrawn(const ModelBase& base, const ModelTriangleList& list) {
    const int64_t copies = CountCopies(base, list);
    if (copies < 1 || copies * CountMatrices(list) > maximumListMatrices) return false;
    return !IsReplicated(base, list) || (copies * list.vertices.size() <= indexRange && !list.mesh->hasShapes);
}

// The last group of that layout if it has the room, or else a new one.
Group& FindGroup(const ModelBackEnd& device, ModelBase& base, const ModelVertexLayoutKey& key, int vertices,
                 int indices) {
    const auto last =
        std::find_if(base.groups.rbegin(), base.groups.rend(), [&](auto& one) { return one->key == key; });
    // A group with 393000 vertices still takes 215 more, but not 216, which would reach the limit
    // of 393216.
    if (last != base.groups.rend() && (*last)->vertexCount + vertices < groupVertexLimit &&
        (*last)->indexCount + indices < groupIndexLimit) {
        return **last;
    }
    // The base holds its groups by pointer, so the `group` of earlier lists stays valid when more
    // are added.
    return *base.groups.emplace_back(new Group{key, device.DescribeLayout(key)});
}

void GroupLists(const ModelBackEnd& device, ModelBase& base) {
    for (ModelTriangleList& list : base.lists) {
        const std::optional<ModelVertexLayoutKey> key = device.ChooseLayout(base, list);
        const int copies = CountCopies(base, list);
        const int vertices = copies * std::ssize(list.vertices), mainIndices = copies * std::ssize(list.indices);
        const int indices = mainIndices + copies * std::ssize(list.outlineIndices);
        // Such a list keeps a null group, by which the later steps pass it over.
        if (!key || indices == 0) continue;
        Group& group = FindGroup(device, base, *key, vertices, indices);
        list.group = &group;
        // The main indices of all copies come first, then those of the outlines. With 2 copies of
        // 30 main and 12 outline indices in a group that has 100, they start at 100 and 160, and
        // the group ends at 184.
        list.startVertex = group.vertexCount;
        list.startIndex = group.indexCount;
        list.outlineStartIndex = group.indexCount + mainIndices;
        group.vertexCount += vertices;
        group.indexCount += indices;
    }
}

// Only the main thread talks to the device. Null on failure.
template <class Create>
std::unique_ptr<DeviceObject> CreateOnMainThread(Create create) {
    if (IsMainThread()) return create();
    std::unique_ptr<DeviceObject> object;
    // `object` is read right afterwards, so this relies on the request returning only when the
    // call has run.
    RequestMainThreadCall([&] {
        object = create();
        return 0;
    });
    return object;
}

// Relies on the counts and start positions that GroupLists has worked out for all lists; the
// arrays are sized once and each list writes to its own place.
bool FillGroup(ModelBackEnd& device, const ModelBase& base, Group& group) {
    const size_t stride = group.layout.stride;
    std::vector<uint8_t> vertices(group.vertexCount * stride);
    std::vector<uint16_t> indices(group.indexCount);
    for (const ModelTriangleList& list : base.lists) {
        if (list.group != &group) continue;
        for (int copy = 0; copy < CountCopies(base, list); ++copy) {
            const size_t firstVertex = copy * list.vertices.size();
            // The last argument moves each copy on to its own matrices: with 4 per copy, copy 2
            // gets 8.
            WriteListVertices(list, group.layout, vertices.data() + (list.startVertex + firstVertex) * stride,
                              copy * CountMatrices(list));
            // Indices count from the list's startVertex, not from the start of the group. Copy 2
            // of a list with 100 vertices thus adds 200 to each, and CanBeDrawn has made sure that
            // the sum fits 16 bits.
            const auto put = [&](const std::vector<uint16_t>& source, int start) {
                std::ranges::transform(source, indices.begin() + start + copy * source.size(),
                                       [&](uint16_t index) { return static_cast<uint16_t>(index + firstVertex); });
            };
            put(list.indices, list.startIndex);
            put(list.outlineIndices, list.outlineStartIndex);
        }
    }
    group.buffers = CreateOnMainThread([&] { return device.CreateGroupBuffers(group, vertices, indices); });
    return group.buffers != nullptr;
}

// The lists let go of their groups before these are destroyed. Also undoes a build that failed
// halfway.
void RemoveGroups(ModelBase& base) {
    for (ModelTriangleList& list : base.lists) {
        list.group = nullptr;
        list.startVertex = list.startIndex = list.outlineStartIndex = 0;
        FreeTriangleListWorkArrays(list);
    }
    const auto release = [&] {
        base.groups.clear();
        return 0;
    };
    IsMainThread() ? release() : RequestMainThreadCall(release);
}

// Collected first, so that what is done with them runs without the lock of their type.
std::vector<int> ListHandles(HandleType type, const std::function<bool(HandleHeader&)>& wanted = {}) {
    std::vector<int> handles;
    ForEachHandleRecord(type, [&](HandleHeader& record) {
        if (!wanted || wanted(record)) handles.push_back(record.handle);
    });
    return handles;
}

std::vector<int> ListLoadedModels(const ModelBase& base) {
    return ListHandles(HandleType::Model, [&](HandleHeader& record) {
        // The pending loads are tested first, so that `base` is read only from models that have
        // finished loading.
        return record.pendingLoads == 0 && static_cast<Model&>(record).base == &base;
    });
}

}  // namespace

int CreateModelBaseVertexBuffers(int handle, int setUpFlag) {
    ModelBackEnd* device = GetModelBackEnd();
    // Nothing to build counts as success, even before the handle is looked at.
    if (!device || !device->UsesVertexBuffers()) return 0;
    ModelBase* base = LookupModelBase(handle);
    if (!base) return -1;
    if (base->built) return 0;
    base->setUpFlag = setUpFlag;
    // Checked for all lists before any group is made, so there is nothing to undo on this failure.
    if (!std::ranges::all_of(base->lists, [&](const auto& list) { return CanBeDrawn(*base, list); })) return -1;

    GroupLists(*device, *base);
    if (!std::ranges::all_of(base->groups, [&](const auto& group) { return FillGroup(*device, *base, *group); })) {
        RemoveGroups(*base);
        return -1;
    }
    base->built = true;
    // Models made before this point have no shape buffers yet, because those need the groups of
    // their lists.
    for (const int model : ListLoadedModels(*base)) CreateModelInstanceVertexBuffers(model);
    return 0;
}

int ReleaseModelBaseVertexBuffers(int handle) {
    ModelBase* base = LookupModelBase(handle);
    if (!base) return IsModelSystemStarted() ? -1 : 0;
    // The pending draw may still use the buffers that are about to go.
    DrawPendingModel();
    if (!base->built) return 0;
    RemoveGroups(*base);
    base->built = false;
    // The shape buffers were made to the layout of the groups just removed.
    for (const int model : ListLoadedModels(*base)) ReleaseModelInstanceVertexBuffers(model);
    return 0;
}

int CreateModelInstanceVertexBuffers(int handle) {
    ModelBackEnd* device = GetModelBackEnd();
    if (!device) return 0;
    Model* model = LookupModel(handle);
    if (!model) return -1;
    for (ModelMesh& mesh : model->meshes) {
        // Slot i of a mesh belongs to list i of its base mesh.
        for (size_t i = 0; mesh.base->hasShapes && i < mesh.slots.size(); ++i) {
            const ModelTriangleList& list = mesh.base->lists[i];
            std::unique_ptr<DeviceObject>& buffer = mesh.slots[i].shapeBuffer;
            // A buffer that exists is kept, so a repeated call just fills the gaps, also after one
            // that failed midway.
            if (buffer || !list.group || list.kind == VertexKind::FreeBones) continue;
            buffer = CreateOnMainThread([&] { return device->CreateShapeBuffer(*list.group, list.vertices.size()); });
            if (!buffer) return -1;
            // The new buffer has no vertices yet; marking the shapes as changed gets them worked
            // out for it.
            model->shapesChanged = mesh.frame->shapesChanged = true;
        }
    }
    return 0;
}

int ReleaseModelInstanceVertexBuffers(int handle) {
    Model* model = FindHandleRecord<Model>(handle);
    if (!model) return IsModelSystemStarted() ? -1 : 0;
    for (ModelMesh& mesh : model->meshes) {
        for (ModelTriangleListSlot& slot : mesh.slots) slot.shapeBuffer.reset();
    }
    return 0;
}

void FreeTriangleListWorkArrays(ModelTriangleList& list) {
    // Assigning an empty vector gives the memory back, while clear() would keep the capacity.
    list.workVertices = std::vector<uint8_t>();
    list.outlineVertices = std::vector<uint8_t>();
}

int CreateAllModelVertexBuffers() {
    if (!IsModelSystemStarted()) return -1;
    FlushDrawBatchNow();
    // A base that fails doesn't stop the others, and the result stays 0.
    for (const int base : ListHandles(HandleType::ModelBase)) CreateModelBaseVertexBuffers(base);
    return 0;
}

int ReleaseAllModelVertexBuffers() {
    FlushDrawBatchNow();
    for (const int base : ListHandles(HandleType::ModelBase)) ReleaseModelBaseVertexBuffers(base);
    for (const int model : ListHandles(HandleType::Model)) {
        // Models that were still loading were passed over when their bases were released, so each
        // is waited for and handled here.
        WaitHandleAsyncLoad(model);
        ReleaseModelInstanceVertexBuffers(model);
    }
    return 0;
}

}  // namespace qz
