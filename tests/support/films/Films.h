#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <ostream>
#include <string>
#include <vector>

// Films made on the spot. The grey of a frame's upper half tells its number, its lower half has bars of colour, and the
// key of the sound tells the time.
namespace films {

inline constexpr std::array<uint32_t, 4> bars = {0xFFFFFF, 0xD02030, 0x20B040, 0x3040E0};  // from left to right

// Numbers begin anew after 50 frames. The first is black.
constexpr int GreyOfFrame(int frame) { return frame % 50 * 5; }
constexpr int FrameOfGrey(int grey) { return (grey + 2) / 5; }

// Of a piano: two higher every half second.
constexpr int KeyAt(int milliseconds) { return 60 + milliseconds / 500 % 16 * 2; }

struct Film {
    std::string name;  // its ending chooses the kind of file
    const char* codec = "libtheora";
    const char* soundCodec = nullptr;
    int width = 64, height = 48;
    const char* pixels = "yuv420p";
    int frames = 50;
    int rate = 25, ratePeriod = 1;  // so many frames in so many seconds
    int soundTime = -1;             // in milliseconds; as long as the frames last when it isn't told
    int bitRate = 0;                // the best quality when it isn't told
    std::function<uint32_t(int frame, int x, int y)> paint = nullptr;  // 0xRRGGBB, in place of the usual picture
    std::function<bool(int frame)> lacks = nullptr;  // the frames that are left out, while the others keep their times
    int soundStart = 0;                              // in milliseconds; the sound before it is left out in the same way
    int channels = 1;                                // the sound is in the centre
};

inline void PrintTo(const Film& film, std::ostream* out) { *out << film.name; }

std::vector<uint8_t> Make(const Film& film);

}  // namespace films
