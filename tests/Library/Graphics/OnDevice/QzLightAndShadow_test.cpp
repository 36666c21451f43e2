/*
 * Draws walls of lit vertices straight on a device and checks the pixels that come out. DrawWall
 * builds the triangles, flushes what still waits and hands them to the back end; the tests differ
 * in the global draw state, lights, fog and matrices they set before calling it. The shadow tests
 * first draw a plate into a shadow map, then a wall that looks into that map. Most expected colors
 * follow from the geometry by hand, while the room is compared with a stored picture.
 */
#include <vector>

#include "DeviceTest.h"
#include "Pixels.h"
#include "QzColor.h"
#include "QzDeviceBackEnd.h"
#include "QzGraphicsCamera.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"
#include "QzShadowMap.h"
#include "StoredPicture.h"

// Vertices with normals under lights, fog, depth and shadow. At depth 0 a unit of space is a pixel, with y upwards.
namespace {

using namespace qz;

constexpr uint32_t black = 0xFF000000, white = 0xFFFFFFFF, red = 0xFFFF0000;

// Starts each test on a device with depths tested and written. Areas count y upwards but
// ScreenPixel counts rows downwards, so on a screen 48 high, row 44 shows a y of about 3.
class LightAndShadow : public DeviceTest {
protected:
    void SetUp() override {
        ASSERT_TRUE(Start());
        EnableZBuffer3D(true);
        drawState.depthSettings3D.write = true;
    }

    // A rectangle that faces the camera, of cells so large; its triangles run clockwise.
    static int DrawWall(RECT area, float z, uint32_t color, int cell = 8, int graph = -1) {
        std::vector<LitVertex> vertices;
        // The last cell isn't cut to the area, so the sides should be whole multiples of the cell:
        // a width of 10 with cells of 8 would reach 16.
        for (int y = area.top; y < area.bottom; y += cell) {
            for (int x = area.left; x < area.right; x += cell) {
                for (const auto& [right, up] : {POINT{0, 0}, {0, 1}, {1, 0}, {1, 0}, {0, 1}, {1, 1}}) {
                    const Vector position{static_cast<float>(x + right * cell), static_cast<float>(y + up * cell), z};
                    vertices.push_back({position, {0, 0, -1}, color, 0xFF808080});
                }
            }
        }
        using namespace drawFlag;
        auto& device = static_cast<DeviceBackEnd&>(*backEnd);
        // The vertices go to the device directly, so drawings still held in the batch must leave
        // first to keep their order, and matrices set since then must arrive before the draw.
        FlushDrawBatchNow();
        FlushPendingMatrices();
        device.PrepareDraw(gouraud | vertexColor | fog | lighting | specular | depth3D | cull,
                           FindSurface({graph}).texture);
        return device.DrawVertices(VertexType::Lit3D, PrimitiveType::TriangleList, vertices.data(),
                                   static_cast<int>(vertices.size()));
    }

    // Without light and highlights the vertex color reaches the screen unchanged, which lets tests
    // compare exact colors.
    static void UseFlatLight() {
        SetLightingEnable(false);
        drawState.specular = false;
    }

    // Beside the default light.
    static void AddLamps() {
        LightParam point{LightType::Point, {1, 0, 0, 1}, {0, 0, 0, 0}, {0, 0, 0.5f, 0}, {12, 30, -8}, {}};
        point.attenuation0 = 0.8f;
        point.attenuation2 = 0.004f;
        CreateLightRecord(point);
        LightParam spot{LightType::Spot, {0, 0.8f, 0, 1}, {1, 1, 1, 1}, {}, {44, 20, -30}, {0, 0, 1}};
        spot.attenuation0 = 1;
        spot.theta = 0.4f;
        spot.phi = 1;
        CreateLightRecord(spot);
        MaterialParam parameters;
        parameters.ambient = {0.2f, 0.2f, 0.2f, 1};
        parameters.emissive = {0, 0, 0.1f, 0};
        SetMaterialParam(parameters);
    }

    // The nearest wall comes first, so the later ones stay behind it only through the depth test.
    // The last wall is 144 wide because at depth 50 the view is about 64 * 91.57 / 41.57 = 141
    // wide. It lies halfway through the fog. Cells of one unit put a vertex at about every pixel,
    // which brings light by vertices close to light by pixels.
    TestPicture DrawRoom() const {
        if (api == GraphicsApi::Direct3D9) SetCameraViewCenterD(31.5, 23.5);  // whole numbers are the middles of pixels
        ClearDrawTarget();
        SetFog({.enabled = true, .color = 0xFF4060FF, .start = 41.57f, .end = 141.57f});  // from depth 0 on
        DrawWall({26, 4, 34, 12}, -4, 0xFFC0C000, 1);
        DrawWall({0, 0, 64, 40}, 0, 0xFFA0A0A0, 1);
        DrawWall({-40, 56, 104, 80}, 50, white, 4);
        return TakePicture();
    }

    static int MakeShadowOfPlate() {
        const int map = MakeShadowMap(128, 128);
        // The box must hold both the plate at -10 and the wall at 0.
        SetShadowMapArea(map, {0, 0, -20}, {64, 48, 4});
        StoreShadowMapLightDirection(map, {1, -1, 1});
        CastShadow(map);
        return map;
    }
    // The shadow falls 10 to the right of the plate, and 10 below it.
    static void CastShadow(int map) {
        // ASSERT_EQ can leave only a function that returns void, so the drawing stands apart from
        // MakeShadowOfPlate, which returns the map.
        ASSERT_EQ(BeginShadowMapDraw(map), 0);
        DrawWall({16, 24, 32, 40}, -10, white);
        ASSERT_EQ(EndShadowMapDraw(), 0);
    }
};

TEST_P(LightAndShadow, ARoomLooksAlikeEverywhereAndLeavesNothingBehind) {
    AddLamps();
    // All its colors are zero, so it adds no light but raises the number of lights to four. Both
    // drawings can therefore be held against the same stored picture, the first with a wider
    // tolerance.
    const int dark = CreateLightRecord({LightType::Point, {}, {}, {}, {}, {}});
    EXPECT_TRUE(LooksLike(DrawRoom(), TEST_DATA "/room.png", 8))
        << "with a fourth light, Direct3D 11 lights the pixels";
    RemoveLightHandle(dark);
    EXPECT_TRUE(LooksLike(DrawRoom(), TEST_DATA "/room.png"));

    // Flat drawing after the room must come out in its plain colors, without light, fog or depth
    // of the walls. The graph covers columns and rows 3 and 4, so (5, 5) is just outside.
    DrawGraphAt(3, 3, MakeGraph(2, 2, 0xFF123456), false);
    DrawRectangle(30, 40, 31, 41, PackScreenColor(1, 2, 3), true);
    EXPECT_EQ(ScreenPixel(3, 3), 0xFF123456);
    EXPECT_NE(ScreenPixel(5, 5), 0xFF123456);
    EXPECT_EQ(ScreenPixel(30, 40), 0xFF010203);
}

TEST_P(LightAndShadow, ALightFallsByItsAngleOnColorAndTexture) {
    drawState.specular = false;
    DrawWall({0, 0, 32, 48}, 0, 0xFFFF8000);
    DrawWall({32, 0, 64, 48}, 0, white, 8, MakeGraph(2, 2, 0xFF0080FF));
    // A factor of 0.577 turns 255 into 147 (0x93) and 128 into 74 (0x4A). The second wall has
    // white vertices, so its color comes from the graph alone.
    EXPECT_TRUE(IsNear(ScreenPixel(10, 10), 0xFF934A00)) << "by the root of a third";
    EXPECT_TRUE(IsNear(ScreenPixel(50, 10), 0xFF004A93));
}

TEST_P(LightAndShadow, AClearOrAFillOfAPartKeepsTheDepthsElsewhere) {
    UseFlatLight();
    const int graph = CreateRenderTargetGraph(64, 48, false);  // it shares the screen's depths
    const RECT right{32, 0, 64, 48};
    DrawWall({0, 0, 64, 48}, 0, red);
    ClearDrawTarget(&right);
    FillGraphRect(graph, 0, 0, 16, 48, 0, 0, 255, 255);
    // This wall is farther than the red one, so it shows only where the depth was cleared: at
    // column 40, but neither at 8, where the graph was filled, nor at 24.
    DrawWall({0, 0, 64, 48}, 1, white);
    EXPECT_EQ((std::array{ScreenPixel(8, 24), ScreenPixel(24, 24), ScreenPixel(40, 24)}),
              (std::array{red, red, white}));
    EXPECT_EQ((std::array{PixelOf({graph}, 15, 24), PixelOf({graph}, 16, 24)}), (std::array{0xFF0000FF, black}));
}

TEST_P(LightAndShadow, TheMaterialAndATextureMatrixMayTakeOver) {
    drawState.specular = false;
    drawState.materialDiffuse = true;
    MaterialParam parameters;
    parameters.diffuse = {1, 0.5f, 1, 1};
    SetMaterialParam(parameters);
    const int graph = MakeGraph(2, 1, red);
    FillGraphRect(graph, 1, 0, 1, 1, 0, 255, 255, 255);
    Matrix toTheRight = identityMatrix;
    // The vertices give no texture coordinates, so the shift alone picks the texel: 0.75 is the
    // middle of the second of two, the cyan one. Cyan times the material's {1, 0.5, 1} leaves
    // green at 128 and blue at 255, which the light's angle brings to 0x4A and 0x93. The black of
    // the vertices must not count.
    toTheRight[2][0] = 0.75f;

    SetTextureTransform({true, toTheRight});
    SetTextureMatrix(false, identityMatrix, -1);  // the kept one comes back
    DrawWall({0, 0, 64, 48}, 0, black, 8, graph);
    EXPECT_TRUE(IsNear(ScreenPixel(10, 10), 0xFF004A93));
}

TEST_P(LightAndShadow, FogGoesByDepthInEachMode) {
    // Depth 0 is 24 / tan(30°) = 41.57 from the camera. Linear fog up to 83.14 thus covers half;
    // where start equals end, the fog is a step that lies before the wall at 40 and behind it at
    // 43. The exponents are 0.5 and its square: 255 * e^-0.5 = 155 (0x9B), and 255 * e^-0.25 = 199
    // (0xC7).
    const struct {
        Fog fog;
        uint32_t color;
    } cases[] = {
        {{true, FogMode::Linear, black, 0, 83.14f}, 0xFF800000},
        {{true, FogMode::Linear, black, 40, 40}, black},
        {{true, FogMode::Linear, black, 43, 43}, red},
        {{true, FogMode::Exponential, black, 0, 1, 0.5f / 41.57f}, 0xFF9B0000},
        {{true, FogMode::ExponentialSquared, black, 0, 1, 0.5f / 41.57f}, 0xFFC70000},
        {{false, FogMode::Linear, black, 0, 1}, red},
    };
    UseFlatLight();
    for (const auto& c : cases) {
        SetFog(c.fog);
        DrawWall({0, 0, 64, 48}, 0, red);
        EXPECT_TRUE(IsNear(ScreenPixel(32, 24), c.color)) << &c - cases;
    }
}

TEST_P(LightAndShadow, CullsOneWindingAndSendsTheKeptWorldAgain) {
    UseFlatLight();
    SetCullMode(CullMode::Clockwise);
    DrawWall({0, 0, 64, 48}, 0, red);
    EXPECT_EQ(ScreenPixel(4, 44), black);

    Matrix moved = identityMatrix;
    moved[3][0] = 32;
    SetCullMode(CullMode::CounterClockwise);
    ApplyWorldMatrix(moved);
    // This sends another world without replacing the kept one, so the next wall must be drawn with
    // the kept matrix again, at columns 32 to 39.
    ApplyWorldMatrixOnce(identityMatrix);
    DrawWall({0, 0, 8, 8}, 0, red);
    EXPECT_EQ(ScreenPixel(4, 44), black);
    EXPECT_EQ(ScreenPixel(36, 44), red);
}

TEST_P(LightAndShadow, AShadowMapHoldsDepthsAndPutsEverythingBack) {
    // Mask, clipping, fog and camera are all moved from their defaults first, since a map that
    // merely reset them would otherwise pass.
    SetupMaskScreen();
    SetDrawClipRect(2, 2, 60, 46);
    EnableFog(true);
    SetCameraEyeTargetUp({30, 24, -50}, {30, 24, 0}, {0, 1, 0});
    const CameraState camera = GetCameraState();
    const int map = MakeShadowOfPlate();
    EXPECT_EQ(GetDrawTarget(), backScreen);
    EXPECT_EQ(drawState.area, (RECT{2, 2, 60, 46}));
    EXPECT_TRUE(maskScreen.active && drawState.fog.enabled);
    EXPECT_EQ(GetCameraState().view, camera.view);
    EXPECT_EQ(GetCameraState().projection, camera.projection);
    EXPECT_EQ(PixelOf({map}, 0, 0) & red, red) << "as far as can be";

    int lost = 0;
    LookupShadowMap(map)->lostFlag = &lost;
    UseShadowMap(1, map);
    ASSERT_EQ(RestoreGraphicsDevice(), 0);
    ASSERT_EQ(BeginShadowMapDraw(map), 0);
    // The map is released while it is both the draw target and in slot 1; the target must fall
    // back to the screen and the slot must empty.
    ReleaseHandle(map);
    EXPECT_EQ(lost, 1);
    EXPECT_EQ(drawState.shadowMaps[1], -1);
    EXPECT_EQ(GetDrawTarget(), backScreen);
}

// On Direct3D 9 only the shaders of models look into the maps.
class Shadows : public LightAndShadow {};

TEST_P(Shadows, FallFromAPlateOnTheWallBehindIt) {
    drawState.specular = false;
    const int map = MakeShadowOfPlate();
    const auto expectShadow = [](const char* what, uint32_t inShadow) {
        DrawWall({0, 0, 64, 48}, 0, white);
        // The plate's shadow covers x 26 to 42 and y 14 to 30. This pixel, at a y of about 17, is
        // inside the shadow but outside the plate's own outline, and the four below each lie just
        // past one side of the shadow.
        EXPECT_TRUE(IsNear(ScreenPixel(38, 30), inShadow)) << what;
        for (const POINT lit : {POINT{22, 26}, {46, 26}, {34, 14}, {34, 38}}) {
            EXPECT_TRUE(IsNear(ScreenPixel(lit.x, lit.y), 0xFF939393)) << what;
        }
    };
    UseShadowMap(2, map);
    expectShadow("lit by the vertices", black);
    // Three dark lights beside the default one make four, so the same shadow is now worked out for
    // each pixel.
    for (int i = 0; i < 3; ++i) CreateLightRecord({LightType::Point, {}, {}, {}, {}, {}});
    expectShadow("lit by the pixels", black);
    ASSERT_EQ(RestoreGraphicsDevice(), 0);
    CastShadow(map);
    expectShadow("on a new device", black);
    const uint32_t sharp = PixelOf({map}, 64, 64);
    LookupShadowMap(map)->blur = 1600;
    CastShadow(map);
    EXPECT_NE(PixelOf({map}, 64, 64), sharp) << "blurred";
    // The remaining lights are dark, so leaving out the default one must bring back its full 0x93
    // everywhere.
    LookupShadowMap(map)->excludedLights = {GetDeviceLightHandle(0)};
    UseShadowMap(2, map);
    expectShadow("a light that the map leaves out", 0xFF939393);
}

INSTANTIATE_TEST_SUITE_P(On, LightAndShadow, allDevices, ::testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(On, Shadows,
                         ::testing::Values(TestDevice{GraphicsApi::Direct3D11, "llvmpipe"},
                                           TestDevice{GraphicsApi::Direct3D11, "softpipe"}),
                         ::testing::PrintToStringParamName());

}  // namespace
