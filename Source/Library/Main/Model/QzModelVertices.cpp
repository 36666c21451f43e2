/*
 * Turns the triangle lists of a mesh into vertex bytes, in two ways. WriteListVertices fills in
 * the fields that a layout has, with bone numbers and weights for a shader to skin with.
 * SkinListVertices blends the bone matrices on the processor and writes only positions and
 * normals. Both take their positions from the list, or from the shape vertices when there are
 * some, and both step through the destination by a stride, so the caller must provide room for
 * every vertex of the list.
 */
#include "QzModelVertices.h"

#include <cstring>

#include "QzDeviceVertices.h"

namespace qz {

namespace {

constexpr int bonesPerSet = 4, rowsPerMatrix = 3;

// An offset of -1 marks a field that the layout lacks, so callers needn't test for it. The copy
// goes byte by byte because a field may lie at any offset.
template <class Field>
void Put(uint8_t* vertex, int offset, const Field& field) {
    if (offset >= 0) std::memcpy(vertex + offset, &field, sizeof field);
}

// The two sources are indexed differently: the list's vertices by their place in the list, the
// shaped ones by the mesh vertex that this place stands for.
const Vector& GetRestPosition(const ModelTriangleList& list, size_t vertex,
                              std::span<const PointWithNormal> shapeVertices) {
    return (shapeVertices.empty() ? list.vertices[vertex] : shapeVertices[list.meshVertices[vertex]]).position;
}

// The weights lie in rows of equal length: with four per vertex, vertex 2 has entries 8 to 11. A
// rigid list has a row length of 0, which gives an empty span.
std::span<const BoneWeight> GetWeights(const ModelTriangleList& list, size_t vertex) {
    return std::span(list.weights).subspan(vertex * list.weightsPerVertex, list.weightsPerVertex);
}

// A shader finds a bone by the first of its rows.
void PutBones(uint8_t* vertex, const ModelVertexLayout& layout, std::span<const BoneWeight> weights, int firstMatrix) {
    static constexpr BoneWeight ofRigidVertex[bonesPerSet] = {{0, 1}};
    if (weights.empty()) weights = ofRigidVertex;
    for (int set = 0; set < 2 && layout.boneIndices[set] >= 0; ++set) {
        for (int i = 0; i < bonesPerSet; ++i) {
            const auto [bone, weight] = weights[set * bonesPerSet + i];
            // With 10 as the first matrix, bone 2 starts at row (10 + 2) * 3 = 36. The result has
            // to fit a byte, so the sum in brackets may be 85 at most.
            vertex[layout.boneIndices[set] + i] = static_cast<uint8_t>((firstMatrix + bone) * rowsPerMatrix);
            Put(vertex, layout.boneWeights[set] + i * static_cast<int>(sizeof weight), weight);
        }
    }
}

// Needs at least one weight, so rigid lists must not come here. The weights are used as they are,
// without being brought to a sum of 1: entries 4 and 8 with weights 0.75 and 0.25 give 5.
template <class Number>
Matrix3x4<Number> BlendMatrices(const ModelFrame& frame, const ModelTriangleList& list,
                                std::span<const BoneWeight> weights) {
    const auto matrixOf = [&](int bone) -> const Matrix3x4<Number>& {
        // Free bones number the frame's matrices directly; the others go through the list's own
        // table.
        return frame.matrices[list.kind == VertexKind::FreeBones ? bone : list.bones[bone]]->As<Number>();
    };
    // A full first weight settles the vertex, so the rest of the row isn't read.
    if (weights[0].weight == 1) return matrixOf(weights[0].bone);
    Matrix3x4<Number> sum{{}};
    for (const auto [bone, weight] : weights) {
        // Rows of free bones can be shorter than the list's row length, and -1 marks where they
        // end.
        if (bone < 0) break;
        if (weight == 0) continue;
        const Matrix3x4<Number>& matrix = matrixOf(bone);
        for (int row = 0; row < rowsPerMatrix; ++row) {
            for (int column = 0; column < 4; ++column) sum[row][column] += weight * matrix[row][column];
        }
    }
    return sum;
}

template <class Number>
void Skin(const ModelMesh& mesh, const ModelTriangleList& list, uint8_t* vertex, int stride) {
    for (size_t i = 0; i < list.vertices.size(); ++i, vertex += stride) {
        PointWithNormal point{GetRestPosition(list, i, mesh.shapeVertices), list.vertices[i].normal};
        if (list.kind != VertexKind::Rigid) {
            const Matrix3x4<Number> matrix = BlendMatrices<Number>(*mesh.frame, list, GetWeights(list, i));
            point = {matrix.TransformPoint(point.position), matrix.TransformDirection(point.normal)};
        }
        // Position and normal go in as one block at the start, so the stride must be at least its
        // size. Bytes after it in the vertex stay as they were.
        Put(vertex, 0, point);
    }
}

}  // namespace

int CountWeightSets(const ModelBase& base, const ModelTriangleList& list) {
    // The flag becomes the count: 1 when the base replicates, because each instance then needs a
    // matrix even for rigid vertices, else 0.
    if (list.kind == VertexKind::Rigid) return base.replicates;
    return list.kind == VertexKind::FreeBones ? 0 : list.weightsPerVertex / bonesPerSet;
}

void WriteListVertices(const ModelTriangleList& list, const ModelVertexLayout& layout, uint8_t* vertex, int firstMatrix,
                       std::span<const PointWithNormal> shapeVertices) {
    const ModelBaseMesh& mesh = *list.mesh;
    const auto ordered = [&](uint32_t color) { return layout.redFirst ? SwapRedAndBlue(color) : color; };
    for (size_t i = 0; i < list.vertices.size(); ++i, vertex += layout.stride) {
        const ModelMeshVertex& source = mesh.vertices[list.meshVertices[i]];
        const ModelNormal& normal = mesh.frame->normals[source.normal];
        Put(vertex, 0, GetRestPosition(list, i, shapeVertices));
        Put(vertex, layout.normal, normal.normal);
        Put(vertex, layout.tangent, normal.tangent);
        Put(vertex, layout.binormal, normal.binormal);
        Put(vertex, layout.diffuse, ordered(source.diffuse));
        Put(vertex, layout.specular, ordered(source.specular));
        for (int slot = 0; slot < layout.coordinateCount; ++slot) {
            // In a mesh with two sets, slot 1 takes the second set and slot 2 the first again.
            const auto [u, v] =
                mesh.coordinateSets == 0 ? PointF() : source.coordinates[slot < mesh.coordinateSets ? slot : 0];
            const float coordinate[] = {u, v, 1, 1};
            Put(vertex, layout.coordinates + slot * static_cast<int>(sizeof coordinate), coordinate);
        }
        PutBones(vertex, layout, GetWeights(list, i), firstMatrix);
    }
}

// The setting picks the number type for blending and transforming; the vertices written have the
// same format either way.
void SkinListVertices(const ModelMesh& mesh, const ModelTriangleList& list, uint8_t* destination, int stride) {
    (modelSettings.doublePrecision ? Skin<double> : Skin<float>)(mesh, list, destination, stride);
}

}  // namespace qz
