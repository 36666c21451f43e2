/*
 * Holds the settings that loads without settings of their own start from, with functions to change
 * and query them. Changing them doesn't alter the format of images that exist already.
 */
#include "QzGraphicsTypes.h"

// What the program chooses for the graphs that it makes from now on.
namespace qz {

GraphCreateSettings newGraphSettings{.transparentColor = 0, .alphaTest = true, .loadAlphaFile = true};

int SetNewGraphsDeletable(bool deletable) {
    newGraphSettings.isProtected = !deletable;
    return 0;
}
bool GetNewGraphsDeletable() { return !newGraphSettings.isProtected; }

int EnableAlphaImageFileLoad(bool enable) {
    newGraphSettings.loadAlphaFile = enable;
    return 0;
}

int EnablePaletteGraphs(bool enable) {
    newGraphSettings.keepPalette = enable;
    return 0;
}

int SetTransparentColor(int red, int green, int blue) {
    // With an 8-bit screen the call changes nothing yet reports success, whereas
    // QueryTransparentColor returns -1.
    if (GetScreenColorBits() == 8) return 0;
    // Packs red, green and blue from the high byte down: (255, 128, 0) gives 0xFF8000. Just the
    // low 8 bits of a value count, so 256 acts as 0.
    newGraphSettings.transparentColor = (red & 0xFF) << 16 | (green & 0xFF) << 8 | (blue & 0xFF);
    return 0;
}

int QueryTransparentColor(int* red, int* green, int* blue) {
    if (GetScreenColorBits() == 8) return -1;
    const uint32_t color = newGraphSettings.transparentColor;
    if (red) *red = color >> 16;
    if (green) *green = color >> 8 & 0xFF;
    if (blue) *blue = color & 0xFF;
    return 0;
}

int EnableColorKeyTransparency(bool enable) {
    newGraphSettings.colorKeyTransparency = enable;
    return 0;
}

}  // namespace qz
