#include "TilesetData.h"

#include "SaveDataStream.h"

void Fields(SaveDataStream& stream, TilesetData& tileset) {
    stream.Text32(tileset.name);
    for (std::string& name : tileset.imageNames) stream.Text32(name);
    stream.List32(tileset.tags, [&](uint8_t& tag) { stream.Byte(tag); });
    stream.Int32List(tileset.flags);
}
