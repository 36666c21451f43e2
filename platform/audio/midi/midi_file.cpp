#include "midi_file.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace win {

namespace {

constexpr uint8_t statusBit = 0x80, systemStart = 0xF0, systemEnd = 0xF7, metaStatus = 0xFF;
constexpr uint8_t endOfTrack = 0x2F, setTempo = 0x51;
constexpr uint32_t standardTempo = 500'000;  // microseconds a beat

constexpr uint8_t kindBits = 0xF0, channelBits = 0x0F;  // of a status

// Reads big-endian numbers. From the first read beyond the end it is damaged, and gives zeros.
class Reader {
public:
    explicit Reader(std::span<const uint8_t> bytes) : rest_(bytes) {}

    bool damaged = false;
    size_t Left() const { return rest_.size(); }
    uint8_t Peek() const { return rest_.empty() ? 0 : rest_.front(); }

    std::span<const uint8_t> Take(size_t size) {
        damaged |= size > Left();
        const auto taken = rest_.first(damaged ? 0 : size);
        rest_ = rest_.subspan(damaged ? Left() : size);
        return taken;
    }

    std::string_view Name() {
        const auto name = Take(4);
        return {reinterpret_cast<const char*>(name.data()), name.size()};
    }

    uint32_t Number(size_t size) {
        uint32_t number = 0;
        for (const uint8_t byte : Take(size)) number = number << 8 | byte;
        return number;
    }

    // Seven bits a byte, in four bytes at most.
    uint32_t Quantity() {
        uint32_t number = 0;
        for (int count = 0; count < 4; ++count) {
            const uint32_t byte = Number(1);
            number = number << 7 | (byte & ~statusBit);
            if (byte < statusBit) return number;
        }
        damaged = true;
        return 0;
    }

private:
    std::span<const uint8_t> rest_;
};

struct TempoChange {
    int64_t tick;
    uint32_t tempo;
};

// What the tracks hold. Until all are read, the times of its song count ticks.
struct Score {
    MidiSong song;
    std::vector<TempoChange> tempos;

    void Add(int64_t tick, uint8_t status, std::span<const uint8_t> data) {
        if (data.size() > MidiEvent::longestData) return;
        MidiEvent event{static_cast<double>(tick), static_cast<MidiKind>(status & kindBits),
                        static_cast<uint8_t>(status & channelBits), static_cast<uint8_t>(data.size())};
        std::ranges::transform(data, event.data, [](uint8_t byte) { return std::min<uint8_t>(byte, statusBit - 1); });
        song.events.push_back(event);
    }
};

size_t DataSizeOf(uint8_t status) {
    const auto kind = static_cast<MidiKind>(status & kindBits);
    return kind == MidiKind::Program || kind == MidiKind::ChannelPressure ? 1 : 2;
}

// True when the track has its mark of the end.
bool ReadTrack(Reader& track, Score& score) {
    int64_t tick = 0;
    uint8_t running = 0;  // the status of the last message to a channel, which the next may leave out
    while (track.Left() > 0 && !track.damaged) {
        tick += track.Quantity();
        score.song.seconds = std::max(score.song.seconds, static_cast<double>(tick));
        const uint8_t status = track.Peek() & statusBit ? track.Number(1) : running;
        if (status == metaStatus) {
            const uint32_t type = track.Number(1);
            Reader body(track.Take(track.Quantity()));
            if (type == endOfTrack) return true;
            if (type == setTempo && body.Left() == 3) score.tempos.push_back({tick, body.Number(3)});
        } else if (status == systemStart || status == systemEnd) {
            const auto body = track.Take(track.Quantity());
            const bool whole = status == systemStart && body.size() > 1 && body.back() == systemEnd;
            if (whole) score.Add(tick, status, body.first(body.size() - 1));
        } else if (status >= statusBit && status < systemStart) {
            running = status;
            score.Add(tick, status, track.Take(DataSizeOf(status)));
        } else {
            track.damaged = true;
        }
    }
    return false;
}

// Some writers forget the mark at the end of a track, and some claim a wrong size for the last one. With both faults
// the file is cut off.
bool ReadTracks(Reader& file, uint32_t count, Score& score) {
    while (count > 0) {
        const bool isTrack = file.Name() == "MTrk";
        const size_t claimed = file.Number(4), size = std::min(claimed, file.Left());
        Reader track(file.Take(size));
        if (file.damaged) return false;
        if (!isTrack) continue;
        const bool marked = ReadTrack(track, score);
        if (track.damaged || (!marked && size < claimed)) return false;
        --count;
    }
    return true;
}

// The division is the ticks of a beat, or else a negative number of frames a second and the ticks of a frame.
bool TicksToSeconds(Score& score, uint32_t division) {
    const bool countsFrames = division & 0x8000;
    const double ticks = countsFrames ? (0x100 - (division >> 8)) * (division & 0xFF) : division;
    if (ticks == 0) return false;
    if (countsFrames) score.tempos.clear();
    std::ranges::stable_sort(score.tempos, {}, &TempoChange::tick);
    std::ranges::stable_sort(score.song.events, {}, &MidiEvent::seconds);

    auto next = score.tempos.begin();
    double lastTick = 0, seconds = 0, tickLength = (countsFrames ? 1 : standardTempo / 1e6) / ticks;
    const auto goTo = [&](double tick) { return seconds += (tick - std::exchange(lastTick, tick)) * tickLength; };
    const auto convert = [&](double& time) {
        for (; next != score.tempos.end() && static_cast<double>(next->tick) <= time; ++next) {
            goTo(static_cast<double>(next->tick));
            tickLength = next->tempo / 1e6 / ticks;
        }
        time = goTo(time);
    };
    for (MidiEvent& event : score.song.events) convert(event.seconds);
    convert(score.song.seconds);
    return true;
}

}  // namespace

std::optional<MidiSong> ReadMidiFile(std::span<const uint8_t> bytes) {
    constexpr size_t riffHeaderSize = 20;
    Reader file(bytes);
    if (Reader(bytes).Name() == "RIFF") file.Take(riffHeaderSize);
    if (file.Name() != "MThd") return std::nullopt;
    Reader header(file.Take(file.Number(4)));
    header.Number(2);  // the format: the tracks of all three are played together
    const uint32_t trackCount = header.Number(2), division = header.Number(2);
    Score score;
    if (header.damaged || trackCount == 0 || !ReadTracks(file, trackCount, score)) return std::nullopt;
    return TicksToSeconds(score, division) ? std::optional(std::move(score.song)) : std::nullopt;
}

}  // namespace win
