#pragma once

#include <array>

#include "QzColorRecords.h"
#include "QzGraphicsTypes.h"
#include "QzMath.h"

// Lights and the material that they fall on. Only devices show them.
namespace qz {

// Lights and materials are laid out as Direct3D 9 takes them.
enum class LightType : int { Point = 1, Spot = 2, Directional = 3 };
struct LightParam {
    LightType type = LightType::Directional;
    ColorF diffuse{1, 1, 1, 1};
    ColorF specular{1, 1, 1, 1};
    ColorF ambient{0.33f, 0.33f, 0.33f, 0.33f};
    Vector position;
    Vector direction;
    float range = 2000;
    float falloff = 1;
    float attenuation0 = 0.1f, attenuation1 = 0, attenuation2 = 0;
    float theta = 2, phi = 2;
    bool operator==(const LightParam&) const = default;
};
struct MaterialParam {
    ColorF diffuse{0.8f, 0.8f, 0.8f, 1};
    ColorF ambient;
    ColorF specular{0.8f, 0.8f, 0.8f, 0};
    ColorF emissive;
    float power = 20;
    bool operator==(const MaterialParam&) const = default;
};

struct Material {
    MaterialParam parameters;
    std::array<int, 4> extension{};  // for the shaders of models
};
extern Material material;  // written by QzGraphicsLight.cpp

int SetMaterialParam(const MaterialParam& parameters);
void SetMaterialExtension(const std::array<int, 4>& extension);
bool TakeMaterialChange();  // whether it has changed since the last call

int CreateLightRecord(const LightParam& parameters = {});  // a handle of its own kind, or -1
int CreateDirectionalLight(const Vector& direction);
int RemoveLightHandle(int light);
int RemoveAllLightHandles();  // except the default light

int StartLights();  // with the default light alone, when the graphics start
int EndLights();

int SetLightingEnable(bool enable);
bool IsLightingEnabled();
int CountDeviceLights();              // that the last refresh has switched on
int GetDeviceLightHandle(int index);  // -1 when no light has that place
// Sends what changed, or all of it after the device was lost. Back ends call it before a lit draw.
int RefreshLightsToDevice(bool all = false);

}  // namespace qz
