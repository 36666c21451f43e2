#pragma once

#include <optional>
#include <string_view>

// A part of a graph that stands among the characters of a text.
struct InlineImage {
    int graph = -1;
    int x = 0, y = 0, width = 0, height = 0;
};

// The name of an image in a text: a file name, perhaps behind "<CUT/X0-16/Y0-16>" or "<ANIME/X4/Y2/5>".
struct InlineImageName {
    std::string_view prefix, file;

    explicit InlineImageName(std::string_view name);

    // What the prefix shows of the whole image in this frame; nothing when that is empty.
    std::optional<InlineImage> PartOf(int graph) const;
};
