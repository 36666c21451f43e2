// What the sanitizers need to know of other people's libraries. Every test program is linked with it.

extern "C" const char* __lsan_default_suppressions() {
    return
        // SDL looks for a D-Bus and loses a few bytes when there is none.
        "leak:libdbus\n"
        // The graphics driver loses shaders when it is told to draw nothing, and its list of an X server's formats.
        // What this program leaves on it shows in the counts of objects.
        "leak:_dri.so\nleak:libgallium\nleak:libGLX_mesa\n"
        // FluidSynth 2.4 starts libinstpatch, whose ipatch_init loses 12 blocks, once. Their stacks end in glib.
        "leak:libglib-2.0\n";
}

// The leak check misreads the thread-local data of the graphics driver at some addresses, and crashes.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }

// The threads of a video decoder hand their frames on by atomics, which the thread sanitizer can't see in libav. The
// same holds for the threads of the graphics driver.
extern "C" const char* __tsan_default_suppressions() {
    return "race:libavcodec.so\nrace:libavutil.so\nrace:libgallium";
}
