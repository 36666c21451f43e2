/*
 * Works out, from a draw's flags, its textures and the global draw state, the blending, alpha
 * test, depth and other settings that a device needs. MakeDrawSetup copies the plain states and
 * leaves the rest to MakeDrawSettings, which fills one DrawSettings in steps. Each step reads what
 * earlier ones wrote: transparency and the blend graph come first, then the row of the blend
 * table, then the equation made from that row, and last the alpha test. Nothing here calls the
 * device, but the results depend on the draw state at the time of the call.
 */
#include "QzDrawSetup.h"

#include <algorithm>

#include "QzDeviceBuffers.h"
#include "QzGraphicsLight.h"

namespace qz {

namespace {

using enum BlendFactor;
using enum ColorKind;

// Alpha equations may hold only alpha factors, so a colour factor becomes its alpha counterpart.
// Zero, One, the alpha factors and the saturated one pass through.
constexpr BlendFactor ForAlpha(BlendFactor factor) {
    switch (factor) {
        case SourceColor:
            return SourceAlpha;
        case InverseSourceColor:
            return InverseSourceAlpha;
        case DestinationColor:
            return DestinationAlpha;
        case InverseDestinationColor:
            return InverseDestinationAlpha;
        default:
            return factor;
    }
}
constexpr BlendEquation ForAlpha(const BlendEquation& equation) {
    return {ForAlpha(equation.source), ForAlpha(equation.destination), equation.operation};
}

// With source s and target d, `multiply` gives s x d and `invert` gives s x (1 - d). The
// premultiplied pair takes the source by One because its colour has already been multiplied by
// alpha.
constexpr BlendEquation over{SourceAlpha, InverseSourceAlpha}, premultipliedOver{One, InverseSourceAlpha};
constexpr BlendEquation add{SourceAlpha, One}, premultipliedAdd{One, One};
constexpr BlendEquation multiply{Zero, SourceColor}, invert{InverseDestinationColor, Zero};
constexpr BlendEquation keep{Zero, One}, multiplyOver{DestinationColor, InverseSourceAlpha};

// Its testsAlpha has an effect only once MakeBlendRow turns blending on to keep the target's
// alpha.
constexpr BlendRow unblended{.color = {}, .alpha = {}, .testsAlpha = true};
constexpr BlendRow Tested(const BlendEquation& equation, ColorKind kind = Plain) {
    return {kind, true, equation, ForAlpha(equation), false, true};
}
constexpr BlendRow Untested(const BlendEquation& equation) { return {Plain, true, equation, ForAlpha(equation)}; }
// The alpha equation goes through ForAlpha as well, so a custom blend may name colour factors for
// alpha.
constexpr BlendRow Separate(const BlendEquation& color, const BlendEquation& alpha) {
    return {Plain, true, color, ForAlpha(alpha), true};
}

// The index is the number of the blend mode, which ChooseRow casts without translation, so rows
// can't be moved or removed. The last row is replaced by MakeBlendRow when a custom blend is
// drawn.
constexpr std::array<BlendRow, blendRowCount> blendRows = {
    unblended,
    Tested(over),
    Tested(add),
    Tested(invert),  // a step of subtraction on devices that can't subtract
    Untested(multiply),
    Tested(add),  // 5
    unblended,
    unblended,
    Untested(keep),
    Untested(invert),
    Tested(over, Inverted),  // 10
    Tested(multiply, FadedToWhite),
    Tested(over, Quadrupled),
    Tested(add, Quadrupled),
    Untested({One, Zero}),
    Untested(premultipliedOver),  // 15
    Tested({SourceAlpha, One, BlendOperation::ReverseSubtract}),
    Tested(premultipliedOver, Premultiplied),
    Tested(premultipliedAdd, Premultiplied),
    Tested({One, One, BlendOperation::ReverseSubtract}, Premultiplied),
    Tested(premultipliedOver, InvertedPremultiplied),  // 20
    Tested(premultipliedOver, QuadrupledPremultiplied),
    Tested(premultipliedAdd, QuadrupledPremultiplied),
    Untested({Zero, Zero}),
    Untested(premultipliedOver),
    BlendRow{Plain, true, premultipliedAdd, keep},  // 25
    Separate(multiplyOver, keep),
    Separate({Zero, InverseSourceColor}, {Zero, InverseSourceAlpha}),
    Separate(over, premultipliedOver),
    Separate(add, premultipliedAdd),
    Separate(multiplyOver, {InverseSourceAlpha, InverseSourceAlpha}),  // 30
    Separate({One, InverseSourceColor}, {InverseSourceAlpha, InverseSourceAlpha}),
    Untested(over),
};
// The rows that the code picks by itself, or treats apart, whatever their modes are called. They
// must follow the table if it changes.
constexpr int alphaRow = 1, keepRow = 8, replaceRow = 14, subtractRow = 16;

// Filtering leaves a rim of half transparent pixels around what a colour key has cut out.
constexpr int colorKeyReference = 16;

// The position in this list is the number that the draw state uses. It can't be cast to
// BlendFactor, which has the destination factors in another order: 6 is DestinationColor here, but
// that has the value 9. Operations keep their order and only start at 1 instead of 0. Numbers
// outside either range give nothing.
std::optional<BlendEquation> MakeCustomEquation(int source, int destination, int operation) {
    constexpr std::array factors = {Zero,
                                    One,
                                    SourceColor,
                                    InverseSourceColor,
                                    SourceAlpha,
                                    InverseSourceAlpha,
                                    DestinationColor,
                                    InverseDestinationColor,
                                    DestinationAlpha,
                                    InverseDestinationAlpha,
                                    SaturatedSourceAlpha};
    const auto isFactor = [&](int number) { return number >= 0 && number < std::ssize(factors); };
    if (!isFactor(source) || !isFactor(destination) || operation < 0 || operation > 4) return std::nullopt;
    return BlendEquation{factors[source], factors[destination], static_cast<BlendOperation>(operation + 1)};
}

// Leaves both results false unless the draw has a graph, wants transparency and the image has
// some. A colour key is turned into blended alpha when a mode blends or bilinear filtering softens
// the edges. With the nearest filter and no blend mode, a graph that has only a colour key gets
// the test alone.
void ChooseTransparency(DrawSettings& settings, PrepareDrawFlags flags) {
    const bool hasAlpha = flags & drawFlag::graphHasAlpha, hasAlphaTest = flags & drawFlag::graphHasAlphaTest;
    if (!(flags & drawFlag::graph) || !(flags & drawFlag::transparent) || !(hasAlpha || hasAlphaTest)) return;
    const bool blends = settings.blendMode != BlendMode::None && static_cast<int>(settings.blendMode) != keepRow;
    const bool smooths = !(flags & drawFlag::pixelExact) && drawState.filter == SamplingFilter::Bilinear;
    settings.blendsByAlpha = blends || smooths || hasAlpha;
    settings.testsColorKey = !blends && !smooths && hasAlphaTest;
}

// Needs the results of ChooseTransparency and AddBlendGraph. The number of a mode is returned
// unchecked, so the caller must compare it with the table before using it.
int ChooseRow(const DrawSettings& settings, bool targetHasAlpha) {
    if (settings.blendMode == BlendMode::Subtract && graphicsSystem.device.subtracts) return subtractRow;
    if (settings.blendMode != BlendMode::None) return static_cast<int>(settings.blendMode);
    // A soft border works through alpha, so it needs alpha blending even when the graph itself is
    // opaque. A colour key seen through any blend graph needs it too.
    const bool throughBlendGraph =
        settings.blendTexture && (settings.blendGraphKind == BlendGraphKind::Border || settings.testsColorKey);
    if (settings.texture && (settings.blendsByAlpha || throughBlendGraph)) return alphaRow;
    return targetHasAlpha ? replaceRow : 0;
}

// The first rule that fits wins, so the order matters: a hard wipe overrides even a requested
// test, and a soft border turns it off. `settings.blend` must be final before the call.
AlphaTest ChooseAlphaTest(const DrawSettings& settings) {
    constexpr AlphaTest off, anyAlpha{comparison::greater, 0};
    const bool transparent = settings.blendsByAlpha || settings.testsColorKey;
    if (settings.hardWipe) {
        // At border position 0 a reference of 0 would let every pixel pass. A transparent graph
        // therefore gets at least 1, which still drops pixels with alpha 0.
        return {comparison::greaterOrEqual, std::max(drawState.blendGraph.borderPosition, transparent ? 1 : 0)};
    }
    if (settings.blendTexture && settings.blendGraphKind == BlendGraphKind::Border) return off;
    if (settings.requestedAlphaTest.mode != -1) return settings.requestedAlphaTest;
    if (!settings.texture) return off;
    if (settings.blendTexture) {
        const bool mixed = settings.blendGraphKind == BlendGraphKind::Ratio && transparent;
        return settings.blend.enabled || mixed ? anyAlpha : off;
    }
    if (settings.testsColorKey) return {comparison::greater, colorKeyReference};
    return settings.blend.enabled && settings.blend.testsAlpha ? anyAlpha : off;
}

// Replaces the vertex type chosen for a plain graph. A range of 0 or 1 leaves no room for a
// gradient and makes the wipe hard. At position 255 nothing of the graph is left, so the draw can
// be dropped.
void AddBlendGraph(DrawSettings& settings) {
    const BlendGraphSetting& blendGraph = drawState.blendGraph;
    settings.vertexType = VertexType::BlendedGraph;
    settings.blendGraphKind = blendGraph.kind;
    if (blendGraph.kind == BlendGraphKind::Ratio) settings.blendRatio = blendGraph.ratio;
    if (blendGraph.kind != BlendGraphKind::Border) return;
    settings.hardWipe = blendGraph.borderRange <= 1;
    settings.wipe = ComputeWipeFactor(blendGraph.borderPosition, blendGraph.borderRange);
    settings.drawsNothing = blendGraph.borderPosition == 255;
}

// Gives nothing only for a custom blend with invalid numbers. An unknown blend mode instead yields
// settings that draw nothing.
std::optional<DrawSettings> MakeDrawSettings(PrepareDrawFlags flags, const DrawInputs& inputs, bool testsDepth) {
    DrawSettings settings;
    settings.texture = inputs.texture;
    settings.blendTexture = inputs.texture ? inputs.blendTexture : nullptr;
    for (int slot = 0; slot < shadowMapSlots; ++slot) {
        // A negative handle marks an empty slot, and a handle that finds no map is treated alike:
        // the texture stays null.
        const ShadowMapRecord* map =
            drawState.shadowMaps[slot] < 0 ? nullptr : LookupShadowMap(drawState.shadowMaps[slot]);
        // A map can't be read while it is drawn into.
        if (map && map->handle != drawState.targets[0].graph) {
            settings.shadowMaps[slot] = static_cast<const DeviceTexture*>(map->object.get());
        }
    }
    settings.blendMode = drawState.blendMode;
    settings.customBlend = drawState.customBlend;
    settings.keepDestinationAlpha = drawState.keepDestinationAlpha;
    settings.ignoreGraphColor = drawState.ignoreGraphColor;
    settings.requestedAlphaTest = drawState.alphaTest;
    // Where multiplying has a cost, it is left out if the vertices are sure to be white or opaque.
    // Otherwise both flags keep their default of true.
    if (!inputs.alwaysModulates) {
        settings.modulatesColor =
            (flags & drawFlag::vertexColor) || drawState.brightColor != 0xFFFFFF || drawState.drawingText;
        settings.modulatesAlpha = (flags & drawFlag::vertexAlpha) || drawState.blendMode != BlendMode::None ||
                                  drawState.parameterWithoutBlending;
    }
    ChooseTransparency(settings, flags);

    if (settings.texture) settings.vertexType = VertexType::Graph;
    if (settings.blendTexture) AddBlendGraph(settings);
    // With a depth test and no blend graph, the texture's alpha stays in use even if nothing is
    // transparent.
    settings.ignoreTextureAlpha =
        !settings.blendsByAlpha && !settings.testsColorKey && (!testsDepth || settings.blendTexture);

    settings.row = ChooseRow(settings, inputs.targetHasAlpha);
    const bool unknownMode = settings.row < 0 || settings.row >= blendRowCount;  // games hand their numbers through
    // The value is added to, not replaced, because AddBlendGraph may already have set it for a
    // finished wipe.
    settings.drawsNothing |= unknownMode;
    // Row 0 keeps MakeBlendRow from failing on an unknown mode. A hard wipe also takes it,
    // whatever mode was asked for, since its alpha test alone decides which pixels appear.
    if (unknownMode || settings.hardWipe) settings.row = 0;
    const auto blend = MakeBlendRow(settings.row, settings.customBlend, settings.keepDestinationAlpha);
    if (!blend) return std::nullopt;
    settings.blend = *blend;
    settings.alphaTest = ChooseAlphaTest(settings);
    return settings;
}

}  // namespace

const BlendRow& GetBlendRow(int row) { return blendRows[row]; }

std::optional<BlendRow> MakeBlendRow(int row, const CustomBlend& custom, bool keepDestinationAlpha) {
    if (row < 0 || row >= blendRowCount) return std::nullopt;
    BlendRow blend = blendRows[row];
    if (row == customBlendRow) {
        const auto color = MakeCustomEquation(custom.source, custom.destination, custom.operation);
        const auto alpha = MakeCustomEquation(custom.sourceAlpha, custom.destinationAlpha, custom.alphaOperation);
        if (!color || !alpha) return std::nullopt;
        blend = Separate(*color, *alpha);
        blend.enabled = custom.enabled;
    }
    // The target's alpha can be kept only with blending on. A row that had it off first gets One
    // and Zero for its colours, so they still replace the target. This also discards the factors
    // of a disabled custom blend.
    if (keepDestinationAlpha) {
        if (!blend.enabled) blend.color = {};
        blend.enabled = blend.separateAlpha = true;
        blend.alpha = keep;
    }
    return blend;
}

// For range 64 the gain is 4, the span 1024 and the way 1280. Position 0 leaves 1280 and gives
// offset 64, just enough to make alpha 0 opaque after the gain. Position 51 leaves 1024 and gives
// 0, position 128 leaves 638 and gives -97, and position 255 leaves 0 and gives -255, which hides
// everything.
WipeFactor ComputeWipeFactor(int borderPosition, int borderRange) {
    if (borderRange <= 1) return {};
    // The border runs over the greys of the blend graph, `span` wide, and over its own width of 256 more.
    const int gain = borderRange <= 64 ? 4 : borderRange <= 128 ? 2 : 1;
    const int span = 256 * gain, way = span + 256;
    const int left = way - borderPosition * way / 255;
    if (left < span) return {gain, left * 255 / span - 255};
    return {gain, (left - span) * (gain == 1 ? 255 : 256 / gain) / 256};
}

std::optional<DrawSetup> MakeDrawSetup(PrepareDrawFlags flags, const DrawInputs& inputs) {
    DrawSetup setup;
    setup.lighting = (flags & drawFlag::lighting) && IsLightingEnabled();
    setup.specular = (flags & drawFlag::specular) && drawState.specular;
    setup.fog = (flags & drawFlag::fog) && drawState.fog.enabled;
    setup.vertexDiffuse = !drawState.materialDiffuse;
    setup.vertexSpecular = !drawState.materialSpecular;
    setup.gouraud = flags & drawFlag::gouraud;
    setup.depth3D = flags & drawFlag::depth3D;
    const DepthSettings& depth = setup.depth3D ? drawState.depthSettings3D : drawState.depthSettings2D;
    // A disabled depth setting leaves the defaults in place, so its unused values can't make two
    // setups unequal.
    if (depth.enabled) setup.depth = depth;
    setup.fill = drawState.fill;
    if (flags & drawFlag::cull) setup.cull = drawState.cull;
    setup.filter = drawState.filter;
    setup.maximumAnisotropy = drawState.maximumAnisotropy;
    setup.addressing = flags & drawFlag::addressing;
    setup.keepShaders = flags & drawFlag::keepShaders;
    setup.keepDrawSettings = flags & drawFlag::keepDrawSettings;
    // Returning here also skips the check of the custom blend, so such a draw never fails.
    if (setup.keepDrawSettings) return setup;

    const auto settings = MakeDrawSettings(flags, inputs, depth.enabled);
    if (!settings) return std::nullopt;
    setup.settings = *settings;
    return setup;
}

}  // namespace qz
