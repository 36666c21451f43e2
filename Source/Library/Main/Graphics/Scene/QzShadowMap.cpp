/*
 * Makes shadow maps, aims them along their light and lets scenes be drawn into them.
 * BeginShadowMapDraw puts the draw state aside, selects the map as the target and sets the light's
 * matrices; EndShadowMapDraw puts the state back and blurs the map if asked. One such draw is open
 * at a time, kept in openDraw. Changes to a map's area or direction rebuild its matrices at once
 * and refresh the back end.
 */
#include "QzShadowMap.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "QzGraphFilter.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"

namespace qz {

namespace {

// A draw into a map, and what it has put aside.
struct ShadowMapDraw {
    int shadowMap;
    DrawStateSnapshot saved;
    bool masked;
};
std::optional<ShadowMapDraw> openDraw;

float Dot(const Vector& a, const Vector& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// An orthographic view along the light that just holds the area.
void BuildMatrices(ShadowMapRecord& map) {
    Vector side = CrossProduct(Vector{0, 1, 0}, map.direction);
    // A vertical light is parallel to the y axis, which makes the product zero, so the z axis
    // takes its place.
    if (Dot(side, side) <= 1e-7f) side = CrossProduct(Vector{0, 0, 1}, map.direction);
    side = NormalizeVector(side);
    const Vector axes[] = {side, CrossProduct(map.direction, side), map.direction};
    const Vector size = map.areaMaximum - map.areaMinimum;

    map.view = map.projection = identityMatrix;
    for (int i = 0; i < 3; ++i) {
        const Vector& axis = axes[i];
        map.view[0][i] = axis.x;
        map.view[1][i] = axis.y;
        map.view[2][i] = axis.z;
        // Moves the middle of the area to the origin.
        map.view[3][i] = -(Dot(axis, map.areaMinimum) + Dot(axis, map.areaMaximum)) / 2;
        // The length of the area's box along this axis: a size of (10, 4, 2) on the axis (0.6,
        // 0.8, 0) gives 6 + 3.2 = 9.2.
        const float extent = std::abs(axis.x * size.x) + std::abs(axis.y * size.y) + std::abs(axis.z * size.z);
        // Scales x and y to -1 to 1, but the depth to -0.5 to 0.5, which the 0.5 below shifts to 0
        // to 1. The lower limit prevents a division by zero for a flat area.
        map.projection[i][i] = (i < 2 ? 2 : 1) / std::max(extent, 1e-6f);
    }
    map.projection[3][2] = 0.5f;
}

int RefreshMatrices(ShadowMapRecord& map) {
    BuildMatrices(map);
    return backEnd->RefreshShadowMaps();
}

}  // namespace

ShadowMapRecord::ShadowMapRecord() { BuildMatrices(*this); }

ShadowMapRecord::~ShadowMapRecord() {
    for (int slot = 0; slot < shadowMapSlots; ++slot) {
        if (drawState.shadowMaps[slot] == handle) UseShadowMap(slot, -1);
    }
    // Keeps EndShadowMapDraw from filtering a map that is being deleted.
    blur = 0;
    if (openDraw && openDraw->shadowMap == handle) EndShadowMapDraw();
    if (lostFlag) *lostFlag = 1;
}

int MakeShadowMap(int width, int height, bool floatDepths, int depthBits) {
    if (!graphicsSystem.running || !backEnd->IsDeviceCreated() || width < 1 || height < 1) return -1;
    ShadowMapRecord* map = LookupShadowMap(NewHandle(HandleType::ShadowMap));
    if (!map) return -1;
    map->width = width;
    map->height = height;
    map->floatDepths = floatDepths;
    map->depthBits = depthBits;
    backEnd->FlushDrawBatch();
    if (backEnd->CreateShadowMap(*map) == 0) return map->handle;
    // The handle exists before the back end's part, so a failure there has to give it back.
    ReleaseHandle(map->handle);
    return -1;
}

int SetShadowMapArea(int shadowMap, const Vector& minimum, const Vector& maximum) {
    ShadowMapRecord* map = LookupShadowMap(shadowMap);
    if (!map) return -1;
    backEnd->FlushDrawBatch();
    map->areaMinimum = minimum;
    map->areaMaximum = maximum;
    return RefreshMatrices(*map);
}

int StoreShadowMapLightDirection(int shadowMap, const Vector& direction) {
    ShadowMapRecord* map = LookupShadowMap(shadowMap);
    // Rejects a direction without length, which can't be normalized, and NaN as well.
    if (!map || !(Dot(direction, direction) > 0)) return -1;
    backEnd->FlushDrawBatch();
    map->direction = NormalizeVector(direction);
    return RefreshMatrices(*map);
}

int BeginShadowMapDraw(int shadowMap) {
    const ShadowMapRecord* map = LookupShadowMap(shadowMap);
    if (!map || !map->object) return -1;
    // Ends an open draw before the state is saved; otherwise the snapshot would hold the other map
    // as its target.
    EndShadowMapDraw();
    const ShadowMapDraw draw{shadowMap, SaveDrawState(), GetUseMaskScreenFlag()};
    if (draw.masked) EnableMaskScreen(false);
    EnableFog(false);
    for (int slot = 1; slot < renderTargetSlots; ++slot) {
        if (drawState.targets[slot].graph >= 0) SetRenderTargetSlot(slot, {});
    }
    SelectShadowMapTarget(shadowMap);
    openDraw = draw;

    SetBackgroundColor({255, 255, 255, 255});  // as far as can be
    ClearDrawTarget();
    // The white was for clearing alone, so the caller's colour returns at once.
    SetBackgroundColor(draw.saved.draw.background);
    // The matrices come after the target, since selecting a target ends a user projection.
    ApplyViewMatrix(map->view);
    return SetUserProjectionMatrixD(MatrixFloatToDouble(map->projection));
}

int EndShadowMapDraw() {
    if (!openDraw) return 0;
    backEnd->FlushDrawBatch();  // what waits is still drawn as depths
    // Emptied before the state is restored, so IsDrawingShadowMap already says no during the calls
    // below.
    const ShadowMapDraw draw = *std::exchange(openDraw, std::nullopt);
    const DrawState& saved = draw.saved.draw;
    // The target may have been deleted since.
    if (SetRenderTargetSlot(0, saved.targets[0]) < 0) SelectDrawTarget(backScreen);
    for (int slot = 1; slot < renderTargetSlots; ++slot) {
        if (saved.targets[slot].graph >= 0) SetRenderTargetSlot(slot, saved.targets[slot]);
    }
    const RECT& area = saved.requestedArea;
    SetDrawClipRect(area.left, area.top, area.right, area.bottom);
    if (draw.masked) EnableMaskScreen(true);
    EnableFog(saved.fog.enabled);
    // After the targets for the same reason as in BeginShadowMapDraw: the saved matrices have to
    // be the last ones set.
    SetCameraState(draw.saved.camera);
    backEnd->AfterShadowMapDraw();

    // Looked up by handle again, since the map may have been deleted during the draw. The blur
    // waits until the map is complete and no longer the target.
    const ShadowMapRecord* map = LookupShadowMap(draw.shadowMap);
    if (!map || map->blur <= 0) return 0;
    return ApplyGraphFilter(draw.shadowMap, GaussFilter{.pixelWidth = 8, .strength = map->blur});
}

bool IsDrawingShadowMap() { return openDraw.has_value(); }

// A map of -1 empties the slot. Waiting draws are finished first, with the maps they were meant
// for.
int UseShadowMap(int slot, int shadowMap) {
    if (slot < 0 || slot >= shadowMapSlots || (shadowMap != -1 && !LookupShadowMap(shadowMap))) return -1;
    backEnd->FlushDrawBatch();
    StoreShadowMapSlot(slot, shadowMap);
    return backEnd->RefreshShadowMaps();
}

}  // namespace qz
