#pragma once

// The numbers of the icons, for \i[n].
enum class Icon { Oil = 1, Fish, Key, Heart, Star };

// The small pictures: windows, cursors and icons, the things that events show, light, fog and the transition.
void WriteTrinkets();
