#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <string>

#include "testing_graphics.h"

// Two drivers of OpenGL that need no card. The second is slow and forgives less.
//
//     class Scenes : public ::testing::TestWithParam<const char*> { GraphicsDriver driver{GetParam()}; };
//     INSTANTIATE_TEST_SUITE_P(On, Scenes, bothDrivers, DriverName);
inline const auto bothDrivers = ::testing::Values("llvmpipe", "softpipe");
inline std::string DriverName(const ::testing::TestParamInfo<const char*>& info) { return info.param; }

// Whether the process has loaded OpenGL, or a driver of it.
inline bool IsOpenGlLoaded() {
    std::ifstream maps("/proc/self/maps");
    for (std::string line; std::getline(maps, line);) {
        for (const char* name : {"/libGL", "/libEGL", "/libOpenGL", "_dri.so"}) {
            if (line.find(name) != std::string::npos) return true;
        }
    }
    return false;
}

// Lets that driver stand in for a graphics card for the rest of the test. To be made before anything asks for a window,
// and after a VirtualScreen if the test wants one.
//
// At its end, every error of OpenGL and every call that the layer dropped fails the test, and so does a driver that
// was asked for and didn't work. A test that expects errors takes them with TakeGraphicsErrors.
class GraphicsDriver {
public:
    explicit GraphicsDriver(const char* name = "llvmpipe") {
        setenv("LIBGL_ALWAYS_SOFTWARE", "1", true);
        setenv("GALLIUM_DRIVER", name, true);
        setenv("LP_NUM_THREADS", "0", true);  // tests run side by side
        const char* desktop = getenv("SDL_VIDEODRIVER");
        if (!desktop || std::string(desktop) != "x11") setenv("SDL_VIDEODRIVER", "offscreen", true);
        win::testing::graphics.allowSoftwareOpenGl = true;
        win::testing::graphics.reportOpenGlErrors = true;
    }
    ~GraphicsDriver() {
        for (const std::string& error : win::testing::TakeGraphicsErrors()) ADD_FAILURE() << error;
    }
    GraphicsDriver(const GraphicsDriver&) = delete;
    GraphicsDriver& operator=(const GraphicsDriver&) = delete;
};
