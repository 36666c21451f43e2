// The pack of Direct3D 11's shaders for vertices with normals.
#include "ShaderPacker.h"

namespace packer {
namespace {

constexpr int colorKinds = 7, fogModes = 4;
constexpr int unlit = 0, byVertices = 1, byPixels = 2;
constexpr int pointLight = 1, spotLight = 2, directionalLight = 3;

using Lights = std::vector<int>;  // the type of each; 0: off

// Every row of `count` types in which none is greater than the one before, in lexicographic order.
std::vector<Lights> Combinations(size_t count, const Lights& types) {
    std::vector<Lights> rows = {{}};
    for (size_t place = 0; place < count; ++place) {
        std::vector<Lights> longer;
        for (const Lights& row : rows) {
            for (const int type : types) {
                if (row.empty() || type <= row.back()) longer.emplace_back(row).push_back(type);
            }
        }
        rows = std::move(longer);
    }
    return rows;
}

class LitSlots {
public:
    explicit LitSlots(ShaderSources& sources) : sources_(sources) {}

    // For each mode of fog, with each of the rows of lights.
    void AddVertexShaders(int lighting, int shadows, const std::vector<Lights>& rows, int modes = fogModes) {
        for (int fog = 0; fog < modes; ++fog) {
            for (const Lights& lights : rows) Add("Lit/Lit.vert", lighting, shadows, lights, {{"FOG_MODE", fog}});
        }
    }

    // For each row of lights, with each kind of colour and both alpha tests.
    void AddPixelShaders(int lighting, int shadows, const std::vector<Lights>& rows, int intoShadowMap = 0) {
        for (const Lights& lights : rows) {
            for (int kind = 0; kind < (intoShadowMap ? 1 : colorKinds); ++kind) {
                for (const int anyAlphaTest : {0, 1}) {
                    Add("Lit/Lit.frag", lighting, shadows, lights,
                        {{"INTO_SHADOW_MAP", intoShadowMap}, {"KIND", kind}, {"ANY_ALPHA_TEST", anyAlphaTest}});
                }
            }
        }
    }

    std::vector<std::string> codes;

private:
    void Add(const char* file, int lighting, int shadows, Lights lights, std::vector<Define> defines) {
        constexpr std::string_view lightNames[] = {"LIGHT0", "LIGHT1", "LIGHT2", "LIGHT3", "LIGHT4", "LIGHT5"};
        lights.resize(std::size(lightNames));
        defines.insert(defines.end(), {{"LIGHTING", lighting}, {"SHADOWS", shadows}});
        for (size_t i = 0; i < lights.size(); ++i) defines.push_back({lightNames[i], lights[i]});
        codes.push_back(sources_.Code(Api::Direct3D11, file, defines));
    }

    ShaderSources& sources_;
};

Bytes MakeD3D11Lit(ShaderSources& sources) {
    const Lights allTypes = {0, pointLight, spotLight, directionalLight};
    const std::vector<Lights> none(1);
    LitSlots slots(sources);
    for (const int shadows : {0, 1}) slots.AddVertexShaders(byPixels, shadows, none);
    for (const int shadows : {0, 1}) slots.AddPixelShaders(byPixels, shadows, Combinations(6, allTypes));
    slots.AddVertexShaders(unlit, 0, none, 1);  // into a shadow map
    slots.codes.emplace_back();
    slots.AddVertexShaders(unlit, 0, none);
    for (const int shadows : {0, 1}) slots.AddVertexShaders(byVertices, shadows, Combinations(3, allTypes));
    slots.AddPixelShaders(unlit, 0, none, 1);
    slots.AddPixelShaders(unlit, 0, none);
    // To pixels that the vertices have lit, a spot is a point light.
    for (const int shadows : {0, 1})
        slots.AddPixelShaders(byVertices, shadows, Combinations(3, {0, pointLight, directionalLight}));
    return WriteShaderTable(slots.codes);
}

const Pack d3d11Lit("d3d11Lit", MakeD3D11Lit);

}  // namespace
}  // namespace packer
