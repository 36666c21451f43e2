#pragma once

namespace qz {

// Runs a pixel loop, built for the newest kind of processor that this one is. The loop takes what it needs by value, so
// that nothing it writes can change that.
template <class Loop>
[[gnu::target("arch=x86-64-v4"), gnu::flatten]] void RunLoopOnV4(Loop loop) {
    loop();
}
template <class Loop>
[[gnu::target("avx2"), gnu::flatten]] void RunLoopOnAvx2(Loop loop) {
    loop();
}
template <class Loop>
[[gnu::flatten]] void RunLoop(Loop loop) {
    if (__builtin_cpu_supports("x86-64-v4")) return RunLoopOnV4(loop);
    if (__builtin_cpu_supports("avx2")) return RunLoopOnAvx2(loop);
    loop();
}

}  // namespace qz
