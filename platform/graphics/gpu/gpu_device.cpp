/*
 * Decides once whether the machine has a usable OpenGL card, and keeps the error texts that tests
 * collect. FindCard runs Probe, which opens the context, turns down software renderers, builds the
 * quad shaders and then has a small picture drawn and read back. The shaders have to come first,
 * as that picture is itself a quad.
 */
#include "gpu_device.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <set>
#include <utility>

#include "desktop.h"
#include "gpu_draw.h"
#include "gpu_quad.h"
#include "opengl.h"
#include "opengl_window.h"

namespace win::gpu {

namespace {

std::vector<std::string> errors;

// Blends four texels over a colour, beside a column that must stay as it is.
bool DrawsRightly() {
    const auto picture = Texture::Create({.width = 2, .height = 2});
    const Surface target = {Texture::Create({.width = 3, .height = 2})};
    if (!picture || !target.texture) return false;
    const uint8_t texels[] = {255, 0, 0, 255, 0, 255, 0, 128, 255, 255, 255, 0, 40, 80, 120, 255};
    picture->Write({}, picture->Area(), texels, sizeof texels / 2);
    Clear(target, target.Area(), {0, 0, 1, 1});

    Quad quad = MakeQuad(picture, picture->Area(), {3, 2}, {1, 0, 3, 2});
    quad.state.targets[0] = target;
    quad.state.blend = {true, {Factor::SourceAlpha, Factor::InverseSourceAlpha}, {Factor::Zero, Factor::One}};
    Draw(quad.state, Topology::TriangleStrip, quad.Vertices(), 0, quad.corners.size());

    // Column 0 keeps the blue of the clear, since the quad starts at x = 1. Green at alpha 128
    // leaves 128 of green and 255 * 127 / 255 = 127 of blue; yellow at alpha 0 leaves plain blue.
    // The factors Zero and One keep the target's alpha at 255.
    const uint8_t expected[] = {0, 0, 255, 255, 255, 0, 0,   255, 0,  128, 127, 255,
                                0, 0, 255, 255, 0,   0, 255, 255, 40, 80,  120, 255};
    uint8_t drawn[sizeof expected] = {};
    target.texture->Read({}, target.Area(), drawn, sizeof drawn / 2);
    return !TakeOpenGlError() && std::ranges::equal(drawn, expected, [](int a, int b) { return std::abs(a - b) <= 2; });
}

std::optional<Card> Refuse(std::string_view reason) {
    if (testing::graphics.reportOpenGlErrors) ReportError(reason);
    return std::nullopt;
}

std::optional<Card> Probe() {
    if (!OpenContext()) return Refuse("There is no context of OpenGL 3.3");
    const auto* name = reinterpret_cast<const char*>(gl.GetString(GL_RENDERER));
    if (!name || (IsSoftwareOpenGl(name) && !AllowsSoftwareOpenGl())) return Refuse("OpenGL is only software");

    const testing::GraphicsCounts before = counts;
    const bool works = MakeQuadShaders() && (testing::graphics.skipSelfCheck || DrawsRightly());
    counts = before;  // the shaders of quads stay for good, and are nobody's leak
    if (!works) return Refuse("The driver draws the test picture wrongly");

    // Without the extension the driver doesn't know this limit and would raise an error, so 1
    // stands for no anisotropy.
    const bool anisotropic =
        HasExtension("GL_EXT_texture_filter_anisotropic") || HasExtension("GL_ARB_texture_filter_anisotropic");
    return Card{name, Limit(GL_MAX_TEXTURE_SIZE), anisotropic ? Limit(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT) : 1};
}

}  // namespace

const Card* FindCard() {
    // Comes before the static, so a refusal here isn't remembered and a later call can still
    // probe.
    if (!StartDesktop() || !MayLoadOpenGl()) return nullptr;
    static std::optional<Card> card = Probe();
    if (!card) return nullptr;
    UseContext();
    card->largestTexture = LargestTexture(Shape::Flat);
    return &*card;
}

void Flush() {
    if (UseContext()) gl.Flush();
}

void ReportError(std::string_view text) {
    // This set lasts as long as the process, while TakeGraphicsErrors empties `errors`. A text
    // that comes back is therefore listed again for the next test, but not printed again.
    static std::set<std::string, std::less<>> told;
    if (told.emplace(text).second) std::fprintf(stderr, "Graphics: %s\n", std::string(text).c_str());
    if (std::ranges::find(errors, text) == errors.end()) errors.emplace_back(text);
}

LiveObject::LiveObject() {
    ++counts.liveObjects;
    ++counts.creations;
}

LiveObject::~LiveObject() { --counts.liveObjects; }

}  // namespace win::gpu

namespace win::testing {

GraphicsCounts CountGraphics() { return gpu::counts; }

std::vector<std::string> TakeGraphicsErrors() { return std::exchange(gpu::errors, {}); }

}  // namespace win::testing
