#pragma once

#include <vector>

#include "Canvas.h"

enum class Figure { Traveller, Girl, Elder, Fisher, Dog, Cat };

// The steps of those who walk, to the right; the cat with open and with closed eyes.
std::vector<Canvas> PaintFigure(Figure figure);
