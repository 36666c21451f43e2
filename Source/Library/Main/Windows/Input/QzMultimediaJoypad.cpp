/*
 * Finds joysticks by counting up the system's ids, and adds a MultimediaJoypad to the list for
 * each. Its Read fetches the position at most once per millisecond, and Convert brings it into the
 * full state that the other kinds of pad also fill. The dead zone is applied during that
 * conversion, so a new setting takes effect with the next real read.
 */
#include <utility>

#include "QzInputDevices.h"

// Pads through the multimedia joystick functions, where there is no DirectInput.
namespace qz {

namespace {

// Maps 0 to 65535 onto both sides of the middle, with a dead zone of `deadZone` units around it.
// With 16384, `half` is 8192 and `way` 24576: 24576 to 40960 give 0, and 12288 gives half of
// -joypadAxisLimit. A dead zone of 65536 makes `way` 0, but then neither division is reached.
int ConvertAxis(win::DWORD position, int deadZone) {
    constexpr int middle = 32768;
    const int value = static_cast<uint16_t>(position), half = deadZone / 2, way = middle - half;
    if (value == 0) return -joypadAxisLimit;
    if (value == middle - 1) return 0;
    // The upper end lies only 32767 above the middle, so without this line the division would fall
    // just short of the limit.
    if (value == UINT16_MAX) return joypadAxisLimit;
    if (value < way) return (value - way) * joypadAxisLimit / way;
    return value > middle + half ? (value - middle - half) * joypadAxisLimit / way : 0;
}

class MultimediaJoypad : public JoypadRecord {
public:
    MultimediaJoypad(win::UINT id, const win::JOYCAPSW& capabilities) : id_(id), capabilities_(capabilities.wCaps) {
        buttonCount = static_cast<int>(capabilities.wNumButtons);
    }

    int Read(int now) override {
        if (std::exchange(lastReadTime, now) == now) return 0;
        win::JOYINFOEX position{.dwFlags = win::JOY_RETURNALL};
        // A pad that doesn't answer gets a default state, so its last buttons don't stay pressed.
        state = WinApi().joyGetPosEx(id_, &position) == win::JOYERR_NOERROR ? Convert(position) : JoypadFullState{};
        return 0;
    }

    void ApplyDeadZone() override {}  // every read looks at it
    void Reacquire() override {}
    bool HasMotor(int) const override { return false; }
    void SendVibration(int) override {}

private:
    JoypadFullState Convert(const win::JOYINFOEX& position) const {
        constexpr int buttonsRead = 24;
        // An axis that the pad lacks stays at 0, whatever the system wrote into its field.
        const auto axis = [&](win::UINT has, win::DWORD value) {
            return capabilities_ & has ? ConvertAxis(value, deadZone) : 0;
        };
        JoypadFullState full{.X = ConvertAxis(position.dwXpos, deadZone),
                             .Y = ConvertAxis(position.dwYpos, deadZone),
                             .Z = axis(win::JOYCAPS_HASZ, position.dwZpos),
                             .Rx = axis(win::JOYCAPS_HASU, position.dwUpos),
                             .Ry = axis(win::JOYCAPS_HASV, position.dwVpos),
                             .Rz = axis(win::JOYCAPS_HASR, position.dwRpos)};
        for (int bit = 0; bit < buttonsRead; ++bit) full.Buttons[bit] = position.dwButtons >> bit & 1 ? pressedBit : 0;
        // A centered hat keeps the default of the full state.
        if (capabilities_ & win::JOYCAPS_HASPOV && position.dwPOV != win::JOY_POVCENTERED) {
            full.POV[0] = static_cast<int>(position.dwPOV);
        }
        return full;
    }

    const win::UINT id_, capabilities_;
};

}  // namespace

void SetupMultimediaJoypads() {
    if (!WinApi().joyGetDevCapsW || !WinApi().joyGetPosEx) return;
    // The first id that the system refuses ends the search. The limit counts pads that were added
    // by other means too.
    for (win::UINT id = 0; joypads.size() < maximumJoypads; ++id) {
        win::JOYCAPSW capabilities;
        if (WinApi().joyGetDevCapsW(id, &capabilities, sizeof capabilities) != win::JOYERR_NOERROR) return;
        AddJoypad(std::make_shared<MultimediaJoypad>(id, capabilities));
    }
}

}  // namespace qz
