#pragma once

#define GL_GLEXT_PROTOTYPES  // only for their types: nothing links against OpenGL
#include <SDL.h>
#include <SDL_opengl.h>

#include <string>
#include <string_view>

#include "testing_graphics.h"

// The one context and its functions, for the files of this folder.
namespace win::gpu {

// All are part of OpenGL 3.3 core. SDL gives an address for any name, so having one proves nothing about others.
// clang-format off
#define OPENGL_FUNCTIONS(X) \
    X(ActiveTexture) X(AttachShader) X(BindBuffer) X(BindBufferBase) X(BindFramebuffer) X(BindSampler) X(BindTexture) \
    X(BindVertexArray) X(BlendEquationSeparate) X(BlendFuncSeparate) X(BlitFramebuffer) X(BufferData) X(BufferSubData) \
    X(CheckFramebufferStatus) X(ClearBufferfv) X(ClientWaitSync) X(ColorMask) X(CompileShader) X(CompressedTexImage2D) \
    X(CompressedTexSubImage2D) X(CreateProgram) X(CreateShader) X(CullFace) X(DeleteBuffers) X(DeleteFramebuffers) \
    X(DeleteProgram) X(DeleteShader) X(DeleteSync) X(DeleteTextures) X(DepthFunc) X(DepthMask) X(DepthRange) \
    X(Disable) X(DisableVertexAttribArray) X(DrawArrays) X(DrawBuffers) X(DrawElementsBaseVertex) X(Enable) \
    X(EnableVertexAttribArray) X(FenceSync) X(Flush) X(FramebufferTexture2D) X(GenBuffers) X(GenFramebuffers) \
    X(GenSamplers) X(GenTextures) X(GenVertexArrays) X(GetActiveAttrib) X(GetActiveUniform) \
    X(GetActiveUniformBlockName) X(GetActiveUniformBlockiv) X(GetAttribLocation) X(GetCompressedTexImage) X(GetError) \
    X(GetFragDataLocation) X(GetIntegerv) X(GetProgramInfoLog) X(GetProgramiv) X(GetShaderInfoLog) X(GetShaderiv) \
    X(GetString) X(GetStringi) X(GetTexImage) X(GetTexLevelParameteriv) X(GetUniformLocation) X(LinkProgram) \
    X(MapBufferRange) X(PixelStorei) X(PolygonMode) X(PolygonOffset) X(ProvokingVertex) X(ReadBuffer) X(ReadPixels) \
    X(SamplerParameterf) X(SamplerParameterfv) X(SamplerParameteri) X(Scissor) X(ShaderSource) X(TexImage2D) \
    X(TexImage2DMultisample) X(TexImage3D) X(TexParameteri) X(TexParameteriv) X(TexSubImage2D) X(TexSubImage3D) \
    X(Uniform1i) X(Uniform4fv) X(UniformBlockBinding) X(UnmapBuffer) X(UseProgram) X(VertexAttrib4f) \
    X(VertexAttribPointer) X(Viewport)
// clang-format on

struct OpenGl {
#define DECLARE_FUNCTION(name) decltype(&gl##name) name = nullptr;
    OPENGL_FUNCTIONS(DECLARE_FUNCTION)
#undef DECLARE_FUNCTION
};
inline OpenGl gl;

inline testing::GraphicsCounts counts;

// Makes the context and loads its functions. False when the driver has no OpenGL 3.3 core.
bool OpenContext();
// Makes the context current. It comes before any calls of OpenGL, since SDL may have used a context of its own. False
// while the process ends: the driver may be gone by then.
bool UseContext();
// Lets the context paint that window, or its own hidden one again for null. False when the driver refuses.
bool UseWindow(SDL_Window* window);

bool HasExtension(std::string_view name);
int Limit(GLenum name);

// Whether OpenGL had an error since the last time.
bool TakeOpenGlError();
// While it lives, errors of OpenGL are expected and not reported as faults.
struct Trial {
    Trial();
    ~Trial();
};

}  // namespace win::gpu
