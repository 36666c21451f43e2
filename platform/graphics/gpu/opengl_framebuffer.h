#pragma once

#include <array>
#include <compare>

#include "gpu_state.h"
#include "opengl.h"

// Framebuffers: one for each set of surfaces that was used together, until one of their textures is deleted.
namespace win::gpu {

struct Attachment {
    GLuint texture = 0;  // 0: none
    GLenum target = 0;   // of a cube, that of one face
    int level = 0;
    auto operator<=>(const Attachment&) const = default;
};

struct Attachments {
    std::array<Attachment, targetSlots> colors;
    Attachment depth;
    auto operator<=>(const Attachments&) const = default;
};

// Clears what was never written of the texture, and so may bind another framebuffer.
Attachment AttachmentOf(const Surface& surface);
Attachments Alone(const Attachment& attachment, Format format);

// Bind the set's framebuffer for reading, or for drawing. False when the card can't use these surfaces together. The
// first use of a set binds it for both.
bool ReadFrom(const Attachments& attachments);
bool DrawInto(const Attachments& attachments);
void DrawIntoWindow();

// Deletes the texture with its framebuffers, and forgets its bindings.
void DeleteTexture(GLuint texture);

}  // namespace win::gpu
