/*
 * Creates shaders from bytecode for the back end and selects them for later draws. A handle from
 * CreateShaderFromBytes goes to UseVertexShader or UsePixelShader, which only store it in
 * drawState and set `changed`. Destroying a record clears those two slots, so neither keeps a dead
 * handle.
 */
#include <algorithm>
#include <utility>

#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsState.h"

namespace qz {

namespace {

int UseShader(int& slot, int shader, ShaderKind kind) {
    // Negative handles become 0, which clears the slot and needs no record.
    shader = std::max(shader, 0);
    if (shader == slot) return 0;
    // A handle of the other kind is refused and the slot keeps its shader.
    const ShaderRecord* record = FindLoadedRecord<ShaderRecord>(shader);
    if (shader > 0 && (!record || record->kind != kind)) return -1;
    slot = shader;
    drawState.changed = true;
    return 0;
}

}  // namespace

ShaderRecord::~ShaderRecord() {
    for (int* slot : {&drawState.vertexShader, &drawState.pixelShader}) {
        if (*slot == handle) *slot = 0;
    }
    backEnd->ReleaseShader(*this);
}

int CreateShaderFromBytes(ShaderKind kind, std::span<const uint8_t> code) {
    if (!graphicsSystem.running || !graphicsSystem.device.shaders || !backEnd->IsDeviceCreated()) return -1;
    const int handle = NewHandle(HandleType::Shader);
    ShaderRecord* shader = FindLoadedRecord<ShaderRecord>(handle);
    if (!shader) return -1;
    shader->kind = kind;
    // The bytes are copied, so the caller's span may end after this call.
    shader->code.assign(code.begin(), code.end());
    if (backEnd->CreateShader(*shader) < 0) {
        ReleaseHandle(handle);
        return -1;
    }
    return handle;
}

int UseVertexShader(int shader) { return UseShader(drawState.vertexShader, shader, ShaderKind::Vertex); }
int UsePixelShader(int shader) { return UseShader(drawState.pixelShader, shader, ShaderKind::Pixel); }

int BindShaderTexture(int slot, int graph) {
    if (slot < 0 || slot >= static_cast<int>(drawState.shaderTextures.size())) return -1;
    // -1 empties the slot; other values must name an existing graph.
    if (graph != -1 && !LookupGraph(graph)) return -1;
    if (std::exchange(drawState.shaderTextures[slot], graph) != graph) drawState.changed = true;
    return 0;
}

int RegisterShaderType() { return RegisterHandleType<ShaderRecord>(4096, u"Shader"); }
int UnregisterShaderType() { return UnregisterHandleType(HandleType::Shader); }

}  // namespace qz
