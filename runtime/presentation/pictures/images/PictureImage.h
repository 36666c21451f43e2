#pragma once

#include <string>
#include <vector>

// A graph and the cells cut from it. A copy shares the graphs; only Delete deletes them.
struct PictureImage {
    int wholeGraph = -1;
    std::vector<int> cellGraphs;  // row by row
    int graphWidth = 0, graphHeight = 0;
    int columns = 1, rows = 1;

    int CellWidth() const { return graphWidth / columns; }
    int CellHeight() const { return graphHeight / rows; }

    // Takes the graph over and cuts it into cells. With -1 the image has no cells, and keeps its size.
    void Cut(int graph);
    void DeleteCells();
    void Delete();
    // Drops the handles without deleting them, when the library has done that: their numbers may be in use again.
    void Forget();
};

// An image that all pictures with this source and these divisions share.
struct PictureImageEntry {
    std::string fileName;
    int divX = 1, divY = 1;  // as they were asked for; an image too small for them is undivided
    bool isMovie = false, loops = false;
    PictureImage image;
};
