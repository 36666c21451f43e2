#pragma once

#include "oleauto.h"

// The Text Services Framework, through which an input method lets a program draw its windows. This layer has no such
// objects: making the thread manager fails.
namespace win {

inline constexpr DWORD TF_TMAE_UIELEMENTENABLEDONLY = 4;

struct ITfThreadMgrEx : IUnknown {
    virtual HRESULT ActivateEx(DWORD* clientId, DWORD flags) = 0;
    virtual HRESULT Deactivate() = 0;
};

// Two more interfaces of the thread manager.
struct ITfSource : IUnknown {
    virtual HRESULT AdviseSink(const GUID& interfaceId, IUnknown* sink, DWORD* cookie) = 0;
    virtual HRESULT UnadviseSink(DWORD cookie) = 0;
};
struct ITfUIElementMgr : IUnknown {
    virtual HRESULT GetUIElement(DWORD id, IUnknown** element) = 0;
};

struct ITfCandidateListUIElement : IUnknown {
    virtual HRESULT GetCount(UINT* count) = 0;
    virtual HRESULT GetSelection(UINT* index) = 0;
    virtual HRESULT GetString(UINT index, BSTR* text) = 0;
};

// The program's side.
struct ITfUIElementSink : IUnknown {
    virtual HRESULT BeginUIElement(DWORD id, BOOL* show) = 0;
    virtual HRESULT UpdateUIElement(DWORD id) = 0;
    virtual HRESULT EndUIElement(DWORD id) = 0;
};

// The ids are this layer's own.
inline constexpr GUID CLSID_TF_ThreadMgr{0x7D300001}, IID_ITfThreadMgrEx{0x7D300002}, IID_ITfSource{0x7D300003},
    IID_ITfUIElementMgr{0x7D300004}, IID_ITfCandidateListUIElement{0x7D300005}, IID_ITfUIElementSink{0x7D300006};

}  // namespace win
