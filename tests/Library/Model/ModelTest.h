#pragma once

#include "DeviceTest.h"
#include "QzGraphicsCamera.h"
#include "TestModel.h"

// The three ways in which a model is drawn, on the faster driver and on both.
inline const auto modelWays = ::testing::Values(
    TestDevice{qz::GraphicsApi::Direct3D11, "llvmpipe"}, TestDevice{qz::GraphicsApi::Direct3D9, "llvmpipe"},
    TestDevice{qz::GraphicsApi::Direct3D9, "llvmpipe", TestDevice::withoutShaders});
inline const auto modelWaysOnAllDrivers = ::testing::Values(
    TestDevice{qz::GraphicsApi::Direct3D11, "llvmpipe"}, TestDevice{qz::GraphicsApi::Direct3D11, "softpipe"},
    TestDevice{qz::GraphicsApi::Direct3D9, "llvmpipe"}, TestDevice{qz::GraphicsApi::Direct3D9, "softpipe"},
    TestDevice{qz::GraphicsApi::Direct3D9, "llvmpipe", TestDevice::withoutShaders},
    TestDevice{qz::GraphicsApi::Direct3D9, "softpipe", TestDevice::withoutShaders});

// The library's own light falls on a TestQuad by the root of a third.
inline constexpr uint32_t black = 0xFF000000, litWhite = 0xFF939393;

class ModelTest : public DeviceTest {
protected:
    void SetUp() override { ASSERT_TRUE(Start()); }

    static bool HasShaders() { return GetParam().card == TestDevice::good; }
    static uint32_t PixelAt(int x, int y) { return ScreenPixel(x, 47 - y); }  // with y upwards
};

// For what is the same on every device.
class ModelRecords : public LibraryOnDevice {
protected:
    ModelRecords() : LibraryOnDevice({qz::GraphicsApi::Direct3D11, "llvmpipe"}) {}
    void SetUp() override { ASSERT_TRUE(Start()); }
};
