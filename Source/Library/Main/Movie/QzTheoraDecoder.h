#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>

#include "QzClockedPlayer.h"
#include "QzTheoraStream.h"
#include "QzThread.h"

namespace win {
struct IDirect3DSurface9;
}

namespace qz {

// Decodes a Theora stream ahead of the frame that is shown, on a thread of its own, wrapping around from its end to its
// start. The thread sleeps while its stock of pictures is full. The operations are the main thread's.
class TheoraDecoder {
public:
    // Null for a file that is no Ogg Theora, and with a line in the log when memory or threads run out. The file must
    // outlive the result, which stands at frame 0.
    static std::unique_ptr<TheoraDecoder> OpenTheoraDecoder(DataStream& file, int stockSize);
    ~TheoraDecoder();

    struct Info {
        FrameRate rate;
        int frameCount;
        SIZE size, chromaSize;
    };
    Info GetTheoraInfo() const;

    // These choose the current frame, and don't wait for it.
    void SeekTheoraFrame(int frame);      // clamped to the movie
    void AdvanceTheoraFrames(int steps);  // wraps around at the end
    int GetTheoraCurrentFrame() const { return currentFrame_; }

    // The picture of the current frame, valid until the next call; at the deadline the latest that the thread has come
    // to. Nothing when there is none that hasn't been fetched yet.
    std::optional<YuvPicture> FetchTheoraFrame(Deadline deadline);

    // The Direct3D 9 surface with the current frame. Frames reach a device as planes or as an image, so there is none.
    win::IDirect3DSurface9* GetTheoraFrameSurface() const { return nullptr; }
    void InvalidateTheoraSurface() { surfaceLost_ = true; }  // when the device is lost
    bool IsTheoraSurfaceLost() const { return surfaceLost_; }

private:
    struct TheoraFrameStockEntry {
        int packet = -1;
        uint8_t* planes = nullptr;  // Y, then pairs of U and V
    };

    explicit TheoraDecoder(DataStream& file) : stream_(file) {}
    bool AllocateStock(int size);
    bool StartTheoraDecodeThread();
    static int TheoraDecodeThread(LibThread& thread, void* decoder);
    bool TheoraDecodeStep();

    // The callers of these hold the lock.
    bool HasTarget() const;
    void DropStock(size_t count);

    TheoraStream stream_;  // decoded by the thread alone
    LibBuffer<uint8_t> stockMemory_;
    LibThread thread_;
    int currentFrame_ = 0;
    bool surfaceLost_ = false;

    std::mutex lock_;
    std::condition_variable changed_;
    std::deque<TheoraFrameStockEntry> stock_;  // in the order of play
    std::vector<uint8_t*> freePlanes_;
    TheoraFrameStockEntry fetched_;  // the main thread's, until the next fetch
    int target_ = 0;                 // the packet of the current frame
    int lastStocked_ = -1;
    bool outOfData_ = false;  // until the next seek
    bool endRequested_ = false, hasEnded_ = false;
};

}  // namespace qz
