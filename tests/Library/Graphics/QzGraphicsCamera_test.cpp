/*
 * Sends points through the camera's matrices and back, reads angles and the visibility of boxes
 * from them, and checks the sine table and the order in which lights reach a device. The camera is
 * global state: the camera tests start with UseTarget, which resets it for a target size, and then
 * change single matrices on top of that. The light test compares what each refresh sends with what
 * the device was told before.
 */
#include "QzGraphicsCamera.h"

#include <gmock/gmock.h>

#include <numbers>

#include "QzGraphicsLight.h"
#include "QzGraphicsState.h"
#include "RecordingBackEnd.h"

namespace {

using namespace qz;
using ::testing::ElementsAre;

// The size is stored before the reset because the default camera follows from it: it stands over
// the middle of the target, at a distance that depends on the height.
void UseTarget(int width, int height) {
    drawState.targetWidth = width;
    drawState.targetHeight = height;
    StoreDrawArea({0, 0, width, height});
    ResetCamera();
}

TEST(Camera, LooksStraightAtTheDrawTarget) {
    // The distance is half the height divided by the tangent of 30 degrees: 240 / 0.57735 =
    // 415.692. The near plane lies at a tenth of it and the far plane 20000 beyond it.
    const struct {
        int width, height;
        double distance, near, far;
    } cases[] = {{640, 480, 415.692, 41.5692, 20415.69}, {200, 100, 86.6025, 8.66025, 20086.6}};
    for (const auto& c : cases) {
        UseTarget(c.width, c.height);
        const CameraState& camera = GetCameraState();
        EXPECT_EQ(camera.position.x, c.width / 2);
        EXPECT_EQ(camera.position.y, c.height / 2);
        EXPECT_NEAR(camera.position.z, -c.distance, 0.001);
        EXPECT_NEAR(camera.target.z, 1 - c.distance, 0.001);
        EXPECT_NEAR(camera.near, c.near, 0.001);
        EXPECT_NEAR(camera.far, c.far, 0.01);

        // Units of space at depth 0 are pixels, y upwards.
        const VectorD point = ProjectWorldToScreenD({10, 20, 0});
        EXPECT_NEAR(point.x, 10, 0.001);
        EXPECT_NEAR(point.y, c.height - 20, 0.001);
        // The depth from the projection has to be handed back too, since x and y alone name a
        // whole line of points.
        const VectorD back = ScreenToWorldD(point.x, point.y, point.z);
        EXPECT_NEAR(back.x, 10, 0.001);
        EXPECT_NEAR(back.y, 20, 0.001);
        EXPECT_NEAR(back.z, 0, 0.001);
    }
}

TEST(Camera, FindsNoWayBackThroughAFlatWorld) {
    UseTarget(640, 480);
    // This matrix has no inverse, which is reported as -1 in all three coordinates.
    ApplyWorldMatrixD({});
    EXPECT_EQ(ScreenToWorldD(1, 2, 0), (VectorD{-1, -1, -1}));
}

TEST(Camera, APointGoesThroughWorldViewProjectionAndViewport) {
    UseTarget(640, 480);
    Matrix moved = identityMatrix, doubled = identityMatrix;
    moved[3][0] = 3;
    doubled[0][0] = doubled[1][1] = 2;
    ApplyWorldMatrix(moved);
    ApplyViewMatrix(doubled);
    ApplyProjectionMatrixD(MatrixFloatToDouble(moved));
    ApplyViewportMatrixD(MatrixFloatToDouble(doubled));
    // For x: 1 + 3 = 4 in the world, 8 in the view, 8 + 3 = 11 after the projection and 22 after
    // the viewport. Another order of the matrices would give another number.
    EXPECT_EQ(ProjectWorldToScreenD({1, 1, 0}), (VectorD{22, 4, 0}));
    SetUserProjectionMatrixD(identityMatrixD);
    // Setting the centre replaces the doubled viewport. World and view still hold, so x becomes
    // (-3 + 3) * 2 = 0 and lands on the centre, 100; y becomes 0.5, which is 120 pixels up from 50
    // at half a height of 240.
    SetCameraViewCenterD(100, 50);
    EXPECT_EQ(ProjectWorldToScreenD({-3, 0.25, 0}), (VectorD{100, -70, 0}));

    // The eye now looks along x, so the billboard matrix must turn the z axis into the x axis.
    SetCameraEyeTargetUp({5, 0, 0}, {6, 0, 0}, {0, 1, 0});
    EXPECT_EQ(TransformVector({0, 0, 1}, GetBillboardMatrix()), (Vector{1, 0, 0}));
}

TEST(Camera, TellsWhetherABoxIsOutOfSight) {
    UseTarget(640, 480);
    const auto box = [](float x1, float y1, float x2, float y2) {
        return std::array<Vector, 8>{
            {{x1, y1, 0}, {x2, y1, 0}, {x1, y2, 0}, {x2, y2, 0}, {x1, y1, 9}, {x2, y1, 9}, {x1, y2, 9}, {x2, y2, 9}}};
    };
    // A box is out of sight if its eight corners lie beyond one common side. Having no corner
    // inside is not enough: the last box surrounds the screen and must be drawn.
    const struct {
        const char* what;
        std::array<Vector, 8> box;
        bool outside;
    } cases[] = {
        {"one corner inside", box(600, 400, 900, 900), false},
        {"left of it", box(-300, 100, -200, 200), true},
        {"right of it", box(800, 100, 900, 200), true},
        {"above it", box(100, 600, 200, 700), true},
        {"below it", box(100, -300, 200, -200), true},
        {"around a corner, without a side in common", box(-300, -100, 100, 5000), false},
        {"all around it", box(-999, -999, 9999, 9999), false},
    };
    for (const auto& c : cases) EXPECT_EQ(ComputeBoxFrustumCodes(c.box), c.outside) << c.what;
}

TEST(Camera, AnglesFollowTheView) {
    // These are 30 and 90 degrees, fractions of half a turn.
    constexpr double sixth = std::numbers::pi / 6, quarter = std::numbers::pi / 2;
    // Looking down counts as a positive vertical angle and looking up as a negative one. The last
    // case needs another up vector, because (0, 1, 0) would be parallel to the view and leave the
    // twist undefined.
    const struct {
        const char* what;
        VectorD target, up;
        CameraAngles angles;
    } cases[] = {
        {"turned", {std::sin(sixth), 0, std::cos(sixth)}, {0, 1, 0}, {sixth, 0, 0}},
        {"looking down", {0, -std::sin(sixth), std::cos(sixth)}, {0, 1, 0}, {0, sixth, 0}},
        {"on its side", {0, 0, 1}, {1, 0, 0}, {0, 0, -quarter}},
        {"straight up", {0, 1, 0}, {0, 0, -1}, {0, -quarter, 0}},
    };
    UseTarget(640, 480);
    for (const auto& c : cases) {
        SetCameraEyeTargetUpD({0, 0, 0}, c.target, c.up);
        const CameraAngles angles = DeriveCameraAnglesFromView();
        EXPECT_NEAR(angles.horizontal, c.angles.horizontal, 1e-9) << c.what;
        EXPECT_NEAR(angles.vertical, c.angles.vertical, 1e-9) << c.what;
        EXPECT_NEAR(angles.twist, c.angles.twist, 1e-9) << c.what;
    }
}

TEST(Camera, ScreenProjectionFillsTheDrawArea) {
    UseTarget(640, 480);
    // The projection must follow the draw area and not the whole target: its corners, not those of
    // the 640 by 480 screen, land on -1 and 1.
    StoreDrawArea({100, 50, 300, 200});
    const Matrix projection = GetScreenProjection();
    const Vector topLeft = TransformVector({100, 50, 0}, projection);
    const Vector bottomRight = TransformVector({300, 200, 0}, projection);
    EXPECT_NEAR(topLeft.x, -1, 1e-5);
    EXPECT_NEAR(topLeft.y, 1, 1e-5);
    EXPECT_NEAR(bottomRight.x, 1, 1e-5);
    EXPECT_NEAR(bottomRight.y, -1, 1e-5);
}

TEST(SinCosByTable, ReadsTheTableAndIsExactBeyondIt) {
    BuildSineTable();
    // The table has 65536 steps to a turn: 0.5 / 2π * 65536 is 5215.2, cut to 5215. The cosine is
    // read a quarter turn later, at 16384 + 5215 = 21599, and a negative angle counts back from
    // the end.
    const struct {
        float angle, sine, cosine;
    } cases[] = {
        {0.5f, sineTable[5215], sineTable[21599]},
        {-0.5f, sineTable[65536 - 5215], sineTable[16384 - 5215]},
        {12.0f, SinCosFloat(12.0f).sine, SinCosFloat(12.0f).cosine},
    };
    for (const auto& c : cases) {
        const auto [sine, cosine] = SinCosByTable(c.angle);
        EXPECT_EQ(sine, c.sine) << c.angle;
        EXPECT_EQ(cosine, c.cosine) << c.angle;
    }
}

TEST(Lights, ReachTheDeviceWithoutGaps) {
    RecordingBackEnd device;
    StartLights();
    // Directions reach the device with length one, so 2 becomes 1.000 and -3 becomes -1.00. Slot 0
    // belongs to the light that is there from the start.
    const int first = CreateDirectionalLight({2, 0, 0});
    CreateDirectionalLight({-3, 0, 0});
    RefreshLightsToDevice();
    EXPECT_THAT(device.Calls(), ElementsAre("SetLight 0 x 0.577", "EnableLight 0", "SetLight 1 x 1.000",
                                            "EnableLight 1", "SetLight 2 x -1.00", "EnableLight 2"));
    // Nothing has changed since the last refresh, so nothing may be sent. Calls also empties the
    // record, so each check sees just what came after the one before.
    RefreshLightsToDevice();
    EXPECT_THAT(device.Calls(), ElementsAre());

    EXPECT_EQ(RemoveLightHandle(first), 0);
    EXPECT_EQ(RemoveLightHandle(first), -1);
    // The light from slot 2 moves down into the free slot 1, and the slot it left has to be
    // switched off or it would shine twice.
    RefreshLightsToDevice();
    EXPECT_THAT(device.Calls(), ElementsAre("SetLight 1 x -1.00", "EnableLight 1", "DisableLight 2"));

    RemoveAllLightHandles();
    // With true, slot 0 is sent again although the device already has that light.
    RefreshLightsToDevice(true);
    EXPECT_THAT(device.Calls(), ElementsAre("SetLight 0 x 0.577", "EnableLight 0", "DisableLight 1"));
}

}  // namespace
