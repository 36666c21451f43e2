#include "PictureImage.h"

#include "QzGraphics.h"

void PictureImage::Cut(int graph) {
    wholeGraph = graph;
    cellGraphs.clear();
    if (graph == -1) return;

    qz::QueryGraphSize(graph, &graphWidth, &graphHeight);
    const int width = CellWidth(), height = CellHeight();
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            cellGraphs.push_back(qz::CreateDerivedGraph(column * width, row * height, width, height, graph));
        }
    }
}

void PictureImage::DeleteCells() {
    for (const int cell : cellGraphs) qz::DeleteGraphHandle(cell);
    cellGraphs.clear();
}

void PictureImage::Delete() {
    DeleteCells();
    if (wholeGraph != -1) qz::DeleteGraphHandle(wholeGraph);
    Forget();
}

void PictureImage::Forget() {
    wholeGraph = -1;
    cellGraphs.clear();
}
