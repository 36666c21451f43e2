/*
 * Turns a State and its vertices into OpenGL draw calls. Draw, DrawIndexed and DrawInWindow work
 * out which vertices are read and hand them to Prepare, which binds the program and all that it
 * needs, and answers false when nothing is to be drawn. The draw call follows only after a true.
 * Bytes in plain memory pass through two streams that live across draws. Inputs are bound so that
 * the first vertex read is number 0, which is why array draws start at 0 and indexed ones subtract
 * their least index.
 */
#include "gpu_draw.h"

#include <cstring>
#include <optional>
#include <utility>

#include "gpu_area.h"
#include "gpu_quad.h"
#include "opengl_framebuffer.h"
#include "opengl_program.h"
#include "opengl_state.h"

namespace win::gpu {

namespace {

// The vertices that a draw reads.
struct Range {
    size_t first, count;
};

// Gives false, so that a check can end in `return Drop(...)` or `|| Drop(...)`.
bool Drop(std::string_view reason) {
    ReportError("A draw was dropped: " + std::string(reason));
    return false;
}

GLenum ModeOf(Topology topology) {
    constexpr GLenum modes[] = {GL_POINTS, GL_LINES, GL_LINE_STRIP, GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN};
    // Topology counts from 1, so Lines, which is 2, takes modes[1]. Prepare has turned down values
    // outside the enum before this is asked.
    return modes[static_cast<size_t>(topology) - 1];
}

// Where the card finds vertices or indices.
struct Place {
    GLuint buffer;
    size_t offset;
};

// Takes plain memory to the card. Each draw's bytes go behind those of the draw before, where the card reads nothing
// yet, so nobody waits. Only a full buffer gets fresh storage: for every draw, that would cost ten times as much.
class Stream {
public:
    constexpr explicit Stream(GLenum target) : target_(target) {}

    // Leaves the buffer bound.
    Place Append(std::span<const uint8_t> bytes) {
        // Made at the first use, because the streams are globals and exist before any context
        // does.
        if (!name_) gl.GenBuffers(1, &name_);
        gl.BindBuffer(target_, name_);
        const auto count = static_cast<GLsizeiptr>(bytes.size());
        // Fresh storage leaves the old one to the draws that still read it. A range larger than
        // the usual 8 MiB gets storage of just its own size.
        if (used_ + count > size_) {
            size_ = std::max(usualSize, count);
            used_ = 0;
            gl.BufferData(target_, size_, nullptr, GL_STREAM_DRAW);
        }
        // The next start is rounded up to 64: after 100 bytes at offset 0, used_ becomes 128. The
        // unsynchronized mapping below relies on used_ never going back unless the storage is
        // fresh.
        const GLintptr offset = std::exchange(used_, used_ + (count + alignment - 1) / alignment * alignment);
        void* room = gl.MapBufferRange(target_, offset, count,
                                       GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT);
        if (room) std::memcpy(room, bytes.data(), bytes.size());
        // Unmapping gives false when the contents were lost meanwhile. A size of 0 makes the next
        // Append ask for fresh storage, however few bytes it brings.
        if (!room || !gl.UnmapBuffer(target_)) size_ = 0;  // the storage is missing or spoilt
        return {name_, static_cast<size_t>(offset)};
    }

private:
    static constexpr GLsizeiptr usualSize = 8 << 20, alignment = 64;

    const GLenum target_;
    GLuint name_ = 0;
    GLsizeiptr size_ = 0, used_ = 0;
};
Stream vertexStream(GL_ARRAY_BUFFER), indexStream(GL_ELEMENT_ARRAY_BUFFER);

// Needs a buffer, and bytes that lie within it, as Elements::Of makes them.
size_t OffsetInBuffer(const Elements& elements) { return elements.bytes.data() - elements.buffer->Bytes().data(); }

// What stands in for the buffer of an empty slot.
GLuint Zeros(size_t atLeast) {
    // One buffer serves all empty slots and grows to the largest size asked for: 64, 256 and 64
    // bytes in turn fill it only twice. It is filled through the copy target, so the bindings for
    // vertices and indices stay as they are.
    static GLuint name = 0;
    static size_t size = 0;
    if (size >= atLeast) return name;
    size = atLeast;
    if (!name) gl.GenBuffers(1, &name);
    gl.BindBuffer(GL_COPY_WRITE_BUFFER, name);
    gl.BufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(size), std::vector<uint8_t>(size).data(),
                  GL_STATIC_DRAW);
    return name;
}

void SendConstants(const State& state, const Program& program) {
    for (const auto& [slot, size] : program.blocks) {
        // Slots below constantSlots belong to the vertex shader and the rest to the pixel shader,
        // so slot constantSlots + 2 takes pixelConstants[2].
        const auto& buffer =
            (slot < constantSlots ? state.vertexConstants : state.pixelConstants)[slot % constantSlots];
        BindConstants(slot, buffer ? buffer->Use(size) : Zeros(size));
    }
}

void SendPixelSize(const State& state, Topology topology, Program& program) {
    // Clip space is 2 wide, so in a viewport of 800 pixels one is 2 / 800 = 0.0025. Prepare has
    // turned away empty viewports, which would divide by 0. The last number asks for the centring
    // of points, which is left out when a geometry shader decides what is drawn.
    const std::array<float, 4> pixels = {2.0F / static_cast<float>(Width(state.viewport.area)),
                                         2.0F / static_cast<float>(Height(state.viewport.area)), state.pixelShift,
                                         topology == Topology::Points && !state.geometryShader ? 1.0F : 0.0F};
    if (Changes(program.sentPixels, pixels)) gl.Uniform4fv(program.pixelsLocation, 1, pixels.data());
}

// Gives OpenGL's names of the textures that the program reads.
std::array<GLuint, textureSlots> SendTextures(const State& state, const Program& program) {
    std::array<GLuint, textureSlots> names = {};
    for (const auto& [slot, shape] : program.textures) {
        Texture* texture = state.textures[slot].get();
        // A texture of another shape, or with several samples, counts as none: its name stays 0,
        // so it can't clash with a target in SendTargets either.
        if (texture && texture->Description().shape == shape && texture->Description().samples == 1) {
            names[slot] = texture->Use();
        }
        BindTexture(slot, shape, names[slot], state.samplers[slot]);
    }
    return names;
}

bool SendTargets(const State& state, const Program& program, const std::array<GLuint, textureSlots>& sampled) {
    Attachments attachments;
    // Called only for the colour slots that the program writes and, with the depth test on, for
    // the depth surface. Other surfaces in the state are neither checked nor attached, so a draw
    // may read them.
    const auto attach = [&](Attachment& attachment, const Surface& surface, bool forDepth) {
        if (!surface.texture) return true;
        const TextureDescription& description = surface.texture->Description();
        if (!surface.texture->Has(surface.part) || description.shape == Shape::Volume ||
            IsDepth(description.format) != forDepth || !CanDrawTo(description.format)) {
            return Drop("a target is none that can be drawn to");
        }
        attachment = AttachmentOf(surface);
        return std::ranges::count(sampled, attachment.texture) == 0 || Drop("it reads a texture that it draws to");
    };
    for (int slot = 0; slot < targetSlots; ++slot) {
        if (program.targets[slot] && !attach(attachments.colors[slot], state.targets[slot], false)) return false;
    }
    if (state.depthTest.enabled && !attach(attachments.depth, state.depthSurface, true)) return false;
    if (attachments == Attachments{}) return false;  // nothing would change
    return DrawInto(attachments) || Drop("its targets don't go together");
}

// The first vertex of the range becomes number 0.
bool SendVertices(const State& state, const Program& program, const Elements& vertices, Range range) {
    std::array<const Element*, inputSlots> elements = {};
    size_t vertexSize = 0;  // of what is read: the last vertex needs no more
    for (const auto& [name, slot] : program.attributes) {
        const auto element = std::ranges::find(*state.layout, name, &Element::name);
        if (element == state.layout->end()) continue;
        elements[slot] = &*element;
        vertexSize = std::max(vertexSize, element->offset + SizeOf(element->type));
    }
    const size_t stride = vertices.stride, available = vertices.bytes.size();
    // The last vertex needs only vertexSize bytes, not a whole stride. With a stride of 20, a
    // vertexSize of 16 and 96 bytes, (96 - 16) / 20 + 1 = 5 vertices fit, where 96 / 20 would give
    // 4.
    const size_t held = stride == 0 || vertexSize > available ? 0 : (available - vertexSize) / stride + 1;
    // Compared by subtraction, since first + count could overflow: DrawIndexed may pass a `first`
    // that has wrapped around to a huge number.
    if (range.first > held || range.count > held - range.first) return Drop("it would read past its vertices");

    // The count is at least 1 here, as the callers see to, so count - 1 can't wrap.
    const auto bytes = vertices.bytes.subspan(range.first * stride, (range.count - 1) * stride + vertexSize);
    const auto [buffer, start] = vertices.buffer
                                     ? Place{vertices.buffer->Use(), OffsetInBuffer(vertices) + range.first * stride}
                                     : vertexStream.Append(bytes);
    std::array<Input, inputSlots> inputs;
    for (int slot = 0; slot < inputSlots; ++slot) {
        if (const Element* element = elements[slot])
            inputs[slot] = {buffer, element->type, start + element->offset, stride};
    }
    BindInputs(inputs);
    return true;
}

// Sends all but the indices. False when nothing is to be drawn.
bool Prepare(const State& state, Topology topology, const Elements& vertices, Range range, bool inWindow = false) {
    // An empty viewport is no mistake of the caller, so nothing is reported.
    if (IsEmpty(state.viewport.area) || !UseContext()) return false;
    if (!state.vertexShader || !state.pixelShader || !state.layout) return Drop("it lacks a shader or a layout");
    if (topology < Topology::Points || topology > Topology::TriangleFan) return Drop("it has no topology");
    Program* program = UseProgram(state);
    if (!program) return false;
    // Comes before the targets, which are checked against the names of the textures that are read.
    const auto sampled = SendTextures(state, *program);
    if (!inWindow && !SendTargets(state, *program, sampled)) return false;
    if (!SendVertices(state, *program, vertices, range)) return false;
    // Chosen again after textures and vertices are sent, so that nothing done for them can leave
    // another target in place.
    if (inWindow) DrawIntoWindow();
    SendConstants(state, *program);
    SendPixelSize(state, topology, *program);
    SendSettings(state);  // last, since the first use of a texture clears it
    ++counts.draws;
    return true;
}

template <class Index>
Range RangeOf(std::span<const uint8_t> indices) {
    // Starts from the extremes, so the span must hold at least one index. The indices 5, 7, 6 give
    // {5, 3}.
    Index least = static_cast<Index>(-1), most = 0;
    for (size_t offset = 0; offset < indices.size(); offset += sizeof(Index)) {
        Index index;
        // Copied out, since indices in plain memory need not be aligned.
        std::memcpy(&index, &indices[offset], sizeof index);
        least = std::min(least, index);
        most = std::max(most, index);
    }
    return {least, size_t{most} - least + 1};
}

}  // namespace

Elements Elements::Of(Buffer& buffer, size_t offset, size_t stride) {
    // An offset past the end gives no bytes instead of a bad span, and a draw that needs some is
    // then dropped.
    return {buffer.Bytes().subspan(std::min(offset, buffer.Bytes().size())), stride, &buffer};
}

void Draw(const State& state, Topology topology, const Elements& vertices, size_t first, size_t count) {
    if (count > 0 && Prepare(state, topology, vertices, {first, count})) {
        gl.DrawArrays(ModeOf(topology), 0, static_cast<GLsizei>(count));
    }
}

void DrawIndexed(const State& state, Topology topology, const Elements& vertices, const Elements& indices, size_t first,
                 size_t count, int baseVertex) {
    if (count == 0) return;
    // Any other stride counts as holding no indices, so such a draw is refused by the next check.
    const size_t size = indices.stride, held = size == 2 || size == 4 ? indices.bytes.size() / size : 0;
    if (first > held || count > held - first) return void(Drop("it would read past its indices"));
    const auto bytes = indices.bytes.subspan(first * size, count * size);
    const Range named = size == 2 ? RangeOf<uint16_t>(bytes) : RangeOf<uint32_t>(bytes);
    // A first vertex below 0 becomes one that no buffer holds.
    if (!Prepare(state, topology, vertices, {named.first + baseVertex, named.count})) return;

    size_t offset = 0;
    if (indices.buffer) {
        // The draw call takes its indices from the element buffer bound at that moment, so both
        // branches have to leave the right one bound.
        gl.BindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices.buffer->Use());
        offset = OffsetInBuffer(indices) + first * size;
    } else {
        offset = indexStream.Append(bytes).offset;
    }
    // Shifts the least index to vertex 0. With indices 100 to 102 and a baseVertex of 10, the
    // inputs start at vertex 110; index 101 then becomes 1, which is vertex 111. So baseVertex
    // must not be added again here.
    gl.DrawElementsBaseVertex(ModeOf(topology), static_cast<GLsizei>(count),
                              size == 2 ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT, reinterpret_cast<const void*>(offset),
                              static_cast<GLint>(0 - named.first));
}

void DrawInWindow(const Quad& quad) {
    // The context must be in use already, as these calls come before Prepare asks for it. Clearing
    // first leaves the window black even when the quad is dropped.
    DrawIntoWindow();
    OpenForWriting(quad.state.viewport.area);
    gl.ClearBufferfv(GL_COLOR, 0, Color{0, 0, 0, 1}.data());
    if (Prepare(quad.state, Topology::TriangleStrip, quad.Vertices(), {0, quad.corners.size()}, true)) {
        gl.DrawArrays(GL_TRIANGLE_STRIP, 0, static_cast<GLsizei>(quad.corners.size()));
    }
}

}  // namespace win::gpu
