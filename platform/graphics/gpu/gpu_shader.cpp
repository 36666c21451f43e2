/*
 * Wraps shader code into full GLSL and compiles it, once for each variant that is asked for.
 * Create compiles the plain variant as a proof, unless code with the same first line has passed
 * before. WholeText renames the code's main to layerMain and adds a main that zeroes the outputs,
 * then runs the code, the ending and, for vertices, the change to OpenGL's clip space.
 */
#include "gpu_shader.h"

#include <set>

#include "opengl_program.h"

namespace win::gpu {

namespace {

struct StageNames {
    std::string_view firstWords;
    GLenum type;
};
// Indexed by Stage, so the rows must keep the order of that enum.
constexpr StageNames stages[] = {
    {"// vertex ", GL_VERTEX_SHADER},
    {"// geometry ", GL_GEOMETRY_SHADER},
    {"// pixel ", GL_FRAGMENT_SHADER},
};

// What a vertex shader hands on. The names lack their first letter: "v", or "g" on the way to a geometry shader.
struct Varying {
    std::string_view type, name;
};
constexpr Varying varyings[] = {
    {"vec4", "Color0"},    {"vec4", "Color1"},    {"vec4", "TexCoord0"}, {"vec4", "TexCoord1"},
    {"vec4", "TexCoord2"}, {"vec4", "TexCoord3"}, {"vec4", "TexCoord4"}, {"vec4", "TexCoord5"},
    {"vec4", "TexCoord6"}, {"vec4", "TexCoord7"}, {"float", "Fog"},
};

constexpr std::string_view vertexStart = R"(#define VERTEX_SHADER 1
uniform vec4 layerPixels;  // a pixel's width and height in clip space, the shift in pixels, and 1 for points
)";

// A point is moved to the middle of the pixel that it lies in. The 256th of a pixel keeps one at the border from being
// rounded into the pixel before.
constexpr std::string_view vertexEnd = R"(
    vec4 layerPosition = vec4(gl_Position.x, -gl_Position.y, 2.0 * gl_Position.z - gl_Position.w, gl_Position.w);
    layerPosition.xy += layerPixels.xy * layerPixels.z * layerPosition.w;
    if (layerPixels.w > 0.0 && layerPosition.w > 0.0) {
        vec2 layerPixel = floor((layerPosition.xy / layerPosition.w + 1.0) / layerPixels.xy + 1.0 / 256.0);
        layerPosition.xy = ((layerPixel + 0.5) * layerPixels.xy - 1.0) * layerPosition.w;
    }
    gl_Position = layerPosition;
)";

// Lookup shifts each place by 1/1024 of a texel, so that one right on the border of two texels
// falls clearly into the later one.
constexpr std::string_view pixelStart = R"(#define PIXEL_SHADER 1
layout(location = 0) out vec4 oColor0;
vec4 Lookup(sampler2D layerTexture, vec2 layerPlace) {
    return texture(layerTexture, layerPlace + (1.0 / 1024.0) / vec2(max(textureSize(layerTexture, 0), 1)));
}
)";

template <class... Pieces>
void Add(std::string& text, const Pieces&... pieces) {
    (text.append(pieces), ...);
}

std::string_view FirstLine(std::string_view code) { return code.substr(0, code.find('\n')); }

std::string WholeText(Stage stage, std::string_view code, std::string_view ending, Shader::Variant variant) {
    std::string text = "#version 330 core\n";
    // Geometry code brings its own main and declarations, and gets only the version.
    if (stage == Stage::Geometry) return text.append(code);

    const bool isVertex = stage == Stage::Vertex;
    text += isVertex ? vertexStart : pixelStart;
    for (const auto& [type, name] : varyings) {
        if (variant.feedsGeometry) Add(text, "#define v", name, " g", name, "\n");
        if (variant.flatColors && name.starts_with("Color")) text += "flat ";
        Add(text, isVertex ? "out " : "in ", type, " v", name, ";\n");
    }
    // The `#line` makes the driver's messages count lines from the start of the code itself.
    Add(text, "#define main layerMain\n#line 1\n", code, "\n#undef main\n", ending, "\nvoid main() {\n");
    if (isVertex) {
        // The code may leave some of these unwritten, and the next stage would then read undefined
        // values.
        for (const auto& [type, name] : varyings) Add(text, "    v", name, " = ", type, "(0.0);\n");
    }
    Add(text, isVertex ? "    gl_Position" : "    oColor0", " = vec4(0.0);\n    layerMain();\n");
    // An ending has to define layerEnding().
    if (!ending.empty()) text += "    layerEnding();\n";
    // Depth goes from 0..w to -w..w: the quad's 0.5 becomes 2 * 0.5 - 1 = 0. For a point at x =
    // -0.999 with pixels 0.0025 wide, 0.001 / 0.0025 = 0.4 falls into pixel 0, whose middle is
    // -0.99875.
    if (isVertex) text += vertexEnd;
    return text + "}\n";
}

}  // namespace

std::shared_ptr<Shader> Shader::Create(Stage stage, std::string_view code, std::string_view ending) {
    // The driver gets the text as a C string, so a zero within the code would cut off the main
    // added behind it.
    code = code.substr(0, code.find('\0'));
    if (!code.starts_with(stages[static_cast<size_t>(stage)].firstWords)) return nullptr;
    std::shared_ptr<Shader> shader(new Shader(stage, code, ending));

    static std::set<std::string, std::less<>> provenFamilies;
    // Such a shader is first compiled when Compile is called for it, which can still give 0.
    if (provenFamilies.contains(FirstLine(code))) return shader;
    if (!UseContext() || !shader->Compile({})) return nullptr;
    provenFamilies.emplace(FirstLine(code));
    return shader;
}

Shader::~Shader() {
    for (const auto& variants : compiled_) {
        for (const Compiled& each : variants) {
            if (each.name && UseContext()) DeleteShader(each.name);
        }
    }
}

unsigned Shader::Compile(Variant variant) {
    Compiled& compiled = compiled_[variant.flatColors][variant.feedsGeometry];
    // A refusal is kept too, as name 0, so the same variant is neither compiled nor reported
    // twice.
    if (compiled.tried) return compiled.name;
    ++counts.compiles;
    const std::string text = WholeText(stage_, code_, ending_, variant);
    const char* letters = text.c_str();
    GLuint name = gl.CreateShader(stages[static_cast<size_t>(stage_)].type);
    gl.ShaderSource(name, 1, &letters, nullptr);
    gl.CompileShader(name);
    GLint accepted = false;
    gl.GetShaderiv(name, GL_COMPILE_STATUS, &accepted);
    if (!accepted) {
        char log[1024] = {};
        gl.GetShaderInfoLog(name, sizeof log, nullptr, log);
        // Leaves out the "// " that Create has made sure of.
        ReportError("The driver refuses the shader \"" + std::string(FirstLine(code_).substr(3)) + "\": " + log);
        gl.DeleteShader(name);
        name = 0;
    }
    compiled = {true, name};
    return name;
}

}  // namespace win::gpu
