// Calculating with numbers and moving them about.

#include <cmath>
#include <numbers>

#include "Commands.h"
#include "ErrorReport.h"
#include "Numbers.h"
#include "Operation.h"
#include "RandomSource.h"

namespace {

constexpr int fullTurn = 3600;
constexpr double radiansPerUnit = 2 * std::numbers::pi / fullTurn;

int64_t RandomBetween(int64_t low, int64_t high) {
    const int64_t count = high - low + 1;
    int64_t chance = RandomSource();
    if (count > largestRandomNumber) chance = chance * largestRandomNumber + RandomSource();
    return low + chance % count;
}

// Kept apart, so that the everyday operations don't pay for what these need.
[[gnu::noinline]] int64_t CalculateRarely(int64_t left, Operation operation, int64_t right) {
    switch (operation) {
        case Operation::RandomBetween:
            return RandomBetween(std::min(left, right), std::max(left, right));
        case Operation::Angle:
            return FloorRemainder(std::llround(std::atan2(right, left) / radiansPerUnit), fullTurn);
        case Operation::Sine:
            return std::llround(std::sin(left % fullTurn * radiansPerUnit) * right);
        case Operation::Cosine:
            return std::llround(std::cos(left % fullTurn * radiansPerUnit) * right);
        case Operation::SquareRoot:
            return left < 0 ? 0 : std::llround(std::sqrt(left) * right);
        default:
            return left;
    }
}

int64_t Calculate(int64_t left, Operation operation, int64_t right) {
    switch (operation) {
        case Operation::Add:
            return left + right;
        case Operation::Subtract:
            return left - right;
        case Operation::Multiply:
            return left * right;
        case Operation::Divide:
            return right == 0 ? 0 : left / right;
        case Operation::Remainder:
            return right == 0 ? 0 : left % right;
        case Operation::And:
            return left & right;
        case Operation::Or:
            return left | right;
        case Operation::Xor:
            return left ^ right;
        case Operation::Smaller:
            return std::min(left, right);
        case Operation::Larger:
            return std::max(left, right);
        case Operation::Distance:
            return std::abs(left - right);
        default:
            return CalculateRarely(left, operation, right);
    }
}

void Copy(int32_t target, int32_t source) {
    if (IsStringVariable(target)) return WriteStringVariable(target, ReadAsText(source));
    WriteVariable(target, ReadVariable(source));
}

int32_t Shifted(int32_t id, int32_t offset) { return ClampToInt(int64_t{id} + offset); }

}  // namespace

void ExecCalculateCommand(Game_Interpreter&, const CalculateArguments& sum) {
    WriteVariable(sum.target, ClampToInt(Calculate(sum.left, static_cast<Operation>(sum.operation), sum.right)));
}

void ExecSetNumberCommand(Game_Interpreter&, const SetNumberArguments& set) { WriteVariable(set.target, set.number); }

void ExecCopyVariableCommand(Game_Interpreter&, const CopyVariableArguments& copy) {
    Copy(Shifted(copy.target, copy.targetOffset), Shifted(copy.source, copy.sourceOffset));
}

void ExecFillVariablesCommand(Game_Interpreter&, const FillVariablesArguments& fill) {
    const int count = std::clamp(fill.count, 0, variableId::rangeSize);
    const ErrorBoxLimit limit;
    for (int index = 0; index < count; ++index) Copy(Shifted(fill.first, index), fill.source);
    frameCommandCount += count;
}
