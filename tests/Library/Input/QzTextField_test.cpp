#include "InputTest.h"
#include "QzInputString.h"

namespace {

using namespace qz;

class TextFieldTest : public InputTest {
protected:
    static std::string TextOf(int handle) {
        std::string text;
        EXPECT_EQ(CopyKeyInputText(text, handle), 0);
        return text;
    }

    // "|" is the cursor, and "^" the other end of a selection.
    static KeyInputRecord MakeField(std::string_view picture, size_t maximum, KeyInputOptions options) {
        KeyInputRecord field{.maximumLength = maximum, .options = options};
        for (const char16_t unit : NarrowToWide(picture)) {
            if (unit == u'|') field.cursor = field.text.size();
            if (unit == u'^') field.selectionStart = field.text.size();
            if (unit != u'|' && unit != u'^') field.text += unit;
        }
        return field;
    }

    static std::string Show(const KeyInputRecord& field) {
        std::u16string picture = field.text;
        picture.insert(field.cursor, u"|");
        const size_t start = field.selectionStart.value_or(field.cursor);
        if (start != field.cursor) picture.insert(start + (start > field.cursor), u"^");
        return WideToNarrow(picture);
    }
};

TEST_F(TextFieldTest, EditsByItsRules) {
    using namespace editCode;
    constexpr EditModifiers shift{.shift = true}, control{.control = true};
    constexpr KeyInputOptions numbers{.numbersOnly = true}, lines{.multiLine = true};
    const struct {
        const char* before;
        std::u16string keys;
        const char* after;
        EditModifiers modifiers = {};
        size_t maximum = 40;
        KeyInputOptions options = {};
    } cases[] = {
        {"ab|cdef", {right, right, right}, "ab^cde|f", shift},
        {"ab^cde|f", {right}, "abcdef|"},
        {"a😀|b", {left}, "a|😀b"},
        {"a😀|b", {backspace, backspace, backspace}, "|b"},
        {"a|😀b", {del, del, del}, "a|"},
        {"a|bc^d", {backspace}, "a|d"},
        {"a^bc|d", u"😀", "a😀|d"},
        {"ab\ncd|e\nf", {home}, "ab\n|cd^e\nf", shift},
        {"ab\ncd|e\nf", {end}, "ab\ncde|\nf"},
        {"ab\ncd|e\nf", {home}, "|ab\ncde\nf", control},
        {"ab\ncd|e\nf", {end}, "ab\ncde\nf|", control},
        {"😀bc\nd|e", {up, up}, "😀|bc\nde"},
        {"abc|\nd\nefg", {down, down, down}, "abc\nd\ne|fg"},
        {"a|b", {tab, pageUp, pageDown, selectAll, escape}, "a|b"},
        {"a|b", {enter}, "a\n|b", {}, 40, lines},
        // The maximum counts bytes, and a full field loses its end.
        {"ab|", u"é", "abé|", {}, 4},
        {"ab|", u"あ", "aあ|", {}, 4},
        {"|あいう", u"x", "x|あい", {}, 9},
        {"あいう|", u"😀", "あ😀|", {}, 9},
        {"ab|", u"あ", "ab|", {}, 2},
        {"a|", {0xD83D, u'b', 0xDE00}, "ab|"},
        {"|", u"-1-.x.5", "-1.5|", {}, 40, numbers},
        {"1^23|", u"x", "1|", {}, 40, numbers},
        {"|", u"aあb", "ab|", {}, 40, {.singleByteOnly = true}},
        {"|", u"aあé", "あé|", {}, 40, {.doubleByteOnly = true}},
        // The clipboard.
        {"a^あ😀|b", {copy, end, paste}, "aあ😀bあ😀|"},
        {"^ab|c", {cut, end, paste}, "cab|"},
        {"^xy|c", {del, paste, paste}, "xyxy|c", shift},
    };
    for (const auto& c : cases) {
        KeyInputRecord field = MakeField(c.before, c.maximum, c.options);
        for (size_t i = 0; i < c.keys.size(); i += CharacterAt(c.keys, i).size()) {
            EditKeyInput(field, CharacterAt(c.keys, i), c.modifiers);
        }
        EXPECT_EQ(Show(field), c.after) << "from " << c.before;
        EXPECT_EQ(field.status, keyInputStatus::editing);
    }
}

TEST_F(TextFieldTest, PastesTextAndNeverKeysAndCutsOnlyWhatItCouldCopy) {
    SetClipboardText(u"a\r\nb\x1B\x16\x08\nc");
    for (const bool multiLine : {false, true}) {
        KeyInputRecord field = MakeField("|", 20, {.cancelAllowed = true, .multiLine = multiLine});
        EditKeyInput(field, std::u16string{editCode::paste}, {});
        EXPECT_EQ(Show(field), multiLine ? "a\nb\nc|" : "abc|");
    }
    KeyInputRecord field = MakeField("^ab|", 20, {});
    win::testing::FailCall("OpenClipboard");
    EditKeyInput(field, std::u16string{editCode::cut}, {});
    EXPECT_EQ(Show(field), "^ab|");
}

TEST_F(TextFieldTest, KeepsEveryByteOfLongTextsAtItsLimit) {
    const int field = CreateKeyInputHandle(5000);
    ActivateKeyInputHandle(field);
    std::u16string text;
    for (int i = 0; i < 6000; ++i) text += static_cast<char16_t>(u'一' + i);

    SetClipboardText(text.substr(0, 1666));
    player::TapKey(SDL_SCANCODE_V, KMOD_LCTRL);
    player::Type("ab");
    NextFrame();
    EXPECT_EQ(TextOf(field), WideToNarrow(text.substr(0, 1666)) + "ab");

    // A text that is given may have more bytes than the maximum, until the first key.
    ReplaceKeyInputText(field, text);
    EXPECT_EQ(TextOf(field), WideToNarrow(text.substr(0, 5000)));
    player::Type("c");
    NextFrame();
    EXPECT_EQ(TextOf(field), WideToNarrow(text.substr(0, 1666)) + "c");

    ReplaceKeyInputText(field, text.substr(0, 4999) + u"😀");
    EXPECT_EQ(TextOf(field), WideToNarrow(text.substr(0, 4999)));
}

TEST_F(TextFieldTest, WaitsForTheSecondHalfOfAPair) {
    const int field = CreateKeyInputHandle(20);
    ActivateKeyInputHandle(field);
    for (const char16_t unit : std::u16string{0xD83D, 0xDE00, 0xD83D, u'あ', 0xDE00, u'b'}) {
        Send(win::WM_CHAR, unit);
        NextFrame();
    }
    EXPECT_EQ(TextOf(field), "😀あb");

    for (int i = 0; i < 1024; ++i) EXPECT_EQ(PushInputCharacter(u'x'), 0);
    EXPECT_EQ(PushInputCharacter(u'x'), -1);
}

TEST_F(TextFieldTest, TakesKeysOnlyWhileItIsActive) {
    SetImeRequested(true);
    const int field = CreateKeyInputHandle(20, {.cancelAllowed = true});
    EXPECT_FALSE(SDL_IsTextInputActive());
    player::Type("early");
    EXPECT_EQ(ActivateKeyInputHandle(field), 0);
    EXPECT_TRUE(SDL_IsTextInputActive());
    player::Type("ああ");
    player::Type("aa");
    player::SetKey(SDL_SCANCODE_LSHIFT, true);
    player::TapKey(SDL_SCANCODE_LEFT);
    NextFrame();
    player::Type("b");
    player::TapKey(SDL_SCANCODE_RETURN);
    player::Type("late");
    NextFrame();
    EXPECT_EQ(GetKeyInputStatus(field), keyInputStatus::finished);
    EXPECT_EQ(TextOf(field), "ああab");
    EXPECT_FALSE(SDL_IsTextInputActive()) << "the input method would take the game's keys";

    ActivateKeyInputHandle(field);
    EXPECT_EQ(GetKeyInputStatus(field), keyInputStatus::editing);
    player::TapKey(SDL_SCANCODE_ESCAPE);
    NextFrame();
    EXPECT_EQ(GetKeyInputStatus(field), keyInputStatus::cancelled);
    EXPECT_EQ(TextOf(field), "ああab");
}

TEST_F(TextFieldTest, ASingleByteFieldIsTypedWithoutTheInputMethod) {
    const int field = CreateKeyInputHandle(20, {.singleByteOnly = true});
    ActivateKeyInputHandle(field);
    EXPECT_FALSE(WinApi().ImmGetContext(GetMainWindowHandle()));
    player::Compose("か", 1);
    player::Type("aかb");
    NextFrame();
    EXPECT_EQ(TextOf(field), "ab");
}

TEST_F(TextFieldTest, HandlesAreCheckedAndCounted) {
    EXPECT_EQ(CreateKeyInputHandle(0) & CreateKeyInputHandle(-5), -1);
    const int first = CreateKeyInputHandle(4);
    EXPECT_EQ(first, 9 << 26);
    EXPECT_EQ(ReleaseKeyInputHandle(first), 0);
    for (int i = 0; i < 256; ++i) EXPECT_GE(CreateKeyInputHandle(4), 0);
    EXPECT_EQ(CreateKeyInputHandle(4), -1);
    for (const int invalid : {first, 0, first | 256}) {
        EXPECT_EQ(GetKeyInputStatus(invalid) & ActivateKeyInputHandle(invalid) & ReleaseKeyInputHandle(invalid), -1);
    }
    const int alive = first | 1 << 18;
    EXPECT_EQ(GetKeyInputStatus(alive), keyInputStatus::editing);
    TerminateLibrary();
    EXPECT_EQ(GetKeyInputStatus(alive), -1);
}

}  // namespace
