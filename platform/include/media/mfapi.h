#pragma once

#include "com.h"
#include "task_memory.h"
#include "wave_format.h"

// Media Foundation: a source reader takes a media file apart and decodes it. Times count units of 100 ns.
namespace win {

inline constexpr int64_t mediaTimePerSecond = 10'000'000;

inline constexpr HRESULT MF_E_INVALIDSTREAMNUMBER = static_cast<HRESULT>(0xC00D36B3);
inline constexpr HRESULT MF_E_INVALIDMEDIATYPE = static_cast<HRESULT>(0xC00D36B4);
inline constexpr HRESULT MF_E_UNSUPPORTED_BYTESTREAM_TYPE = static_cast<HRESULT>(0xC00D36C4);
inline constexpr HRESULT MF_E_ATTRIBUTENOTFOUND = static_cast<HRESULT>(0xC00D36E6);

inline constexpr GUID IID_IMFAttributes{0x3F000001}, IID_IMFByteStream{0x3F000002};
inline constexpr GUID MF_MT_MAJOR_TYPE{0x3F000101}, MF_MT_SUBTYPE{0x3F000102};
inline constexpr GUID MF_MT_AUDIO_NUM_CHANNELS{0x3F000103}, MF_MT_AUDIO_SAMPLES_PER_SECOND{0x3F000104};
inline constexpr GUID MF_MT_AUDIO_BITS_PER_SAMPLE{0x3F000105};
inline constexpr GUID MF_MT_DEFAULT_STRIDE{0x3F000106}, MF_MT_ALL_SAMPLES_INDEPENDENT{0x3F000107};
inline constexpr GUID MF_PD_DURATION{0x3F000201};
inline constexpr GUID MFMediaType_Audio{0x3F000301}, MFAudioFormat_PCM{0x3F000302};
inline constexpr GUID MFMediaType_Video{0x3F000303}, MFVideoFormat_IYUV{0x3F000304};

// These attributes are two numbers in one of 64 bits.
inline constexpr GUID MF_MT_FRAME_SIZE{0x3F000111}, MF_MT_FRAME_RATE{0x3F000112}, MF_MT_PIXEL_ASPECT_RATIO{0x3F000113};
constexpr uint64_t PairOf(uint32_t first, uint32_t second) { return uint64_t{first} << 32 | second; }
constexpr uint32_t FirstOf(uint64_t pair) { return pair >> 32; }
constexpr uint32_t SecondOf(uint64_t pair) { return static_cast<uint32_t>(pair); }

struct IMFAttributes : IUnknown {
    virtual HRESULT GetUINT32(const GUID& key, uint32_t* value) = 0;
    virtual HRESULT GetUINT64(const GUID& key, uint64_t* value) = 0;
    virtual HRESULT GetGUID(const GUID& key, GUID* value) = 0;
    virtual HRESULT SetUINT32(const GUID& key, uint32_t value) = 0;
    virtual HRESULT SetUINT64(const GUID& key, uint64_t value) = 0;
    virtual HRESULT SetGUID(const GUID& key, const GUID& value) = 0;
};
struct IMFMediaType : IMFAttributes {};

struct IMFMediaBuffer : IUnknown {
    virtual HRESULT Lock(BYTE** data, DWORD* capacity, DWORD* length) = 0;  // `capacity` may be null
    virtual HRESULT Unlock() = 0;
};
struct IMFSample : IUnknown {
    virtual HRESULT ConvertToContiguousBuffer(IMFMediaBuffer** buffer) = 0;
};

// Stands for one asynchronous call, and knows whom to tell of its end.
struct IMFAsyncResult : IUnknown {};
struct IMFAsyncCallback : IUnknown {
    virtual HRESULT Invoke(IMFAsyncResult* result) = 0;
};

// The caller's own object, which hands the bytes of a file to a reader.
inline constexpr DWORD MFBYTESTREAM_IS_READABLE = 1, MFBYTESTREAM_IS_SEEKABLE = 4;
enum MFBYTESTREAM_SEEK_ORIGIN : int { msoBegin, msoCurrent };
struct IMFByteStream : IUnknown {
    virtual HRESULT GetCapabilities(DWORD* capabilities) = 0;
    virtual HRESULT GetLength(uint64_t* length) = 0;
    virtual HRESULT SetLength(uint64_t length) = 0;
    virtual HRESULT GetCurrentPosition(uint64_t* position) = 0;
    virtual HRESULT SetCurrentPosition(uint64_t position) = 0;
    virtual HRESULT IsEndOfStream(BOOL* isAtEnd) = 0;
    virtual HRESULT Read(BYTE* buffer, DWORD size, DWORD* read) = 0;
    virtual HRESULT BeginRead(BYTE* buffer, DWORD size, IMFAsyncCallback* callback, IUnknown* state) = 0;
    virtual HRESULT EndRead(IMFAsyncResult* result, DWORD* read) = 0;
    virtual HRESULT Write(const BYTE* buffer, DWORD size, DWORD* written) = 0;
    virtual HRESULT BeginWrite(const BYTE* buffer, DWORD size, IMFAsyncCallback* callback, IUnknown* state) = 0;
    virtual HRESULT EndWrite(IMFAsyncResult* result, DWORD* written) = 0;
    virtual HRESULT Seek(MFBYTESTREAM_SEEK_ORIGIN origin, int64_t offset, DWORD flags, uint64_t* position) = 0;
    virtual HRESULT Flush() = 0;
    virtual HRESULT Close() = 0;
};

inline constexpr DWORD MF_SOURCE_READER_FIRST_VIDEO_STREAM = 0xFFFFFFFC,
                       MF_SOURCE_READER_FIRST_AUDIO_STREAM = 0xFFFFFFFD;
inline constexpr DWORD MF_SOURCE_READER_MEDIASOURCE = 0xFFFFFFFF;
inline constexpr DWORD MF_SOURCE_READERF_ENDOFSTREAM = 2, MF_SOURCE_READERF_CURRENTMEDIATYPECHANGED = 0x20;

// Sound comes as PCM of 16 bits. A time and a duration are rounded up, so that cutting off gives the exact frame.
// Pictures come as planes of Y, U and V, of video range and halved both ways, rounded down. The rows of Y are padded to
// a multiple of 16 bytes and their number to one of 32, those of U and V to half of that.
struct IMFSourceReader : IUnknown {
    virtual HRESULT SetStreamSelection(DWORD stream, BOOL selected) = 0;
    virtual HRESULT GetCurrentMediaType(DWORD stream, IMFMediaType** type) = 0;
    virtual HRESULT SetCurrentMediaType(DWORD stream, DWORD* reserved, IMFMediaType* type) = 0;
    // The next sample is the one that holds this time.
    virtual HRESULT SetCurrentPosition(const GUID& timeFormat, const PROPVARIANT& time) = 0;
    virtual HRESULT ReadSample(DWORD stream, DWORD control, DWORD* actualStream, DWORD* flags, int64_t* time,
                               IMFSample** sample) = 0;
    virtual HRESULT GetPresentationAttribute(DWORD stream, const GUID& attribute, PROPVARIANT* value) = 0;
};

inline constexpr DWORD MF_VERSION = 0x20070, MFSTARTUP_FULL = 0;
HRESULT MFStartup(DWORD version, DWORD flags);  // fails on a machine without the decoding libraries
HRESULT MFShutdown();

HRESULT MFCreateAttributes(IMFAttributes** attributes, uint32_t initialSize);
HRESULT MFCreateMediaType(IMFMediaType** type);
// The caller frees the format with CoTaskMemFree.
HRESULT MFCreateWaveFormatExFromMFMediaType(IMFMediaType* type, WAVEFORMATEX** format, uint32_t* size, uint32_t flags);

HRESULT MFCreateAsyncResult(IUnknown* object, IMFAsyncCallback* callback, IUnknown* state, IMFAsyncResult** result);
HRESULT MFInvokeCallback(IMFAsyncResult* result);  // at once, on the caller's thread

// A reader of a file's sound.
HRESULT MFCreateSourceReaderFromByteStream(IMFByteStream* bytes, IMFAttributes* attributes, IMFSourceReader** reader);
// A reader of a file's video. The "URL" is a path, and never a network address.
HRESULT MFCreateSourceReaderFromURL(const char16_t* path, IMFAttributes* attributes, IMFSourceReader** reader);

}  // namespace win
