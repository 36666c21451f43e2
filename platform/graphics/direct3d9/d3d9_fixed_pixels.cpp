// The texture stages, the alpha test and the fog, as GLSL.
#include <algorithm>
#include <string>

#include "d3d9_fixed.h"
#include "d3d9_surfaces.h"

namespace win::d3d9 {

namespace {

using Key = FixedPixels::Key;

// Has to match the block pb3 in `constantsText` member by member. Under std140 the two vectors
// take bytes 0 to 31 and the integers follow at 32 and 36; `unused` fills the block up to a
// multiple of 16.
struct PixelConstants {
    gpu::Color factor;
    gpu::Color fog;  // its alpha is 1 while there is fog
    int32_t passingOutcomes, alphaReference, unused[2];
};

// Both the stages and the ending read these, and either may stand first.
constexpr std::string_view constantsText = R"(
#ifndef layerHasConstants
#define layerHasConstants
layout(std140) uniform pb3 {
    vec4 layerFactor, layerFog;
    int layerPassingOutcomes, layerAlphaReference;
};
#endif
)";

// Alpha is compared in whole 255ths, so that one that equals the reference does so on every card.
constexpr std::string_view endingText = R"(
void layerEnding() {
    int difference = int(round(clamp(oColor0.a, 0.0, 1.0) * 255.0)) - layerAlphaReference;
    if ((layerPassingOutcomes & (difference < 0 ? 1 : difference == 0 ? 2 : 4)) == 0) discard;
    if (layerFog.a > 0.0) oColor0.rgb = mix(layerFog.rgb, oColor0.rgb, clamp(vFog, 0.0, 1.0));
}
)";

// A formula reads the arguments as `a` and `b`.
struct Operation {
    DWORD number;
    std::string_view formula;
    // An argument that isn't read goes into the key as 0. `readsTexture` is for a formula that
    // names `texel` itself, whatever its arguments are.
    bool readsFirst = true, readsSecond = true, readsTexture = false;
};
// mix(b, a, t) is a * t + b * (1 - t): a t of 0.25 takes a quarter of the first argument and three
// quarters of the second. An operation has to be listed here to have an effect, as MakeTerm
// replaces the others.
constexpr Operation operations[] = {
    {.number = D3DTOP_SELECTARG1, .formula = "a", .readsSecond = false},
    {.number = D3DTOP_SELECTARG2, .formula = "b", .readsFirst = false},
    {D3DTOP_MODULATE, "a * b"},
    {D3DTOP_MODULATE2X, "2.0 * a * b"},
    {D3DTOP_MODULATE4X, "4.0 * a * b"},
    {D3DTOP_ADD, "a + b"},
    {D3DTOP_SUBTRACT, "a - b"},
    {D3DTOP_BLENDDIFFUSEALPHA, "mix(b, a, vColor0.a)"},
    {.number = D3DTOP_BLENDTEXTUREALPHA, .formula = "mix(b, a, texel.a)", .readsTexture = true},
    {D3DTOP_BLENDFACTORALPHA, "mix(b, a, layerFactor.a)"},
    {D3DTOP_BLENDCURRENTALPHA, "mix(b, a, current.a)"},
};

// By D3DTA_.
constexpr const char* arguments[] = {"vColor0", "current", "texel", "layerFactor", "vColor1", "temp"};

// By gpu::Shape.
constexpr struct {
    const char *sampler, *function, *coordinates;
} lookups[] = {{"sampler2D", "Lookup", "xy"}, {"samplerCube", "texture", "xyz"}, {"sampler3D", "texture", "xyz"}};

const Operation* FindOperation(DWORD number) {
    const auto found = std::ranges::find(operations, number, &Operation::number);
    return found == std::end(operations) ? nullptr : found;
}

// The term's operation has to be in the table, since the result of FindOperation is used
// unchecked; MakeTerm returns only such terms. The mask takes off the flags for complement and
// alpha.
bool ReadsTexture(const Key::Term& term) {
    return (term.first & D3DTA_SELECTMASK) == D3DTA_TEXTURE || (term.second & D3DTA_SELECTMASK) == D3DTA_TEXTURE ||
           FindOperation(term.operation)->readsTexture;
}

// An operation that is unknown, makes no sense or lacks its texture becomes one that passes on the stage before.
Key::Term MakeTerm(DWORD number, DWORD first, DWORD second, bool hasTexture) {
    constexpr Key::Term passOn{D3DTOP_SELECTARG1, D3DTA_CURRENT, 0};
    const Operation* operation = FindOperation(number);
    if (!operation) return passOn;
    // Clearing an unread argument lets states that differ only there share a shader.
    const Key::Term term{static_cast<uint8_t>(number), static_cast<uint8_t>(operation->readsFirst ? first : 0),
                         static_cast<uint8_t>(operation->readsSecond ? second : 0)};
    // `arguments` has entries 0 to 5, so D3DTA_CONSTANT, which is 6, is turned away here.
    if (std::max(term.first & D3DTA_SELECTMASK, term.second & D3DTA_SELECTMASK) >= std::size(arguments)) return passOn;
    // From here on a term that reads the texture proves that there is one. MakeKey relies on this
    // when it asks the texture for its shape.
    return hasTexture || !ReadsTexture(term) ? term : passOn;
}

Key MakeKey(const Settings& settings, bool afterFixedVertices, const gpu::State& state) {
    Key key{.addsSpecular = settings.render[D3DRS_SPECULARENABLE] != 0};
    // The stages end at the first whose colour is disabled. Those behind it stay zero, and an
    // operation of 0 is what stops the loop in WriteShader.
    for (DWORD i = 0; i < stageCount && settings.stages[i][D3DTSS_COLOROP] != D3DTOP_DISABLE; ++i) {
        const auto& set = settings.stages[i];
        const gpu::Texture* texture = state.textures[i].get();
        Key::Stage& stage = key.stages[i];
        stage.color = MakeTerm(set[D3DTSS_COLOROP], set[D3DTSS_COLORARG1], set[D3DTSS_COLORARG2], texture);
        // D3DTOP_DISABLE isn't in the table, so a stage with only its alpha disabled keeps the
        // alpha of the stage before.
        stage.alpha = MakeTerm(set[D3DTSS_ALPHAOP], set[D3DTSS_ALPHAARG1], set[D3DTSS_ALPHAARG2], texture);
        stage.writesTemp = set[D3DTSS_RESULTARG] == D3DTA_TEMP;
        stage.readsTexture = ReadsTexture(stage.color) || ReadsTexture(stage.alpha);
        if (!stage.readsTexture) continue;
        stage.shape = static_cast<uint8_t>(texture->Description().shape);
        // The remainder drops the flags for generated coordinates, which lie in the upper 16 bits:
        // 0x10001 gives 1. After FixedVertices the set has already been chosen there, so stage i
        // reads output i.
        stage.coordinates = afterFixedVertices ? i : set[D3DTSS_TEXCOORDINDEX] % stageCount;
    }
    return key;
}

// With both flags on, D3DTA_TEXTURE becomes `1.0 - texel.aaaa`. That needs no brackets, since
// WriteTerm assigns it to `a` or `b` before a formula uses it.
std::string WriteArgument(uint8_t argument) {
    std::string text = arguments[argument & D3DTA_SELECTMASK];
    if (argument & D3DTA_ALPHAREPLICATE) text += ".aaaa";
    return argument & D3DTA_COMPLEMENT ? "1.0 - " + text : text;
}

std::string WriteTerm(const Key::Term& term, const std::string& channels) {
    return "a = " + WriteArgument(term.first) + "; b = " + WriteArgument(term.second) + "; result." + channels +
           " = (" + std::string(FindOperation(term.operation)->formula) + ")." + channels + ";\n";
}

std::string WriteShader(const Key& key) {
    std::string samplers, body;
    for (DWORD i = 0; i < stageCount && key.stages[i].color.operation != 0; ++i) {
        const Key::Stage& stage = key.stages[i];
        if (stage.readsTexture) {
            const auto& lookup = lookups[stage.shape];
            const std::string name = "t" + std::to_string(i);
            samplers += std::string("uniform ") + lookup.sampler + " " + name + ";\n";
            body += std::string("texel = ") + lookup.function + "(" + name + ", vTexCoord" +
                    std::to_string(stage.coordinates) + "." + lookup.coordinates + ");\n";
        }
        body += WriteTerm(stage.color, "rgb") + WriteTerm(stage.alpha, "a");
        // The clamp comes after each stage because the next one builds on it: 2.0 * 0.8 * 0.9 is
        // 1.44 and goes on as 1.0.
        body += std::string(stage.writesTemp ? "temp" : "current") + " = clamp(result, 0.0, 1.0);\n";
    }
    // Highlights are added once, behind the last stage, and leave alpha as it is.
    if (key.addsSpecular) body += "current.rgb = min(current.rgb + vColor1.rgb, 1.0);\n";
    // The first stage finds the diffuse colour in `current`, and without any stage that colour is
    // the result.
    return "// pixel FixedPixels" + std::string(constantsText) + samplers +
           "void main() {\n"
           "vec4 current = vColor0, temp = vec4(0.0), texel = temp, result = temp, a = temp, b = temp;\n" +
           body + "oColor0 = current;\n}\n";
}

}  // namespace

// The textures have to be in the state before this call, since the key depends on their presence
// and shape. A shader is written once for each key; if that gives null, the null is kept and the
// key isn't tried again.
void FixedPixels::Apply(const Settings& settings, bool afterFixedVertices, gpu::State& state) {
    const auto [place, isNew] = shaders_.try_emplace(MakeKey(settings, afterFixedVertices, state));
    if (isNew) place->second = MakePixelShader(WriteShader(place->first));
    state.pixelShader = place->second;
}

// The ending brings the constants along because `code` need not declare them; the text of
// WriteShader does, and then the guard drops the second copy.
std::shared_ptr<gpu::Shader> MakePixelShader(std::string_view code) {
    return gpu::Shader::Create(gpu::Stage::Pixel, code, std::string(constantsText).append(endingText));
}

std::shared_ptr<gpu::Buffer> MakePixelConstants() { return gpu::Buffer::Create(sizeof(PixelConstants)); }

void WritePixelConstants(const Settings& settings, gpu::Buffer& buffer) {
    const auto& render = settings.render;
    // One less than a comparison's number has a bit for each outcome that passes: less, equal, greater.
    const DWORD comparison = render[D3DRS_ALPHATESTENABLE] ? render[D3DRS_ALPHAFUNC] : D3DCMP_ALWAYS;
    // D3DCMP_GREATEREQUAL is 7, and 6 has the bits 4 and 2, so greater and equal pass.
    // D3DCMP_NEVER gives 0, which discards each pixel, and D3DCMP_ALWAYS gives 7.
    PixelConstants constants{.factor = ToColor(render[D3DRS_TEXTUREFACTOR]),
                             .fog = ToColor(render[D3DRS_FOGCOLOR]),
                             .passingOutcomes = static_cast<int32_t>(comparison - 1),
                             .alphaReference = static_cast<int32_t>(render[D3DRS_ALPHAREF] & 0xFF)};
    // The colour's own alpha has to be replaced, or it would switch the fog on by itself.
    constants.fog[3] = render[D3DRS_FOGENABLE] ? 1 : 0;
    buffer.Write(0, &constants, sizeof constants);
}

}  // namespace win::d3d9
