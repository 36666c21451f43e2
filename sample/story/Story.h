#pragma once

#include "MapMaker.h"
#include "Palette.h"
#include "Telling.h"

// The parts of "The Harbour Light". A lamplighter comes to a village whose lighthouse has gone dark, on the evening on
// which a boat is to come home.

// Stagecraft.cpp: what all places share.
void AddStagecraft(GameData& game, const std::vector<Scenery>& places);  // its common events, and its rows
Script SetUpWindows();
Script GoTo(MapNumber map, int x, int y, int direction);  // behind the diamonds
Script SetTheLight();                                     // of this map, at this time of the story
EventPage TravellersBook();                               // which saves the game

// Title.cpp: the harbour as a picture, and the title over it.
Script ShowHarbour(Daytime time);
Script ShowLogo(const Text& subtitle);
Script Curtain(int frames);  // of black
inline Script EraseScene() { return ErasePictures({picture::firstOfScene, picture::lastOfScene}); }
Script Title();
Script Petals();  // which fall from the branch, one after the other, for as long as the harbour is shown

// Village.cpp, House.cpp, Cape.cpp: who and what is there.
void PeopleVillage(MapData& map);
void PeopleHouse(MapData& map);
void PeopleCape(MapData& map);

// Scenes.cpp: what happens once.
inline constexpr int minaEvent = 0;  // in the village
Script Arrival();
Script Nightfall();
Script Farewell();
// Homecoming.cpp
Script InTheLampRoom();
