#include "presses.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "kernel.h"

namespace win {

namespace {

Presses held;

// Never destroyed: readers may outlive any static object.
std::vector<PressReader*>& Readers() {
    static auto& readers = *new std::vector<PressReader*>;
    return readers;
}

void Note(int number, bool down) {
    if (number < 0 || static_cast<size_t>(number) >= held.size() || held[number] == down) return;
    held[number] = down;
    for (PressReader* reader : Readers()) {
        if (down) reader->pressed.set(number);
        SetEvent(reader->notification);
    }
}

}  // namespace

void NoteKey(SDL_Scancode place, bool down) {
    if (place < firstMouseButton) Note(place, down);
}

void NoteMouseButton(int sdlButton, bool down) {
    const int button = sdlButton == SDL_BUTTON_RIGHT ? 1 : sdlButton == SDL_BUTTON_MIDDLE ? 2 : sdlButton - 1;
    if (button >= 0) Note(firstMouseButton + button, down);
}

void NoteWheel(int units) {
    constexpr int64_t most = 1 << 24;  // for a reader that never takes it
    for (PressReader* reader : Readers()) {
        reader->wheel = static_cast<int>(std::clamp(int64_t{reader->wheel} + units, -most, most));
    }
}

void ForgetWheelTurns() {
    for (PressReader* reader : Readers()) reader->wheel = 0;
}

void ReleaseKeys() {
    for (int key = 0; key < firstMouseButton; ++key) Note(key, false);
}

void ReleaseAllPresses() {
    held.reset();
    for (PressReader* reader : Readers()) {
        reader->pressed.reset();
        SetEvent(reader->notification);
    }
}

PressReader::PressReader() { Readers().push_back(this); }
PressReader::~PressReader() { std::erase(Readers(), this); }

Presses PressReader::Read() {
    const Presses anew = std::exchange(pressed, pressed & told_);
    return told_ = (held | anew) & ~pressed;
}
int PressReader::TakeWheel() { return std::exchange(wheel, 0); }

}  // namespace win
