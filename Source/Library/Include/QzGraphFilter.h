#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <variant>

#include "QzTypes.h"

// Filters: changes to all pixels of a graph at once. Values run from 0 to 255, and are limited to that, unless a line
// says otherwise. `premultiplied` is for pictures whose colours have been multiplied by their alpha.
namespace qz {

// Blurs. The width is 8, 16 or 32; others are rounded up, to 32 at most. The strength is the variance of the bell curve
// in steps of two pixels, times 100; 0 changes nothing.
struct GaussFilter {
    int pixelWidth = 8;
    int strength = 100;
};

// Makes the picture smaller, by 2, 4 or 8. Done in place, it leaves the rest of the rectangle empty.
struct DownScaleFilter {
    int divisor = 2;
};

// What the filter's hue, in degrees, does to that of the pixels.
enum class HueChange : int {
    Turn = 0,         // turns it, by -180 to 180
    Replace = 1,      // takes its place: 0 to 360
    TurnForward = 2,  // turns it, by 0 to 360
};

// Saturation and brightness run from -255 to 255; 0 keeps them.
struct HsbFilter {
    HueChange hueChange = HueChange::Turn;
    int hue = 0;
    int saturation = 0;
    int brightness = 0;
    bool premultiplied = false;
};

// Stretches the lightness from `minimum` to `maximum` over the whole range.
struct BrightnessScaleFilter {
    int minimum = 0;
    int maximum = 255;
    bool premultiplied = false;
};

struct InvertFilter {
    bool premultiplied = false;
};

// Maps each channel from the input range to the output range, through a gamma curve given in hundredths.
struct LevelFilter {
    int minimum = 0;
    int maximum = 255;
    int gamma = 100;
    int outputMinimum = 0;
    int outputMaximum = 255;
    bool premultiplied = false;
};

// Greys with a tint, -255 to 255 toward blue and toward red.
struct MonoFilter {
    int cb = 0;
    int cr = 0;
};

struct FilterColor {
    uint32_t color = 0;  // from PackScreenColor
    int alpha = 255;
};

// Removes the pixels that are darker, or brighter, than the threshold. Without a `fill` colour, those pixels of the
// destination stay as they were.
struct BrightClipFilter {
    bool brighter = false;
    int threshold = 0;
    std::optional<FilterColor> fill{};
    bool premultiplied = false;
};

struct TwoColorFilter {
    int threshold = 128;
    FilterColor low{};  // for what is darker
    FilterColor high{};
    bool premultiplied = false;
};

// Replaces each pixel by a colour from the top row of `mapGraph`, chosen by its lightness: the darkest get the
// leftmost.
struct GradientMapFilter {
    int mapGraph = -1;
    bool reverse = false;
    bool premultiplied = false;
};

// Exchanges one colour, alpha included, for another: 0xAARRGGBB.
struct ReplacementFilter {
    uint32_t from = 0;
    uint32_t to = 0;
    bool premultiplied = false;
};

struct PremultipliedAlphaFilter {};  // multiplies colours by their alpha
struct InterpolatedAlphaFilter {};   // divides colours by their alpha

// Converts YUV to RGB. The filtered graph holds the luminance. `uvGraph` holds U in its blue and V in its green, at
// full, half or quarter size; -1 takes them from the filtered graph itself, which only devices with shaders can do.
// With `alphaOnRight` the right halves hold the alpha, and the rectangle must be the left half. In a graph of one or
// two channels the first counts as blue and the second as green.
struct YuvToRgbFilter {
    int uvGraph = -1;
    bool alphaOnRight = false;
    bool videoRange = false;  // luminance runs from 16 to 235, as in movies, instead of from 0 to 255
};

// These need a device with shaders. Without one the picture stays as it is.

// These two scale the whole source, into the top left corner of the destination.
struct BicubicFilter {
    int width = 0, height = 0;
};
struct Lanczos3Filter {
    int width = 0, height = 0;
};

// These need Direct3D 11.

// Ambient occlusion: tints the corners of a 3D scene. The source holds its normals in view space as colours, and
// `depthGraph`, a render target with a depth buffer of 24 bits or more, the scene itself as the camera sees it now.
struct SsaoFilter {
    int depthGraph = -1;
    // The radius of the samples around a point; the least and the greatest distance in front of it at which the scene
    // occludes it; and the strength.
    std::array<float, 4> occlusion{};
    uint32_t color = 0;
    float mixStrength = 0;
};
struct FloatColorScaleFilter {
    std::array<float, 4> scale{}, offset{};  // of red, green, blue and alpha
};

using GraphFilter = std::variant<GaussFilter, DownScaleFilter, HsbFilter, BrightnessScaleFilter, InvertFilter,
                                 LevelFilter, MonoFilter, BrightClipFilter, TwoColorFilter, GradientMapFilter,
                                 ReplacementFilter, PremultipliedAlphaFilter, InterpolatedAlphaFilter, YuvToRgbFilter,
                                 BicubicFilter, Lanczos3Filter, SsaoFilter, FloatColorScaleFilter>;

// Each function gives 0 on success, and also when the rectangle misses one of the graphs or the filter can't run here.
// -1 for an invalid graph, an empty rectangle, a chrominance graph of the wrong size, and when a device can't make its
// work graphs.

int ApplyGraphFilter(int graph, const GraphFilter& filter);
int ApplyGraphFilterTo(int source, int destination, const GraphFilter& filter);
// The top left corner of `area` comes to (x, y) of the destination, which may be the back screen.
int ApplyGraphFilterRect(int source, int destination, const RECT& area, int x, int y, const GraphFilter& filter);

// A new graph with a copy of the pixels, alpha and transparent colour included, for filters that must leave the
// original alone. Only in software, which has no render targets with alpha to draw a copy on. -1 on a device, and for a
// blend image or a graph with a palette.
int DuplicateSoftwareGraph(int graph);

}  // namespace qz
