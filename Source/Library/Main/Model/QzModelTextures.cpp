/*
 * Decides which graphs, shadow maps and texture matrix a mesh is drawn with. ChooseMeshTextures
 * fills the shader slots from the mesh's material, falls back on plain or gradation graphs where a
 * texture is missing, lets the draw state's textures replace the result, and finally empties slots
 * that would read the render target. The fallback graphs are made on first use and kept in one
 * shared record, whose fields return to -1 when the graphs go, so a later request makes them
 * again.
 */
#include "QzModelTextures.h"

#include <cmath>

#include "QzDeviceBackEnd.h"
#include "QzDeviceBuffers.h"
#include "QzGraph.h"
#include "QzGraphLoad.h"

namespace qz {

namespace {

constexpr int gradationWidth = 256, plainSide = 8;

// Each becomes -1 again when its graph is deleted.
struct DefaultTextures {
    int white = -1, black = -1;
    int stepped = -1, smooth = -1;
} defaults;

// A graph whose columns have the greys that `greyAt` gives.
int MakeGreyGraph(int width, int (*greyAt)(int x)) {
    // `greyAt` takes the column alone, so all rows are alike. It is a plain function pointer,
    // which is why the lambdas passed here capture nothing.
    BaseImage image;
    if (CreateBaseImageXRGB8(width, plainSide, image) != 0) return -1;
    for (int y = 0; y < plainSide; ++y) {
        for (int x = 0; x < width; ++x) SetBaseImagePixel(image, x, y, greyAt(x), greyAt(x), greyAt(x), 255);
    }
    return MakeGraphFromBaseImageWithSettings({.colorBits = 32, .alphaChannel = true, .colorKeyTransparency = false},
                                              image);
}

int MakeSteppedGradation() {
    // The integer division makes four bands of 64 columns: 0, 85, 170 and 255. Column 130 gives
    // 130 / 64 = 2, and so 170.
    return MakeGreyGraph(gradationWidth, [](int x) { return x / 64 * 0x55; });
}

// The address of `graph` is handed out to be reset on deletion, so it must outlive the graph; the
// fields of `defaults` do. When `make` fails, -1 stays there and the next request tries again.
int GetKept(int& graph, int (*make)()) {
    if (graph >= 0) return graph;
    graph = make();
    SetHandleDeletedFlagAddress(graph, &graph);
    SetGraphLibraryOwned(graph, true);
    return graph;
}

MeshTexture Sampled(const ModelTexture& texture, int graph) {
    return {graph, {texture.addressU, texture.addressV}, texture.filter};
}

// A sphere map without an image must change nothing.
int ChooseSphereGraph(const ModelTexture& texture, LayerBlend blend) {
    const ModelBaseTexture& base = *texture.base;
    if (texture.user.graph >= 0) return texture.user.graph;
    if (texture.reloaded.graph >= 0 && !texture.reloadedLacksImage) return texture.reloaded.graph;
    if (base.alternative.graph >= 0) return base.alternative.graph;
    if (!base.lacksImage) return base.picture.graph;
    return blend == LayerBlend::Multiply ? GetWhiteModelTexture() : GetBlackModelTexture();
}

void AddUserTextures(MeshTextures& textures) {
    for (int slot = 0; slot < modelSlot::count; ++slot) {
        const int handle = drawState.shaderTextures[slot];
        // A handle that is neither a graph nor a shadow map leaves the mesh's own texture in its
        // slot.
        if (!LookupGraph(handle) && !LookupShadowMap(handle)) continue;
        textures.slots[slot] = {handle, drawState.textureAddress[slot], static_cast<ModelFilter>(drawState.filter)};
        // The count only grows, to take in the highest slot used: a texture in slot 12 makes it at
        // least 13.
        textures.count = std::max(textures.count, slot + 1);
    }
}

}  // namespace

int GetDefaultToonTexture(int index) {
    if (index == steppedGradation) return GetKept(defaults.stepped, MakeSteppedGradation);
    return index == smoothGradation ? GetKept(defaults.smooth, CreateModelGradationGraph) : -1;
}

int CreateModelGradationGraph() {
    return MakeGreyGraph(gradationWidth, [](int x) { return x; });
}

// Each graph is kept on its own, so if only one has been deleted, only that one is made again.
int CreateTextureNoneGraphs() {
    GetKept(defaults.white, [] { return MakeGreyGraph(plainSide, [](int) { return 255; }); });
    GetKept(defaults.black, [] { return MakeGreyGraph(plainSide, [](int) { return 0; }); });
    return defaults.white >= 0 && defaults.black >= 0 ? 0 : -1;
}

int GetWhiteModelTexture() {
    CreateTextureNoneGraphs();
    return defaults.white;
}

int GetBlackModelTexture() {
    CreateTextureNoneGraphs();
    return defaults.black;
}

// The result refers into the texture or its base, and lasts no longer than they do. Its graph is
// -1 when none of the four pictures exists.
const ModelPicture& GetTexturePicture(const ModelTexture& texture) {
    if (texture.user.graph >= 0) return texture.user;
    if (texture.reloaded.graph >= 0) return texture.reloaded;
    return texture.base->alternative.graph >= 0 ? texture.base->alternative : texture.base->picture;
}

MeshTextures ChooseMeshTextures(const ModelMesh& mesh, bool userTextures) {
    const std::vector<ModelTexture>& all = mesh.frame->model->textures;
    const ModelMaterial& material = *mesh.material;
    const auto own = [&](int number) { return Sampled(all[number], GetTexturePicture(all[number]).graph); };
    const auto ownOrWhite = [&](int number) { return number >= 0 ? own(number) : MeshTexture{GetWhiteModelTexture()}; };
    // Here a negative number isn't a missing texture but names a built-in gradation: -1 the
    // stepped one, -2 the smooth one.
    const auto gradation = [&](int number) {
        return number >= 0 ? own(number) : MeshTexture{GetDefaultToonTexture(number)};
    };

    MeshTextures textures;
    auto& slots = textures.slots;
    slots[modelSlot::diffuse] = ownOrWhite(material.diffuseTexture);
    if (material.base->HasBump()) slots[modelSlot::normal] = own(material.base->normalMap);
    slots[modelSlot::specular] = ownOrWhite(material.specularMap);
    if (material.base->IsToon()) {
        // Only the plain toon type falls back on a built-in gradation for its diffuse light; a
        // sphere toon without one gets white.
        slots[modelSlot::diffuseGradation] = material.base->type == MaterialType::Toon
                                                 ? gradation(material.diffuseGradation)
                                                 : ownOrWhite(material.diffuseGradation);
        slots[modelSlot::specularGradation] = gradation(material.specularGradation);
        if (material.sphereMap >= 0) {
            const ModelTexture& sphere = all[material.sphereMap];
            slots[modelSlot::sphere] = Sampled(sphere, ChooseSphereGraph(sphere, material.sphereBlend));
        }
    }
    // A key above 0 means that both texture numbers are 0 or more, so the index is valid.
    if (material.SecondTextureKey() > 0) slots[modelSlot::second] = own(material.secondTexture);
    for (int i = 0; i < shadowMapSlots; ++i) slots[modelSlot::shadowMaps + i].handle = drawState.shadowMaps[i];
    // The draw state's textures go in after the mesh's, to replace them, and before the check
    // below, which has to cover them as well.
    if (userTextures) AddUserTextures(textures);

    // No device can read what it draws on, which a derived graph may show a part of.
    if (const DeviceTexture* const target = FindSurface(drawState.targets[0]).texture) {
        // The textures are compared rather than the handles, since different graphs can lie on the
        // same one.
        for (MeshTexture& slot : slots) {
            if (FindSurface({.graph = slot.handle}).texture == target) slot.handle = -1;
        }
    }
    return textures;
}

TextureTransform GetMeshTextureTransform(const ModelMesh& mesh) {
    const ModelFrame& frame = *mesh.frame;
    const int number = mesh.material->diffuseTexture;
    const ModelTexture* texture = number >= 0 ? &frame.model->textures[number] : nullptr;
    // Scales within 0.0001 of 1 count as 1, so rounding alone doesn't switch the transform on.
    const bool scales = texture && std::max(std::abs(texture->scaleU - 1), std::abs(texture->scaleV - 1)) > 1e-4f;
    if (!scales && !frame.transformsTextures) return {};
    TextureTransform transform{true, frame.textureMatrix};
    if (scales) {
        // The scales multiply what the frame's matrix holds: 0.5 there and a scale of 3 give 1.5.
        transform.matrix[0][0] *= texture->scaleU;
        transform.matrix[1][1] *= texture->scaleV;
    }
    return transform;
}

}  // namespace qz
