#include <gmock/gmock.h>

#include "LibraryTest.h"
#include "QzCubismCore.h"
#include "QzGraphicsScreen.h"
#include "QzGraphicsTypes.h"
#include "QzLive2DCubism4.h"

namespace {

using namespace qz;
using testing::HasSubstr;

class Live2DTest : public LibraryTest {
protected:
    Live2DTest() {
        // The start has to find these functions but must not call them, so each one fails the test
        // when it runs. The plus sign turns the lambda into a plain function pointer.
        for (const auto& entry : cubismEntryPoints)
            exports.emplace_back(
                entry.name, +[] { FAIL() << "called"; });
        // Set once the list is complete, because a growing vector moves its elements.
        core.exports = exports;
    }
    // Runs before the members are destroyed, so the simulated system lets go of the table while it
    // still exists.
    ~Live2DTest() override { win::testing::Reset(); }

    // As if a device of this API drew.
    static int StartOn(GraphicsApi api) {
        // The API is put back before the result is returned, so that later calls see the device
        // that is really there.
        const GraphicsApi real = std::exchange(graphicsSystem.api, api);
        const int result = InitializeLive2D();
        graphicsSystem.api = real;
        return result;
    }

    std::vector<win::Export> exports;
    win::ExportTable core{"live2dcubismcore.dll"};
};

TEST_F(Live2DTest, AStartThatFailsIsUndoneAndSaysWhy) {
    const std::string loaded = "Live2DCubismCore.dll の読み込みに成功しました\r\n";
    // The order of the fields matters, as the loop below takes them apart by position. A missing
    // DLL is passed over in silence, but one that was asked for by its path is reported. The last
    // case lacks two functions and still expects a single error line, because the start gives up
    // at the first one it misses.
    const struct {
        bool hasCore;
        std::vector<const char*> lacks;
        std::u16string path;
        GraphicsApi api;
        std::vector<std::string> lines;
    } cases[] = {
        {false, {}, u"", GraphicsApi::Direct3D11, {}},
        {true, {}, u"Other.dll", GraphicsApi::Direct3D11, {"Live2DCubismCore.dll の読み込みに失敗しました\r\n"}},
        {true, {}, u"", GraphicsApi::Software, {loaded}},
        {true,
         {"csmGetMocVersion"},
         u"",
         GraphicsApi::Direct3D9,
         {loaded, "Error : Live2D API _csmGetMocVersion@8\t\t\t\tを取得できませんでした\r\n"}},
        {true,
         {"csmGetLatestMocVersion", "csmGetVersion"},
         u"",
         GraphicsApi::Direct3D11,
         {loaded, "Error : Live2D API _csmGetVersion@0\t\t\t\t\tを取得できませんでした\r\n"}},
    };
    ASSERT_EQ(InitializeLibrary(), 0);
    for (const auto& [hasCore, lacks, path, api, lines] : cases) {
        // Drops the module and the hidden functions of the case before.
        win::testing::Reset();
        if (hasCore) win::testing::AddModule(core);
        std::ranges::for_each(lacks, win::testing::HideFunction);
        cubismCore.path = path;
        // The log keeps growing over the cases, so only what this start adds is compared.
        const size_t before = Read("Log.txt").size();
        EXPECT_EQ(StartOn(api), -1);

        const std::string log = Read("Log.txt").substr(before);
        // The number of lines is checked too, or an unexpected message would go unnoticed.
        EXPECT_EQ(std::ranges::count(log, '\n'), std::ssize(lines)) << log;
        for (const std::string& line : lines) EXPECT_THAT(log, HasSubstr(line));
        EXPECT_FALSE(IsHandleTypeRegistered(HandleType::Live2DModel) || cubismCore.module || GetJsonStatics());
        // Ending after a failed start must be harmless, as there is nothing left to undo.
        EXPECT_EQ(TerminateLive2D(), 0);
    }
}

TEST_F(Live2DTest, KeepsItsPiecesFromItsStartToTheLibrarysEnd) {
    // Raises a counter while it lives, which shows when its owner destroys it.
    struct Counted : CubismObject {
        explicit Counted(int& alive) : alive(++alive) {}
        ~Counted() override { --alive; }
        int& alive;
    };
    win::testing::AddModule(core);
    // Going to the other API and back shows that an end leaves nothing that would disturb the next
    // start.
    for (const GraphicsApi api : {GraphicsApi::Direct3D11, GraphicsApi::Direct3D9, GraphicsApi::Direct3D11}) {
        ASSERT_EQ(InitializeLibrary(), 0);
        EXPECT_THAT(Read("Log.txt"), HasSubstr("Live2DCubismCore.dll")) << "the library's start has tried";
        ASSERT_EQ(StartOn(api), 0);
        EXPECT_FALSE(live2DSystem.shaders->Find("copy.pso").empty());

        int alive = 0;
        live2DSystem.sharedByRenderers = std::make_unique<Counted>(alive);
        const int model = NewHandle(HandleType::Live2DModel);
        FindHandleRecord<Live2DModel>(model)->model = std::make_unique<Counted>(alive);
        // A second start succeeds without replacing anything, so both objects survive it.
        EXPECT_EQ(InitializeLive2D(), 0);
        EXPECT_EQ(alive, 2);
        // One of the two objects goes with the screen change, the other has to wait for the end of
        // the library.
        EXPECT_EQ(ChangeScreenMode({.force = true}), 0);
        EXPECT_EQ(alive, 1);
        TerminateLibrary();
        EXPECT_EQ(alive, 0);
        EXPECT_FALSE(cubismCore.module);
        EXPECT_THAT(Read("Log.txt"), HasSubstr("Alloc num:0\r\n"));
    }
}

TEST(CubismString, HashesAndConvertsItsText) {
    // The hash runs from the last byte to the first, multiplying by 31: "ab" gives 98 * 31 + 97 =
    // 3135. Bytes are signed, so C3 A9 gives -87 * 31 - 61 = -2758. A result of -1 is replaced by
    // -2, as "\xFF" shows.
    const std::pair<const char*, int32_t> hashes[] = {{"", 0}, {"ab", 3135}, {"\xC3\xA9", -2758}, {"\xFF", -2}};
    for (const auto& [text, hash] : hashes) EXPECT_EQ(Q_csmString(text).GetHash(), hash) << text;

    SetCharCode(charCode::shiftJis);
    const std::string tail(70, 'x');
    Q_csmString text("a表" + tail);
    EXPECT_EQ(text.GetTextInCharCode(), "a\x95\x5C" + tail);
    const Q_csmString copy = text;
    // The new text lies inside the old one, so it must be read before the old buffer is
    // overwritten or freed. The three bytes from offset 1 are the UTF-8 form of the kanji.
    text.AssignText(std::string_view(text.GetText()).substr(1, 3));
    // The text was already converted once above, so a conversion kept from then would be out of
    // date here.
    EXPECT_STREQ(text.GetTextInCharCode(), "\x95\x5C");
    EXPECT_EQ(std::u16string(text.GetTextWide()), u"表");
    EXPECT_TRUE(copy.EqualsText("a表" + tail) && !copy.EqualsText("a表") && copy != text);
    text.Clear();
    EXPECT_EQ(text, Q_csmString(""));
    EXPECT_EQ(*text.GetTextWide(), 0);
}

TEST(CubismJson, AnswersQuestionsOfAnotherKindWithDefaultsAndTheErrorValue) {
    Q_JsonString word("word");
    // There is no error value to hand out before the framework starts, hence the null pointer.
    EXPECT_EQ(word.ValueAt(0), nullptr) << "not started";
    StartCubismFramework();
    // Binds by position to the fields of the statics, so their order matters.
    auto& [yes, no, error, null] = *GetJsonStatics();
    EXPECT_STREQ(yes.AsRawText(), "true");
    EXPECT_STREQ(no.AsTextInCharCode(), "false");
    EXPECT_EQ(std::u16string(null.AsTextWide()), u"Q_JsonNullValue");
    EXPECT_TRUE(yes.ToBoolean(false) && !no.ToBoolean(true) && yes.Equals(true) && !yes.Equals(1) && yes.IsBool());
    // Null has no value of its own and gives back the default it is passed.
    EXPECT_TRUE(null.IsNull() && null.ToInt(5) == 5 && null.ToFloat(2) == 2 && null.ToBoolean(true));
    EXPECT_TRUE(word.Equals("word") && word.Equals(Q_csmString("word")) && !word.Equals("wore") && !yes.Equals("true"));
    for (Q_JsonValue* value : std::initializer_list<Q_JsonValue*>{&yes, &error, &null, &word}) {
        EXPECT_FALSE(value->IsFloat() || value->IsArray() || value->IsMap() || value->Equals(0.f));
        EXPECT_FALSE(value->GetSize() || value->GetVector(nullptr) || value->GetMap(nullptr) ||
                     value->GetKeys().size());
        EXPECT_EQ(value->IsStatic(), value != &word);
        EXPECT_EQ(value->IsError(), value == &error);
        EXPECT_EQ(value->IsString(), value == &error || value == &word);
    }

    // Only the error value takes a message. Here the text is ignored and the error keeps its first
    // wording.
    EXPECT_STREQ(word.SetErrorMessage("unheard")->AsRawText(), "ERROR");
    EXPECT_EQ(yes.ValueForKey(Q_csmString("key")), &error);
    EXPECT_STREQ(error.AsRawText(), "Q_JsonError:type mismatch");
    // Starting again brings fresh statics, so the message set above is gone. They are fetched anew
    // instead of through the old references.
    StartCubismFramework();
    EXPECT_STREQ(GetJsonStatics()->errorValue.AsRawText(), "ERROR");
    ReleaseJsonStatics();
    EXPECT_EQ(word.ValueForKey("key"), nullptr);
}

}  // namespace
