/*
 * Opens the text field by a script command, posts characters to the window and checks the text,
 * the result in \sys[39] and the drawing. The script waits at the command until the field closes,
 * and only then writes its note.
 */
#include "TextInput.h"

#include "Game_System.h"
#include "GlyphCache.h"
#include "QzGraphics.h"
#include "QzSystem.h"
#include "QzWindow.h"
#include "ScriptTest.h"
#include "user.h"

using namespace script;

namespace {

class TextInput : public ScriptTest {
protected:
    void SetUp() override {
        OpenScreen(160, 60);
        SelectDefaultFont();
        gameSystem.textInputX = 40;
        gameSystem.textInputY = 20;
    }
    // A frame for each character.
    static void Type(std::u16string_view characters) {
        for (const char16_t character : characters) {
            win::PostMessageW(qz::GetMainWindowHandle(), win::WM_CHAR, character, 0);
            qz::WaitMilliseconds(100);
            Step();
            // The script has already had its turn in this frame, so it notices a closed field only
            // in the next one. That is why the tests type a space after Enter or Escape.
            UpdateTextInput();
        }
    }
    static void Ask(int length, bool cancelAllowed) {
        Play({line::TextInput{S(1), length, cancelAllowed, "A\\v[0]"}, Note("\\s[1] \\sys[39]")});
        Step();
    }
    static bool DrawsIn(const qz::RECT& area) {
        qz::ClearDrawTarget();
        DrawTextInput();
        return std::ranges::any_of(TakePicture(area).pixels, [](uint32_t pixel) { return pixel & 0xFFFFFF; });
    }
};

TEST_F(TextInput, TakesWhatIsTypedUntilEnterOrEscape) {
    Ask(6, false);
    EXPECT_TRUE(DrawsIn({40, 20, 160, 60}));
    EXPECT_FALSE(DrawsIn({0, 0, 36, 60}));
    // The backspace removes the 0 of "A0". Length counts UTF-8 bytes: A, あ, b and c fill 1 + 3 + 1
    // + 1 = 6, so d replaces c. Escape does nothing here, as cancelling is not allowed.
    Type(u"\bあbcd\x1B");
    EXPECT_TRUE(IsTextInputOpen());
    Type(u"\r ");
    EXPECT_EQ(Notes(), "Aあbd 0") << "in a full field a character replaces the last";
    EXPECT_FALSE(DrawsIn({0, 0, 160, 60}));

    Ask(20, true);
    Type(u"x\x1B ");
    EXPECT_EQ(Notes(), "A0x -1");
}

TEST_F(TextInput, ClosesWithItsEventAndOpensAgainAfterALoad) {
    Ask(20, false);
    Type(u"x");
    const Game_Interpreter saved = ThroughASave(mainInterpreter);
    ResetInterpreter(mainInterpreter);
    UpdateTextInput();
    EXPECT_FALSE(IsTextInputOpen());
    EXPECT_EQ(ReadStringVariable(S(1)), "A0x");

    mainInterpreter = saved;
    Step(2);
    // The reopened field starts from the command's own text "A0" again, not from the "A0x" typed
    // before the load.
    Type(u"y\r ");
    EXPECT_EQ(Notes(), "A0y 0");
}

}  // namespace
