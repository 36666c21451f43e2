#pragma once

#include "d3d9.h"
#include "gpu_device.h"
#include "references.h"
#include "single_interface.h"

// Direct3D 9, translated for the graphics card of ../gpu.
//
//   d3d9.cpp          the entries and the adapters        d3d9_device.h      making objects, copying, presenting
//   d3d9_abilities.h  formats, and what the card can do   d3d9_pipeline.h    a device's state, and its draws
//   d3d9_surfaces.h   surfaces and textures               d3d9_fixed.h       what stands in for missing shaders
//   d3d9_vertices.h   buffers, and what a vertex holds
namespace win::d3d9 {

template <class Interface>
class Object : public SingleInterface<Interface>, gpu::LiveObject {};

// Hands the reference to a method's caller. For null the method fails with `failure`.
template <class Class, class Interface>
HRESULT Give(Reference<Class> object, Interface** result, HRESULT failure = D3DERR_INVALIDCALL) {
    *result = object.release();
    return *result ? D3D_OK : failure;
}

constexpr HRESULT Checked(bool isValid) { return isValid ? D3D_OK : D3DERR_INVALIDCALL; }

}  // namespace win::d3d9
