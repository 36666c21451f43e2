#pragma once

#include "types.h"

// The multimedia joystick functions: every pad, by its place among those that are plugged in.
namespace win {

inline constexpr UINT JOYERR_NOERROR = 0, JOYERR_UNPLUGGED = 167;

inline constexpr UINT JOYCAPS_HASZ = 1, JOYCAPS_HASR = 2, JOYCAPS_HASU = 4, JOYCAPS_HASV = 8, JOYCAPS_HASPOV = 0x10;
struct JOYCAPSW {
    UINT wNumButtons = 0, wCaps = 0;
};

inline constexpr DWORD JOY_RETURNALL = 0xFF;
inline constexpr DWORD JOY_POVCENTERED = 0xFFFF;
struct JOYINFOEX {
    DWORD dwFlags = 0;
    DWORD dwXpos = 0, dwYpos = 0, dwZpos = 0, dwRpos = 0, dwUpos = 0, dwVpos = 0;  // 0 to 65535
    DWORD dwButtons = 0;
    DWORD dwPOV = 0;  // hundredths of a degree
};

UINT joyGetDevCapsW(UINT id, JOYCAPSW* capabilities, UINT size);
UINT joyGetPosEx(UINT id, JOYINFOEX* position);

}  // namespace win
