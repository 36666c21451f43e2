#pragma once

#include <ostream>

#include "GraphicsDriver.h"
#include "QzGraphicsTypes.h"
#include "testing_direct3d9.h"

// A back end for graphics devices, on one of the drivers that stand in for a card.
struct TestDevice {
    qz::GraphicsApi api;
    const char* driver;
    // Direct3D 9 also meets cards without shaders, and poor ones, which besides can't subtract and take only square
    // textures whose side is a power of two up to 256.
    enum Card { good, withoutShaders, poor } card = good;
};
inline void PrintTo(const TestDevice& device, std::ostream* out) {
    *out << (device.api == qz::GraphicsApi::Direct3D11 ? "Direct3D11_" : "Direct3D9_") << device.driver;
    if (device.card != TestDevice::good) *out << (device.card == TestDevice::poor ? "_poor" : "_withoutShaders");
}

//     class Scenes : public DeviceTest {};
//     INSTANTIATE_TEST_SUITE_P(On, Scenes, allDevices, ::testing::PrintToStringParamName());
inline const auto allDevices = ::testing::Values(
    TestDevice{qz::GraphicsApi::Direct3D11, "llvmpipe"}, TestDevice{qz::GraphicsApi::Direct3D11, "softpipe"},
    TestDevice{qz::GraphicsApi::Direct3D9, "llvmpipe"}, TestDevice{qz::GraphicsApi::Direct3D9, "softpipe"});
inline const auto oldCards =
    ::testing::Values(TestDevice{qz::GraphicsApi::Direct3D9, "llvmpipe", TestDevice::withoutShaders},
                      TestDevice{qz::GraphicsApi::Direct3D9, "softpipe", TestDevice::withoutShaders},
                      TestDevice{qz::GraphicsApi::Direct3D9, "llvmpipe", TestDevice::poor},
                      TestDevice{qz::GraphicsApi::Direct3D9, "softpipe", TestDevice::poor});
// For what takes long: each back end on the faster driver.
inline const auto fastDevices = ::testing::Values(TestDevice{qz::GraphicsApi::Direct3D11, "llvmpipe"},
                                                  TestDevice{qz::GraphicsApi::Direct3D9, "llvmpipe"});

// Has the library choose that device for the rest of the test. To be made before anything asks for a window.
class DeviceAtHand {
public:
    explicit DeviceAtHand(TestDevice device) : api_(device.api), driver_(device.driver) {
        qz::SetAllowDirect3D11(api_ == qz::GraphicsApi::Direct3D11);
        auto& card = win::testing::direct3D9;
        if (device.card != TestDevice::good) card.shaderModel = 0;
        if (device.card != TestDevice::poor) return;
        card.blendOperations = card.separateAlphaBlend = card.tempRegister = false;
        card.onlyPowersOfTwo = card.onlySquares = true;
        win::testing::graphics.largestTexture = 256;
    }

    bool Draws() const { return qz::graphicsSystem.api == api_; }

private:
    const qz::GraphicsApi api_;
    GraphicsDriver driver_;
};
