#include <algorithm>

#include "QzDirectInputJoypad.h"
#include "QzLog.h"
#include "QzSystemInfo.h"

// How a game controller that DirectInput lists becomes a pad. Every step is logged, and one that gives false ends it.
namespace qz {

namespace {

using win::FAILED;

bool LogFailure(win::HRESULT result) {
    AddLogFormatUtf16(u"失敗 Error Code :0x%08x", result);
    return false;
}

bool LogStep(std::u16string_view step, win::HRESULT result) {
    AddLogTextUtf16(step);
    if (FAILED(result)) return LogFailure(result);
    AddLogTextUtf16(u"成功\n");
    return true;
}

void LogGuid(const char16_t* name, const GUID& id) {
    const uint8_t* b = id.Data4;
    AddLogFormatUtf16(u"%s : %08x,%04x,%04x,%02x,%02x,%02x,%02x,%02x,%02x,%02x,%02x", name, id.Data1, id.Data2,
                      id.Data3, b[0], b[1], b[2], b[3], b[4], b[5], b[6], b[7]);
}

bool Open(DirectInputJoypad& pad, const win::DIDEVICEINSTANCEW& instance) {
    {
        const LogIndent indent;
        LogGuid(u"Device Product GUID ", instance.guidProduct);
        LogGuid(u"Device Instance GUID", instance.guidInstance);
    }
    pad.instanceGuid = instance.guidInstance;
    pad.productGuid = instance.guidProduct;
    return LogStep(u"DirectInputDevice8 の作成... ", pad.device.Open(instance.guidInstance));
}

bool ReadNames(DirectInputJoypad& pad) {
    AddLogTextUtf16(u"DirectInputDevice の情報を取得します... ");
    win::DIDEVICEINSTANCEW information;
    if (const win::HRESULT result = pad.device->GetDeviceInfo(&information); FAILED(result)) {
        AddLogFormatUtf16(u"失敗 ErrorCode :%08x", result);
        return false;
    }
    AddLogTextUtf16(u"成功\n");
    pad.instanceName = information.tszInstanceName;
    pad.productName = information.tszProductName;
    const LogIndent indent;
    AddLogFormatUtf16(u"Device Product Name  : %s", pad.productName.c_str());
    AddLogFormatUtf16(u"Device Instance Name : %s", pad.instanceName.c_str());
    return true;
}

bool LogMatch(const std::u16string& kind, bool matches) {
    AddLogTextUtf16(u"検出した DirectInput 対応入力装置が " + kind + u"コントローラーか確認... ");
    AddLogTextUtf16(matches ? u"一致\n" : u"不一致\n");
    return matches;
}

bool IsServedByXInput(const DirectInputJoypad& pad) {
    if (inputSettings.skipXInputDeviceTest) return false;
    std::u16string name = pad.instanceName;
    for (char16_t& unit : name) {
        if (unit >= u'a' && unit <= u'z') unit -= u'a' - u'A';
    }
    const bool matches = LogMatch(u"Xbox360", name.find(u"XBOX 360 FOR WINDOWS") != name.npos) ||
                         LogMatch(u"XboxOne", name.find(u"XBOX ONE FOR WINDOWS") != name.npos) ||
                         (GetOsVersionCode() >= osVersion::windows10 &&
                          LogMatch(u"XInput 対応", CheckXInputDeviceByWmi(pad.productGuid)));
    return matches && std::ranges::any_of(joypads, [](const auto& other) { return other->xinputState.has_value(); });
}

void ChooseCooperativeLevel(InputDevice& device) {
    if (inputSettings.padsInBackground ||
        !LogStep(u"DirectInputDevice の協調レベルに DISCL_FOREGROUND | DISCL_EXCLUSIVE を設定... ",
                 device.TakeAlone())) {
        LogStep(u"DirectInputDevice の協調レベルに DISCL_BACKGROUND | DISCL_NONEXCLUSIVE を設定...", device.Share());
    }
}

bool CountButtons(DirectInputJoypad& pad) {
    AddLogTextUtf16(u"DirectInputDevice のボタンの数を取得... ");
    win::DIDEVCAPS capabilities;
    if (const win::HRESULT result = pad.device->GetCapabilities(&capabilities); FAILED(result))
        return LogFailure(result);
    pad.buttonCount = static_cast<int>(capabilities.dwButtons);
    AddLogFormatUtf16(u"成功　ボタンの数は %d 個です", pad.buttonCount);
    return true;
}

bool Configure(DirectInputJoypad& pad) {
    const std::u16string axisNames[DirectInputJoypad::axisCount] = {u"X", u"Y", u"Z", u"Rx", u"Ry", u"Rz"};
    if (!LogStep(u"DirectInputDevice のデータ形式に JOYSTICK 形式を設定... ",
                 pad.device->SetDataFormat(&win::c_dfDIJoystick))) {
        return false;
    }
    ChooseCooperativeLevel(pad.device);
    for (int axis = 0; axis < pad.axisCount; ++axis) {
        LogStep(u"DirectInputDevice から取得する " + axisNames[axis] + u"軸 の値の範囲を設定... ",
                pad.SetAxisRange(axis));
    }
    if (!CountButtons(pad)) return false;
    for (int axis = 0; axis < pad.axisCount; ++axis) {
        LogStep(u"DirectInputDevice の " + axisNames[axis] + u"軸 のデッドゾーンを設定... ", pad.SetAxisDeadZone(axis));
    }
    return true;
}

void CreateEffects(DirectInputJoypad& pad) {
    const win::DIEFFECT constant{.dwFlags = win::DIEFF_CARTESIAN | win::DIEFF_OBJECTOFFSETS,
                                 .dwDuration = win::INFINITE,
                                 .dwGain = win::DI_FFNOMINALMAX,
                                 .dwTriggerButton = win::DIEB_NOTRIGGER,
                                 .dwMagnitude = win::DI_FFNOMINALMAX};
    win::DIEFFECT sine = constant;
    sine.dwFlags = win::DIEFF_POLAR | win::DIEFF_OBJECTOFFSETS;
    sine.envelope = {.dwAttackLevel = 0, .dwAttackTime = 500'000, .dwFadeLevel = 0, .dwFadeTime = 1'000'000};
    sine.dwPeriod = 1'500'000;
    LogStep(u"DirectInputDevice の DirectInputEffect No.0 を作成... ",
            pad.device->CreateEffect(win::GUID_Sine, &sine, pad.effects[1].Receive(), nullptr));
    LogStep(u"DirectInputDevice の DirectInputEffect No.1 を作成... ",
            pad.device->CreateEffect(win::GUID_ConstantForce, &constant, pad.effects[0].Receive(), nullptr));
}

bool Acquire(InputDevice& device) {
    const auto acquire = [&] { return LogStep(u"DirectInputDevice のアクセス権を取得... ", device->Acquire()); };
    if (acquire()) return true;
    return LogStep(u"DirectInputDevice の協調レベルを DISCL_BACKGROUND | DISCL_NONEXCLUSIVE に変更...",
                   device.Share()) &&
           acquire();
}

bool Register(const win::DIDEVICEINSTANCEW& instance) {
    const LogIndent indent;
    const auto pad = std::make_shared<DirectInputJoypad>();
    if (!Open(*pad, instance) || !ReadNames(*pad) || IsServedByXInput(*pad) || !Configure(*pad)) return false;
    if (!inputSettings.padsInBackground) CreateEffects(*pad);
    if (!LogStep(u"DirectInputDevice の通知処理用の Event を作成... ", pad->device.MakeEvent()) ||
        !LogStep(u"DirectInputDevice の通知処理用の Event を DirectInputDevice に設定... ",
                 pad->device.AttachEvent()) ||
        !Acquire(pad->device)) {
        return false;
    }
    AddLogFormatUtf16(u"検出した DirectInput 対応入力装置を入力ナンバー %d で登録します",
                      static_cast<int>(joypads.size()));
    AddJoypad(pad);
    return true;
}

win::BOOL SetupDirectInputJoypad(const win::DIDEVICEINSTANCEW* instance, void*) {
    AddLogFormatUtf16(u"DirectInput 対応入力装置を検出しました");
    AddLogTextUtf16(Register(*instance) ? u"検出した DirectInput 対応入力装置の初期化は正常に終了しました\n"
                                        : u"検出した DirectInput 対応入力装置の初期化を中断します\n");
    return joypads.size() < maximumJoypads ? win::DIENUM_CONTINUE : win::DIENUM_STOP;
}

}  // namespace

void SetupDirectInputJoypads() {
    AddLogFormatUtf16(u"DirectInput 対応ジョイパッドの列挙を開始します");
    {
        const LogIndent indent;
        inputDevices.directInput->EnumDevices(win::DI8DEVCLASS_GAMECTRL, SetupDirectInputJoypad, nullptr,
                                              win::DIEDFL_ATTACHEDONLY);
    }
    AddLogFormatUtf16(u"DirectInput 対応ジョイパッドの列挙終了");
}

}  // namespace qz
