#include "QzSoftSoundPlayer.h"

#include <algorithm>

#include "QzSoftSound.h"
#include "QzSoundOutput.h"
#include "QzSoundSystem.h"
#include "QzWaveFile.h"

namespace qz {

namespace {

// When no more than 1/16 second lies ahead of the cursor, the player fills up to twice as much: the cursor leaps by up
// to 43 ms, and the next look at it is 10 ms away.
constexpr int leastLeadsPerSecond = 16;

// Never destroyed: when the process ends without the library's end, the sound thread still walks it.
auto& softPlayerList = *new std::vector<SoftSoundPlayer*>;

// What has been played is wiped: a cursor that overtakes the writer then finds silence, and writing goes on from there.
bool FollowCursor(SoftSoundPlayer& player) {
    SoundBuffer& buffer = player.buffer;
    const int64_t cursor = GetSoundBufferPosition(buffer);
    if (cursor < 0) return false;
    const int64_t played = std::min((cursor - player.cursor + buffer.size) % buffer.size, player.lead);
    FillSilence(buffer, player.cursor, played);
    player.cursor = cursor % buffer.size;
    player.lead -= played;
    if (player.dataEnd) player.dataEnd = std::max<int64_t>(*player.dataEnd - played, 0);
    player.ranOut = player.dataEnd == 0;
    return true;
}

void Refill(SoftSoundPlayer& player) {
    SoundBuffer& buffer = player.buffer;
    const int blockAlign = buffer.format.BlockAlign();
    const int64_t leastLead = (buffer.format.rate + leastLeadsPerSecond - 1) / leastLeadsPerSecond * blockAlign;
    if (!FollowCursor(player) || player.lead > leastLead) return;
    const int64_t wanted = (2 * leastLead - player.lead) / blockAlign;
    const int64_t frames = std::min(wanted, player.queue.storedBytes / player.format.pcm.BlockAlign());
    if (frames == 0) {
        if (!player.dataEnd) player.dataEnd = player.lead;
        player.lead += wanted * blockAlign;  // the silence is there already
        return;
    }

    // The samples stay in the queue until they have been written.
    std::vector<uint8_t> samples(frames * player.format.pcm.BlockAlign());
    ReadRingBuffer(player.queue, samples.data(), std::ssize(samples), true);
    const auto integers = player.format.isFloat ? FloatsTo16Bits(samples) : std::span(samples);
    if (WriteSoundBuffer(buffer, (player.cursor + player.lead) % buffer.size, integers) < 0) return;
    ReadRingBuffer(player.queue, samples.data(), std::ssize(samples));
    player.lead += frames * blockAlign;
    player.dataEnd.reset();
    player.ranOut = false;
}

}  // namespace

SoftSoundPlayer::~SoftSoundPlayer() { std::erase(softPlayerList, this); }

std::unique_ptr<SoftSoundPlayer> CreateSoftSoundPlayer(const SoftFormat& format) {
    if (!format.pcm.IsPlayable()) return nullptr;
    PcmFormat played = format.pcm;
    if (format.isFloat) played.bits = 16;
    auto buffer = CreateSoundBuffer(played, AllocWaveDataBlock(played.BytesPerSecond()), false);
    if (!buffer || FillSilence(*buffer, 0, buffer->size) < 0) return nullptr;
    // Once its frequency has been set, a voice of the library's mixer gives the position that the mixer reads, and not
    // the one that the device's clock says is being heard.
    SetSoundBufferFrequency(*buffer, 0);

    auto player = std::make_unique<SoftSoundPlayer>();
    player->format = format;
    player->buffer = std::move(*buffer);
    softPlayerList.push_back(player.get());
    return player;
}

int ProcessSoftSoundPlayers() {
    if (!IsSoundOutputOpen()) return -1;
    const LibLockGuard guard(SoftSoundLock());
    for (SoftSoundPlayer* player : softPlayerList) {
        if (player->playing) Refill(*player);
    }
    return 0;
}

bool IsAnySoftSoundPlayerPlaying() {
    const LibLockGuard guard(SoftSoundLock());
    return std::ranges::any_of(softPlayerList, &SoftSoundPlayer::playing);
}

int SuspendResumeSoftPlayers(bool suspend) {
    if (!IsSoundOutputOpen()) return -1;
    const LibLockGuard guard(SoftSoundLock());
    for (SoftSoundPlayer* player : softPlayerList) {
        if (!suspend && !player->playing) player->buffer.suspended = false;
        SuspendResumeSoundBuffer(player->buffer, suspend);
    }
    return 0;
}

}  // namespace qz
