#pragma once

#include <string>

#include "EveryFrame.h"
#include "Game_System.h"
#include "GraphicCache.h"

// The panorama behind the map or the fog over it: an image that wraps around the screen, scrolls by itself and follows
// the map's scrolling. What it shows is set in Game_System.
class Backdrop {
public:
    enum class Kind { Panorama, Fog };
    explicit Backdrop(Kind kind) : kind_(kind) {}

    // Shows what the number in its settings stands for.
    void ApplyNumber();
    // Applies a text or a number that has changed.
    void ApplyChanges();
    // Puts what ApplyChanges would do to its settings into a copy of them.
    void Foresee(BackdropSettings& settings) const;
    // Shows what a loaded game's settings say, and leaves them as they were saved.
    void Restore();
    // Loads its image again, after the graphic cache was emptied.
    void LoadImageAgain();

    // One frame of its own drift.
    void UpdateScroll();
    // Applies what has changed in its settings, and draws it.
    void Draw();

private:
    bool IsFog() const { return kind_ == Kind::Fog; }
    BackdropSettings& Settings() const { return IsFog() ? gameSystem.fog : gameSystem.panorama; }
    bool& TextChanged() const;
    bool IsShown() const { return Settings().number != BackdropSettings::none && imageEntry_ != noGraphicEntry; }
    bool Load(const std::string& fileName);
    // Shows the file that its text names. Further lines give the speeds and the parallax divisor.
    void ApplyText();
    void CheckSize() const;
    void FollowDisplay();
    void Drift();

    Kind kind_;
    int number_ = BackdropSettings::none;  // the one that was applied last
    std::string fileName_;
    int imageEntry_ = noGraphicEntry;
    EveryFrame loads_{2};
    bool driftsOn_ = false;                // a script names the same image again and again
    int travelX_ = 0, travelY_ = 0;        // how far it has scrolled by itself, in eighths of a pixel, within one lap
    int64_t displayX_ = 0, displayY_ = 0;  // the map's display origin, counted on over the laps of a looping map
};
