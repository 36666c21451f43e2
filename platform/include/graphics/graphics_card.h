#pragma once

namespace win {

// Windows has no such function. A real window that a graphics card can paint loads the card's driver as it is made, so
// a program that will draw in software says so before it makes one. Until it says otherwise there is no card for it.
void WantGraphicsCard(bool wanted);

}  // namespace win
