#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

class SaveDataStream;

struct TilesetData {
    static constexpr int imageCount = 32;

    std::string name;
    std::array<std::string, imageCount> imageNames;  // the base image, then those of the autotiles 1 to 31
    std::vector<uint8_t> tags;                       // by tile id; either list may be shorter than the ids in use
    std::vector<int32_t> flags;
};
inline std::vector<TilesetData> tilesets(1);  // never empty

void Fields(SaveDataStream& stream, TilesetData& tileset);
