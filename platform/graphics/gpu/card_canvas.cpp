#include "card_canvas.h"

#include <utility>

#include "gpu_area.h"
#include "gpu_quad.h"
#include "opengl_state.h"

namespace win::gpu {

namespace {

constexpr Color black = {0, 0, 0, 1};

bool waitsForLastFrame = false;
GLsync lastFrame = nullptr;

void WaitForLastFrame() {
    constexpr GLuint64 patience = 100'000'000;  // in nanoseconds
    if (!lastFrame) return;
    gl.ClientWaitSync(lastFrame, GL_SYNC_FLUSH_COMMANDS_BIT, patience);
    gl.DeleteSync(std::exchange(lastFrame, nullptr));
}

RECT ToRect(const SDL_Rect& area) { return {area.x, area.y, area.x + area.w, area.y + area.h}; }

// What gets smaller would lose its thin lines.
void Scale(const Surface& source, const RECT& from, const Surface& target, const RECT& to) {
    Stretch(source, from, target, to, Width(to) < Width(from) || Height(to) < Height(from));
}

}  // namespace

void SetFrameLatency(int frames) { waitsForLastFrame = frames == 1; }

bool CardCanvas::TakeOver(Window& window, const Presenter* owner) {
    std::unique_ptr<CardCanvas> canvas(new CardCanvas(window, owner));
    if (!UseWindow(window.native)) return false;
    canvas->holes = window.canvas->holes;
    canvas->former_ = std::move(window.canvas);
    window.canvas = std::move(canvas);
    return true;
}

void CardCanvas::GiveBack() {
    former_->holes = holes;
    window_.needsPaint = true;
    window_.canvas = std::move(former_);
}

CardCanvas::~CardCanvas() {
    if (UseContext()) UseWindow(nullptr);
}

// The picture is black again whenever the client area has another size.
bool CardCanvas::HasPicture() {
    if (picture_.texture && picture_.Area() == RECT{0, 0, client.cx, client.cy}) return true;
    picture_ = {Texture::Create({Format::Bgrx8, client.cx, client.cy})};
    fills_.clear();
    return picture_.texture != nullptr;
}

void CardCanvas::Overdraw(const RECT& area) {
    std::erase_if(fills_, [&](const Filled& each) { return !IsEmpty(Overlap(each.area, area)); });
    Expose();
}

void CardCanvas::Fill(const RECT& area, SDL_Color color) {
    const Filled fill = {area, {color.r / 255.0F, color.g / 255.0F, color.b / 255.0F, 1}};
    // The bars beside a frame are filled with every frame. That must not cost a second swap.
    if (IsEmpty(area) || !HasPicture() || std::ranges::count(fills_, fill) > 0) return;
    Overdraw(area);
    Clear(picture_, area, fill.color);
    fills_.push_back(fill);
}

bool CardCanvas::Draw(const RECT& area, const Bitmap& bitmap) {
    if (IsEmpty(area) || !HasPicture()) return false;
    const RECT all = {0, 0, bitmap.width, bitmap.height};
    if (!bitmap_ || bitmap_->Area() != all) bitmap_ = Texture::Create({Format::Bgrx8, bitmap.width, bitmap.height});
    if (!bitmap_) return false;
    std::vector<uint32_t> storage;
    const Bitmap converted = ToXrgb8888(bitmap, storage);
    bitmap_->Write({}, all, converted.pixels, converted.pitch);
    Overdraw(area);
    Scale({bitmap_}, all, picture_, area);
    return true;
}

void CardCanvas::ShowFrame(const Surface& source, const RECT& from, const RECT& to, bool waitForBlank) {
    ++counts.presents;
    if (HasPicture()) {
        Overdraw(to);
        Scale(source, from, picture_, to);
    }
    // Under Wayland the swap of a window on another workspace waits long, and nothing but the focus tells of that.
    const bool hasFocus = SDL_GetWindowFlags(window_.native) & SDL_WINDOW_INPUT_FOCUS;
    const bool swapWaits = waitForBlank && hasFocus;
    if (swapsWait_ != swapWaits && UseWindow(window_.native)) {
        swapsWait_ = swapWaits;
        canSwapWait_ = SDL_GL_SetSwapInterval(swapWaits) == 0;
    }
    Show();
    // A caller that waits for blanks by itself would get only every other one.
    if (waitForBlank && !(swapWaits && IsSeen() && canSwapWait_) && blanksAtLastFrame_ == CountBlanksWaitedFor()) {
        WaitForBlank(NearestMonitor(window_.Client()));
    }
    blanksAtLastFrame_ = CountBlanksWaitedFor();
}

bool CardCanvas::IsSeen() const {
    return window_.state != SIZE_MINIMIZED &&
           !(SDL_GetWindowFlags(window_.native) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED));
}

void CardCanvas::Present() {
    if (!HasPicture()) return;
    for (const RECT& hole : holes) Clear(picture_, hole, black);
    if (!holes.empty()) fills_.clear();

    WaitForLastFrame();
    // The swap of a window that nobody sees may block until somebody does.
    if (IsSeen() && UseWindow(window_.native)) {
        SIZE size;
        SDL_GL_GetDrawableSize(window_.native, &size.cx, &size.cy);
        const RECT to = ToRect(FitInto(client, size));
        Quad quad = MakeQuad(picture_.texture, picture_.Area(), size,
                             {to.left, size.cy - to.top, to.right, size.cy - to.bottom});
        quad.state.samplers[0].shrinksLinear = true;
        DrawInWindow(quad);
        SDL_GL_SwapWindow(window_.native);
    } else {
        Flush();
    }
    if (waitsForLastFrame) lastFrame = gl.FenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
}

// Into a texture, since a window's own pixels can't be relied on where something covers it.
std::vector<uint32_t> CardCanvas::ReadPixels(SIZE& size) {
    SIZE real;
    SDL_GL_GetDrawableSize(window_.native, &real.cx, &real.cy);
    const Surface shown = {Texture::Create({Format::Bgrx8, real.cx, real.cy})};
    if (!shown.texture || !HasPicture()) return {};
    size = real;
    Scale(picture_, picture_.Area(), shown, ToRect(FitInto(client, size)));
    std::vector<uint32_t> pixels(static_cast<size_t>(size.cx) * size.cy);
    shown.texture->Read({}, shown.Area(), pixels.data(), size.cx * sizeof(uint32_t));
    return pixels;
}

}  // namespace win::gpu
