#pragma once

#include <bitset>
#include <deque>
#include <memory>
#include <optional>
#include <string>

#include "QzInputSystem.h"
#include "QzTypes.h"

// What the files of Input share with their Windows half.
namespace qz {

inline constexpr uint8_t pressedBit = 0x80;
inline constexpr int joypadAxisLimit = 1000;

// The states of keys or buttons. A press that was over before the program asked still counts as down for one frame. One
// that follows another between two frames is up for the first of them, so that the program sees both.
class PressStates {
public:
    using Set = std::bitset<keyCodeCount>;

    void Store(const Set& down);  // what a device says
    void EndFrame() { frameEnded_ = true; }
    Set ForFrame();
    const Set& Now() const { return down_; }

private:
    Set down_;
    Set unseen_;  // pressed since the frame's first query
    Set seen_;    // pressed before it
    Set told_;    // down at that query
    Set again_;   // down at the one before it, and pressed anew since then
    bool frameEnded_ = true;
    int frameStart_ = 0;
};

struct KeysAndButtons {
    PressStates keys, mouseButtons;
};
extern KeysAndButtons keysAndButtons;  // written by QzKeyboard.cpp

void StoreKeysDown(const PressStates::Set& down);
void StoreMouseButtonsDown(const PressStates::Set& down);
PressStates::Set ReadKeysForFrame();  // asks the keyboard first
void ForgetPresses();

struct JoypadMotor {
    static constexpr int fullPower = 10000;

    bool playing = false;
    int power = fullPower;
    int playTime = -1;  // milliseconds; negative: until it is stopped
    int elapsed = 0, lastTick = 0;

    bool sentPlaying = false;
    int sentPower = 0, lastSendTime = 0;

    int CurrentPower() const { return playing ? power : 0; }
    bool IsDueAgain(int now) const;  // a motor is told its state every second, changed or not
};

// A game pad. Each class that derives from it reads the device through one API.
class JoypadRecord {
public:
    static constexpr int wholeDeadZone = 65536;

    virtual ~JoypadRecord() = default;

    // Fills the states. It may pump messages, which can remove the pad from the list; it gives -1 then, and when the
    // program is ending.
    virtual int Read(int now) = 0;
    virtual void ApplyDeadZone() = 0;
    virtual void Reacquire() = 0;
    virtual bool HasMotor(int motor) const = 0;
    virtual void SendVibration(int now) = 0;

    int lastReadTime = -1;
    std::array<JoypadMotor, 2> motors;
    int deadZone = static_cast<int>(0.35 * wholeDeadZone);
    int buttonCount = 0;
    JoypadFullState state;
    std::optional<JoypadXInputState> xinputState;  // of an XInput pad
    std::u16string instanceName, productName;
    GUID instanceGuid, productGuid;
};

// XInput pads first.
using JoypadList = std::vector<std::shared_ptr<JoypadRecord>>;
extern JoypadList& joypads;  // written by QzJoypad.cpp

void AddJoypad(std::shared_ptr<JoypadRecord> pad);  // it gets the next number

struct MouseEvent {
    MouseEventKind kind;
    int button, x, y;
    bool synthetic = false;  // made up, so that presses and releases alternate
    bool operator==(const MouseEvent&) const = default;
};

struct MouseLogs {
    std::vector<MouseEvent> presses, events;
    std::array<std::optional<MouseEventKind>, 3> lastKinds;  // of the left, right and middle button
};
extern MouseLogs mouseLogs;  // written by QzMouse.cpp

void ClearMouseLogs();

struct TouchFrame {
    int64_t microseconds = 0;
    std::vector<TouchPoint> points;
};

struct TouchStore {
    std::deque<TouchFrame> frames;  // the latest 120 of each
    std::deque<TouchPoint> newPoints, liftedPoints;
    std::optional<TouchPoint> primary;  // the finger that leads, for as long as it touches
};
extern TouchStore touchStore;  // written by QzTouch.cpp

void ForgetTouches();

// Outlives a restart.
struct InputSettings {
    bool useDirectInput = false;  // for keyboard and mouse; before Vista it is used anyway
    bool noDirectInput = false;
    bool noXInput = false;
    bool padsInBackground = false;  // never exclusive, and without motors
    bool skipXInputDeviceTest = false;
    bool mouseInBackground = false;
    bool keyboardExclusive = false;
    bool keyboardWithoutDirectInput = false;
};
extern InputSettings inputSettings;  // written by QzInputSystem.cpp

bool IsInputRunning();

// Every query of keys or pads calls this first. Nothing when input is running; else it starts input and gives the
// query's result.
std::optional<int> BeginInputQuery();
int EnsureInputSystem();

// The Windows half.
int SetupInputDevices();           // 0; a device that fails is logged and skipped
int ShutdownInputDevices();        // 0
int SetupJoypadList();             // -1 before the devices are set up
int ReadKeyboardState(bool pump);  // 1 when it read; at most once a millisecond, unless the keyboard signals a change
int ReadMouseButtons();            // stores them, and gives the bits of mouseButton that are down now
int ReadMouseWheel(bool consume);

}  // namespace qz
