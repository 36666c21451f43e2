// Reads an expanded text as far as it is revealed, and hands what it finds to the pen.

#include <algorithm>

#include "DataVersions.h"
#include "Game_System.h"
#include "GraphicCache.h"
#include "Icons.h"
#include "Numbers.h"
#include "TextPen.h"

namespace {

constexpr int framesOfAPause = 16;
constexpr int rubyHeadStart = 3;  // display units by which a base is revealed early

class TextReader {
public:
    TextReader(Game_TextObject& text, TextPass pass, const TextCanvas& canvas)
        : text_(text), bytes_(text.preparedText), timed_(pass != TextPass::Layout), pen_(text, pass, canvas) {
        text_.escapeByteCount = 0;
    }

    // False when it has stopped before the end.
    bool ReadAll() {
        while (!AtEnd() && !(timed_ && text_.pauseFrames > 0 && text_.pausePosition <= position_)) {
            const std::string_view character = TakeCharacter();
            text_.escapeByteCount += std::max(static_cast<int>(character.size()) - 2, 0);
            if (instant_) RevealUpTo(position_ - text_.escapeByteCount);
            if (timed_ && position_ > RevealedBytes()) return false;
            if (timed_ && text_.keyWait && text_.keyWaitPosition < position_) return false;

            if (character[0] == escapeLead) {
                Handle(TakeRestOfEscape());
            } else if (character[0] == '\n') {
                pen_.BreakLine();
            } else if (character[0] != '\r') {
                pen_.PutCharacter(character);
            }
        }
        return AtEnd() && !endsInRuby_;
    }

private:
    bool AtEnd() const { return position_ >= std::ssize(bytes_); }
    void Stop() { position_ = static_cast<int>(bytes_.size()); }
    int64_t RevealedBytes() const { return int64_t{TruncateToInt(text_.shownCount)} + text_.escapeByteCount; }

    void RevealUpTo(int units) {
        if (timed_) text_.shownCount = std::max<double>(text_.shownCount, units);
    }

    // Of an escape only its lead.
    std::string_view TakeCharacter() {
        const std::string_view rest = bytes_.substr(position_);
        const size_t size = rest[0] == escapeLead ? 1 : SizeOfFirstElement(rest);
        position_ += static_cast<int>(size);
        return rest.substr(0, size);
    }

    // A damaged escape ends the text.
    Escape TakeRestOfEscape() {
        const int lead = position_ - 1;
        const Escape damaged{.size = static_cast<int>(bytes_.size()) - lead};
        const Escape escape = ReadEscape(bytes_.substr(lead)).value_or(damaged);
        position_ = lead + escape.size;
        text_.escapeByteCount += escape.size;
        return escape;
    }

    std::string_view TakeUpToBracket() {
        const std::string_view rest = bytes_.substr(position_);
        const std::string_view argument = rest.substr(0, FindOutsideEscapes(rest, ']'));
        position_ += static_cast<int>(std::min(argument.size() + 1, rest.size()));
        return argument;
    }

    void Handle(const Escape& escape) {
        using enum EscapeCode;
        switch (escape.code) {
            case Backslash:
                return pen_.PutCharacter("\\");
            case Ruby:
                return ReadRuby();
            case Icon:
            case SharpIcon:
                return PutIcon(escape.value, escape.code == SharpIcon);
            case Image:
            case SharpImage:
                return PutImage(RevertArglessEscapes(TakeUpToBracket()), escape.code == SharpImage);
            default:
                if (timed_) HandleTiming(escape);
                return pen_.Apply(escape);
        }
    }

    // Every frame reads the text from its start, so a code that waits remembers that it has had its turn. A text that
    // appears at once never waits.
    void HandleTiming(const Escape& escape) {
        using enum EscapeCode;
        if (escape.code == InstantOn || escape.code == InstantOff) {
            instant_ = escape.code == InstantOn;
        } else if (escape.code == Speed) {
            const bool asksForDefault = escape.value == defaultSpeedArgument || escape.value == 0;
            text_.speed = std::max(asksForDefault ? gameSystem.pictureTextSpeed : escape.value, 1);
        } else if (escape.code == Pause && !text_.instant && text_.pausePosition < position_) {
            text_.pauseFrames = framesOfAPause;
            text_.pausePosition = position_;
        } else if (escape.code == KeyWait && !text_.instant && text_.keyWaitPosition < position_) {
            text_.keyWait = true;
            text_.keyWaitPosition = position_;
        } else if (escape.code == AutoClose) {
            text_.autoClose = true;
        }
    }

    void PutIcon(int number, bool sharp) {
        if (const auto icon = FindIcon(number)) pen_.PutImage({icon->graph, 0, 0, icon->width, icon->height}, sharp);
    }

    void PutImage(const std::string& name, bool sharp) {
        const InlineImageName parts(name);
        const std::string file(parts.file);
        if (file.empty() || std::ranges::count(text_.missingImages, file) != 0) return;
        if (!LoadGraphic(file)) return text_.missingImages.push_back(file);
        if (const auto image = parts.PartOf(CachedGraphicAt(FindCachedGraphic(file)).Graph()))
            pen_.PutImage(*image, sharp);
    }

    // Every byte of a base is a display unit, the ruby text is none. Old data show a group whole and wait afterwards.
    void ReadRuby() {
        const bool revealsBase = GameDataHas(dataVersion::revealedRuby);
        if (revealsBase) text_.escapeByteCount += rubyHeadStart;
        const TextPen::RubyGroup group = pen_.BeginRuby();
        const int baseStart = position_;
        const bool hasRubyText = ReadRubyBase(timed_ && revealsBase && !instant_);
        const int rubyStart = position_;
        pen_.EndRuby(group, hasRubyText ? PlainTextOf(TakeUpToBracket()) : std::string());

        if (!hasRubyText) {
            Stop();
        } else if (revealsBase) {
            text_.escapeByteCount += position_ - rubyStart;
        } else {
            RevealUpTo(position_ - (rubyStart - baseStart));
            text_.escapeByteCount -= rubyStart - baseStart;
        }
    }

    // False when the text, or what is revealed of it, ends before the comma.
    bool ReadRubyBase(bool onlyRevealed) {
        while (!AtEnd()) {
            const std::string_view character = TakeCharacter();
            endsInRuby_ = onlyRevealed && position_ >= RevealedBytes();
            if (endsInRuby_) return false;
            if (character == ",") return true;
            if (character[0] != escapeLead) {
                pen_.PutBaseCharacter(character[0] == '\0' ? "\\" : character);
            } else if (const Escape escape = TakeRestOfEscape(); escape.code == EscapeCode::Backslash) {
                pen_.PutBaseCharacter("\\");
            } else {
                pen_.Apply(escape);
            }
        }
        return false;
    }

    Game_TextObject& text_;
    const std::string_view bytes_;
    const bool timed_;  // the pass ends where the revealed text does, and obeys the codes that wait
    TextPen pen_;
    int position_ = 0;
    bool instant_ = false;     // between the codes that make it so
    bool endsInRuby_ = false;  // only a part of a ruby's base is revealed
};

void LayOut(Game_TextObject& text) {
    text.ForgetLayout();
    text.laidOutFontSize = gameSystem.fontSize;
    TextReader(text, TextPass::Layout, {}).ReadAll();
}

}  // namespace

void RenderText(Game_TextObject& text, TextPass pass, double angle, double scaleX, double scaleY) {
    if (text.sourceText != text.preparedText) PrepareTextObject(text);
    if (text.preparedText.empty()) return;
    if (text.paletteDirty) LoadPalette(text);
    if (pass == TextPass::Layout || text.HasOldLayout()) LayOut(text);
    if (pass == TextPass::Layout) return;

    const int magnification = glyphCache.renderScale / 100;
    const TextCanvas canvas{.originX = text.originX,
                            .originY = text.originY,
                            .angle = GameDataHas(dataVersion::turnedTexts) ? angle : 0,
                            .scaleX = scaleX * magnification,
                            .scaleY = scaleY * magnification};
    text.readToEnd = TextReader(text, pass, canvas).ReadAll();
}
