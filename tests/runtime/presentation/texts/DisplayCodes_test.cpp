/*
 * Checks the display codes of texts against a table. A row gives a code's source, the bytes it is
 * stored as, and what a text that contains it should look like. The expected picture is drawn with
 * plain library calls, so that the renderer under test is never its own judge, and the two
 * pictures must be equal. Meanwhile the code byte of each row goes into a set. At the end the set
 * is compared with the codes that have a source form, so that a code added without a row here
 * makes the test fail.
 */
#include <set>

#include "GraphicCache.h"
#include "QzFont.h"
#include "TextTest.h"

namespace {

// Leaves room around the text: a ruby stands 10 above its line, so it begins at y = 10 and isn't
// cut off by the edge of the screen.
constexpr int originX = 20, originY = 20;

// Of an ASCII character in the main face, which is half as wide as it is high.
constexpr int size = 20, w = size / 2;

class DisplayCodes : public TextTest {
protected:
    // Something that the library draws without the renderer, from the text's origin: characters, or an image.
    struct Stamp {
        std::string text;
        int x = 0, y = 0;
        int size = ::size;
        uint32_t color = white, edgeColor = 0;
        int edge = 0;
        bool smooth = true;
        const char* face = mainFace;
        qz::SamplingFilter filter = qz::SamplingFilter::Bilinear;
    };

    static void Draw(const Stamp& stamp) {
        const int x = originX + stamp.x, y = originY + stamp.y;
        if (stamp.text.ends_with(".png")) {
            int graph = LoadDividedGraphic(stamp.text), width = 0, height = 0;
            qz::QueryGraphSize(graph, &width, &height);
            qz::SetSamplingFilter(stamp.filter);
            // The height becomes stamp.size and the width keeps the proportions: Sheet.png, twice
            // as wide as high, covers 64 x 32 at size 32.
            qz::DrawGraphStretched(x, y, x + width * stamp.size / height, y + stamp.size, graph, true);
            // The filter is a state of the library, not of the call. Left as it is, it would carry
            // over into the stamps and rows that follow.
            qz::SetSamplingFilter(qz::SamplingFilter::Bilinear);
            return;
        }
        // Adding one turns either type into its edged counterpart.
        const int type = (stamp.smooth ? qz::QZ_FONTTYPE_ANTIALIASING_8X8 : qz::QZ_FONTTYPE_NORMAL) + (stamp.edge > 0);
        const int font = qz::CreateFontToHandle(stamp.face, stamp.size, 5, type, qz::charSet::utf8, stamp.edge);
        qz::DrawTextByFont(x, y, stamp.text.c_str(), Packed(stamp.color), font, Packed(stamp.edgeColor));
    }

    static std::string Hex(std::string_view bytes) {
        std::string hex;
        // The unsigned byte keeps both indices within 0 to 15 even where char is signed. The cut
        // takes off the leading space and would throw for an empty string.
        for (const uint8_t byte : bytes) hex += {' ', "0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
        return hex.substr(1);
    }
};

TEST_F(DisplayCodes, AreStoredAndDrawnAsTheTableSays) {
    OpenTextScreen(160, 100);
    gameSystem.fontSize = size;
    qz::SetSamplingFilter(qz::SamplingFilter::Bilinear);
    const std::string icon = "BasicData/icon003.png";
    constexpr auto nearest = qz::SamplingFilter::Nearest;
    // Stored codes begin with 01, then a length that counts itself, then the code and its
    // parameters. In 01 06 02 0E 0E 0F 01 the 06 covers itself, the code 02 and four bytes of
    // parameter.
    const struct {
        std::string source, stored;
        std::string text;  // "*" stands for the source
        // In drawing order, so a shadow comes before its character. Lower things rest on the
        // bottom of their line: beside an icon 24 high, an A of size 20 lies at y = 4. A ruby has
        // half the size of its base and is centred over it: an x, 5 wide, over the 20 of WW
        // belongs at 7.5, which is cut to 7.
        std::vector<Stamp> drawn;
        // A code counts as one, like a character: in A\\sp[0]字B a count of 3 reaches 字 but not B.
        // The default is more than any row has, yet a pause or a key wait still holds back what
        // follows it.
        int revealed = 1000;
    } table[] = {
        {"\\\\", "01 02 01", "A*A", {{"A\\A"}}},
        {"\\c[1]", "01 06 02 0E 0E 0F 01", "A*B", {{"A"}, {.text = "B", .x = w, .color = red}}},
        {"\\c[9999]", "01 06 02 10 2A 1D 01", "*A", {{.text = "A", .color = sky}}},
        {"\\f[40]", "01 05 03 0E 36 01", "A*B", {{"A", 0, 20}, {"B", w, 0, 40}}},
        {"\\m[50]", "01 05 04 0E 40 01", "*A\nB", {{"A", 0, 30}, {"B", 0, 50}}},
        {"\\E", "01 02 05", "* A", {{.text = "A", .x = w + 2 + 2, .edge = 1}}},  // the space has edges too
        {"\\N", "01 02 06", "\\E*A", {{"A"}}},
        {"\\-[-7]", "01 03 07 71", "*AB", {{"A"}, {"B", w + 7}}},
        {"\\r[", "01 02 09", "*\\c[1]WW,x]A", {{.text = "WW", .color = red}, {"x", 7, -10, 10, sky}, {"A", 2 * w}}},
        {"\\r[", "01 02 09", "A*W,wide]", {{"AW"}, {"wide", 5, -10, 10, sky}}},
        {"\\r[", "01 02 09", "*漢字,ab]", {{"漢字"}, {"a", 7, -10, 10, sky}, {"b", 27, -10, 10, sky}}, 5},
        {"\\r[", "01 02 09", "*漢字,ab]", {{"漢字"}}, 4},
        {"\\<", "01 02 0B", "\\>AB*字", {{"AB"}}, 1},
        {"\\sp[0]", "01 06 0C 1D 4D 4D 01", "A*字B", {{"A字"}}, 3},
        {"\\.", "01 02 0E", "A*B", {{"A"}}},
        {"\\!", "01 02 0F", "A*B", {{"A"}}},
        {"\\^", "01 02 10", "A*B", {{"AB"}}},
        {"\\font[1]", "01 04 11 0F 01", "*A", {{.text = "A", .face = secondFace}}},
        {"\\space[9]", "01 04 12 1D 3F", "*A\nB", {{"A"}, {"B", 0, size + 9}}},
        {"<L>", "01 02 13", "<R>*A\nBBB", {{"A"}, {"BBB", 0, size}}},
        {"<C>", "01 02 14", "*A\nBBB", {{"A", w}, {"BBB", 0, size}}},
        {"<R>", "01 02 15", "*A\nBBB", {{"A", 2 * w}, {"BBB", 0, size}}},
        {"\\i[3]", "01 05 16 0E 0E 11", "A*\\i[4]B", {{"A", 0, 4}, {icon, w, 0, 24}, {"B", w + 24, 4}}},
        {"\\img[", "01 02 17", "*Sheet.png]*]A", {{"Sheet.png", 0, 0, 32}, {"A", 64, 12}}},
        {"\\mx[56]", "01 05 18 5D 0E 01", "A*B", {{"A"}, {"B", w + 56}}},
        {"\\my[-5]", "01 05 19 5C 11 01", "A*B", {{"A"}, {"B", w, -5}}},
        {"\\A+", "01 02 1A", "\\A-*A", {{"A"}}},
        {"\\A-", "01 02 1B", "*A", {{.text = "A", .smooth = false}}},
        {"\\ax[30]", "01 05 1D 5C 34 01", "A*B", {{"A"}, {"B", 30}}},
        {"\\ay[30]", "01 05 1E 5C 34 01", "A*\\f[40]B", {{"A"}, {"B", w, 30, 40}}},
        {"\\iS[3]", "01 05 1F 0E 0E 11", "\\isize[250]*", {{.text = icon, .size = 60, .filter = nearest}}},
        {"\\>", "01 02 20", "*A\\r[字,a]B", {{"A字B"}, {"a", w + 7, -10, 10, sky}}, 1},
        {"\\cE[2]", "01 05 21 0E 0E 11", "\\E*A", {{.text = "A", .edgeColor = green, .edge = 1}}},
        {"\\imgS[", "01 02 22", "\\isize[150]*Sheet.png]", {{.text = "Sheet.png", .size = 48, .filter = nearest}}},
        {"\\wE[3]", "01 05 23 0E 11 01", "*A", {{.text = "A", .edge = 3}}},
        {"\\cS[1]", "01 05 24 0E 0E 10", "\\sh+*A", {{"A", 1, 1, size, red}, {"A"}}},
        {"\\isize[50]", "01 05 25 0E 0E 40", "*\\i[3]A", {{icon, 0, 8, 12}, {"A", 12}}},
        {"\\bx[25]", "01 05 26 5C 2F 01", "*A\nB", {{"A"}, {"B", 25, size}}},
        {"\\f+[-4]", "01 05 27 5C 12 01", "A*B", {{"A"}, {"B", w, 4, 16}}},
        {"\\sh+", "01 02 28", "*A", {{"A", 1, 1, size, 0}, {"A"}}},
        {"\\sh-", "01 02 29", "\\sh+*A", {{"A"}}},
    };

    std::set<char> codes;
    for (const auto& row : table) {
        std::string source;
        for (const char letter : row.text) source += letter == '*' ? row.source : std::string(1, letter);
        SCOPED_TRACE(source);
        const std::string stored = ExpandControlCodes({}, row.source);
        EXPECT_EQ(Hex(stored), row.stored);
        // The code follows the marker and the length.
        codes.insert(stored.at(2));

        Game_TextObject text = LaidOut(source, originX, originY);
        // A text from LaidOut appears at once and would run past its pauses and key waits, but the
        // rows of \\. and \\! expect the B to be held back.
        text.instant = false;
        text.shownCount = row.revealed;
        const TestPicture drawn = Drawn(text);
        Wipe();
        const TestPicture empty = TakePicture();
        for (const Stamp& stamp : row.drawn) Draw(stamp);
        // Two blank pictures would be equal as well, so the text must also have left something on
        // the screen.
        EXPECT_TRUE(drawn == TakePicture() && drawn != empty);
    }
    // Works in both directions: a code with a source form needs a row, and one without must not
    // turn up in any. The plus prints the code as a number.
    for (char code = 0; code < escapeCodeCount; ++code) {
        EXPECT_EQ(codes.contains(code), !SourceOfEscape(static_cast<EscapeCode>(code)).empty()) << +code;
    }
}

}  // namespace
