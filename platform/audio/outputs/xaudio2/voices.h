#pragma once

#include <memory>
#include <vector>

#include "samples.h"
#include "xaudio2.h"

// The voices of an engine, as the engine sees them. The speaker's lock guards all of it.
namespace win {

struct VoiceGraph;

// A voice's frames of one pass, and where they go.
class VoiceNode {
public:
    VoiceNode(VoiceGraph& graph, size_t channels);
    virtual ~VoiceNode() = default;

    virtual IXAudio2Voice* Interface() = 0;

    // Sends to these voices, or without a list to the mastering voice. False when one of them takes no sound.
    bool Connect(const XAUDIO2_VOICE_SENDS* sends);

    // Completes its frames, adds them to those of its destinations, and begins the next pass with silence.
    void RunPass();

    std::vector<float> samples;  // the channels of a frame side by side

protected:
    struct Send {
        VoiceNode* destination;
        std::vector<float> matrix;
        std::optional<XAUDIO2_FILTER_PARAMETERS> filter;
        std::vector<float> low, band;  // the filter's state, for each channel

        float Filter(size_t channel, float sample);
    };

    virtual bool Render() = 0;  // false when the frames are known to be silent
    Send* FindSend(IXAudio2Voice* destination);

    VoiceGraph& graph_;
    const size_t channels_;
    std::vector<float> volumes_;

private:
    void AddTo(Send& send);

    std::vector<Send> sends_;
};

struct VoiceGraph {
    Speaker& speaker;
    int rate = 0;
    size_t passFrames = 0;
    // In the order in which sound goes through them.
    std::vector<std::unique_ptr<VoiceNode>> sources, submixes, masters;
};

// Each adds a voice to the graph, which keeps it until it is destroyed. Null for invalid sends or effects.
IXAudio2MasteringVoice* AddMasteringVoice(VoiceGraph& graph);  // in stereo
IXAudio2SubmixVoice* AddSubmixVoice(VoiceGraph& graph, size_t channels, const XAUDIO2_EFFECT_CHAIN* effects);
IXAudio2SourceVoice* AddSourceVoice(VoiceGraph& graph, SampleLayout layout, int rate, float highestRatio,
                                    IXAudio2VoiceCallback& callback, const XAUDIO2_VOICE_SENDS* sends);

}  // namespace win
