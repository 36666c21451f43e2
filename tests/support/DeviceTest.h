#pragma once

#include "LibraryTest.h"
#include "TestDevice.h"

// The library before its start, with that device at hand. Whatever it leaves on the device fails the test.
class LibraryOnDevice : public LibraryTest {
protected:
    explicit LibraryOnDevice(TestDevice chosen) : api(chosen.api), device_(chosen) { qz::SetVSyncWait(false); }
    void TearDown() override {
        LibraryTest::TearDown();
        EXPECT_EQ(win::testing::CountGraphics().liveObjects, 0);
    }

    // Leaves the black back screen as draw target. False when another back end draws.
    [[nodiscard]] bool Start(int width = 64, int height = 48, int colorBits = 32) {
        qz::RequestScreenMode(width, height, colorBits, 0);
        if (qz::InitializeLibrary() != 0 || !device_.Draws()) return false;
        return qz::SelectDrawTarget(qz::backScreen) == 0 && qz::ClearDrawTarget() == 0;
    }

    const qz::GraphicsApi api;

private:
    DeviceAtHand device_;
};

class DeviceTest : public LibraryOnDevice, public ::testing::WithParamInterface<TestDevice> {
protected:
    DeviceTest() : LibraryOnDevice(GetParam()) {}
};
