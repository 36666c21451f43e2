#pragma once

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "SanitizerOptions.h"

// A real X screen of its own for the rest of the test. To be made before anything asks for a window.
class VirtualScreen {
public:
    VirtualScreen() {
        int ends[2];
        if (pipe(ends) != 0) return;
        std::string numberTo = std::to_string(ends[1]);
        char program[] = "Xvfb", displayFd[] = "-displayfd", screen[] = "-screen", first[] = "0",
             size[] = "1280x960x24";
        char endWithLastClient[] = "-terminate";
        char* arguments[] = {program, displayFd, numberTo.data(), screen, first, size, endWithLastClient, nullptr};
        const bool started = posix_spawnp(&server_, program, nullptr, nullptr, arguments, environ) == 0;
        close(ends[1]);
        char number[16] = {};
        for (size_t length = 0; started && length < sizeof number - 1 && read(ends[0], number + length, 1) == 1;) {
            if (number[length] == '\n') {
                number[length] = 0;
                setenv("DISPLAY", (std::string(":") + number).c_str(), true);
                setenv("SDL_VIDEODRIVER", "x11", true);
                works_ = true;
                break;
            }
            ++length;
        }
        close(ends[0]);
    }
    ~VirtualScreen() {
        if (server_ <= 0) return;
        kill(server_, SIGTERM);
        waitpid(server_, nullptr, 0);
    }
    VirtualScreen(const VirtualScreen&) = delete;
    VirtualScreen& operator=(const VirtualScreen&) = delete;

    explicit operator bool() const { return works_; }

private:
    pid_t server_ = 0;
    bool works_ = false;
};
