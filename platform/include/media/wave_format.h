/*
 * Builds and reads the descriptions of sample formats. One helper fills the plain record from
 * channels, rate and width, and a second builds on it to make the extended one. The last goes the
 * other way and gives any plain or extended record one shape, so that a caller need only look at
 * SubFormat.
 */
#pragma once

#include "types.h"

// How sound data is described to devices and codecs. The records are laid out as they stand in WAVE files.
namespace win {

inline constexpr WORD WAVE_FORMAT_PCM = 1, WAVE_FORMAT_IEEE_FLOAT = 3, WAVE_FORMAT_EXTENSIBLE = 0xFFFE;

// The two differ only in the first field, which equals the format tag; ExtendWaveFormat relies on
// this.
inline constexpr GUID KSDATAFORMAT_SUBTYPE_PCM{1, 0, 0x10, {0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71}};
inline constexpr GUID KSDATAFORMAT_SUBTYPE_IEEE_FLOAT{3, 0, 0x10, {0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71}};

#pragma pack(push, 2)
// Packing to 2 bytes keeps this at 18; with the usual alignment it would be padded to 20.
struct WAVEFORMATEX {
    WORD wFormatTag = 0;
    WORD nChannels = 0;
    DWORD nSamplesPerSec = 0;
    DWORD nAvgBytesPerSec = 0;
    WORD nBlockAlign = 0;
    WORD wBitsPerSample = 0;
    WORD cbSize = 0;  // of what follows the record
};
#pragma pack(pop)

struct WAVEFORMATEXTENSIBLE {
    WAVEFORMATEX Format;
    WORD wValidBitsPerSample = 0;
    DWORD dwChannelMask = 0;
    GUID SubFormat;
};
static_assert(sizeof(WAVEFORMATEX) == 18 && sizeof(WAVEFORMATEXTENSIBLE) == 40);

inline constexpr WORD extensibleExtraSize = sizeof(WAVEFORMATEXTENSIBLE) - sizeof(WAVEFORMATEX);

// 2 channels of 16 bits at 44100 give blocks of 4 bytes and 176400 bytes per second.
constexpr WAVEFORMATEX MakePcmWaveFormat(int channels, int rate, int bits) {
    const auto blockAlign = static_cast<WORD>(channels * bits / 8);
    return {.wFormatTag = WAVE_FORMAT_PCM,
            .nChannels = static_cast<WORD>(channels),
            .nSamplesPerSec = static_cast<DWORD>(rate),
            .nAvgBytesPerSec = static_cast<DWORD>(rate) * blockAlign,
            .nBlockAlign = blockAlign,
            .wBitsPerSample = static_cast<WORD>(bits)};
}

// The mask sets the lowest bit for each channel, so 2 channels give 3. The shift has 64 bits so
// that 32 channels still work.
constexpr WAVEFORMATEXTENSIBLE MakeExtensibleWaveFormat(int channels, int rate, int bits, int validBits, bool isFloat) {
    WAVEFORMATEXTENSIBLE format{.Format = MakePcmWaveFormat(channels, rate, bits),
                                .wValidBitsPerSample = static_cast<WORD>(validBits),
                                .dwChannelMask = static_cast<DWORD>((uint64_t{1} << channels) - 1),
                                .SubFormat = isFloat ? KSDATAFORMAT_SUBTYPE_IEEE_FLOAT : KSDATAFORMAT_SUBTYPE_PCM};
    format.Format.wFormatTag = WAVE_FORMAT_EXTENSIBLE;
    format.Format.cbSize = extensibleExtraSize;
    return format;
}

// The format with its extension: the one that follows it, or else the one that its tag and width imply.
inline WAVEFORMATEXTENSIBLE ExtendWaveFormat(const WAVEFORMATEX& format) {
    // The size is checked before the cast, since a shorter record has no extension to read.
    if (format.wFormatTag == WAVE_FORMAT_EXTENSIBLE && format.cbSize >= extensibleExtraSize) {
        return reinterpret_cast<const WAVEFORMATEXTENSIBLE&>(format);
    }
    WAVEFORMATEXTENSIBLE extended{format, format.wBitsPerSample, 0, KSDATAFORMAT_SUBTYPE_PCM};
    // Tag 3 thus becomes KSDATAFORMAT_SUBTYPE_IEEE_FLOAT. The tag and cbSize inside Format stay as
    // they came.
    extended.SubFormat.Data1 = format.wFormatTag;
    return extended;
}

}  // namespace win
