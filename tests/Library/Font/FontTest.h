#pragma once

#include <gmock/gmock.h>

#include <optional>
#include <string>
#include <vector>

#include "../Graphics/RecordingBackEnd.h"
#include "QzChar.h"
#include "QzFontImage.h"
#include "QzGraphicsClients.h"
#include "QzLog.h"
#include "SoftwareScreen.h"
#include "TemporaryFolder.h"

using Rows = std::vector<std::string>;

// A font data image. Its glyphs are drawn in text: "#" is full ink, "." none, a digit a level of 15.
struct MadeFont {
    struct Glyph {
        char32_t code;
        Rows rows;
        int x = 0, y = 0, advance = 4;
        bool packed = false;
    };

    std::vector<Glyph> glyphs;
    std::vector<qz::KerningPair> kerning;
    int depthCode = 0;  // 1, 4 or 8 bits
    int height = 6, widest = 8, baseLineShift = 0, version = 1, codePage = 0xFFFF;

    std::vector<uint8_t> Bytes() const;
    int Create(int edgeSize = 0, const qz::FontCreateParams& params = {}) const {
        return qz::CreateFontFromImage(params, Bytes(), edgeSize);
    }
};

// "L" and "T" of 3 x 3, a space, and a dot above the codes of 16 bits. "T" moves closer to an "L" before it.
MadeFont SmallFont();

// A graphics device that writes down uploads, and where which part of a texture is drawn in which colour.
class GlyphDevice : public RecordingBackEnd {
public:
    explicit GlyphDevice(int largestTexture = 8192);
    ~GlyphDevice() override;

    Rows Calls() { return std::exchange(calls_, {}); }

    bool IsDeviceCreated() const override { return exists; }
    int FlushDrawBatch() override;
    int UploadImage(qz::GraphSource&, int, int, const qz::BaseImage&, const qz::BaseImage*, const qz::RECT& area,
                    bool) override;
    int DrawGraph(int x, int y, const qz::DrawnGraph& drawn) override;
    int DrawGraphStretched(const qz::RectF& area, const qz::DrawnGraph& drawn) override;
    int DrawGraphQuad(const qz::QuadF& corners, const qz::DrawnGraph& drawn, bool) override;
    int DrawGraphQuadBatch(std::span<const qz::GraphQuad> quads, const qz::DrawnGraph& drawn) override;
    int FillBox(const qz::RECT&, uint32_t) override { return Note("box"); }

    bool exists = true;

private:
    int Note(std::string call);
    int NoteDraw(qz::PointF texel, qz::PointF topLeft, qz::PointF bottomRight);

    Rows calls_;
    bool drawsWait_ = false;
};

// The fonts on a black screen of the software renderer, with text in UTF-8.
class FontTest : public TemporaryFolder {
protected:
    static constexpr uint32_t white = 0xFFFFFF, red = 0xFF0000;

    void Start(int width = 64, int height = 32, qz::MemImgColorType colorType = qz::MemImgColorType::RGB32) {
        qz::SetCharCode(qz::charCode::utf8);
        qz::SetLogOutputEnabled(true);
        screen_.emplace(width, height, colorType);
        qz::InitializeFontSystem();
    }
    void TearDown() override { qz::EndFontSystem(); }

    static qz::FontHandle& Record(int font) { return *qz::GetFontHandleRecord(font); }
    static uint32_t PixelAt(int x, int y) { return qz::GetDrawTargetPixel(x, y) & white; }
    // The top left of the screen, which is black again afterwards: "#" white, "o" red, "." black, "+" anything else.
    static Rows TakeScreen(int width, int height);
    std::string TakeLog();  // what is new in it

private:
    std::optional<SoftwareScreen> screen_;
    size_t logTaken_ = 0;
};
