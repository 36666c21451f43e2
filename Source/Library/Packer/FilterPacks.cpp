// The packs of the graph filters' shaders.
#include "ShaderPacker.h"

namespace packer {
namespace {

constexpr size_t channelMixSlots = 512;

Bytes MakeChannelMixTable(ShaderSources&) { return WriteShaderTable(std::vector<std::string>(channelMixSlots)); }
Bytes MakeFilterArchive(ShaderSources&) { return WriteShaderArchive({}); }

const Pack d3d11ChannelMix("d3d11ChannelMix", MakeChannelMixTable);
const Pack d3d11Filters("d3d11Filters", MakeFilterArchive);
const Pack d3d9ChannelMix("d3d9ChannelMix", MakeChannelMixTable);
const Pack d3d9Filters("d3d9Filters", MakeFilterArchive);

}  // namespace
}  // namespace packer
