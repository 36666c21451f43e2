#pragma once

#include <array>
#include <optional>
#include <span>

#include "QzGraphicsTypes.h"
#include "QzMath.h"

// Where points in space come to on the screen, and the lights. Pictures and shapes use none of it, but the projection
// of the draw area.
namespace qz {

enum class ProjectionKind { Perspective, Orthographic, User };

struct CameraState {
    VectorD position, target, up;
    ProjectionKind projectionKind = ProjectionKind::Perspective;
    double fieldOfView = 1.0471975803375244;  // 60 degrees in single precision
    double near = 10, far = 10000;
    double orthographicHeight = 1;
    double aspect = 1;  // beside that of the draw target
    MatrixD userProjection = identityMatrixD;
    double centerX = 0, centerY = 0;  // of the picture on the screen

    MatrixD world = identityMatrixD;
    MatrixD view = identityMatrixD;
    MatrixD projection = identityMatrixD;
    MatrixD viewport = identityMatrixD;
};
extern CameraState camera;

// The projection that devices get: pixels of the draw target land where they belong in the draw area.
Matrix GetScreenProjection();

int ApplyWorldMatrixD(const MatrixD& matrix);
int ApplyViewMatrixD(const MatrixD& matrix);
int ApplyViewportMatrixD(const MatrixD& matrix);
int SetUserProjectionMatrixD(const MatrixD& matrix);
int RebuildProjectionMatrix();

int SetCameraEyeTargetUpD(const VectorD& position, const VectorD& target, const VectorD& up);
int SetCameraViewCenterD(double x, double y);
int ResetCamera();  // pixels of the draw target are units of space at depth 0

struct CameraAngles {
    double horizontal, vertical, twist;
};
CameraAngles DeriveCameraAnglesFromView();

VectorD ProjectWorldToScreenD(const VectorD& point);                // x, y and depth
VectorD ScreenToWorldD(double x, double y, double depth);           // all -1 when it can't be found
bool ComputeBoxFrustumCodes(const std::array<Vector, 8>& corners);  // true: wholly outside one side of the view

// By the table of sines; exact beyond 10 radians.
SineCosine<float> SinCosByTable(float angle);

enum class LightType : int { Point = 1, Spot = 2, Directional = 3 };
struct ColorF {
    float red = 0, green = 0, blue = 0, alpha = 0;
    bool operator==(const ColorF&) const = default;
};

// Laid out as Direct3D 9 takes it.
struct LightParam {
    LightType type{};
    ColorF diffuse{1, 1, 1, 1};
    ColorF specular{1, 1, 1, 1};
    ColorF ambient{0.33f, 0.33f, 0.33f, 0.33f};
    Vector position;
    Vector direction;
    float range = 2000;
    float falloff = 1;
    float attenuation0 = 0.1f, attenuation1 = 0, attenuation2 = 0;
    float theta = 2, phi = 2;
};

struct MaterialParam {
    ColorF diffuse{0.8f, 0.8f, 0.8f, 1};
    ColorF ambient;
    ColorF specular{0.8f, 0.8f, 0.8f, 0};
    ColorF emissive;
    float power = 20;
};

int CreateDirectionalLight(const Vector& direction);  // a handle of the light's own kind
int RemoveLightHandle(int light);
int RemoveAllLightHandles();  // but the default one
int SetLightingEnable(bool enable);
int RefreshLightsToDevice();  // what changed; back ends call it before a lit draw

struct Material {
    MaterialParam parameters;
    bool changed = true;  // since the back end last looked
};
extern Material material;

}  // namespace qz
