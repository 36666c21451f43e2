#pragma once

#include <array>
#include <optional>

#include "QzD3D11Ptr.h"
#include "QzGraphicsTypes.h"

// Draws one textured quad, bypassing the state cache: for presents, copies between graphs, the mask screen and the
// passes of filters.
namespace qz {

enum class D3D11CopyBlend {
    Replace,
    Alpha,
    KeepAlpha,  // replaces the colours alone
};

// A corner of a quad that the caller makes.
struct D3D11CopyCorner {
    PointF position;                    // in pixels of the destination
    std::array<PointF, 8> coordinates;  // reach the shaders as they are
};

// An area that isn't given is all of its surface.
struct D3D11Copy {
    D3D11Surface source;  // in slot 0
    std::optional<RECT> sourceArea;
    D3D11Surface destination;
    std::optional<RECT> destinationArea;
    bool linear = false;
    D3D11CopyBlend blend = D3D11CopyBlend::Replace;
    win::ID3D11VertexShader* vertexShader = nullptr;  // null: the pass-through shader
    win::ID3D11PixelShader* pixelShader = nullptr;    // null: the one that gives the source's texel

    D3D11Surface second;  // in slot 1, under the second set of coordinates
    std::optional<RECT> secondArea;
    // In place of all the areas: top left, top right, bottom left, bottom right.
    const std::array<D3D11CopyCorner, 4>* corners = nullptr;
    D3D11Surface third;       // in slot 2
    bool wrapsThird = false;  // the third is sampled with wrapping and the nearest texel
};

// Draws the batch first, and leaves every binding as it was. -1 when the device takes no vertices.
int D3D11_StretchCopy(const D3D11Copy& copy);

int D3D11_InitStretchCopy();  // 0, or -1 with the reason in the log
int D3D11_TermStretchCopy();

}  // namespace qz
