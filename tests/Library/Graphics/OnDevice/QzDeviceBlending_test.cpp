/*
 * Draws one small graph over a known ground on a real device and compares a pixel with the value
 * worked out from the blend equation. The fixture makes an 8 by 8 target and a graph of one
 * colour, and Draw refills the target before it draws, so results don't build up from case to
 * case. The settings do stay, and the tests set or restore them around each draw.
 */
#include "DeviceTest.h"
#include "Pixels.h"
#include "QzGraphicsState.h"

// What the blend modes, the alpha test and blend graphs make of a pixel, on every device.
namespace {

using namespace qz;

class DeviceBlending : public DeviceTest {
protected:
    void SetUp() override {
        DeviceTest::SetUp();
        ASSERT_TRUE(Start());
        target = CreateRenderTargetGraph(8, 8, true);
        graph = MakeGraph(8, 8, texel);
        SelectDrawTarget(target);
    }

    // The target's pixel after the graph was drawn over the ground.
    uint32_t Draw(int drawn, bool transparent = true) {
        FillGraphColor(target, ground >> 16 & 0xFF, ground >> 8 & 0xFF, ground & 0xFF, ground >> 24);
        DrawGraphAt(0, 0, drawn, transparent);
        return PixelOf({target}, 3, 3);
    }

    // Both are alpha, red, green, blue from the top byte down.
    static constexpr uint32_t ground = 0x643C78DC, texel = 0xA0C82864;
    int target = -1, graph = -1;
};

TEST_P(DeviceBlending, EveryModeFollowsItsEquation) {
    // Worked out from the equations, for the bright colour 255, 128, 255 and the parameter 192.
    constexpr uint32_t byMode[] = {0x8A943991, 0x6E7E49A3, 0x9D9A81FF, 0x2B006FAD, 0x2F2F0956, 0x9D9A81FF, 0x78C81464,
                                   0x78C81464, 0x643C78DC, 0x49990B0E, 0x6E3A72BD, 0x2F36449D, 0x6E9865ED, 0x9DB49EFF,
                                   0x78C81464, 0xADE853D8, 0x2B006FAD, 0xADB64EBF, 0xDCD387FF, 0x00006991, 0xAD4991E9,
                                   0xADE07CFF, 0xDCFCB4FF, 0x00000000, 0xADE853D8, 0x64FF8CFF, 0x644F49CA, 0x350D6F86,
                                   0xAD7E49A3, 0xDC9A81FF, 0x744F49CA, 0x74D583EA};
    SetBrightColor(255, 128, 255);
    // Modes 6, 7 and 14 show what the others start from: alpha 160 * 192 / 255 is 0x78, and green
    // 40 * 128 / 255 is 0x14. In mode 1 that alpha of 120 weighs the colours, for red (200 * 120 +
    // 60 * 135) / 255, or 0x7E.
    for (int mode = 0; mode < std::ssize(byMode); ++mode) {
        ChangeDrawBlendMode(static_cast<BlendMode>(mode), 192);
        // Alpha is then 0x64 + 0x78, which is 0xDC, instead of the ground's 0x64.
        const bool addsAlphaToo = mode == 25 && api == GraphicsApi::Direct3D9;  // it doesn't blend that apart
        EXPECT_TRUE(IsNear(Draw(graph), addsAlphaToo ? 0xDCFF8CFF : byMode[mode])) << "mode " << mode;
    }
    for (const int mode : {-1, 33, 1000000}) {
        ChangeDrawBlendMode(static_cast<BlendMode>(mode), 192);
        EXPECT_EQ(Draw(graph), ground) << "mode " << mode;
    }
}

TEST_P(DeviceBlending, TheSwitchesOfTheDrawStateReachThePixel) {
    const struct {
        const char* name;
        void (*set)();
        uint32_t expected;
    } cases[] = {
        {"as it is", [] {}, texel},
        {"add colour", [] { SetAddColor(100, 20, -30); }, 0xA0FF3C46},
        {"white", [] { drawState.ignoreGraphColor = true; }, 0xA0FFFFFF},
        {"alpha kept", [] { drawState.keepDestinationAlpha = true; }, 0x64C82864},
        {"the greater colour, the sum of the alphas' squares",
         [] {
             // The greater of each colour channel is C8, 78 and DC. The alpha is (160 * 160 + 100
             // * 100) / 255, or 0x8C.
             drawState.customBlend = {true, 1, 1, 4, 2, 6, 0};
             ChangeDrawBlendMode(static_cast<BlendMode>(32), 255);
         },
         0x8CC878DC},
    };
    for (const auto& c : cases) {
        ChangeDrawBlendMode(BlendMode::Replace, 255);
        c.set();
        // The cases write to drawState directly, so the change has to be announced before the next
        // draw.
        MarkDrawStateChanged();
        EXPECT_TRUE(IsNear(Draw(graph), c.expected)) << c.name;
        SetAddColor(0, 0, 0);
        drawState.ignoreGraphColor = drawState.keepDestinationAlpha = false;
    }
}

TEST_P(DeviceBlending, TheAlphaTestComparesWholeNumbers) {
    ChangeDrawBlendMode(BlendMode::Replace, 255);
    const char* passes[] = {"---", "--x", "-x-", "-xx", "x--", "x-x", "xx-", "xxx"};  // against 159, 160 and 161
    // The texel's alpha is 160, so the three references lie below it, on it and above it.
    // Comparison 2 passes only against 161, which gives "--x". The comparisons count from 1, hence
    // mode - 1.
    for (int mode = comparison::never; mode <= comparison::always; ++mode) {
        std::string passed;
        for (const int reference : {159, 160, 161}) {
            SetAlphaTestMode(mode, reference);
            passed += Draw(graph) == ground ? '-' : 'x';
        }
        EXPECT_EQ(passed, passes[mode - 1]) << "comparison " << mode;
    }
}

TEST_P(DeviceBlending, BlendGraphsMixWipeAndMask) {
    using enum BlendGraphKind;
    // The borders are measured against the alpha of the second graph, 0x80 or 128: it is reached
    // at a border of 128 and missed at 129.
    const int opaque = MakeGraph(8, 8, 0xFFFFFFFF), other = MakeGraph(8, 8, 0x80004000);
    const struct {
        const char* name;
        BlendGraphSetting setting;
        uint32_t expected;
    } cases[] = {
        {"a quarter of the other", {.kind = Ratio, .ratio = 64}, 0xD0AFC4C3},
        {"above a hard border", {.borderPosition = 128}, 0x80FFFFFF},
        {"below a hard border", {.borderPosition = 129}, ground},
        {"halfway through a soft border", {.borderPosition = 128, .borderRange = 255}, 0x719DBBED},
        {"behind every border", {.borderPosition = 255, .borderRange = 64}, ground},
        {"by its alpha", {.kind = Alpha}, 0x729EBCEE},
    };
    ChangeDrawBlendMode(BlendMode::Alpha, 255);
    // A copy, since the graph is filled in here and the table is const.
    for (auto c : cases) {
        c.setting.graph = other;
        SetBlendGraphState(c.setting);
        EXPECT_TRUE(IsNear(Draw(opaque), c.expected, 3)) << c.name;
    }
}

INSTANTIATE_TEST_SUITE_P(On, DeviceBlending, allDevices, testing::PrintToStringParamName());

}  // namespace
