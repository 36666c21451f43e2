#pragma once

#include <string>

#include "Chance.h"
#include "Script.h"

// Makes up scripts of what authors usually do. They need two maps of 20 x 15 tiles with the events 0 to 4, the images
// Hero.png and Sky.png, the sounds Song.wav and Rain.wav, two rows of each in the system database, and a common event
// of that number which anybody may call.
class UsualScripts : public Chance {
public:
    UsualScripts(unsigned seed, int calledEvent) : Chance(seed), calledEvent_(calledEvent) {}

    // For a main event, which also speaks, asks and changes the map.
    script::Script Scene(int commands);
    // For an event that runs beside it.
    script::Script Background(int commands);
    script::Script Command();
    // For an event that runs anew in each frame.
    script::Script Display();
    MoveRouteData Patrol();

    // The switches that the pages of the events 0 to 4 wait for.
    static constexpr int firstSwitch = 50;

private:
    script::Script Talk();
    script::Script ChangeSetting();
    script::Script ChooseAmongPictures();
    script::Script Menu();
    script::Script ChangeScene();
    script::Script ChangePlace();
    script::Script Interfere();
    script::Script MoveSomebody();
    script::Script ChangeMap();
    script::Script ChangeCharacter();
    script::Script ShowPicture();
    script::Script ChangePicture();
    script::Script ColorScreen();
    script::Script PlaySound();
    script::Script Decide();
    script::Script KeepText();
    script::Script KeepRecord();
    script::Script Ask();

    int Character() { return OneOf({-2, -2, -3, 0, 1, 2, 3, 4}); }
    int Frames() { return OneIn(2) ? 0 : Between(1, OneOf({9, 30, 120})); }
    MoveRouteData Route(int flags);
    std::string Words();

    const int calledEvent_;
};
