/*
 * Keeps texels on the card, moves them between there and memory, and puts off the zeroing that a
 * new texture promises. Create checks the description against the driver's limits, then Allocate
 * gives every level and face storage without contents. Such a part stays in unwritten_ until its
 * first write or until Use, which erases what is left before it hands out the OpenGL name. Both
 * write methods end in Send, and Erase falls back on it too.
 */
#include "gpu_texture.h"

#include <bit>
#include <utility>

#include "gpu_area.h"
#include "gpu_draw.h"
#include "opengl_format.h"
#include "opengl_framebuffer.h"
#include "opengl_state.h"

namespace win::gpu {

namespace {

int FacesOf(const TextureDescription& description) { return description.shape == Shape::Cube ? 6 : 1; }
// A volume 8 deep has 8 >> 2 = 2 slices at level 2, and from level 3 on it stays at 1.
int SlicesOf(const TextureDescription& description, int level) { return std::max(description.depth >> level, 1); }

GLenum TargetOf(const TextureDescription& description) {
    return description.samples > 1 ? GL_TEXTURE_2D_MULTISAMPLE : TargetOf(description.shape);
}

GLenum TargetOf(const TextureDescription& description, Subresource part) {
    // OpenGL numbers the six face targets in a row, in the order of Subresource, so face 3 is -y.
    // Binding and parameters need the other overload, for the whole texture.
    return description.shape == Shape::Cube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + part.face : TargetOf(description);
}

bool IsPossible(const TextureDescription& wanted) {
    const int largest = LargestTexture(wanted.shape);
    const auto fits = [&](int side) { return side >= 1 && side <= largest; };
    if (!CanSample(wanted.format) || !fits(wanted.width) || !fits(wanted.height) || !fits(wanted.depth)) return false;
    if (wanted.levels < 1 || wanted.levels > CountLevels(wanted.width, wanted.height, wanted.depth)) return false;
    if (wanted.samples != 1 &&
        (wanted.shape != Shape::Flat || wanted.levels > 1 || !CanDrawTo(wanted.format, wanted.samples))) {
        return false;
    }
    // OpenGL has no depth formats for volumes, and both Allocate and Send treat a volume as plain
    // texels before they ask about blocks.
    if (wanted.shape == Shape::Volume) return LayoutOf(wanted.format).blockSide == 1 && !IsDepth(wanted.format);
    return wanted.depth == 1 && (wanted.shape == Shape::Flat || wanted.width == wanted.height);
}

void SendChannels(const TextureDescription& description) {
    constexpr std::string_view letters = "rgba01";
    constexpr GLint sources[] = {GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA, GL_ZERO, GL_ONE};
    GLint swizzle[4];
    // Each letter in `reads` picks the source of one channel. With missingChannelsAreOne an "rg01"
    // acts as "rg11", so blue gives 1 instead of 0. A letter outside the six would index past
    // `sources`.
    std::ranges::transform(ToOpenGl(description.format).reads, swizzle, [&](char letter) {
        return sources[letters.find(letter == '0' && description.missingChannelsAreOne ? '1' : letter)];
    });
    gl.TexParameteriv(TargetOf(description), GL_TEXTURE_SWIZZLE_RGBA, swizzle);
}

// OpenGL counts the length of a row in texels, and takes compressed rows only back to back.
bool TakesPitch(Layout layout, int width, size_t pitch) {
    const size_t rowBytes = layout.RowBytes(width);
    // With 4 bytes a texel and a width of 3 a row has 12 bytes. A pitch of 16 passes as a row of 4
    // texels; 14 is no whole number of texels, so Send packs such rows first and Read fetches the
    // whole level.
    return pitch == rowBytes || (layout.blockSide == 1 && pitch > rowBytes && pitch % layout.blockBytes == 0);
}

}  // namespace

int LargestTexture(Shape shape) {
    // Asked of the driver once, at the first call, so the context must be current by then. The
    // order is that of Shape.
    static const int ofDriver[] = {Limit(GL_MAX_TEXTURE_SIZE), Limit(GL_MAX_CUBE_MAP_TEXTURE_SIZE),
                                   Limit(GL_MAX_3D_TEXTURE_SIZE)};
    const int largest = ofDriver[static_cast<size_t>(shape)], ofTest = testing::graphics.largestTexture;
    return ofTest > 0 ? std::min(largest, ofTest) : largest;
}

int CountLevels(int width, int height, int depth) {
    // The largest side decides: 300 by 200 needs 9 bits, hence 9 levels from 300 down to 1. Sizes
    // below 1 count as 1.
    return static_cast<int>(std::bit_width(static_cast<unsigned>(std::max({width, height, depth, 1}))));
}

std::shared_ptr<Texture> Texture::Create(const TextureDescription& description) {
    if (!UseContext() || !IsPossible(description)) return nullptr;
    std::shared_ptr<Texture> texture(new Texture(description));
    return texture->Allocate() ? texture : nullptr;
}

Texture::Texture(const TextureDescription& description) : description_(description) {
    for (int face = 0; face < FacesOf(description); ++face) {
        for (int level = 0; level < description.levels; ++level) unwritten_.push_back({level, face});
    }
}

Texture::~Texture() {
    // At the end of the process UseContext refuses, and the name is left to go with the context.
    if (UseContext()) DeleteTexture(name_);
}

bool Texture::Allocate() {
    const OpenGlFormat& format = ToOpenGl(description_.format);
    const Layout layout = LayoutOf(description_.format);
    // Drops errors of earlier calls, so that the answer at the end concerns this texture alone,
    // above all whether memory ran out.
    TakeOpenGlError();
    gl.GenTextures(1, &name_);
    BindForChange(TargetOf(description_), name_);
    if (description_.samples == 1) {
        // Unless told otherwise OpenGL expects levels down to one texel, and a mipmapped texture
        // that lacks some counts as incomplete.
        gl.TexParameteri(TargetOf(description_), GL_TEXTURE_MAX_LEVEL, description_.levels - 1);
        SendChannels(description_);
    }
    // Nothing is written yet, so the list still names every level of every face.
    for (const Subresource part : unwritten_) {
        const GLenum target = TargetOf(description_, part);
        const int width = Area(part.level).right, height = Area(part.level).bottom;
        if (description_.samples > 1) {
            gl.TexImage2DMultisample(target, description_.samples, format.stored, width, height, GL_TRUE);
        } else if (description_.shape == Shape::Volume) {
            gl.TexImage3D(target, part.level, format.stored, width, height, SlicesOf(description_, part.level), 0,
                          format.channels, format.type, nullptr);
        } else if (layout.blockSide > 1) {
            const auto size = static_cast<GLsizei>(layout.RowBytes(width) * layout.Blocks(height));
            gl.CompressedTexImage2D(target, part.level, format.stored, width, height, 0, size, nullptr);
        } else {
            gl.TexImage2D(target, part.level, format.stored, width, height, 0, format.channels, format.type, nullptr);
        }
    }
    return !TakeOpenGlError();
}

RECT Texture::Area(int level) const {
    return {0, 0, std::max(description_.width >> level, 1), std::max(description_.height >> level, 1)};
}

bool Texture::Has(Subresource part) const {
    return part.level >= 0 && part.level < description_.levels && part.face >= 0 && part.face < FacesOf(description_);
}

bool Texture::Has(Subresource part, const RECT& area) const {
    if (!Has(part) || !LiesWithin(area, Area(part.level))) return false;
    const int side = LayoutOf(description_.format).blockSide;
    const RECT all = Area(part.level);
    // With blocks of 4 and a level 10 wide, columns 4 to 8 and 4 to 10 pass, while 4 to 9 would
    // cut a block.
    return area.left % side == 0 && area.top % side == 0 && (area.right % side == 0 || area.right == all.right) &&
           (area.bottom % side == 0 || area.bottom == all.bottom);
}

void Texture::Write(Subresource part, const RECT& area, const void* pixels, size_t pitch) {
    if (!Has(part, area) || description_.samples > 1 || description_.shape == Shape::Volume) {
        return ReportError("A write doesn't fit its texture");
    }
    UseContext();
    // std::erase gives 1 only at the first write to this part. A write of the whole level then
    // needs no zeros; a smaller one does, and before Send, since Erase clears the whole level.
    if (std::erase(unwritten_, part) && area != Area(part.level)) Erase(part);
    Send(part, area, 0, pixels, pitch);
}

void Texture::WriteSlices(int level, const RECT& area, int front, int back, const void* pixels, size_t pitch,
                          size_t slicePitch) {
    const Subresource part = {level};
    if (!Has(part, area) || description_.shape != Shape::Volume || front < 0 || front >= back ||
        back > SlicesOf(description_, level)) {
        return ReportError("A write doesn't fit its volume");
    }
    UseContext();
    // Here a part is a whole level of the volume, so slices left out need zeros as much as texels
    // outside the area.
    const bool isWhole = area == Area(level) && back - front == SlicesOf(description_, level);
    if (std::erase(unwritten_, part) && !isWhole) Erase(part);
    for (int slice = front; slice < back; ++slice) {
        Send(part, area, slice, static_cast<const uint8_t*>(pixels) + (slice - front) * slicePitch, pitch);
    }
}

void Texture::Send(Subresource part, const RECT& area, int slice, const void* pixels, size_t pitch) {
    const OpenGlFormat& format = ToOpenGl(description_.format);
    const Layout layout = LayoutOf(description_.format);
    const int width = Width(area), height = Height(area);
    const size_t rowBytes = layout.RowBytes(width), size = rowBytes * layout.Blocks(height);
    std::vector<uint8_t> packed;
    if (!TakesPitch(layout, width, pitch)) {
        packed.resize(size);
        layout.CopyRows(width, height, pixels, pitch, packed.data(), rowBytes);
        pixels = packed.data();
        pitch = rowBytes;
    }

    const GLenum target = TargetOf(description_, part);
    BindForChange(TargetOf(description_), name_);
    // This setting outlives the call, so each upload sets it anew. 0 means rows as long as the
    // area; a pitch of 16 with 4 bytes a texel gives 4 when the area is narrower.
    gl.PixelStorei(GL_UNPACK_ROW_LENGTH, pitch == rowBytes ? 0 : static_cast<GLint>(pitch / layout.blockBytes));
    if (description_.shape == Shape::Volume) {
        gl.TexSubImage3D(target, part.level, area.left, area.top, slice, width, height, 1, format.channels, format.type,
                         pixels);
    } else if (layout.blockSide > 1) {
        gl.CompressedTexSubImage2D(target, part.level, area.left, area.top, width, height, format.stored,
                                   static_cast<GLsizei>(size), pixels);
    } else {
        gl.TexSubImage2D(target, part.level, area.left, area.top, width, height, format.channels, format.type, pixels);
    }
}

void Texture::Erase(Subresource part) {
    const Format format = description_.format;
    const RECT all = Area(part.level);
    // A clear on the card spares sending zeros, and multisampled textures take no uploads at all.
    // name_ is used directly because Use would come back here for the same part.
    if (description_.shape != Shape::Volume && CanAttach(format, description_.samples) &&
        DrawInto(Alone({name_, TargetOf(description_, part), part.level}, format))) {
        OpenForWriting(all);
        return gl.ClearBufferfv(IsDepth(format) ? GL_DEPTH : GL_COLOR, 0, Color{}.data());
    }
    const Layout layout = LayoutOf(format);
    const std::vector<uint8_t> zeros(layout.RowBytes(all.right) * layout.Blocks(all.bottom));
    for (int slice = 0; slice < SlicesOf(description_, part.level); ++slice) {
        Send(part, all, slice, zeros.data(), layout.RowBytes(all.right));
    }
}

void Texture::Read(Subresource part, const RECT& area, void* pixels, size_t pitch) {
    if (!Has(part, area) || description_.shape == Shape::Volume) return ReportError("A read doesn't fit its texture");
    UseContext();
    if (description_.samples > 1) {
        // ReadPixels can't read multisampled framebuffers. The copy reaches from (0, 0) to the
        // area's far corner, so the same area is valid in it.
        const Surface averaged = {Create({description_.format, area.right, area.bottom})};
        if (!averaged.texture) return ReportError("There is no memory for the average of samples");
        const std::shared_ptr<Texture> self(std::shared_ptr<Texture>(), this);  // which owns nothing
        Copy({self}, area, averaged, {area.left, area.top});
        return averaged.texture->Read({}, area, pixels, pitch);
    }

    ++counts.readBacks;
    const OpenGlFormat& format = ToOpenGl(description_.format);
    const Layout layout = LayoutOf(description_.format);
    const Attachment attachment = {Use(), TargetOf(description_, part), part.level};
    if (TakesPitch(layout, Width(area), pitch) && CanAttach(description_.format) &&
        ReadFrom(Alone(attachment, description_.format))) {
        gl.PixelStorei(GL_PACK_ROW_LENGTH, static_cast<GLint>(pitch / layout.blockBytes));
        return gl.ReadPixels(area.left, area.top, Width(area), Height(area), format.channels, format.type, pixels);
    }

    // Without a framebuffer OpenGL gives only whole levels.
    const size_t rowBytes = layout.RowBytes(Area(part.level).right);
    std::vector<uint8_t> all(rowBytes * layout.Blocks(Area(part.level).bottom));
    BindForChange(TargetOf(description_), name_);
    // Undoes the row length that the branch above may leave behind; the whole level is packed
    // tightly here.
    gl.PixelStorei(GL_PACK_ROW_LENGTH, 0);
    if (layout.blockSide > 1) {
        gl.GetCompressedTexImage(attachment.target, part.level, all.data());
    } else {
        gl.GetTexImage(attachment.target, part.level, format.channels, format.type, all.data());
    }
    layout.CopyRows(Width(area), Height(area), &all[layout.OffsetOf(area.left, area.top, rowBytes)], rowBytes, pixels,
                    pitch);
}

unsigned Texture::Use() {
    // Every part is cleared, not just one that is wanted, because the name gives access to all of
    // them. Erase leaves the list alone, so the part is removed after it.
    for (; !unwritten_.empty(); unwritten_.pop_back()) Erase(unwritten_.back());
    return name_;
}

Attachment AttachmentOf(const Surface& surface) {
    return {surface.texture->Use(), TargetOf(surface.texture->Description(), surface.part), surface.part.level};
}

}  // namespace win::gpu
