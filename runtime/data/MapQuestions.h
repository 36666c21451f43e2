#pragma once

// What the commands QueryCharacter, QueryPlace and QueryMap can be asked. docs/commands.md tells the answers.

enum class CharacterQuestion {
    TileX,  // these nine are the items of a character's variable IDs
    TileY,
    HalfTileX,
    HalfTileY,
    Altitude,
    Shadow,
    Direction,
    PixelOffsetX,
    PixelOffsetY,
    ScreenX = 10,
    ScreenY,
    Moving,
    OnForcedRoute,
    TileTag,
    Id,
    Page,
    Pattern,
    Opacity,
    SpriteWidth,
    SpriteHeight,
};

enum class PlaceQuestion {
    Event,
    TilesPassable,
    Passable,
    BodyFits,
    Tag,
    Counter,
    TileOfLayer0,
    TileOfLayer1,
    TileOfLayer2,
    AutotilePattern = 11,  // and the other questions about an autotile, in their order
    AutotileNumber = 16,
};

enum class MapQuestion { Id, Width, Height, EventCount, Looping };
