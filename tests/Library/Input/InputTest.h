#pragma once

#include <gmock/gmock.h>

#include "LibraryTest.h"
#include "Player.h"
#include "QzInput.h"
#include "QzStream.h"
#include "QzWinAPI.h"

// The running library, with DirectInput for everything.
class InputTest : public LibraryTest {
protected:
    InputTest() {
        qz::SetUseDirectInput(true);
        qz::SetRunInBackgroundFlag(true);
    }
    void SetUp() override { ASSERT_EQ(qz::InitializeLibrary(), 0); }

    // Pumps many times, as the wait between two frames does.
    static void NextFrame(int milliseconds = 16) { qz::WaitMilliseconds(milliseconds); }

    static win::LRESULT Send(win::UINT message, win::WPARAM wParam = 0, win::LPARAM lParam = 0) {
        return qz::WinSendMessage(qz::GetMainWindowHandle(), message, wParam, lParam);
    }

    static std::string Log() {
        const auto bytes = qz::ReadWholeFile(u"Log.txt");
        return {bytes->begin(), bytes->end()};
    }
};

// An object that a test supplies in place of the system's. It counts who holds it, and has the interfaces of `parts`.
template <class Interface>
struct TestObject : Interface {
    win::HRESULT QueryInterface(const win::GUID& id, void** object) override {
        for (const auto& [partId, part] : parts) {
            if (partId != id) continue;
            part->AddRef();
            *object = part;
            return win::S_OK;
        }
        return win::E_NOINTERFACE;
    }
    win::DWORD AddRef() override { return ++holders; }
    win::DWORD Release() override { return --holders; }

    template <class Pointer>
    win::HRESULT HandOut(Pointer** out) {
        ++holders;
        *out = this;
        return win::S_OK;
    }

    std::vector<std::pair<win::GUID, win::IUnknown*>> parts;
    int holders = 0;
};

// From now on the library gets `object` when it creates one of that class.
inline void SupplyObject(const win::GUID& classId, win::IUnknown& object) {
    static win::GUID suppliedClass;
    static win::IUnknown* supplied;
    suppliedClass = classId;
    supplied = &object;
    qz::WinApi();
    qz::winApiTable.CoCreateInstance = [](const win::GUID& id, win::IUnknown* outer, win::DWORD context,
                                          const win::GUID& interfaceId, void** made) {
        if (id != suppliedClass) return win::CoCreateInstance(id, outer, context, interfaceId, made);
        supplied->AddRef();
        *made = supplied;
        return win::S_OK;
    };
}
