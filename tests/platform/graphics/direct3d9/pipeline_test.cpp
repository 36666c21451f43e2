/*
 * Checks what the drawing pipeline makes of its states: rasterization, viewport, texture stages,
 * alpha test, blending, depth, culling, lights, fog, texture matrices and vertex shaders. Tests
 * set states, draw, and compare pixels with colours worked out by hand. DrawQuad and DrawShape
 * give positions in pixels and so pass by the transforms, while DrawWall sends a lit, textured
 * wall through the world, view and projection matrices. States stay set between draws within a
 * test, and several tests build on what an earlier step left behind.
 */
#include <array>
#include <numbers>

#include "Direct3D9Test.h"

namespace win::d3d9 {
namespace {

constexpr D3DCOLOR red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF, white = 0xFFFFFFFF;

// One texture stage operation with its two arguments. An argument left out is the result of the
// stage before, which for stage 0 is the diffuse colour.
struct Term {
    DWORD operation, first = D3DTA_CURRENT, second = D3DTA_CURRENT;
};

class Direct3D9Pipeline : public Direct3D9Test {
protected:
    // By default alpha passes through unchanged, and the result goes to the current colour. The
    // result argument is written every time, so a D3DTA_TEMP from an earlier call doesn't stay.
    void SetStage(DWORD stage, Term color, Term alpha = {D3DTOP_SELECTARG1}, DWORD result = D3DTA_CURRENT) {
        // The order has to be that of the state numbers, since the loop counts up from
        // D3DTSS_COLOROP: operation and two arguments for colour, then the same for alpha.
        const DWORD values[] = {color.operation, color.first, color.second, alpha.operation, alpha.first, alpha.second};
        for (DWORD i = 0; i < 6; ++i)
            device->SetTextureStageState(stage, D3DTEXTURESTAGESTATETYPE(D3DTSS_COLOROP + i), values[i]);
        device->SetTextureStageState(stage, D3DTSS_RESULTARG, result);
    }

    struct Point {
        float x, y;
        D3DCOLOR color = white;
    };
    // Takes the points as they are, without the half pixel that DrawQuad subtracts, so tests can
    // place corners exactly on pixel centres.
    void DrawShape(DWORD type, UINT primitives, const std::vector<Point>& points) {
        struct Vertex {
            float x, y, z, rhw;
            D3DCOLOR color;
        };
        std::vector<Vertex> vertices;
        for (const Point& point : points) vertices.push_back({point.x, point.y, 0, 1, point.color});
        device->SetFVF(D3DFVF_XYZRHW | D3DFVF_DIFFUSE);
        EXPECT_EQ(device->DrawPrimitiveUP(type, primitives, vertices.data(), sizeof(Vertex)), D3D_OK);
    }

    // A wall 10 in front of the eye that faces it and fills the picture. It is so small that all its corners get the
    // same light. Its own z is 4, and its normal is twice too long.
    D3DCOLOR DrawWall() {
        constexpr float half = 1.0F / 1024;
        // Vectors are rows and translations stand in the last row. The wall's z goes from 4 to 8
        // in the world and to 10 in view. Doubling z halves a normal's z, as normals take the
        // inverse transpose, so -2 becomes -1 and the light values below are those of a unit
        // normal.
        constexpr D3DMATRIX world{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 2, 0}, {0, 0, 0, 1}}};
        constexpr D3DMATRIX view{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 2, 1}}};
        // A corner at `half` gets x = 20 and w = 10, hence 2 after the division, well outside the
        // picture's edge at 1. Depth becomes 5 / 10 = 0.5.
        constexpr D3DMATRIX projection{{{20 / half, 0, 0, 0}, {0, 20 / half, 0, 0}, {0, 0, 0.5, 1}, {0, 0, 0, 0}}};
        device->SetTransform(D3DTS_WORLD, &world);
        device->SetTransform(D3DTS_VIEW, &view);
        device->SetTransform(D3DTS_PROJECTION, &projection);
        struct Vertex {
            float x, y, z = 4;
            D3DVECTOR normal{0, 0, -2};
            D3DCOLOR diffuse = 0x80FF8040, specular = 0xFF00FF00;
            float coordinates[4] = {0.25, 0.5, 1, 1};
        };
        const Vertex strip[] = {{-half, half}, {half, half}, {-half, -half}, {half, -half}};
        const uint16_t indices[] = {0, 1, 2, 3};
        // The flags describe the members of Vertex in their order. The texture coordinates have
        // four components, which AMatrixMovesTextureCoordinates relies on.
        device->SetFVF(D3DFVF_XYZ | D3DFVF_NORMAL | D3DFVF_DIFFUSE | D3DFVF_SPECULAR | D3DFVF_TEX1 |
                       D3DFVF_TEXCOORDSIZE4(0));
        // If nothing is drawn, the result is 0 and not the colour of an earlier wall.
        Clear();
        device->DrawIndexedPrimitiveUP(D3DPT_TRIANGLESTRIP, 0, 4, 2, indices, D3DFMT_INDEX16, strip, sizeof(Vertex));
        return At(4, 4);
    }
};
INSTANTIATE_TEST_SUITE_P(On, Direct3D9Pipeline, bothDrivers, DriverName);

TEST_P(Direct3D9Pipeline, APixelsMiddleHasWholeCoordinates) {
    // The top and left edges belong to a shape, the right and bottom ones don't: x from 1 to 4
    // fills pixels 1, 2 and 3, and y from 1 to 3 fills rows 1 and 2.
    DrawShape(D3DPT_TRIANGLESTRIP, 2, {{1, 1}, {4, 1}, {1, 3}, {4, 3}});
    DrawShape(D3DPT_LINELIST, 2, {{0.5, 4}, {4.5, 4}, {6, 1}, {6, 3.9F}});
    DrawShape(D3DPT_POINTLIST, 2, {{0, 7}, {7, 7}});
    // Drawing nothing must succeed, even without vertices.
    DrawShape(D3DPT_TRIANGLELIST, 0, {});
    EXPECT_EQ(Drawn(), "........ .###..#. .###..#. ......#. .####... ........ ........ #......#");

    const Pixels texels{red, green, blue, white};
    device->SetTexture(0, TextureOf(2, texels));
    device->SetSamplerState(0, D3DSAMP_MAGFILTER, D3DTEXF_LINEAR);
    device->SetSamplerState(0, D3DSAMP_MINFILTER, D3DTEXF_LINEAR);
    // One texel falls on one pixel, so linear filtering gives the texels unchanged. A shift by a
    // part of a pixel would mix neighbours and break the exact comparison.
    DrawQuad({3, 5, 5, 7});
    EXPECT_EQ(Read({3, 5, 5, 7}), texels);
}

TEST_P(Direct3D9Pipeline, TheViewportLimitsDrawsAndClearsUntilTheNextTarget) {
    // Covers columns 2 to 4 and rows 1 and 2. The second one would end at 2 + 7 = 9, past the 8
    // columns, and its refusal leaves the first in force.
    const D3DVIEWPORT9 viewport{2, 1, 3, 2}, tooWide{2, 1, 7, 2};
    EXPECT_EQ(device->SetViewport(&viewport), D3D_OK);
    EXPECT_EQ(device->SetViewport(&tooWide), D3DERR_INVALIDCALL);
    const RECT rectangle{0, 0, 3, 2};
    // Of this rectangle just pixel (2, 1) lies in the viewport. The quad after it keeps pixels 3
    // and 4 of row 2.
    device->Clear(1, &rectangle, D3DCLEAR_TARGET, red, 1, 0);
    DrawQuad({3, 2, 8, 8});
    // Setting a target resets the viewport to the whole of it, even if it is the same target, so
    // the last corner can be drawn.
    device->SetRenderTarget(0, backBuffer);
    DrawQuad({7, 7, 8, 8});
    EXPECT_EQ(Drawn(), "........ ..#..... ...##... ........ ........ ........ ........ .......#");
}

TEST_P(Direct3D9Pipeline, EachStageOperationAndArgumentGivesItsColour) {
    constexpr DWORD T = D3DTA_TEXTURE, D = D3DTA_DIFFUSE, C = D3DTA_CURRENT, F = D3DTA_TFACTOR, S = D3DTA_SPECULAR;
    constexpr D3DCOLOR texel = 0x40FF8020, diffuse = 0xC08040FF, factor = 0x80102030, specular = 0x20402010;
    // Channels clamp at both ends: MODULATE2X doubles a red of 0x80 to 0xFF, and SUBTRACT takes
    // 0xC0 from an alpha of 0x40 and gives 0. The blends weigh the first argument by the alpha and
    // the second by the rest: with 0xC0, about 0.75, red is 0.75 * 0xFF + 0.25 * 0x10 = 0xC4.
    // BLENDCURRENTALPHA equals BLENDDIFFUSEALPHA here because the current colour of stage 0 is the
    // diffuse one.
    const std::pair<Term, D3DCOLOR> cases[] = {
        {{D3DTOP_SELECTARG1, T, D}, texel},
        {{D3DTOP_SELECTARG2, T, F}, factor},
        {{D3DTOP_SELECTARG1, S}, specular},
        {{D3DTOP_SELECTARG1, T | D3DTA_COMPLEMENT}, ~texel},
        {{D3DTOP_SELECTARG1, C | D3DTA_ALPHAREPLICATE | D3DTA_COMPLEMENT}, 0x3F3F3F3F},
        {{D3DTOP_MODULATE, T, D}, 0x30802020},
        {{D3DTOP_MODULATE2X, T, D}, 0x60FF4040},
        {{D3DTOP_MODULATE4X, T, D}, 0xC1FF8180},
        {{D3DTOP_ADD, T, F}, 0xC0FFA050},
        {{D3DTOP_SUBTRACT, T, D}, 0x007F4000},
        {{D3DTOP_BLENDDIFFUSEALPHA, T, F}, 0x50C46824},
        {{D3DTOP_BLENDCURRENTALPHA, T, F}, 0x50C46824},
        {{D3DTOP_BLENDTEXTUREALPHA, D, F}, 0x902C2864},
        {{D3DTOP_BLENDFACTORALPHA, T, D}, 0x80C0608F},
    };
    device->SetTexture(0, TextureOf(1, {texel}));
    Set({{D3DRS_TEXTUREFACTOR, factor}});
    for (const auto& [term, color] : cases) {
        // The same term serves colour and alpha, so a single draw checks both.
        SetStage(0, term, term);
        DrawQuad({0, 0, 1, 1}, diffuse, specular);
        EXPECT_TRUE(IsNear(At(0, 0), color)) << term.operation << " of " << term.first;
    }
}

TEST_P(Direct3D9Pipeline, StagesClampHandOnAndEndAtTheFirstDisabledOne) {
    IDirect3DTexture9* texture = TextureOf(2, {0xFF400000, 0xFF0000C0});
    device->SetTexture(0, texture);
    device->SetTexture(1, texture);
    // At pixel 0 the left texel, 0x400000, goes to the temporary register, and the current colour
    // stays at the diffuse 0x000080.
    SetStage(0, {D3DTOP_SELECTARG1, D3DTA_TEXTURE}, {D3DTOP_SELECTARG1}, D3DTA_TEMP);
    // Adds the right texel: 0xC0 + 0x80 clamps to 0xFF. Stage 2 then multiplies by 0x80 and gives
    // 0x80; without the clamp it would be 0xA1. Stage 3 adds the stored 0x400000, hence 0x400080.
    SetStage(1, {D3DTOP_ADD, D3DTA_TEXTURE, D3DTA_CURRENT});  // with the mirrored coordinates
    SetStage(2, {D3DTOP_MODULATE, D3DTA_CURRENT, D3DTA_DIFFUSE});
    SetStage(3, {D3DTOP_ADD, D3DTA_TEMP, D3DTA_CURRENT});
    SetStage(4, {D3DTOP_SELECTARG1, D3DTA_TEXTURE});  // which it lacks
    DrawQuad({0, 0, 2, 1}, 0xFF000080);
    EXPECT_TRUE(IsNear(At(0, 0), 0xFF400080));

    // Neither a stage behind the end nor a constant needs another shader.
    const int compiles = testing::CountGraphics().compiles;
    SetStage(6, {D3DTOP_SUBTRACT});
    // The default comparison lets every pixel pass, so the alpha test changes no colour here.
    Set({{D3DRS_TEXTUREFACTOR, 5}, {D3DRS_ALPHAREF, 7}, {D3DRS_ALPHATESTENABLE, 1}});
    DrawQuad({0, 0, 2, 1}, 0xFF000080);
    EXPECT_EQ(testing::CountGraphics().compiles, compiles);

    // Stage 1 now reads the left texel as well: 0x400080, times the diffuse 0x000080, is 0x000040.
    // Adding the stored 0x400000 and then the specular 0x002000 gives 0x402040.
    device->SetTextureStageState(1, D3DTSS_TEXCOORDINDEX, 0);
    Set({{D3DRS_SPECULARENABLE, 1}});
    DrawQuad({0, 0, 2, 1}, 0xFF000080, 0x00002000);
    EXPECT_TRUE(IsNear(At(0, 0), 0xFF402040));
}

TEST_P(Direct3D9Pipeline, AlphaTestAndFlatShadingHoldWithAndWithoutAPixelShader) {
    // The null shader of the second round brings back the fixed stages, which have to give the
    // same picture.
    for (IDirect3DPixelShader9* shader : {PixelShader("void main() { oColor0 = vColor0; }"), {}}) {
        device->SetPixelShader(shader);
        Set({{D3DRS_ALPHATESTENABLE, 1}, {D3DRS_ALPHAREF, 16}, {D3DRS_SHADEMODE, D3DSHADE_GOURAUD}});
        Clear();
        for (LONG function = D3DCMP_NEVER; function <= LONG{D3DCMP_ALWAYS}; ++function) {
            Set({{D3DRS_ALPHAFUNC, function}});
            // Each comparison gets a row of its own, with alphas 15, 16 and 17 against the
            // reference 16. The colours are black, but their alpha isn't 0, so Drawn shows them.
            for (const LONG x : {0, 1, 2}) DrawQuad({x, function - 1, x + 1, function}, (15 + x) << 24);
        }
        EXPECT_EQ(Drawn(), "........ #....... .#...... ##...... ..#..... #.#..... .##..... ###.....");

        Set({{D3DRS_SHADEMODE, D3DSHADE_FLAT}});
        DrawShape(D3DPT_TRIANGLELIST, 1, {{0, 0, green}, {8, 0, red}, {0, 8, blue}});
        // With flat shading the first vertex colours the whole triangle. The alpha test is still
        // on, at D3DCMP_ALWAYS from the end of the loop.
        EXPECT_EQ(At(3, 3), green);
    }
}

TEST_P(Direct3D9Pipeline, BlendsWithAnEquationOfItsOwnForAlpha) {
    Set({{D3DRS_ALPHABLENDENABLE, 1},
         {D3DRS_SRCBLEND, D3DBLEND_SRCALPHA},
         {D3DRS_DESTBLEND, D3DBLEND_ONE},
         {D3DRS_BLENDOP, D3DBLENDOP_REVSUBTRACT}});
    // REVSUBTRACT takes source times alpha from the white target: red is 1 - 0.5 = 0x7F, green 1 -
    // 0.5 * 0.5 = 0xBF. Alpha goes the same way at first. With its own equation, whose defaults
    // are ONE, ZERO and ADD, it is the source's 0x80.
    for (const auto& [separate, color] : {std::pair{0, 0xBF7FBFFF}, {1, 0x807FBFFF}}) {
        Set({{D3DRS_SEPARATEALPHABLENDENABLE, separate}});
        Clear(white);
        DrawQuad({0, 0, 1, 1}, 0x80FF8000);
        EXPECT_TRUE(IsNear(At(0, 0), color));
    }
}

TEST_P(Direct3D9Pipeline, TestsDepthInALargerSurfaceAndCullsByWinding) {
    const auto depthSurface = [&](UINT size) {
        return Keep<IDirect3DSurface9>([&](auto made) {
            return device->CreateDepthStencilSurface(size, size, D3DFMT_D16, 0, 0, true, made, nullptr);
        });
    };
    device->SetDepthStencilSurface(depthSurface(4 * side));
    Set({{D3DRS_ZENABLE, D3DZB_TRUE}});
    // Clears after the depth surface is set, so that its depths start at 1.
    Clear();
    DrawQuad({0, 0, 3, 1}, red, 0, 0.5);
    // Fails against 0.5 in the first three pixels and shows in the fourth alone. With the bias
    // below, the blue quad lies at 0.6 - 0.2 = 0.4 and passes.
    DrawQuad({0, 0, 4, 1}, green, 0, 0.6F);
    Set({{D3DRS_DEPTHBIAS, Bits(-0.2F)}});
    DrawQuad({1, 0, 2, 1}, blue, 0, 0.6F);
    // This surface is smaller than the target. White at 0.9 must show at pixel 2, where the larger
    // surface held 0.5, so the old depths no longer count.
    device->SetDepthStencilSurface(depthSurface(side / 2));
    DrawQuad({2, 0, 3, 1}, white, 0, 0.9F);
    EXPECT_EQ(Read({0, 0, 4, 1}), (Pixels{red, blue, white, green}));

    // DrawQuad winds clockwise, so D3DCULL_CW is the mode that removes it.
    for (const auto& [mode, color] : {std::pair{D3DCULL_CW, 0u}, {D3DCULL_CCW, white}, {D3DCULL_NONE, white}}) {
        Set({{D3DRS_CULLMODE, mode}});
        Clear();
        DrawQuad();
        EXPECT_EQ(At(0, 0), color) << mode;
    }
}

TEST_P(Direct3D9Pipeline, EachKindOfLightGivesItsColour) {
    constexpr float pi = std::numbers::pi_v<float>;
    constexpr D3DCOLORVALUE full{1, 1, 1};
    // The wall lies at z = 8 in the world. The lamps stand 5 away, at an angle whose cosine is 0.8.
    const auto lamp = [&](DWORD type, float range, float theta = 0, float phi = 0) {
        return D3DLIGHT9{.Type = type,
                         .Diffuse = full,
                         .Position = {3, 0, 4},
                         .Direction = {0, 0, 2},
                         .Range = range,
                         .Falloff = 2,
                         .Attenuation0 = 0.5,
                         .Attenuation1 = 0.05F,
                         .Attenuation2 = 0.05F,
                         .Theta = theta,
                         .Phi = phi};
    };
    // The wall's vertex colours serve as diffuse and specular material here, so 0.8 * 0xFF8040 is
    // 0xCC6633. Light from behind gives neither part. For the spots the wall is about 37 degrees
    // off the axis: inside a half angle of 45, outside one of 30, and with the inner angle 0 and
    // the outer pi the falloff is 0.8 squared, so 0.4 * 0.64 * 0xFF = 0x41.
    const std::pair<D3DLIGHT9, D3DCOLOR> cases[] = {
        {{.Type = D3DLIGHT_DIRECTIONAL, .Diffuse = full, .Direction = {3, 0, 4}}, 0x80CC6633},
        {{.Type = D3DLIGHT_DIRECTIONAL, .Diffuse = full, .Specular = full, .Direction = {0, 0, -1}}, 0x80000000},
        {{.Type = D3DLIGHT_DIRECTIONAL, .Specular = full, .Direction = {3, 0, 4}}, 0x8000CF00},  // 0.9 squared
        {{.Type = D3DLIGHT_DIRECTIONAL, .Ambient = full, .Direction = {0, 0, 1}}, 0x80000080},
        {lamp(D3DLIGHT_POINT, 6), 0x8066331A},
        {lamp(D3DLIGHT_POINT, 4), 0x80000000},
        {lamp(D3DLIGHT_SPOT, 6, pi / 2, pi / 2), 0x8066331A},
        {lamp(D3DLIGHT_SPOT, 6, 0, pi), 0x80412110},
        {lamp(D3DLIGHT_SPOT, 6, 0, pi / 3), 0x80000000},
    };
    D3DMATERIAL9 material{.Diffuse = {0, 1, 0, 1}, .Ambient = {0, 0, 0.5}, .Power = 4};
    device->SetMaterial(&material);
    Set({{D3DRS_SPECULARENABLE, 1}});
    // Enabled before it has been set, and under a high number; SetLight in the loop then changes
    // it while it stays on.
    device->LightEnable(300, true);
    for (const auto& [light, color] : cases) {
        device->SetLight(300, &light);
        EXPECT_TRUE(IsNear(DrawWall(), color)) << "case " << &light - &cases[0].first;
    }

    device->LightEnable(0, true);  // white, and straight at the wall
    material.Emissive = {0.25, 0, 0};
    device->SetMaterial(&material);
    // Diffuse now comes from the material, which gives full green and an alpha of 1. Emission adds
    // 0.25 of red, and the ambient blue 0x80 times 0.5 makes 0x40. Light 300 is still on, but the
    // wall lies outside its last cone.
    Set({{D3DRS_DIFFUSEMATERIALSOURCE, D3DMCS_MATERIAL}, {D3DRS_AMBIENT, 0x80}, {D3DRS_NORMALIZENORMALS, 1}});
    EXPECT_TRUE(IsNear(DrawWall(), 0xFF40FF40));
}

TEST_P(Direct3D9Pipeline, FogGoesByTheDepthInViewAndFollowsAPixelShader) {
    Set({{D3DRS_FOGENABLE, 1}, {D3DRS_FOGCOLOR, blue}, {D3DRS_FOGDENSITY, Bits(0.05F)}, {D3DRS_FOGSTART, Bits(5)}});
    device->SetPixelShader(PixelShader("void main() { oColor0 = vec4(1, 0, 0, 1); }"));
    // The wall's depth in view is 10, and 10 * 0.05 = 0.5. EXP keeps exp(-0.5) = 0.61 of the red,
    // EXP2 keeps exp(-0.25) = 0.78, and LINEAR keeps (25 - 10) / (25 - 5) = 0.75. In the last case
    // start and end are both 5, which leaves no span to divide by; the wall lies behind it and has
    // to be all fog.
    const std::tuple<DWORD, float, D3DCOLOR> cases[] = {{D3DFOG_NONE, 25, red},
                                                        {D3DFOG_EXP, 25, 0xFF9B0064},
                                                        {D3DFOG_EXP2, 25, 0xFFC70038},
                                                        {D3DFOG_LINEAR, 25, 0xFFBF0040},
                                                        {D3DFOG_LINEAR, 5, blue}};
    for (const auto& [mode, end, color] : cases) {
        Set({{D3DRS_FOGVERTEXMODE, mode}, {D3DRS_FOGEND, Bits(end)}});
        EXPECT_TRUE(IsNear(DrawWall(), color)) << mode;
    }
    DrawQuad();
    EXPECT_EQ(At(0, 0), red) << "what is drawn in pixels has no depth in view";
}

TEST_P(Direct3D9Pipeline, AMatrixMovesTextureCoordinates) {
    Set({{D3DRS_LIGHTING, 0}});
    device->SetTexture(0, TextureOf(2, {red, green}));
    SetStage(0, {D3DTOP_SELECTARG1, D3DTA_TEXTURE}, {D3DTOP_SELECTARG1, D3DTA_TEXTURE});
    // The wall's coordinates are (0.25, 0.5, 1, 1), so u becomes 0.25 + 0.1 + 0.2 = 0.55, in the
    // green half. Both of the lower rows are needed: with either one missing, u stays below 0.5
    // and red.
    const D3DMATRIX matrix{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0.1F, 0, 0, 0}, {0.2F, 0, 0, 0}}};
    device->SetTransform(D3DTS_TEXTURE0, &matrix);
    // The matrix alone changes nothing until the stage's transform flags ask for it.
    EXPECT_EQ(DrawWall(), red);
    device->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT3);
    EXPECT_EQ(DrawWall(), green);
}

TEST_P(Direct3D9Pipeline, AVertexShaderReadsBuffersAndAllThreeBanks) {
    const std::string code = R"(// vertex Test
        layout(std140) uniform vb0 { vec4 floats[256]; };
        layout(std140) uniform vb1 { ivec4 ints[16]; };
        layout(std140) uniform vb2 { ivec4 bools[4]; };
        in vec4 POSITION0, BLENDINDICES0;
        void main() {
            gl_Position = POSITION0;
            vColor0 = vec4(floats[int(BLENDINDICES0.y)].x, float(ints[15].w) / 255.0, bools[1].y, 1);
        })";
    device->SetVertexShader(Keep<IDirect3DVertexShader9>(
        [&](auto made) { return device->CreateVertexShader(code.data(), code.size(), made); }));
    const float floats[4] = {0.25};
    const int ints[4] = {0, 0, 0, 7};
    const BOOL on = true;
    // 255 is the last float register of a vertex shader. Pixel shaders have 224, so register 224
    // is already past their end.
    EXPECT_EQ(device->SetVertexShaderConstantF(255, floats, 1), D3D_OK);
    EXPECT_EQ(device->SetPixelShaderConstantF(224, floats, 1), D3DERR_INVALIDCALL);
    device->SetVertexShaderConstantI(15, ints, 1);
    // Booleans are packed four to a vector: number 5 is bools[1].y.
    device->SetVertexShaderConstantB(5, &on, 1);

    // Fields left out are 0, so both elements read stream 0. The bytes of UBYTE4 arrive as whole
    // numbers, which lets 255 serve as an index.
    const D3DVERTEXELEMENT9 elements[] = {{.Type = D3DDECLTYPE_FLOAT2, .Usage = D3DDECLUSAGE_POSITION},
                                          {.Offset = 8, .Type = D3DDECLTYPE_UBYTE4, .Usage = D3DDECLUSAGE_BLENDINDICES},
                                          D3DDECL_END()};
    device->SetVertexDeclaration(
        Keep<IDirect3DVertexDeclaration9>([&](auto made) { return device->CreateVertexDeclaration(elements, made); }));
    // The first vertex is there to be skipped by the base vertex. The other three make a clockwise
    // triangle that reaches past the whole picture.
    const struct {
        float x, y;
        uint8_t bones[4] = {0, 255};
    } vertices[] = {{0, 0}, {-2, 2}, {6, 2}, {-2, -6}};
    const uint32_t indices[] = {9, 0, 1, 2};
    auto* vertexBuffer = Keep<IDirect3DVertexBuffer9>(
        [&](auto made) { return device->CreateVertexBuffer(sizeof vertices, 0, 0, D3DPOOL_DEFAULT, made, nullptr); });
    auto* indexBuffer = Keep<IDirect3DIndexBuffer9>([&](auto made) {
        return device->CreateIndexBuffer(sizeof indices, 0, D3DFMT_INDEX32, D3DPOOL_DEFAULT, made, nullptr);
    });
    const auto fill = [](IDirect3DBuffer9* buffer, const auto& contents) {
        void* bytes = nullptr;
        // One byte past the end is refused, while a size of 0 locks the whole buffer. `contents`
        // is a reference to an array, so sizeof gives its full size.
        EXPECT_EQ(buffer->Lock(1, sizeof contents, &bytes, 0), D3DERR_INVALIDCALL);
        ASSERT_EQ(buffer->Lock(0, 0, &bytes, 0), D3D_OK);
        std::memcpy(bytes, contents, sizeof contents);
        buffer->Unlock();
    };
    fill(vertexBuffer, vertices);
    fill(indexBuffer, indices);
    device->SetStreamSource(0, vertexBuffer, 0, sizeof vertices[0]);
    device->SetIndices(indexBuffer);
    // Starting at index 1 skips the 9, and the base of 1 turns 0, 1, 2 into vertices 1, 2, 3.
    EXPECT_EQ(device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 1, 0, 3, 1, 1), D3D_OK);
    // Red is the float 0.25, green the integer 7 out of 255, and blue the boolean.
    EXPECT_EQ(At(4, 4), 0xFF4007FF);
    // A base of 2 would need vertex 4 of 0 to 3; a start of 2 would need index 4 of 0 to 3.
    EXPECT_EQ(device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 2, 0, 3, 1, 1), D3DERR_INVALIDCALL);
    EXPECT_EQ(device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 1, 0, 3, 2, 1), D3DERR_INVALIDCALL);
}

}  // namespace
}  // namespace win::d3d9
