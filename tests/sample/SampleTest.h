#pragma once

#include <functional>
#include <string>

#include "Player.h"
#include "ProgramTest.h"
#include "State.h"

// The sample game in the whole program, and somebody who plays it: he sees where things are, and uses nothing but the
// keys. Few frames are drawn while nobody looks. Whatever doesn't come to an end throws.
class SampleTest : public ProgramTest {
protected:
    static constexpr const char* oddName = "港の灯 copy";  // for a folder

    static void CopyGame(const std::filesystem::path& to);
    static void PackGame(const std::filesystem::path& to);
    // Up to the title's menu, in test play, which checks more.
    void StartGame(const std::filesystem::path& gameFolder);

    void Step(int frames = 1);
    void Tap(SDL_Scancode key);
    TestPicture Look();

    static bool IsChoosing();
    static bool IsFree();  // to walk
    // Reads on until he is free, has to choose or to type, or a message with these words is shown in full.
    void ReadOn(const std::string& words = {});
    void Pick(int choice);
    void TypeName(const char* name);
    // Walks to the map's first event of that name, and speaks to it or steps on it. Stops when any event begins.
    // False when there is no way.
    bool Approach(const std::string& name);
    void Visit(const std::string& name, const std::string& words = {});  // and reads on

    // From the title's menu to the morning after. `look` is told the places that are worth a picture.
    void PlayStory(Language tongue, Guide choice, const std::function<void(const std::string& place)>& look);

    player::Pad* pad = nullptr;  // with one, he leaves the keyboard alone
    int drawEvery = 40;          // frames. A transition ends only in one that is drawn
    int64_t framesPlayed = 0;
    std::function<void()> afterFrame;
};
