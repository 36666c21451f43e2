/*
 * Links the shaders of a draw into a program, asks the driver what that program reads and writes,
 * and keeps the result by its three shader names. UseProgram compiles the variants that the state
 * needs, then finds or links their program. Link ties names such as t3, vb0 and pb0 to the slots
 * where textures and constants are bound. A refused program stays in the map with the name 0, so
 * later draws fail without another link or report.
 */
#include "opengl_program.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <optional>

#include "opengl_state.h"

namespace win::gpu {

namespace {

using Shaders = std::array<GLuint, 3>;

std::map<Shaders, Program> programs;  // those that were refused have the name 0
GLuint inUse = 0;

void Bind(GLuint program) {
    if (Changes(inUse, program)) gl.UseProgram(program);
}

int Ask(GLuint program, GLenum question) {
    GLint answer = 0;
    gl.GetProgramiv(program, question, &answer);
    return answer;
}

// The number in a name such as "t3".
std::optional<int> SlotOf(std::string_view name, std::string_view prefix, int slots) {
    if (!name.starts_with(prefix)) return std::nullopt;
    // Stays -1 when no digits follow or the number overflows, since from_chars then writes
    // nothing. So "t" fails the range check, while "t3x" fails because the parse stops before the
    // end.
    int slot = -1;
    const char* end = name.data() + name.size();
    const bool isNumber = std::from_chars(name.data() + prefix.size(), end, slot).ptr == end;
    return isNumber && slot >= 0 && slot < slots ? std::optional(slot) : std::nullopt;
}

bool Refuse(const std::string& reason) {
    ReportError("Shaders can't be used together: " + reason);
    return false;
}

bool FindAttributes(Program& program) {
    for (int i = 0, count = Ask(program.name, GL_ACTIVE_ATTRIBUTES); i < count; ++i) {
        char name[64] = {};
        GLint size;
        GLenum type;
        gl.GetActiveAttrib(program.name, i, sizeof name, nullptr, &size, &type, name);
        const int slot = gl.GetAttribLocation(program.name, name);
        if (slot >= inputSlots) return Refuse("too many inputs");
        // Built-in inputs such as gl_VertexID are listed too, but have the location -1.
        if (slot >= 0) program.attributes.push_back({name, slot});
    }
    return true;
}

bool FindTextures(Program& program) {
    for (int i = 0, count = Ask(program.name, GL_ACTIVE_UNIFORMS); i < count; ++i) {
        char name[64] = {};
        GLint size;
        GLenum type;
        gl.GetActiveUniform(program.name, i, sizeof name, nullptr, &size, &type, name);
        if (type != GL_SAMPLER_2D && type != GL_SAMPLER_CUBE && type != GL_SAMPLER_3D) continue;
        const auto slot = SlotOf(name, "t", textureSlots);
        if (!slot) return Refuse(std::string(name) + " names no slot");
        // This writes to the program in use, so Link has to bind the program before it calls here.
        gl.Uniform1i(gl.GetUniformLocation(program.name, name), *slot);
        program.textures.push_back({*slot, type == GL_SAMPLER_2D     ? Shape::Flat
                                           : type == GL_SAMPLER_CUBE ? Shape::Cube
                                                                     : Shape::Volume});
    }
    return true;
}

bool FindBlocks(Program& program) {
    for (int i = 0, count = Ask(program.name, GL_ACTIVE_UNIFORM_BLOCKS); i < count; ++i) {
        char name[64] = {};
        gl.GetActiveUniformBlockName(program.name, i, sizeof name, nullptr, name);
        const auto ofVertices = SlotOf(name, "vb", constantSlots), ofPixels = SlotOf(name, "pb", constantSlots);
        if (!ofVertices && !ofPixels) return Refuse(std::string(name) + " names no slot");
        // If constantSlots were 8, "vb2" would get 2 and "pb2" would get 10, in the numbering that
        // BindConstants takes.
        const int slot = ofVertices ? *ofVertices : constantSlots + *ofPixels;
        GLint size = 0;
        gl.GetActiveUniformBlockiv(program.name, i, GL_UNIFORM_BLOCK_DATA_SIZE, &size);
        gl.UniformBlockBinding(program.name, i, slot);
        program.blocks.push_back({slot, static_cast<size_t>(size)});
    }
    return true;
}

bool Link(Program& program, const Shaders& shaders) {
    ++counts.compiles;
    for (const GLuint shader : shaders) {
        if (shader) gl.AttachShader(program.name, shader);
    }
    gl.LinkProgram(program.name);
    if (!Ask(program.name, GL_LINK_STATUS)) {
        char log[1024] = {};
        gl.GetProgramInfoLog(program.name, sizeof log, nullptr, log);
        return Refuse(log);
    }
    Bind(program.name);
    program.pixelsLocation = gl.GetUniformLocation(program.name, "layerPixels");
    for (int slot = 0; slot < targetSlots; ++slot) {
        // The location is -1 for an output that the pixel shader lacks.
        program.targets[slot] = gl.GetFragDataLocation(program.name, ("oColor" + std::to_string(slot)).c_str()) >= 0;
    }
    return FindAttributes(program) && FindTextures(program) && FindBlocks(program);
}

void Delete(Program& program) {
    // OpenGL keeps a deleted program alive while it is in use, and inUse would wrongly match a
    // later program that got the same name.
    if (inUse == program.name) Bind(0);
    gl.DeleteProgram(program.name);
    program = {};
}

}  // namespace

Program* UseProgram(const State& state) {
    // A geometry shader is linked as it is, so its neighbours must not call their colours flat.
    const bool hasGeometry = state.geometryShader != nullptr, flat = state.flatColors && !hasGeometry;
    const Shaders shaders = {state.vertexShader->Compile({flat, hasGeometry}), state.pixelShader->Compile({flat}),
                             hasGeometry ? state.geometryShader->Compile({}) : 0};
    if (!shaders[0] || !shaders[1] || (hasGeometry && !shaders[2])) return nullptr;

    // A map doesn't move its entries, so the returned pointer holds until DeleteShader removes the
    // program.
    const auto [found, isNew] = programs.try_emplace(shaders);
    Program& program = found->second;
    if (isNew) {
        program.name = gl.CreateProgram();
        if (!Link(program, shaders)) Delete(program);
    }
    if (!program.name) return nullptr;
    Bind(program.name);
    return &program;
}

// The shader must not be 0, which stands for a missing geometry shader in the keys. The programs
// go with it because OpenGL keeps a shader while it is attached to one, and because a reused name
// would find the old program.
void DeleteShader(GLuint shader) {
    for (auto each = programs.begin(); each != programs.end();) {
        const bool holdsIt = std::ranges::count(each->first, shader) > 0;
        if (holdsIt) Delete(each->second);
        each = holdsIt ? programs.erase(each) : std::next(each);
    }
    gl.DeleteShader(shader);
}

}  // namespace win::gpu
