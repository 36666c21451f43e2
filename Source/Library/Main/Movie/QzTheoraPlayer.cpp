// Plays Ogg Theora, with its Vorbis sound, from a file, an archive or memory.
#include "QzLog.h"
#include "QzSoundDecoder.h"
#include "QzTheoraDecoder.h"

namespace qz {

namespace {

// An upper limit: the decoder stocks fewer when the frames are large.
constexpr int stockedFrames = 20;

// Joins the decoder to the clock of ClockedPlayer, which moves the current frame through the
// overrides below, and copies fetched frames into `picture`.
class TheoraPlayer : public ClockedPlayer {
public:
    bool Open(const MovieLoadParams& params, const ImageSource& source) {
        bytes_.assign(source.memory.begin(), source.memory.end());
        file_ = source.fromMemory ? std::make_unique<MemoryStream>(bytes_) : StreamOpen(source.fileName);
        decoder_ = file_ ? TheoraDecoder::OpenTheoraDecoder(*file_, stockedFrames) : nullptr;
        if (!decoder_) return false;

        const TheoraDecoder::Info info = decoder_->GetTheoraInfo();
        if (!picture.CreateForYuv(info.size, info.chromaSize, !params.convertsOnProcessor)) {
            AddErrorLogTextUtf16(u"Theora ムービーデコードフレームストック用画像バッファの確保に失敗しました\n");
            return false;
        }
        // Rate and frame count have to be set before TotalTime is used below.
        rate_ = info.rate;
        totalFrames_ = info.frameCount;
        sound_.Load(source, soundMethod::vorbis);
        soundLoopsAlone_ = sound_.TotalTime() > TotalTime();
        // Waits without a time limit, so that the new player already has its first picture, unless
        // that can't be decoded.
        ReadFrame(Deadline::Never());
        return true;
    }

    // Times at or past the end are refused without a change. With 300 frames at 30 a second the
    // movie lasts 10000 ms: 9999 is accepted, 10000 gives -1.
    int Seek(int milliseconds) override { return milliseconds < TotalTime() ? ClockedPlayer::Seek(milliseconds) : -1; }

    void InvalidateFrame() override {
        decoder_->InvalidateTheoraSurface();
        ClockedPlayer::InvalidateFrame();
    }

private:
    int64_t TotalTime() const { return rate_.StartOf(totalFrames_, 1000); }

    void AdvanceFrames(int steps) override { decoder_->AdvanceTheoraFrames(steps); }
    bool SeekFrame(int frame) override {
        decoder_->SeekTheoraFrame(frame);
        // The decoder clamps the frame to the movie, so there is nothing to refuse.
        return true;
    }
    int CurrentFrame() const override { return decoder_->GetTheoraCurrentFrame(); }
    void ReadFrame(Deadline deadline) override {
        // Without a new frame the picture stays as it is, and one already delivered isn't handed
        // over again.
        if (const auto frame = decoder_->FetchTheoraFrame(deadline)) picture.Take(*frame);
    }

    std::vector<uint8_t> bytes_;  // of a movie in memory: its owner may free them as soon as it is open
    // Members are destroyed in reverse order: the decoder ends its thread first, and then the
    // stream and the bytes can go. Keep the order of these three.
    std::unique_ptr<DataStream> file_;
    std::unique_ptr<TheoraDecoder> decoder_;
};

}  // namespace

std::unique_ptr<MoviePlayer> OpenTheoraMovie(const MovieLoadParams& params, const ImageSource& source) {
    auto player = std::make_unique<TheoraPlayer>();
    return player->Open(params, source) ? std::move(player) : nullptr;
}

}  // namespace qz
