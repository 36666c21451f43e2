#pragma once

// Whether a message or a choice keeps the player from walking, also between two of them that a parallel event shows. In
// the frame after the first, a common event has asked for the second already. A page does so only after the player's
// turn.
bool IsHeldByWindow();
