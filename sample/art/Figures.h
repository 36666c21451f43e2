#pragma once

#include "Canvas.h"

// The sheets of people and animals in "People/", their shadow, and their faces for the message window.

// In the order of the cells of "Window/Faces.png".
enum class Figure { Traveller, Mina, Keeper, Fisher, Baker, Boy, Captain, Dog, Cat };
inline constexpr int figureCount = 9;

const char* SheetOf(Figure figure);
Canvas PaintFromBehind(Figure figure);
void WriteFigures();
