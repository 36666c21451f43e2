// The same loop of sums, comparisons and branches as an event script and in Lua, with its variables in a table.

#include <benchmark/benchmark.h>

#include <lua.hpp>

#include "Game_Interpreter.h"
#include "Game_Variables.h"
#include "ScriptFlow.h"
#include "ScriptVariable.h"

namespace {

using namespace script;

constexpr int rounds = 100'000;

// The result both scripts must reach, worked out in C++. The sum first passes 500,000 in round
// 1000, with 500,500: it drops to 500, high becomes 1, and low stands at 999 * 3 = 2997.
int Expected() {
    int sum = 0, high = 0, low = 0;
    for (int round = 1; round <= rounds; ++round) {
        sum += round;
        if (sum > 500'000) {
            sum -= 500'000;
            ++high;
        } else {
            low += 3;
        }
    }
    return sum + high + low;
}

void RunScript(benchmark::State& state) {
    const int32_t round = V(1), sum = V(2), high = V(3), low = V(4);
    const EventCommandList list = Script{
        line::FillVariables{round, 4, 0},
        Loop({
            Add(round, 1),
            Add(sum, round),
            If(sum, Is::Greater, 500'000, {Subtract(sum, 500'000), Add(high, 1)}, Add(low, 3)),
            If(round, Is::GreaterOrEqual, rounds, Break()),
        }),
    };
    Game_Interpreter interpreter;
    for (auto _ : state) {
        // This counter lives outside the interpreter, so each run sets it back by hand.
        frameCommandCount = 0;
        interpreter.Start(list, {});
        RunInterpreter(interpreter);
    }
    // The script clears its variables at its start, so they hold the result of the last run alone,
    // however many there were.
    if (ReadVariable(sum) + ReadVariable(high) + ReadVariable(low) != Expected()) state.SkipWithError("wrong result");
}
BENCHMARK(RunScript)->Name("Interpreter/ours");

void RunLua(benchmark::State& state) {
    lua_State* lua = luaL_newstate();
    // Leaves the compiled chunk on the stack. It needs no Lua libraries, so none are opened.
    luaL_loadstring(lua, R"(
        local rounds = ...
        local v = {0, 0, 0, 0}
        while true do
            v[1] = v[1] + 1
            v[2] = v[2] + v[1]
            if v[2] > 500000 then
                v[2] = v[2] - 500000
                v[3] = v[3] + 1
            else
                v[4] = v[4] + 3
            end
            if v[1] >= rounds then break end
        end
        return v[2] + v[3] + v[4])");
    lua_Integer result = 0;
    for (auto _ : state) {
        // lua_call takes the function and its argument off the stack, so a copy is called and the
        // chunk stays for the next iteration.
        lua_pushvalue(lua, -1);
        lua_pushinteger(lua, rounds);
        lua_call(lua, 1, 1);
        result = lua_tointeger(lua, -1);
        lua_pop(lua, 1);
    }
    lua_close(lua);
    if (result != Expected()) state.SkipWithError("wrong result");
}
BENCHMARK(RunLua)->Name("Interpreter/Lua");

}  // namespace
