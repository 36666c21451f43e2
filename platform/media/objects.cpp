/*
 * Implements in memory the attribute store, buffer, sample and asynchronous result of Media
 * Foundation, with the functions that create them. Attributes serves both as a media type and as a
 * plain attribute store. A sample shares its single buffer by reference and copies no bytes.
 * Callbacks run on the thread that calls MFInvokeCallback. The table at the end offers the
 * functions under the name of mfplat.dll.
 */
#include "objects.h"

#include <algorithm>
#include <new>
#include <variant>

#include "failures.h"
#include "libav.h"
#include "modules.h"

namespace win {

namespace {

class Attributes : public SingleInterface<IMFMediaType> {
public:
    HRESULT GetUINT32(const GUID& key, uint32_t* value) override { return Get(key, *value); }
    HRESULT GetUINT64(const GUID& key, uint64_t* value) override {
        return MustFail("IMFAttributes::GetUINT64") ? E_FAIL : Get(key, *value);
    }
    HRESULT GetGUID(const GUID& key, GUID* value) override { return Get(key, *value); }
    HRESULT SetUINT32(const GUID& key, uint32_t value) override { return Set({key, value}); }
    HRESULT SetUINT64(const GUID& key, uint64_t value) override { return Set({key, value}); }
    HRESULT SetGUID(const GUID& key, const GUID& value) override { return Set({key, value}); }

private:
    struct Entry {
        GUID key;
        std::variant<uint32_t, uint64_t, GUID> value;
    };

    // A value stored under another type counts as missing: after SetUINT32, GetUINT64 on the same
    // key gives MF_E_ATTRIBUTENOTFOUND. On a miss the caller's value stays as it was.
    template <class Value>
    HRESULT Get(const GUID& key, Value& value) const {
        const auto entry = std::ranges::find(entries_, key, &Entry::key);
        const Value* found = entry == entries_.end() ? nullptr : std::get_if<Value>(&entry->value);
        if (found) value = *found;
        return found ? S_OK : MF_E_ATTRIBUTENOTFOUND;
    }
    HRESULT Set(const Entry& entry) {
        // The old entry goes whatever its type, so a key occurs once and Get may stop at the first
        // match.
        std::erase_if(entries_, [&](const Entry& old) { return old.key == entry.key; });
        entries_.push_back(entry);
        return S_OK;
    }

    std::vector<Entry> entries_;
};

class Buffer : public SingleInterface<IMFMediaBuffer> {
public:
    explicit Buffer(std::vector<BYTE> bytes) : bytes_(std::move(bytes)) {}

    // The pointer leads into the buffer's own bytes, so it holds as long as the buffer does, and
    // what is written through it stays. The capacity may be null.
    HRESULT Lock(BYTE** data, DWORD* capacity, DWORD* length) override {
        if (MustFail("IMFMediaBuffer::Lock")) return E_FAIL;
        *data = bytes_.data();
        *length = bytes_.size();
        if (capacity) *capacity = *length;
        return S_OK;
    }
    HRESULT Unlock() override { return S_OK; }

private:
    std::vector<BYTE> bytes_;
};

class Sample : public SingleInterface<IMFSample> {
public:
    explicit Sample(std::vector<BYTE> bytes) : buffer_(new Buffer(std::move(bytes))) {}
    ~Sample() override { buffer_->Release(); }

    HRESULT ConvertToContiguousBuffer(IMFMediaBuffer** buffer) override {
        // The buffer goes out with a reference of its own, so it may outlive the sample.
        buffer_->AddRef();
        *buffer = buffer_;
        return S_OK;
    }

private:
    Buffer* const buffer_;
};

// Keeps the callback alive until the result itself is released for the last time.
struct AsyncResult : SingleInterface<IMFAsyncResult> {
    explicit AsyncResult(IMFAsyncCallback& callback) : callback(callback) { callback.AddRef(); }
    ~AsyncResult() override { callback.Release(); }
    IMFAsyncCallback& callback;
};

}  // namespace

IMFMediaType* MakeMediaType(const GUID& major, const GUID& subtype) {
    IMFMediaType* type = new Attributes;
    type->SetGUID(MF_MT_MAJOR_TYPE, major);
    type->SetGUID(MF_MT_SUBTYPE, subtype);
    return type;
}

IMFMediaType* MakePcmMediaType(int channels, int rate) {
    IMFMediaType* type = MakeMediaType(MFMediaType_Audio, MFAudioFormat_PCM);
    type->SetUINT32(MF_MT_AUDIO_NUM_CHANNELS, channels);
    type->SetUINT32(MF_MT_AUDIO_SAMPLES_PER_SECOND, rate);
    type->SetUINT32(MF_MT_AUDIO_BITS_PER_SAMPLE, 16);
    return type;
}

bool IsMediaType(IMFMediaType& type, const GUID& major, const GUID& subtype) {
    GUID itsMajor, itsSubtype;
    type.GetGUID(MF_MT_MAJOR_TYPE, &itsMajor);
    type.GetGUID(MF_MT_SUBTYPE, &itsSubtype);
    return itsMajor == major && itsSubtype == subtype;
}

IMFSample* MakeSample(std::vector<BYTE> bytes) { return new Sample(std::move(bytes)); }

// Fails on a machine without the decoding libraries, so a caller learns it before opening a file.
// Later calls reuse the first outcome of the loading.
HRESULT MFStartup(DWORD, DWORD) { return !MustFail("MFStartup") && av::LoadContainers() ? S_OK : E_FAIL; }

HRESULT MFShutdown() { return S_OK; }

HRESULT MFCreateAttributes(IMFAttributes** attributes, uint32_t) {
    *attributes = new Attributes;
    return S_OK;
}

HRESULT MFCreateMediaType(IMFMediaType** type) {
    *type = MustFail("MFCreateMediaType") ? nullptr : new Attributes;
    return *type ? S_OK : E_FAIL;
}

HRESULT MFCreateWaveFormatExFromMFMediaType(IMFMediaType* type, WAVEFORMATEX** format, uint32_t* size, uint32_t) {
    uint32_t channels = 0, rate = 0, bits = 0;
    // Tested before the allocation, so a refusal leaves format and size untouched.
    if (MustFail("MFCreateWaveFormatExFromMFMediaType") || !IsMediaType(*type, MFMediaType_Audio, MFAudioFormat_PCM) ||
        FAILED(type->GetUINT32(MF_MT_AUDIO_NUM_CHANNELS, &channels)) ||
        FAILED(type->GetUINT32(MF_MT_AUDIO_SAMPLES_PER_SECOND, &rate)) ||
        FAILED(type->GetUINT32(MF_MT_AUDIO_BITS_PER_SAMPLE, &bits))) {
        return MF_E_INVALIDMEDIATYPE;
    }
    // The caller frees this block with CoTaskMemFree, so it can't come from a plain new.
    void* block = CoTaskMemAlloc(sizeof(WAVEFORMATEX));
    if (!block) return E_FAIL;
    *format = new (block) WAVEFORMATEX(MakePcmWaveFormat(channels, rate, bits));
    *size = sizeof(WAVEFORMATEX);
    return S_OK;
}

// The object and the state that a caller passes are not kept.
HRESULT MFCreateAsyncResult(IUnknown*, IMFAsyncCallback* callback, IUnknown*, IMFAsyncResult** result) {
    *result = MustFail("MFCreateAsyncResult") ? nullptr : new AsyncResult(*callback);
    return *result ? S_OK : E_FAIL;
}

// The callback may give up the caller's reference.
HRESULT MFInvokeCallback(IMFAsyncResult* result) {
    // Without this reference the result, and the callback it holds, could be destroyed while
    // Invoke still runs.
    result->AddRef();
    // The cast holds for results of MFCreateAsyncResult alone. What Invoke returns is dropped.
    static_cast<AsyncResult*>(result)->callback.Invoke(result);
    result->Release();
    return S_OK;
}

static const Export exports[] = {
    {"MFCreateAsyncResult", MFCreateAsyncResult},
    {"MFCreateAttributes", MFCreateAttributes},
    {"MFCreateMediaType", MFCreateMediaType},
    {"MFCreateWaveFormatExFromMFMediaType", MFCreateWaveFormatExFromMFMediaType},
    {"MFInvokeCallback", MFInvokeCallback},
    {"MFShutdown", MFShutdown},
    {"MFStartup", MFStartup},
};
extern const ExportTable mediaObjectExports{"mfplat.dll", exports};

}  // namespace win
