/*
 * Mirrors what the context was last sent, so that repeated draws cost few OpenGL calls. The
 * senders pass the wanted value through Changes, which records it and lets the call through only
 * when it differs. Draws, clears and blits share one record, so what a clear changed is sent again
 * by the next draw that wants otherwise. The record stays true only while nothing else alters
 * these settings and the Forget functions run before a name is deleted.
 */
#include "opengl_state.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace win::gpu {

namespace {

constexpr int slotForChanges = textureSlots;

// What is empty here was not sent yet.
struct Sent {
    std::optional<Viewport> viewport;
    std::optional<RECT> scissor;
    std::optional<bool> blends, writesDepth;
    std::optional<std::pair<Equation, Equation>> equations;
    std::optional<uint8_t> writeMask;
    std::optional<std::pair<bool, Comparison>> depthTest;
    std::optional<Raster> raster;

    // The plain values from here on are what a new context has: slot 0 active, nothing bound, and
    // no input read from a buffer.
    int activeSlot = 0;
    std::array<std::array<GLuint, 3>, textureSlots> textures = {};  // by slot and shape
    std::array<std::optional<Sampler>, textureSlots> samplers;
    std::array<GLuint, 2 * constantSlots> constants = {};
    std::array<Input, inputSlots> inputs;
} sent;

std::vector<std::pair<Sampler, GLuint>> samplerObjects;

// The entry for a value of an enum that begins with 1. A caller's wrong number gets the nearest.
template <class Enum, size_t count>
GLenum Pick(const GLenum (&names)[count], Enum value) {
    // With the 11 factors, 0 and 1 give the first entry, and 11 and 99 the last.
    return names[std::clamp<size_t>(static_cast<size_t>(value), 1, count) - 1];
}

void Switch(GLenum setting, bool on) { on ? gl.Enable(setting) : gl.Disable(setting); }

void SendScissor(const RECT& area) {
    if (Changes(sent.scissor, area)) gl.Scissor(area.left, area.top, area.right - area.left, area.bottom - area.top);
}

void SendWriteMask(uint8_t mask) {
    // Bits 0 to 3 are red, green, blue and alpha: a mask of 5 writes red and blue.
    if (Changes(sent.writeMask, mask)) gl.ColorMask(mask & 1, mask >> 1 & 1, mask >> 2 & 1, mask >> 3 & 1);
}

void SendDepthWrites(bool writes) {
    if (Changes(sent.writesDepth, writes)) gl.DepthMask(writes);
}

void SendViewport(const Viewport& viewport) {
    const RECT& area = viewport.area;
    // Sent before the early return, since a clear may have moved the scissor while the viewport
    // stayed the same.
    SendScissor(area);
    if (!Changes(sent.viewport, viewport)) return;
    gl.Viewport(area.left, area.top, area.right - area.left, area.bottom - area.top);
    gl.DepthRange(viewport.nearDepth, viewport.farDepth);
}

// The unused bits of a target without alpha hold anything.
Factor WithOpaqueTarget(Factor factor) {
    // Alpha counts as 1 here, so its inverse is 0, and so is the saturated factor, the smaller of
    // source alpha and 1 - 1.
    if (factor == Factor::TargetAlpha) return Factor::One;
    return factor == Factor::InverseTargetAlpha || factor == Factor::SaturatedSourceAlpha ? Factor::Zero : factor;
}

void SendBlend(const Blend& blend, bool targetHasAlpha) {
    static constexpr GLenum factors[] = {GL_ZERO,
                                         GL_ONE,
                                         GL_SRC_COLOR,
                                         GL_ONE_MINUS_SRC_COLOR,
                                         GL_SRC_ALPHA,
                                         GL_ONE_MINUS_SRC_ALPHA,
                                         GL_DST_ALPHA,
                                         GL_ONE_MINUS_DST_ALPHA,
                                         GL_DST_COLOR,
                                         GL_ONE_MINUS_DST_COLOR,
                                         GL_SRC_ALPHA_SATURATE};
    static constexpr GLenum operations[] = {GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT, GL_MIN, GL_MAX};
    SendWriteMask(blend.writeMask);
    if (Changes(sent.blends, blend.enabled)) Switch(GL_BLEND, blend.enabled);
    Equation color = blend.color;
    const Equation& alpha = blend.alpha;
    if (!targetHasAlpha) color = {WithOpaqueTarget(color.source), WithOpaqueTarget(color.target), color.operation};
    // Changes must come second: asked while blending is off, it would record equations that were
    // not sent.
    if (!blend.enabled || !Changes(sent.equations, std::pair(color, alpha))) return;
    gl.BlendFuncSeparate(Pick(factors, color.source), Pick(factors, color.target), Pick(factors, alpha.source),
                         Pick(factors, alpha.target));
    gl.BlendEquationSeparate(Pick(operations, color.operation), Pick(operations, alpha.operation));
}

void SendDepthTest(const DepthTest& test) {
    static constexpr GLenum comparisons[] = {GL_NEVER,   GL_LESS,     GL_EQUAL,  GL_LEQUAL,
                                             GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
    // With the test off OpenGL writes no depth, so the mask can stay as it is until a draw turns
    // the test on.
    if (test.enabled) SendDepthWrites(test.writes);
    if (!Changes(sent.depthTest, std::pair(test.enabled, test.comparison))) return;
    Switch(GL_DEPTH_TEST, test.enabled);
    gl.DepthFunc(Pick(comparisons, test.comparison));
}

void SendRaster(const Raster& raster) {
    static constexpr GLenum fills[] = {GL_POINT, GL_LINE, GL_FILL};
    if (!Changes(sent.raster, raster)) return;
    gl.PolygonMode(GL_FRONT_AND_BACK, Pick(fills, raster.fill));
    // Targets lie upside down for OpenGL, so its front is what runs clockwise in the picture.
    Switch(GL_CULL_FACE, raster.cull != Cull::None);
    gl.CullFace(raster.cull == Cull::Clockwise ? GL_FRONT : GL_BACK);
    Switch(GL_DEPTH_CLAMP, !raster.clipsDepth);
    // OpenGL has one switch for each fill mode, and setting all three makes the bias work whatever
    // the fill.
    for (const GLenum kind : {GL_POLYGON_OFFSET_POINT, GL_POLYGON_OFFSET_LINE, GL_POLYGON_OFFSET_FILL}) {
        Switch(kind, raster.depthBias != 0 || raster.slopeBias != 0);
    }
    gl.PolygonOffset(raster.slopeBias, raster.depthBias);
}

GLint WrapOf(Address address) {
    static constexpr GLenum wraps[] = {GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE, GL_CLAMP_TO_BORDER,
                                       GL_MIRROR_CLAMP_TO_EDGE_EXT};
    const bool mirrorsOnce =
        HasExtension("GL_ARB_texture_mirror_clamp_to_edge") || HasExtension("GL_EXT_texture_mirror_clamp");
    // Numbers above MirrorOnce fall back as well, since Pick would turn them into that last entry.
    return static_cast<GLint>(Pick(wraps, address >= Address::MirrorOnce && !mirrorsOnce ? Address::Mirror : address));
}

GLuint CreateSampler(const Sampler& sampler) {
    const auto filter = [](bool linear, MipFilter between) -> GLint {
        if (between == MipFilter::None) return linear ? GL_LINEAR : GL_NEAREST;
        if (between == MipFilter::Nearest) return linear ? GL_LINEAR_MIPMAP_NEAREST : GL_NEAREST_MIPMAP_NEAREST;
        return linear ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_LINEAR;
    };
    GLuint name;
    gl.GenSamplers(1, &name);
    gl.SamplerParameteri(name, GL_TEXTURE_MIN_FILTER, filter(sampler.shrinksLinear, sampler.mipFilter));
    gl.SamplerParameteri(name, GL_TEXTURE_MAG_FILTER, filter(sampler.enlargesLinear, MipFilter::None));
    gl.SamplerParameteri(name, GL_TEXTURE_WRAP_S, WrapOf(sampler.u));
    gl.SamplerParameteri(name, GL_TEXTURE_WRAP_T, WrapOf(sampler.v));
    gl.SamplerParameteri(name, GL_TEXTURE_WRAP_R, WrapOf(sampler.w));
    gl.SamplerParameterf(name, GL_TEXTURE_LOD_BIAS, sampler.levelBias);
    gl.SamplerParameterf(name, GL_TEXTURE_MIN_LOD, std::clamp(sampler.firstLevel, 0.0F, 1000.0F));
    gl.SamplerParameterf(name, GL_TEXTURE_MAX_LOD, std::clamp(sampler.lastLevel, 0.0F, 1000.0F));
    gl.SamplerParameterfv(name, GL_TEXTURE_BORDER_COLOR, sampler.border.data());
    const Card* card = sampler.anisotropy > 1 ? FindCard() : nullptr;
    // Otherwise the object keeps OpenGL's default of 1. With a limit of 8, a wish for 16 becomes
    // 8.
    if (card && card->mostAnisotropy > 1) {
        gl.SamplerParameteri(name, GL_TEXTURE_MAX_ANISOTROPY_EXT, std::min(sampler.anisotropy, card->mostAnisotropy));
    }
    return name;
}

GLuint SamplerObject(const Sampler& sampler) {
    const auto found = std::ranges::find(samplerObjects, sampler, &std::pair<Sampler, GLuint>::first);
    return (found != samplerObjects.end() ? *found : samplerObjects.emplace_back(sampler, CreateSampler(sampler)))
        .second;
}

void Activate(int slot) {
    if (Changes(sent.activeSlot, slot)) gl.ActiveTexture(GL_TEXTURE0 + slot);
}

// How an element lies in a buffer. The count may also be GL_BGRA, which means four components with
// red and blue swapped. A normalized byte of 255 reaches the shader as 1.0, and one that isn't
// normalized as 255.0.
struct ElementForm {
    GLint count;
    GLenum type;
    GLboolean normalized;
    size_t size;
};

const ElementForm& FormOf(ElementType type) {
    static constexpr ElementForm forms[] = {
        {1, GL_FLOAT, false, 4},         {2, GL_FLOAT, false, 8},        {3, GL_FLOAT, false, 12},
        {4, GL_FLOAT, false, 16},        {4, GL_UNSIGNED_BYTE, true, 4}, {GL_BGRA, GL_UNSIGNED_BYTE, true, 4},
        {4, GL_UNSIGNED_BYTE, false, 4},
    };
    // The rows stand in the order of ElementType, whose value is the index without a clamp. A new
    // type needs its row here, and the check counts on Bytes4 being the last value.
    static_assert(std::size(forms) == static_cast<size_t>(ElementType::Bytes4) + 1);
    return forms[static_cast<size_t>(type)];
}

void BindInput(GLuint slot, const Input& input) {
    // Read before Changes overwrites the record.
    const bool wasRead = sent.inputs[slot].buffer != 0;
    if (!Changes(sent.inputs[slot], input)) return;
    if (!input.buffer) {
        gl.DisableVertexAttribArray(slot);
        gl.VertexAttrib4f(slot, 0, 0, 0, 1);  // a draw from a buffer leaves this value undefined
        return;
    }
    const ElementForm& form = FormOf(input.type);
    // VertexAttribPointer takes the buffer that is bound at that moment, so this bind must come
    // first and needs no record.
    gl.BindBuffer(GL_ARRAY_BUFFER, input.buffer);
    gl.VertexAttribPointer(slot, form.count, form.type, form.normalized, static_cast<GLsizei>(input.stride),
                           reinterpret_cast<const void*>(input.offset));
    if (!wasRead) gl.EnableVertexAttribArray(slot);
}

}  // namespace

void SendSettings(const State& state) {
    const Texture* target = state.targets[0].texture.get();
    SendViewport(state.viewport);
    SendBlend(state.blend, target && HasAlpha(target->Description().format));
    SendDepthTest(state.depthTest);
    SendRaster(state.raster);
}

// A clear obeys the scissor and the masks. These go through the record, so the next SendSettings
// sends again what its draw needs.
void OpenForWriting(const RECT& area) {
    SendScissor(area);
    SendWriteMask(allChannels);
    SendDepthWrites(true);
}

GLenum TargetOf(Shape shape) {
    return shape == Shape::Flat ? GL_TEXTURE_2D : shape == Shape::Cube ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_3D;
}

void BindTexture(int slot, Shape shape, GLuint texture, const Sampler& sampler) {
    // A slot of OpenGL holds one texture for each shape, so a flat and a cube texture can both
    // stay recorded in slot 2.
    if (Changes(sent.textures[slot][static_cast<size_t>(shape)], texture)) {
        Activate(slot);
        gl.BindTexture(TargetOf(shape), texture);
    }
    if (Changes(sent.samplers[slot], sampler)) gl.BindSampler(slot, SamplerObject(sampler));
}

// Binds each time and records only the active slot, so that a later BindTexture activates its own.
// Calls that change the texture act on the active slot, so they must come before another slot is
// activated.
void BindForChange(GLenum target, GLuint texture) {
    Activate(slotForChanges);
    gl.BindTexture(target, texture);
}

void BindConstants(int slot, GLuint buffer) {
    if (Changes(sent.constants[slot], buffer)) gl.BindBufferBase(GL_UNIFORM_BUFFER, slot, buffer);
}

void BindInputs(const std::array<Input, inputSlots>& inputs) {
    // Empty inputs are passed on too, so that arrays of an earlier draw don't stay enabled.
    for (GLuint slot = 0; slot < inputs.size(); ++slot) BindInput(slot, inputs[slot]);
}

size_t SizeOf(ElementType type) { return FormOf(type).size; }

// OpenGL unbinds a deleted texture. If name 7 stayed recorded, a new texture 7 would seem bound
// already and BindTexture would skip it.
void ForgetTexture(GLuint texture) {
    for (auto& slot : sent.textures) std::ranges::replace(slot, texture, GLuint{0});
}

void ForgetBuffer(GLuint buffer) {
    std::ranges::replace(sent.constants, buffer, GLuint{0});
    for (GLuint slot = 0; slot < sent.inputs.size(); ++slot) {
        // An enabled array must not go on reading from a deleted buffer, so the slot is disabled
        // now and gets its constant value.
        if (sent.inputs[slot].buffer == buffer) BindInput(slot, {});
    }
}

}  // namespace win::gpu
