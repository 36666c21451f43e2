// The pack of Direct3D 11's shaders for models. docs/shaders.md lists its tables.
#include "../Main/Model/QzModelShaderVariants.h"
#include "ShaderPacker.h"

namespace packer {
namespace {

using qz::ModelLighting;
using Vertex = qz::ModelVertexVariant;
using Pixel = qz::ModelPixelVariant;
using Numbers = std::vector<int>;

const Numbers offAndOn = {0, 1};

// The variants of a table. Each call of `By` varies one more field, which changes faster than those before.
template <class Variant>
struct Table {
    std::vector<Variant> variants;

    template <class Field>
    Table By(Field Variant::*field, const Numbers& values) const {
        Table longer;
        for (const Variant& variant : variants) {
            for (const int value : values) longer.variants.emplace_back(variant).*field = static_cast<Field>(value);
        }
        return longer;
    }
};
Table<Vertex> From(const Vertex& variant) { return {{variant}}; }
Table<Pixel> From(const Pixel& variant) { return {{variant}}; }

Table<Vertex> ByForm(const Table<Vertex>& table) {
    return table.By(&Vertex::boneGroups, {0, 1, 2}).By(&Vertex::bump, offAndOn);
}
Table<Vertex> ByFormAndFog(const Table<Vertex>& table) { return ByForm(table).By(&Vertex::fogMode, {0, 1, 2, 3}); }

// The number of lights that are on in each of LitPack's combinations of three light types. A shader gets the types
// themselves as constants.
Numbers CountLightsOfCombinations(int kinds) {
    Numbers counts;
    for (int first = 0; first < kinds; ++first) {
        for (int second = 0; second <= first; ++second) {
            for (int third = 0; third <= second; ++third) counts.push_back((first > 0) + (second > 0) + (third > 0));
        }
    }
    return counts;
}

class ModelSlots {
public:
    explicit ModelSlots(ShaderSources& sources)
        : vertexSource_(sources.Code(Api::Direct3D11, "Model/Model.vert")),
          pixelSource_(sources.Code(Api::Direct3D11, "Model/Model.frag")) {}

    void Add(const Vertex& variant) { codes.push_back(MakeModelShaderCode(vertexSource_, variant)); }
    void Add(const Pixel& variant) { codes.push_back(MakeModelShaderCode(pixelSource_, variant)); }
    template <class Variant>
    void Add(const Table<Variant>& table) {
        for (const Variant& variant : table.variants) Add(variant);
    }
    void AddWithAlphaTests(const Table<Pixel>& table) { Add(table.By(&Pixel::anyAlphaTest, offAndOn)); }
    void Skip(size_t slots) { codes.resize(codes.size() + slots); }

    // For toon 1, toon 2 and the other materials.
    void AddLitPixels(ModelLighting lighting, const Numbers& lights) {
        const auto ofToon = [&](int toon) {
            return From(Pixel{.toon = toon, .lighting = lighting}).By(&Pixel::shadows, offAndOn);
        };
        for (const Table<Pixel>& table :
             {ofToon(1)
                  .By(&Pixel::gradationMultiplies, offAndOn)
                  .By(&Pixel::highlightAdds, offAndOn)
                  .By(&Pixel::bump, offAndOn),
              ofToon(2).By(&Pixel::sphere, {0, 1, 2}),
              ofToon(0).By(&Pixel::secondTexture, {0, 1, 2, 3, 4}).By(&Pixel::bump, offAndOn)}) {
            AddWithAlphaTests(table.By(&Pixel::lights, lights));
        }
    }

    std::vector<std::string> codes;

private:
    const std::string vertexSource_, pixelSource_;
};

Bytes MakeD3D11Model(ShaderSources& sources) {
    ModelSlots slots(sources);
    const Table<Pixel> plain = From(Pixel{}), depth = From(Pixel{.output = Pixel::Output::Depth});

    slots.Add(From(Pixel{.output = Pixel::Output::Normal}).By(&Pixel::bump, offAndOn));
    slots.Add(ByFormAndFog(From(Vertex{.lighting = ModelLighting::ByPixels}).By(&Vertex::shadows, offAndOn)));
    slots.AddLitPixels(ModelLighting::ByPixels, {1, 2, 3, 4, 5, 6});
    slots.Skip(6);  // the first three types of material have tables of their own
    for (int type = 3; type <= 8; ++type) slots.AddWithAlphaTests(plain);

    for (const bool outline : {true, false}) {
        slots.Add(ByForm(From(Vertex{.outline = outline})));  // into a shadow map
        slots.Add(ByFormAndFog(From(Vertex{.outline = outline})));
    }
    slots.Add(ByFormAndFog(From(Vertex{.lighting = ModelLighting::ByVertices}).By(&Vertex::shadows, offAndOn))
                  .By(&Vertex::lights, CountLightsOfCombinations(4)));

    // Into a shadow map, every material writes its depth alike.
    for (int gradation = 0; gradation < 2; ++gradation) slots.AddWithAlphaTests(depth);
    slots.Skip(8);
    for (int sphere = 0; sphere < 3; ++sphere) {
        slots.AddWithAlphaTests(depth);
        slots.Skip(2);
    }
    slots.AddWithAlphaTests(depth);

    slots.AddWithAlphaTests(From(Pixel{.toon = 1}).By(&Pixel::gradationMultiplies, offAndOn));
    slots.AddWithAlphaTests(From(Pixel{.toon = 2}));
    slots.Skip(2);
    slots.AddWithAlphaTests(plain.By(&Pixel::secondTexture, {0, 1, 2, 3, 4}));
    slots.AddLitPixels(ModelLighting::ByVertices, CountLightsOfCombinations(3));
    return WriteShaderTable(slots.codes);
}

const Pack d3d11Model("d3d11Model", MakeD3D11Model);

}  // namespace
}  // namespace packer
