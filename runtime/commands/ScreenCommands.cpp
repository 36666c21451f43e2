// The commands that tint, filter, freeze and change over the screen.

#include "Commands.h"
#include "Game_System.h"
#include "ScreenFilter.h"
#include "ScreenTone.h"
#include "Transition.h"

namespace {

ScreenFilterSet& FiltersOf(int layer) { return layer == 0 ? gameSystem.mapFilter : gameSystem.screenFilter; }

}  // namespace

void ExecScreenColorCommand(Game_Interpreter& interpreter, const ScreenColorArguments& color) {
    const auto start = color.kind == 0 ? StartScreenTone : StartScreenFlash;
    start({color.red, color.green, color.blue}, color.frames);
    if (color.wait) interpreter.WaitFrames(color.frames);
}

void ExecColorFilterCommand(Game_Interpreter&, const ColorFilterArguments& filter) {
    StartHsbFilter(FiltersOf(filter.layer), {filter.hue, filter.saturation, filter.brightness}, filter.sameHue,
                   filter.frames);
}

void ExecBlurFilterCommand(Game_Interpreter&, const BlurFilterArguments& filter) {
    StartBlurFilter(FiltersOf(filter.layer), filter.blur, filter.frames);
}

void ExecRemoveFiltersCommand(Game_Interpreter&, const RemoveFiltersArguments&) { RemoveScreenFilters(); }

void ExecSetTransitionCommand(Game_Interpreter&, const SetTransitionArguments& transition) {
    ChooseTransition({std::max(transition.image, crossFadeTransition), transition.frames, transition.hold != 0});
}

void ExecPrepareTransitionCommand(Game_Interpreter& interpreter, const PrepareTransitionArguments&) {
    PrepareTransition(interpreter.Watch());
}

void ExecTransitionCommand(Game_Interpreter& interpreter, const TransitionArguments& transition) {
    StartTransition();
    if (transition.wait) interpreter.WaitForTransition();
}

void ExecEndTransitionCommand(Game_Interpreter&, const EndTransitionArguments&) { EndTransition(); }

void ExecFreezeScreenCommand(Game_Interpreter&, const FreezeScreenArguments& freeze) {
    freeze.frozen ? FreezeScreen() : ThawScreen();
}
