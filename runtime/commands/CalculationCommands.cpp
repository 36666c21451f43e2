// Calculating and comparing: what scripts spend their time on.

#include <cmath>
#include <numbers>

#include "Commands.h"
#include "Condition.h"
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

[[gnu::always_inline]] inline int64_t Calculate(int64_t left, Operation operation, int64_t right) {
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

bool Compare(int32_t left, int32_t comparison, int32_t right) {
    const bool known = static_cast<uint32_t>(comparison) <= static_cast<uint32_t>(Comparison::HasBits);
    return known && Holds(left, static_cast<Comparison>(comparison), right);
}

// The variables that are nothing but a place in memory: the normal ones, and the running common event's numbers.
class PlainVariables {
public:
    PlainVariables() {
        const int32_t commonEvent = runningEventPosition.commonEventId;
        if (HasIndex(gameVariables.commonSelves, commonEvent)) own_ = gameVariables.commonSelves[commonEvent].numbers;
    }

    // Null for any other, and for one that has never been used.
    int32_t* Target(int32_t id) const {
        const uint32_t number = static_cast<uint32_t>(id) - variableId::normal;
        if (number < normal_.size()) [[likely]] {
            return &normal_[number];
        }
        const uint32_t slot = static_cast<uint32_t>(id) - variableId::thisCommonSelf;
        return slot < own_.size() && !variableId::IsCommonStringSlot(slot) ? &own_[slot] : nullptr;
    }
    const int32_t* Value(const int32_t& argument) const {
        return argument < variableId::first ? &argument : Target(argument);
    }

private:
    std::span<int32_t> normal_ = gameVariables.numbers[0], own_;
};

// Runs one line if it only jumps, or calculates or compares with plain variables, and gives the next line; else -1.
int RunPlainLine(const EventCommand& command, int line, const PlainVariables& variables) {
    const int32_t* numbers = command.numbers.data();
    if (command.code == EventCommandCode::Calculate) {
        int32_t* target = variables.Target(numbers[0]);
        const int32_t *left = variables.Value(numbers[1]), *right = variables.Value(numbers[3]);
        if (!target || !left || !right) return -1;
        *target = ClampToInt(Calculate(*left, static_cast<Operation>(numbers[2]), *right));
        variablesChanged = true;
        return line + 1;
    }
    if (command.code == EventCommandCode::If) {
        const int32_t *left = variables.Value(numbers[0]), *right = variables.Value(numbers[2]);
        if (!left || !right) return -1;
        return (Compare(*left, numbers[1], *right) ? line : command.partner) + 1;
    }
    return command.goesTo;
}

// Such lines come in runs, and can neither fail nor wait. Taking a run at once spares them the way through the
// interpreter and its table, which costs more than they do.
void RunPlainLines(Game_Interpreter& interpreter) {
    const PlainVariables variables;
    const std::span<const EventCommand> lines(interpreter.commands);
    int line = interpreter.position.line, count = frameCommandCount;
    for (; line < std::ssize(lines) && count < commandsPerFrame; ++count) {
        const int next = RunPlainLine(lines[line], line, variables);
        if (next < 0) break;
        line = next;
    }
    interpreter.position.line = line;
    frameCommandCount = count;
}

}  // namespace

void ExecCalculateCommand(Game_Interpreter& interpreter, const CalculateArguments& sum) {
    WriteVariable(sum.target, ClampToInt(Calculate(sum.left, static_cast<Operation>(sum.operation), sum.right)));
    RunPlainLines(interpreter);
}

void ExecIfCommand(Game_Interpreter& interpreter, const IfArguments& test) {
    if (!Compare(test.left, test.comparison, test.right)) interpreter.position.line = test.command.partner + 1;
    RunPlainLines(interpreter);
}
