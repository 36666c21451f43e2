#pragma once

#include <gmock/gmock.h>

#include <ostream>

#include "GameTest.h"
#include "PictureImageCache.h"
#include "PictureInfo.h"
#include "PictureList.h"
#include "QzGraphics.h"
#include "ScreenTone.h"

using Op = PictureOperation;
using Fx = PictureEffectKind;
using Info = PictureInfoKind;
using Anchor = PictureAnchor;
constexpr int keep = keepPictureValue;
constexpr uint32_t black = 0x000000, red = 0xFF0000, green = 0x00FF00, blue = 0x0000FF, cyan = 0x00FFFF;

template <class Number>
std::ostream& operator<<(std::ostream& out, const PictureBox<Number>& box) {
    return out << box.left << ", " << box.top << " to " << box.right << ", " << box.bottom;
}
template <class Number>
std::ostream& operator<<(std::ostream& out, const PicturePoint<Number>& point) {
    return out << point.x << ", " << point.y;
}

inline PictureSettings Shape(const std::string& name, int width, int height, PictureSettings settings) {
    settings.operation = Op::ShowShape;
    settings.source = name;
    settings.divX = width;
    settings.divY = height;
    return settings;
}

// A screen of 320 x 240, and in the data folder "red.png" and "blue.png" of 100 x 50 and "four.png" with a red, a
// green, a blue and a cyan cell of 10 x 10 in two rows.
class PictureTest : public GameTest {
protected:
    void SetUp() override {
        OpenScreen(320, 240);
        Paint("red.png", 100, 50, [](int, int) { return red; });
        Paint("blue.png", 100, 50, [](int, int) { return blue; });
        Paint("four.png", 20, 20, [](int x, int y) { return std::array{red, green, blue, cyan}[y / 10 * 2 + x / 10]; });
        graphsAtStart_ = qz::GetGraphHandleCount();
    }

    static void Paint(const std::string& name, int width, int height, uint32_t (*color)(int, int)) {
        WritePicture("Data/" + name,
                     PaintPicture(width, height, [&](int x, int y) { return color(x, y) | 0xFF000000; }));
    }

    static Game_Picture& Show(int number, const PictureSettings& settings = {.source = "red.png"}) {
        ShowPictures(number, number, settings);
        return *FindPicture(number);
    }
    static void Change(int number, const PictureSettings& settings) { ChangePictures(number, number, settings); }
    static void Erase(int number, int frames = 0) {
        Change(number, {.operation = Op::Erase, .color = {}, .frames = frames});
    }
    static void Effect(int number, const PictureEffect& effect) { ApplyPictureEffect(number, number, effect); }
    static int Ask(int number, Info kind) { return GetPictureInfo(number, static_cast<int>(kind)); }

    static void Update(int frames = 1) {
        for (; frames > 0; --frames) {
            UpdatePictures();
            UpdateScreenTone();
        }
    }

    static void Draw() {
        qz::ClearDrawTarget();
        for (const int layer : {-2, -1, 0, 1}) DrawPictureRange(static_cast<PictureLayer>(layer));
    }
    static uint32_t Pixel(int x, int y) { return TakePicture({x, y, x + 1, y + 1}).At(0, 0) & 0xFFFFFF; }
    static uint32_t Drawn(int x, int y) { return Draw(), Pixel(x, y); }

    static std::vector<int> Numbers() {
        std::vector<int> numbers;
        for (const auto& picture : pictureList.pictureRecords) numbers.push_back(picture->pictureNumber);
        return numbers;
    }
    int Graphs() const { return qz::GetGraphHandleCount() - graphsAtStart_; }
    static void Clear() { ClearPictures(pictureList, true); }

private:
    int graphsAtStart_ = 0;
};
