#pragma once

#include <optional>

#include "desktop.h"
#include "gpu_state.h"
#include "gpu_window.h"

namespace win::gpu {

// The canvas of a window that has a swap chain: a texture as large as the client area, which the card fits into the
// real window.
class CardCanvas : public Canvas {
public:
    // Puts one in the place of the window's canvas. False when the card can't paint that window.
    static bool TakeOver(Window& window, const Presenter* owner);
    // Puts the former canvas back, which destroys this one.
    void GiveBack();
    ~CardCanvas() override;

    void Fill(const RECT& area, SDL_Color color) override;
    bool Draw(const RECT& area, const Bitmap& bitmap) override;
    void ShowFrame(const Surface& source, const RECT& from, const RECT& to, bool waitForBlank);

    const Presenter* const owner;

private:
    struct Filled {
        RECT area;
        Color color;
        bool operator==(const Filled&) const = default;
    };

    CardCanvas(Window& window, const Presenter* owner) : owner(owner), window_(window) {}
    void Present() override;
    std::vector<uint32_t> ReadPixels(SIZE& size) override;

    bool HasPicture();
    void Overdraw(const RECT& area);
    bool IsSeen() const;

    Window& window_;
    std::unique_ptr<Canvas> former_;
    Surface picture_;
    std::shared_ptr<Texture> bitmap_;  // the last bitmap's texture, reused for the next of its size
    std::vector<Filled> fills_;        // that the picture still shows

    std::optional<bool> swapsWait_;
    bool canSwapWait_ = false;
    uint64_t blanksAtLastFrame_ = 0;
};

}  // namespace win::gpu
