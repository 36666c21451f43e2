#pragma once

#include "PictureList.h"

class SaveDataStream;

// The list of pictures in a save. After a load they go on as they would have; only screenshots are gone.

// Writes the list. Its count has 16 bits, and pictures beyond that are left out.
inline constexpr int maxSavedPictures = 32'767;

void WritePictureListSave(SaveDataStream& stream, const Game_PictureList& list);

// Shows an error box when a save made now would leave pictures out.
void ReportUnsavedPictures();

// False for damaged data; the list then stays as it was. It touches nothing but the list: the pictures have no images
// until RestorePictures puts them on the screen.
bool ReadPictureListSave(SaveDataStream& stream, Game_PictureList& list);

// Puts a list that was read, or a copy of the one on the screen, in that one's place: clears the image cache, loads the
// sources, measures the texts and runs the filters. It needs the save's fonts and system variables.
void RestorePictures(Game_PictureList list);
