#include "QzD3D11Model.h"
#include "QzD3D9ModelBackEnd.h"
#include "QzGraphicsBackEnd.h"

// The choice of the back end for models.
namespace qz {

ModelBackEnd* GetModelBackEnd() {
    if (!backEnd->IsDeviceCreated()) return nullptr;
    return graphicsSystem.api == GraphicsApi::Direct3D11 ? &GetD3D11ModelBackEnd() : &GetD3D9ModelBackEnd();
}

}  // namespace qz
