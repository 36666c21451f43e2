#pragma once

// The box in which the player types, opened by the text input command. There is one at a time.

// Once an updated frame: stores what has been typed, and closes the box when the player has finished or when its
// event is gone, as after a load or a return to the title.
void UpdateTextInput();
void DrawTextInput();

bool IsTextInputOpen();  // the keys then type, and do not move the player
