/*
 * Goes through the plug and play devices that WMI lists, looking for one with the product's ids
 * and the mark of XInput. CheckXInputDeviceByWmi starts COM around the question, AskWmi connects
 * and sets up the enumeration, and FindAmong passes each device to IsXInputDeviceOf. A failure at
 * any of these steps ends in false.
 */
#include "QzChar.h"
#include "QzCharString.h"
#include "QzInputDevices.h"

// Asks WMI whether a game controller is one for XInput: the ids of those contain "IG_".
namespace qz {

namespace {

using win::FAILED;

// The four hexadecimal digits behind `label`, or 0.
uint32_t NumberBehind(const std::u16string& label, std::u16string_view id) {
    const size_t place = id.find(label);
    uint32_t number = 0;
    if (place != id.npos) {
        // Scanning runs to a terminating zero, so `id` must be the end of a terminated string, as
        // a BSTR is.
        CharCodeSscanf(charCode::wide, true, charCode::ascii, charCode::wide, id.data() + place,
                       (label + u"%4X").c_str(), &number);
    }
    return number;
}

// Data1 holds the product id in its upper half and the vendor id in its lower: VID_1234 and
// PID_5678 make 0x56781234.
bool IsXInputDeviceOf(win::IWbemClassObject& device, const GUID& product) {
    win::VARIANT value;
    if (FAILED(device.Get(u"DeviceID", &value))) return false;
    const std::u16string_view id = value.vt == win::VT_BSTR && value.bstrVal ? value.bstrVal : u"";
    const bool matches =
        id.find(u"IG_") != id.npos && (NumberBehind(u"PID_", id) << 16 | NumberBehind(u"VID_", id)) == product.Data1;
    // Only now, because `id` points into the string that this frees.
    WinApi().VariantClear(&value);
    return matches;
}

bool FindAmong(win::IEnumWbemClassObject& devices, const GUID& product) {
    constexpr win::LONG timeout = 10000;
    for (bool found = false;;) {
        // Cleared for each round, so that places which Next doesn't fill are null.
        std::array<win::IWbemClassObject*, 20> batch{};
        win::DWORD count = 0;
        if (FAILED(devices.Next(timeout, batch.size(), batch.data(), &count)) || count == 0) return false;
        for (win::IWbemClassObject* device : batch) {
            if (!device) continue;
            // After a match the rest of the batch isn't examined, but the loop goes on, since each
            // device must still be released.
            found = found || IsXInputDeviceOf(*device, product);
            device->Release();
        }
        if (found) return true;
    }
}

bool AskWmi(const GUID& product) {
    ComPtr<win::IWbemLocator> locator;
    ComPtr<win::IWbemServices> services;
    ComPtr<win::IEnumWbemClassObject> devices;
    if (FAILED(locator.Create(win::CLSID_WbemLocator, win::IID_IWbemLocator)) ||
        FAILED(locator->ConnectServer(u"\\\\.\\root\\cimv2", services.Receive()))) {
        return false;
    }
    // Lets WMI act under the identity of the caller when it answers.
    WinApi().CoSetProxyBlanket(services.Get(), win::RPC_C_AUTHN_WINNT, win::RPC_C_AUTHZ_NONE, nullptr,
                               win::RPC_C_AUTHN_LEVEL_CALL, win::RPC_C_IMP_LEVEL_IMPERSONATE, nullptr, win::EOAC_NONE);
    return !FAILED(services->CreateInstanceEnum(u"Win32_PNPEntity", devices.Receive())) &&
           FindAmong(*devices.Get(), product);
}

}  // namespace

bool CheckXInputDeviceByWmi(const GUID& product) {
    if (!WinApi().CoInitializeEx || !WinApi().CoSetProxyBlanket || !WinApi().VariantClear) return false;
    // Fails when the thread already uses COM in another mode. The question can still be asked
    // then, but CoUninitialize would undo a start that isn't ours.
    const bool started = !FAILED(WinApi().CoInitializeEx(nullptr, win::COINIT_MULTITHREADED));
    // AskWmi has released its COM pointers when it returns, as it must before CoUninitialize.
    const bool found = AskWmi(product);
    if (started) WinApi().CoUninitialize();
    return found;
}

}  // namespace qz
