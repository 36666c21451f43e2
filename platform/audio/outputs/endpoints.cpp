/*
 * Presents the speaker as the default output endpoint. An enumerator hands out an Endpoint, which
 * holds the speaker and makes either audio clients on it or a property store with its name.
 * Registered listeners are kept in one list for all enumerators, and TellDefaultDeviceChanged goes
 * through it under listenerLock.
 */
#include "endpoints.h"

#include <algorithm>

#include "audio_client.h"
#include "failures.h"

namespace win {

namespace {

std::mutex listenerLock;
// Never destroyed: when the process ends with the sound open, the speaker may still have news.
auto& listeners = *new std::vector<IMMNotificationClient*>;

class PropertyStore : public SingleInterface<IPropertyStore> {
public:
    // Keeps its own copy of the name, taken when the store was opened.
    explicit PropertyStore(std::u16string name) : name_(std::move(name)) {}

    HRESULT GetValue(const GUID& key, PROPVARIANT* value) override {
        if (MustFail("IPropertyStore::GetValue") || key != PKEY_Device_FriendlyName) return E_FAIL;
        // One more for the terminating null: a name of 8 units takes 18 bytes. The memory is the
        // caller's to free with CoTaskMemFree.
        const size_t units = name_.size() + 1;
        *value = {.vt = VT_LPWSTR, .pwszVal = static_cast<char16_t*>(CoTaskMemAlloc(units * sizeof(char16_t)))};
        std::copy_n(name_.c_str(), units, value->pwszVal);
        return S_OK;
    }

private:
    const std::u16string name_;
};

class Endpoint : public SingleInterface<IMMDevice> {
public:
    HRESULT Activate(const GUID& interfaceId, DWORD, PROPVARIANT*, void** object) override {
        *object = nullptr;
        if (interfaceId != IID_IAudioClient) return E_NOINTERFACE;
        if (MustFail("IMMDevice::Activate")) return E_FAIL;
        *object = NewAudioClient(speaker_);
        return S_OK;
    }

    HRESULT OpenPropertyStore(DWORD, IPropertyStore** store) override {
        *store = MustFail("IMMDevice::OpenPropertyStore") ? nullptr : new PropertyStore(speaker_->Card().name);
        return *store ? S_OK : E_FAIL;
    }

private:
    const std::shared_ptr<Speaker> speaker_ = Speaker::Get();
};

class Enumerator : public SingleInterface<IMMDeviceEnumerator, IID_IMMDeviceEnumerator> {
public:
    HRESULT GetDefaultAudioEndpoint(EDataFlow flow, ERole, IMMDevice** device) override {
        *device = MustFail("IMMDeviceEnumerator::GetDefaultAudioEndpoint") || flow != eRender ? nullptr : new Endpoint;
        return *device ? S_OK : E_FAIL;
    }

    HRESULT RegisterEndpointNotificationCallback(IMMNotificationClient* client) override {
        const std::lock_guard guard(listenerLock);
        // No reference is taken, so the client must live until it is unregistered.
        listeners.push_back(client);
        return S_OK;
    }

    HRESULT UnregisterEndpointNotificationCallback(IMMNotificationClient* client) override {
        const std::lock_guard guard(listenerLock);
        // Removes each entry of the client, even if it registered more than once, and fails if
        // there was none.
        return std::erase(listeners, client) > 0 ? S_OK : E_INVALIDARG;
    }
};

}  // namespace

void TellDefaultDeviceChanged(EDataFlow flow, ERole role) {
    // Held during the calls, so once Unregister returns, no call to that client is under way. A
    // listener must not register or unregister from within its callback, since the mutex is not
    // recursive.
    const std::lock_guard guard(listenerLock);
    for (IMMNotificationClient* listener : listeners) listener->OnDefaultDeviceChanged(flow, role, u"default");
}

extern const ComClass deviceEnumeratorClass{CLSID_MMDeviceEnumerator, []() -> IUnknown* { return new Enumerator; }};

}  // namespace win
