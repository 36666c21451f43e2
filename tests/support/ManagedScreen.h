#pragma once

#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "VirtualScreen.h"

// A real X screen with a window manager and a white background, for the rest of the test. To be made before anything
// asks for a window.
class ManagedScreen {
public:
    static constexpr int width = 1280, height = 960;

    // The manager keeps its files in that folder, and so reads no settings of the user's.
    explicit ManagedScreen(const std::filesystem::path& folder)
        : screen_({"-wr", "-nocursor", "-fbdir", folder}), memory_(folder / "Xvfb_screen0") {
        if (!screen_) return;
        for (const char* name : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
            setenv(name, folder.c_str(), true);
        const std::filesystem::path ready = folder / "ready";
        manager_ = Spawn({"openbox", "--startup", "touch " + ready.string()});
        for (int tries = 0; manager_ && tries < 3000 && !(works_ = exists(ready)); ++tries) usleep(20'000);
    }
    ~ManagedScreen() {
        if (manager_ > 0 && kill(manager_, SIGKILL) == 0) waitpid(manager_, nullptr, 0);
    }
    ManagedScreen(const ManagedScreen&) = delete;
    ManagedScreen& operator=(const ManagedScreen&) = delete;

    explicit operator bool() const { return works_; }

    // What the screen shows, as 0xRRGGBB. Empty when that can't be had.
    std::vector<uint32_t> Look() const {
        std::vector<uint32_t> pixels(size_t{width} * height);
        const std::streamsize size = std::ssize(pixels) * 4;
        std::ifstream file(memory_, std::ios::binary);
        if (!file.seekg(-size, std::ios::end).read(reinterpret_cast<char*>(pixels.data()), size)) return {};
        return pixels;
    }

private:
    VirtualScreen screen_;
    const std::filesystem::path memory_;  // ends with its pixels
    pid_t manager_ = 0;
    bool works_ = false;
};
