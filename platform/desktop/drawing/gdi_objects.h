#pragma once

#include <string>
#include <vector>

#include "gdi.h"

// What stands behind the handles of device contexts and of the things that draw in them.
namespace win {

struct GdiObject {
    virtual ~GdiObject() = default;
    virtual HGDIOBJ* PlaceIn(DeviceContext&) { return nullptr; }           // where a context keeps the selected one
    virtual int Describe(int /*size*/, void* /*out*/) const { return 0; }  // as GetObjectW
};

// The top row comes first.
struct DibSection : GdiObject {
    HGDIOBJ* PlaceIn(DeviceContext& context) override;
    int Describe(int size, void* out) const override;

    int width = 0, height = 0, pitch = 0, bits = 0;
    std::vector<DWORD> palette;
    std::vector<uint8_t> pixels;
};

// What a context holds while nothing else is selected.
extern const HGDIOBJ noFont, noBitmap;

struct DeviceContext {
    HWND window = nullptr;  // null for a monitor's, and for one in memory
    std::u16string monitor;
    HGDIOBJ font = noFont, bitmap = noBitmap;
    COLORREF textColor = RGB(0, 0, 0), backgroundColor = RGB(255, 255, 255);
    bool fillsBackground = true;
};

// Hands a description to a caller of GetObjectW.
template <class Description>
int CopyDescription(const Description& description, int size, void* out) {
    if (out && size < static_cast<int>(sizeof description)) return 0;
    if (out) *static_cast<Description*>(out) = description;
    return sizeof description;
}

}  // namespace win
