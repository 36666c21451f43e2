/*
 * Builds the bytes of a small font from plain numbers. Bytes walks the boxes once and fills the
 * tables that go by glyph, so their entries keep the same order. Then it lists the tables, adds
 * those of a variable or bitmap font if asked, and last writes the directory, whose offsets need
 * the number and sizes of the tables. Numbers go through Words and Long, which put the high byte
 * first as the format demands.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

// A TrueType file whose glyphs are boxes. Its em square is 16 units, so at size 16 a unit is a pixel.
struct FontFile {
    struct Box {
        char32_t code;
        int left, bottom, right, top;  // from the pen on the base line, upward
        int advance;
    };
    struct Pair {
        int first, second;  // numbers of boxes, from 1
        int amount;
    };

    std::u16string name = u"Boxes", japaneseName = u"四角";
    std::u16string widerFamily;  // of which `name` is one weight
    int ascent = 12, descent = 4, widest = 16, weight = 400;
    int emptyGlyphs = 0;          // after the boxes
    int heaviest = 0;             // above 0: a variable font, whose boxes and advances are 8 units wider at this weight
    bool isWebFont = false;       // in the frame of a WOFF file, though not packed
    std::vector<uint8_t> bitmap;  // rows of 8 pixels above the base line: the first box at size 16
    std::vector<Box> boxes;       // by rising code
    std::vector<Pair> kerning;

    std::string Bytes() const {
        // Glyph 0 stands for missing characters and has no box, hence the 1: two boxes and three
        // empty glyphs give 3 drawn and 6 in all.
        const int drawn = static_cast<int>(boxes.size()) + 1, glyphs = drawn + emptyGlyphs,
                  pairs = static_cast<int>(kerning.size());
        std::string outlines, places = Words({0, 0}), advances = Words({8, 0}), groups, kern;
        for (int number = 1; const auto& [code, left, bottom, right, top, advance] : boxes) {
            const int width = right - left, height = top - bottom;
            // Each point is a step from the one before: a box from (1, 0) to (5, 8) runs (1, 0),
            // (1, 8), (5, 8), (5, 0).
            outlines += Words({1, left, bottom, right, top, 3, 0, 0x0101, 0x0101}) + Words({left, 0, width, 0}) +
                        Words({bottom, height, 0, -height});
            // The end of this glyph, in units of 2 bytes. An outline takes 34 bytes, so the first
            // box ends at 17.
            places += Words({static_cast<int>(outlines.size() / 2)});
            advances += Words({advance, left});
            groups += Long(code) + Long(code) + Long(number++);
        }
        // An empty glyph begins and ends where the last outline ended.
        for (int i = 0; i < emptyGlyphs; ++i) places += Words({static_cast<int>(outlines.size() / 2)});
        for (const Pair& pair : kerning) kern += Words({pair.first, pair.second, pair.amount});
        const int nameBytes = 2 * name.size(), japaneseBytes = 2 * japaneseName.size();
        const std::u16string& wider = widerFamily.empty() ? name : widerFamily;
        std::vector<std::pair<const char*, std::string>> tables = {
            {"OS/2", Words({0, 0, weight}) + Zeros(34) + Words({ascent, descent})},
            {"cmap",
             Words({0, 1, 3, 10, 0, 12, 12, 0}) + Long(16 + groups.size()) + Long(0) + Long(boxes.size()) + groups},
            {"glyf", outlines},
            {"head", Words({1, 0, 0, 0, 0, 0, 0x5F0F, 0x3CF5, 0, 16}) + Zeros(17)},
            {"hhea", Words({1, 0, ascent, -descent, 0, widest}) + Zeros(11) + Words({drawn})},
            {"hmtx", advances},
            {"kern", Words({0, 1, 0, 14 + 6 * pairs, 1, pairs, 0, 0, 0}) + kern},
            {"loca", places},
            {"maxp", Words({1, 0, glyphs, 4, 1}) + Zeros(11)},
            {"name", Words({0, 3, 42, 3, 1, 0x409, 1, nameBytes, 0, 3, 1, 0x411, 1, japaneseBytes, nameBytes}) +
                         Words({3, 1, 0x409, 16, static_cast<int>(2 * wider.size()), nameBytes + japaneseBytes}) +
                         Text(name) + Text(japaneseName) + Text(wider)},
        };
        if (heaviest > 0) {
            // For all points, and then for the four that stand for the metrics: x of the right side, x of the advance.
            const std::string change =
                Words({1, 10, 11, 0xA000, 0x4000}) + std::string("\0\7\0\0\x8\x8\0\x8\0\0\x87\0", 12);
            // A change takes 22 bytes, so two boxes give the ends 0, 0, 11, 22, halved like
            // `places`; glyph 0 has no change.
            std::string changes, ends = Words({0, 0});
            for (size_t i = 0; i < boxes.size(); ++i) {
                changes += change;
                ends += Words({static_cast<int>(changes.size() / 2)});
            }
            // The axis begins at `weight`, its default, so `heaviest` has to lie above that.
            tables.push_back({"fvar", Words({1, 0, 16, 2, 1, 20, 0, 8}) + "wght" + Words({weight, 0, weight, 0}) +
                                          Words({heaviest, 0, 0, 2})});
            tables.push_back({"gvar", Words({1, 0, 1, 0}) + Long(20 + ends.size()) + Words({glyphs, 0}) +
                                          Long(20 + ends.size()) + ends + changes});
        }
        if (!bitmap.empty()) {
            const int rows = static_cast<int>(bitmap.size());
            // Five bytes of metrics come first: 8, 8, 0, 8, 8 for 8 rows. The top lies as many
            // pixels up as there are rows, so the last row stands on the base line.
            const std::string glyph = Words({rows << 8 | 8, rows}) + '\x08' + std::string(bitmap.begin(), bitmap.end());
            // The mask keeps the sign of the negative descent out of the upper byte: 12 and 4 make
            // 0x0CFC.
            const std::string line = Words({ascent << 8 | (-descent & 0xFF), widest << 8}) + Zeros(4);
            const std::string strike =
                Long(56) + Long(24) + Long(1) + Long(0) + line + line + Words({1, 1, 0x1010, 0x0101});
            const std::string index = Words({1, 1}) + Long(8) + Words({1, 1}) + Long(4) + Long(0) + Long(glyph.size());
            tables.push_back({"EBDT", Words({2, 0}) + glyph});
            tables.push_back({"EBLC", Words({2, 0}) + Long(1) + strike + index});
        }
        const int count = static_cast<int>(tables.size());
        std::string directory = Words({1, 0, count, 0, 0, 0}), webDirectory, contents;
        for (const auto& [tag, table] : tables) {
            const std::string size = Long(table.size());
            // Ten tables put the first one at 12 + 16 * 10 = 172. `contents` must not have grown
            // yet, as its size gives this table's offset.
            directory += tag + Long(0) + Long(12 + 16 * count + contents.size()) + size;
            // Equal sizes, packed and unpacked, tell a reader of WOFF that the table isn't packed.
            webDirectory += tag + Long(44 + 20 * count + contents.size()) + size + size + Long(0);
            // Fills up to a multiple of 4: a table of 34 bytes gets 2 more. The size is unsigned,
            // so its negation wraps and the remainder is never negative.
            contents += table + std::string(-table.size() % 4, '\0');
        }
        if (!isWebFont) return directory + contents;
        return "wOFF" + Words({1, 0}) + Long(44 + webDirectory.size() + contents.size()) + Words({count, 0}) +
               Long(directory.size() + contents.size()) + Zeros(12) + webDirectory + contents;
    }

private:
    static std::string Words(std::initializer_list<int> words) {
        std::string bytes;
        // Keeps the low 16 bits, so -4 becomes FF FC; larger numbers have to go through Long.
        for (const int word : words) bytes += {static_cast<char>(word >> 8), static_cast<char>(word)};
        return bytes;
    }
    static std::string Long(size_t value) { return Words({static_cast<int>(value >> 16), static_cast<int>(value)}); }
    static std::string Zeros(int words) { return std::string(2 * words, '\0'); }
    static std::string Text(const std::u16string& text) {
        std::string bytes;
        for (const char16_t unit : text) bytes += Words({unit});
        return bytes;
    }
};
