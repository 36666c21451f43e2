#pragma once

#include "Game_Picture.h"

// Where and how a picture appears in this frame, with its move, its effects and the map's position. In game pixels.
struct PicturePlacement {
    enum class Form {
        Box,      // an upright image, a window frame or a shape
        Turned,   // an image about the box's top left
        Corners,  // an image on the picture's drawnCorners
        Text,     // at the origin of the picture's text object
    };
    Form form = Form::Box;
    PictureBox<int> box;

    double scaleX = 1, scaleY = 1;  // of a turned image and a text
    double singleScale = 1;         // for old game data, which turn images with one scale
    int angle = 0;
    int alpha = 0;
    PictureColor effectColor{};
    int cell = 0;  // from 1
};

// Notes in the picture where it is: its drawn box or corners, its wrap shift and the origin of its text.
PicturePlacement PlacePicture(Game_Picture& picture);
