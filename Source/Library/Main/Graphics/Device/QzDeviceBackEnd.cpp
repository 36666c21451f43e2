/*
 * Brings the device in line with the draw state and gathers vertices so that many draws become
 * one. PrepareChangedDraw works out the setup for a draw, and StartBatch then opens memory for
 * vertices of that setup's type. Waiting vertices belong to the stored setup, so FlushDrawBatch
 * has to run before the setup is replaced.
 */
#include "QzDeviceBackEnd.h"

#include <algorithm>
#include <utility>

#include "QzFilterResources.h"
#include "QzGraphicsCamera.h"
#include "QzGraphicsLight.h"
#include "QzGraphicsState.h"
#include "QzSystemState.h"

// The preparation of draws, and the batch that they join.
namespace qz {

int DeviceBackEnd::ResetDeviceState() {
    // The members are reset even without a device; only the last step needs one, and gives -1
    // then.
    ResetGraphFilterShaderTable();
    ForgetSetup();
    drawColor_ = 0xFFFFFFFF;
    area_ = {0, 0, screenSettings.width, screenSettings.height};
    areaMatrix_ = GetScreenProjection(area_);
    boundTargets_ = {};
    boundTexture_ = nullptr;
    targetHasAlpha_ = false;
    return IsDeviceCreated() ? ApplyDefaultState() : -1;
}

void DeviceBackEnd::ForgetSetup() {
    // Waiting vertices are dropped, not drawn. A caller that still wants them must flush first.
    batch_ = {};
    setup_ = {};
    MarkStateChanged();
}

void DeviceBackEnd::ForgetTexture(const DeviceTexture& texture) {
    if (boundTexture_ == &texture) boundTexture_ = nullptr;
    const DrawSettings& settings = setup_.settings;
    const bool isShadowMap = std::ranges::count(settings.shadowMaps, &texture) > 0;
    if (&texture != settings.texture && &texture != settings.blendTexture && !isShadowMap) return;
    // The batch is drawn while the texture still exists. The setup is then forgotten, so that a
    // new texture at the same address isn't taken for this one.
    FlushDrawBatch();
    ForgetSetup();
}

int DeviceBackEnd::SetBlendMode() {
    const bool opaque = drawState.blendMode == BlendMode::None && !drawState.parameterWithoutBlending;
    // The strength goes into the alpha byte: 128 with a bright colour of 0xFFFFFF gives
    // 0x80FFFFFF. Vertices carry this colour, so a change needs no flush.
    const uint32_t color = static_cast<uint32_t>(opaque ? 255 : drawState.blendParameter) << 24 | drawState.brightColor;
    drawColor_ = traits.redFirst ? SwapRedAndBlue(color) : color;
    return 0;
}

int DeviceBackEnd::PrepareChangedDraw(PrepareDrawFlags flags, const DeviceTexture* texture,
                                      const DeviceTexture* blendTexture) {
    if (!IsDeviceCreated() || IsDrawTargetLost()) return -1;
    // No device can read the texture that it draws on.
    if (boundTexture_ && (texture == boundTexture_ || blendTexture == boundTexture_)) return -1;
    auto setup = MakeDrawSetup(flags, {texture, blendTexture, targetHasAlpha_, traits.alwaysModulates});
    if (!setup) return -1;
    // Such a draw keeps the previous settings, so they can't cause a difference in the comparison
    // below.
    if (setup->keepDrawSettings) setup->settings = setup_.settings;

    if (flags & drawFlag::screenSpace) UseScreenProjection();
    FlushTextureMatrix();
    if (setup->lighting) RefreshLightsToDevice();
    if (TakeMaterialChange()) SetMaterial(material);
    if (*setup != setup_) {
        FlushDrawBatch();
        setup_ = *setup;
        MarkStateChanged();
    }
    // On failure the flag stays set, and the next draw tries again.
    if (stateChanged_ && ApplyDrawSetup(setup_) < 0) return -1;

    preparedFlags_ = flags;
    stateChanged_ = false;
    MarkDrawStateApplied();
    return 0;
}

bool DeviceBackEnd::StartBatch(PrimitiveType primitive) {
    FlushDrawBatch();
    // The type comes from the last preparation, so PrepareDraw must come before any vertices are
    // reserved.
    const VertexType type = setup_.settings.vertexType;
    const std::span<uint8_t> memory = OpenBatch(type);
    // Whole vertices only: 65536 bytes at a stride of 32 hold 2048. Without memory the capacity is
    // 0.
    batch_ = {memory.data(), 0, static_cast<int>(memory.size()) / StrideOf(type), type, primitive};
    return !memory.empty();
}

int DeviceBackEnd::FlushDrawBatch() {
    // Emptied before drawing, so that a setter that flushes during DrawBatch finds nothing and
    // can't draw the batch twice.
    const Batch batch = std::exchange(batch_, {});
    int result = 0;
    if (batch.count > 0 && !setup_.settings.drawsNothing && !IsEndRequested()) {
        // To draw the batch, the back end changes settings of the device. That mustn't make the next draw prepare the
        // state anew, nor draw the waiting model before the batch.
        const bool changed = stateChanged_;
        Model* const model = std::exchange(PendingModelSlot, nullptr);
        result = DrawBatch(batch.type, batch.primitive, batch.count);
        PendingModelSlot = model;
        stateChanged_ = changed;
    }
    DrawPendingModel();
    return result;
}

}  // namespace qz
