#include "QzTheoraStream.h"

#include <algorithm>
#include <cstring>

#include "QzMoviePicture.h"

namespace qz {

namespace {

constexpr int blockSize = 64 * 1024;
constexpr int headerCount = 3;
constexpr int longestJump = 100'000;  // in frames; a longer one is damage
constexpr int mostFrames = 1 << 30;

// Whether the chrominance has half as many samples as there are pixels.
int HalvedAcross(const theora_info& info) { return info.pixelformat != OC_PF_444; }
int HalvedDown(const theora_info& info) { return info.pixelformat == OC_PF_420; }

}  // namespace

TheoraStream::TheoraStream(DataStream& file) : file_(file) {
    ogg_sync_init(&sync_);
    theora_info_init(&info_);
    theora_comment_init(&comment_);
}

TheoraStream::~TheoraStream() {
    if (decoder_.internal_decode) theora_clear(&decoder_);
    theora_comment_clear(&comment_);
    theora_info_clear(&info_);
    ogg_stream_clear(&stream_);
    ogg_sync_clear(&sync_);
}

bool TheoraStream::Open() {
    char mark[4] = {};
    file_.Read(mark, 1, sizeof mark);
    if (std::memcmp(mark, "OggS", sizeof mark) != 0 || !ReadTheoraHeaders()) return false;
    if (!IsMovieSize(info_.width, info_.height) || !IsMovieSize(info_.frame_width, info_.frame_height)) return false;
    if (theora_decode_init(&decoder_, &info_) != 0) {
        decoder_ = {};
        return false;
    }
    BuildIndex();
    RestartBefore(0);
    return PacketCount() > 0;
}

SIZE TheoraStream::Size() const { return {static_cast<int>(info_.frame_width), static_cast<int>(info_.frame_height)}; }

SIZE TheoraStream::ChromaSize() const { return {Size().cx >> HalvedAcross(info_), Size().cy >> HalvedDown(info_)}; }

int TheoraStream::PacketOfFrame(int frame) const {
    return static_cast<int>(std::ranges::lower_bound(lastFrames_, frame) - lastFrames_.begin());
}

// Each stream begins with a page of its own, before all other pages.
bool TheoraStream::ReadTheoraHeaders() {
    ReadFrom(0);
    ogg_page page;
    ogg_packet packet;
    int headers = 0;
    while (headers < headerCount && ReadPage(page)) {
        if (headers == 0) {
            if (!ogg_page_bos(&page)) return false;
            ogg_stream_clear(&stream_);
            ogg_stream_init(&stream_, ogg_page_serialno(&page));
        }
        ogg_stream_pagein(&stream_, &page);
        for (int result; headers < headerCount && (result = ogg_stream_packetout(&stream_, &packet)) != 0; ++headers) {
            if (result > 0 && theora_decode_header(&info_, &comment_, &packet) == 0) continue;
            if (headers > 0) return false;
            break;
        }
    }
    return headers == headerCount;
}

void TheoraStream::BuildIndex() {
    ReadFrom(0);
    for (int frame = 0; std::max(frame, PacketCount()) < mostFrames && ReadPackets();) {
        pages_.push_back({pageOffset_, PacketCount(), static_cast<int>(packets_.size())});
        for (auto packet = packets_.rbegin(); packet != packets_.rend(); ++packet, ++frame) {
            if (keyframes_.empty() || theora_packet_iskeyframe(&*packet) == 1) keyframes_.push_back(PacketCount());
            // Only the last packet of a page tells its frame.
            const int64_t told = packet->granulepos < 0 ? -1 : theora_granule_frame(&decoder_, packet->granulepos);
            if (told >= 0 && std::abs(told - frame) <= longestJump) frame = static_cast<int>(told);
            lastFrames_.push_back(lastFrames_.empty() ? frame : std::max(frame, lastFrames_.back()));
        }
    }
}

void TheoraStream::ReadFrom(int64_t offset) {
    file_.Seek(offset, SeekOrigin::Start);
    readOffset_ = offset;
    ogg_sync_reset(&sync_);
    ogg_stream_reset(&stream_);
    packets_.clear();
}

// Reads the next page, whatever stream it belongs to. False at the end of the file.
bool TheoraStream::ReadPage(ogg_page& page) {
    while (true) {
        const long size = ogg_sync_pageseek(&sync_, &page);  // negative: so many bytes were no page
        pageOffset_ = readOffset_;
        readOffset_ += std::abs(size);
        if (size > 0) return true;
        if (size < 0) continue;
        char* block = ogg_sync_buffer(&sync_, blockSize);
        const size_t read = block ? file_.Read(block, 1, blockSize) : 0;
        if (read == 0 || ogg_sync_wrote(&sync_, static_cast<long>(read)) < 0) return false;
    }
}

// Reads on to the next page on which packets of the video end, and takes those. False at the end of the file.
bool TheoraStream::ReadPackets() {
    packets_.clear();
    for (ogg_page page; packets_.empty() && ReadPage(page);) {
        if (ogg_stream_pagein(&stream_, &page) != 0) continue;
        ogg_packet packet;
        while (const int result = ogg_stream_packetout(&stream_, &packet)) {
            if (result > 0 && theora_packet_iskeyframe(&packet) >= 0) packets_.push_back(packet);
        }
    }
    std::ranges::reverse(packets_);
    return !packets_.empty();
}

// A packet may begin as early as on the page on which the one before it ends.
void TheoraStream::RestartBefore(int packet) {
    const auto after = std::ranges::lower_bound(pages_, packet, {}, &TheoraPageEntry::firstPacket);
    ReadFrom(after == pages_.begin() ? 0 : std::prev(after)->offset);
    decoded_ = packet - 1;
}

std::optional<YuvPicture> TheoraStream::DecodeTheoraPackets(int upTo) {
    const int keyframe = *std::prev(std::ranges::upper_bound(keyframes_, upTo));
    if (upTo < decoded_ || keyframe > decoded_ + 1) RestartBefore(keyframe);
    while (decoded_ < upTo) {
        if (!packets_.empty()) {
            DecodeNext();
            continue;
        }
        const bool isRead = ReadPackets();
        const auto page = std::ranges::lower_bound(pages_, pageOffset_, {}, &TheoraPageEntry::offset);
        if (!isRead || page == pages_.end()) {
            decoded_ = INT32_MAX;  // whatever is asked next makes a new start
            return std::nullopt;
        }
        // After a restart the first packet of the page may be missing.
        nextPacket_ = page->firstPacket + page->packetCount - static_cast<int>(packets_.size());
    }
    return CurrentPicture();
}

// An empty packet and a damaged one leave the picture as it is.
void TheoraStream::DecodeNext() {
    ogg_packet& packet = packets_.back();
    if (nextPacket_ > decoded_) {
        if (packet.bytes > 0 && theora_decode_packetin(&decoder_, &packet) == 0) hasPicture_ = true;
        decoded_ = nextPacket_;
    }
    packets_.pop_back();
    ++nextPacket_;
}

YuvPicture TheoraStream::CurrentPicture() {
    const auto [width, height] = Size();
    YuvPicture picture{
        .width = width, .height = height, .chromaWidth = ChromaSize().cx, .chromaHeight = ChromaSize().cy};
    yuv_buffer coded;
    if (!hasPicture_ || theora_decode_YUVout(&decoder_, &coded) != 0) {
        constexpr uint8_t black = 16, noColor = 128;
        blank_.assign(width, black);
        blank_.resize(2 * width, noColor);
        picture.y.first = blank_.data();
        picture.u.first = picture.v.first = blank_.data() + width;
        return picture;
    }
    const ptrdiff_t x = info_.offset_x, y = info_.offset_y;
    const ptrdiff_t chromaCorner = (y >> HalvedDown(info_)) * coded.uv_stride + (x >> HalvedAcross(info_));
    picture.y = {coded.y + y * coded.y_stride + x, coded.y_stride};
    picture.u = {coded.u + chromaCorner, coded.uv_stride};
    picture.v = {coded.v + chromaCorner, coded.uv_stride};
    return picture;
}

}  // namespace qz
