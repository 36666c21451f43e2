#pragma once

#include <cstdint>
#include <span>

#include "QzColor.h"
#include "QzTypes.h"

// Pictures, shapes and the screen. A graph is a picture under a handle. Positions are pixels of the draw target, angles
// are radians, clockwise on the screen. Colours of shapes come from PackScreenColor. Every function that returns an int
// returns 0 or a handle, and -1 on failure, unless it says otherwise. Drawing waits while the window is inactive,
// and fails while the graphics don't run.
namespace qz {

// How drawn pixels are combined with those of the target. The parameter, 0 to 255, is the strength.
enum class BlendMode : int {
    None = 0,  // the alpha of the graph still counts
    Alpha = 1,
    Add = 2,
    Subtract = 3,
    Multiply = 4,              // the parameter has no effect
    InvertedAdd = 5,           // a step of subtraction on devices that can't subtract; software draws nothing
    InvertedAlpha = 10,        // Alpha with the colours inverted
    MultiplyByParameter = 11,  // from no effect at 0 to Multiply at 255
    Replace = 14,              // writes colour and alpha as they are; software draws nothing
};

enum class SamplingFilter : int { Nearest = 0, Bilinear = 1, Anisotropic = 2 };

// The draw targets that aren't graphs. What goes to the back screen is seen when it is presented; the front screen is
// presented by itself, some 30 times a second.
inline constexpr int backScreen = -2;
inline constexpr int frontScreen = -4;

// The choice of the back end, made before the library starts; each setter gives -1 afterwards.

int EnableHardwareAcceleration(bool enable);  // false: software draws, until the next SelectGraphicsApi
int SetAllowDirect3D11(bool allow);
int EnableHardwareForDirect3D9(bool enable);  // false: as SelectGraphicsApi(1)
int SelectGraphicsApi(int type);              // 0, 1 Direct3D 9; 2 its extended form; 3 the newest there is
bool IsHardwareDrawing();

// Screen.

// Before the library starts, this only stores the values. Later it recreates the screen and deletes every graph, mask
// and font; -2 when the resulting mode is not the one asked for.
int RequestScreenMode(int width, int height, int colorBits, int refreshRate);
int GetScreenMode(int* width, int* height, int* colorBits);
int GetScreenColorBits();
int SetVSyncWait(bool wait);  // before the start
bool GetVSyncWait();

int GetDisplayCount();
// The display for the window and for full screen, until the player moves the window to another; -1: the one with the
// mouse.
int SelectDisplayIndex(int index);
int GetDisplayRefreshRate();  // in Hz; -1 when unknown

// How full screen fits the picture onto the display.
enum class FullScreenFit : int {
    None = 0,     // the display keeps its mode, the picture is scaled
    Desktop = 1,  // the same while the display is large enough, else as Largest
    Exact = 2,    // a display mode of the picture's size, or a multiple of it
    Largest = 3   // the largest display mode, the picture scaled
};
int SetFullScreenFitMode(FullScreenFit fit);
int SetFullScreenScalingFilter(SamplingFilter filter);

int PresentBackScreenDirect();  // shows the back screen; once a frame

// Where and how to draw.

int SelectDrawTarget(int target);  // a graph made as a render target, or a screen; resets the draw area
int GetDrawTarget();
int SetDrawClipRect(int x1, int y1, int x2, int y2);  // x2 and y2 are exclusive
int GetDrawClipRect(RECT* area);

// Fills the draw target, or a part of it, with the background colour. A part that begins left of it or above it stands
// for all of it.
int ClearDrawTarget(const RECT* area = nullptr);

int ChangeDrawBlendMode(BlendMode mode, int parameter);
int GetBlendModeState(BlendMode* mode, int* parameter);
int SetBrightColor(int red, int green, int blue);  // multiplies whatever is drawn
int GetBrightColor(int* red, int* green, int* blue);
int SetSamplingFilter(SamplingFilter filter);

// Making and deleting graphs. While GetUseAsyncLoadFlag says so, these return at once and the work is done in the
// background. The first use of a graph waits for it, and a new graph whose load fails is deleted. `mirror` exchanges
// left and right.

int LoadGraphFile(const char* path, bool mirror = false);  // a picture or a movie
int LoadBlendImageGraph(const char* path);                 // for DrawGraphWithBlendImage
// Loads into an existing graph of the same size; -1 while a load of it is pending.
int ReloadGraphFile(const char* path, int graph, bool mirror = false);

// Loads a picture file from memory. The bytes are not needed afterwards.
int CreateGraphFromImageInMemory(std::span<const uint8_t> image, std::span<const uint8_t> alphaImage = {},
                                 bool mirror = false);
int RecreateGraphFromImageInMemory(std::span<const uint8_t> image, int graph, std::span<const uint8_t> alphaImage = {},
                                   bool mirror = false);
// Cuts the picture into cells, row by row, one for each of `graphs`. QzGraphCells.h has more ways to do it.
int CreateDivGraphFromImageInMemory(std::span<const uint8_t> image, int columns, int rows, int cellWidth,
                                    int cellHeight, std::span<int> graphs);

int MakeEmptyGraph(int width, int height);
// To be drawn on. It shares the screen's depths or has none; MakeGraphWithSettings can give it its own. Software makes
// none with alpha. What is half transparent on one with alpha comes out too dark when that is shown.
int CreateRenderTargetGraph(int width, int height, bool alpha);

// A new graph that shows a part of another one and shares its pixels. It is cut at the edges of the other.
int CreateDerivedGraph(int x, int y, int width, int height, int graph);

int DeleteGraphHandle(int handle);  // a handle of any type
int DeleteAllGraphHandles();
int SetNewGraphsDeletable(bool deletable);  // whether DeleteAllGraphHandles deletes graphs made from now on
bool GetNewGraphsDeletable();
int GetGraphHandleCount();
bool IsGraphHandleValid(int graph);
int QueryGraphSize(int graph, int* width, int* height);  // or that of a screen

// Settings of later loads.
int EnableAlphaImageFileLoad(bool enable);    // "name_a.png" gives the alpha of "name.png"
int EnablePaletteGraphs(bool enable);         // pictures of 256 colours may keep their palette
int EnableColorKeyTransparency(bool enable);  // pixels of the transparent colour are left out
int SetTransparentColor(int red, int green, int blue);
int QueryTransparentColor(int* red, int* green, int* blue);

// The handler is called when a device was lost and its graphs must be made again. Null installs the default one, which
// loads every graph again from its origin.
int InstallGraphRestoreHandler(int (*handler)());
bool HasGraphRestoreHandler();

// Changing graphs.

int FillGraphColor(int graph, int red, int green, int blue, int alpha);
int FillGraphRect(int graph, int x, int y, int width, int height, int red, int green, int blue, int alpha);
int CaptureDrawTargetToGraph(int x1, int y1, int x2, int y2, int graph);  // a graph of exactly that size

// Movies on graphs. 0 for a graph without a movie.

enum class MoviePlayType : int { AsBefore = -1, Once = 1, Loop = 3 };
int PlayGraphMovie(int graph, MoviePlayType playType = MoviePlayType::Once, bool bySystem = false);
int PauseGraphMovie(int graph, bool bySystem = false);  // the system's pause ends when the window becomes active
bool IsGraphMovie(int graph);
int SeekGraphMovie(int graph, int milliseconds);
int GetGraphMovieState(int graph);  // 1 while it plays
int GetGraphMovieTotalFrames(int graph);
int64_t GetGraphMovieFrameTime(int graph);       // in microseconds
int64_t GetGraphMoviePosition(int graph);        // in milliseconds
int SetGraphMovieVolume(int graph, int volume);  // 0 to 10000, in hundredths of a decibel above -100 dB
int SetGraphMovieSpeed(int graph, double rate);

// Drawing graphs. `transparent`: their alpha or transparent colour counts. In software, a turned graph's alpha always
// does.

int DrawGraphAt(int x, int y, int graph, bool transparent);
int DrawGraphAtF(float x, float y, int graph, bool transparent);
int DrawGraphMirrored(int x, int y, int graph, bool transparent, bool mirrorX, bool mirrorY);
int DrawGraphStretched(int x1, int y1, int x2, int y2, int graph, bool transparent);
int DrawGraphStretchedF(float x1, float y1, float x2, float y2, int graph, bool transparent);

int DrawGraphPart(int x, int y, int sourceX, int sourceY, int width, int height, int graph, bool transparent,
                  bool mirrorX = false, bool mirrorY = false);
int DrawGraphPartF(float x, float y, int sourceX, int sourceY, int width, int height, int graph, bool transparent,
                   bool mirrorX = false, bool mirrorY = false);
int DrawGraphPartStretchedF(float x1, float y1, float x2, float y2, int sourceX, int sourceY, int width, int height,
                            int graph, bool transparent);

// Draws the graph with its centre at (x, y).
int DrawGraphRotatedF(float x, float y, double scale, double angle, int graph, bool transparent, bool mirrorX = false,
                      bool mirrorY = false);
// The same, faster and less exact.
int DrawGraphRotatedFastF(float x, float y, float scale, float angle, int graph, bool transparent, bool mirrorX = false,
                          bool mirrorY = false);
// Draws the graph with its point (centerX, centerY) at (x, y).
int DrawGraphRotatedEx(int x, int y, int centerX, int centerY, double scaleX, double scaleY, double angle, int graph,
                       bool transparent, bool mirrorX = false, bool mirrorY = false);
// The same, faster and less exact.
int DrawGraphRotatedFastEx(float x, float y, int centerX, int centerY, float scaleX, float scaleY, float angle,
                           int graph, bool transparent, bool mirrorX = false, bool mirrorY = false);

// The corners in the order top left, top right, bottom right, bottom left of the graph.
int DrawGraphQuadF(float x1, float y1, float x2, float y2, float x3, float y3, float x4, float y4, int graph,
                   bool transparent);

// Tiles the rectangle with the graph, beyond the draw area too.
int FillRectWithTiledGraph(int x1, int y1, int x2, int y2, int scrollX, int scrollY, double scale, double angle,
                           int graph, bool transparent);

// Shows the pixels whose blend image is brighter than the border, fading in over `borderRange` values.
int DrawGraphWithBlendImage(int x, int y, int graph, bool transparent, int blendGraph, int borderPosition,
                            int borderRange);

// Shapes.

int DrawLineSegment(int x1, int y1, int x2, int y2, uint32_t color, int thickness = 1);
int DrawRectangle(int x1, int y1, int x2, int y2, uint32_t color, bool fill);  // x2 and y2 are exclusive
// Fills the rectangle from (x, y1) on with columns of one pixel, each in its own colour.
int DrawColumns(int x, int y1, int y2, std::span<const uint32_t> colors);
int DrawTriangleShape(int x1, int y1, int x2, int y2, int x3, int y3, uint32_t color, bool fill);
// A thickness other than 1 draws a ring, whatever `fill` says.
int DrawCircleShape(int x, int y, int radius, uint32_t color, bool fill, int thickness = 1);
int DrawEllipse(int x, int y, int radiusX, int radiusY, uint32_t color, bool fill, int thickness = 1);

// Saving.

enum class ImageFileType { Bmp, Jpeg, Png, Dds };
struct ImageFileOptions {
    ImageFileType type = ImageFileType::Png;
    int jpegQuality = 80;
    int pngLevel = -1;  // 0 to 9; -1 as the library finds best
};

// Each saves the rectangle from (x1, y1) to (x2, y2), the latter exclusive. -1 also when the file can't be written
// whole.
int SaveDrawTargetToImageFileByName(int x1, int y1, int x2, int y2, const char* path, const ImageFileOptions& options);
int SaveGraphToImageFileByName(int graph, int x1, int y1, int x2, int y2, const char* path,
                               const ImageFileOptions& options);
int SaveGraphAsPng(int graph, int x1, int y1, int x2, int y2, const char* path, int level = -1);
int SaveDrawTargetAsJpeg(int x1, int y1, int x2, int y2, const char* path, int quality);

// Soft images: pictures outside the graphics device, which outlive it and every change of the screen mode.

int MakeSoftImageXRGB8(int width, int height);
int CaptureDrawTargetToSoftImage(int x1, int y1, int x2, int y2, int softImage);  // to its top left
int MakeGraphFromSoftImageHandle(int softImage);
int DeleteSoftImageHandle(int softImage);
int DeleteAllSoftImageHandles();

}  // namespace qz
