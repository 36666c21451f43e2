/*
 * Keeps one camera and passes its matrices on to the back end. Most setters go through Apply,
 * which draws what is waiting, stores the new matrix, drops what was derived from the old one and
 * sends the change. The way from world to screen, its inverse and the frustum are made together by
 * GetDerived on the first question after a change. The flags in onDevice tell which stored
 * matrices the device lacks, so FlushPendingMatrices can catch up before a draw.
 */
#include "QzGraphicsCamera.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>
#include <utility>

#include "QzGraphicsBackEnd.h"
#include "QzGraphicsState.h"
#include "QzRect.h"

namespace qz {

namespace {

CameraState camera;

// What follows from the camera and the draw area, made when somebody asks.
struct Derived {
    // Includes the world matrix, so points put through it are those of the model before the world
    // matrix moves them.
    MatrixD worldToScreen;
    std::optional<MatrixD> screenToWorld;
    std::optional<std::array<PlaneD, 6>> frustum;  // their normals point into it; nothing without a draw area
};
std::optional<Derived> derived;

TextureTransform textureTransform;

// What the device has of the kept matrices.
struct OnDevice {
    // False when the device may hold another matrix than the stored one; the next flush then sends
    // the stored one.
    bool world = false, textureMatrix = false;
    bool screenProjection = false;  // instead of the camera's
};
OnDevice onDevice;

int SendWorld() {
    onDevice.world = true;
    return backEnd->SetWorldMatrix(MatrixDoubleToFloat(camera.world));
}

// The view needs no flag as the world does, because nothing here sends a view matrix without
// storing it.
int SendView() { return backEnd->SetViewMatrix(MatrixDoubleToFloat(camera.view)); }
int SendProjection() { return backEnd->RefreshProjection(); }
// The single | doesn't stop early as || would, so all three are sent even if one fails, and the
// result is nonzero when one of them is.
int SendAll() { return SendWorld() | SendView() | SendProjection(); }

// Waiting vertices belong to the old projection, so they are drawn before the flag turns. The flag
// turns before the sending, since GetProjectionInForce reads it. Without a change nothing is
// flushed, which keeps batches together.
void SwitchProjection(bool screen) {
    if (onDevice.screenProjection == screen) return;
    backEnd->FlushDrawBatch();
    onDevice.screenProjection = screen;
    SendProjection();
}

VectorD DivideByW(const Vector4D& vector) { return {vector.x / vector.w, vector.y / vector.w, vector.z / vector.w}; }

// The point goes in with w = 1, but the inverse of a perspective gives another w, hence the
// division afterwards.
VectorD Unproject(const MatrixD& screenToWorld, double x, double y, double depth) {
    return DivideByW(TransformVector4D({x, y, depth, 1}, screenToWorld));
}

// Takes the corners of the area back into space, with depth 0 on the near plane and 1 on the far
// one. Seven corners do, since three points make a plane and the far bottom right one is in none
// of the triples.
std::array<PlaneD, 6> MakeFrustum(const MatrixD& screenToWorld, const RECT& area) {
    const auto corner = [&](int x, int y, int depth) { return Unproject(screenToWorld, x, y, depth); };
    const VectorD nearTopLeft = corner(area.left, area.top, 0), farTopLeft = corner(area.left, area.top, 1);
    const VectorD nearTopRight = corner(area.right, area.top, 0), farTopRight = corner(area.right, area.top, 1);
    const VectorD nearBottomLeft = corner(area.left, area.bottom, 0), farBottomLeft = corner(area.left, area.bottom, 1);
    const VectorD nearBottomRight = corner(area.right, area.bottom, 0);

    // The order of a and b decides which way the normal points. For the left plane of a box seen
    // along z with y up, a - point is (0, 0, 1) and b - point is (0, -1, 0), whose cross product
    // (1, 0, 0) points inwards. Swapped, it would point out, and ComputeBoxFrustumCodes would
    // reject visible boxes.
    const auto plane = [](const VectorD& point, const VectorD& a, const VectorD& b) {
        return NormalizePlaneD(point, CrossProduct(a - point, b - point));
    };
    return {plane(nearTopLeft, farTopLeft, nearBottomLeft),         // left
            plane(nearTopRight, nearBottomRight, farTopRight),      // right
            plane(nearBottomLeft, farBottomLeft, nearBottomRight),  // bottom
            plane(nearTopLeft, nearTopRight, farTopLeft),           // top
            plane(nearTopLeft, nearBottomLeft, nearTopRight),       // near
            plane(farTopLeft, farTopRight, farBottomLeft)};         // far
}

// The reference holds until the next change of the camera or call of InvalidateFrustum. The draw
// area isn't part of the camera, so its changes have to be reported through the latter.
const Derived& GetDerived() {
    if (derived) return *derived;
    derived.emplace();
    // Vectors are rows here, so the matrix that acts first stands on the left: world, view,
    // projection, viewport.
    derived->worldToScreen = MultiplyMatrices(
        camera.world, MultiplyMatrices(MultiplyMatrices(camera.view, camera.projection), camera.viewport));
    derived->screenToWorld = InvertMatrix(derived->worldToScreen);
    if (derived->screenToWorld && !drawState.areaEmpty) {
        derived->frustum = MakeFrustum(*derived->screenToWorld, drawState.area);
    }
    return *derived;
}

// The order matters: waiting draws still need the old matrix, and `send` reads the kept one, so it
// has to come after the assignment.
int Apply(MatrixD& kept, const MatrixD& matrix, int (*send)()) {
    backEnd->FlushDrawBatch();
    kept = matrix;
    derived.reset();
    return send();
}

// The projection that the camera's settings describe; the old one when they describe none.
MatrixD MakeProjection() {
    // Height over width, so 640 x 480 gives 0.75. The cast prevents an integer division, which
    // would make that 0.
    const double shape =
        drawState.targetWidth > 0 ? static_cast<double>(drawState.targetHeight) / drawState.targetWidth : 1;
    const double aspect = shape * camera.aspect;
    switch (camera.projectionKind) {
        case ProjectionKind::Perspective:
            return BuildPerspectiveFovMatrixD(camera.fieldOfView, camera.near, camera.far, aspect)
                .value_or(camera.projection);
        case ProjectionKind::Orthographic:
            return BuildOrthoMatrixD(camera.orthographicHeight, camera.near, camera.far, aspect)
                .value_or(camera.projection);
        case ProjectionKind::User:
            break;
    }
    return camera.userProjection;
}

// Also rewrites camera.up, as the part of it at right angles to the direction. With direction (0,
// 0, 1) and up (0, 1, 1) the inner product is (-1, 0, 0) and the outer one (0, 1, 0). Position,
// target and up have to be stored before the call.
MatrixD LookAtTarget() {
    const VectorD direction = camera.target - camera.position;
    camera.up = NormalizeVectorD(CrossProduct(CrossProduct(direction, camera.up), direction));
    return BuildLookAtMatrixD(camera.position, camera.target, camera.up);
}

MatrixD MakeViewport() {
    return BuildViewportMatrixD(camera.centerX, camera.centerY, drawState.targetWidth, drawState.targetHeight);
}

}  // namespace

const CameraState& GetCameraState() { return camera; }

// Builds no matrix from the settings but takes the four in `state` as they are, so a state from
// GetCameraState brings back even matrices that were applied directly.
int SetCameraState(const CameraState& state) {
    backEnd->FlushDrawBatch();
    camera = state;
    derived.reset();
    return SendAll();
}

int ResetCamera() {
    // Integer halves on purpose of whole pixels: a width of 641 puts the eye at 320, while the
    // view's centre below is 320.5.
    const double centerX = drawState.targetWidth / 2, centerY = drawState.targetHeight / 2;
    // From here half the target's height fills half of the 60 degree field. A height of 480 gives
    // 240 / 0.57735 = 415.7, so near becomes about 41.6 and far 20415.7.
    const float distance = static_cast<float>(drawState.targetHeight / 2) / 0.57735026f;  // tan 30 degrees
    CameraState state;
    state.position = {centerX, centerY, -distance};
    // One unit in front of the eye, which makes the direction the z axis.
    state.target = {centerX, centerY, 1 - distance};
    state.up = {0, 1, 0};
    state.centerX = drawState.targetWidth * 0.5;
    state.centerY = drawState.targetHeight * 0.5;
    state.near = distance * 0.1f;
    state.far = distance + 20000.0f;
    backEnd->FlushDrawBatch();
    // Has to be stored first, because LookAtTarget, MakeProjection and MakeViewport read the
    // camera. View and projection are assigned directly, since the Apply at the end drops the
    // derived values and sends everything once.
    camera = state;
    camera.view = LookAtTarget();
    camera.projection = MakeProjection();
    return Apply(camera.viewport, MakeViewport(), SendAll);
}

int SetCameraEyeTargetUpD(const VectorD& position, const VectorD& target, const VectorD& up) {
    camera.position = position;
    camera.target = target;
    camera.up = up;
    return Apply(camera.view, LookAtTarget(), SendView);
}

int SetCameraEyeTargetUp(const Vector& position, const Vector& target, const Vector& up) {
    const auto widen = [](const Vector& vector) { return VectorD{vector.x, vector.y, vector.z}; };
    return SetCameraEyeTargetUpD(widen(position), widen(target), widen(up));
}

// The viewport matrix reaches the device multiplied into the projection, see GetProjectionInForce,
// so SendProjection is what sends it.
int SetCameraViewCenterD(double x, double y) {
    camera.centerX = x;
    camera.centerY = y;
    return Apply(camera.viewport, MakeViewport(), SendProjection);
}

int ApplyWorldMatrixD(const MatrixD& matrix) { return Apply(camera.world, matrix, SendWorld); }
int ApplyViewMatrixD(const MatrixD& matrix) { return Apply(camera.view, matrix, SendView); }
// Leaves projectionKind and the settings alone, so the next MakeProjection replaces this matrix.
int ApplyProjectionMatrixD(const MatrixD& matrix) { return Apply(camera.projection, matrix, SendProjection); }
int ApplyViewportMatrixD(const MatrixD& matrix) { return Apply(camera.viewport, matrix, SendProjection); }

int SetUserProjectionMatrixD(const MatrixD& matrix) {
    // Set before MakeProjection runs, which then returns the user matrix unchanged by the aspect.
    camera.projectionKind = ProjectionKind::User;
    camera.userProjection = matrix;
    return Apply(camera.projection, MakeProjection(), SendProjection);
}

int ApplyWorldMatrix(const Matrix& matrix) { return ApplyWorldMatrixD(MatrixFloatToDouble(matrix)); }
int ApplyViewMatrix(const Matrix& matrix) { return ApplyViewMatrixD(MatrixFloatToDouble(matrix)); }

int ApplyWorldMatrixOnce(const Matrix& matrix) {
    // Stays false although a matrix is sent, since it isn't the stored one. GetDerived also goes
    // on with the stored one.
    onDevice.world = false;
    return backEnd->SetWorldMatrix(matrix);
}

int SetTextureMatrix(bool used, const Matrix& matrix, int stage) {
    const int result = backEnd->SetTextureMatrix(used, matrix, stage);
    onDevice.textureMatrix = false;
    MarkDrawStateChanged();
    return result;
}

// Sends nothing itself; FlushTextureMatrix does so before the next draw, so several changes in a
// row cost one sending.
int SetTextureTransform(const TextureTransform& transform) {
    backEnd->FlushDrawBatch();
    textureTransform = transform;
    onDevice.textureMatrix = false;
    MarkDrawStateChanged();
    return 0;
}

void UseScreenProjection() { SwitchProjection(true); }

void FlushTextureMatrix() {
    // Raises the flag and learns its old value in one step; when it was up already, the device has
    // the matrix.
    if (std::exchange(onDevice.textureMatrix, true)) return;
    backEnd->SetTextureMatrix(textureTransform.used, textureTransform.matrix, -1);
}

void FlushPendingMatrices(bool skipWorld) {
    SwitchProjection(false);
    // With skipWorld the flag stays down, so a later call without it still sends the stored
    // matrix.
    if (!skipWorld && !onDevice.world) SendWorld();
    FlushTextureMatrix();
}

void ResendMatrices() {
    // The texture matrix isn't sent here but with the next draw.
    onDevice.textureMatrix = false;
    SendAll();
}

Matrix GetProjectionInForce() {
    if (onDevice.screenProjection) return identityMatrix;
    return MatrixDoubleToFloat(MultiplyMatrices(camera.projection, camera.viewport));
}

Matrix GetBillboardMatrix() {
    Matrix billboard{};
    for (int row = 0; row < 3; ++row) {
        // Rows and columns are swapped: the transpose of a rotation is its inverse, so this undoes
        // the turn of the view. Its translation is left out.
        for (int column = 0; column < 3; ++column)
            billboard[row][column] = static_cast<float>(camera.view[column][row]);
    }
    return billboard;
}

// Column 2 of the view holds the axis that the camera looks along, column 0 its side axis. The
// heading is found first and undone, then the vertical angle, and what is left of the side axis
// gives the twist. A positive vertical angle looks down.
CameraAngles DeriveCameraAnglesFromView() {
    const MatrixD& view = camera.view;
    constexpr double nothing = 1e-8;
    constexpr double quarterTurn = M_PI / 2;
    if (std::abs(view[0][2]) < nothing && std::abs(view[2][2]) < nothing) {
        // Straight up or down, where turning about the vertical and twisting are one.
        if (view[1][2] < 0) return {0, quarterTurn, std::atan2(-view[0][1], view[2][1])};
        return {0, -quarterTurn, std::atan2(-view[0][1], -view[2][1])};
    }

    // The camera's up axis points below the horizon. The heading is then taken from the reversed
    // axis, and the vertical angle goes beyond a quarter turn to make up for it.
    const bool upsideDown = view[1][1] < 0;
    CameraAngles angles;
    angles.horizontal = upsideDown ? std::atan2(-view[0][2], -view[2][2]) : std::atan2(view[0][2], view[2][2]);
    const auto [sine, cosine] = SinCosDouble(-angles.horizontal);
    // The side axis after undoing the heading: sideX is its part along the heading, sideZ its part
    // across it. `forward` is the same for the viewing axis, and negative when upside down.
    const double sideX = cosine * view[2][0] - sine * view[0][0];
    const double sideZ = sine * view[2][0] + cosine * view[0][0];
    const double forward = cosine * view[2][2] - sine * view[0][2];
    if (!upsideDown) {
        angles.vertical = std::atan2(-view[1][2], forward);
    } else if (view[1][2] > 0) {
        // A viewing axis of (0, 0.5, -0.866) upside down has heading 0 and forward -0.866. The arc
        // tangent of 0.866 and 0.5 is 60 degrees, so the angle is -60 - 90 = -150.
        angles.vertical = -std::atan2(-forward, view[1][2]) - quarterTurn;
    } else {
        angles.vertical = std::atan2(-forward, -view[1][2]) + quarterTurn;
    }
    const auto [verticalSine, verticalCosine] = SinCosDouble(-angles.vertical);
    angles.twist = std::atan2(verticalCosine * view[1][0] - verticalSine * sideX, sideZ);
    return angles;
}

Matrix GetScreenProjection(const RECT& area) {
    const int width = Width(area), height = Height(area);
    const auto projection =
        InvertMatrix(BuildViewportMatrixD(area.left + width * 0.5, area.top + height * 0.5, width, height));
    return projection ? MatrixDoubleToFloat(*projection) : identityMatrix;
}

VectorD ProjectWorldToScreenD(const VectorD& point) {
    return DivideByW(TransformVector4D({point.x, point.y, point.z, 1}, GetDerived().worldToScreen));
}

VectorD ScreenToWorldD(double x, double y, double depth) {
    const auto& screenToWorld = GetDerived().screenToWorld;
    return screenToWorld ? Unproject(*screenToWorld, x, y, depth) : VectorD{-1, -1, -1};
}

// True needs all eight corners behind the same plane. A box beside an edge of the frustum may be
// outside without that, so false doesn't promise that it is visible. Without a frustum the answer
// is false too. The corners are positions before the world matrix.
bool ComputeBoxFrustumCodes(const std::array<Vector, 8>& corners) {
    const auto& frustum = GetDerived().frustum;
    if (!frustum) return false;
    for (const PlaneD& plane : *frustum) {
        const auto outside = [&](const Vector& corner) {
            // A corner exactly on the plane gives 0 and counts as inside.
            return plane.a * corner.x + plane.b * corner.y + plane.c * corner.z + plane.d < 0;
        };
        if (std::ranges::all_of(corners, outside)) return true;
    }
    return false;
}

// Drops the matrices as well; GetDerived makes them again together with the frustum.
void InvalidateFrustum() { derived.reset(); }

SineCosine<float> SinCosByTable(float angle) {
    // Written as a negation so that NaN takes this way too. Within the limit the product stays
    // below 104304, small enough for the sum below to keep an exact unit step.
    if (!(std::abs(angle) <= 10)) return SinCosFloat(angle);
    // The first factor turns radians into places of the table. Adding 1.5 x 2^23 leaves the rounded place in the lowest
    // bits.
    const uint32_t index = std::bit_cast<uint32_t>(angle * 10430.378f + 12582912.0f) % sineTableSize;
    // The cosine is the sine a quarter of the table further on. The remainder wraps round at the
    // end of the table.
    return {sineTable[index], sineTable[(index + sineTableSize / 4) % sineTableSize]};
}

}  // namespace qz
