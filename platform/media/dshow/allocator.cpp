// Samples, and the allocator that lends their buffers.
#include <bit>

#include "dshow_classes.h"
#include "failures.h"

namespace win {

class CMemAllocator::Sample : public SingleInterface<IMediaSample> {
public:
    Sample(CMemAllocator& allocator, BYTE* buffer)
        : allocator_(Share(&allocator)), buffer_(buffer), size_(allocator.committed_.cbBuffer), length_(size_) {}
    ~Sample() override {
        const std::lock_guard guard(allocator_->lock_);
        allocator_->freeBuffers_.push_back(buffer_);
        --allocator_->lent_;
    }

    HRESULT GetPointer(BYTE** data) override {
        *data = buffer_;
        return S_OK;
    }
    LONG GetSize() override { return size_; }
    LONG GetActualDataLength() override { return length_; }
    HRESULT SetActualDataLength(LONG length) override {
        if (length < 0 || length > size_) return E_INVALIDARG;
        length_ = length;
        return S_OK;
    }
    HRESULT GetTime(int64_t* start, int64_t* end) override {
        *start = start_;
        *end = end_;
        return S_OK;
    }
    HRESULT SetTime(int64_t start, int64_t end) override {
        start_ = start;
        end_ = end;
        return S_OK;
    }
    DWORD GetStreamId() override { return stream_; }
    HRESULT SetStreamId(DWORD stream) override {
        stream_ = stream;
        return S_OK;
    }

private:
    const Reference<CMemAllocator> allocator_;
    BYTE* const buffer_;
    const LONG size_;
    LONG length_;
    int64_t start_ = 0, end_ = 0;
    DWORD stream_ = AM_STREAM_MEDIA;
};

HRESULT CMemAllocator::SetProperties(const ALLOCATOR_PROPERTIES* request, ALLOCATOR_PROPERTIES* actual) {
    if (!request || !actual) return E_POINTER;
    if (request->cbAlign < 1 || !std::has_single_bit<DWORD>(request->cbAlign)) return VFW_E_BADALIGN;
    if (request->cbPrefix < 0) return E_INVALIDARG;
    *actual = properties_ = *request;
    return S_OK;
}

HRESULT CMemAllocator::Commit() {
    const std::lock_guard guard(lock_);
    if (properties_.cBuffers < 1 || properties_.cbBuffer < 1 || properties_.cbAlign < 1) return VFW_E_SIZENOTSET;
    if (properties_ == committed_) return S_OK;
    if (lent_ > 0) return E_UNEXPECTED;
    return MustFail("IMemAllocator::Commit") ? E_OUTOFMEMORY : Alloc();
}

HRESULT CMemAllocator::GetBuffer(IMediaSample** sample) {
    const std::lock_guard guard(lock_);
    *sample = nullptr;
    if (freeBuffers_.empty() || MustFail("IMemAllocator::GetBuffer")) return VFW_E_TIMEOUT;
    *sample = new Sample(*this, freeBuffers_.back());
    freeBuffers_.pop_back();
    ++lent_;
    return S_OK;
}

HRESULT CMemAllocator::Alloc() {
    const size_t size = Step() * properties_.cBuffers;
    memory_.resize(size + properties_.cbAlign);
    void* start = memory_.data();
    size_t room = memory_.size();
    LayOut(static_cast<BYTE*>(std::align(properties_.cbAlign, size, start, room)));
    return S_OK;
}

size_t CMemAllocator::Step() const {
    const size_t unit = properties_.cbAlign;
    return (unit - 1 + properties_.cbBuffer + properties_.cbPrefix) / unit * unit;
}

void CMemAllocator::LayOut(BYTE* memory) {
    freeBuffers_.clear();
    for (LONG i = 0; i < properties_.cBuffers; ++i) freeBuffers_.push_back(memory + properties_.cbPrefix + i * Step());
    committed_ = properties_;
}

}  // namespace win
