/*
 * Decodes pictures on a thread of its own into a stock, from which the main thread fetches the one
 * that is due. Seeking and advancing set `target_`; the thread decodes that packet if it is
 * missing, and otherwise the ones that follow. Both sides share the stock, the free blocks and the
 * flags under `lock_`, and wake each other through `changed_`. Blocks of memory circulate between
 * the free list, the stock and the fetched picture, and aren't allocated anew.
 */
#include "QzTheoraDecoder.h"

#include <algorithm>

#include "QzLog.h"

namespace qz {

std::unique_ptr<TheoraDecoder> TheoraDecoder::OpenTheoraDecoder(DataStream& file, int stockSize) {
    std::unique_ptr<TheoraDecoder> decoder(new TheoraDecoder(file));
    const bool isOpen =
        decoder->stream_.Open() && decoder->AllocateStock(stockSize) && decoder->StartTheoraDecodeThread();
    return isOpen ? std::move(decoder) : nullptr;
}

TheoraDecoder::~TheoraDecoder() {
    // Without a thread, as after a failed opening, nobody would set `hasEnded_` and the wait would
    // not end.
    if (!IsLibThreadValid(thread_)) return;
    std::unique_lock lock(lock_);
    endRequested_ = true;
    changed_.notify_all();
    changed_.wait(lock, [&] { return hasEnded_; });
    CloseLibThread(thread_);
}

TheoraDecoder::Info TheoraDecoder::GetTheoraInfo() const {
    const FrameRate rate(stream_.Info().fps_numerator, stream_.Info().fps_denominator);
    return {rate, stream_.FrameCount(), stream_.Size(), stream_.ChromaSize()};
}

void TheoraDecoder::SeekTheoraFrame(int frame) {
    currentFrame_ = std::clamp(frame, 0, stream_.FrameCount() - 1);
    const std::lock_guard guard(lock_);
    target_ = stream_.PacketOfFrame(currentFrame_);
    // A failed packet had put the thread to sleep. The new target may be decodable, so it gets
    // another try.
    outOfData_ = false;
    changed_.notify_all();
}

void TheoraDecoder::AdvanceTheoraFrames(int steps) {
    if (steps <= 0) return;
    // With 300 frames, 5 steps from frame 298 lead to 303 % 300 = 3. The sum is taken in 64 bits
    // so that it can't overflow.
    currentFrame_ = static_cast<int>((int64_t{currentFrame_} + steps) % stream_.FrameCount());
    const std::lock_guard guard(lock_);
    target_ = stream_.PacketOfFrame(currentFrame_);
    if (!HasTarget()) changed_.notify_all();
}

std::optional<YuvPicture> TheoraDecoder::FetchTheoraFrame(Deadline deadline) {
    std::unique_lock lock(lock_);
    if (fetched_.packet == target_) return std::nullopt;
    for (int64_t left; !HasTarget() && !outOfData_ && (left = deadline.Left()) > 0;) {
        // Waits at most a second at a time, since the time left of Deadline::Never is too long to
        // be added to a clock's reading.
        changed_.wait_for(lock, std::chrono::microseconds(std::min(left, FrameRate::second)));
    }
    if (stock_.empty() || (outOfData_ && !HasTarget())) return std::nullopt;

    const size_t place = std::ranges::find(stock_, target_, &TheoraFrameStockEntry::packet) - stock_.begin();
    // Drops what comes before the target, or all but the latest picture when the target is
    // missing. With 10 to 13 in stock, target 12 drops two and takes 12; target 15 drops three and
    // takes 13.
    DropStock(std::min(place, stock_.size() - 1));
    if (stock_.front().packet > target_) return std::nullopt;  // from before a jump back
    // The swap puts the previously fetched block into the stock, and the drop then frees it. The
    // new one belongs to neither list, so the thread can't overwrite it while it is in use.
    std::swap(fetched_, stock_.front());
    DropStock(1);
    changed_.notify_all();
    return ViewPackedPlanes(fetched_.planes, stream_.Size(), stream_.ChromaSize());
}

// Makes room for the pictures that are decoded ahead, fewer when they are huge, and for the one that was fetched last.
bool TheoraDecoder::AllocateStock(int size) {
    constexpr size_t mostBytes = 128 << 20, fewest = 2;
    const size_t bytes = PackedPlanesBytes(stream_.Size(), stream_.ChromaSize());
    // At least two, because the thread keeps the latest picture while it decodes a missing target
    // and needs a free block beside it. A 4096x4096 frame with chrominance of half the width and
    // height takes 24 MiB, which allows 5.
    const size_t count = std::max(std::min<size_t>(size, mostBytes / bytes), fewest);
    stockMemory_ = AllocLibBuffer<uint8_t>((count + 1) * bytes);
    if (!stockMemory_) {
        AddErrorLogTextUtf16(u"Theora ムービーデコードフレームストック用のメモリ確保に失敗しました\n");
        return false;
    }
    for (size_t i = 0; i < count; ++i) freePlanes_.push_back(&stockMemory_[i * bytes]);
    fetched_.planes = &stockMemory_[count * bytes];
    return true;
}

bool TheoraDecoder::StartTheoraDecodeThread() {
    if (StartLibThread(thread_, TheoraDecodeThread, this) < 0) {
        AddErrorLogTextUtf16(u"Theora ムービーデコード用スレッドの作成に失敗しました\n");
        return false;
    }
    ResumeLibThread(thread_);
    return true;
}

int TheoraDecoder::TheoraDecodeThread(LibThread&, void* decoder) {
    while (static_cast<TheoraDecoder*>(decoder)->TheoraDecodeStep()) continue;
    return 0;
}

// Stocks one picture: the target's, or else the one after the last. False when the thread is to end.
bool TheoraDecoder::TheoraDecodeStep() {
    std::unique_lock lock(lock_);
    changed_.wait(lock, [&] { return endRequested_ || (!outOfData_ && (!HasTarget() || !freePlanes_.empty())); });
    if (endRequested_) {
        hasEnded_ = true;
        changed_.notify_all();
        return false;
    }

    // Without the target the stock is of no use, but for the latest picture, which is better than none.
    const int packet = HasTarget() ? (lastStocked_ + 1) % stream_.PacketCount() : target_;
    if (!HasTarget() && !stock_.empty()) DropStock(stock_.size() - 1);
    uint8_t* planes = freePlanes_.back();
    freePlanes_.pop_back();

    // Decoding runs without the lock, so that the main thread can seek or fetch meanwhile. The
    // block has left the free list and is this thread's alone.
    lock.unlock();
    const auto picture = stream_.DecodeTheoraPackets(packet);
    if (picture) PackPlanes(*picture, planes);
    lock.lock();

    if (picture) {
        stock_.push_back({lastStocked_ = packet, planes});
    } else {
        freePlanes_.push_back(planes);
        // Ends the wait of a fetch whose target can't be decoded, and lets the thread sleep
        // instead of failing again and again.
        outOfData_ = HasTarget() || packet == target_;  // else a seek has come in between
    }
    changed_.notify_all();
    return true;
}

bool TheoraDecoder::HasTarget() const {
    return fetched_.packet == target_ || std::ranges::count(stock_, target_, &TheoraFrameStockEntry::packet) > 0;
}

// Gives up the oldest pictures.
void TheoraDecoder::DropStock(size_t count) {
    for (; count > 0; --count) {
        freePlanes_.push_back(stock_.front().planes);
        stock_.pop_front();
    }
}

}  // namespace qz
