#pragma once

#include <cstring>
#include <optional>
#include <vector>

#include "com.h"
#include "gdi.h"
#include "wave_format.h"

// DirectShow: a graph of filters, joined at their pins, through which a thread of the graph sends the samples of a
// media file. Times count units of 100 ns. What a method hands out through a pointer has a reference for the caller.
namespace win {

inline constexpr HRESULT VFW_S_NO_MORE_ITEMS = 0x00040103;
inline constexpr HRESULT VFW_E_INVALID_MEDIA_TYPE = static_cast<HRESULT>(0x80040200);
inline constexpr HRESULT VFW_E_ALREADY_CONNECTED = static_cast<HRESULT>(0x80040204);
inline constexpr HRESULT VFW_E_NO_ACCEPTABLE_TYPES = static_cast<HRESULT>(0x80040207);
inline constexpr HRESULT VFW_E_NOT_CONNECTED = static_cast<HRESULT>(0x80040209);
inline constexpr HRESULT VFW_E_BADALIGN = static_cast<HRESULT>(0x8004020E);
inline constexpr HRESULT VFW_E_SIZENOTSET = static_cast<HRESULT>(0x80040212);
inline constexpr HRESULT VFW_E_CANNOT_RENDER = static_cast<HRESULT>(0x80040218);
inline constexpr HRESULT VFW_E_TIMEOUT = static_cast<HRESULT>(0x8004022E);

// The ids are this layer's own.
inline constexpr GUID CLSID_FilterGraph{0x45D00001}, CLSID_NullRenderer{0x45D00002};
inline constexpr GUID IID_IGraphBuilder{0x45D00011}, IID_IMediaControl{0x45D00012}, IID_IMediaSeeking{0x45D00013},
    IID_IBasicAudio{0x45D00014}, IID_IMediaFilter{0x45D00015}, IID_IMediaEvent{0x45D00016}, IID_IBaseFilter{0x45D00017},
    IID_IPin{0x45D00018}, IID_IMemInputPin{0x45D00019}, IID_IAsyncReader{0x45D0001A}, IID_IAMovieSetup{0x45D0001B},
    IID_IQualProp{0x45D0001C}, IID_IQualityControl{0x45D0001D};
inline constexpr GUID TIME_FORMAT_MEDIA_TIME{0x45D00021}, TIME_FORMAT_FRAME{0x45D00022};
inline constexpr GUID FORMAT_VideoInfo{0x45D00031}, FORMAT_WaveFormatEx{0x45D00032};
inline constexpr GUID MEDIATYPE_Video{0x45D00041}, MEDIATYPE_Audio{0x45D00042}, MEDIATYPE_Stream{0x45D00043};
inline constexpr GUID MEDIASUBTYPE_PCM{0x45D00051}, MEDIASUBTYPE_MPEG1Audio{0x45D00052}, MEDIASUBTYPE_RGB8{0x45D00053},
    MEDIASUBTYPE_RGB555{0x45D00054}, MEDIASUBTYPE_RGB565{0x45D00055}, MEDIASUBTYPE_RGB24{0x45D00056},
    MEDIASUBTYPE_RGB32{0x45D00057};

// The subtype of video with a code of four letters, such as "YV12".
constexpr GUID FourCcSubtype(const char (&code)[5]) {
    return {static_cast<DWORD>(code[0] | code[1] << 8 | code[2] << 16 | code[3] << 24), 0, 0x10};
}

// A palette of 256 colours follows it in the format of MEDIASUBTYPE_RGB8.
struct VIDEOINFOHEADER {
    int64_t AvgTimePerFrame = 0;
    BITMAPINFOHEADER bmiHeader;
};

// What the samples of a connection hold.
struct AM_MEDIA_TYPE {
    GUID majortype, subtype;
    BOOL bFixedSizeSamples = true, bTemporalCompression = false;
    DWORD lSampleSize = 1;
    GUID formattype;
    std::vector<BYTE> format;  // the records that `formattype` names

    template <class Record>
    void AppendFormat(const Record& record) {
        format.resize(format.size() + sizeof record);
        std::memcpy(&format[format.size() - sizeof record], &record, sizeof record);
    }
    // Nothing when the format is too short.
    template <class Record>
    std::optional<Record> ReadFormat(size_t offset = 0) const {
        if (format.size() < offset + sizeof(Record)) return std::nullopt;
        Record record;
        std::memcpy(&record, &format[offset], sizeof record);
        return record;
    }
};

template <class Item>
struct IEnum : IUnknown {
    virtual HRESULT Next(Item* item) = 0;  // S_FALSE after the last
};

inline constexpr DWORD AM_STREAM_MEDIA = 0, AM_STREAM_CONTROL = 1;
struct IMediaSample : IUnknown {
    virtual HRESULT GetPointer(BYTE** data) = 0;
    virtual LONG GetSize() = 0;
    virtual LONG GetActualDataLength() = 0;
    virtual HRESULT SetActualDataLength(LONG length) = 0;
    virtual HRESULT GetTime(int64_t* start, int64_t* end) = 0;  // from the start of the segment
    virtual HRESULT SetTime(int64_t start, int64_t end) = 0;
    virtual DWORD GetStreamId() = 0;
    virtual HRESULT SetStreamId(DWORD stream) = 0;
};

struct ALLOCATOR_PROPERTIES {
    LONG cBuffers = 0, cbBuffer = 0, cbAlign = 0, cbPrefix = 0;
    bool operator==(const ALLOCATOR_PROPERTIES&) const = default;
};
// Lends the buffers of samples. A buffer is free again when its sample has gone.
struct IMemAllocator : IUnknown {
    virtual HRESULT SetProperties(const ALLOCATOR_PROPERTIES* request, ALLOCATOR_PROPERTIES* actual) = 0;
    virtual HRESULT Commit() = 0;
    virtual HRESULT GetBuffer(IMediaSample** sample) = 0;  // never waits: VFW_E_TIMEOUT when none is free
};

enum PIN_DIRECTION : int { PINDIR_INPUT, PINDIR_OUTPUT };
using IEnumMediaTypes = IEnum<AM_MEDIA_TYPE>;
struct IPin : IUnknown {
    virtual HRESULT Connect(IPin* receiver) = 0;                                     // of an output pin
    virtual HRESULT ReceiveConnection(IPin* sender, const AM_MEDIA_TYPE* type) = 0;  // of an input pin
    virtual HRESULT Disconnect() = 0;                                                // only this end
    virtual HRESULT ConnectedTo(IPin** other) = 0;
    virtual HRESULT ConnectionMediaType(AM_MEDIA_TYPE* type) = 0;
    virtual HRESULT QueryDirection(PIN_DIRECTION* direction) = 0;
    virtual HRESULT EnumMediaTypes(IEnumMediaTypes** types) = 0;
    virtual HRESULT NewSegment(int64_t start) = 0;  // of an input pin: the times of the next samples count from there
};

// An input pin that is sent samples.
struct IMemInputPin : IUnknown {
    virtual HRESULT GetAllocator(IMemAllocator** allocator) = 0;
    virtual HRESULT GetAllocatorRequirements(ALLOCATOR_PROPERTIES* properties) = 0;
    virtual HRESULT NotifyAllocator(IMemAllocator* allocator, BOOL readOnly) = 0;
    virtual HRESULT Receive(IMediaSample* sample) = 0;
};

// An output pin that is asked for bytes.
struct IAsyncReader : IUnknown {
    virtual HRESULT Length(int64_t* total, int64_t* available) = 0;
    virtual HRESULT SyncRead(int64_t position, LONG length, BYTE* buffer) = 0;  // S_FALSE when there are fewer
};

using IEnumPins = IEnum<IPin*>;
struct IBaseFilter : IUnknown {
    virtual HRESULT GetClassID(GUID* classId) = 0;
    virtual HRESULT EnumPins(IEnumPins** pins) = 0;
};
struct IAMovieSetup : IUnknown {
    virtual HRESULT Register() = 0;
    virtual HRESULT Unregister() = 0;
};
struct IQualProp : IUnknown {};
struct IQualityControl : IUnknown {};

// The graph is built on one thread, before it runs. It has one source: a file, or MPEG audio from an IAsyncReader.
// Rendering tries the filters that were added, and for sound at last a renderer that plays it.
using IEnumFilters = IEnum<IBaseFilter*>;
struct IGraphBuilder : IUnknown {
    virtual HRESULT AddFilter(IBaseFilter* filter, const char16_t* name) = 0;
    virtual HRESULT EnumFilters(IEnumFilters** filters) = 0;
    virtual HRESULT Connect(IPin* output, IPin* input) = 0;
    virtual HRESULT Disconnect(IPin* pin) = 0;
    virtual HRESULT Render(IPin* output) = 0;
    // Fails for a file without video. Its first frame has been delivered when this returns.
    virtual HRESULT RenderFile(const char16_t* path, const char16_t* playList) = 0;
};

enum FILTER_STATE : int { State_Stopped, State_Paused, State_Running };
struct IMediaControl : IUnknown {
    virtual HRESULT Run() = 0;
    virtual HRESULT Pause() = 0;
    virtual HRESULT GetState(LONG timeOut, FILTER_STATE* state) = 0;  // never waits
};

inline constexpr DWORD AM_SEEKING_NoPositioning = 0, AM_SEEKING_AbsolutePositioning = 1;
struct IMediaSeeking : IUnknown {
    virtual HRESULT SetTimeFormat(const GUID* format) = 0;  // of the positions
    virtual HRESULT GetDuration(int64_t* duration) = 0;
    virtual HRESULT GetStopPosition(int64_t* position) = 0;
    virtual HRESULT GetCurrentPosition(int64_t* position) = 0;  // it stops at the stop position
    // The frame at the new position has been delivered when this returns. The stop position can't be changed.
    virtual HRESULT SetPositions(int64_t* current, DWORD currentFlags, int64_t* stop, DWORD stopFlags) = 0;
    virtual HRESULT SetRate(double rate) = 0;
};

struct IBasicAudio : IUnknown {
    virtual HRESULT put_Volume(LONG volume) = 0;  // in hundredths of a decibel, from -10000 to 0
};

struct IMediaFilter : IUnknown {
    virtual HRESULT SetSyncSource(IUnknown* clock) = 0;  // only null: the graph then runs as fast as it can
};

inline constexpr LONG EC_COMPLETE = 1, EC_ERRORABORT = 3;
struct IMediaEvent : IUnknown {
    virtual HRESULT WaitForCompletion(LONG milliseconds, LONG* event) = 0;  // in real time; fails when that runs out
};

}  // namespace win
