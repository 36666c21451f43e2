#pragma once

// What a back end tells the choice of what draws.
namespace qz {

void GiveUpDirect3D9Extended();  // later starts take the plain form, until SelectGraphicsApi asks for this one again

}  // namespace qz
