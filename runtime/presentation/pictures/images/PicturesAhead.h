#pragma once

#include <span>
#include <string>

// The images and the movie that a waiting script is about to show are loaded meanwhile, so that showing them takes no
// time. What is wrong with one of them is reported when it is shown.

// The names are those that the next lines give, as they stand there. The first few that aren't loaded yet, with one
// movie at most, are begun. Those of former calls are given up once they haven't been named for some seconds.
void LoadPicturesAhead(std::span<const std::string* const> names);

void ForgetPicturesAhead();
