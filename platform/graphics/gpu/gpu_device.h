#pragma once

#include <string>
#include <string_view>

// The graphics card: one OpenGL 3.3 context under both Direct3Ds. Only the files of this folder call OpenGL.
//
// Everything here belongs to the thread that has the windows, and needs a card: FindCard comes first. Positions and
// rows count from the top, as in Direct3D.
//
//   gpu_format.h    the formats of texels        gpu_state.h    the record of all that a draw depends on
//   gpu_texture.h   textures and targets         gpu_draw.h     draws, clears and copies
//   gpu_buffer.h    vertices, indices, constants gpu_window.h   showing a texture in a window
//   gpu_shader.h    shaders, and the form of their text
namespace win::gpu {

struct Card {
    std::string name;
    int largestTexture = 0;  // in texels a side
    int mostAnisotropy = 1;
};

// Null without a card, where OpenGL is only software, and when the driver draws a test picture wrongly. The first
// call loads the driver and finds out; the answer and the context are kept for good.
const Card* FindCard();

// Hands what was drawn so far to the card.
void Flush();

// For a call that makes no sense and is dropped. Each text goes to stderr once, and any fails a test.
void ReportError(std::string_view text);

// A base or member that counts its owner among the live objects, for tests to find leaks by.
class LiveObject {
public:
    LiveObject();
    ~LiveObject();
    LiveObject(const LiveObject&) = delete;
    LiveObject& operator=(const LiveObject&) = delete;
};

}  // namespace win::gpu
