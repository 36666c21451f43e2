#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "QzTypes.h"

// Pictures as tests make them, take them from the screen, and compare them with stored ones.
struct TestPicture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;  // 0xAARRGGBB, row by row

    uint32_t At(int x, int y) const { return pixels.at(y * width + x); }
    bool operator==(const TestPicture&) const = default;
};

TestPicture PaintPicture(int width, int height, const std::function<uint32_t(int x, int y)>& color);
void WritePicture(const std::string& path, const TestPicture& picture);  // as PNG, with the folders it needs

// What the draw target holds, all of it or a part.
TestPicture TakePicture();
TestPicture TakePicture(const qz::RECT& area);

TestPicture Shrink(const TestPicture& picture, int divisor);               // each pixel the mean of those it stands for
TestPicture Sheet(const std::vector<TestPicture>& pictures, int columns);  // of one size, side by side

// Whether no more than `others` pixels differ by more than `tolerance` in a channel. A failure leaves both pictures
// beside each other in a file that it names. With STORE_PICTURES in the environment the picture is stored instead.
testing::AssertionResult LooksLike(const TestPicture& drawn, const std::string& storedPath, int tolerance = 3,
                                   int others = 0);
