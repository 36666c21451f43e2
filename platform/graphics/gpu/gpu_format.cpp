/*
 * Tells how each Format lies in memory, what OpenGL calls it, and whether the card can sample it
 * or draw to it. The plain facts come from one table with a row for each Format. Whether a format
 * can be attached is found by trying it on a small texture, and the answer is kept.
 */
#include "gpu_format.h"

#include <cstring>
#include <map>
#include <utility>

#include "opengl_format.h"
#include "opengl_framebuffer.h"
#include "opengl_state.h"

namespace win::gpu {

namespace {

struct Row {
    Layout layout;
    // The string at its end tells where red, green, blue and alpha are read from: "rrrg" takes the
    // colour from the first channel and alpha from the second, while "rgb1" fixes alpha at 1.
    OpenGlFormat inOpenGl;
    // Null when the format needs no extension.
    const char* extension = nullptr;
};

constexpr const char *s3tc = "GL_EXT_texture_compression_s3tc", *bptc = "GL_ARB_texture_compression_bptc";

// In the order of Format.
constexpr Row rows[] = {
    {{4}, {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, "rgba"}},
    {{4}, {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, "rgb1"}},
    {{4}, {GL_RGBA8, GL_BGRA, GL_UNSIGNED_BYTE, "rgba"}},
    {{4}, {GL_RGBA8, GL_BGRA, GL_UNSIGNED_BYTE, "rgb1"}},
    {{2}, {GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, "rgb1"}, "GL_ARB_ES2_compatibility"},
    {{2}, {GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, "rgba"}},
    {{2}, {GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, "rgb1"}},
    {{2}, {GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, "rgba"}},
    {{2}, {GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, "rgb1"}},
    {{8}, {GL_RGBA16, GL_RGBA, GL_UNSIGNED_SHORT, "rgba"}},
    {{8}, {GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT, "rgba"}},
    {{16}, {GL_RGBA32F, GL_RGBA, GL_FLOAT, "rgba"}},
    {{1}, {GL_R8, GL_RED, GL_UNSIGNED_BYTE, "r001"}},
    {{2}, {GL_R16, GL_RED, GL_UNSIGNED_SHORT, "r001"}},
    {{2}, {GL_R16F, GL_RED, GL_HALF_FLOAT, "r001"}},
    {{4}, {GL_R32F, GL_RED, GL_FLOAT, "r001"}},
    {{2}, {GL_RG8, GL_RG, GL_UNSIGNED_BYTE, "rg01"}},
    {{4}, {GL_RG16, GL_RG, GL_UNSIGNED_SHORT, "rg01"}},
    {{4}, {GL_RG16F, GL_RG, GL_HALF_FLOAT, "rg01"}},
    {{8}, {GL_RG32F, GL_RG, GL_FLOAT, "rg01"}},
    {{1}, {GL_R8, GL_RED, GL_UNSIGNED_BYTE, "rrr1"}},
    {{2}, {GL_R16, GL_RED, GL_UNSIGNED_SHORT, "rrr1"}},
    {{2}, {GL_RG8, GL_RG, GL_UNSIGNED_BYTE, "rrrg"}},
    {{8, 4}, {GL_COMPRESSED_RGBA_S3TC_DXT1_EXT, 0, 0, "rgba"}, s3tc},
    {{16, 4}, {GL_COMPRESSED_RGBA_S3TC_DXT3_EXT, 0, 0, "rgba"}, s3tc},
    {{16, 4}, {GL_COMPRESSED_RGBA_S3TC_DXT5_EXT, 0, 0, "rgba"}, s3tc},
    {{16, 4}, {GL_COMPRESSED_RGBA_BPTC_UNORM_ARB, 0, 0, "rgba"}, bptc},
    {{16, 4}, {GL_COMPRESSED_SRGB_ALPHA_BPTC_UNORM_ARB, 0, 0, "rgba"}, bptc},
    {{2}, {GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT, "r001"}},
    {{4}, {GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, "r001"}},
    {{4}, {GL_DEPTH_COMPONENT32F, GL_DEPTH_COMPONENT, GL_FLOAT, "r001"}},
};
// Catches a row that is missing or left over, but not two that are swapped.
static_assert(std::size(rows) == static_cast<size_t>(Format::Count));

const Row& RowOf(Format format) { return rows[static_cast<size_t>(format)]; }

bool TryToAttach(Format format, int samples) {
    constexpr int side = 4;
    const OpenGlFormat& names = ToOpenGl(format);
    const Trial trial;
    // Throws away older errors, so that the check below sees only those of this trial.
    TakeOpenGlError();
    Attachment attachment = {.target = static_cast<GLenum>(samples > 1 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D)};
    gl.GenTextures(1, &attachment.texture);
    BindForChange(attachment.target, attachment.texture);
    GLint given = 1;  // a driver may give more samples than it was asked for
    if (samples > 1) {
        gl.TexImage2DMultisample(attachment.target, samples, names.stored, side, side, GL_TRUE);
        gl.GetTexLevelParameteriv(attachment.target, 0, GL_TEXTURE_SAMPLES, &given);
    } else {
        // Only level 0 exists. With the default limit the texture would count as lacking its
        // smaller levels.
        gl.TexParameteri(attachment.target, GL_TEXTURE_MAX_LEVEL, 0);
        gl.TexImage2D(attachment.target, 0, names.stored, side, side, 0, names.channels, names.type, nullptr);
    }
    // If 3 samples were asked for and 4 given, the answer for 3 is no.
    const bool works = !TakeOpenGlError() && given == samples && DrawInto(Alone(attachment, format));
    DeleteTexture(attachment.texture);
    return works;
}

}  // namespace

void Layout::CopyRows(int width, int height, const void* from, size_t fromPitch, void* to, size_t toPitch) const {
    // Counts rows of blocks, not of texels: an area of 10 x 10 in Dxt1 is 3 rows of 3 * 8 = 24
    // bytes. What lies between the end of a row and the pitch is left alone.
    for (int row = 0; row < Blocks(height); ++row) {
        std::memmove(static_cast<uint8_t*>(to) + row * toPitch, static_cast<const uint8_t*>(from) + row * fromPitch,
                     RowBytes(width));
    }
}

Layout LayoutOf(Format format) { return RowOf(format).layout; }

const OpenGlFormat& ToOpenGl(Format format) { return RowOf(format).inOpenGl; }

// An alpha taken from a channel shows as a letter, so unused alpha and depth formats, which read 1
// there, have none.
bool HasAlpha(Format format) { return ToOpenGl(format).reads[3] != '1'; }

bool IsDepth(Format format) { return ToOpenGl(format).channels == GL_DEPTH_COMPONENT; }

bool CanSample(Format format) { return !RowOf(format).extension || HasExtension(RowOf(format).extension); }

bool CanAttach(Format format, int samples) {
    constexpr int mostSamples = 32;
    // Checked ahead of the map, so it only ever holds pairs worth a trial. Compressed formats,
    // with blocks 4 wide, are ruled out here.
    if (!CanSample(format) || LayoutOf(format).blockSide > 1 || samples < 1 || samples > mostSamples) return false;
    static std::map<std::pair<Format, int>, bool> answers;
    // The trial runs only when the pair is new. A no is remembered just like a yes.
    const auto [answer, isNew] = answers.try_emplace({format, samples});
    if (isNew) answer->second = UseContext() && TryToAttach(format, samples);
    return answer->second;
}

bool CanDrawTo(Format format, int samples) {
    // The grey formats have no channels of their own for green and blue, so a drawn colour would
    // lose them. CanAttach doesn't look at this.
    return !ToOpenGl(format).reads.starts_with("rrr") && CanAttach(format, samples);
}

}  // namespace win::gpu
