#include "QzInputDevices.h"

#include <utility>

#include "QzLog.h"
#include "QzWindowSystem.h"
#include "modules.h"

namespace qz {

// Never destroyed: when the process ends without the library's end, the system's objects may be gone before it.
InputDevices& inputDevices = *new InputDevices;

namespace {

using win::FAILED;

void LoadXInput() {
    XInputModule& xinput = inputDevices.xinput;
    AddLogTextUtf16(u"XInput DLL の読み込み中... ");
    for (const char16_t* name : {u"xinput1_4.dll", u"xinput1_3.dll", u"xinput9_1_0.dll"}) {
        if (!xinput.module) xinput.module = win::LoadLibraryW(name);
    }
    AddLogTextUtf16(xinput.module ? u"成功\n" : u"失敗、XInputは使用しません\n");
    if (!xinput.module) return;
    xinput.GetState = reinterpret_cast<decltype(xinput.GetState)>(win::GetProcAddress(xinput.module, "XInputGetState"));
    xinput.SetState = reinterpret_cast<decltype(xinput.SetState)>(win::GetProcAddress(xinput.module, "XInputSetState"));
}

bool CreateDirectInput() {
    auto& directInput = inputDevices.directInput;
    AddLogTextUtf16(u"DirectInput8 の取得を試みます...");
    if (FAILED(directInput.Create(win::CLSID_DirectInput8, win::IID_IDirectInput8W))) {
        AddLogTextUtf16(u"取得に失敗。");
        return false;
    }
    AddLogTextUtf16(u"成功\n");
    const LogIndent indent;
    AddLogTextUtf16(u"引き続き初期化処理... ");
    if (FAILED(directInput->Initialize(WinGetModuleHandle(nullptr), win::DIRECTINPUT_VERSION))) directInput.Reset();
    AddLogTextUtf16(directInput ? u"初期化成功\n" : u"初期化に失敗。");
    return static_cast<bool>(directInput);
}

void FindFirstPads() {
    inputDevices.isSetUp = true;
    PumpWindowMessagesUnlocked();
    SetupJoypads();
}

bool OpenMouse(InputDevice& mouse) {
    return !FAILED(mouse.Open(win::GUID_SysMouse)) && !FAILED(mouse->SetDataFormat(&win::c_dfDIMouse2)) &&
           !FAILED(mouse.Share());
}

bool OpenKeyboard(InputDevice& keyboard) {
    if (FAILED(keyboard.Open(win::GUID_SysKeyboard)) || FAILED(keyboard->SetDataFormat(&win::c_dfDIKeyboard))) {
        return false;
    }
    const bool alone = inputSettings.keyboardExclusive && !FAILED(keyboard.TakeAlone());
    if (!alone && FAILED(keyboard.Share())) return false;
    const win::DIPROPERTY bufferSize{.dwData = 100};
    if (FAILED(keyboard->SetProperty(win::DIPROP_BUFFERSIZE, &bufferSize))) {
        AddLogTextUtf16(u"キーボードのプロパティ設定に失敗しました\n");
    }
    if (FAILED(keyboard.MakeEvent()) || FAILED(keyboard.AttachEvent())) {
        AddLogTextUtf16(u"キーボードイベントのセットアップが失敗しました\n");
        return false;
    }
    return !FAILED(keyboard->Acquire()) || !FAILED(keyboard->Acquire());
}

void SetupDevice(const std::u16string& name, InputDevice& device, bool (*open)(InputDevice&)) {
    AddLogTextUtf16(name + u"デバイスの初期化... ");
    if (!open(device)) device.Close();
    AddLogTextUtf16(device ? u"成功\n" : name + u"デバイスの取得に失敗しました\n");
}

bool SetupWithDirectInput() {
    AddLogTextUtf16(u"DirectInput関係初期化処理\n");
    {
        const LogIndent indent;
        if (!CreateDirectInput()) {
            AddLogTextUtf16(u"DirectInput を使用しません。\n");
            return false;
        }
        FindFirstPads();
        SetupDevice(u"マウス", inputDevices.mouse, OpenMouse);
        if (!inputSettings.keyboardWithoutDirectInput) SetupDevice(u"キーボード", inputDevices.keyboard, OpenKeyboard);
    }
    AddLogTextUtf16(u"DirectInput 関連の初期化は正常に終了しました\n");
    return true;
}

void SetupWithoutDirectInput() {
    {
        const LogIndent indent;
        FindFirstPads();
        AddLogFormatUtf16(u"パッドの数は %d 個です", static_cast<int>(joypads.size()));
    }
    AddLogTextUtf16(u"入力関連の初期化をしました\n");
}

}  // namespace

win::HRESULT InputDevice::Open(const GUID& instance) {
    return inputDevices.directInput->CreateDevice(instance, device_.Receive(), nullptr);
}

void InputDevice::Close() {
    if (device_) {
        device_->SetEventNotification(nullptr);
        device_->Unacquire();
        device_.Reset();
    }
    if (event_) WinApi().CloseHandle(std::exchange(event_, nullptr));
}

win::HRESULT InputDevice::Share() {
    return device_->SetCooperativeLevel(GetMainWindowHandle(), win::DISCL_BACKGROUND | win::DISCL_NONEXCLUSIVE);
}

win::HRESULT InputDevice::TakeAlone() {
    return device_->SetCooperativeLevel(GetMainWindowHandle(), win::DISCL_FOREGROUND | win::DISCL_EXCLUSIVE);
}

win::HRESULT InputDevice::MakeEvent() {
    event_ = WinApi().CreateEventA(nullptr, true, false, nullptr);
    return event_ ? win::S_OK : win::E_FAIL;
}

win::HRESULT InputDevice::AttachEvent() { return device_->SetEventNotification(event_); }
bool InputDevice::HasChanged() const { return WinApi().WaitForSingleObject(event_, 0) == win::WAIT_OBJECT_0; }
void InputDevice::ForgetChange() { WinApi().ResetEvent(event_); }

int SetupInputDevices() {
    if (inputDevices.isSetUp) return 0;
    if (!inputSettings.noXInput) LoadXInput();
    if (inputSettings.noDirectInput || !SetupWithDirectInput()) SetupWithoutDirectInput();
    return 0;
}

int ShutdownInputDevices() {
    InputDevices& devices = inputDevices;
    if (!std::exchange(devices.isSetUp, false)) return 0;
    AddLogTextUtf16(devices.directInput ? u"DirectInput 関連の終了処理... 完了\n" : u"入力関連の終了処理... 完了\n");
    ReleaseJoypads();
    devices.keyboard.Close();
    devices.mouse.Close();
    devices.directInput.Reset();
    if (devices.xinput.module) win::FreeLibrary(devices.xinput.module);
    devices.xinput = {};
    MakeKeyboardReadDue();
    DropDeviceWheelTurns();
    return 0;
}

int SetupJoypadList() {
    if (!inputDevices.isSetUp) return -1;
    ReleaseJoypads();
    AddLogTextUtf16(u"ジョイパッドの初期化... \n");
    const LogIndent indent;
    SetupXInputJoypads();
    inputDevices.directInput ? SetupDirectInputJoypads() : SetupMultimediaJoypads();
    return 0;
}

int ReacquireInputDevices() {
    // What was pressed to leave the window is not meant for the program.
    ForgetPresses();
    MakeKeyboardReadDue();
    for (const auto& pad : joypads) pad->Reacquire();
    if (inputDevices.keyboard) {
        inputDevices.keyboard->Unacquire();
        inputDevices.keyboard->Acquire();
    }
    return 0;
}

}  // namespace qz
