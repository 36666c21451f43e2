#include "synthesizer.h"

#include <dlfcn.h>
#include <fluidsynth.h>
#include <unistd.h>

#include <algorithm>

namespace win {

namespace {

// The smallest first: it loads fastest.
constexpr const char* soundFonts[] = {"/usr/share/sounds/sf2/TimGM6mb.sf2", "/usr/share/sounds/sf2/default-GM.sf2",
                                      "/usr/share/soundfonts/default.sf2"};

constexpr double gain = 0.5;  // leaves room for a full orchestra
constexpr int highestRate = 96000;
constexpr int deviceId = 0x10;  // that songs name in their system exclusive messages
constexpr int allChannels = -1;
constexpr int drumBank = 128;
constexpr int resetControllers = 121;

#define FLUID_FUNCTIONS(X)            \
    X(delete_fluid_settings)          \
    X(delete_fluid_synth)             \
    X(fluid_audio_driver_register)    \
    X(fluid_preset_get_banknum)       \
    X(fluid_set_log_function)         \
    X(fluid_settings_setint)          \
    X(fluid_settings_setnum)          \
    X(fluid_synth_all_notes_off)      \
    X(fluid_synth_all_sounds_off)     \
    X(fluid_synth_cc)                 \
    X(fluid_synth_channel_pressure)   \
    X(fluid_synth_get_channel_preset) \
    X(fluid_synth_key_pressure)       \
    X(fluid_synth_noteoff)            \
    X(fluid_synth_noteon)             \
    X(fluid_synth_pitch_bend)         \
    X(fluid_synth_program_change)     \
    X(fluid_synth_sfload)             \
    X(fluid_synth_sysex)              \
    X(fluid_synth_system_reset)       \
    X(fluid_synth_write_float)        \
    X(new_fluid_settings)             \
    X(new_fluid_synth)

// The program is not linked with the library: that would slow down every start.
#define DECLARE(name) decltype(&::name) name = nullptr;
struct {
    FLUID_FUNCTIONS(DECLARE)
    void (*omp_set_num_threads)(int) = nullptr;  // only where it was built with OpenMP
} fluid;

bool LoadFluidSynth() {
    void* library = dlopen("libfluidsynth.so.3", RTLD_LAZY | RTLD_LOCAL);
#define FIND(name) &&(fluid.name = reinterpret_cast<decltype(&::name)>(dlsym(library, #name)))
    if (!(library FLUID_FUNCTIONS(FIND))) return false;
    fluid.omp_set_num_threads = reinterpret_cast<void (*)(int)>(dlsym(library, "omp_set_num_threads"));
    for (int level = 0; level < LAST_LOG_LEVEL; ++level) fluid.fluid_set_log_function(level, nullptr, nullptr);
    const char* noDrivers[] = {nullptr};  // else it would look at every sound card
    fluid.fluid_audio_driver_register(noDrivers);
    return true;
}

const char* FindSoundFont() {
    for (const char* path : soundFonts) {
        if (access(path, R_OK) == 0) return path;
    }
    return nullptr;
}

}  // namespace

bool Synthesizer::HasSoundFont() { return FindSoundFont() != nullptr; }

std::unique_ptr<Synthesizer> Synthesizer::Load(int rate) {
    static const bool loaded = LoadFluidSynth();
    const char* soundFont = FindSoundFont();
    if (!loaded || !soundFont) return nullptr;
    // Unasked, it keeps every processor busy while it reads the samples.
    if (fluid.omp_set_num_threads) fluid.omp_set_num_threads(1);
    std::unique_ptr<Synthesizer> made(new Synthesizer);
    fluid_settings_t* settings = made->settings_ = fluid.new_fluid_settings();
    if (!settings) return nullptr;
    const int ownRate = std::min(rate, highestRate);
    made->step_ = StepBetween(ownRate, rate);
    fluid.fluid_settings_setnum(settings, "synth.sample-rate", ownRate);
    fluid.fluid_settings_setnum(settings, "synth.gain", gain);
    fluid.fluid_settings_setint(settings, "synth.device-id", deviceId);
    fluid.fluid_settings_setint(settings, "synth.lock-memory", false);
    fluid.fluid_settings_setint(settings, "synth.threadsafe-api", false);
    made->synth_ = fluid.new_fluid_synth(settings);
    if (!made->synth_ || fluid.fluid_synth_sfload(made->synth_, soundFont, true) == FLUID_FAILED) return nullptr;
    return made;
}

Synthesizer::~Synthesizer() {
    if (synth_) fluid.delete_fluid_synth(synth_);
    if (settings_) fluid.delete_fluid_settings(settings_);
}

// A voice is gone only once it has been rendered again. Until then the reset would bring it back, to die away.
void Synthesizer::Reset() {
    StereoFrame unheard[128];
    fluid.fluid_synth_all_sounds_off(synth_, allChannels);
    Render(unheard);
    fluid.fluid_synth_system_reset(synth_);
}

void Synthesizer::ReleaseKeys() {
    for (int channel = 0; channel < channelCount; ++channel) {
        fluid.fluid_synth_cc(synth_, channel, resetControllers, 0);
        fluid.fluid_synth_all_notes_off(synth_, channel);
    }
}

void Synthesizer::Send(const MidiEvent& event, int keyShift) {
    const int channel = event.channel, first = event.data[0], second = event.data[1];
    switch (event.kind) {
        case MidiKind::NoteOff:
            return Strike(channel, first, 0, keyShift);
        case MidiKind::NoteOn:
            return Strike(channel, first, second, keyShift);
        case MidiKind::KeyPressure:
            fluid.fluid_synth_key_pressure(synth_, channel, struckKeys_[channel][first], second);
            break;
        case MidiKind::Control:
            fluid.fluid_synth_cc(synth_, channel, first, second);
            break;
        case MidiKind::Program:
            fluid.fluid_synth_program_change(synth_, channel, first);
            break;
        case MidiKind::ChannelPressure:
            fluid.fluid_synth_channel_pressure(synth_, channel, first);
            break;
        case MidiKind::PitchBend:
            fluid.fluid_synth_pitch_bend(synth_, channel, second << 7 | first);
            break;
        case MidiKind::System:
            fluid.fluid_synth_sysex(synth_, reinterpret_cast<const char*>(event.data), event.size, nullptr, nullptr,
                                    nullptr, false);
            break;
    }
}

// A song can turn any channel into drums. The synthesizer ignores a key that was shifted off the keyboard.
void Synthesizer::Strike(int channel, int key, int velocity, int keyShift) {
    int& struck = struckKeys_[channel][key];
    if (velocity == 0) {
        fluid.fluid_synth_noteoff(synth_, channel, struck);
        return;
    }
    fluid_preset_t* instrument = fluid.fluid_synth_get_channel_preset(synth_, channel);
    struck = instrument && fluid.fluid_preset_get_banknum(instrument) == drumBank ? key : key + keyShift;
    fluid.fluid_synth_noteon(synth_, channel, struck, velocity);
}

void Synthesizer::Render(std::span<StereoFrame> block) {
    const auto render = [&](std::span<StereoFrame> frames) {
        fluid.fluid_synth_write_float(synth_, static_cast<int>(frames.size()), frames.data(), 0, 2, frames.data(), 1,
                                      2);
    };
    if (step_ == oneFrame) return render(block);
    std::vector<StereoFrame> own(converter_.FramesNeeded(step_, std::ssize(block)));
    render(own);
    auto next = own.begin();
    for (StereoFrame& frame : block) frame = converter_.Next(step_, [&] { return *next++; });
}

}  // namespace win
