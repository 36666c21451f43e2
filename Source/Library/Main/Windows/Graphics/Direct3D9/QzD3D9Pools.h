#pragma once

#include "d3d9.h"

// Surfaces and textures in system memory, through which pixels go to the Direct3D 9 device and come back. They are lent
// out by an index, kept for the next use of their kind, and released after two seconds without one.
namespace qz {

// The index of an object that is now in use. -1 when it can't be made, when sixteen of its kind are in use, or when
// the pool is full of objects in use.
int D3D9_GetSysMemSurface(int width, int height, win::D3DFORMAT format);
int D3D9_GetSysMemTexture(bool isCubeMap, int width, int height, int levels, win::D3DFORMAT format);

// The object of an index that is in use.
win::IDirect3DSurface9* D3D9_PooledSurface(int index);
win::IDirect3DBaseTexture9* D3D9_PooledTexture(int index);

// Give an object back. An index that isn't in use is ignored. 0.
int D3D9_ReleaseSysMemSurface(int index);
int D3D9_ReleaseSysMemTexture(int index);

int D3D9_ClearSysMemSurfacePool(bool keepBusy);  // 0
int D3D9_ClearSysMemTexturePool(bool keepBusy);  // 0
int D3D9_ReleaseSysMemPools();                   // all of both; 0
int D3D9_TrimSysMemPools();                      // what has lain idle; 0, or -1 on another thread than the main one

// Around a change of the device: the objects are released, and made again with the same sizes and formats.
void D3D9_ReleasePooledObjects();
void D3D9_RecreatePooledObjects();

}  // namespace qz
