#pragma once

#include <mutex>
#include <span>

#include "dshow.h"
#include "references.h"
#include "single_interface.h"

// The classes that filters of DirectShow are made of.
namespace win {

template <class Interface>
Reference<Interface> Query(IUnknown& object, const GUID& id) {  // null when it lacks that interface
    void* found = nullptr;
    object.QueryInterface(id, &found);
    return Reference<Interface>(static_cast<Interface*>(found));
}

// A class with one more interface.
template <class Base, class Interface, const GUID& id>
class WithInterface : public Base, public Interface {
public:
    using Base::Base;

    HRESULT QueryInterface(const GUID& interfaceId, void** object) override {
        if (!object) return E_POINTER;
        if (interfaceId != id) return Base::QueryInterface(interfaceId, object);
        AddRef();
        *object = static_cast<Interface*>(this);
        return S_OK;
    }
    DWORD AddRef() override { return Base::AddRef(); }
    DWORD Release() override { return Base::Release(); }
};

// Each enumerates a copy of the items, and holds a reference to those that are objects.
IEnumMediaTypes* MakeEnumerator(std::vector<AM_MEDIA_TYPE> types);
IEnumPins* MakeEnumerator(std::span<IPin* const> pins);
IEnumFilters* MakeEnumerator(std::span<IBaseFilter* const> filters);

class CMemAllocator : public SingleInterface<IMemAllocator> {
public:
    HRESULT SetProperties(const ALLOCATOR_PROPERTIES* request, ALLOCATOR_PROPERTIES* actual) override;
    HRESULT Commit() override;
    HRESULT GetBuffer(IMediaSample** sample) override;

protected:
    virtual HRESULT Alloc();  // finds memory for the buffers, and hands it to LayOut

    size_t Step() const;  // from one buffer to the next
    void LayOut(BYTE* memory);

    ALLOCATOR_PROPERTIES properties_;

private:
    class Sample;

    std::mutex lock_;
    std::vector<BYTE> memory_;
    std::vector<BYTE*> freeBuffers_;
    ALLOCATOR_PROPERTIES committed_;
    int lent_ = 0;
};

// The pins of a filter are its members, and share its reference count.
class CBaseFilter
    : public WithInterface<SingleInterface<IBaseFilter, IID_IBaseFilter>, IAMovieSetup, IID_IAMovieSetup> {
public:
    explicit CBaseFilter(const GUID& classId = {}) : classId_(classId) {}

    HRESULT GetClassID(GUID* classId) override;
    HRESULT EnumPins(IEnumPins** pins) override;
    IPin* GetPin(size_t index) const { return index < pins_.size() ? pins_[index] : nullptr; }  // without a reference

    // There is no registry of filters.
    HRESULT Register() override { return S_OK; }
    HRESULT Unregister() override { return S_OK; }

    // What its input pin asks and tells it.
    virtual HRESULT CheckInputType(const AM_MEDIA_TYPE*) { return VFW_E_INVALID_MEDIA_TYPE; }
    virtual HRESULT SetMediaType(const AM_MEDIA_TYPE*) { return S_OK; }
    virtual HRESULT Receive(IMediaSample*) { return E_UNEXPECTED; }

private:
    friend class CBasePin;

    const GUID classId_;
    std::vector<IPin*> pins_;
};

// A connection holds no reference: the graph owns the filters, and disconnects them before it releases them.
class CBasePin : public IPin {
public:
    CBasePin(CBaseFilter& filter, PIN_DIRECTION direction);
    virtual ~CBasePin() = default;

    HRESULT QueryInterface(const GUID& interfaceId, void** object) override;
    DWORD AddRef() override { return filter_.AddRef(); }
    DWORD Release() override { return filter_.Release(); }

    HRESULT Connect(IPin* receiver) override;
    HRESULT ReceiveConnection(IPin* sender, const AM_MEDIA_TYPE* type) override;
    HRESULT Disconnect() override;
    HRESULT ConnectedTo(IPin** other) override;
    HRESULT ConnectionMediaType(AM_MEDIA_TYPE* type) override;
    HRESULT QueryDirection(PIN_DIRECTION* direction) override;
    HRESULT EnumMediaTypes(IEnumMediaTypes** types) override;
    HRESULT NewSegment(int64_t start) override;

    IPin* Connected() const { return connected_; }
    const AM_MEDIA_TYPE& Type() const { return type_; }  // of the connection
    int64_t SegmentStart() const { return segmentStart_; }

    // The types that the pin offers, the best first; VFW_S_NO_MORE_ITEMS after them.
    virtual HRESULT GetMediaType(int index, AM_MEDIA_TYPE* type);
    std::vector<AM_MEDIA_TYPE> offeredTypes;

protected:
    virtual HRESULT SetMediaType(const AM_MEDIA_TYPE* type);  // of an input pin, which tells its filter
    virtual HRESULT CompleteConnect() { return S_OK; }        // of an output pin, whose type has been taken

private:
    CBaseFilter& filter_;
    const PIN_DIRECTION direction_;
    IPin* connected_ = nullptr;
    AM_MEDIA_TYPE type_;
    int64_t segmentStart_ = 0;
};

// Hands the samples to its filter.
class CBaseInputPin : public WithInterface<CBasePin, IMemInputPin, IID_IMemInputPin> {
public:
    explicit CBaseInputPin(CBaseFilter& filter) : WithInterface(filter, PINDIR_INPUT), receiver_(filter) {}

    HRESULT GetAllocator(IMemAllocator** allocator) override;
    HRESULT GetAllocatorRequirements(ALLOCATOR_PROPERTIES*) override { return E_NOTIMPL; }
    HRESULT NotifyAllocator(IMemAllocator* allocator, BOOL readOnly) override;
    HRESULT Receive(IMediaSample* sample) override { return receiver_.Receive(sample); }

    IMemAllocator* Allocator() const { return allocator_.get(); }

private:
    CBaseFilter& receiver_;
    Reference<IMemAllocator> allocator_;
};

// Sends samples. Their buffers have at least the sample size of the connection's type.
class CBaseOutputPin : public CBasePin {
public:
    explicit CBaseOutputPin(CBaseFilter& filter) : CBasePin(filter, PINDIR_OUTPUT) {}

    HRESULT Disconnect() override;

    Reference<IMediaSample> GetDeliveryBuffer();  // null when there is none
    HRESULT Deliver(IMediaSample* sample);
    void DeliverNewSegment(int64_t start);

    IMemInputPin* Receiver() const { return receiver_; }
    IMemAllocator* Allocator() const { return allocator_.get(); }

protected:
    HRESULT CompleteConnect() override;
    virtual IMemAllocator* PreferredAllocator() { return nullptr; }  // one that is ready for use

private:
    IMemInputPin* receiver_ = nullptr;
    Reference<IMemAllocator> allocator_;
};

// The end of a stream. The graph sends it each sample when that is due.
class CBaseRenderer : public CBaseFilter {
public:
    using CBaseFilter::CBaseFilter;

    virtual HRESULT CheckMediaType(const AM_MEDIA_TYPE* type) = 0;
    virtual HRESULT DoRenderSample(IMediaSample* sample) = 0;

    HRESULT CheckInputType(const AM_MEDIA_TYPE* type) final { return CheckMediaType(type); }
    HRESULT Receive(IMediaSample* sample) final { return DoRenderSample(sample); }

protected:
    CBaseInputPin input_{*this};
};
using CBaseVideoRenderer =
    WithInterface<WithInterface<CBaseRenderer, IQualProp, IID_IQualProp>, IQualityControl, IID_IQualityControl>;

class CTransInPlaceFilter;
class CTransInPlaceInputPin : public CBaseInputPin {
public:
    explicit CTransInPlaceInputPin(CTransInPlaceFilter& filter);

    HRESULT GetAllocatorRequirements(ALLOCATOR_PROPERTIES* properties) override;  // those of the pin downstream
    HRESULT NewSegment(int64_t start) override;

protected:
    CBaseOutputPin& output_;
};

// Works on samples as they pass. The class that derives from it has the input pin.
class CTransInPlaceFilter : public CBaseFilter {
public:
    CTransInPlaceFilter(const GUID& classId, bool modifiesData) : CBaseFilter(classId), modifiesData(modifiesData) {}

    HRESULT SetMediaType(const AM_MEDIA_TYPE* type) override;
    virtual HRESULT Transform(IMediaSample* sample) = 0;

    virtual CBaseInputPin& Input() = 0;
    CBaseOutputPin& Output() { return output_; }

    const bool modifiesData;

protected:
    bool UsesDifferentAllocators() { return Input().Allocator() != output_.Allocator(); }
    Reference<IMediaSample> Copy(IMediaSample& sample);  // into a buffer of the output; null when that fails

private:
    struct OutputPin : CBaseOutputPin {
        explicit OutputPin(CTransInPlaceFilter& filter) : CBaseOutputPin(filter), filter(filter) {}
        IMemAllocator* PreferredAllocator() override { return filter.Input().Allocator(); }
        CTransInPlaceFilter& filter;
    } output_{*this};
};

// The bytes that a CAsyncReader serves.
class CAsyncStream {
public:
    virtual ~CAsyncStream() = default;
    virtual HRESULT SetPointer(int64_t position) = 0;
    virtual HRESULT Read(BYTE* buffer, DWORD count, BOOL aligned, DWORD* read) = 0;
    virtual int64_t Size(int64_t* available) = 0;
    virtual DWORD Alignment() = 0;
    virtual void Lock() = 0;
    virtual void Unlock() = 0;
};

// A source whose one pin is asked for bytes. The stream must outlive it.
class CAsyncReader : public CBaseFilter {
public:
    CAsyncReader(CAsyncStream& stream, const AM_MEDIA_TYPE& type) : output_(*this, stream) {
        output_.offeredTypes = {type};
    }

private:
    struct OutputPin : WithInterface<CBasePin, IAsyncReader, IID_IAsyncReader> {
        OutputPin(CBaseFilter& filter, CAsyncStream& stream) : WithInterface(filter, PINDIR_OUTPUT), stream(stream) {}
        HRESULT Length(int64_t* total, int64_t* available) override;
        HRESULT SyncRead(int64_t position, LONG length, BYTE* buffer) override;
        CAsyncStream& stream;
    } output_;
};

}  // namespace win
