// The queue of the sound effects: those that wait for their frame, and those that play.
#include <algorithm>

#include "QzGraphics.h"
#include "QzSound.h"
#include "ScreenMetrics.h"
#include "SoundRows.h"

namespace {

constexpr int ownChannel = 0;
constexpr int started = -1;

// Further requests are dropped: nobody could tell them apart, and mixing them would bring the game to a halt.
constexpr size_t maxQueuedEffects = 1024;

// Takes the entries that `isOver` picks out of the queue, and gives them.
template <class IsOver>
std::vector<QueuedSoundEffect> TakeEffects(IsOver isOver) {
    std::vector<QueuedSoundEffect> taken;
    std::erase_if(soundManager.seQueue, [&](const QueuedSoundEffect& effect) {
        if (!isOver(effect)) return false;
        taken.push_back(effect);
        return true;
    });
    return taken;
}

void ApplyVolume(const QueuedSoundEffect& effect) {
    SetSoundVolume(effect.handle, std::max(ScaleBySetting(SoundType::Se, effect.volume), 1));
}

void StartDueEffects() {
    auto& queue = soundManager.seQueue;
    for (size_t next = 0; next < queue.size();) {
        QueuedSoundEffect& effect = queue[next++];
        if (effect.delay != 0) continue;
        if (effect.stopRequest) {
            StopSoundEffects(effect.channel);  // takes entries out, this one among them
            next = 0;
        } else {
            qz::PlaySoundHandle(effect.handle, qz::SoundPlayType::Once);
            effect.delay = started;
        }
    }
}

bool HasEnded(const QueuedSoundEffect& effect) {
    return effect.delay == started && qz::CheckSoundHandlePlaying(effect.handle) != 1;
}

// Channel 0 plays the row's own sound and unloads it afterwards. Other channels play a duplicate, and the row's sound
// stays loaded for the next time.
template <class IsOver>
void DropEffects(IsOver isOver) {
    for (const QueuedSoundEffect& effect : TakeEffects(isOver)) {
        if (effect.channel == ownChannel) {
            UnloadSoundHandle(effect.handle);
        } else {
            qz::DeleteGraphHandle(effect.handle);
        }
    }
}

}  // namespace

void QueueSoundEffect(int row, int delay, int channel) {
    constexpr SoundType type = SoundType::Se;
    if (row == noSoundRow && delay <= 0) return StopSoundEffects(channel);
    if (row != noSoundRow && gameSystem.seVolumePercent <= 0) return;
    if (soundManager.seQueue.size() >= maxQueuedEffects) return;
    QueuedSoundEffect effect{.delay = std::max(delay, 0), .channel = channel, .stopRequest = row == noSoundRow};
    if (!effect.stopRequest) {
        LoadSoundFromDb(type, row);
        const int rowHandle = FindRowHandle(type, row);
        effect.handle = channel == ownChannel ? rowHandle : qz::DuplicateSoundHandle(rowHandle);
        if (effect.handle <= 0) return;
        effect.volume = RowPercent(type, row, SoundItem::Volume);
        ApplyVolume(effect);
        SetSoundTempo(effect.handle, FindLoadedSound(rowHandle).baseFrequency, RowNumber(type, row, SoundItem::Tempo));
    }
    soundManager.seQueue.push_back(effect);
}

void StopSoundEffects(int channel) {
    const auto isMeant = [&](const QueuedSoundEffect& effect) {
        return channel == allSoundChannels || effect.channel == channel;
    };
    for (const QueuedSoundEffect& effect : TakeEffects(isMeant)) {
        qz::StopSoundHandle(effect.handle);
        if (effect.channel != ownChannel) qz::DeleteGraphHandle(effect.handle);
    }
}

void RefreshEffectVolumes() { std::ranges::for_each(soundManager.seQueue, ApplyVolume); }

void UpdateSoundEffects() {
    StartDueEffects();
    DropEffects(HasEnded);
    for (QueuedSoundEffect& effect : soundManager.seQueue) {
        if (effect.delay > 0) effect.delay = std::max(effect.delay - FrameUnit(), 0);
    }
}

void DropWaitingEffects() {
    DropEffects([](const QueuedSoundEffect& effect) { return effect.delay > 0 && !effect.stopRequest; });
    for (QueuedSoundEffect& effect : soundManager.seQueue) effect.delay = std::min(effect.delay, 0);
    StartDueEffects();  // now, or a stop would silence those that the loaded game is about to play
}
