/*
 * Picks the back end that draws, and brings the graphics up and down around it. Choices such as
 * SelectGraphicsApi only set flags before the library starts; StartBackEnd reads them when
 * InitGraphicsSystem runs. backEnd points at the software back end whenever no other is chosen, so
 * it is never null. A failed start goes through EndGraphicsSystem, as a normal end does.
 */
#include "QzGraphicsStart.h"

#include "QzDeviceBuffers.h"
#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsLight.h"
#include "QzGraphicsScreen.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"
#include "QzSoftwareBackEnd.h"
#include "QzWindowSystem.h"

// The choice of what draws, and the start and end of the graphics.
namespace qz {

GraphicsSystemState graphicsSystem;
GraphicsBackEnd* backEnd = &softwareBackEnd;

namespace {

constexpr int emptyFrames = 6;  // that a new screen shows first

GraphicsSystemState& state = graphicsSystem;
bool usesGdiWithDevice = false;

// Once the library has started, the setting is left alone and the caller gets -1.
int Choose(bool& setting, bool value) {
    if (IsLibraryStarted()) return -1;
    setting = value;
    return 0;
}

// The devices in their order, and software when there is none that starts.
int StartBackEnd() {
    for (GraphicsBackEnd* device : GetDeviceBackEnds()) {
        if (state.softwareRequested) break;
        if (device->Api() == GraphicsApi::Direct3D11 && state.direct3D11Forbidden) continue;
        // Set before Start, so that whatever Start calls already finds this device in backEnd and
        // state.api.
        backEnd = device;
        state.api = device->Api();
        if (device->Start() == 0) return 0;
    }
    backEnd = &softwareBackEnd;
    state.api = GraphicsApi::Software;
    return backEnd->Start();
}

int StartEverything() {
    // Comes first, because the colour depth read below is settled here.
    CompleteScreenSettings();
    const ScreenSettings& screen = screenSettings;
    MemImgSetDefaultColorType(screen.colorBits == 16 ? MemImgColorType::RGB16 : MemImgColorType::RGB32);
    RegisterGraphType();
    RegisterShaderType();
    RegisterDeviceBufferTypes();
    if (StartBackEnd() != 0) return -1;

    // The abilities and `running` must be set before anything makes shaders, since
    // CreateShaderFromBytes refuses without them.
    RefreshDeviceAbilities();
    state.running = true;
    // Devices get 32 bits even when 16 were asked for; only software keeps the chosen depth.
    SetScreenColorBits(state.api == GraphicsApi::Software ? screen.colorBits : 32);
    backEnd->ResetDeviceState();
    ResetDrawState();
    InitializeFontSystem();
    InitializeMaskSystem();
    return backEnd->CompleteStartup();
}

}  // namespace

void RefreshDeviceAbilities() { state.device = backEnd->Abilities(); }

int EnableHardwareAcceleration(bool enable) { return Choose(state.softwareRequested, !enable); }
int SetAllowDirect3D11(bool allow) { return Choose(state.direct3D11Forbidden, !allow); }

// False doesn't mean software: it selects type 1, the plain Direct3D 9, with Direct3D 11
// forbidden.
int EnableHardwareForDirect3D9(bool enable) { return enable ? EnableHardwareAcceleration(true) : SelectGraphicsApi(1); }

int SelectGraphicsApi(int type) {
    if (IsLibraryStarted() || type < 0 || type > 3) return -1;
    state.softwareRequested = false;
    // Type 3 merely allows Direct3D 11 again and leaves the extended flag as it was; 2 sets that
    // flag, 0 and 1 clear it.
    state.direct3D11Forbidden = type != 3;
    if (type != 3) state.direct3D9Extended = type == 2;
    return 0;
}

void GiveUpDirect3D9Extended() { state.direct3D9Extended = false; }

// Before the start this answers from the request alone; a start that finds no working device can
// still end in software.
bool IsHardwareDrawing() { return state.running ? state.api != GraphicsApi::Software : !state.softwareRequested; }

int SetUseGdiWithDevice(bool use) {
    usesGdiWithDevice = use;
    backEnd->SetDeviceDialogBoxMode(false);
    // Turning it on always passes through off first, also when it was on already.
    if (use) backEnd->SetDeviceDialogBoxMode(true);
    return 0;
}

bool GetUseGdiWithDevice() { return usesGdiWithDevice; }

int InitGraphicsSystem() {
    if (state.running) return 0;
    if (StartEverything() != 0) {
        EndGraphicsSystem();
        return -1;
    }
    // A screen that was just switched on shows whatever it finds: it gets a few empty frames.
    const VSyncPause pause;
    for (int frame = 0; frame < emptyFrames; ++frame) {
        ClearDrawTarget();
        FlipScreen();
    }
    return 0;
}

// Also takes away what a failed start leaves.
int EndGraphicsSystem() {
    EndGraphsAhead();
    EndFontSystem();
    state.ending = true;
    UnlockDrawTargetPixels();
    TerminateMaskSystem();
    DeleteAllModels();
    DeleteAllModelBases();
    DeleteAllLive2DModels();
    // The handle types go while the back end still runs, because destroying a ShaderRecord calls
    // backEnd->ReleaseShader.
    UnregisterGraphType();
    UnregisterDeviceBufferTypes();
    UnregisterShaderType();
    EndLights();
    ClearDrawState();  // last, because deleting the draw target selects the screen
    backEnd->End();
    ForgetDisplays();
    backEnd = &softwareBackEnd;
    state.api = GraphicsApi::Software;
    // Fields are reset one by one, so the choices made before the start hold for the next one.
    state.device = {};
    state.ending = state.running = false;
    return 0;
}

}  // namespace qz
