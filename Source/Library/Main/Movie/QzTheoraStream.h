#pragma once

#include <theora/theora.h>

#include <optional>
#include <vector>

#include "QzStream.h"
#include "QzYuvFrame.h"

namespace qz {

// The first Theora stream of an Ogg file. Its packets of video are numbered from 0, and decoded in any order. Damaged
// parts of the file are skipped.
class TheoraStream {
public:
    explicit TheoraStream(DataStream& file);  // which must outlive it
    TheoraStream(const TheoraStream&) = delete;
    TheoraStream& operator=(const TheoraStream&) = delete;
    ~TheoraStream();

    // Reads the whole file once. False when it has no Theora stream with a picture.
    bool Open();

    // Any thread may ask these.
    const theora_info& Info() const { return info_; }
    SIZE Size() const;
    SIZE ChromaSize() const;
    int PacketCount() const { return static_cast<int>(lastFrames_.size()); }
    int FrameCount() const { return lastFrames_.back() + 1; }
    int PacketOfFrame(int frame) const;  // a frame that no packet reaches is shown by the next packet

    // The picture of a packet, valid until the next call. Nothing when the file can't be read any more.
    std::optional<YuvPicture> DecodeTheoraPackets(int upTo);

private:
    // A page on which packets of video end.
    struct TheoraPageEntry {
        int64_t offset;
        int firstPacket, packetCount;
    };

    bool ReadTheoraHeaders();
    void BuildIndex();

    void ReadFrom(int64_t offset);
    bool ReadPage(ogg_page& page);
    bool ReadPackets();
    void RestartBefore(int packet);
    void DecodeNext();
    YuvPicture CurrentPicture();

    DataStream& file_;
    ogg_sync_state sync_{};
    ogg_stream_state stream_{};
    theora_info info_{};
    theora_comment comment_{};
    theora_state decoder_{};

    std::vector<TheoraPageEntry> pages_;
    std::vector<int> lastFrames_;  // of each packet: the last frame that it or one before it shows
    std::vector<int> keyframes_;   // the packets that need no other, and the first

    int64_t pageOffset_ = 0, readOffset_ = 0;  // of the last page read, and of the next
    std::vector<ogg_packet> packets_;          // that end on that page and haven't been decoded, the next one last
    int nextPacket_ = 0;                       // the number of that one
    int decoded_ = -1;                         // the packet that the decoder has come to
    bool hasPicture_ = false;
    std::vector<uint8_t> blank_;  // a row of black and one of no colour, for a stream that begins with damage
};

}  // namespace qz
