#include "speaker.h"

#include <SDL.h>
#include <dlfcn.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <optional>
#include <utility>

#include "endpoints.h"
#include "testing_sound.h"
#include "unicode.h"

namespace win {

namespace {

using namespace std::chrono_literals;
using RealClock = std::chrono::steady_clock;

constexpr int cardBlockFrames = 1024;
// SDL would make a sound server's buffer as long as a block, but a busy machine needs a long one, and a new sound a
// short block. The variable is set before there are threads that might read the environment.
constexpr int serverBlockFrames = 256;
[[maybe_unused]] const int serverBufferIsSet = setenv("PULSE_LATENCY_MSEC", "43", false);
constexpr double gainPerSecond = 0.25;  // with which the volume comes back after a peak
constexpr std::chrono::milliseconds silentBlockTime = 20ms, cardCheckTime = 250ms, longestCatchUp = 100ms,
                                    longestCardBuffer = 70ms, longestClosing = 500ms;

std::mutex openLock;
std::weak_ptr<Speaker> openSpeaker;
std::optional<SoundCard> testCard;

void IgnoreComplaint(const char*, int, const char*, int, const char*, ...) {}

// On a machine without a sound card, ALSA would fill the player's terminal with complaints.
void SilenceAlsa() {
    void* library = dlopen("libasound.so.2", RTLD_LAZY | RTLD_LOCAL);
    if (void* setHandler = library ? dlsym(library, "snd_lib_error_set_handler") : nullptr) {
        reinterpret_cast<int (*)(decltype(&IgnoreComplaint))>(setHandler)(IgnoreComplaint);
    }
}

bool HasServer() { return std::string_view(SDL_GetCurrentAudioDriver()) == "pulseaudio"; }

// SDL's dummy driver would do what the speaker does without a card, but late, and it is slow to close.
bool StartDriver() {
    SilenceAlsa();
    if (!SDL_WasInit(SDL_INIT_AUDIO) && SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return false;
    return std::string_view(SDL_GetCurrentAudioDriver()) != "dummy";
}

// When a card is worth a try: as soon as their number changes, and else ever more seldom, because a try takes time.
class CardSearch {
public:
    bool IsDue() {
        const int before = std::exchange(count_, SDL_GetNumAudioDevices(false));
        if (count_ == 0 || (count_ == before && RealClock::now() < lastTry_ + pause_)) return false;
        pause_ = count_ == before ? std::min(pause_ * 2, longestPause) : shortestPause;
        lastTry_ = RealClock::now();
        return true;
    }

private:
    static constexpr std::chrono::milliseconds shortestPause = 100ms, longestPause = 30s;
    int count_ = SDL_GetNumAudioDevices(false);
    std::chrono::milliseconds pause_ = shortestPause;
    RealClock::time_point lastTry_ = RealClock::now();
};

}  // namespace

std::shared_ptr<Speaker> Speaker::Get() {
    const std::lock_guard guard(openLock);
    auto speaker = openSpeaker.lock();
    if (!speaker) openSpeaker = speaker = std::shared_ptr<Speaker>(new Speaker);
    return speaker;
}

Speaker::Speaker() : card_(testCard.value_or(SoundCard{})), playedByHand_(testCard) {
    if (playedByHand_) return;
    mayHaveCards_ = StartDriver();
    if (mayHaveCards_) OpenCard(true);
    watcher_ = std::thread(&Speaker::Watch, this);
}

Speaker::~Speaker() {
    closing_.Set(true);
    if (watcher_.joinable()) watcher_.join();
    if (!device_) return;
    // SDL drops what hasn't been played when it closes, and the end of the last sound may lie there.
    SDL_PauseAudioDevice(device_, true);
    std::this_thread::sleep_for(longestCardBuffer);
    // With a card that the sound server has suspended, SDL waits here for ever. A paused one calls nobody any more.
    const auto closed = std::make_shared<Signal>();
    std::thread([closed, device = device_] {
        SDL_CloseAudioDevice(device);
        closed->Set(true);
    }).detach();
    closed->Wait(longestClosing / 1ms);
}

SoundCard Speaker::Card() {
    const auto guard = Hold();
    return card_;
}

void Speaker::Add(SoundSource& source) {
    const auto guard = Hold();
    if (!Has(source)) sources_.push_back(&source);
}

void Speaker::Remove(SoundSource& source) {
    const auto guard = Hold();
    std::erase(sources_, &source);
}

bool Speaker::Has(const SoundSource& source) {
    const auto guard = Hold();
    return std::ranges::count(sources_, &source) > 0;
}

void Speaker::Mix(std::span<StereoFrame> block) {
    const auto guard = Hold();
    std::ranges::fill(block, StereoFrame{});
    std::erase_if(sources_, [&](SoundSource* source) { return !source->MixInto(block); });
    LimitPeaks(block);
}

// Cutting a peak off would be heard as a crackle. So the volume goes down as far as the peak needs, and creeps back.
void Speaker::LimitPeaks(std::span<StereoFrame> block) {
    const double recovery = gainPerSecond / card_.rate;
    for (auto& [left, right] : block) {
        const double peak = std::max(std::abs(left), std::abs(right));
        gain_ = std::min(gain_ + recovery, 1.0);
        if (peak * gain_ > 1) gain_ = 1 / peak;
        left = static_cast<float>(left * gain_);
        right = static_cast<float>(right * gain_);
    }
}

bool Speaker::OpenCard(bool atItsOwnRate) {
    const auto fill = [](void* speaker, Uint8* bytes, int size) {
        static_cast<Speaker*>(speaker)->Mix({reinterpret_cast<StereoFrame*>(bytes), size / sizeof(StereoFrame)});
    };
    const SDL_AudioSpec wanted{.freq = card_.rate,
                               .format = AUDIO_F32SYS,
                               .channels = 2,
                               .samples = static_cast<Uint16>(HasServer() ? serverBlockFrames : cardBlockFrames),
                               .callback = fill,
                               .userdata = this};
    SDL_AudioSpec got;
    device_ = SDL_OpenAudioDevice(nullptr, false, &wanted, &got, atItsOwnRate ? SDL_AUDIO_ALLOW_FREQUENCY_CHANGE : 0);
    if (!device_) return false;
    if (atItsOwnRate) card_.rate = got.freq;
    SDL_PauseAudioDevice(device_, false);
    const auto guard = Hold();
    card_.name = u"Default device (" + Utf8ToUtf16(SDL_GetCurrentAudioDriver()) + u")";
    return true;
}

void Speaker::Watch() {
    while (device_ ? KeepCard() : PlayWithoutCard()) TellDefaultDeviceChanged(eRender, eConsole);
    SDL_TLSCleanup();  // frees what SDL keeps for this thread
}

// True when the card has gone, false when the speaker closes.
bool Speaker::KeepCard() {
    while (SDL_GetAudioDeviceStatus(device_) != SDL_AUDIO_STOPPED) {
        if (closing_.Wait(cardCheckTime.count())) return false;
    }
    SDL_CloseAudioDevice(std::exchange(device_, 0));
    const auto guard = Hold();
    card_.name = SoundCard{}.name;
    return true;
}

// True when a card has come, false when the speaker closes.
bool Speaker::PlayWithoutCard() {
    std::vector<StereoFrame> block(card_.rate * silentBlockTime / 1s);
    CardSearch search;
    for (auto due = RealClock::now(); !(mayHaveCards_ && search.IsDue() && OpenCard(false));) {
        const auto now = RealClock::now();
        due = std::max(due + silentBlockTime, now - longestCatchUp);
        if (closing_.Wait(std::max((due - now) / 1ms, int64_t{0}))) return false;
        Mix(block);
    }
    return true;
}

namespace testing {

void SetSoundCard(const SoundCard& card) {
    const std::lock_guard guard(openLock);
    testCard = card;
}

std::vector<StereoFrame> HearSoundCard(int frames) {
    std::vector<StereoFrame> block(frames);
    Speaker::Get()->Mix(block);
    return block;
}

}  // namespace testing

}  // namespace win
