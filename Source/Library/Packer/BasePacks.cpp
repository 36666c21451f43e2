// The packs of the shaders that draw in 2D, and in 3D without light.
#include "ShaderPacker.h"

namespace packer {
namespace {

constexpr int colorKinds = 7;      // of the blend modes
constexpr int blendGraphUses = 4;  // none, and its three kinds
constexpr int red = 0, green = 1, blue = 2, alpha = 3;

// The channels of a graph that serves as a mask, in the order of their numbers.
constexpr struct {
    int index;
    char letter;
} maskChannels[] = {{alpha, 'a'}, {red, 'r'}, {green, 'g'}, {blue, 'b'}};

struct VertexType {
    int inWorld, colors, coordinates;
};
constexpr VertexType vertexTypes[] = {{0, 1, 0}, {0, 1, 1}, {0, 2, 2}, {1, 1, 0}, {1, 1, 1}, {1, 2, 2}, {1, 2, 2}};
constexpr VertexType widest2DVertex = vertexTypes[2];

struct GraphVariant {
    int blendGraph, kind, ignoresColor, ignoresAlpha;
};

// All variants in the order of the packs: the last field changes fastest.
std::vector<GraphVariant> GraphVariants() {
    std::vector<GraphVariant> variants;
    for (int blendGraph = 0; blendGraph < blendGraphUses; ++blendGraph) {
        for (int kind = 0; kind < colorKinds; ++kind) {
            for (const int ignoresColor : {0, 1}) {
                for (const int ignoresAlpha : {0, 1})
                    variants.push_back({blendGraph, kind, ignoresColor, ignoresAlpha});
            }
        }
    }
    return variants;
}

// Makes the code of shaders for one of the Direct3Ds.
struct BaseCodes {
    ShaderSources& sources;
    Api api;

    std::string Vertex(const VertexType& type) const {
        return sources.Code(api, "Base/Draw.vert",
                            {{"IN_WORLD", type.inWorld}, {"COLORS", type.colors}, {"COORDINATES", type.coordinates}});
    }
    std::string Shape(int kind, int anyAlphaTest = 0) const {
        return sources.Code(api, "Base/Shape.frag", {{"KIND", kind}, {"ANY_ALPHA_TEST", anyAlphaTest}});
    }
    std::string Graph(const GraphVariant& variant, int anyAlphaTest = 0) const {
        return sources.Code(api, "Base/Graph.frag",
                            {{"BLEND_GRAPH", variant.blendGraph},
                             {"KIND", variant.kind},
                             {"IGNORES_COLOR", variant.ignoresColor},
                             {"IGNORES_ALPHA", variant.ignoresAlpha},
                             {"ANY_ALPHA_TEST", anyAlphaTest}});
    }
    std::string Mask(int channel, int reversed) const {
        return sources.Code(api, "Base/Mask.frag", {{"CHANNEL", channel}, {"REVERSED", reversed}});
    }
};

Bytes MakeD3D11Base(ShaderSources& sources) {
    const BaseCodes codes{sources, Api::Direct3D11};
    std::vector<std::string> slots;
    for (const VertexType& type : vertexTypes) slots.push_back(codes.Vertex(type));
    for (int kind = 0; kind < colorKinds; ++kind) {
        for (const int anyAlphaTest : {0, 1}) slots.push_back(codes.Shape(kind, anyAlphaTest));
    }
    for (const GraphVariant& variant : GraphVariants()) {
        for (const int anyAlphaTest : {0, 1}) slots.push_back(codes.Graph(variant, anyAlphaTest));
    }
    for (const int reversed : {0, 1}) slots.push_back(codes.Mask(red, reversed));  // the mask's image has one channel
    for (const int reversed : {0, 1}) {
        for (const auto& channel : maskChannels) slots.push_back(codes.Mask(channel.index, reversed));
    }
    for (const int sets : {2, 8}) slots.push_back(sources.Code(codes.api, "Base/Copy.vert", {{"COORDINATES", sets}}));
    slots.push_back(sources.Code(codes.api, "Base/Copy.frag"));
    return WriteShaderTable(slots);
}

Bytes MakeD3D9Base(ShaderSources& sources) {
    using std::to_string;
    const BaseCodes codes{sources, Api::Direct3D9};
    std::map<std::string, std::string> files = {{"Base2DVertexShader.vso", codes.Vertex(widest2DVertex)},
                                                {"ps_mask_blend.pso", codes.Mask(alpha, 0)}};
    // A target with alpha needs no shader of its own, so both names get the same.
    for (const char* ending : {"_ach0.pso", "_ach1.pso"}) {
        for (int kind = 0; kind < colorKinds; ++kind)
            files["ps_nonetex_type" + to_string(kind) + ending] = codes.Shape(kind);
        for (const GraphVariant& variant : GraphVariants()) {
            files["ps_blend" + to_string(variant.blendGraph) + "_type" + to_string(variant.kind) + "_igcolor" +
                  to_string(variant.ignoresColor) + "_igtalpha" + to_string(variant.ignoresAlpha) + ending] =
                codes.Graph(variant);
        }
    }
    for (const auto& channel : maskChannels) {
        const std::string name = std::string("ps_mask_blend_use_grhandle_ch") + channel.letter;
        files[name + ".pso"] = codes.Mask(channel.index, 0);
        files[name + "_reverse.pso"] = codes.Mask(channel.index, 1);
    }
    return WriteShaderArchive(files);
}

const Pack d3d11Base("d3d11Base", MakeD3D11Base);
const Pack d3d9Base("d3d9Base", MakeD3D9Base);

}  // namespace
}  // namespace packer
