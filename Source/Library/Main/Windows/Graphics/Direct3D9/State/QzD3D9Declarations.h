#pragma once

#include "d3d9.h"

// The layouts of the vertices that Direct3D 9 draws: as formats of its fixed pipeline, and as declarations for vertex
// shaders. The declarations exist only while shaders are in use.
namespace qz {

enum class D3D9VertexCode : int {
    ScreenList,          // a caller's ScreenVertex
    ScreenPlain,         // position with rhw, colour
    ScreenTextured,      // and one set of coordinates
    ScreenBlended,       // position with rhw, two colours, two sets
    ScreenShader,        // the same, for a caller's pixel shader
    SpacePlain,          // position, colour
    SpaceTextured,       // and one set
    SpaceLit,            // position, normal, two colours, two sets
    SpaceShader,         // and a second position, tangent and binormal
    ScreenEightSets,     // position with rhw, colour, eight sets
    UserShader,          // as SpaceLit, for a caller's vertex shader
    UserShaderTangents,  // as SpaceShader, likewise
    Count
};

win::DWORD D3D9_GetVertexFormat(D3D9VertexCode code);  // 0 for the two codes that have none

// Null while there is no such declaration.
win::IDirect3DVertexDeclaration9* D3D9_GetVertexDeclaration(D3D9VertexCode code);

// A vertex of a model: position, bones, tangents, normal, two colours and sets of four coordinates, in this order.
struct D3D9ModelVertexLayout {
    bool hasTangents = false;
    int boneGroups = 0;      // 0 to 2, each of four indices and four weights
    int coordinateSets = 0;  // 0 to 8
};
int D3D9State_SetModelVertexDeclaration(const D3D9ModelVertexLayout& layout);  // 0; -1 while there is none such

int D3D9_CreateVertexDeclarations();   // all of them anew; one that fails stays null. 0
int D3D9_ReleaseVertexDeclarations();  // takes the shaders off the device first. 0

}  // namespace qz
