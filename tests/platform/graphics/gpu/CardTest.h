#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "GraphicsDriver.h"
#include "gpu_draw.h"

namespace win::gpu {

using Texels = std::vector<uint32_t>;  // 0xAABBGGRR
inline constexpr uint32_t red = 0xFF0000FF, green = 0xFF00FF00, blue = 0xFFFF0000, white = 0xFFFFFFFF;

// A card on one of the drivers, and a state that draws plain colours into a target of 4 x 4.
class CardTest : public ::testing::TestWithParam<const char*> {
protected:
    struct Vertex {
        float x, y, z = 0.5F;  // x and y in pixels of the target
        uint32_t color = white;
    };

    void SetUp() override {
        ASSERT_TRUE(FindCard());
        state.vertexShader = Shader::Create(Stage::Vertex, R"(// vertex Test
            in vec4 POSITION0, COLOR0;
            void main() {
                gl_Position = vec4(POSITION0.x / 2.0 - 1.0, 1.0 - POSITION0.y / 2.0, POSITION0.z, 1.0);
                vColor0 = COLOR0;
                vTexCoord0 = POSITION0 / 4.0;
            })");
        UsePixelShader("void main() { oColor0 = vColor0; }");
        state.layout = std::make_shared<VertexLayout>(
            VertexLayout{{"POSITION0", ElementType::Float3, 0}, {"COLOR0", ElementType::ColorRgba, 12}});
        target = {Texture::Create({.width = 4, .height = 4})};
        state.viewport.area = target.Area();
    }
    void TearDown() override {
        state = {};
        EXPECT_EQ(testing::CountGraphics().liveObjects, 0);
    }

    void UsePixelShader(const std::string& code) {
        state.pixelShader = Shader::Create(Stage::Pixel, "// pixel Test\n" + code);
    }

    template <class Element>
    static Elements Of(const std::vector<Element>& list) {
        return {{reinterpret_cast<const uint8_t*>(list.data()), list.size() * sizeof(Element)}, sizeof(Element)};
    }
    void Draw(Topology topology, const std::vector<Vertex>& vertices) {
        gpu::Draw(state, topology, Of(vertices), 0, vertices.size());
    }
    // Its corners run clockwise.
    void DrawBox(uint32_t color = white, float z = 0.5F, float right = 4, float bottom = 4) {
        Draw(Topology::TriangleFan,
             {{0, 0, z, color}, {right, 0, z, color}, {right, bottom, z, color}, {0, bottom, z, color}});
    }

    static Surface Make(int width, const Texels& texels, Format format = Format::Rgba8) {
        const Surface surface = {Texture::Create({format, width, static_cast<int>(texels.size()) / width})};
        surface.texture->Write({}, surface.Area(), texels.data(), width * 4);
        return surface;
    }
    static Texels Read(const Surface& surface) {
        const RECT all = surface.Area();
        Texels texels(all.right * all.bottom);
        surface.texture->Read(surface.part, all, texels.data(), all.right * 4);
        return texels;
    }
    // The target as a letter for each texel, row by row; and it is empty afterwards.
    std::string Take() {
        std::string letters;
        for (const uint32_t texel : Read(target)) {
            if (letters.size() % 5 == 4) letters += ' ';
            letters += texel == red     ? 'r'
                       : texel == green ? 'g'
                       : texel == blue  ? 'b'
                       : texel == white ? 'w'
                       : !texel         ? '.'
                                        : '?';
        }
        Clear(target, target.Area(), {});
        return letters;
    }

    GraphicsDriver driver{GetParam()};
    State state;
    Surface& target = state.targets[0];
};

inline auto HasOneError(const char* words) { return ::testing::ElementsAre(::testing::HasSubstr(words)); }

}  // namespace win::gpu
