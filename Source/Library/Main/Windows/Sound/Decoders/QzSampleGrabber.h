#pragma once

#include "QzThread.h"
#include "dshow_classes.h"

// A filter that shows each sample to a function as it passes.
namespace qz {

inline constexpr win::GUID IID_IGrabberSample{
    0x6B652FFF, 0x11FE, 0x4FCE, {0x92, 0xAD, 0x02, 0x66, 0xB5, 0xD7, 0xC7, 0x8F}};

struct Q_IGrabberSample : win::IUnknown {
    // Runs on the graph's thread. The times count from the start of the stream. The sample goes on only after S_OK.
    using Callback = win::HRESULT (*)(win::IMediaSample& sample, int64_t start, int64_t end, bool typeChanged,
                                      void* userData);

    // A field of all zeros accepts anything, and so do the fields after it, in the order major type, subtype, format
    // type. Null accepts every type.
    virtual win::HRESULT SetAcceptedMediaType(const win::AM_MEDIA_TYPE* type) = 0;
    virtual win::HRESULT GetConnectedMediaType(win::AM_MEDIA_TYPE* type) = 0;
    virtual win::HRESULT SetCallback(Callback callback, void* userData) = 0;
    // Before the filter is connected: samples are to arrive in this one buffer, which stays the caller's.
    virtual win::HRESULT SetDeliveryBuffer(const win::ALLOCATOR_PROPERTIES& properties, win::BYTE* buffer) = 0;
};

// Lends the delivery buffer, and nothing else.
class Q_CSampleGrabberAllocator final : public win::CMemAllocator {
public:
    Q_CSampleGrabberAllocator(const win::ALLOCATOR_PROPERTIES& properties, win::BYTE* buffer)
        : offered(properties), buffer_(buffer) {}

    win::HRESULT SetProperties(const win::ALLOCATOR_PROPERTIES* request, win::ALLOCATOR_PROPERTIES* actual) override;

    const win::ALLOCATOR_PROPERTIES offered;

private:
    win::HRESULT Alloc() override;

    win::BYTE* const buffer_;
};

class Q_CSampleGrabber;
class Q_CSampleGrabberInPin final : public win::CTransInPlaceInputPin {
public:
    explicit Q_CSampleGrabberInPin(Q_CSampleGrabber& grabber);

    win::HRESULT GetMediaType(int index, win::AM_MEDIA_TYPE* type) override;
    win::HRESULT EnumMediaTypes(win::IEnumMediaTypes** types) override;
    win::HRESULT GetAllocator(win::IMemAllocator** allocator) override;
    win::HRESULT GetAllocatorRequirements(win::ALLOCATOR_PROPERTIES* properties) override;
    win::HRESULT NotifyAllocator(win::IMemAllocator* allocator, win::BOOL readOnly) override;
    win::HRESULT SetDeliveryBuffer(const win::ALLOCATOR_PROPERTIES& properties, win::BYTE* buffer);

    bool typeChanged = false;  // since the last sample

private:
    win::HRESULT SetMediaType(const win::AM_MEDIA_TYPE* type) override;

    Q_CSampleGrabber& grabber_;
    win::Reference<Q_CSampleGrabberAllocator> privateAllocator_;
};

class Q_CSampleGrabber final
    : public win::WithInterface<win::CTransInPlaceFilter, Q_IGrabberSample, IID_IGrabberSample> {
public:
    explicit Q_CSampleGrabber(bool modifiesData);

    win::HRESULT SetAcceptedMediaType(const win::AM_MEDIA_TYPE* type) override;
    win::HRESULT GetConnectedMediaType(win::AM_MEDIA_TYPE* type) override { return input_.ConnectionMediaType(type); }
    win::HRESULT SetCallback(Callback callback, void* userData) override;
    win::HRESULT SetDeliveryBuffer(const win::ALLOCATOR_PROPERTIES& properties, win::BYTE* buffer) override;

    win::HRESULT CheckInputType(const win::AM_MEDIA_TYPE* type) override;
    win::HRESULT Receive(win::IMediaSample* sample) override;
    win::HRESULT Transform(win::IMediaSample* sample) override;
    win::CBaseInputPin& Input() override { return input_; }

    win::GUID AcceptedMajorType();

private:
    Q_CSampleGrabberInPin input_{*this};
    LibCriticalSection lock_;
    win::AM_MEDIA_TYPE accepted_;
    Callback callback_ = nullptr;
    void* userData_ = nullptr;
};

Q_CSampleGrabber* CreateSampleGrabber();  // one that changes no sample, with one reference; null when memory runs out

}  // namespace qz
