#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "QzGraphicsLight.h"
#include "QzModelMatrix.h"
#include "QzModelPhysics.h"

// The records of 3D models. A base holds what all its models share, and a model its own pose and looks. Records point
// at each other, so their vectors keep their sizes once they are filled.
namespace qz {

inline constexpr int maximumListMatrices = 54;  // what one draw can send
inline constexpr int maximumCoordinateSets = 6;

// Switches for all models.
enum class ModelDrawMode { All, SemiTransparentOnly, OpaqueOnly };
struct ModelSettings {
    bool doublePrecision = false;   // for worlds far from the origin
    bool useUserShaders = false;    // those of the draw state, with its textures
    bool userConstants = false;     // Direct3D 9: the constants of the program's shaders count too
    bool specialPass = false;       // Direct3D 11: draws the normals in view space as colours
    bool perPixelLighting = false;  // also for fewer than four lights
    ModelDrawMode drawMode = ModelDrawMode::All;
};
extern ModelSettings modelSettings;

// Materials and textures.

// Types up to 8 exist; those after the toons are drawn without light.
enum class MaterialType : int { Standard = 0, Toon = 1, SphereToon = 2, FirstUnlit = 3, LastUnlit = 8 };
// How a second texture, a gradation or a sphere map joins the colour so far.
enum class LayerBlend : int { Alpha = 0, Add = 1, Multiply = 2, MultiplyTwice = 3 };
enum class ModelFilter : int { Point = 0, Linear = 1, Anisotropic = 2 };

// In place of a texture's number.
inline constexpr int noTexture = -1;
inline constexpr int steppedGradation = -1, smoothGradation = -2;  // see GetDefaultToonTexture

struct ModelBaseMaterial {
    MaterialType type = MaterialType::Standard;
    int normalMap = noTexture;

    bool HasBump() const { return normalMap >= 0; }
    bool IsToon() const { return type == MaterialType::Toon || type == MaterialType::SphereToon; }
    bool IsUnlit() const { return type >= MaterialType::FirstUnlit && type <= MaterialType::LastUnlit; }
};

// Textures are named by their numbers in the model.
struct ModelMaterial {
    const ModelBaseMaterial* base = nullptr;
    Material colors;  // with the four parameters of its type

    // The second counts only with the first, and on Direct3D 11 not for the unlit types.
    int diffuseTexture = noTexture, secondTexture = noTexture;
    LayerBlend secondBlend = LayerBlend::Alpha;
    int specularMap = noTexture;

    // Toons.
    int diffuseGradation = steppedGradation, specularGradation = steppedGradation, sphereMap = noTexture;
    LayerBlend diffuseGradationBlend = LayerBlend::Alpha, specularGradationBlend = LayerBlend::Alpha;
    LayerBlend sphereBlend = LayerBlend::Alpha;
    float outlineWidth = 0;     // in space
    float outlineDotWidth = 0;  // the least, in pixels
    ColorF outlineColor{0, 0, 0, 1};

    bool testsAlpha = false;
    int alphaFunction = comparison::greater, alphaReference = 0;
    BlendMode blendMode = BlendMode::Alpha;
    int blendParameter = 255;
    std::array<int, 3> addColor{};

    // 0 without a second texture, else 1 + its blend. A blend that doesn't exist counts as the first.
    int SecondTextureKey() const {
        if (diffuseTexture < 0 || secondTexture < 0) return 0;
        return 1 + (secondBlend >= LayerBlend::Alpha && secondBlend <= LayerBlend::MultiplyTwice
                        ? static_cast<int>(secondBlend)
                        : 0);
    }
};

struct ModelPicture {
    int graph = -1;  // -1: there is none
    bool hasAlpha = false;
};
// A picture whose graph is deleted with it.
struct OwnedModelPicture : ModelPicture {
    OwnedModelPicture() = default;
    OwnedModelPicture(OwnedModelPicture&& other) noexcept : ModelPicture(other) { other.graph = -1; }
    ~OwnedModelPicture();
};

struct ModelBaseTexture {
    OwnedModelPicture picture;
    ModelPicture alternative;
    bool lacksImage = false;  // its file wasn't found, and `picture` only stands in
};

// A texture shows the first of these that exists: the user's picture, the reloaded one, the base's alternative, the
// base's own.
struct ModelTexture {
    const ModelBaseTexture* base = nullptr;
    ModelPicture user;
    OwnedModelPicture reloaded;
    bool reloadedLacksImage = false;
    TextureAddress addressU = TextureAddress::Wrap, addressV = TextureAddress::Wrap;
    float scaleU = 1, scaleV = 1;
    ModelFilter filter = ModelFilter::Linear;
};

// Vertex buffers.

struct ModelVertexLayoutKey {
    int weightSets = 0;  // of four bones each: 0 to 2
    bool bump = false;
    int coordinates = 0;
    bool operator==(const ModelVertexLayoutKey&) const = default;
};

// Where the fields of a vertex lie, in bytes; -1 for those that it lacks. The position comes first.
struct ModelVertexLayout {
    int stride = 0;
    int normal = -1, tangent = -1, binormal = -1;
    int diffuse = -1, specular = -1;
    bool redFirst = false;
    int coordinates = -1, coordinateCount = 0;  // of four floats each, one after the other
    std::array<int, 2> boneIndices = {-1, -1}, boneWeights = {-1, -1};
};

// A vertex buffer and an index buffer that lists of one layout share.
struct ModelVertexBufferGroup {
    ModelVertexLayoutKey key;
    ModelVertexLayout layout;
    int vertexCount = 0, indexCount = 0;
    std::unique_ptr<DeviceObject> buffers;
};

// The base.

struct ModelBaseFrame;
struct ModelBaseMesh;

enum class VertexKind : int { Rigid = 0, FourBones = 1, EightBones = 2, FreeBones = 3 };

struct PointWithNormal {
    Vector position, normal;
};
struct BoneWeight {
    int bone = 0;  // its place in the list's `bones`; with free bones a matrix of the frame, and -1 ends the row
    float weight = 0;
};

struct ModelTriangleList {
    const ModelBaseMesh* mesh = nullptr;
    VertexKind kind = VertexKind::Rigid;
    std::vector<PointWithNormal> vertices;  // at rest
    std::vector<int> meshVertices;          // for each vertex, that of the mesh with its colours and coordinates
    int weightsPerVertex = 0;               // 0, 4, 8, or any number of free bones
    std::vector<BoneWeight> weights;
    std::vector<int> bones;  // numbers of the frame's matrices
    std::vector<uint16_t> indices, outlineIndices;
    int replicaCount = 1;  // copies in the buffers, when the base replicates

    // Its place in the buffers. Null when it has none; a group that is set always has its buffers.
    ModelVertexBufferGroup* group = nullptr;
    int startVertex = 0, startIndex = 0, outlineStartIndex = 0;

    // Vertices that a back end makes on the processor, for whichever model is being drawn.
    std::vector<uint8_t> workVertices, outlineVertices;
    bool skinned = false;  // in this draw of its mesh
};

struct ModelMeshVertex {
    int position = 0, normal = 0;                 // numbers in the frame
    uint32_t diffuse = 0xFFFFFFFF, specular = 0;  // 0xAARRGGBB
    std::array<PointF, maximumCoordinateSets> coordinates{};
};

struct ModelBaseMesh {
    const ModelBaseFrame* frame = nullptr;
    const ModelBaseMaterial* material = nullptr;
    std::span<ModelTriangleList> lists;
    std::vector<ModelMeshVertex> vertices;
    int coordinateSets = 0;
    CullMode cull = CullMode::CounterClockwise;
    bool usesVertexDiffuse = false, usesVertexSpecular = false;
    bool vertexColorsHaveAlpha = false;
    bool drawnLast = false;  // when semi-transparent: after the meshes without this
    bool hasShapes = false;
};

struct ModelNormal {
    Vector normal, tangent, binormal;
};

// How far some vertices move at the rate 1.
struct ModelShape {
    struct Offset {
        int vertex = 0;  // of the mesh
        Vector position, normal;
    };
    struct Target {
        int mesh = 0;  // its number in the base
        std::vector<Offset> offsets;
    };
    std::vector<Target> targets;
};

struct ModelBaseFrame {
    std::span<ModelBaseMesh> meshes;
    std::vector<Vector> positions;
    std::vector<ModelNormal> normals;
    std::vector<ModelShape> shapes;
    Vector minimum, maximum;  // the box around its meshes
    bool neverCulled = false;
};

struct ModelBase : HandleHeader {
    static constexpr HandleType type = HandleType::ModelBase;

    std::vector<ModelBaseFrame> frames;
    std::vector<ModelBaseMesh> meshes;     // frame by frame
    std::vector<ModelTriangleList> lists;  // mesh by mesh
    std::vector<ModelBaseMaterial> materials;
    std::vector<ModelBaseTexture> textures;
    bool sortsByMaterial = false;  // instead of drawing the semi-transparent meshes last

    // One draw shows several instances, each with a block of matrices: those of the bones, and those of the frames
    // from `frameMatrixOffset` on.
    bool replicates = false;
    int matricesPerInstance = 0, frameMatrixOffset = 0;

    std::vector<std::unique_ptr<ModelVertexBufferGroup>> groups;
    bool built = false;
    int setUpFlag = 0;  // that the last build was given

    int modelCount = 0;
    bool released = false;  // by its owner; it is deleted with its last model
};

// The model.

struct Model;
struct ModelFrame;

// Bit 0 of a model's change words stands for all of it; each frame and mesh has one more. The `set` of each is its own
// bit and those of all its descendants.
struct ModelChangeCheck {
    uint32_t* word = nullptr;   // that holds its own bit
    uint32_t mask = 0;          // that bit
    std::vector<uint32_t> set;  // from `word` on; empty: only its own bit

    bool IsSet() const { return *word & mask; }
};

// What a model hands down to its frames, and they to theirs and to their meshes.
struct ModelAppearance {
    bool visible = true;
    bool scalesColors = false;
    ColorF diffuseScale{1, 1, 1, 1}, ambientScale{1, 1, 1, 1}, specularScale{1, 1, 1, 1}, emissiveScale{1, 1, 1, 1};
    float opacity = 1;
};

// Triangles that were worked out for queries, kept until they are freed.
struct ModelPolygonBuffer {
    std::vector<uint8_t> bytes;
    bool valid = false;
};
template <size_t count>
struct ModelPolygons {
    std::array<ModelPolygonBuffer, count> buffers;
    std::vector<ModelPolygonBuffer> chain;
};

// What one model has of a list.
struct ModelTriangleListSlot {
    std::unique_ptr<DeviceObject> shapeBuffer;  // its shaped vertices, in place of the group's
};

struct ModelMesh {
    ModelFrame* frame = nullptr;
    const ModelBaseMesh* base = nullptr;
    const ModelMaterial* material = nullptr;
    std::vector<ModelTriangleListSlot> slots;    // one for each list
    std::vector<PointWithNormal> shapeVertices;  // one for each vertex of the mesh, once its shapes are applied

    ModelChangeCheck change;
    ModelAppearance own, derived;
    std::optional<bool> semiTransparent;  // nothing until it is decided
    std::optional<BlendMode> blendMode;   // these two: in place of the material's
    std::optional<int> blendParameter;
    ModelPolygons<2> polygons;

    BlendMode BlendModeInForce() const { return blendMode.value_or(material->blendMode); }
    int BlendParameterInForce() const { return blendParameter.value_or(material->blendParameter); }
};

enum class ShapeKind : int { Animated = 0, Fixed = 1 };
struct ModelShapeState {
    ShapeKind kind = ShapeKind::Animated;  // attached animations add to the rate
    float rate = 0;
};

struct ModelFrame {
    Model* model = nullptr;
    const ModelBaseFrame* base = nullptr;
    ModelFrame *parent = nullptr, *firstChild = nullptr, *nextSibling = nullptr;
    std::span<ModelMesh> meshes;

    ModelMatrix world;
    std::vector<const ModelMatrix*> matrices;  // that its lists name; they lie in the model's `boneMatrices`
    bool transformsTextures = false;
    Matrix textureMatrix = identityMatrix;

    std::vector<ModelShapeState> shapes;  // one for each shape of its base
    bool shapesChanged = true;

    ModelChangeCheck change;
    ModelAppearance own, derived;
    bool changed = false;  // until the next refresh
    bool animationApplied = false;
    ModelPolygons<4> polygons;
};

struct ModelAttachment {
    struct Frame {
        bool used = false;
        float blendRate = 1;
        std::vector<float> shapeRates;  // one for each shape of the frame
    };
    std::vector<ModelFrame*> targets;  // null for those that the model lacks
    std::vector<Frame> frames;         // one for each frame of the model
    bool ignoresShapes = false;
};

struct Model : HandleHeader {
    static constexpr HandleType type = HandleType::Model;
    ~Model();

    ModelBase* base = nullptr;
    std::vector<ModelFrame> frames;  // these four: one for each of the base's
    std::vector<ModelMesh> meshes;
    std::vector<ModelMaterial> materials;
    std::vector<ModelTexture> textures;
    std::vector<ModelMatrix> boneMatrices;

    int instanceCount = 0;  // these two: when the base replicates
    std::vector<CompactMatrix> instanceMatrices;

    std::vector<uint32_t> changeWords;
    ModelChangeCheck change;
    ModelAppearance appearance;

    std::vector<std::unique_ptr<ModelAttachment>> attachments;  // null in a free slot
    bool animationApplied = false, matricesCurrent = false;
    bool shapesChanged = true, shapesOff = false;

    DepthSettings depth{.enabled = true, .write = true};
    bool wireframe = false;
    int maximumAnisotropy = 1;
    // Its colours leave the shaders multiplied by their alpha. On Direct3D 11, Subtract weighs them by it once more.
    bool multipliesAlpha = false;
    bool mainPassOff = false, outlineOff = false, userShaderOutlineOff = false;
    bool drawPending = false;

    ModelPolygons<4> polygons;
    ModelPhysics physics;
};

}  // namespace qz
