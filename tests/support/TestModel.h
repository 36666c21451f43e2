/*
 * Fills the library's model records from a short plan, without a model file. MakeBase builds the
 * shared part, with AddQuad and AddWeights filling each triangle list, and MakeModel then builds
 * an instance whose records point into it. Records refer to each other by address, so each array
 * gets its final size before an address in it is taken. Build creates the vertex buffers, Defer
 * leaves the model waiting to be drawn, and Draw also flushes it.
 */
#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "Pixels.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsState.h"
#include "QzModel.h"
#include "QzModelAppearance.h"
#include "QzModelBuffers.h"

// Models of a few rectangles, with their records filled as a loader would.

// A triangle list of its own. It faces the usual camera, for which a unit at depth 0 is a pixel, with y upwards. Its
// first coordinates run from the top left, its second from the top right. Its outline is the same rectangle just behind
// it, turned away, whose normals point to the sides.
struct TestQuad {
    float left = 8, bottom = 8, right = 24, top = 24;
    float z = 0;
    uint32_t color = 0xFFFFFFFF;
    std::vector<qz::BoneWeight> weights;  // by the model's `boneMatrices`
};

struct TestMesh {
    std::vector<TestQuad> quads = {TestQuad()};
    qz::VertexKind kind = qz::VertexKind::Rigid;
    int frame = 0;  // meshes stand in the order of their frames
    int material = 0;
    std::optional<qz::Vector> shape;  // adds one to the frame, which moves the whole mesh by this
};

struct TestModelPlan {
    std::vector<TestMesh> meshes = {TestMesh()};
    std::vector<std::array<uint32_t, 4>> textures;  // 2 x 2, row by row, sampled by points
    // A negative number marks a frame without a parent.
    std::vector<int> parents = {-1};                // of each frame; a parent comes before its children
    int bones = 0;
    int replicas = 0;  // in each list. An instance's block has the bones, and then the frames.
};

inline qz::CompactMatrix MovedBy(float x, float y, float z = 0) { return {{{1, 0, 0, x}, {0, 1, 0, y}, {0, 0, 1, z}}}; }

// Its materials are white and dull. The records may be changed until the first draw builds the buffers.
class TestModel {
public:
    explicit TestModel(const TestModelPlan& plan = {}) : base(MakeBase(plan)), model(MakeModel(base, plan)) {}
    // For a further model on the same base. The plan must have the frames, meshes and bones that
    // the base was made with, since MakeModel looks up parents and materials in it by the base's
    // indices.
    TestModel(qz::ModelBase& shared, const TestModelPlan& plan) : base(shared), model(MakeModel(base, plan)) {}

    int Build() const { return qz::CreateModelBaseVertexBuffers(base.handle); }
    void Defer() const {
        // What was waiting before is flushed before this model takes the slot.
        qz::FlushDrawBatchNow();
        Build();
        qz::PendingModelSlot = &model;
    }
    void Draw() const {
        Defer();
        qz::FlushDrawBatchNow();
    }

    // Stands before `model` because members are initialized in this order, and MakeModel needs the
    // base.
    qz::ModelBase& base;
    qz::Model& model;

private:
    static void AddQuad(qz::ModelBaseFrame& frame, qz::ModelBaseMesh& mesh, qz::ModelTriangleList& list,
                        const TestQuad& quad) {
        for (int i = 0; i < 8; ++i) {
            // The bits of i choose the corner: bit 0 is up, bit 1 right, bit 2 the outline. So 6
            // is the bottom right corner of the outline, 1/8 further back, with the normal (1, -1,
            // 0), and 1 is the top left corner of the front, with the normal (0, 0, -1).
            const float right = (i >> 1) & 1, up = i & 1, behind = i >> 2;
            const qz::Vector at{right ? quad.right : quad.left, up ? quad.top : quad.bottom, quad.z + behind / 8};
            const qz::Vector normal{behind * (2 * right - 1), behind * (2 * up - 1), behind - 1};
            // Positions and normals grow together, so one number serves for both. It runs on
            // through all quads of the frame.
            const int number = frame.positions.size();
            // The first position starts the box. Otherwise the box would also take in whatever it
            // held before.
            if (number == 0) frame.minimum = frame.maximum = at;
            for (const auto axis : {&qz::Vector::x, &qz::Vector::y, &qz::Vector::z}) {
                frame.minimum.*axis = std::min(frame.minimum.*axis, at.*axis);
                frame.maximum.*axis = std::max(frame.maximum.*axis, at.*axis);
            }
            frame.positions.push_back(at);
            frame.normals.push_back({normal, {1, 0, 0}, {0, -1, 0}});
            list.vertices.push_back({at, normal});
            list.meshVertices.push_back(mesh.vertices.size());
            mesh.vertices.push_back({number, number, quad.color, 0, {{{right, 1 - up}, {1 - right, 1 - up}}}});
        }
        // Clockwise as the camera sees it, while the outline's triangles run the other way round.
        // The numbers count within the list, which holds just this quad.
        list.indices = {0, 1, 2, 2, 1, 3};
        list.outlineIndices = {4, 6, 5, 6, 7, 5};
    }

    // Frames number the bones backwards, so that no step from a weight to its matrix can be left out unnoticed.
    static void AddWeights(qz::ModelTriangleList& list, std::vector<qz::BoneWeight> weights, int bones) {
        const bool free = list.kind == qz::VertexKind::FreeBones;
        for (qz::BoneWeight& weight : weights) {
            // With 3 bones, bone 0 of the plan becomes 2 here, and MakeModel puts the address of
            // matrix 0 at place 2 of each frame.
            weight.bone = bones - 1 - weight.bone;
            if (free) continue;
            // Except with free bones, a weight names a place in the list's own table of bones, and
            // that table holds the frame's number.
            list.bones.push_back(weight.bone);
            weight.bone = list.bones.size() - 1;
        }
        // Free bones get one entry more than the plan gives, {-1, 1}. For other kinds the count
        // follows from the enumerator's value, 4 for 1 and 8 for 2: missing weights are filled
        // with defaults and surplus ones dropped.
        list.weightsPerVertex = free ? weights.size() + 1 : 4 * static_cast<int>(list.kind);
        weights.resize(list.weightsPerVertex, free ? qz::BoneWeight{-1, 1} : qz::BoneWeight{});
        // Every vertex gets the same weights, those of the outline too, so AddQuad must have
        // filled the list before.
        for (size_t i = 0; i < list.vertices.size(); ++i) {
            list.weights.insert(list.weights.end(), weights.begin(), weights.end());
        }
    }

    static void AddTexture(qz::ModelBase& base, const std::array<uint32_t, 4>& colors) {
        qz::ModelPicture& picture = base.textures.emplace_back().picture;
        qz::BaseImage image = MakeImage(2, 2, 0);
        for (int i = 0; const uint32_t c : colors) {
            qz::SetBaseImagePixel(image, i % 2, i / 2, c >> 16 & 0xFF, c >> 8 & 0xFF, c & 0xFF, c >> 24);
            // One pixel that isn't opaque is enough.
            picture.hasAlpha |= c >> 24 != 0xFF;
            ++i;
        }
        picture.graph = qz::BuildGraphFromBaseImage(image);
    }

    static qz::ModelBase& MakeBase(const TestModelPlan& plan) {
        qz::ModelBase& base = *qz::LookupModelBase(qz::NewHandle(qz::HandleType::ModelBase));
        // Counted beforehand, because the loop below keeps addresses of meshes and lists. Growing
        // past the reserved room would move them.
        size_t lists = 0, materials = 1;
        for (const TestMesh& mesh : plan.meshes) {
            lists += mesh.quads.size();
            materials = std::max<size_t>(materials, mesh.material + 1);
        }
        base.frames.resize(plan.parents.size());
        base.meshes.reserve(plan.meshes.size());
        base.lists.reserve(lists);
        base.materials.resize(materials);
        for (const auto& colors : plan.textures) AddTexture(base, colors);
        base.replicates = plan.replicas > 0;
        // With 2 bones and 3 frames, the frames' matrices start at 2 and an instance has 5.
        base.frameMatrixOffset = plan.bones;
        base.matricesPerInstance = plan.bones + plan.parents.size();

        for (const TestMesh& wanted : plan.meshes) {
            qz::ModelBaseFrame& frame = base.frames[wanted.frame];
            qz::ModelBaseMesh& mesh = base.meshes.emplace_back();
            // Extends the frame's range by this mesh: if it had two, the range now starts two
            // before this one. That holds only while the meshes of a frame are neighbours, hence
            // their order in the plan.
            frame.meshes = {&mesh - frame.meshes.size(), &mesh + 1};
            mesh.frame = &frame;
            mesh.material = &base.materials[wanted.material];
            mesh.coordinateSets = 2;
            for (const TestQuad& quad : wanted.quads) {
                qz::ModelTriangleList& list = base.lists.emplace_back();
                mesh.lists = {&list - mesh.lists.size(), &list + 1};
                list.mesh = &mesh;
                list.kind = wanted.kind;
                list.replicaCount = std::max(plan.replicas, 1);
                AddQuad(frame, mesh, list, quad);
                AddWeights(list, quad.weights, plan.bones);
            }
            if (!wanted.shape) continue;
            mesh.hasShapes = true;
            auto& target = frame.shapes.emplace_back().targets.emplace_back();
            // The mesh's number within the whole base, not within its frame.
            target.mesh = base.meshes.size() - 1;
            // Runs after all quads are added, so that the shape moves every vertex, with the
            // outlines.
            for (int i = 0; i < std::ssize(mesh.vertices); ++i) target.offsets.push_back({i, *wanted.shape});
        }
        return base;
    }

    // Bit 0 is the model's, then come the frames and the meshes.
    static void AddChangeChecks(qz::Model& model) {
        // Bits are one more than frames and meshes together: 31 of these fit in one word, 32 need
        // a second. The words must not move later, as each check keeps the address of its own.
        model.changeWords.resize((model.frames.size() + model.meshes.size()) / 32 + 1);
        int bit = 0;
        const auto add = [&](qz::ModelChangeCheck& check, qz::ModelFrame* above) {
            check = {&model.changeWords[bit / 32], 1u << bit % 32};
            // A holder's set covers the words from its own to that of the last thing below it. For
            // a holder at bit 1 and a check at bit 37 it has two words, with bit 1 in the first
            // and bit 5 in the second. The check must not lie before the holder, so parents are
            // added before their children.
            const auto include = [&](qz::ModelChangeCheck& holder) {
                holder.set.resize(check.word - holder.word + 1);
                holder.set[0] |= holder.mask;
                holder.set.back() |= check.mask;
            };
            for (; above; above = above->parent) include(above->change);
            include(model.change);
            ++bit;
        };
        add(model.change, nullptr);
        for (qz::ModelFrame& frame : model.frames) add(frame.change, frame.parent);
        for (qz::ModelMesh& mesh : model.meshes) add(mesh.change, mesh.frame);
        // Comes last, when the model's set has the bits of all frames and meshes.
        qz::SetModelChangeBits(model.change);
    }

    static qz::Model& MakeModel(qz::ModelBase& base, const TestModelPlan& plan) {
        qz::Model& model = *qz::LookupModel(qz::NewHandle(qz::HandleType::Model));
        model.base = &base;
        ++base.modelCount;
        model.boneMatrices.resize(plan.bones);
        for (const qz::ModelBaseMaterial& material : base.materials) {
            model.materials.push_back({&material, {.parameters = {.diffuse = {1, 1, 1, 1}, .specular = {}}}});
        }
        for (const qz::ModelBaseTexture& texture : base.textures) {
            model.textures.push_back({.base = &texture, .filter = qz::ModelFilter::Point});
        }

        model.frames.resize(base.frames.size());
        qz::ModelFrame* firstAtTop = nullptr;
        // Backwards, since each frame is put in front of its siblings, which so end up in
        // ascending order. With the parents {-1, 0, 0}, frame 2 becomes the first child of frame
        // 0, and then frame 1 takes that place with 2 as its next sibling.
        for (int i = model.frames.size() - 1; i >= 0; --i) {
            qz::ModelFrame& frame = model.frames[i];
            frame.model = &model;
            frame.base = &base.frames[i];
            frame.parent = plan.parents[i] < 0 ? nullptr : &model.frames[plan.parents[i]];
            frame.nextSibling = std::exchange(frame.parent ? frame.parent->firstChild : firstAtTop, &frame);
            frame.shapes.resize(frame.base->shapes.size());
            for (int bone = plan.bones - 1; bone >= 0; --bone) frame.matrices.push_back(&model.boneMatrices[bone]);
        }

        model.meshes.resize(base.meshes.size());
        for (size_t i = 0; i < model.meshes.size(); ++i) {
            qz::ModelMesh& mesh = model.meshes[i];
            mesh.frame = &model.frames[plan.meshes[i].frame];
            mesh.frame->meshes = {&mesh - mesh.frame->meshes.size(), &mesh + 1};
            mesh.base = &base.meshes[i];
            mesh.material = &model.materials[plan.meshes[i].material];
            mesh.slots.resize(mesh.base->lists.size());
        }
        AddChangeChecks(model);
        // For a model that joins a base whose buffers exist already. It needs the slots made
        // above.
        if (base.built) qz::CreateModelInstanceVertexBuffers(model.handle);
        return model;
    }
};
