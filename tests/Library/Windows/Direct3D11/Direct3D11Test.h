#pragma once

#include <gmock/gmock.h>

#include "DeviceTest.h"

// The library before its start, with Direct3D 11 as its only device.
class Direct3D11Test : public LibraryOnDevice {
protected:
    explicit Direct3D11Test(const char* driver = "llvmpipe") : LibraryOnDevice({qz::GraphicsApi::Direct3D11, driver}) {
        win::testing::HideModule("d3d9.dll");
    }

    static std::string Log() { return Read("Log.txt"); }
};
