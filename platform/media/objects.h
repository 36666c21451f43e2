#pragma once

#include <vector>

#include "mfapi.h"
#include "single_interface.h"

// The small objects of Media Foundation, for the reader that hands them out.
namespace win {

IMFMediaType* MakeMediaType(const GUID& major, const GUID& subtype);
IMFMediaType* MakePcmMediaType(int channels, int rate);  // of 16 bits
bool IsMediaType(IMFMediaType& type, const GUID& major, const GUID& subtype);

IMFSample* MakeSample(std::vector<BYTE> bytes);

}  // namespace win
