#pragma once

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

// Starts the program that the first word names. Gives its process, or 0.
inline pid_t Spawn(std::vector<std::string> words) {
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    pid_t process;
    return posix_spawnp(&process, arguments[0], nullptr, nullptr, arguments.data(), environ) == 0 ? process : 0;
}

// A real X screen of its own for the rest of the test. To be made before anything asks for a window.
class VirtualScreen {
public:
    // `words` are more arguments for the server.
    explicit VirtualScreen(std::vector<std::string> words = {}) {
        int ends[2];
        if (pipe(ends) != 0) return;
        words.insert(words.begin(),
                     {"Xvfb", "-displayfd", std::to_string(ends[1]), "-screen", "0", "1280x960x24", "-terminate"});
        const bool started = (server_ = Spawn(words)) > 0;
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
