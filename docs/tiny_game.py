#!/usr/bin/env python3
"""Writes the smallest game worth the name, from files.md and commands.md alone:

    docs/tiny_game.py Tiny && ./play Tiny
"""
import pathlib, struct, sys, zlib

data = pathlib.Path(sys.argv[1]) / "Data"


def u8(*numbers): return bytes(numbers)
def i16(*numbers): return struct.pack(f"<{len(numbers)}h", *numbers)
def i32(*numbers): return struct.pack(f"<{len(numbers)}i", *numbers)
def text(words): return i32(len(words.encode()) + 1) + words.encode() + b"\0"
def many(elements): return i32(len(elements)) + b"".join(elements)
def value(cell): return u8(1) + text(cell) if isinstance(cell, str) else u8(0) + i32(cell)


def write(name, content):
    (data / name).parent.mkdir(parents=True, exist_ok=True)
    (data / name).write_bytes(content)


def write_data(name, kind, fields):
    content = b"VORN" + kind.encode() + u8(1) + i16(1) + fields
    write(name, content + struct.pack("<I", zlib.crc32(content)))


def write_png(name, width, height, color):
    def chunk(kind, body): return struct.pack(">I", len(body)) + kind + body + struct.pack(">I", zlib.crc32(kind + body))
    rows = b"".join(b"\0" + b"".join(u8(*color(x, y)) for x in range(width)) for y in range(height))
    header = chunk(b"IHDR", struct.pack(">II", width, height) + u8(8, 6, 0, 0, 0))
    write(name, b"\x89PNG\r\n\x1a\n" + header + chunk(b"IDAT", zlib.compress(rows)) + chunk(b"IEND", b""))


def write_database(name, types):
    """Each type is (the items' initial values, the rows)."""
    write_data(f"BasicData/{name}.project", "P", many(
        [text("") + u8(0, 0) + i32(0) + many([text("") + value(item) for item in items]) for items, _ in types]))
    write_data(f"BasicData/{name}.dat", "D", many(
        [many([text("") + many([value(cell) for cell in row]) for row in rows]) for _, rows in types]))


def line(code, numbers=(), texts=(), indent=0):
    return i32(code) + u8(indent) + many([i32(n) for n in numbers]) + many([text(t) for t in texts]) + u8(0)


# The settings.
speeds = i16(1, 2, 4, 8, 16, 32, 64)
write_data("BasicData/Game.dat", "G",
           text("Tiny") + text("") + i16(320, 640, 480) + u8(1, 32, 60, 1) + u8(32, 4, 8, 3, 0, 0, 0, 0) + speeds * 2
           + u8(1, 0, 1, 0, 0, 0) + text("") * 4 + u8(0) + i32(1000, *[100] * 9) + i32(100))

# The databases: one map, a cursor for choices, and white text.
system = [([], [])] * 14
system[0] = (["", -1, -1, 0, -1, "", "", ""], [["Meadow.mps"]])
system[1] = system[2] = system[3] = (["", 100, 100, 0], [])
system[8] = system[9] = system[11] = ([""], [])
system[10] = (["", 1], [[""], [""], ["Cursor.png"]])
system[12] = ([255, 255, 255], [[255, 255, 255]])
system[13] = (["", 0, 0, 0], [])
write_database("SysDataBase", system)
write_database("DataBase", [])
write_database("CDataBase", [])

# Chip 0 is grass and chip 1, which has the tile id 33, a wall.
write_png("Tiles.png", 256, 32, lambda x, y: (70, 140, 70, 255) if x < 32 else (110, 100, 90, 255))
write_png("Cursor.png", 12, 12, lambda x, y: (0, 0, 0, 160))
write_png("Hero$.png", 32, 32, lambda x, y: (240, 220, 90, 255 * ((x - 16) ** 2 + (y - 16) ** 2 < 200)))
write_png("Stranger$.png", 32, 32, lambda x, y: (90, 120, 240, 255 * (abs(x - 16) + abs(y - 16) < 16)))
write_data("BasicData/TileSetData.dat", "T", many(
    [text("") + text("Tiles.png") + text("") * 31 + many([]) + many([i32(0)] * 33 + [i32(0xF)])]))

# While the normal variable 0 is 0, the game begins.
STARTED = 2_000_000
write_data("BasicData/CommonEvent.dat", "C", many([text("Start") + u8(1) + many([u8(1) + i32(STARTED) + u8(2) + i32(0)]) + many([
    line(210, [1], ["Hero$.png"]),     # SetPartyMember
    line(203, [0, 10, 6, 0, 2, 0]),    # Transfer
    line(51, [STARTED, 1]),            # SetNumber
])]))

# A walled meadow with somebody to talk to.
WIDTH, HEIGHT, EMPTY = 20, 15, 100_000
ground = [int(x in (0, WIDTH - 1) or y in (0, HEIGHT - 1)) for x in range(WIDTH) for y in range(HEIGHT)]
stranger = many([]) + i32(-1) + text("Stranger$.png") + u8(2, 1, 255, 0, 255, 0, 0, 0) + u8(0, 3, 3, 3, 3, 2) + many([]) + many([
    line(101, texts=["Have you seen enough?"]),                    # Message
    line(102, [16], ["Yes", "No"]),                                # Choice
    line(14, [2]),                                                 # Case
    line(94, indent=1),                                            # EndGame
    line(15),                                                      # EndChoice
])
write_data("Meadow.mps", "M", text("Meadow") + i32(0, WIDTH, HEIGHT) + i32(*ground) + i32(EMPTY) * (2 * WIDTH * HEIGHT)
           + many([i32(0) + text("Stranger") + i32(10, 7) + many([stranger])]))
