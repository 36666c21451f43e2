#pragma once

#include "libav.h"
#include "media_bytes.h"

namespace win {

// A kind of media file that may be opened. Playlists, which name other files or addresses, are never opened.
struct ContainerKind {
    const char* name;
    bool hasExactTimes = false;  // after a seek, an audio packet's time is exact to the frame
    bool cutsPadding = false;    // the duration tells where the padding of the last packet begins
    bool isBroadcast = false;    // it has no index, and its times have gaps and may begin anew anywhere
    bool hasStamps = true;       // else the times of its packets are guesses
    bool tellsStart = true;      // else only the first packet tells when the sound begins
};

// A decoder refuses pictures of more pixels, its padding included.
inline constexpr int64_t mostDecodedPixels = 18 << 20;

// A media file, taken apart into the packets of its streams. It reads nothing but the bytes that it is given.
class Container {
public:
    // From the file's start; null for a file of no known kind. The bytes must outlive the result.
    static std::unique_ptr<Container> Open(MediaBytes& bytes);

    const ContainerKind& Kind() const { return *kind_; }

    // The first stream of this type, or null. A cover picture is no video.
    AVStream* Find(AVMediaType type) const;
    // The same, and from now on only that stream and `beside` are read.
    AVStream* Select(AVMediaType type, const AVStream* beside = nullptr);

    // Of the selected stream, in its own units; negative when the file doesn't tell.
    int64_t Duration() const;

    // How much later than the other the pictures or the sound of a movie begin, in units of 100 ns. The little that
    // encoders and their padding cause counts as 0.
    int64_t DelayOf(AVMediaType type) const;

    // The next packet, valid until the next call. Null at the end and on a failure.
    const AVPacket* Read();
    bool HasFailed() const { return failed_; }

    // Seeks to a packet at or before this time of the selected stream.
    bool Seek(int64_t time);

private:
    explicit Container(MediaBytes& bytes) : bytes_(bytes) {}
    bool OpenInput();
    bool ReadHeaders();
    static int ReadBytes(void* self, uint8_t* buffer, int size);
    static int64_t SeekBytes(void* self, int64_t offset, int origin);

    MediaBytes& bytes_;
    av::Owned<AVIOContext> input_;
    av::Owned<AVFormatContext> context_;
    av::Owned<AVPacket> packet_;
    const ContainerKind* kind_ = nullptr;
    AVStream* selected_ = nullptr;
    const AVStream* beside_ = nullptr;
    bool failed_ = false;
};

}  // namespace win
