/*
 * Builds the buffers of model bases and checks which lists share a group, which are refused and
 * what is left when a creation fails. The ModelRecords tests read only what Build notes in the
 * base, some with lists blown up to sizes at the limits. The ModelBuffers tests also draw, and
 * they count on each group having one vertex buffer and one index buffer.
 */
#include <gmock/gmock.h>

#include <functional>

#include "ModelTest.h"
#include "QzASyncLoad.h"
#include "QzD3D11Model.h"

// How lists are packed into buffers, and what happens when that fails.
namespace {

using namespace qz;
using enum VertexKind;

// Changes only sizes, so that limits can be tried without real geometry. The outline indices go,
// so that the list brings just the given number of indices.
void Inflate(ModelTriangleList& list, int vertices, int indices = 6) {
    list.vertices.resize(vertices);
    list.meshVertices.resize(vertices);
    list.weights.resize(vertices * list.weightsPerVertex);
    list.indices.resize(indices);
    list.outlineIndices.clear();
}

// Here 8 + 393,207 = 393,215 vertices share a group, and one more starts another. Of the indices,
// 6 + 786,425 = 786,431 still fit, but not 6 more. A list of 400,000 vertices gets a group to
// itself, and one without indices gets none.
TEST_F(ModelRecords, ListsShareAGroupUpToItsLimits) {
    struct Size {
        int vertices, indices;
    };
    const struct {
        std::vector<Size> lists;
        std::vector<int> groups;  // -1: none
    } cases[] = {
        {{{8, 6}, {393207, 6}}, {0, 0}},
        {{{8, 6}, {393208, 6}}, {0, 1}},
        {{{8, 6}, {8, 786425}, {8, 6}}, {0, 0, 1}},
        {{{400000, 6}, {8, 6}, {8, 6}}, {0, 1, 1}},
        {{{8, 0}}, {-1}},
    };
    for (const auto& c : cases) {
        const TestModel test({.meshes = {{std::vector<TestQuad>(c.lists.size())}}});
        for (size_t i = 0; i < c.lists.size(); ++i)
            Inflate(test.base.lists[i], c.lists[i].vertices, c.lists[i].indices);
        ASSERT_EQ(test.Build(), 0) << &c - cases;
        // For the list without a group, -1 + 1 gives the expected 0 groups.
        ASSERT_EQ(test.base.groups.size(), c.groups.back() + 1) << &c - cases;
        for (size_t i = 0; i < c.lists.size(); ++i) {
            EXPECT_EQ(test.base.lists[i].group, c.groups[i] < 0 ? nullptr : test.base.groups[c.groups[i]].get());
        }
        DeleteAllModels();
        DeleteAllModelBases();
    }
}

TEST_F(ModelRecords, EachLayoutHasItsGroupAndItsStride) {
    const TestQuad hung{.weights = {{0, 1}}};
    const TestModel test(
        {.meshes = {{}, {{hung}, FourBones}, {{hung}, FreeBones}, {{hung}, EightBones, 0, 1}}, .bones = 1});
    test.base.materials[1].normalMap = 0;
    ASSERT_EQ(test.Build(), 0);
    std::vector<int> strides;
    for (const auto& group : test.base.groups) strides.push_back(group->layout.stride);
    EXPECT_THAT(strides, testing::ElementsAre(64, 84, GetModelVertexStrideD3D11(true, 2)));
    EXPECT_EQ(strides[2], 128);
    const ModelTriangleList& free = test.base.lists[2];
    // Free bones share the plain layout, so this list follows list 0 in the first group: after its
    // 8 vertices and its 6 triangle and 6 outline indices. Its own outline starts 6 later, at 18.
    EXPECT_EQ(std::tuple(free.startVertex, free.startIndex, free.outlineStartIndex), std::tuple(8, 12, 18));
}

// Replicas times bones may come to 54: 54 without bones, or 18 * 3. Replicas times vertices may
// come to 2 * 32,768 = 65,536. A list with a shape is refused, and so is a count of 0.
TEST_F(ModelRecords, ReplicasThatNoDrawCouldShowAreRefused) {
    const struct {
        int replicas, bones, vertices;
        bool shape;
        int result;
    } cases[] = {{0, 0, 8, false, -1},  {54, 0, 8, false, 0},    {55, 0, 8, false, -1},    {18, 3, 8, false, 0},
                 {19, 3, 8, false, -1}, {2, 0, 32768, false, 0}, {2, 0, 32769, false, -1}, {2, 0, 8, true, -1}};
    for (const auto& c : cases) {
        TestModelPlan plan{.bones = c.bones, .replicas = 1};
        for (int bone = 0; bone < c.bones; ++bone) plan.meshes[0].quads[0].weights.push_back({bone, 0.3f});
        if (c.bones > 0) plan.meshes[0].kind = FourBones;
        if (c.shape) plan.meshes[0].shape.emplace();
        const TestModel test(plan);
        test.base.lists[0].replicaCount = c.replicas;
        Inflate(test.base.lists[0], c.vertices);
        EXPECT_EQ(test.Build(), c.result) << &c - cases;
    }
}

class ModelBuffers : public ModelTest {};
INSTANTIATE_TEST_SUITE_P(On, ModelBuffers, fastDevices, testing::PrintToStringParamName());

TEST_P(ModelBuffers, EachCreationFailsInTurnAndLeavesNothing) {
    const TestModel test(
        {.meshes = {{.shape = Vector{}}, {{{32, 8, 48, 24, 0, 0xFFFFFFFF, {{0, 1}}}}, FourBones}}, .bones = 1});
    test.Draw();
    const bool isEleven = api == GraphicsApi::Direct3D11;
    const char* const ofVertices = isEleven ? "ID3D11Device::CreateBuffer" : "IDirect3DDevice9::CreateVertexBuffer";
    const char* const ofIndices = isEleven ? ofVertices : "IDirect3DDevice9::CreateIndexBuffer";
    // Two groups need four buffers. Direct3D 11 makes them by one function, so calls 1 to 4 fail
    // in turn; Direct3D 9 has a function for each kind, which gives 1, 1, 2, 2.
    const std::pair<const char*, int> calls[] = {
        {ofVertices, 1}, {ofIndices, 1 + isEleven}, {ofVertices, 2 + isEleven}, {ofIndices, 2 + 2 * isEleven}};
    for (const auto& [function, call] : calls) {
        ASSERT_EQ(ReleaseModelBaseVertexBuffers(test.base.handle), 0);
        const int objects = win::testing::CountGraphics().liveObjects;
        win::testing::FailCall(function, call);
        EXPECT_EQ(test.Build(), -1) << function << call;
        // The buffers made before the failing one must have been released again.
        EXPECT_EQ(win::testing::CountGraphics().liveObjects, objects);
        EXPECT_TRUE(!test.base.built && test.base.groups.empty() && !test.base.lists[0].group);

        // Only Direct3D 9 can draw from memory.
        ClearDrawTarget();
        // Filled by hand, since test.Draw() would build the buffers again.
        PendingModelSlot = &test.model;
        EXPECT_TRUE(IsNear(PixelAt(40, 16), isEleven ? black : litWhite));
    }

    // The creation right after those of the two groups: the 3rd vertex buffer in Direct3D 9, the
    // 5th buffer of all in Direct3D 11. It is the one for the shape.
    win::testing::FailCall(ofVertices, 3 + 2 * isEleven);
    test.Draw();
    EXPECT_TRUE(IsNear(PixelAt(16, 16), litWhite)) << "without a buffer for its shapes, from the group";
    EXPECT_FALSE(test.model.meshes[0].slots[0].shapeBuffer);
    EXPECT_EQ(CreateModelInstanceVertexBuffers(test.model.handle), 0);
    EXPECT_TRUE(test.model.meshes[0].slots[0].shapeBuffer);

    for (const auto operation :
         {ReleaseModelBaseVertexBuffers, CreateModelInstanceVertexBuffers, ReleaseModelInstanceVertexBuffers}) {
        EXPECT_EQ(operation(-1), -1);
    }
    // A valid handle, but of a model and not of a base.
    EXPECT_EQ(CreateModelBaseVertexBuffers(test.model.handle), -1);
}

TEST_P(ModelBuffers, ALoaderThreadBuildsThroughTheMainThread) {
    const TestModel test({.meshes = {{.shape = Vector{}}}});
    ASSERT_GE(AddAsyncLoadJob(test.base.handle, [&] { return test.Build(); }), 0);
    // Read right after the job was queued, so the job must be done by the time the lookup returns.
    ASSERT_TRUE(LookupModelBase(test.base.handle)->built);
    PendingModelSlot = &test.model;
    EXPECT_TRUE(IsNear(PixelAt(16, 16), litWhite));
}

}  // namespace
