#pragma once

// What the sanitizers need to know in a test program that meets a real desktop or a driver of OpenGL.

// SDL looks for a D-Bus and loses a few bytes when there is none. The driver loses shaders when it is told to draw
// nothing; what this program leaves on it shows in the counts of objects.
extern "C" inline __attribute__((used)) const char* __lsan_default_suppressions() {
    return "leak:libdbus\nleak:_dri.so\nleak:libgallium";
}
// The leak check misreads the thread-local data of the graphics driver at some addresses, and crashes.
extern "C" inline __attribute__((used)) const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }
