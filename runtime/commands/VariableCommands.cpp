// Moving numbers and strings from variable to variable.

#include "Commands.h"
#include "ErrorReport.h"
#include "LongWork.h"
#include "Numbers.h"

namespace {

void Copy(int32_t target, int32_t source) {
    if (IsStringVariable(target)) return WriteStringVariable(target, ReadAsText(source));
    WriteVariable(target, ReadVariable(source));
}

int32_t Shifted(int32_t id, int32_t offset) { return ClampToInt(int64_t{id} + offset); }

}  // namespace

void ExecSetNumberCommand(Game_Interpreter&, const SetNumberArguments& set) { WriteVariable(set.target, set.number); }

void ExecCopyVariableCommand(Game_Interpreter&, const CopyVariableArguments& copy) {
    Copy(Shifted(copy.target, copy.targetOffset), Shifted(copy.source, copy.sourceOffset));
}

void ExecFillVariablesCommand(Game_Interpreter&, const FillVariablesArguments& fill) {
    const int count = std::clamp(fill.count, 0, variableId::rangeSize);
    const ErrorBoxLimit limit;
    for (int index = 0; index < count && !limit.IsReached() && MayGoOn(); ++index, ++frameCommandCount) {
        Copy(Shifted(fill.first, index), fill.source);
    }
}
