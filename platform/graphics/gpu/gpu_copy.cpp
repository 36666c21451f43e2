#include "gpu_area.h"
#include "gpu_quad.h"
#include "opengl_format.h"
#include "opengl_framebuffer.h"
#include "opengl_state.h"

// The clears and copies of gpu_draw.h.
namespace win::gpu {

namespace {

bool Exists(const Surface& surface) {
    return surface.texture && surface.texture->Has(surface.part) &&
           surface.texture->Description().shape != Shape::Volume;
}

Format FormatOf(const Surface& surface) { return surface.texture->Description().format; }

Attachments Alone(const Surface& surface) { return Alone(AttachmentOf(surface), FormatOf(surface)); }

void ClearTo(const Surface& surface, const RECT& area, GLenum buffer, const float* value) {
    if (!Exists(surface) || IsDepth(FormatOf(surface)) != (buffer == GL_DEPTH) || !CanDrawTo(FormatOf(surface))) {
        return ReportError("A clear doesn't fit its surface");
    }
    const RECT part = Overlap(area, surface.Area());
    if (IsEmpty(part) || !UseContext() || !DrawInto(Alone(surface))) return;
    OpenForWriting(part);
    gl.ClearBufferfv(buffer, 0, value);
}

void Blit(const Surface& source, const RECT& from, const Surface& destination, const RECT& to) {
    const Attachments read = Alone(source), drawn = Alone(destination);
    // Making a framebuffer binds it for reading too, so the destination's is made first.
    if (!DrawInto(drawn) || !ReadFrom(read) || !DrawInto(drawn)) return ReportError("The card can't make a copy");
    OpenForWriting(to);
    gl.BlitFramebuffer(from.left, from.top, from.right, from.bottom, to.left, to.top, to.right, to.bottom,
                       IsDepth(FormatOf(source)) ? GL_DEPTH_BUFFER_BIT : GL_COLOR_BUFFER_BIT, GL_NEAREST);
}

void CopyThroughMemory(const Surface& source, const RECT& from, const Surface& destination, const RECT& to) {
    const Layout layout = LayoutOf(FormatOf(source));
    const size_t pitch = layout.RowBytes(Width(from));
    std::vector<uint8_t> bytes(pitch * layout.Blocks(Height(from)));
    source.texture->Read(source.part, from, bytes.data(), pitch);
    destination.texture->Write(destination.part, to, bytes.data(), pitch);
}

// A plain texture that has the same in that area. Without a texture when there is no memory.
Surface Snapshot(const Surface& source, const RECT& area) {
    const Format format = FormatOf(source);
    const RECT part = CanAttach(format) ? area : source.Area();
    const bool missingAreOne = source.texture->Description().missingChannelsAreOne;
    const Surface copy = {Texture::Create(
        {.format = format, .width = part.right, .height = part.bottom, .missingChannelsAreOne = missingAreOne})};
    if (copy.texture) {
        Copy(source, part, copy, {part.left, part.top});
    } else {
        ReportError("There is no memory for a copy");
    }
    return copy;
}

}  // namespace

void Clear(const Surface& target, const RECT& area, const Color& color) {
    ClearTo(target, area, GL_COLOR, color.data());
}

void ClearDepth(const Surface& depthSurface, const RECT& area, float depth) {
    ClearTo(depthSurface, area, GL_DEPTH, &depth);
}

void Stretch(const Surface& source, const RECT& from, const Surface& target, const RECT& to, bool linear) {
    if (IsEmpty(from) || IsEmpty(to)) return;
    if (!Exists(source) || !Exists(target) || !LiesWithin(from, source.Area())) {
        return ReportError("A stretch doesn't fit its surfaces");
    }
    const TextureDescription& description = source.texture->Description();
    const bool isPlain = description.shape == Shape::Flat && description.samples == 1 && source.part.level == 0;
    const Surface read = isPlain && source.texture != target.texture ? source : Snapshot(source, from);
    if (!read.texture) return;
    Quad quad = MakeQuad(read.texture, from, {target.Area().right, target.Area().bottom}, to);
    quad.state.targets[0] = target;
    quad.state.samplers[0].shrinksLinear = quad.state.samplers[0].enlargesLinear = linear;
    Draw(quad.state, Topology::TriangleStrip, quad.Vertices(), 0, quad.corners.size());
}

void Copy(const Surface& source, const RECT& from, const Surface& destination, POINT corner) {
    if (IsEmpty(from)) return;
    const RECT to = MovedTo(from, corner);
    if (!Exists(source) || !Exists(destination) || FormatOf(source) != FormatOf(destination) ||
        !source.texture->Has(source.part, from) || !destination.texture->Has(destination.part, to)) {
        return ReportError("A copy doesn't fit its surfaces");
    }
    UseContext();
    if (!CanAttach(FormatOf(source))) return CopyThroughMemory(source, from, destination, to);

    // A blit must not read what it writes. It can average samples or pass them on, but do nothing else with them.
    const int samples = source.texture->Description().samples, wanted = destination.texture->Description().samples;
    const bool isPlain = source != destination && (samples == 1 || (from == to && (wanted == 1 || wanted == samples)));
    const Surface read = isPlain ? source : Snapshot(source, from);
    if (read.texture) Blit(read, from, destination, to);
}

}  // namespace win::gpu
