/*
 * Keeps the material and a table of lights, and brings the lights to the device when a draw needs
 * them. Changes to lights go through MarkChanged and reach the device later, in
 * RefreshLightsToDevice, which numbers the existing lights without gaps and switches off the
 * places left over. A handle joins type bits, a running check number and the slot, so FindLight
 * can tell a light from an earlier one in the same slot.
 */
#include "QzGraphicsLight.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "QzGraphicsBackEnd.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsState.h"

namespace qz {

Material material;

namespace {

constexpr size_t maximumLights = 4096;
constexpr int lightHandleBits = 11 << handleTypeShift;  // the handle manager has no such type

struct Light {
    int handle;
    LightParam parameters;
    // Its place in the last refresh; -1 until the first one.
    int deviceIndex = -1;
    bool changed = true;
};

struct LightTable {
    std::vector<std::optional<Light>> slots;
    int defaultLight = -1;
    int onDevice = 0;  // those with an index below this are switched on there
    bool enabled = true;
    bool changed = true;
};
LightTable lights;
int nextCheckId = 0;
bool materialChanged = true;

// Before any change of the lights.
void MarkChanged() {
    // A model that still waits was meant for the lights as they are now, so it is drawn before
    // they change.
    DrawPendingModel();
    lights.changed = true;
    MarkDrawStateChanged();
}

std::optional<Light>* FindLight(int handle) {
    const size_t slot = handle & handleSlotMask;
    if (handle < 0 || slot >= lights.slots.size()) return nullptr;
    auto& light = lights.slots[slot];
    // The whole handle is compared, not just the slot, so the handle of a removed light fails once
    // its slot is taken again.
    return light && light->handle == handle ? &light : nullptr;
}

}  // namespace

int SetMaterialParam(const MaterialParam& parameters) {
    material.parameters = parameters;
    materialChanged = true;
    MarkDrawStateChanged();
    return 0;
}

// Stores the same parameters again just to raise both change marks.
void SetMaterialExtension(const std::array<int, 4>& extension) {
    material.extension = extension;
    SetMaterialParam(material.parameters);
}

bool TakeMaterialChange() { return std::exchange(materialChanged, false); }

int CreateLightRecord(const LightParam& parameters) {
    MarkChanged();
    // New slots are appended until there are 4096; gaps left by removed lights are filled after
    // that.
    size_t slot = lights.slots.size();
    if (slot < maximumLights) {
        lights.slots.emplace_back();
    } else {
        // Without a gap the search ends behind the last slot, whose number is then maximumLights.
        slot = std::ranges::find(lights.slots, false, &std::optional<Light>::has_value) - lights.slots.begin();
        if (slot == maximumLights) return -1;
    }
    Light& light = lights.slots[slot].emplace();
    light.handle = lightHandleBits | nextCheckId << handleCheckShift | static_cast<int>(slot);
    // Runs from 0 to 254. It stands outside the table, so EndLights doesn't set it back.
    nextCheckId = (nextCheckId + 1) % 255;
    light.parameters = parameters;
    return light.handle;
}

int CreateDirectionalLight(const Vector& direction) {
    LightParam parameters;
    parameters.direction = NormalizeVector(direction);
    return CreateLightRecord(parameters);
}

int RemoveLightHandle(int handle) {
    auto* light = FindLight(handle);
    if (!light) return -1;
    MarkChanged();
    light->reset();
    // With the last light gone the table starts again at slot 0.
    if (std::ranges::none_of(lights.slots, &std::optional<Light>::has_value)) lights.slots.clear();
    return 0;
}

int RemoveAllLightHandles() {
    MarkChanged();
    for (auto& light : lights.slots) {
        if (light && light->handle != lights.defaultLight) light.reset();
    }
    return 0;
}

int StartLights() {
    // Empties the table first, so the default light lands in slot 0.
    EndLights();
    material = {};
    materialChanged = true;
    lights.defaultLight = CreateDirectionalLight({1, -1, 1});
    return 0;
}

int EndLights() {
    lights = {};
    return 0;
}

int SetLightingEnable(bool enable) {
    if (enable == lights.enabled) return 0;
    MarkChanged();
    lights.enabled = enable;
    return backEnd->SetLightingEnable(enable);
}

bool IsLightingEnabled() { return lights.enabled; }
int CountDeviceLights() { return lights.onDevice; }

int GetDeviceLightHandle(int index) {
    const auto light =
        std::ranges::find_if(lights.slots, [&](const auto& slot) { return slot && slot->deviceIndex == index; });
    return light == lights.slots.end() ? -1 : (*light)->handle;
}

int RefreshLightsToDevice(bool all) {
    backEnd->SetLightingEnable(lights.enabled);
    if (!lights.changed && !all) return 0;

    int count = 0;
    // Directional lights get the lowest numbers, then spots, then points. Slots holding a point, a
    // directional and a spot light get the numbers 2, 0 and 1.
    for (const LightType type : {LightType::Directional, LightType::Spot, LightType::Point}) {
        for (auto& light : lights.slots) {
            if (!light || light->parameters.type != type) continue;
            const int index = count++;
            // A light is sent again when it has moved to another number, even if its parameters
            // are the same.
            if (light->deviceIndex == index && !light->changed && !all) continue;
            light->deviceIndex = index;
            light->changed = false;
            backEnd->SetLight(index, light->parameters);
            backEnd->EnableLight(index, true);
        }
    }
    // After a drop from three lights to one, numbers 1 and 2 are switched off here.
    for (int index = count; index < lights.onDevice; ++index) backEnd->EnableLight(index, false);
    lights.onDevice = count;
    lights.changed = false;
    MarkDrawStateChanged();
    return backEnd->RefreshShadowMaps();
}

}  // namespace qz
