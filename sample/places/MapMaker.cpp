/*
 * Turns a plan of characters into a map with three tile layers, and gathers the pictures that its
 * tiles need. Make first replaces each prop by the ground it stands on, lays that ground as
 * terrains and chips, then paints decorations and props on canvases as large as the map and cuts
 * these into tiles. ChipFor gives equal tiles one number, shared by all maps of the same MapMaker.
 * WriteTileset therefore belongs after the last Make: a chip that is added later is missing from
 * the sheet and the flags.
 */
#include "MapMaker.h"

#include "Bitmap.h"
#include "Ground.h"
#include "TileValue.h"

namespace {

constexpr int groundLayer = 0, lowLayer = 1, highLayer = 2;

// The marks are all characters that count as this terrain when its edges are joined, not only its
// own. A '#' is also in the marks of Land and Path, so these run on beneath the cobbles without an
// edge, while Cobbles, which comes later, provides the tile.
struct TerrainKind {
    Terrain terrain;
    std::string_view marks;
    const char* image;
    int flags = 0;
};
// Each is laid over those before it.
constexpr TerrainKind terrains[terrainCount] = {
    {Terrain::Land, ".,\":#~=", "Tiles/Land.png"},
    {Terrain::Path, ":#", "Tiles/Path.png"},
    {Terrain::Cobbles, "#", "Tiles/Cobbles.png"},
    {Terrain::Sea, "~=", "Tiles/Sea.png", TileFlag::Impassable},
    {Terrain::Reeds, "\"", "Tiles/Reeds.png", TileFlag::Bush},
    {Terrain::Rug, "%", "Tiles/Rug.png"},
};

// Goes row by row from the top, and from left to right in a row. GroundOf needs this order, and so
// do props that overlap.
void ForEachCell(const Canvas& plan, auto visit) {
    for (int y = 0; y < plan.Height(); ++y) {
        for (int x = 0; x < plan.Width(); ++x) visit(x, y, plan.At(x, y));
    }
}

// The left neighbour is read from the finished ground, so a row of props passes its ground along,
// but the right one comes from the plan. A prop with nothing on its left therefore needs a ground
// character directly on its right. Grass on the right wins: in "L###L." both lamps stand on grass,
// while the cask in "==o~" stands on the pier.
Canvas GroundOf(const Canvas& plan, const MapMaker::Legend& legend) {
    Canvas ground = plan;
    ForEachCell(plan, [&](int x, int y, char mark) {
        if (!legend.contains(mark)) return;
        const char left = ground.At(x - 1, y), right = plan.At(x + 1, y);
        ground.Put(x, y, left == ink::none || right == '.' ? right : left);
    });
    return ground;
}

// Where there is nothing: the tops of the walls, if it is beside a room.
Canvas PaintRim(const Canvas& ground, int x, int y) {
    // Each pixel looks in eight directions, one step further each time, until it meets a room. The
    // distance picks the colour: 1 gives the first character of outwards, 6 the last, and beyond
    // that the pixel stays empty.
    constexpr std::string_view indoors = "_%", outwards = "#yBBb#";
    return Painted(tileSide, tileSide, [&](int u, int v) {
        for (int out = 1; const Ink color : outwards) {
            for (int side = 0; side < 9; ++side) {
                const int atX = x * tileSide + u + (side % 3 - 1) * out, atY = y * tileSide + v + (side / 3 - 1) * out;
                if (indoors.find(ground.At(atX / tileSide, atY / tileSide)) != indoors.npos) return color;
            }
            ++out;
        }
        return ink::none;
    });
}

// All that is on the ground, painted as large as the map: what characters walk in front of, and what behind.
struct Layers {
    Canvas low, high;
    Canvas solid;  // a pixel for each tile
    std::vector<Spot> lights;

    // The high canvas is copied from low while that is still blank, so low has to be declared
    // before it.
    explicit Layers(const Canvas& plan)
        : low(plan.Width() * tileSide, plan.Height() * tileSide), high(low), solid(plan.Width(), plan.Height()) {}

    void Decorate(int x, int y, const Canvas& ground) {
        const int seed = Grain(x, y, 1) % 12, left = x * tileSide, top = y * tileSide;
        const char mark = ground.At(x, y);
        // Grass with nothing below it is the edge of a cliff, which blocks the way. The last row
        // of the map does not count as one.
        const bool overCliff = ground.At(x, y + 1) == ink::none && y + 1 < ground.Height();
        if (mark == '.' && seed < 7 && !overCliff) low.Stamp(left, top, PaintTufts(seed));
        if (mark == ',') low.Stamp(left, top, PaintFlowerPatch(seed));
        if (mark == '.' && overCliff) {
            solid.Put(x, y, ink::outline);
            low.Stamp(left, top + tileSide - 2, PaintCliff(x % 3));
        }
        if (mark != '=') return;
        low.Stamp(left, top, PaintPier(seed % 3));
        // Only the front end of a pier gets posts and a shadow. They are painted into the tile
        // below, which is cut out later with them on it.
        if (ground.At(x, y + 1) == '=') return;
        low.FillBox(left, top + tileSide, tileSide, 6, ink::shade);
        low.FillBox(left, top + tileSide, tileSide, 2, ink::iron);
        low.Board(left + 6, top + tileSide + 1, 4, 7, {ink::foam, ink::darkWood, ink::iron});
    }

    void CastShadow(int x, int y, const Prop& prop) {
        if (prop.shadow == 0) return;
        low.FillEllipse(x * tileSide + prop.width * tileSide / 2 + 1, (y + 1) * tileSide - 3, prop.shadow,
                        std::min(prop.shadow / 3 + 1, 5), ink::shade);
    }

    // The mark is the bottom left tile, and the painting is centred over the prop's width. Its
    // lowest depth rows of tiles are the base, which goes to low and is solid; what rises above
    // them goes to high. A prop marked in row 6 with depth 2 has firstRow 5 and blocks rows 5 and
    // 6.
    void Stand(int x, int y, const Prop& prop) {
        const Canvas& painting = prop.painting;
        const int left = x * tileSide + (prop.width * tileSide - painting.Width()) / 2;
        const int top = (y + 1) * tileSide - painting.Height(), firstRow = y + 1 - prop.depth;
        ForEachCell(painting, [&](int u, int v, Ink color) {
            if (color == ink::none) return;
            const bool rises = top + v < firstRow * tileSide;
            // Where the base is painted, high is set to none, or the top of a prop that was placed
            // earlier would still cover it.
            high.Put(left + u, top + v, rises ? color : ink::none);
            if (!rises) low.Put(left + u, top + v, color);
        });
        solid.FillBox(x, firstRow, prop.width, prop.depth, ink::outline);
        for (const auto [u, v] : prop.lights) lights.push_back({(left + u + 1) * artScale, (top + v + 1) * artScale});
    }
};

Layers PaintLayers(const Canvas& plan, const Canvas& ground, const MapMaker::Legend& legend) {
    Layers layers(plan);
    ForEachCell(plan, [&](int x, int y, char) { layers.Decorate(x, y, ground); });
    // All shadows come before the first prop, so that none falls over the foot of a neighbour.
    for (const auto step : {&Layers::CastShadow, &Layers::Stand}) {
        ForEachCell(plan, [&](int x, int y, char mark) {
            if (legend.contains(mark)) (layers.*step)(x, y, legend.at(mark));
        });
    }
    return layers;
}

}  // namespace

// A blank chip can be left out only if it follows what is below. With other flags it still
// matters: the emptiness around a room is blank but Impassable, so it gets a number. A new chip
// takes the count before it is added, which keeps the numbers 0, 1, 2 and so on without gaps.
int MapMaker::ChipFor(const Canvas& painting, int flags) {
    if (painting.IsBlank() && (flags & TileFlag::FollowsBelow)) return emptyTile;
    return chips_.try_emplace({painting, flags}, static_cast<int>(chips_.size())).first->second;
}

void MapMaker::LayGround(MapData& map, const Canvas& ground) {
    for (const TerrainKind& kind : terrains) {
        // Each is joined on a layer of its own, so that those on top of it cut no holes into it.
        MapData alone = map;
        ForEachCell(ground, [&](int x, int y, char mark) {
            const bool here = kind.marks.find(mark) != kind.marks.npos;
            alone.Tile(groundLayer, x, y) = here ? AutotileValue(static_cast<int>(kind.terrain)) : emptyTile;
        });
        JoinAutotiles(alone, groundLayer, {0, 0, ground.Width(), ground.Height()});
        ForEachCell(ground, [&](int x, int y, char) {
            if (const int tile = alone.Tile(groundLayer, x, y); tile != emptyTile) map.Tile(groundLayer, x, y) = tile;
        });
    }
    ForEachCell(ground, [&](int x, int y, char mark) {
        if (mark == '^') map.Tile(groundLayer, x, y) = ChipFor(PaintDoorway(), 0);
        if (mark == '_') map.Tile(groundLayer, x, y) = ChipFor(PaintFloor(Grain(x, y, 2) % 4), 0);
        if (mark == ' ') map.Tile(groundLayer, x, y) = ChipFor(PaintRim(ground, x, y), TileFlag::Impassable);
    });
}

Scenery MapMaker::Make(std::string name, std::string_view text, const Legend& legend) {
    const Canvas written(text);
    const Canvas plan = written.Cut(0, 0, std::max(written.Width(), stageWidth / tileSide),
                                    std::max(written.Height(), stageHeight / tileSide));
    const Canvas ground = GroundOf(plan, legend);
    MapData map{.header = {.name = std::move(name), .width = plan.Width(), .height = plan.Height()}};
    for (auto& layer : map.layers) layer.assign(plan.Width() * plan.Height(), emptyTile);
    LayGround(map, ground);

    const Layers layers = PaintLayers(plan, ground, legend);
    ForEachCell(ground, [&](int x, int y, char mark) {
        const auto tile = [&](const Canvas& layer) {
            return layer.Cut(x * tileSide, y * tileSide, tileSide, tileSide);
        };
        // The ground under a pier is a Sea tile, which is Impassable. The planks must therefore
        // not follow what is below, or nobody could walk on them.
        const int walkable = mark == '=' ? 0 : TileFlag::FollowsBelow;
        map.Tile(lowLayer, x, y) =
            ChipFor(tile(layers.low), layers.solid.At(x, y) == ink::none ? walkable : TileFlag::Impassable);
        map.Tile(highLayer, x, y) = ChipFor(tile(layers.high), TileFlag::AboveCharacters | TileFlag::FollowsBelow);
    });
    return {map, layers.lights};
}

TilesetData MapMaker::WriteTileset() const {
    const int count = static_cast<int>(chips_.size());
    TilesetData tileset{.name = "Harbour", .imageNames = {"Tiles/Chips.png"}};
    tileset.flags.resize(firstChipId + count);
    tileset.flags[TileId(emptyTile)] = TileFlag::FollowsBelow;
    for (const TerrainKind& kind : terrains) {
        // The terrain's value is also its place among the images. Place 0 belongs to the sheet of
        // chips, so no terrain may have the value 0.
        tileset.imageNames[static_cast<int>(kind.terrain)] = kind.image;
        tileset.flags[static_cast<int>(kind.terrain)] = kind.flags;
        WriteImage(kind.image, PaintTerrain(kind.terrain));
    }
    // The number of rows is rounded up: with 8 chips in a row, 17 chips would need (17 + 7) / 8 =
    // 3 rows.
    Canvas sheet(chipsPerRow * tileSide, (count + chipsPerRow - 1) / chipsPerRow * tileSide);
    // The map is sorted by painting and flags, so the place on the sheet has to come from the
    // number and not from the order of this loop.
    for (const auto& [chip, number] : chips_) {
        sheet.Stamp(number % chipsPerRow * tileSide, number / chipsPerRow * tileSide, chip.painting);
        tileset.flags[TileId(number)] = chip.flags;
    }
    WriteImage(tileset.imageNames[0], sheet);
    return tileset;
}
