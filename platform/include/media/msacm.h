#pragma once

#include "wave_format.h"

// The audio compression manager: it turns the compressed samples of WAVE and MP3 files into PCM of 16 bits. Every
// function gives 0, or the number of an error.
namespace win {

using HACMSTREAM = struct AcmStream*;

inline constexpr UINT ACMERR_NOTPOSSIBLE = 512, ACMERR_UNPREPARED = 514;

inline constexpr WORD WAVE_FORMAT_MPEGLAYER3 = 0x55;
inline constexpr WORD MPEGLAYER3_ID_MPEG = 1;
inline constexpr DWORD MPEGLAYER3_FLAG_PADDING_ISO = 0, MPEGLAYER3_FLAG_PADDING_ON = 1;

#pragma pack(push, 2)
struct MPEGLAYER3WAVEFORMAT {
    WAVEFORMATEX wfx;
    WORD wID = 0;
    DWORD fdwFlags = 0;
    WORD nBlockSize = 0;
    WORD nFramesPerBlock = 0;
    WORD nCodecDelay = 0;
};
#pragma pack(pop)

inline constexpr UINT ACM_METRIC_MAX_SIZE_FORMAT = 50;
UINT acmMetrics(void* object, UINT metric, DWORD* value);

inline constexpr DWORD ACM_FORMATSUGGESTF_WFORMATTAG = 0x10000;
UINT acmFormatSuggest(void* driver, const WAVEFORMATEX* source, WAVEFORMATEX* destination, DWORD size, DWORD flags);

// The destination is the format that was suggested for the source.
inline constexpr DWORD ACM_STREAMOPENF_NONREALTIME = 4;
UINT acmStreamOpen(HACMSTREAM* stream, void* driver, const WAVEFORMATEX* source, const WAVEFORMATEX* destination,
                   void* filter, uintptr_t callback, uintptr_t instance, DWORD flags);
UINT acmStreamClose(HACMSTREAM stream, DWORD flags);

// The most bytes that this many source bytes can become. Fails from 4 GiB on.
inline constexpr DWORD ACM_STREAMSIZEF_SOURCE = 0;
UINT acmStreamSize(HACMSTREAM stream, DWORD sourceSize, DWORD* destinationSize, DWORD flags);

inline constexpr DWORD ACMSTREAMHEADER_STATUSF_PREPARED = 0x20000;
struct ACMSTREAMHEADER {
    DWORD cbStruct = sizeof(ACMSTREAMHEADER);
    DWORD fdwStatus = 0;
    const BYTE* pbSrc = nullptr;
    DWORD cbSrcLength = 0;
    DWORD cbSrcLengthUsed = 0;
    BYTE* pbDst = nullptr;
    DWORD cbDstLength = 0;
    DWORD cbDstLengthUsed = 0;
};
UINT acmStreamPrepareHeader(HACMSTREAM stream, ACMSTREAMHEADER* header, DWORD flags);
UINT acmStreamUnprepareHeader(HACMSTREAM stream, ACMSTREAMHEADER* header, DWORD flags);

// Uses the whole blocks of the source whose samples have room in the destination. An MPEG frame may be spread over
// several calls. A damaged block or frame becomes silence of its length.
inline constexpr DWORD ACM_STREAMCONVERTF_BLOCKALIGN = 4;
UINT acmStreamConvert(HACMSTREAM stream, ACMSTREAMHEADER* header, DWORD flags);

}  // namespace win
