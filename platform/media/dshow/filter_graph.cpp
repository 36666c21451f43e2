// The filter graph: it holds the filters, joins them, and is asked to run them.
#include <algorithm>

#include "failures.h"
#include "renderers.h"
#include "streaming.h"

namespace win {

namespace {

// Keeps the filter's own order, so that the first element is its first pin of that direction. If
// the pins can't be listed, the result is empty.
std::vector<Reference<IPin>> PinsOf(IBaseFilter& filter, PIN_DIRECTION wanted) {
    IEnumPins* enumerator = nullptr;
    if (FAILED(filter.EnumPins(&enumerator))) return {};
    std::vector<Reference<IPin>> pins;
    for (IPin* pin; enumerator->Next(&pin) == S_OK;) {
        PIN_DIRECTION direction;
        // The reference that came from Next is taken over at once, so pop_back also releases a pin
        // of the wrong direction.
        pins.emplace_back(pin);
        if (FAILED(pin->QueryDirection(&direction)) || direction != wanted) pins.pop_back();
    }
    enumerator->Release();
    return pins;
}

using WithControl = WithInterface<SingleInterface<IGraphBuilder, IID_IGraphBuilder>, IMediaControl, IID_IMediaControl>;
using WithSeeking = WithInterface<WithControl, IMediaSeeking, IID_IMediaSeeking>;
using WithAudio = WithInterface<WithSeeking, IBasicAudio, IID_IBasicAudio>;
using WithClock = WithInterface<WithAudio, IMediaFilter, IID_IMediaFilter>;
using GraphInterfaces = WithInterface<WithClock, IMediaEvent, IID_IMediaEvent>;

class FilterGraph : public GraphInterfaces {
public:
    ~FilterGraph() override {
        // Streaming ends first, as it works with a source that filters_ keeps alive. Then all pins
        // are disconnected before any filter is released, because output pins hold plain pointers
        // to their receivers.
        streaming_.reset();
        for (IBaseFilter* filter : filters_) {
            for (const PIN_DIRECTION direction : {PINDIR_INPUT, PINDIR_OUTPUT}) {
                for (const auto& pin : PinsOf(*filter, direction)) pin->Disconnect();
            }
        }
        std::ranges::for_each(filters_, &IUnknown::Release);
    }

    HRESULT QueryInterface(const GUID& interfaceId, void** object) override {
        return GraphInterfaces::QueryInterface(MustFail("IGraphBuilder::QueryInterface") ? GUID{} : interfaceId,
                                               object);
    }

    HRESULT AddFilter(IBaseFilter* filter, const char16_t*) override {
        if (MustFail("IGraphBuilder::AddFilter")) return E_FAIL;
        Add(*filter);
        return S_OK;
    }

    HRESULT EnumFilters(IEnumFilters** filters) override {
        *filters = MustFail("IGraphBuilder::EnumFilters") ? nullptr : MakeEnumerator(filters_);
        return *filters ? S_OK : E_FAIL;
    }

    HRESULT Connect(IPin* output, IPin* input) override {
        return MustFail("IGraphBuilder::Connect") ? E_FAIL : output->Connect(input);
    }
    HRESULT Disconnect(IPin* pin) override { return pin->Disconnect(); }

    // Puts an MPEG audio decoder behind a pin that can be read through IAsyncReader. A graph takes
    // one source only, so a second call fails once source_ is set.
    HRESULT Render(IPin* output) override {
        if (source_ || MustFail("IGraphBuilder::Render")) return E_FAIL;
        const auto reader = Query<IAsyncReader>(*output, IID_IAsyncReader);
        const auto decoder = reader ? OpenMpegAudioDecoder(*reader) : nullptr;
        if (!decoder) return VFW_E_CANNOT_RENDER;
        // Added before it is connected, so that the destructor finds its pins even if a later step
        // fails.
        Add(*decoder);
        // Input pins are listed first, so pin 0 is the decoder's input and pin 1 its output.
        if (FAILED(output->Connect(decoder->GetPin(0))) || !RenderPin(*decoder->GetPin(1))) return VFW_E_CANNOT_RENDER;
        // Comes last, so source_ stays null after a failure. No MoveTo(0) follows as in
        // RenderFile, because this decoder refuses to seek.
        UseSource(*decoder);
        return S_OK;
    }

    HRESULT RenderFile(const char16_t* path, const char16_t*) override {
        if (source_ || MustFail("IGraphBuilder::RenderFile")) return E_FAIL;
        const auto file = OpenFileSource(path);
        if (!file) return VFW_E_CANNOT_RENDER;
        Add(*file);
        if (!RenderPin(*file->GetPin(0))) return VFW_E_CANNOT_RENDER;
        // Sound is optional: the file may have no second pin, and if that pin can't be rendered
        // the picture plays alone.
        if (IPin* sound = file->GetPin(1)) RenderPin(*sound);
        UseSource(*file);
        return MoveTo(0);
    }

    HRESULT Run() override {
        // If streaming doesn't start, the sound isn't started either and the state stays as it
        // was.
        if (!streaming_ || MustFail("IMediaControl::Run") || !streaming_->Run()) return E_FAIL;
        audio_->Run();
        state_ = State_Running;
        return S_OK;
    }

    // Also works before anything is rendered; the graph then merely counts as paused.
    HRESULT Pause() override {
        if (streaming_) streaming_->Pause();
        audio_->Pause();
        state_ = State_Paused;
        return S_OK;
    }

    HRESULT GetState(LONG, FILTER_STATE* state) override {
        *state = state_;
        return S_OK;
    }

    HRESULT SetTimeFormat(const GUID* format) override {
        const bool isKnown = *format == TIME_FORMAT_FRAME || *format == TIME_FORMAT_MEDIA_TIME;
        if (!isKnown || MustFail("IMediaSeeking::SetTimeFormat")) return E_INVALIDARG;
        // From now on positions are told and taken in this unit, while the source and streaming go
        // on counting in time.
        countsFrames_ = *format == TIME_FORMAT_FRAME;
        return S_OK;
    }

    HRESULT GetDuration(int64_t* duration) override { return source_ ? Tell(source_->Duration(), duration) : E_FAIL; }
    // SetPositions accepts no stop position, so the graph stops where the source ends.
    HRESULT GetStopPosition(int64_t* position) override { return GetDuration(position); }
    HRESULT GetCurrentPosition(int64_t* position) override {
        if (!source_ || MustFail("IMediaSeeking::GetCurrentPosition")) return E_FAIL;
        return Tell(streaming_->Position(), position);
    }

    HRESULT SetPositions(int64_t* current, DWORD currentFlags, int64_t*, DWORD stopFlags) override {
        if (currentFlags != AM_SEEKING_AbsolutePositioning || stopFlags != AM_SEEKING_NoPositioning) return E_NOTIMPL;
        if (!source_ || MustFail("IMediaSeeking::SetPositions")) return E_FAIL;
        // A frame number is turned into a time first and limited afterwards, so a time of -5
        // becomes 0 and one past the end becomes the duration.
        return MoveTo(
            std::clamp<int64_t>(countsFrames_ ? source_->StartOf(*current) : *current, 0, source_->Duration()));
    }

    HRESULT SetRate(double rate) override {
        constexpr double highestRate = 1000;
        // Written as a negated range so that NaN is refused as well, along with zero and negative
        // rates.
        if (!streaming_ || !(rate > 0 && rate <= highestRate)) return E_INVALIDARG;
        // Streaming and sound must get the same rate, or they would drift apart.
        streaming_->SetRate(rate);
        audio_->SetSpeed(rate);
        return S_OK;
    }

    HRESULT put_Volume(LONG volume) override {
        // The volume only weakens: 0 is full loudness and silentLevel the lowest value accepted.
        if (volume < silentLevel || volume > 0) return E_INVALIDARG;
        audio_->SetGain(GainOf(volume));
        return S_OK;
    }

    HRESULT SetSyncSource(IUnknown* clock) override {
        // Only null is accepted, which takes the clock away; a clock from outside can't be used.
        if (clock || !streaming_) return E_NOTIMPL;
        streaming_->DropClock();
        return S_OK;
    }

    HRESULT WaitForCompletion(LONG milliseconds, LONG* event) override {
        *event = streaming_ ? streaming_->WaitForEvent(milliseconds) : 0;
        return *event != 0 ? S_OK : VFW_E_TIMEOUT;
    }

private:
    // The list holds plain pointers, so the reference is released into it here and given back in
    // the destructor.
    void Add(IBaseFilter& filter) { filters_.push_back(Share(&filter).release()); }

    void UseSource(DecodingSource& source) {
        // source_ has no reference of its own; the filter must have been passed to Add before.
        source_ = &source;
        streaming_.emplace(source);
    }

    // Connects the pin to the first filter that takes it, and then the outputs of that filter.
    bool RenderPin(IPin& output) {
        // Goes over a copy, because the nested calls can make filters_ grow.
        for (IBaseFilter* filter : std::vector(filters_)) {
            const auto inputs = PinsOf(*filter, PINDIR_INPUT);
            // Filters without an input, such as the file source, are passed over. So is one whose
            // first input is taken, as it answers VFW_E_ALREADY_CONNECTED.
            if (inputs.empty() || FAILED(output.Connect(inputs[0].get()))) continue;
            // Once a filter has taken the pin, no other is tried, even if one of its outputs leads
            // nowhere. A filter without outputs ends the chain, and all_of is then true.
            return std::ranges::all_of(PinsOf(*filter, PINDIR_OUTPUT),
                                       [&](const auto& pin) { return RenderPin(*pin); });
        }
        // The last resort is the graph's own audio renderer. It joins filters_ only when
        // connected, and since its input can be taken once, it isn't added twice.
        if (FAILED(output.Connect(audio_->GetPin(0)))) return false;
        Add(*audio_);
        return true;
    }

    // Clock and sound wait for the picture.
    HRESULT MoveTo(int64_t time) {
        const bool wasRunning = state_ == State_Running;
        if (wasRunning) Pause();
        // Needs streaming_, so callers come here only after UseSource. The sound that still waits
        // belongs to the old place and is flushed as part of the seek.
        const bool works = streaming_->Seek(time, [&] { audio_->Flush(); });
        // Runs again even if the seek failed, so that a running graph isn't left paused.
        if (wasRunning) Run();
        return works ? S_OK : E_FAIL;
    }

    HRESULT Tell(int64_t time, int64_t* position) const {
        *position = countsFrames_ ? source_->FrameAt(time) : time;
        return S_OK;
    }

    std::vector<IBaseFilter*> filters_;  // each with a reference
    // Exists from the start, so that the volume can be set before anything is rendered.
    const Reference<AudioRenderer> audio_{new AudioRenderer};
    DecodingSource* source_ = nullptr;
    // Set together with source_, by UseSource.
    std::optional<Streaming> streaming_;
    FILTER_STATE state_ = State_Stopped;
    bool countsFrames_ = false;
};

}  // namespace

// The graph has several interfaces that each derive from IUnknown, so the cast has to go by way of
// one of them.
extern const ComClass filterGraphClass{CLSID_FilterGraph,
                                       []() -> IUnknown* { return static_cast<IGraphBuilder*>(new FilterGraph); }};

}  // namespace win
