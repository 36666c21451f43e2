#pragma once

#include "QzModelBackEnd.h"

// Models on Direct3D 9. A list is drawn from its buffers with shaders, and where that can't be done from memory with
// the fixed pipeline.
namespace qz {

ModelBackEnd& GetD3D9ModelBackEnd();

}  // namespace qz
