/*
 * Follows the candidate lists of an input method, so that the program can show them itself.
 * StartTextServices activates the thread manager and registers a QZ_UIElementSink with it; from
 * then on the system calls the sink when a list opens, changes or closes, and the sink replaces
 * the stored candidates. The manager, the sink and its cookie are shared through `services`, and
 * EndTextServices gives them back in the reverse order.
 */
#include "QzComPtr.h"
#include "QzIme.h"
#include "QzSystemInfo.h"
#include "msctf.h"

// The candidates of an input method that tells of them through the Text Services Framework.
namespace qz {

namespace {

using win::FAILED;

struct TextServices {
    bool switchedOff = false;  // a setting
    ComPtr<win::ITfThreadMgrEx> manager;
    ComPtr<win::ITfUIElementSink> sink;  // while the manager knows of it
    // ActivateEx gives the first, AdviseSink the second, which UnadviseSink needs again.
    win::DWORD clientId = 0, cookie = 0;
};
// Never destroyed: when the process ends without the library's end, the system's objects may be gone before it.
TextServices& services = *new TextServices;

CandidateList ReadTsfCandidateList(win::ITfCandidateListUIElement& element) {
    win::UINT selection = 0, count = 0;
    // An element that can't tell its selection or count is treated as an empty list.
    if (FAILED(element.GetSelection(&selection)) || FAILED(element.GetCount(&count)) || count == 0) return {};
    CandidateList list{.selection = selection};
    for (win::UINT index = 0; index < count; ++index) {
        win::BSTR text = nullptr;
        const bool has = !FAILED(element.GetString(index, &text)) && text;
        // A text that can't be had still takes its place as an empty one, or else `selection`
        // would point at the wrong candidate.
        list.texts.emplace_back(has ? text : u"");
        // The caller owns the string that GetString hands out. The list has its own copy by now.
        if (has) WinApi().SysFreeString(text);
    }
    return list;
}

class QZ_UIElementSink : public win::ReferenceCounted<win::ITfUIElementSink> {
public:
    win::HRESULT QueryInterface(const GUID& interfaceId, void** object) override {
        if (!object) return win::E_INVALIDARG;
        *object = nullptr;
        if (interfaceId != win::IID_IUnknown && interfaceId != win::IID_ITfUIElementSink) return win::E_NOINTERFACE;
        // By the rules of COM the caller gets a reference of its own and releases it later.
        AddRef();
        *object = static_cast<win::ITfUIElementSink*>(this);
        return win::S_OK;
    }

    win::HRESULT BeginUIElement(win::DWORD id, win::BOOL* show) override {
        const win::HRESULT result = WithCandidateList(id, [this](auto& list) {
            ++openLists_;
            ReplaceImeCandidates(ReadTsfCandidateList(list));
        });
        // Tells the system not to draw the element, since the program does. This holds for
        // elements of other kinds as well, because WithCandidateList returns S_OK for them too.
        if (!FAILED(result)) *show = false;
        return result;
    }

    win::HRESULT UpdateUIElement(win::DWORD id) override {
        return WithCandidateList(id, [](auto& list) { ReplaceImeCandidates(ReadTsfCandidateList(list)); });
    }

    win::HRESULT EndUIElement(win::DWORD id) override {
        return WithCandidateList(id, [this](auto&) {
            // The candidates go only with the last open list: of two lists, closing one leaves
            // them in place. The first test keeps an end without a beginning from making the count
            // negative.
            if (openLists_ > 0 && --openLists_ == 0) ReplaceImeCandidates(std::nullopt);
        });
    }

private:
    // Elements of other kinds are passed over.
    template <class Use>
    static win::HRESULT WithCandidateList(win::DWORD id, Use use) {
        ComPtr<win::ITfUIElementMgr> elements;
        ComPtr<win::IUnknown> element;
        if (services.manager && elements.Query(*services.manager, win::IID_ITfUIElementMgr)) {
            elements->GetUIElement(id, element.Receive());
        }
        if (!element) return win::E_INVALIDARG;
        ComPtr<win::ITfCandidateListUIElement> list;
        if (list.Query(*element, win::IID_ITfCandidateListUIElement)) use(*list);
        return win::S_OK;
    }

    int openLists_ = 0;
};

// Needs a manager. On failure the new sink stays in `services`, and the caller has to drop it.
bool AdviseSink() {
    ComPtr<win::ITfSource> source;
    *services.sink.Receive() = new QZ_UIElementSink;
    return source.Query(*services.manager, win::IID_ITfSource) &&
           !FAILED(source->AdviseSink(win::IID_ITfUIElementSink, services.sink, &services.cookie));
}

}  // namespace

void StartTextServices() {
    // Without SysFreeString the texts of the candidates couldn't be freed.
    if (GetOsVersionCode() <= osVersion::vista || services.switchedOff || !WinApi().SysFreeString) return;
    if (services.manager.Create(win::CLSID_TF_ThreadMgr, win::IID_ITfThreadMgrEx) != win::S_OK ||
        FAILED(services.manager->ActivateEx(&services.clientId, win::TF_TMAE_UIELEMENTENABLEDONLY))) {
        services.manager.Reset();
    } else if (!AdviseSink()) {
        // The sink goes first, so that EndTextServices doesn't unadvise with a cookie that was
        // never given, but still deactivates the manager.
        services.sink.Reset();
        EndTextServices();
    }
}

void EndTextServices() {
    if (!services.manager) return;
    // Must come before Deactivate and the release of the manager, through which the source is
    // reached.
    if (ComPtr<win::ITfSource> source; services.sink && source.Query(*services.manager, win::IID_ITfSource)) {
        source->UnadviseSink(services.cookie);
    }
    services.manager->Deactivate();
    services.manager.Reset();
    services.sink.Reset();
}

bool AreTextServicesRunning() { return services.sink != nullptr; }

}  // namespace qz
