// What all filters and pins have in common.
#include <algorithm>
#include <utility>

#include "dshow_classes.h"
#include "failures.h"

namespace win {

namespace {

// Works on its own copy of the list, so later changes to a filter's pins or to the graph don't
// disturb it. For pointers the constructor takes a reference to each item; plain values such as
// media types need none.
template <class Item>
class Enumerator : public SingleInterface<IEnum<Item>> {
public:
    explicit Enumerator(std::vector<Item> items) : items_(std::move(items)) {
        if constexpr (areObjects) std::ranges::for_each(items_, &IUnknown::AddRef);
    }
    // Next hands the reference of an item to its caller, so only the items from next_ onwards are
    // still held here: with three pins and next_ at 2, just the last one is released.
    ~Enumerator() override {
        if constexpr (areObjects) std::ranges::for_each(std::span(items_).subspan(next_), &IUnknown::Release);
    }

    HRESULT Next(Item* item) override {
        // At the end the caller's item stays untouched, and further calls give S_FALSE again.
        if (next_ == items_.size()) return S_FALSE;
        *item = items_[next_++];
        return S_OK;
    }

private:
    static constexpr bool areObjects = std::is_pointer_v<Item>;

    const std::vector<Item> items_;
    size_t next_ = 0;
};

}  // namespace

IEnumMediaTypes* MakeEnumerator(std::vector<AM_MEDIA_TYPE> types) { return new Enumerator(std::move(types)); }
// The caller owns the new enumerator and has to Release it, as PinsOf does.
IEnumPins* MakeEnumerator(std::span<IPin* const> pins) { return new Enumerator<IPin*>({pins.begin(), pins.end()}); }
IEnumFilters* MakeEnumerator(std::span<IBaseFilter* const> filters) {
    return new Enumerator<IBaseFilter*>({filters.begin(), filters.end()});
}

HRESULT CBaseFilter::GetClassID(GUID* classId) {
    *classId = classId_;
    return S_OK;
}

HRESULT CBaseFilter::EnumPins(IEnumPins** pins) {
    *pins = MakeEnumerator(pins_);
    return S_OK;
}

// A filter lists its input pins first, whatever the order in which its pins are made.
CBasePin::CBasePin(CBaseFilter& filter, PIN_DIRECTION direction) : filter_(filter), direction_(direction) {
    // Inputs go to the very front, so two of them are listed in the reverse of the order in which
    // they are made. The list holds plain pointers, without references.
    filter.pins_.insert(direction == PINDIR_INPUT ? filter.pins_.begin() : filter.pins_.end(), this);
}

HRESULT CBasePin::QueryInterface(const GUID& interfaceId, void** object) {
    const bool isKnown = interfaceId == IID_IPin || interfaceId == IID_IUnknown;
    *object = isKnown ? Share<IPin>(this).release() : nullptr;
    return isKnown ? S_OK : E_NOINTERFACE;
}

// Tries the offered types in order until the receiver takes one and CompleteConnect succeeds too.
HRESULT CBasePin::Connect(IPin* receiver) {
    if (direction_ != PINDIR_OUTPUT) return E_UNEXPECTED;
    if (connected_) return VFW_E_ALREADY_CONNECTED;
    // The type on trial is written straight to type_, which therefore keeps a refused type when
    // nothing fits.
    for (int index = 0; GetMediaType(index, &type_) == S_OK; ++index) {
        if (FAILED(receiver->ReceiveConnection(this, &type_))) continue;
        // This has to be set before CompleteConnect, which asks the connected pin for its
        // IMemInputPin.
        connected_ = receiver;
        if (!FAILED(CompleteConnect())) return S_OK;
        // The receiver has already noted this pin as its partner. Both sides must let go, or the
        // next type would be met with VFW_E_ALREADY_CONNECTED.
        receiver->Disconnect();
        Disconnect();
    }
    return VFW_E_NO_ACCEPTABLE_TYPES;
}

HRESULT CBasePin::ReceiveConnection(IPin* sender, const AM_MEDIA_TYPE* type) {
    if (direction_ != PINDIR_INPUT) return E_UNEXPECTED;
    if (connected_) return VFW_E_ALREADY_CONNECTED;
    // The filter is asked first and told afterwards; connected_ is set last, so a refused type
    // leaves the pin free for the sender's next offer.
    HRESULT result = filter_.CheckInputType(type);
    if (!FAILED(result)) result = SetMediaType(type);
    if (!FAILED(result)) connected_ = sender;
    return result;
}

// Clears this side only. The pin at the other end needs a call of its own, which is why the
// graph's destructor goes through the pins of both directions.
HRESULT CBasePin::Disconnect() { return std::exchange(connected_, nullptr) ? S_OK : S_FALSE; }

HRESULT CBasePin::ConnectedTo(IPin** other) {
    *other = Share(connected_).release();
    return connected_ ? S_OK : VFW_E_NOT_CONNECTED;
}

HRESULT CBasePin::ConnectionMediaType(AM_MEDIA_TYPE* type) {
    if (!connected_ || MustFail("IPin::ConnectionMediaType")) return VFW_E_NOT_CONNECTED;
    *type = type_;
    return S_OK;
}

HRESULT CBasePin::QueryDirection(PIN_DIRECTION* direction) {
    *direction = direction_;
    return S_OK;
}

HRESULT CBasePin::EnumMediaTypes(IEnumMediaTypes** types) {
    std::vector<AM_MEDIA_TYPE> offered;
    // The number of types gathered so far is also the index of the next one.
    for (AM_MEDIA_TYPE type; GetMediaType(static_cast<int>(offered.size()), &type) == S_OK;) offered.push_back(type);
    *types = MakeEnumerator(std::move(offered));
    return S_OK;
}

HRESULT CBasePin::NewSegment(int64_t start) {
    segmentStart_ = start;
    return S_OK;
}

HRESULT CBasePin::GetMediaType(int index, AM_MEDIA_TYPE* type) {
    // VFW_S_NO_MORE_ITEMS is a success code. Loops over the types must compare with S_OK, as a
    // test with FAILED wouldn't end them.
    if (index < 0 || index >= std::ssize(offeredTypes)) return VFW_S_NO_MORE_ITEMS;
    *type = offeredTypes[index];
    return S_OK;
}

HRESULT CBasePin::SetMediaType(const AM_MEDIA_TYPE* type) {
    type_ = *type;
    return filter_.SetMediaType(type);
}

HRESULT CBaseInputPin::GetAllocator(IMemAllocator** allocator) {
    *allocator = new CMemAllocator;
    return S_OK;
}

HRESULT CBaseInputPin::NotifyAllocator(IMemAllocator* allocator, BOOL) {
    allocator_ = Share(allocator);
    return allocator ? S_OK : E_POINTER;
}

// Afterwards GetDeliveryBuffer gives null and Deliver gives VFW_E_NOT_CONNECTED.
HRESULT CBaseOutputPin::Disconnect() {
    receiver_ = nullptr;
    allocator_.reset();
    return CBasePin::Disconnect();
}

// Settles whose buffers are used: the pin's preferred allocator if the receiver agrees to it, else
// the one that the receiver offers.
HRESULT CBaseOutputPin::CompleteConnect() {
    // The pointer is kept without a reference, so it holds only while the connected pin lives;
    // Disconnect clears it.
    receiver_ = Query<IMemInputPin>(*Connected(), IID_IMemInputPin).get();
    if (!receiver_) return E_NOINTERFACE;
    allocator_ = Share(PreferredAllocator());
    // A preferred allocator is taken as it stands: SetProperties and Commit below are for the
    // receiver's allocator only.
    if (allocator_ && !FAILED(receiver_->NotifyAllocator(allocator_.get(), false))) return S_OK;

    constexpr LONG usualSize = 64 * 1024;
    ALLOCATOR_PROPERTIES wanted{.cBuffers = 1, .cbBuffer = usualSize, .cbAlign = 1}, actual;
    // The result may be ignored: a receiver with no wishes answers E_NOTIMPL, and the values above
    // remain.
    receiver_->GetAllocatorRequirements(&wanted);
    // One sample has to fit in a buffer. An RGB32 picture of 640 by 480 needs 1228800 bytes, far
    // more than the usual 65536.
    wanted.cbBuffer = std::max<LONG>(wanted.cbBuffer, Type().lSampleSize);
    IMemAllocator* offered = nullptr;
    HRESULT result = receiver_->GetAllocator(&offered);
    // Takes over the reference that GetAllocator gave, without adding one.
    allocator_.reset(offered);
    if (!FAILED(result)) result = allocator_->SetProperties(&wanted, &actual);
    // An allocator gives out buffers only once it is committed.
    if (!FAILED(result)) result = allocator_->Commit();
    return FAILED(result) ? result : receiver_->NotifyAllocator(offered, false);
}

// Null if the pin has no allocator or the allocator gives no buffer; callers must test for it.
Reference<IMediaSample> CBaseOutputPin::GetDeliveryBuffer() {
    IMediaSample* sample = nullptr;
    if (allocator_) allocator_->GetBuffer(&sample);
    return Reference<IMediaSample>(sample);
}

HRESULT CBaseOutputPin::Deliver(IMediaSample* sample) {
    return receiver_ ? receiver_->Receive(sample) : VFW_E_NOT_CONNECTED;
}

void CBaseOutputPin::DeliverNewSegment(int64_t start) {
    NewSegment(start);
    if (Connected()) Connected()->NewSegment(start);
}

CTransInPlaceInputPin::CTransInPlaceInputPin(CTransInPlaceFilter& filter)
    : CBaseInputPin(filter), output_(filter.Output()) {}

HRESULT CTransInPlaceInputPin::GetAllocatorRequirements(ALLOCATOR_PROPERTIES* properties) {
    // Hands on the wishes of the filter downstream. While the output is unconnected there are
    // none, and the sender keeps its own values.
    return output_.Receiver() ? output_.Receiver()->GetAllocatorRequirements(properties) : E_NOTIMPL;
}

HRESULT CTransInPlaceInputPin::NewSegment(int64_t start) {
    output_.DeliverNewSegment(start);
    return CBaseInputPin::NewSegment(start);
}

HRESULT CTransInPlaceFilter::SetMediaType(const AM_MEDIA_TYPE* type) {
    // The output offers just the type that the input was given, since Copy passes the bytes on
    // unchanged.
    output_.offeredTypes = {*type};
    return S_OK;
}

Reference<IMediaSample> CTransInPlaceFilter::Copy(IMediaSample& sample) {
    auto copy = output_.GetDeliveryBuffer();
    // Setting the length first also checks the capacity: it fails if the new buffer is too small,
    // and nothing is copied.
    if (!copy || FAILED(copy->SetActualDataLength(sample.GetActualDataLength()))) return nullptr;
    BYTE *from = nullptr, *to = nullptr;
    int64_t start = 0, end = 0;
    sample.GetPointer(&from);
    sample.GetTime(&start, &end);
    copy->GetPointer(&to);
    copy->SetTime(start, end);
    std::copy_n(from, sample.GetActualDataLength(), to);
    return copy;
}

HRESULT CAsyncReader::OutputPin::Length(int64_t* total, int64_t* available) {
    *total = stream.Size(available);
    return S_OK;
}

HRESULT CAsyncReader::OutputPin::SyncRead(int64_t position, LONG length, BYTE* buffer) {
    if (length < 0 || MustFail("IAsyncReader::SyncRead")) return E_FAIL;
    if (position % stream.Alignment() != 0) return VFW_E_BADALIGN;
    DWORD read = 0;
    // Setting the pointer and reading must stay together, or another reader could move the pointer
    // in between.
    stream.Lock();
    HRESULT result = stream.SetPointer(position);
    if (result == S_OK) result = stream.Read(buffer, length, false, &read);
    stream.Unlock();
    // A short read is S_FALSE: 100 bytes where 4096 were asked for. std::cmp_less compares the
    // unsigned count with the signed length by value.
    return result == S_OK && std::cmp_less(read, length) ? S_FALSE : result;
}

}  // namespace win
