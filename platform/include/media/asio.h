#pragma once

#include "com.h"

// A driver that takes samples in turns into the two halves of a buffer for each channel. Drivers are listed in the
// registry, under "software\asio" of the machine; a driver's class id is the id of its interface too. None is installed
// but by a test.
namespace win {

using ASIOError = LONG;
inline constexpr ASIOError ASE_OK = 0, ASE_NotPresent = -1000, ASE_InvalidParameter = -998, ASE_InvalidMode = -997,
                           ASE_NoClock = -995;

using ASIOSampleType = LONG;
inline constexpr ASIOSampleType ASIOSTInt16LSB = 16, ASIOSTInt24LSB = 17, ASIOSTInt32LSB = 18, ASIOSTFloat32LSB = 19;
// In 32 bits, of which only the lower ones are used.
inline constexpr ASIOSampleType ASIOSTInt32LSB16 = 24, ASIOSTInt32LSB18 = 25, ASIOSTInt32LSB20 = 26,
                                ASIOSTInt32LSB24 = 27;

struct ASIOChannelInfo {
    LONG channel = 0;
    BOOL isInput = false;
    ASIOSampleType type = 0;  // filled in by the call
};

struct ASIOBufferInfo {
    BOOL isInput = false;
    LONG channelNum = 0;
    void* buffers[2] = {};  // filled in by the call
};

// They come on any thread, one at a time, and may call the driver.
struct ASIOCallbacks {
    void (*bufferSwitch)(LONG half, BOOL directProcess) = nullptr;  // this half is to be filled now
    void (*sampleRateDidChange)(double rate) = nullptr;
    LONG (*asioMessage)(LONG selector, LONG value, void* message, double* option) = nullptr;
    void* bufferSwitchTimeInfo = nullptr;
};

// Sizes count the frames of one half.
struct IASIO : IUnknown {
    virtual BOOL init(HWND window) = 0;
    virtual ASIOError getBufferSize(LONG* minimum, LONG* maximum, LONG* preferred, LONG* granularity) = 0;
    virtual ASIOError getChannelInfo(ASIOChannelInfo* info) = 0;
    virtual ASIOError setSampleRate(double rate) = 0;
    virtual ASIOError getSampleRate(double* rate) = 0;
    virtual ASIOError createBuffers(ASIOBufferInfo* infos, LONG count, LONG size, const ASIOCallbacks* callbacks) = 0;
    virtual ASIOError disposeBuffers() = 0;
    virtual ASIOError start() = 0;
    virtual ASIOError stop() = 0;  // no callback runs when it returns
    virtual ASIOError outputReady() = 0;
};

}  // namespace win
