#include "QzBitMoves.h"

#include <algorithm>

#include "QzGeneralConversion.h"

namespace qz {

namespace {

struct Layout {
    uint8_t bits;
    uint32_t alpha, red, green, blue;

    bool Matches(const ColorFormat& format) const {
        return format.channelCount == 0 && format.colorBits == bits && format.red.mask == red &&
               format.green.mask == green && format.blue.mask == blue && (bits == 8 || format.alpha.mask == alpha);
    }
};

constexpr Layout argb32{32, 0xFF000000, 0xFF0000, 0xFF00, 0xFF};
constexpr Layout abgr32{32, 0xFF000000, 0xFF, 0xFF00, 0xFF0000};
constexpr Layout xrgb32{32, 0, 0xFF0000, 0xFF00, 0xFF};
constexpr Layout xbgr32{32, 0, 0xFF, 0xFF00, 0xFF0000};
constexpr Layout rgb24{24, 0, 0xFF0000, 0xFF00, 0xFF};
constexpr Layout rgb565{16, 0, 0xF800, 0x7E0, 0x1F};
constexpr Layout argb1555{16, 0x8000, 0x7C00, 0x3E0, 0x1F};
constexpr Layout xrgb1555{16, 0, 0x7C00, 0x3E0, 0x1F};
constexpr Layout rgba5551{16, 1, 0xF800, 0x7C0, 0x3E};
constexpr Layout rgbx5551{16, 0, 0xF800, 0x7C0, 0x3E};
constexpr Layout palette8{8, 0, 0xFF0000, 0xFF00, 0xFF};

// Some pairs of formats have their own ways, which the colours of games rely on. Otherwise a channel that grows is
// scaled so that its highest value stays the highest, and unused bits are 1.
struct PairRule {
    enum Way : unsigned {
        fillWithZeros = 1,     // a channel that grows gets zeros at its end
        repeatGreenBit = 2,    // green grows by a copy of its last bit
        clearUnused = 4,       // unused bits are 0
        alphaToUnused = 8,     // unused bits keep the source's alpha
        ignoreGreenBit = 16,   // the transparent colour matches whatever green's last bit
        wholePaletteKey = 32,  // only a palette entry that is the transparent colour matches, not the nearest one
    };
    enum When { Always, WithoutKey, WithKey };

    Layout source, target;
    unsigned ways;
    When when = Always;
};

constexpr PairRule pairRules[] = {
    {rgb24, xrgb1555, PairRule::clearUnused},
    {xrgb32, xrgb1555, PairRule::clearUnused},
    {xbgr32, xrgb1555, PairRule::clearUnused},
    {palette8, xrgb1555, PairRule::clearUnused},
    {rgb565, xrgb1555, PairRule::clearUnused},
    {rgb565, xrgb32, PairRule::fillWithZeros | PairRule::clearUnused},
    {rgb565, rgb24, PairRule::fillWithZeros},
    {rgb565, abgr32, PairRule::fillWithZeros},
    {rgb565, argb32, PairRule::fillWithZeros, PairRule::WithKey},
    {argb1555, abgr32, PairRule::fillWithZeros},
    {xrgb1555, argb32, PairRule::fillWithZeros},
    {xrgb1555, abgr32, PairRule::fillWithZeros},
    {xrgb1555, rgb565, PairRule::fillWithZeros | PairRule::repeatGreenBit},
    {rgbx5551, argb32, PairRule::fillWithZeros, PairRule::WithoutKey},
    {rgbx5551, abgr32, PairRule::fillWithZeros, PairRule::WithoutKey},
    {rgbx5551, rgb565, PairRule::fillWithZeros},
    {argb32, xrgb32, PairRule::alphaToUnused},
    {rgb565, argb1555, PairRule::ignoreGreenBit, PairRule::WithKey},
    {rgb565, rgba5551, PairRule::ignoreGreenBit, PairRule::WithKey},
    {palette8, argb1555, PairRule::wholePaletteKey, PairRule::WithKey},
    {palette8, argb32, PairRule::wholePaletteKey, PairRule::WithKey},
    {palette8, abgr32, PairRule::wholePaletteKey, PairRule::WithKey},
};

unsigned WaysOf(const ColorFormat& target, const ColorFormat& source, bool withKey) {
    const auto rule = std::ranges::find_if(pairRules, [&](const PairRule& rule) {
        return (rule.when == PairRule::Always || (rule.when == PairRule::WithKey) == withKey) &&
               rule.source.Matches(source) && rule.target.Matches(target);
    });
    return rule == std::end(pairRules) ? 0 : rule->ways;
}

// Moves the top bits of one channel to the top of another.
BitMoves::Move MoveChannel(const ColorChannel& source, const ColorChannel& target) {
    const int kept = std::min(source.width, target.width);
    if (kept == 0) return {};
    const int up = (target.shift + target.width) - (source.shift + source.width);
    return {.mask = static_cast<uint32_t>(((uint64_t{1} << kept) - 1) << (source.shift + source.width - kept)),
            .left = static_cast<uint8_t>(std::max(up, 0)),
            .right = static_cast<uint8_t>(std::max(-up, 0))};
}

}  // namespace

std::optional<BitMoves> PlanBitMoves(const ColorFormat& target, const ColorFormat& source,
                                     const PixelConversion& options) {
    const bool withKey = options.transparentColorToAlpha;
    const unsigned ways = WaysOf(target, source, withKey);
    const auto grows = [&](const ColorChannel ColorFormat::*channel) {
        return (source.*channel).width != 0 && (source.*channel).width < (target.*channel).width;
    };
    if (!(ways & PairRule::fillWithZeros) &&
        (grows(&ColorFormat::red) || grows(&ColorFormat::green) || grows(&ColorFormat::blue))) {
        return std::nullopt;
    }

    BitMoves moves{.moves = {MoveChannel(source.red, target.red), MoveChannel(source.green, target.green),
                             MoveChannel(source.blue, target.blue)},
                   .set = ways & (PairRule::clearUnused | PairRule::alphaToUnused) ? 0 : target.unused.mask};
    if (ways & PairRule::repeatGreenBit) moves.moves[3] = {.mask = 1u << source.green.shift};
    if (ways & PairRule::alphaToUnused) moves.moves[3] = {.mask = source.alpha.mask};

    if (withKey) {
        moves.keyMask = source.red.mask | source.green.mask | source.blue.mask;
        if (ways & PairRule::ignoreGreenBit) moves.keyMask &= ~(1u << source.green.shift);
        if (ways & PairRule::wholePaletteKey) {
            moves.keyMask = ~uint32_t{0};
            moves.key = options.transparentColor;
        } else {
            moves.key = TransparentCode(source, options.transparentColor) & moves.keyMask;
        }
        moves.alpha = target.alpha.mask;
    } else if (target.HasAlpha() && source.alpha.width == 1) {
        moves.keyMask = source.alpha.mask;
        moves.key = 0;
        moves.alpha = target.alpha.mask;
    } else if (target.HasAlpha() && source.HasAlpha()) {
        if (grows(&ColorFormat::alpha)) return std::nullopt;
        moves.moves[3] = MoveChannel(source.alpha, target.alpha);
    } else {
        moves.alpha = target.alpha.mask;
    }
    return moves;
}

bool Widens565(const ColorFormat& target, const ColorFormat& source) {
    return rgb565.Matches(source) && argb32.Matches(target);
}

}  // namespace qz
