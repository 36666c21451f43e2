#pragma once

#include <bitset>
#include <string>
#include <vector>

#include "gpu_state.h"
#include "opengl.h"

// Programs: one for each set of shaders that was drawn with, until one of these is deleted.
namespace win::gpu {

// A linked program, and what it reads and writes.
struct Program {
    struct Attribute {
        std::string name;
        int slot;
    };
    struct SampledTexture {
        int slot;
        Shape shape;
    };
    struct Block {
        int slot;  // those of pixel shaders follow those of vertex shaders
        size_t size;
    };

    GLuint name = 0;
    std::vector<Attribute> attributes;
    std::vector<SampledTexture> textures;
    std::vector<Block> blocks;
    std::bitset<targetSlots> targets;

    GLint pixelsLocation = -1;  // of the uniform layerPixels
    std::array<float, 4> sentPixels = {};
};

// Makes the program of the state's shaders the one in use. Null when the driver refuses it, which is reported once.
Program* UseProgram(const State& state);

// Deletes the shader with its programs.
void DeleteShader(GLuint shader);

}  // namespace win::gpu
