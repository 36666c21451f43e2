#pragma once

#include <array>

#include "QzGraphicsTypes.h"
#include "QzMath.h"

// From points in space to the screen and back. Pictures and shapes need none of it: their positions are pixels.
namespace qz {

enum class ProjectionKind { Perspective, Orthographic, User };

struct CameraState {
    VectorD position, target, up;
    double centerX = 0, centerY = 0;  // of the view, on the draw target

    ProjectionKind projectionKind = ProjectionKind::Perspective;
    double fieldOfView = 1.0471975803375244;  // 60 degrees in single precision
    double orthographicHeight = 1;
    MatrixD userProjection = identityMatrixD;
    double near = 10, far = 10000;
    double aspect = 1;  // multiplies that of the draw target

    MatrixD world = identityMatrixD;
    MatrixD view = identityMatrixD;
    MatrixD projection = identityMatrixD;
    MatrixD viewport = identityMatrixD;
};
const CameraState& GetCameraState();
int SetCameraState(const CameraState& state);  // its matrices count at once, the rest only with the next setter

// Looks straight at the draw target, so that at depth 0 a unit of space is a pixel of it.
int ResetCamera();
int SetCameraEyeTargetUpD(const VectorD& position, const VectorD& target, const VectorD& up);
int SetCameraEyeTargetUp(const Vector& position, const Vector& target, const Vector& up);
int SetCameraViewCenterD(double x, double y);

int ApplyWorldMatrixD(const MatrixD& matrix);
int ApplyViewMatrixD(const MatrixD& matrix);
int ApplyProjectionMatrixD(const MatrixD& matrix);
int ApplyViewportMatrixD(const MatrixD& matrix);
int SetUserProjectionMatrixD(const MatrixD& matrix);  // until the next SelectDrawTarget
int ApplyWorldMatrix(const Matrix& matrix);
int ApplyViewMatrix(const Matrix& matrix);

// These two send a matrix to the device without storing it: the next FlushPendingMatrices sends the stored one again.
int ApplyWorldMatrixOnce(const Matrix& matrix);
int SetTextureMatrix(bool used, const Matrix& matrix, int stage);  // -1: all stages

// What the coordinates of textures go through in ordinary draws.
struct TextureTransform {
    bool used = false;
    Matrix matrix = identityMatrix;
};
int SetTextureTransform(const TextureTransform& transform);

// Before a 2D draw: selects the projection for coordinates in pixels.
void UseScreenProjection();
// Before any draw: sends the stored texture matrix, if the device has another.
void FlushTextureMatrix();
// Before a 3D draw: selects the camera's projection, and sends the stored matrices that the device lacks.
void FlushPendingMatrices(bool skipWorld = false);
void ResendMatrices();  // to a new device
// From view space, or from pixels while their projection is in force, to pixels of the draw target.
Matrix GetProjectionInForce();

Matrix GetBillboardMatrix();  // turns what faces the z axis towards the camera

struct CameraAngles {
    double horizontal = 0, vertical = 0, twist = 0;
};
CameraAngles DeriveCameraAnglesFromView();

// Takes pixels of the draw target to where they belong in the viewport that devices set to the draw area.
Matrix GetScreenProjection(const RECT& area = drawState.area);

VectorD ProjectWorldToScreenD(const VectorD& point);       // with the depth as z
VectorD ScreenToWorldD(double x, double y, double depth);  // all -1 when the matrices can't be inverted
// Whether a box lies wholly outside one plane of the draw area's view frustum.
bool ComputeBoxFrustumCodes(const std::array<Vector, 8>& corners);
void InvalidateFrustum();  // the draw area has changed

// Looks the angle up in the table of sines; beyond 10 radians it computes them.
SineCosine<float> SinCosByTable(float angle);

}  // namespace qz
