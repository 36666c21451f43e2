/*
 * Builds the draw that lays an area of one texture over an area of a target. MakeQuadShaders fills
 * quadState, and MakeQuad starts from a copy of it, so the shaders have to be made first. The
 * corners are worked out here in clip space, and the vertex shader only passes them on.
 */
#include "gpu_quad.h"

#include <utility>

namespace win::gpu {

namespace {

constexpr std::string_view vertexCode = R"(// vertex LayerQuad
in vec4 POSITION0, TEXCOORD0;
void main() {
    gl_Position = vec4(POSITION0.xy, 0.5, 1.0);
    vTexCoord0.xy = POSITION0.zw;
    vTexCoord1 = TEXCOORD0;
}
)";

constexpr std::string_view pixelCode = R"(// pixel LayerQuad
uniform sampler2D t0;
void main() { oColor0 = Lookup(t0, clamp(vTexCoord0.xy, vTexCoord1.xy, vTexCoord1.zw)); }
)";

State quadState;

}  // namespace

bool MakeQuadShaders() {
    quadState.vertexShader = Shader::Create(Stage::Vertex, vertexCode);
    quadState.pixelShader = Shader::Create(Stage::Pixel, pixelCode);
    // POSITION0 takes x, y, u and v together as one Float4.
    quadState.layout = std::make_shared<VertexLayout>(VertexLayout{
        {"POSITION0", ElementType::Float4, 0}, {"TEXCOORD0", ElementType::Float4, offsetof(Quad::Corner, bounds)}});
    return quadState.vertexShader && quadState.pixelShader;
}

Quad MakeQuad(std::shared_ptr<Texture> source, const RECT& from, SIZE target, const RECT& to) {
    const RECT all = source->Area();
    const auto u = [&](double x) { return static_cast<float>(x / all.right); };
    const auto v = [&](double y) { return static_cast<float>(y / all.bottom); };
    const auto corner = [&](LONG RECT::*x, LONG RECT::*y) -> Quad::Corner {
        // In a target 3 wide, x = 1 becomes 2 / 3 - 1 = -0.33 and x = 3 becomes 1.
        return {static_cast<float>(2.0 * (to.*x) / target.cx - 1),
                static_cast<float>(1 - 2.0 * (to.*y) / target.cy),
                u(from.*x),
                v(from.*y),
                {u(from.left + 0.5), v(from.top + 0.5), u(from.right - 0.5), v(from.bottom - 0.5)}};
    };
    Quad quad = {quadState,
                 {corner(&RECT::left, &RECT::top), corner(&RECT::right, &RECT::top), corner(&RECT::left, &RECT::bottom),
                  corner(&RECT::right, &RECT::bottom)}};
    quad.state.textures[0] = std::move(source);
    quad.state.viewport.area = {0, 0, target.cx, target.cy};
    return quad;
}

}  // namespace win::gpu
