#include "kernel.h"
#include "modules.h"

namespace win {

// Windows are drawn in the desktop's own pixels whatever is asked for.
HRESULT SetProcessDpiAwareness(int) { return 0; }

static const Export shcore[] = {{"SetProcessDpiAwareness", SetProcessDpiAwareness}};
extern const ExportTable shcoreExports{"shcore.dll", shcore};

}  // namespace win
