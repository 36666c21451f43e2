#include "QzGraphicsClients.h"

// The start and the end of the fonts.
namespace qz {

int InitializeFontSystem() { return 0; }
int EndFontSystem() { return 0; }
int RebuildAllFontHandles() { return 0; }

}  // namespace qz
