/*
 * Passes samples through a DirectShow graph and shows each media sample to a callback on the way.
 * CheckInputType limits what may be connected, Receive chooses between passing the sample itself
 * and a copy, and Transform calls the callback. The input pin notes type changes for it and can
 * impose an allocator that lends one buffer of the caller's. The accepted type and the callback
 * are guarded by lock_.
 */
#include "QzSampleGrabber.h"

#include <utility>

namespace qz {

using namespace win;

static constexpr GUID classId{0x2FA4F053, 0x6D60, 0x4CB0, {0x95, 0x03, 0x8E, 0x89, 0x23, 0x4F, 0x3F, 0x73}};

HRESULT Q_CSampleGrabberAllocator::SetProperties(const ALLOCATOR_PROPERTIES* request, ALLOCATOR_PROPERTIES* actual) {
    HRESULT result = CMemAllocator::SetProperties(request, actual);
    if (FAILED(result)) return result;
    // The offer is fixed, and it is reported even with an error. With one buffer of 65536 bytes
    // offered, a request for one of 4096 fits, but two buffers give E_FAIL.
    if (request->cbAlign != offered.cbAlign) {
        result = VFW_E_BADALIGN;
    } else if (request->cbPrefix != offered.cbPrefix || request->cbBuffer > offered.cbBuffer ||
               request->cBuffers > offered.cBuffers) {
        result = E_FAIL;
    }
    *actual = properties_ = offered;
    return result;
}

HRESULT Q_CSampleGrabberAllocator::Alloc() {
    if (!buffer_) return E_OUTOFMEMORY;
    // Allocates nothing: the samples are laid over the caller's buffer.
    LayOut(buffer_);
    return S_OK;
}

Q_CSampleGrabberInPin::Q_CSampleGrabberInPin(Q_CSampleGrabber& grabber)
    : CTransInPlaceInputPin(grabber), grabber_(grabber) {}

HRESULT Q_CSampleGrabberInPin::GetMediaType(int index, AM_MEDIA_TYPE* type) {
    if (!type) return E_POINTER;
    if (index != 0) return index < 0 ? E_INVALIDARG : VFW_S_NO_MORE_ITEMS;
    *type = {.majortype = grabber_.AcceptedMajorType()};
    return S_OK;
}

HRESULT Q_CSampleGrabberInPin::EnumMediaTypes(IEnumMediaTypes** types) {
    // Once the output is connected, the pin behind it names the types, because samples pass in
    // place and both sides must agree on them.
    return output_.Connected() ? output_.Connected()->EnumMediaTypes(types) : CBasePin::EnumMediaTypes(types);
}

HRESULT Q_CSampleGrabberInPin::SetMediaType(const AM_MEDIA_TYPE* type) {
    // Stays set until Transform hands it to the callback, which thus sees each change once.
    typeChanged = true;
    return CTransInPlaceInputPin::SetMediaType(type);
}

HRESULT Q_CSampleGrabberInPin::GetAllocator(IMemAllocator** allocator) {
    if (!privateAllocator_) return CTransInPlaceInputPin::GetAllocator(allocator);
    *allocator = Share(privateAllocator_.get()).release();
    return S_OK;
}

HRESULT Q_CSampleGrabberInPin::GetAllocatorRequirements(ALLOCATOR_PROPERTIES* properties) {
    if (!privateAllocator_) return CTransInPlaceInputPin::GetAllocatorRequirements(properties);
    *properties = privateAllocator_->offered;
    return S_OK;
}

HRESULT Q_CSampleGrabberInPin::NotifyAllocator(IMemAllocator* allocator, BOOL readOnly) {
    // With a delivery buffer set, samples in any other memory are refused, and so is a read-only
    // one if the filter changes data.
    if (privateAllocator_ && (allocator != privateAllocator_.get() || (readOnly && grabber_.modifiesData)))
        return E_FAIL;
    return CTransInPlaceInputPin::NotifyAllocator(allocator, readOnly);
}

HRESULT Q_CSampleGrabberInPin::SetDeliveryBuffer(const ALLOCATOR_PROPERTIES& properties, BYTE* buffer) {
    if (properties.cBuffers != 1) return E_INVALIDARG;
    if (!buffer) return E_POINTER;
    privateAllocator_.reset(new (std::nothrow) Q_CSampleGrabberAllocator(properties, buffer));
    return privateAllocator_ ? S_OK : E_OUTOFMEMORY;
}

Q_CSampleGrabber::Q_CSampleGrabber(bool modifiesData) : WithInterface(classId, modifiesData) {}

Q_CSampleGrabber* CreateSampleGrabber() { return new (std::nothrow) Q_CSampleGrabber(false); }

HRESULT Q_CSampleGrabber::SetAcceptedMediaType(const AM_MEDIA_TYPE* type) {
    const LibLockGuard guard(lock_);
    accepted_ = type ? *type : AM_MEDIA_TYPE{};
    return S_OK;
}

GUID Q_CSampleGrabber::AcceptedMajorType() {
    const LibLockGuard guard(lock_);
    return accepted_.majortype;
}

HRESULT Q_CSampleGrabber::SetCallback(Callback callback, void* userData) {
    const LibLockGuard guard(lock_);
    callback_ = callback;
    userData_ = userData;
    return S_OK;
}

HRESULT Q_CSampleGrabber::SetDeliveryBuffer(const ALLOCATOR_PROPERTIES& properties, BYTE* buffer) {
    // Allocators are agreed on while pins connect, so a later change would come too late.
    return input_.Connected() || Output().Connected() ? E_INVALIDARG : input_.SetDeliveryBuffer(properties, buffer);
}

HRESULT Q_CSampleGrabber::CheckInputType(const AM_MEDIA_TYPE* type) {
    if (!type) return E_POINTER;
    const LibLockGuard guard(lock_);
    for (const auto id : {&AM_MEDIA_TYPE::majortype, &AM_MEDIA_TYPE::subtype, &AM_MEDIA_TYPE::formattype}) {
        // With major type and subtype set but no format type, the first two are compared and the
        // loop stops at the third.
        if (accepted_.*id == GUID{}) break;
        if (accepted_.*id != type->*id) return VFW_E_INVALID_MEDIA_TYPE;
    }
    return S_OK;
}

HRESULT Q_CSampleGrabber::Receive(IMediaSample* sample) {
    if (!sample) return E_POINTER;
    // Samples of other streams go on without being shown to the callback.
    if (sample->GetStreamId() != AM_STREAM_MEDIA) return Output().Connected() ? Output().Deliver(sample) : S_OK;
    // If the two sides use different allocators, the next filter needs the data in a sample of its
    // own; otherwise the same sample goes on with one more reference.
    const auto passing = UsesDifferentAllocators() ? Copy(*sample) : Share(sample);
    if (!passing) return E_UNEXPECTED;
    const HRESULT result = Transform(passing.get());
    return result == S_OK ? Output().Deliver(passing.get()) : result;
}

HRESULT Q_CSampleGrabber::Transform(IMediaSample* sample) {
    if (!sample) return E_POINTER;
    // Held during the callback, so once SetCallback returns, the previous function is no longer
    // running.
    const LibLockGuard guard(lock_);
    if (!callback_) return S_OK;
    int64_t start = 0, end = 0;
    sample->GetTime(&start, &end);
    const int64_t segment = input_.SegmentStart();
    // Sample times count from their segment: a start of 5,000,000 in a segment at 10,000,000 is
    // reported as 15,000,000.
    return callback_(*sample, segment + start, segment + end, std::exchange(input_.typeChanged, false), userData_);
}

}  // namespace qz
