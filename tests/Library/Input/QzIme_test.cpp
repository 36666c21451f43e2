/*
 * Plays the part of an input method towards the running library and checks what it makes of
 * compositions, candidate lists and reconversion. Input comes from three sides: simulated player
 * events, window messages sent directly, and system functions or COM objects that the tests
 * replace. Results are read from imeState and from the text of a key input field. Player events
 * take effect during NextFrame, so it has to come before the checks, while sent messages have been
 * handled when Send returns.
 */
#include "QzIme.h"

#include <cstring>

#include "InputTest.h"
#include "QzInputString.h"
#include "msctf.h"

namespace {

using namespace qz;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

class ImeTest : public InputTest {
protected:
    // The library must run before a field can be made. OpensAgainInTheNextWindow calls this a
    // second time after TerminateLibrary, which gives it a new field.
    void SetUp() override {
        InputTest::SetUp();
        field = CreateKeyInputHandle(100);
        ActivateKeyInputHandle(field);
    }
    std::string Text() const { return WideToNarrow(FindKeyInput(field)->text); }

    int field = -1;
};

TEST_F(ImeTest, ComposesConvertsAndCommitsInTheOrderOfTheKeys) {
    const ImeComposition& composition = imeState.composition;
    player::Compose("きょうはいいてんきですね", 12);  // more than the plain event holds
    player::TapKey(SDL_SCANCODE_RETURN);              // is the input method's
    NextFrame();
    EXPECT_TRUE(IsImeOpen());
    EXPECT_EQ(composition.text, u"きょうはいいてんきですね");
    EXPECT_EQ(composition.cursor, 12);

    // The cursor counts characters, while attributes and clauseStarts count UTF-16 units. 𠮷 takes
    // two units, so the clause of two characters at character 2 covers units 3 and 4, and the last
    // clause start is the length, 7.
    player::Compose("𠮷は天気です", 2, 2);
    NextFrame();
    EXPECT_EQ(composition.cursor, 2);
    EXPECT_THAT(composition.attributes, ElementsAre(0, 0, 0, 1, 1, 0, 0));
    EXPECT_THAT(composition.clauseStarts, ElementsAre(0, 3, 5, 7));
    EXPECT_EQ(Text(), "");

    // All of this waits for one NextFrame, so the order of the events decides the result: the
    // Backspace takes す from the text just committed, よ follows, and the Return finishes the
    // field. The cursor and length of 99 lie far behind the end of the composition.
    player::Type("𠮷は天気です");
    player::Compose("", 0);
    player::TapKey(SDL_SCANCODE_BACKSPACE);
    player::Compose("よ", 99, 99);
    player::Type("よ");
    player::TapKey(SDL_SCANCODE_RETURN);
    NextFrame();
    EXPECT_EQ(Text(), "𠮷は天気でよ");
    EXPECT_EQ(composition.text, u"");
    EXPECT_EQ(GetKeyInputStatus(field), keyInputStatus::finished);
}

TEST_F(ImeTest, ACharacterThatEndsASyllableStandsBehindIt) {
    player::Compose("녕", 1);
    NextFrame();
    // The 1 arrives before the syllable that it completes, but must stand behind it in the field.
    player::Type("1");
    player::Type("녕");
    player::Compose("", 0);
    NextFrame();
    EXPECT_EQ(Text(), "녕1");
}

TEST_F(ImeTest, ACompositionThatIsLeftBehindBlocksNoKeys) {
    // Ways to abandon a composition without committing it: the field loses the input, or the
    // window loses the focus and gets it back.
    const std::function<void()> waysOut[] = {
        [&] { ActivateKeyInputHandle(-1); },
        [&] {
            for (const bool focus : {false, true}) {
                player::SetFocus(focus);
                NextFrame();
            }
        },
    };
    for (const auto& leave : waysOut) {
        player::Compose("あ", 1);
        NextFrame(50);
        EXPECT_TRUE(IsImeComposing());
        leave();
        ActivateKeyInputHandle(field);
        // Were the old composition still counted as open, this Return would be left to the input
        // method and the field would not finish.
        player::TapKey(SDL_SCANCODE_RETURN);
        NextFrame();
        EXPECT_EQ(GetKeyInputStatus(field), keyInputStatus::finished);
        ActivateKeyInputHandle(field);
    }
}

TEST_F(ImeTest, OpensAgainInTheNextWindow) {
    for (int start = 0; start < 2; ++start) {
        player::Compose("あ", 1);
        NextFrame();
        EXPECT_TRUE(IsImeOpen());
        TerminateLibrary();
        SetUp();
    }
}

TEST_F(ImeTest, ReadsCandidatesOnlyInsideTheirBlock) {
    static struct {
        win::CANDIDATELIST header{.dwCount = 3, .dwSelection = 1};
        // Offsets count from the start of the block: 24 bytes of header and 12 of offsets put the
        // texts at 36. 京 at 42 ends with the block at 44 and has no terminating zero, so reading
        // must stop there. The third offset lies outside and gives an empty text.
        win::DWORD offsets[3] = {36, 42, 0xFFFFFFFE};
        char16_t texts[4] = {u'今', u'日', 0, u'京'};
    } block;
    static bool readable = true;
    // Without a list the call only reports the size; with one it fills the list. When `readable`
    // is false the size is still reported but the filling fails.
    winApiTable.ImmGetCandidateListW = [](win::HIMC, win::DWORD, win::CANDIDATELIST* list, win::DWORD) -> win::DWORD {
        if (list) std::memcpy(static_cast<void*>(list), &block, sizeof block);
        return list && !readable ? 0 : sizeof block;
    };
    Send(win::WM_IME_NOTIFY, win::IMN_OPENCANDIDATE);
    EXPECT_THAT(imeState.candidates.value().texts, ElementsAre(u"今日", u"京", u""));
    EXPECT_EQ(imeState.candidates->selection, 1u);
    player::Compose("きょう", 2);  // the cursor moves
    NextFrame();
    EXPECT_FALSE(imeState.candidates);

    // The count is limited to the offsets that fit in the block: (44 - 24) / 4 = 5.
    block.header.dwCount = 0xFFFFFFFF;
    Send(win::WM_IME_NOTIFY, win::IMN_CHANGECANDIDATE);
    EXPECT_EQ(imeState.candidates.value().texts.size(), 5u);
    readable = false;
    Send(win::WM_IME_NOTIFY, win::IMN_CHANGECANDIDATE);
    EXPECT_FALSE(imeState.candidates);
    EXPECT_THAT(Log(), HasSubstr("漢字変換候補の取得に失敗しました  BufSize:44"));
}

TEST_F(ImeTest, GivesUpWhatIsReconverted) {
    static struct {
        // 32 bytes of header and 12 of text, just enough for five characters and their terminating
        // zero.
        win::RECONVERTSTRING header{.dwSize = 44};
        char16_t text[6];
    } request;
    const auto ask = [] {
        Send(win::WM_IME_REQUEST, win::IMR_RECONVERTSTRING, reinterpret_cast<win::LPARAM>(&request));
    };
    ReplaceKeyInputText(field, u"今日は晴れ");
    // Without a block the request only asks for the size needed.
    EXPECT_EQ(Send(win::WM_IME_REQUEST, win::IMR_RECONVERTSTRING), 44);
    ask();
    EXPECT_EQ(request.text, std::u16string(u"今日は晴れ"));
    EXPECT_EQ(Text(), "今日は晴れ") << "it was refused";

    winApiTable.ImmSetCompositionStringW = [](win::HIMC, win::DWORD, void*, win::DWORD, void*,
                                              win::DWORD) -> win::BOOL {
        // The input method may move the range. The offset is in bytes, so 6 skips three
        // characters, and the length of 1000 is cut at the end of the text: 晴れ leaves the field.
        request.header.dwCompStrOffset = 6;
        request.header.dwCompStrLen = 1000;
        return true;
    };
    ask();
    EXPECT_EQ(Text(), "今日は");
    SelectKeyInputRange(*FindKeyInput(field), {0, 2});
    // With a selection only that part is handed over. The comparison reads up to the first zero,
    // so the shorter text needs its own terminator over the longer one from before.
    ask();
    EXPECT_EQ(request.text, std::u16string(u"今日"));
    EXPECT_EQ(Text(), "は");
}

struct TsfCandidates : TestObject<win::ITfCandidateListUIElement> {
    win::HRESULT GetCount(win::UINT* count) override { return *count = 2, win::S_OK; }
    win::HRESULT GetSelection(win::UINT* index) override { return *index = selection, win::S_OK; }
    win::HRESULT GetString(win::UINT index, win::BSTR* text) override {
        // Only the first of the two candidates can be read; the second has to become an empty text
        // instead of spoiling the list.
        if (index > 0) return win::E_FAIL;
        *text = win::SysAllocString(u"京");
        return win::S_OK;
    }
    win::UINT selection = 0;
};

// Element 1 is a list of candidates, and element 2 something else.
struct TsfElements : TestObject<win::ITfUIElementMgr> {
    win::HRESULT GetUIElement(win::DWORD id, win::IUnknown** out) override {
        return id == 1 ? candidates.HandOut(out) : id == 2 ? other.HandOut(out) : win::E_FAIL;
    }
    TsfCandidates candidates;
    TestObject<win::IUnknown> other;
};

struct TsfSource : TestObject<win::ITfSource> {
    win::HRESULT AdviseSink(const GUID& id, win::IUnknown* object, win::DWORD* cookie) override {
        *cookie = 7;
        // QueryInterface adds a reference to the sink, which UnadviseSink gives back.
        return object->QueryInterface(id, reinterpret_cast<void**>(&sink));
    }
    win::HRESULT UnadviseSink(win::DWORD cookie) override {
        if (cookie == 7) std::exchange(sink, nullptr)->Release();
        return win::S_OK;
    }
    win::ITfUIElementSink* sink = nullptr;
};

struct TsfManager : TestObject<win::ITfThreadMgrEx> {
    win::HRESULT ActivateEx(win::DWORD*, win::DWORD) override { return active = true, win::S_OK; }
    win::HRESULT Deactivate() override { return active = false, win::S_OK; }
    bool active = false;
};

// Uses LibraryTest directly, because the manager must be supplied before the library starts.
TEST_F(LibraryTest, TakesCandidatesFromTheTextServices) {
    static TsfManager manager;
    static TsfSource source;
    static TsfElements elements;
    elements.candidates.parts = {{win::IID_ITfCandidateListUIElement, &elements.candidates}};
    SupplyObject(win::CLSID_TF_ThreadMgr, manager);
    ASSERT_EQ(InitializeLibrary(), 0);
    EXPECT_FALSE(AreTextServicesRunning() || manager.active || manager.holders) << "the manager has no source";

    // With both interfaces present a second start succeeds, after the first had to give back all
    // it held.
    manager.parts = {{win::IID_ITfSource, &source}, {win::IID_ITfUIElementMgr, &elements}};
    StartTextServices();
    ASSERT_TRUE(source.sink);
    win::BOOL show = true;
    EXPECT_EQ(source.sink->BeginUIElement(3, &show), win::E_INVALIDARG);
    EXPECT_EQ(source.sink->BeginUIElement(2, &show), win::S_OK);
    EXPECT_FALSE(show || imeState.candidates);
    // Begun twice, so the candidates must outlast the first end and go with the second. The new
    // selection is picked up by the update.
    source.sink->BeginUIElement(1, &show);
    source.sink->BeginUIElement(1, &show);
    elements.candidates.selection = 1;
    source.sink->UpdateUIElement(1);
    source.sink->EndUIElement(1);
    EXPECT_THAT(imeState.candidates.value().texts, ElementsAre(u"京", u""));
    EXPECT_EQ(imeState.candidates->selection, 1u);
    source.sink->EndUIElement(1);
    EXPECT_FALSE(imeState.candidates);

    TerminateLibrary();
    EXPECT_FALSE(source.sink || manager.active);
    // Joined by OR, the counts give 0 only if each of them is 0, so a reference kept or released
    // too often is noticed.
    EXPECT_EQ(manager.holders | source.holders | elements.holders | elements.candidates.holders, 0);
}

}  // namespace
