#pragma once

#include <unistd.h>

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace win {

// Owns an open file or folder of the system under this layer.
class Descriptor {
public:
    explicit Descriptor(int number = -1) : number_(number) {}
    Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
    Descriptor& operator=(Descriptor other) noexcept {
        std::swap(number_, other.number_);
        return *this;
    }
    ~Descriptor() {
        if (IsOpen()) close(number_);
    }

    bool IsOpen() const { return number_ >= 0; }
    int Number() const { return number_; }

private:
    int number_;
};

// Where something is to be made, written, renamed or deleted. The folder is held open from its check on, so no link
// that appears in between can lead the change elsewhere.
struct Place {
    Descriptor folder;
    std::string name;
};

// The folder for temporary files, with a separator at its end. It is /tmp when TMPDIR names a folder that isn't there.
std::filesystem::path TemporaryFolder();

// Nothing, with `errno` set, when the path's folder is missing; ELOOP when ConfineChanges keeps the program out of it.
std::optional<Place> OpenPlace(std::u16string_view path);

}  // namespace win
