#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "gpu_device.h"

// A shader's code is GLSL 3.30 without its #version. The first line names the stage and the family, which is any word
// that the variants of one source share:
//
//     // pixel Sprite
//     #define ADDS_COLOR 1
//     uniform sampler2D t0;
//     layout(std140) uniform pb1 { vec4 addColor; };
//     void main() { oColor0 = Lookup(t0, vTexCoord0.xy) * vColor0 + addColor; }
//
// The stages are "vertex", "pixel" and "geometry". Everything is bound by its name.
//
// A source declares what it uses of these:
//   in vec4 POSITION0;        An element of the vertex: its semantic and index, as COLOR1 or BLENDINDICES0. Always of
//                             floats, also where the vertex has whole numbers. What the vertex lacks reads (0, 0, 0,
//                             1).
//   uniform sampler2D t0;     The texture and the sampler of slot 0 to 15, for pixel shaders; also samplerCube and
//                             sampler3D. An empty slot, or a texture of another shape, reads (0, 0, 0, 1).
//   layout(std140) uniform vb0 { ... };
//                             The constants of slot 0 to 7: vb0.. for vertex shaders, pb0.. for pixel shaders. Past the
//                             buffer's end they are 0. Declare ints as ints. Members share one name space in a program,
//                             so give a block that both stages have an instance name, or other names for its members.
//   layout(location = 1) out vec4 oColor1;
//                             The colour for target 1 to 7. Targets without one stay as they are.
//
// The layer declares these, and a source must not:
//   vec4 vColor0, vColor1, vTexCoord0 .. vTexCoord7; float vFog;
//                             From the vertex to the pixel shader. They begin as 0, so any pair links. A pair that
//                             belongs together may declare more of its own.
//   vec4 oColor0;             The pixel's colour. It begins as 0.
//   vec4 Lookup(sampler2D, vec2);
//                             texture(), moved by 1/1024 texel: drivers differ on samples that hit a texel's border.
//   VERTEX_SHADER or PIXEL_SHADER, as a macro; and all names that begin with "layer".
//
// The vertex shader writes gl_Position as Direct3D has it: y up, z from 0 to w. The layer renames `main` and adds its
// own, which turns that into OpenGL's form. gl_FragCoord counts from the top left, and its z is Direct3D's.
//
// A geometry shader is linked as it is, with nothing declared for it. It reads gColor0[], gTexCoord0[] and so on, and
// writes vColor0, vTexCoord0 and so on. Its positions are in OpenGL's form already.
namespace win::gpu {

enum class Stage { Vertex, Geometry, Pixel };

class Shader : LiveObject {
public:
    // Null when the first line doesn't name that stage. The first shader of a family is compiled at once, and is null
    // if the driver refuses it; the others wait for their first draw, which is dropped if they fail.
    //
    // `ending` is more GLSL for a vertex or pixel shader. It defines `void layerEnding()`, which runs after the
    // source's main and may change or discard what that wrote.
    static std::shared_ptr<Shader> Create(Stage stage, std::string_view code, std::string_view ending = {});
    ~Shader();

    // How the other stages of a program want it.
    struct Variant {
        bool flatColors = false;
        bool feedsGeometry = false;
    };
    // OpenGL's name of it, compiled now if it wasn't. 0 when the driver refuses it, which is reported once.
    unsigned Compile(Variant variant);

private:
    Shader(Stage stage, std::string_view code, std::string_view ending) : stage_(stage), code_(code), ending_(ending) {}

    const Stage stage_;
    const std::string code_, ending_;
    struct Compiled {
        bool tried = false;
        unsigned name = 0;
    } compiled_[2][2];
};

}  // namespace win::gpu
