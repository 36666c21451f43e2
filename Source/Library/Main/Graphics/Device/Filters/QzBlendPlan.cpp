// What a device has to draw for a blend of two graphs.
#include <algorithm>
#include <utility>

#include "QzFilterPlan.h"
#include "QzPixelMath.h"
#include "QzRect.h"

namespace qz {

namespace {

// By GraphBlendType.
constexpr const char* blendNames[] = {"Normal",      nullptr,         "Multiple",  "Difference", "Add",
                                      "Screen",      "Overlay",       "Dodge",     "Burn",       "Darken",
                                      "Lighten",     "SoftLight",     "HardLight", "Exclusion",  "Normal_AlphaCh",
                                      "Add_AlphaCh", "Multiple_AOnly"};
static_assert(std::size(blendNames) == static_cast<size_t>(GraphBlendType::MultipleAOnly) + 1);

constexpr unsigned channels = 4, alpha = 3, noChannel = 2 * channels;
constexpr char channelLetters[] = "RGBA";

// The usual mixes have shaders of their own, with fixed channels. These take the colour from the first picture, so the
// two pictures change places when it comes from the blend graph.
void PlanMix(const GraphBlend& blend, FilterPicture& source, FilterStep& step) {
    std::array<unsigned, channels> mix;
    std::ranges::transform(blend.mix, mix.begin(),
                           [](MixChannel from) { return std::min(static_cast<unsigned>(from), noChannel); });
    auto& [red, green, blue, opacity] = mix;
    const bool areKnown = std::ranges::max(mix) < noChannel;
    if (areKnown && red >= channels) {
        std::swap(source, step.second);
        for (unsigned& from : mix) from ^= channels;
    }

    const bool isGrey = red == green && red == blue && red != alpha, keepsColor = red == 0 && green == 1 && blue == 2;
    if (std::ranges::max(mix) < channels) {
        step.shader = size_t{blend.premultiplied} + 2 * (opacity + 4 * (blue + 4 * (green + 4 * red)));
    } else if (areKnown && (isGrey || keepsColor)) {
        const std::string letters{'S', channelLetters[red],  'S', channelLetters[green],
                                  'S', channelLetters[blue], 'B', channelLetters[opacity - channels]};
        step.shader = FilterFileName("RGBAMix_" + letters, blend.premultiplied);
    } else {
        step.shader = FilterFileName("RGBAMix_Base", blend.premultiplied);
        step.settings = {RowOf(red, green, blue, opacity)};
    }
}

}  // namespace

FilterPlan PrepareGraphFilterPasses(const GraphBlendPass& pass) {
    FilterPlan plan = PlanWithoutSteps(pass);
    const auto [x, y] = pass.blendPosition;
    const FilterPicture layer{pass.blendGraph, {x, y, x + pass.Width(), y + pass.Height()}};
    if (!IsWithin(layer.area, WholePicture(layer.handle).area)) return plan;

    const GraphBlend& blend = pass.blend;
    FilterStep& step = plan.steps.emplace_back(FilterStep{.second = layer});
    if (blend.type == GraphBlendType::RgbaMix) {
        PlanMix(blend, plan.source, step);
    } else {
        step.shader =
            FilterFileName(std::string("BasBF_") + blendNames[static_cast<size_t>(blend.type)], blend.premultiplied);
        step.settings = {RowOf(ClampByte(blend.ratio) / 255.0f)};
    }
    return plan;
}

}  // namespace qz
