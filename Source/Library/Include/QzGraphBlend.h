#pragma once

#include <array>

#include "QzTypes.h"

// Blends: a second graph, the blend graph, changes the pixels of a graph as a layer does in a paint program.
namespace qz {

// Unless a line says otherwise, the type's result is mixed into each colour, weighted by the ratio and the blend
// graph's alpha, and the graph's alpha is kept.
enum class GraphBlendType : int {
    Normal = 0,
    RgbaMix = 1,  // each channel is a copy of the one that `mix` names, whatever the ratio
    Multiple = 2,
    Difference = 3,  // subtracts, down to 0
    Add = 4,
    Screen = 5,
    Overlay = 6,
    Dodge = 7,
    Burn = 8,
    Darken = 9,
    Lighten = 10,
    SoftLight = 11,
    HardLight = 12,
    Exclusion = 13,
    NormalAlphaCh = 14,  // lays the blend graph over the graph, so that its alpha adds to that of the graph
    AddAlphaCh = 15,     // adds the colours, each weighed by its alpha, and the alphas
    MultipleAOnly = 16,  // multiplies the alphas and keeps the colours
};

enum class MixChannel : int { Red, Green, Blue, Alpha, BlendRed, BlendGreen, BlendBlue, BlendAlpha };

struct GraphBlend {
    GraphBlendType type = GraphBlendType::Normal;
    int ratio = 255;             // 0 to 255
    bool premultiplied = false;  // the colours of both graphs have been multiplied by their alpha
    // Where the red, green, blue and alpha of RgbaMix come from.
    std::array<MixChannel, 4> mix{MixChannel::Red, MixChannel::Green, MixChannel::Blue, MixChannel::Alpha};
};

// Both functions give 0 on success. They also give 0, and change nothing, when the rectangle misses the source or the
// destination, or the blend graph doesn't cover it. -1 for an invalid graph, an empty rectangle or an unknown type.

int ApplyGraphBlend(int graph, int blendGraph, const GraphBlend& blend);
// The top left corner of `area` meets `blendPosition` of the blend graph and comes to (x, y) of the destination, which
// may be the back screen.
int ApplyGraphBlendRect(int source, int blendGraph, int destination, const RECT& area, POINT blendPosition, int x,
                        int y, const GraphBlend& blend);

}  // namespace qz
