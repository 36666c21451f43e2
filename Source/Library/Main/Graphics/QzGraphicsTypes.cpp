/*
 * Defines state that the graphics front end and its back ends share.
 */
#include "QzGraphicsTypes.h"

namespace qz {

GraphicsSystemState graphicsSystem;
ScreenSettings screenSettings;
SoftwareScreens softwareScreens;
DrawState drawState;
// Black is transparent here, unlike the struct's own default of 0xFF00FF.
GraphCreateSettings newGraphSettings{.transparentColor = 0, .alphaTest = true, .loadAlphaFile = true};

}  // namespace qz
