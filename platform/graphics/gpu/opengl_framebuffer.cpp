/*
 * Maps each set of attachments to one framebuffer, so that a set is built and checked on its first
 * use and only bound after that. Reading and drawing both look the set up, and a set that the
 * driver refuses stays in the map as 0. drawnInto mirrors the draw binding and has to follow every
 * bind and delete, or a needed bind would be skipped.
 */
#include "opengl_framebuffer.h"

#include <algorithm>
#include <map>

#include "opengl_state.h"

namespace win::gpu {

namespace {

std::map<Attachments, GLuint> framebuffers;  // 0 for those that aren't complete
GLuint drawnInto = 0;

void BindForDrawing(GLuint framebuffer) {
    if (Changes(drawnInto, framebuffer)) gl.BindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer);
}

void Delete(GLuint framebuffer) {
    gl.DeleteFramebuffers(1, &framebuffer);
    // OpenGL itself binds 0 in place of a deleted framebuffer that was bound.
    if (drawnInto == framebuffer) drawnInto = 0;
}

GLuint Create(const Attachments& attachments) {
    gl.GenFramebuffers(1, &drawnInto);
    gl.BindFramebuffer(GL_FRAMEBUFFER, drawnInto);
    const auto attach = [](GLenum point, const Attachment& each) -> GLenum {
        if (!each.texture) return GL_NONE;
        gl.FramebufferTexture2D(GL_FRAMEBUFFER, point, each.target, each.texture, each.level);
        return point;
    };
    GLenum points[targetSlots];
    for (int slot = 0; slot < targetSlots; ++slot) {
        points[slot] = attach(GL_COLOR_ATTACHMENT0 + slot, attachments.colors[slot]);
    }
    attach(GL_DEPTH_ATTACHMENT, attachments.depth);
    // Later slots have greater values and empty ones GL_NONE, which is 0, so the maximum is the
    // last slot in use: colors in slots 0 and 2 give a count of 3.
    const auto count = std::max<ptrdiff_t>(std::ranges::max_element(points) - points + 1, 1);
    gl.DrawBuffers(static_cast<GLsizei>(count), points);
    gl.ReadBuffer(points[0]);
    // Delete also sets drawnInto to 0, which is then returned and kept.
    if (gl.CheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) Delete(drawnInto);
    return drawnInto;
}

GLuint FramebufferOf(const Attachments& attachments) {
    const auto [found, isNew] = framebuffers.try_emplace(attachments);
    if (isNew) found->second = Create(attachments);
    return found->second;
}

}  // namespace

Attachments Alone(const Attachment& attachment, Format format) {
    Attachments attachments;
    (IsDepth(format) ? attachments.depth : attachments.colors[0]) = attachment;
    return attachments;
}

bool ReadFrom(const Attachments& attachments) {
    const GLuint framebuffer = FramebufferOf(attachments);
    gl.BindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
    return framebuffer != 0;
}

bool DrawInto(const Attachments& attachments) {
    const GLuint framebuffer = FramebufferOf(attachments);
    BindForDrawing(framebuffer);
    return framebuffer != 0;
}

void DrawIntoWindow() { BindForDrawing(0); }

// The texture must not be 0, which empty slots have. Refused sets go too, since a new texture may
// get the same name.
void DeleteTexture(GLuint texture) {
    std::erase_if(framebuffers, [&](const auto& entry) {
        const auto& [attachments, framebuffer] = entry;
        const bool holdsIt = attachments.depth.texture == texture ||
                             std::ranges::count(attachments.colors, texture, &Attachment::texture) > 0;
        if (holdsIt && framebuffer) Delete(framebuffer);
        return holdsIt;
    });
    ForgetTexture(texture);
    gl.DeleteTextures(1, &texture);
}

}  // namespace win::gpu
