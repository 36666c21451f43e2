#pragma once

#include <vector>

#include "mfapi.h"

// The small objects of Media Foundation, for the reader that hands them out.
namespace win {

// An object that is never asked for another interface than the one it was handed out by.
template <class Interface>
class MediaObject : public ReferenceCounted<Interface> {
public:
    HRESULT QueryInterface(const GUID&, void** object) override {
        *object = nullptr;
        return E_NOINTERFACE;
    }
};

IMFMediaType* MakePcmMediaType(int channels, int rate);  // of 16 bits
bool IsPcmMediaType(IMFMediaType& type);

IMFSample* MakeSample(std::vector<BYTE> bytes);

}  // namespace win
