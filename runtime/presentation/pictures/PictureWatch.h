#pragma once

#include <set>
#include <string>

struct Game_Picture;

// The numbers that "PictureWatch:" comments have named: what happens to them is told in the debug window.
extern std::set<int> watchedPictures;

enum class PictureWatchKind { Show, Move, Erase };

// The trace of a command that the running event gives; empty unless the picture is watched and the debug window open.
std::string LogPictureWatch(const Game_Picture& picture, PictureWatchKind kind);
