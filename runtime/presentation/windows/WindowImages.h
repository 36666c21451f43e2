#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The images of the two windows, which the system database names.

enum class WindowImage { KeyWaitCursor = 0, ChoiceFrame = 1, ChoiceCursor = 2 };  // their rows

std::string FileOf(WindowImage image);

// The frames of an image lie below each other, and take turns.
class WindowAnimation {
public:
    WindowAnimation() = default;
    explicit WindowAnimation(WindowImage image);

    int FrameCount() const { return frameCount_; }
    int Frame() const { return counter_ / updatesOfAFrame; }
    void Step() { counter_ = (counter_ + 1) % (frameCount_ * updatesOfAFrame); }

private:
    static constexpr int updatesOfAFrame = 5;

    int frameCount_ = 1;
    int counter_ = 0;
};

// In the game's pixels; right and bottom lie outside.
struct WindowBox {
    int64_t left = 0, top = 0, right = 0, bottom = 0;
};

// An image of 3 x 3 cells for each frame, which is stretched over a box while its corners keep their size.
struct NineSlice {
    std::vector<int> graphs;  // the whole image, then the cells; empty without an image
    int cellWidth = 0, cellHeight = 0;

    static NineSlice Load(WindowImage image, int frames);
    void Release();
    void Draw(const WindowBox& box, int frame) const;  // with the blend mode of the moment
};
