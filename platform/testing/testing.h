#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "display.h"
#include "modules.h"

struct SDL_Window;

// What tests may do to the platform. None of it is used outside of tests.
namespace win::testing {

// The system has this module too, until Reset. Its name is in lower case.
void AddModule(const ExportTable& module);

// The module, or the function whatever its module, is no longer found by the look-ups that follow.
void HideModule(const char* name);
void HideFunction(const char* name);

// The `call`-th call from now (1 is the next) of the function fails as it would on a real system, and with `times`
// the ones after it.
void FailCall(const char* function, int call = 1, int times = 1);

// Back to a system where everything works.
void Reset();

// From now on the clocks advance only when a thread sleeps, and a little with every read.
void SetClock(int64_t milliseconds);
void SetPerformanceFrequency(int64_t countsPerSecond);  // 0: there is no performance counter

void SetProcessorCount(unsigned count);
void SetVersion(unsigned platform, unsigned major, unsigned minor, unsigned build, std::u16string_view servicePack);

// The monitors from now on, the primary one first. Without modes they have the usual ones.
struct TestMonitor {
    RECT area;
    int dpi = 96;
    int frequency = 60;
    std::vector<DEVMODEW> modes = {};
    std::optional<RECT> workArea = {};  // less than all where panels lie
};
void SetMonitors(std::vector<TestMonitor> monitors);

// A window of another program, in place of an earlier one of its class.
void AddForeignWindow(std::u16string_view className, const RECT& outer);

// The window on the real desktop: a test that resizes it, or pushes events for it, acts as the player.
SDL_Window* NativeWindow(HWND window);

// The player chooses from the window's menu bar: the item's position in each menu on the way. False when it has none.
bool ChooseMenuItem(HWND window, const std::vector<unsigned>& positions);

// From now on the program has this resource.
void AddResource(int type, int id, std::vector<uint8_t> bytes);

// What a window shows, as 0xFFRRGGBB, and 0 where its shape lets the desktop through.
struct Picture {
    SIZE size;
    std::vector<uint32_t> pixels;
};
Picture ReadWindow(HWND window);

// The next message boxes aren't shown but answered, and their texts kept.
void AnswerMessageBoxes(int answer);
std::vector<std::u16string> TakeMessageBoxes();

}  // namespace win::testing
