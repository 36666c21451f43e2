#include "shapes.h"

#include <algorithm>

#include "desktop.h"
#include "gdi_objects.h"
#include "modules.h"

namespace win {

namespace {

struct Region : GdiObject {
    std::vector<RECT> parts;
};

// Adds each run of chosen pixels as a rectangle of one row.
template <class Choice>
void AddRuns(std::vector<RECT>& runs, SIZE size, Choice isChosen) {
    for (int y = 0; y < size.cy; ++y) {
        for (int x = 0; x < size.cx; ++x) {
            const int left = x;
            while (x < size.cx && isChosen(x, y)) ++x;
            if (x > left) runs.push_back({left, y, x, y + 1});
        }
    }
}

}  // namespace

void CutHoles(Window& window) {
    Canvas& canvas = window.ClientCanvas();
    canvas.holes = window.clearParts;
    const SIZE size = canvas.client;
    if (!window.region || size.cx <= 0 || size.cy <= 0) return;
    const POINT frame = {window.Client().left - window.outer.left, window.Client().top - window.outer.top};
    std::vector<std::vector<bool>> inside(size.cy, std::vector<bool>(size.cx));
    for (const RECT& part : *window.region) {
        const int left = std::clamp(part.left - frame.x, 0, size.cx),
                  right = std::clamp(part.right - frame.x, left, size.cx);
        for (int y = std::max(part.top - frame.y, 0); y < std::min(part.bottom - frame.y, size.cy); ++y) {
            std::fill(inside[y].begin() + left, inside[y].begin() + right, true);
        }
    }
    AddRuns(canvas.holes, size, [&](int x, int y) { return !inside[y][x]; });
}

HRGN CreateRectRgn(int left, int top, int right, int bottom) {
    auto* region = new Region;
    if (left < right && top < bottom) region->parts.push_back({left, top, right, bottom});
    return region;
}

int CombineRgn(HRGN result, HRGN one, HRGN other, int mode) {
    auto *united = dynamic_cast<Region*>(result), *first = dynamic_cast<Region*>(one);
    const auto* second = dynamic_cast<const Region*>(other);
    if (!united || !first || !second || mode != RGN_OR) return 0;
    const std::vector<RECT> added = second->parts;
    united->parts = first->parts;
    united->parts.insert(united->parts.end(), added.begin(), added.end());
    return 1;
}

int SetWindowRgn(HWND window, HRGN object, BOOL redraw) {
    const auto* region = dynamic_cast<const Region*>(object);
    if (!IsOwn(window) || (object && !region)) return 0;
    window->region = region ? std::optional(region->parts) : std::nullopt;
    CutHoles(*window);
    if (redraw) window->needsPaint = true;
    return 1;
}

BOOL UpdateLayeredWindow(HWND window, HDC, const POINT* position, const SIZE* size, HDC source, const POINT* corner,
                         COLORREF key, const BLENDFUNCTION*, DWORD flags) {
    const auto* bitmap = source ? dynamic_cast<const DibSection*>(source->bitmap) : nullptr;
    if (!IsOwn(window) || !bitmap || bitmap->bits != 32 || corner->x < 0 || corner->y < 0) return false;
    const int captionRows = window->Client().top - window->outer.top;
    const SIZE shown = {std::min(size->cx, bitmap->width - corner->x),
                        std::min(size->cy, bitmap->height - corner->y) - captionRows};
    if (shown.cx <= 0 || shown.cy <= 0) return false;
    if (position) SetWindowPos(window, nullptr, position->x, position->y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);

    const uint8_t* first = &bitmap->pixels[size_t{1} * (corner->y + captionRows) * bitmap->pitch + corner->x * 4];
    const auto isClear = [&](int x, int y) {
        const uint8_t* pixel = first + ptrdiff_t{y} * bitmap->pitch + x * 4;
        return flags & ULW_ALPHA ? pixel[3] == 0 : RGB(pixel[2], pixel[1], pixel[0]) == key;
    };
    window->clearParts.clear();
    AddRuns(window->clearParts, shown, isClear);
    CutHoles(*window);
    // Over black, a premultiplied pixel is its own colour.
    Canvas& canvas = window->ClientCanvas();
    canvas.Draw({0, 0, shown.cx, shown.cy}, {first, shown.cx, shown.cy, bitmap->pitch, SDL_PIXELFORMAT_XRGB8888});
    canvas.Show();
    return true;
}

static const Export gdi32[] = {{"CombineRgn", CombineRgn}, {"CreateRectRgn", CreateRectRgn}};
extern const ExportTable regionExports{"gdi32.dll", gdi32};

static const Export user32[] = {{"SetWindowRgn", SetWindowRgn}, {"UpdateLayeredWindow", UpdateLayeredWindow}};
extern const ExportTable windowShapeExports{"user32.dll", user32};

}  // namespace win
