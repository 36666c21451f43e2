// The packs of the graph filters' shaders.
#include "ShaderPacker.h"

namespace packer {
namespace {

// In a mix, 0 to 3 stand for the source's red, green, blue and alpha, and 4 to 7 for the same
// channels of the blend graph.
constexpr int channels = 4, firstBlendChannel = 4;
constexpr char channelLetters[] = "RGBA";

// By GraphBlendType. RgbaMix has shaders of its own.
constexpr const char* blendNames[] = {"Normal",      nullptr,         "Multiple",  "Difference", "Add",
                                      "Screen",      "Overlay",       "Dodge",     "Burn",       "Darken",
                                      "Lighten",     "SoftLight",     "HardLight", "Exclusion",  "Normal_AlphaCh",
                                      "Add_AlphaCh", "Multiple_AOnly"};

// Each argument is the number of the channel that this part of the result is taken from.
std::vector<Define> MixOf(int red, int green, int blue, int alpha) {
    return {{"RED", red}, {"GREEN", green}, {"BLUE", blue}, {"ALPHA", alpha}};
}

// Collects the filter shaders of one Direct3D by file name. The constructor requests all the code,
// and Write only packs what is there. Names must differ, since a later shader would replace an
// earlier one of the same name.
class FilterArchive {
public:
    FilterArchive(ShaderSources& sources, Api api) : sources_(sources), api_(api) {
        AddAreaFilters();
        AddColorFilters();
        AddBlends();
        if (api != Api::Direct3D11) return;
        Add("SSAO", "Ssao", {{"PASS", 0}});
        Add("SSAO_Blur", "Ssao", {{"PASS", 1}});
        Add("SSAO_MIX", "Ssao", {{"PASS", 2}});
        Add("FloatColorScale", "FloatColorScale");
    }

    Bytes Write() const { return WriteShaderArchive(files_); }

private:
    // The name is the one in the archive and the source is a file in Filters. Many names share a
    // source and differ only in their defines.
    void Add(const std::string& name, const std::string& source, const std::vector<Define>& defines = {}) {
        files_[name + ".pso"] = sources_.Code(api_, "Filters/" + source + ".frag", defines);
    }
    // Adds two shaders: one for plain colours, and one for colours that have been multiplied by their alpha.
    void AddBoth(const std::string& name, const std::string& source, std::vector<Define> defines = {}) {
        defines.push_back({"PREMULTIPLIED", 0});
        Add(name, source, defines);
        // PREMULTIPLIED was added last, so back() is sure to be that define, whatever the caller
        // passed.
        defines.back().value = 1;
        Add(name + "_PMA", source, defines);
    }

    void AddAreaFilters() {
        // WEIGHTS is half the number in the name.
        Add("Gauss_08Pixel_PS", "Gauss", {{"WEIGHTS", 4}});
        Add("Gauss_16Pixel_PS", "Gauss", {{"WEIGHTS", 8}});
        Add("Gauss_32Pixel_PS", "Gauss", {{"WEIGHTS", 16}});
        for (const int divisor : {2, 4, 8})
            Add("DownScaleX" + std::to_string(divisor), "DownScale", {{"DIVISOR", divisor}});
        Add("Bicubic", "Scale", {{"RADIUS", 2}});
        Add("Lanczos3", "Scale", {{"RADIUS", 3}});
    }

    void AddColorFilters() {
        Add("Mono", "Mono");
        for (const char* name : {"BrightnessScale", "Invert", "Level", "TwoColor", "Replacement"}) AddBoth(name, name);
        AddBoth("GradientMap", "GradientMap", {{"REVERSED", 0}});
        AddBoth("GradientMapRev", "GradientMap", {{"REVERSED", 1}});
        Add("PremultipliedAlpha", "Alpha", {{"DIVIDES", 0}});
        Add("InterpolatedAlpha", "Alpha", {{"DIVIDES", 1}});
        // The two flags serve two unrelated families. With first = 1 and second = 0 they give
        // BrightClipFillLess, with its _PMA twin, and Y2uv1ToRgb, which has none. Mind the digits:
        // the name with uv1 has the chroma graph, the one with uv2 doesn't.
        for (const int first : {0, 1}) {
            for (const int second : {0, 1}) {
                AddBoth(std::string("BrightClip") + (first ? "Fill" : "") + (second ? "Greater" : "Less"), "BrightClip",
                        {{"FILLS", first}, {"BRIGHTER", second}});
                Add(std::string(first ? "Y2uv1ToRgb" : "Y2uv2ToRgb") + (second ? "_RRA" : ""), "Yuv",
                    {{"HAS_CHROMA_GRAPH", first}, {"ALPHA_ON_RIGHT", second}});
            }
        }
        const auto addHsb = [&](const char* name, int toTones, int toColors, int replacesHue) {
            AddBoth(name, "Hsb", {{"TO_TONES", toTones}, {"TO_COLORS", toColors}, {"REPLACES_HUE", replacesHue}});
        };
        addHsb("Hsb_HSB_HLOCK", 1, 1, 1);
        // Direct3D 11 converts to tones and back in one shader. Direct3D 9 gets a shader for each
        // of the two steps instead.
        if (api_ == Api::Direct3D11) return addHsb("Hsb_HSB_BASE", 1, 1, 0);
        addHsb("Hsb_RGB_TO_HSB", 1, 0, 0);
        addHsb("Hsb_HSB_TO_RGB", 0, 1, 0);
    }

    void AddBlends() {
        // The index is also the TYPE that the shader gets, so the null entry must stay in the
        // table: without it, Multiple would become 1 instead of 2.
        for (int type = 0; type < std::ssize(blendNames); ++type) {
            if (blendNames[type]) AddBoth(std::string("BasBF_") + blendNames[type], "Blend", {{"TYPE", type}});
        }
        AddBoth("RGBAMix_Base", "Mix");
        // The source's colour, or one of its channels as grey, with an alpha from the blend graph.
        constexpr int colors[][3] = {{0, 1, 2}, {0, 0, 0}, {1, 1, 1}, {2, 2, 2}};
        // Four rows with four alphas make 16 mixes, each in both forms. The row of zeros with
        // alpha 3 gives RGBAMix_SRSRSRBA, with 0 for the three colours and 4 + 3 = 7 for alpha.
        for (const auto& [red, green, blue] : colors) {
            for (int alpha = 0; alpha < channels; ++alpha) {
                const std::string letters{'S', channelLetters[red],  'S', channelLetters[green],
                                          'S', channelLetters[blue], 'B', channelLetters[alpha]};
                AddBoth("RGBAMix_" + letters, "Mix", MixOf(red, green, blue, firstBlendChannel + alpha));
            }
        }
    }

    ShaderSources& sources_;
    const Api api_;
    std::map<std::string, std::string> files_;
};

// The Direct3D is a template argument because a pack's function receives nothing but the sources.
template <Api api>
Bytes MakeFilterArchive(ShaderSources& sources) {
    return FilterArchive(sources, api).Write();
}

// Every order of the source's own channels, twice: a copy is the same for colours that are multiplied by their alpha.
template <Api api>
Bytes MakeChannelMixTable(ShaderSources& sources) {
    std::vector<std::string> slots;
    // A shader is found by its place alone, so the order of this loop is part of the format: mix n
    // fills the slots 2n and 2n + 1, 512 in all.
    for (int order = 0; order < channels * channels * channels * channels; ++order) {
        // The order is read as four digits of two bits, with red in the highest and alpha in the
        // lowest. So 27, or 00 01 10 11 in binary, leaves every channel in its place.
        const auto channel = [&](int place) { return order >> 2 * place & 3; };
        slots.insert(slots.end(), 2,
                     sources.Code(api, "Filters/Mix.frag", MixOf(channel(3), channel(2), channel(1), channel(0))));
    }
    return WriteShaderTable(slots);
}

// The mix tables request the same variants for both Direct3Ds, whereas the filter archives differ
// in their Hsb shaders and in those that the constructor adds for Direct3D 11 alone.
const Pack d3d11ChannelMix("d3d11ChannelMix", MakeChannelMixTable<Api::Direct3D11>);
const Pack d3d11Filters("d3d11Filters", MakeFilterArchive<Api::Direct3D11>);
const Pack d3d9ChannelMix("d3d9ChannelMix", MakeChannelMixTable<Api::Direct3D9>);
const Pack d3d9Filters("d3d9Filters", MakeFilterArchive<Api::Direct3D9>);

}  // namespace
}  // namespace packer
