#pragma once

#include "gpu_format.h"
#include "opengl.h"

namespace win::gpu {

// What OpenGL calls a format.
struct OpenGlFormat {
    GLenum stored;
    GLenum channels, type;   // of texels in memory; 0 in the compressed formats
    std::string_view reads;  // where red, green, blue and alpha come from: a letter of "rgba", or "0" or "1"
};
const OpenGlFormat& ToOpenGl(Format format);

// Whether a framebuffer can hold it. That is so for more formats than those that are drawn to.
bool CanAttach(Format format, int samples = 1);

}  // namespace win::gpu
