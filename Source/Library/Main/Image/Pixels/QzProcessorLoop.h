#pragma once

namespace qz {

// Each of these runs a loop that is built for one generation of processors.
template <class Loop>
[[gnu::target("arch=x86-64-v4"), gnu::flatten]] void RunOnV4(Loop loop) {
    loop();
}
template <class Loop>
[[gnu::target("arch=x86-64-v3"), gnu::flatten]] void RunOnV3(Loop loop) {
    loop();
}
template <class Loop>
[[gnu::target("arch=x86-64-v2"), gnu::flatten]] void RunOnV2(Loop loop) {
    loop();
}

// The newest generation that loops may use. A measurement lowers it, to see what an older processor takes.
inline int newestLoopGeneration = 4;

// Runs a pixel loop with the widest registers that the processor has. The loop captures by value, so that the compiler
// knows that its writes can't change what it captured.
template <class Loop>
[[gnu::flatten]] void RunLoop(Loop loop) {
    if (newestLoopGeneration >= 4 && __builtin_cpu_supports("x86-64-v4")) return RunOnV4(loop);
    if (newestLoopGeneration >= 3 && __builtin_cpu_supports("x86-64-v3")) return RunOnV3(loop);
    if (newestLoopGeneration >= 2 && __builtin_cpu_supports("x86-64-v2")) return RunOnV2(loop);
    loop();
}

}  // namespace qz
