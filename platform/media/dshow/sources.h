#pragma once

#include "dshow_classes.h"

// The filters at which a graph begins. They decode, and send their samples when the graph tells them to.
namespace win {

class DecodingSource : public CBaseFilter {
public:
    static constexpr int64_t never = INT64_MAX;

    virtual int64_t Duration() const = 0;
    virtual int64_t FrameAt(int64_t time) const = 0;
    virtual int64_t StartOf(int64_t frame) const = 0;

    // One thread at a time may call these.
    virtual bool Seek(int64_t time) = 0;
    // The moment of the next step, or `never` when all has been sent. Sound is sent so long before it is to be heard.
    virtual int64_t NextDue(int64_t soundLead) const = 0;
    // Sends one sample that is due, or drops it when it is late. False on a failure.
    virtual bool Step(int64_t now, int64_t soundLead) = 0;
};

// Null for what can't be decoded. The first pin of a file is that of its video, which it must have.
Reference<DecodingSource> OpenFileSource(const char16_t* path);
// Its first pin takes the reader's MPEG audio, and its second gives PCM. It plays once, and has no duration.
Reference<DecodingSource> OpenMpegAudioDecoder(IAsyncReader& reader);

}  // namespace win
