#pragma once

#include <optional>
#include <string>
#include <vector>

#include "QzFontPlatform.h"
#include "QzWinAPI.h"

// What the files of the fonts' Windows half share.
namespace qz {

// A device context in memory with a font selected in it, for as long as it lives.
class FontContext {
public:
    explicit FontContext(win::HFONT font);
    ~FontContext();
    FontContext(const FontContext&) = delete;
    FontContext& operator=(const FontContext&) = delete;

    explicit operator bool() const { return oldFont_ != nullptr; }
    win::HDC Get() const { return context_; }
    const win::TEXTMETRICW& Metrics() const { return metrics_; }
    void DrawOn(win::HBITMAP bitmap);  // white on black

private:
    win::HDC context_;
    win::HGDIOBJ oldFont_ = nullptr, oldBitmap_ = nullptr;
    win::TEXTMETRICW metrics_;
};

struct FontWinState {
    win::HFONT font = nullptr;
    std::vector<win::WCRANGE> ranges;  // of the characters that it has; empty when the system doesn't tell
    std::vector<uint8_t> glyphBuffer;
    std::optional<FontContext> batch;  // while glyphs are rendered

    // A font without outlines draws its glyphs on a bitmap of one cell.
    bool isBitmapFont = false;
    win::HBITMAP bitmap = nullptr;
    void* bitmapPixels = nullptr;
    int bitmapPitch = 0;
};

win::BYTE WindowsCharSetOf(int charSet);

// The names of the installed families that answer to a face name in a character set.
std::vector<std::u16string> EnumFontNamesOfFace(std::u16string_view face, int charSet);

}  // namespace qz
