/*
 * Holds the one OpenGL context of the process and the hidden window it is made for. OpenContext
 * has to succeed first: it loads the functions into `gl`, checks for version 3.3, gathers the
 * extensions and sets what stays set. From then on UseContext makes the context current before
 * work, and UseWindow moves it to a window. Faults are heard through the driver's callback if
 * testing asks for it, or polled with TakeOpenGlError.
 */
#include "opengl.h"

#include <cstdlib>
#include <set>

#include "gpu_device.h"
#include "opengl_window.h"

namespace win::gpu {

namespace {

SDL_Window* hiddenWindow = nullptr;
SDL_GLContext context = nullptr;
std::set<std::string, std::less<>> extensions;
bool processEnds = false;
// The trials alive now. As a count it lets them nest; HearDriver reports nothing until it is 0
// again.
int trials = 0;

SDL_GLContext CreateContext() {
    const struct {
        SDL_GLattr name;
        int value;
    } wanted[] = {
        {SDL_GL_CONTEXT_MAJOR_VERSION, 3},
        {SDL_GL_CONTEXT_MINOR_VERSION, 3},
        {SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE},
        {SDL_GL_CONTEXT_FLAGS, testing::graphics.reportOpenGlErrors ? SDL_GL_CONTEXT_DEBUG_FLAG : 0},
    };
    int before[std::size(wanted)] = {};
    for (size_t i = 0; i < std::size(wanted); ++i) {
        SDL_GL_GetAttribute(wanted[i].name, &before[i]);
        SDL_GL_SetAttribute(wanted[i].name, wanted[i].value);
    }
    const SDL_GLContext created = SDL_GL_CreateContext(hiddenWindow);
    // A renderer of SDL that finds other values than its own makes its window anew.
    for (size_t i = 0; i < std::size(wanted); ++i) SDL_GL_SetAttribute(wanted[i].name, before[i]);
    return created;
}

template <class Function>
bool Load(Function& function, const char* name) {
    function = reinterpret_cast<Function>(SDL_GL_GetProcAddress(name));
    return function != nullptr;
}

bool LoadFunctions() {
    bool all = true;
#define LOAD_FUNCTION(name) all &= Load(gl.name, "gl" #name);
    OPENGL_FUNCTIONS(LOAD_FUNCTION)
#undef LOAD_FUNCTION
    return all;
}

void APIENTRY HearDriver(GLenum source, GLenum type, GLuint, GLenum, GLsizei, const GLchar* text, const void*) {
    const bool isFault = type == GL_DEBUG_TYPE_ERROR || type == GL_DEBUG_TYPE_UNDEFINED_BEHAVIOR;
    if (isFault && source == GL_DEBUG_SOURCE_API && trials == 0) ReportError(text);
}

void ListenToDriver() {
    decltype(&glDebugMessageCallback) setCallback;
    // An address alone proves little, since some drivers give one for functions they lack; so the
    // extension is asked for first.
    if (!HasExtension("GL_KHR_debug") || !Load(setCallback, "glDebugMessageCallback")) {
        return ReportError("The driver can't tell of its errors");
    }
    gl.Enable(GL_DEBUG_OUTPUT);
    // The callback then runs inside the faulty call, while `trials` still tells whether that call
    // was a trial.
    gl.Enable(GL_DEBUG_OUTPUT_SYNCHRONOUS);
    setCallback(HearDriver, nullptr);
}

// What is never changed afterwards.
void SetLastingState() {
    // The core profile draws nothing without a vertex array, so this one stays bound.
    GLuint vertexArray;
    gl.GenVertexArrays(1, &vertexArray);
    gl.BindVertexArray(vertexArray);
    gl.Disable(GL_DITHER);
    gl.Enable(GL_SCISSOR_TEST);
    gl.Enable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
    // State::flatColors wants the first vertex; OpenGL's default is the last.
    gl.ProvokingVertex(GL_FIRST_VERTEX_CONVENTION);
    // The default of 4 would pad rows: three texels of one byte would take 4 bytes, not the 3 that
    // Texture counts with.
    gl.PixelStorei(GL_PACK_ALIGNMENT, 1);
    gl.PixelStorei(GL_UNPACK_ALIGNMENT, 1);
}

}  // namespace

bool OpenContext() {
    hiddenWindow = CreateOpenGlWindow("", {0, 0, 1, 1});
    context = hiddenWindow ? CreateContext() : nullptr;
    if (!context || !LoadFunctions()) return false;
    if (Limit(GL_MAJOR_VERSION) * 10 + Limit(GL_MINOR_VERSION) < 33) return false;
    for (int i = 0, count = Limit(GL_NUM_EXTENSIONS); i < count; ++i) {
        if (const GLubyte* name = gl.GetStringi(GL_EXTENSIONS, i)) {
            extensions.emplace(reinterpret_cast<const char*>(name));
        }
    }
    if (testing::graphics.reportOpenGlErrors) ListenToDriver();
    SetLastingState();
    // Objects destroyed after this handler find UseContext false and leave OpenGL alone.
    std::atexit([] { processEnds = true; });
    return true;
}

bool UseContext() {
    if (processEnds) return false;
    // Any window on which the context is current will do, so it isn't moved back to the hidden
    // one.
    if (SDL_GL_GetCurrentContext() != context) UseWindow(nullptr);
    return true;
}

bool UseWindow(SDL_Window* window) { return SDL_GL_MakeCurrent(window ? window : hiddenWindow, context) == 0; }

bool HasExtension(std::string_view name) { return extensions.contains(name); }

int Limit(GLenum name) {
    GLint value = 0;
    gl.GetIntegerv(name, &value);
    return value;
}

bool TakeOpenGlError() {
    constexpr int mostErrors = 16;  // a context that was lost has errors without end
    int errors = 0;
    while (errors < mostErrors && gl.GetError() != GL_NO_ERROR) ++errors;
    return errors > 0;
}

Trial::Trial() { ++trials; }
Trial::~Trial() { --trials; }

}  // namespace win::gpu
