#pragma once

#include "gpu_state.h"
#include "opengl.h"

// The settings and bindings of the context. Each is sent only when it differs from what the context has.
namespace win::gpu {

// Stores the wanted value, and tells whether it is new.
template <class Sent, class Value>
bool Changes(Sent& sent, const Value& wanted) {
    if (sent == wanted) return false;
    sent = wanted;
    return true;
}

// The viewport, the blend, the depth test and the raster of a draw.
void SendSettings(const State& state);
// Lets a clear or a blit write all channels and the depth, within that area.
void OpenForWriting(const RECT& area);

GLenum TargetOf(Shape shape);
void BindTexture(int slot, Shape shape, GLuint texture, const Sampler& sampler);
// For the calls that change or read a texture. It leaves the slots of shaders alone.
void BindForChange(GLenum target, GLuint texture);

// The slots of pixel shaders follow those of vertex shaders.
void BindConstants(int slot, GLuint buffer);

// An input of the vertex shader, and where it lies in a buffer.
struct Input {
    GLuint buffer = 0;  // 0: the vertex lacks it
    ElementType type = ElementType::Float4;
    size_t offset = 0, stride = 0;
    bool operator==(const Input&) const = default;
};
inline constexpr int inputSlots = 16;
void BindInputs(const std::array<Input, inputSlots>& inputs);
size_t SizeOf(ElementType type);

// Called before a texture or buffer is deleted, because OpenGL reuses its name.
void ForgetTexture(GLuint texture);
void ForgetBuffer(GLuint buffer);

}  // namespace win::gpu
