/*
 * Plays tones from looping ring buffers that are rewritten a stretch at a time, ahead of the play
 * position. ProcessBeepBuffers has to be called regularly: it refills a playing buffer that runs
 * short, then carries out volume changes and stops that have waited long enough. A refill goes on
 * where the last one left the tone and the ring.
 */
#include "QzBeep.h"

#include <algorithm>
#include <array>

#include "QzLog.h"
#include "QzSystem.h"

namespace qz {

namespace {

constexpr size_t beepCount = 3;
constexpr PcmFormat beepFormat{.channels = 1, .rate = 44100, .bits = 16};
constexpr int sampleSize = sizeof(int16_t);
constexpr int bufferLength = 22050;
constexpr int refillLength = 5512;
constexpr int changeDelay = 16;  // milliseconds

// Never destroyed: when the process ends without the library's end, the sound thread still looks at them.
auto& beeps = *new std::vector<BeepBuffer>;

// The lead is how many samples are written but not yet played. With the write position at 1000 and
// play at 20000 it is -19000 + 22050 = 3050, at most 5512, so a refill is due. Equal positions
// count as a full ring, not an empty one.
bool NeedsRefill(BeepBuffer& beep) {
    if (beep.buffer.voice->IsPlaying() != 1) return false;
    const int64_t lead = beep.writePosition - GetSoundBufferPosition(beep.buffer) / sampleSize;
    return (lead > 0 ? lead : lead + bufferLength) <= refillLength;
}

// Clears the request as it takes it, so that a change is carried out once.
bool TakeIfDue(std::optional<int>& since) {
    if (!since || MillisecondsBetween(*since, GetMillisecondCount()) < changeDelay) return false;
    since.reset();
    return true;
}

}  // namespace

std::span<BeepBuffer> GetBeepBuffers() { return beeps; }

int CreateBeepBuffers() {
    while (beeps.size() < beepCount) {
        auto buffer = CreateSoundBuffer(beepFormat, AllocWaveDataBlock(bufferLength * sampleSize), false);
        if (!buffer) return AddErrorLogTextUtf16(u"BEEP音用のサウンドバッファの作成に失敗しました\n");
        beeps.push_back({.buffer = std::move(*buffer)});
    }
    return 0;
}

void ReleaseBeepBuffers() { beeps.clear(); }

int RefillBeepBuffer(BeepBuffer& beep) {
    std::array<int16_t, refillLength> samples{};
    for (size_t i = 0; i < samples.size() && !beep.tone.empty(); ++i) {
        // Wraps before the read, so an index left over from a longer tone stays in range. An empty
        // tone leaves the samples silent.
        beep.toneIndex %= beep.tone.size();
        samples[i] = beep.tone[beep.toneIndex++];
    }
    const std::span bytes(reinterpret_cast<const uint8_t*>(samples.data()), sizeof samples);
    if (WriteSoundBuffer(beep.buffer, beep.writePosition * sampleSize, bytes) < 0) {
        return AddErrorLogTextUtf16(u"BEEP音用のサウンドバッファのロックに失敗しました\n");
    }
    // Four stretches make 22048, not 22050, so the fifth write crosses the end and the next
    // position is 5510.
    beep.writePosition = (beep.writePosition + refillLength) % bufferLength;
    return 0;
}

void ProcessBeepBuffers() {
    for (BeepBuffer& beep : beeps) {
        if (NeedsRefill(beep)) RefillBeepBuffer(beep);
        if (TakeIfDue(beep.restoreVolumeSince)) SetSoundBufferVolume(beep.buffer, 0, 0);
        if (TakeIfDue(beep.stopSince)) StopSoundBuffer(beep.buffer);
    }
}

bool AreBeepsInUse() {
    return std::ranges::any_of(beeps, [](BeepBuffer& beep) {
        return beep.restoreVolumeSince || beep.stopSince || beep.buffer.voice->IsPlaying() == 1;
    });
}

}  // namespace qz
