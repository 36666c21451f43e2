#pragma once

#include <ostream>

#include "GraphicsDriver.h"
#include "QzGraphicsTypes.h"

// A back end for graphics devices, on one of the drivers that stand in for a card.
struct TestDevice {
    qz::GraphicsApi api;
    const char* driver;
};
inline void PrintTo(const TestDevice& device, std::ostream* out) {
    *out << (device.api == qz::GraphicsApi::Direct3D11 ? "Direct3D11_" : "Direct3D9_") << device.driver;
}

//     class Scenes : public DeviceTest {};
//     INSTANTIATE_TEST_SUITE_P(On, Scenes, allDevices, ::testing::PrintToStringParamName());
inline const auto allDevices = ::testing::Values(
    TestDevice{qz::GraphicsApi::Direct3D11, "llvmpipe"}, TestDevice{qz::GraphicsApi::Direct3D11, "softpipe"},
    TestDevice{qz::GraphicsApi::Direct3D9, "llvmpipe"}, TestDevice{qz::GraphicsApi::Direct3D9, "softpipe"});
// For what takes long: each back end on the faster driver.
inline const auto fastDevices = ::testing::Values(TestDevice{qz::GraphicsApi::Direct3D11, "llvmpipe"},
                                                  TestDevice{qz::GraphicsApi::Direct3D9, "llvmpipe"});

// Has the library choose that device for the rest of the test. To be made before anything asks for a window.
class DeviceAtHand {
public:
    explicit DeviceAtHand(TestDevice device) : api_(device.api), driver_(device.driver) {
        qz::SetAllowDirect3D11(api_ == qz::GraphicsApi::Direct3D11);
    }

    bool Draws() const { return qz::graphicsSystem.api == api_; }

private:
    const qz::GraphicsApi api_;
    GraphicsDriver driver_;
};
