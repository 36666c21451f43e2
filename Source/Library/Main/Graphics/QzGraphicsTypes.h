#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "QzBaseImage.h"
#include "QzDisplayModes.h"
#include "QzGraphics.h"
#include "QzHandle.h"
#include "QzMemImg.h"

// The records that the graphics front end and its back ends share, and the state that they all read. The drawing thread
// alone touches them, and each piece of state has one file that writes it.
namespace qz {

struct PointF {
    float x = 0, y = 0;
};
struct RectF {
    float left = 0, top = 0, right = 0, bottom = 0;
};
struct QuadF {
    PointF topLeft, topRight, bottomLeft, bottomRight;
};

// What a back end keeps with a record of the front end. It derives its own from this.
struct DeviceObject {
    virtual ~DeviceObject() = default;
};

enum class TextureFormat : int;  // see QzTextureFormat.h
struct KeptPicture;              // see QzGraphLoad.h

// How a graph's image is stored.
struct GraphFormat {
    bool isTexture = false;  // on a device; else a software image
    bool isCubeMap = false;
    bool isBlendImage = false;
    bool isRenderTarget = false;  // can be drawn on
    bool hasAlpha = false;
    bool hasAlphaTest = false;  // transparency of one bit
    bool hasPalette = false;
    bool floatChannels = false;
    BlockFormat block = BlockFormat::None;
    int colorBits = 0;
    int channelCount = 0;
    int channelBits = 0;
    int mipLevels = 1;
    int depthBits = 0;         // of a depth buffer of its own; 0: none
    int multisampleCount = 0;  // 0: none
    int multisampleQuality = 0;
};

// A large image lies in several textures, row by row.
struct TexturePart {
    int x = 0, y = 0;           // in the image
    int width = 0, height = 0;  // of what it carries of the image
    int textureWidth = 0, textureHeight = 0;
    std::unique_ptr<DeviceObject> texture = nullptr;
};

// An image, shared by a graph and all graphs derived from it.
struct GraphSource {
    GraphSource() = default;
    GraphSource(const GraphSource&) = delete;
    GraphSource& operator=(const GraphSource&) = delete;
    ~GraphSource();  // ends its movie too

    GraphFormat format;
    TextureFormat textureFormat{};
    int width = 0, height = 0;
    uint32_t transparentColor = 0;                             // 0xRRGGBB
    std::vector<std::shared_ptr<const KeptPicture>> pictures;  // what was put into it, in this order
    int movie = -1;                                            // whose frames it shows
    MemImg image;                                              // software only
    std::vector<TexturePart> parts;
};

// The part of a graph that lies in one texture.
struct GraphTile {
    struct Corner {
        float x = 0, y = 0;      // in the graph
        float u = 0, v = 0;      // in the texture, 0 to 1
        bool upperLeft = false;  // on that side of the diagonal from the top right to the bottom left of the graph
    };
    Corner topLeft, topRight, bottomLeft, bottomRight;
    const TexturePart* part = nullptr;
};

struct GraphRecord : HandleHeader {
    static constexpr HandleType type = HandleType::Graph;
    ~GraphRecord();

    int width = 0, height = 0;
    std::shared_ptr<GraphSource> source;
    MemImg image;                  // software: the graph's part of the source
    std::vector<GraphTile> tiles;  // devices

    int x = 0, y = 0;  // in the source
    RectF exact;       // its place in the source, also where that lies between pixels

    int* graphDeletedFlag = nullptr;  // becomes 1 when the graph is deleted
    bool isInternal = false;          // deleted only when the graphics end
    bool isProtected = false;
    bool isLibraryOwned = false;  // deleted when the device is lost; its user makes it again
};

// How new graphs are made. These are the library's own defaults.
struct GraphCreateSettings {
    uint32_t transparentColor = 0xFF00FF;
    int colorBits = 0;  // 0: as many as the screen
    bool alphaChannel = false;
    bool alphaTest = false;
    bool blendImage = false;
    bool cubeMap = false;
    bool renderTarget = false;
    bool floatChannels = false;
    int channelCount = 0;  // 0: an ordinary picture
    int channelBits = 0;
    int mipLevels = 1;     // -1: down to 1 x 1
    bool palette = false;  // the picture has one; only software keeps it
    BlockFormat block = BlockFormat::None;
    int depthBits = 0;
    int multisampleCount = 0;
    int multisampleQuality = 0;
    int maximumTextureSize = 0;  // 0: that of the device
    bool undivided = false;      // one texture of exactly the image's size
    bool isInternal = false;
    bool isProtected = false;
    int wantedHandle = 0;  // the value that the new graph gets if its slot is free; 0 or less: any

    // Only for loads.
    bool loadAlphaFile = false;
    bool keepPalette = true;
    bool colorKeyTransparency = true;
};
// What the program chose for its graphs. It outlives a restart of the graphics.
extern GraphCreateSettings newGraphSettings;  // written by QzGraphSettings.cpp

struct SoftImageRecord : HandleHeader {
    static constexpr HandleType type = HandleType::SoftImage;
    BaseImage image;
};

enum class ShaderKind { Vertex, Pixel, Geometry };
struct ShaderRecord : HandleHeader {
    static constexpr HandleType type = HandleType::Shader;
    ~ShaderRecord();

    ShaderKind kind = ShaderKind::Vertex;
    std::vector<uint8_t> code;  // for the next device, when this one is lost
    std::unique_ptr<DeviceObject> object;
};

struct RenderTarget {
    int graph = -1;   // or a screen
    int surface = 0;  // the face of a cube map
    int mipLevel = 0;
    bool operator==(const RenderTarget&) const = default;
};

enum class TextureAddress : int { Wrap = 1, Mirror = 2, Clamp = 3, Border = 4 };
struct TextureAddressUV {
    TextureAddress u = TextureAddress::Clamp, v = TextureAddress::Clamp;
    TextureAddress w = TextureAddress::Clamp;  // for volumes
    bool operator==(const TextureAddressUV&) const = default;
};

// The blend image of the following draws, and how it weighs their pixels. The values run from 0 to 255.
enum class BlendGraphKind : int {
    Ratio = 0,   // devices mix it in by `ratio`; software keeps the weights of the last border
    Border = 1,  // pixels show where it is above `borderPosition`, fading in over `borderRange`
    Alpha = 2,   // devices multiply the pixels' alpha by its own
};
struct BlendGraphSetting {
    int graph = -1;
    int borderPosition = 0, borderRange = 0;
    BlendGraphKind kind = BlendGraphKind::Border;
    int ratio = 0;
    int x = 0, y = 0;       // devices: its pixel that meets the top left of the drawn graph,
    bool onScreen = false;  // or with this, where its own top left lies on the draw target
    bool operator==(const BlendGraphSetting&) const = default;
};

// The comparisons of the alpha test and the depth test, by the numbers of Direct3D.
namespace comparison {
enum : int { never = 1, less, equal, lessOrEqual, greater, notEqual, greaterOrEqual, always };
}

struct AlphaTest {
    int mode = -1;  // a comparison; -1: the back end's default
    int reference = 0;
    bool operator==(const AlphaTest&) const = default;
};

// The blend mode 32. Factors 0 to 10 are zero, one, the source's colour, its alpha, the target's colour, its alpha
// (each of the four followed by its inverse) and the saturated alpha of the source. Operations 0 to 4 add, subtract,
// subtract in reverse, and take the least and the greatest.
struct CustomBlend {
    bool enabled = false;
    int source = 0, destination = 0, operation = 0;
    int sourceAlpha = 0, destinationAlpha = 0, alphaOperation = 0;
    bool operator==(const CustomBlend&) const = default;
};

struct DepthSettings {
    bool enabled = false, write = false;
    int function = comparison::lessOrEqual;
    int bias = 0;
    bool operator==(const DepthSettings&) const = default;
};

enum class FillMode : int { Wireframe = 2, Solid = 3 };
enum class CullMode : int { None = 0, CounterClockwise = 1, Clockwise = 2 };  // the triangles that are left out

enum class FogMode : int { None = 0, Exponential = 1, ExponentialSquared = 2, Linear = 3 };
struct Fog {
    bool enabled = false;
    FogMode mode = FogMode::Linear;
    uint32_t color = 0xFFFFFFFF;  // 0xAARRGGBB
    float start = 0, end = 1500;
    float density = 1;
    bool operator==(const Fog&) const = default;
};

enum class MaskChannel : int { Alpha, Red, Green, Blue };  // of a graph that serves as a mask

inline constexpr int renderTargetSlots = 8, shadowMapSlots = 3;

// The settings of every draw, with their defaults. Setters change them, tell the back end, and set `changed`.
struct DrawState {
    std::array<RenderTarget, renderTargetSlots> targets{
        RenderTarget{.graph = backScreen}};  // the first is the draw target
    int targetWidth = 0, targetHeight = 0;
    RECT area;  // within the target
    bool areaEmpty = true;
    RECT requestedArea;                          // before it was cut to the target
    bool keepAreaAndCamera = false;              // when the target changes
    bool drawPartsThroughDerivedGraphs = false;  // instead of through a narrower area

    BlendMode blendMode = BlendMode::None;
    int blendParameter = 0;
    uint32_t brightColor = 0xFFFFFF;  // 0xRRGGBB
    std::array<int, 3> addColor{};    // red, green, blue; not limited to 255
    SamplingFilter filter = SamplingFilter::Nearest;
    ColorRGBA background;

    bool drawingText = false;  // the bright colour changes from glyph to glyph

    BlendGraphSetting blendGraph;
    AlphaTest alphaTest;
    std::array<TextureAddressUV, 16> textureAddress;
    int vertexShader = 0;  // the program's own; 0: none
    int pixelShader = 0;
    int geometryShader = 0;
    std::array<int, 16> shaderTextures = {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1};

    // Only devices look at these.
    float depth2D = 0.2f;  // of every picture and shape
    DepthSettings depthSettings2D, depthSettings3D;
    int depthGraph = backScreen;  // whose depth buffer is used; a screen: that of the draw target
    FillMode fill = FillMode::Solid;
    CullMode cull = CullMode::None;
    Fog fog;
    int maximumAnisotropy = 1;
    CustomBlend customBlend;
    bool parameterWithoutBlending = false;  // the blend parameter is the alpha in BlendMode::None too
    bool keepDestinationAlpha = false;
    bool ignoreGraphColor = false;  // graphs are white
    bool noClip = false;            // boxes and upright graphs aren't cut before they reach the device
    bool graphFilterSwitch = false;
    bool specular = true;
    bool materialDiffuse = false, materialSpecular = false;  // instead of the colours of the vertices
    std::array<int, shadowMapSlots> shadowMaps = {-1, -1, -1};

    bool changed = true;  // since the back end last looked
};
extern DrawState drawState;  // written by QzGraphicsState.cpp

// The screens of the software renderer. The work images are as large, one without alpha and one with it.
struct SoftwareScreens {
    MemImg back;
    MemImg work, workWithAlpha;
    MemImg target;  // what is drawn on: the draw target's image, or that of the mask screen
};
extern SoftwareScreens softwareScreens;  // written by QzSoftwareBackEnd.cpp

struct ScreenVertex {
    float x = 0, y = 0, z = 0, rhw = 1;
    uint8_t blue = 0, green = 0, red = 0, alpha = 0;
    float u = 0, v = 0;
};
static_assert(sizeof(ScreenVertex) == 28);

// How vertices are joined, by the numbers of Direct3D.
enum class PrimitiveType : int { PointList = 1, LineList, LineStrip, TriangleList, TriangleStrip, TriangleFan };

struct GraphQuad {
    struct Corner {
        float x, y, u, v;
    } topLeft, topRight, bottomLeft, bottomRight;
};

struct DisplayInfo {
    bool isPrimary = false;
    win::HMONITOR monitor = nullptr;
    int dpiX = 96, dpiY = 96;
    RECT desktop;
    RECT free;  // of panels and docks
    int width = 0, height = 0;
    int desktopWidth = 0, desktopHeight = 0;  // in the monitor's own pixels
    int colorBits = 0;
    int refreshRate = 0;
    std::u16string deviceName;
    std::vector<DisplayMode> modes;
};

// Most of it is set before the start and outlives a restart of the graphics.
struct ScreenSettings {
    int width = 0, height = 0;  // 0 until somebody asked for a size
    int colorBits = 0;          // 16 or 32; 0 until somebody asked for a depth
    int refreshRate = 0;        // 0: any
    bool emulatesLowResolution = false;
    bool waitsForVSync = true;
    bool changingMode = false;
};
extern ScreenSettings screenSettings;  // written by QzScreenMode.cpp

struct FullScreenSettings {
    FullScreenFit requestedFit = FullScreenFit::None;
    FullScreenFit fit = FullScreenFit::None;  // the one in effect
    SamplingFilter scalingFilter = SamplingFilter::Bilinear;
    DisplayMode mode;  // that the display is given
};
extern FullScreenSettings fullScreenSettings;  // written by QzFullScreen.cpp

// What the back end in use is capable of. These defaults are the answers of software.
struct DeviceAbilities {
    bool shaders = false;
    bool subtracts = true;            // blends by subtraction without help
    bool pixelCentersAligned = true;  // texels are taken at the middle of pixels
    int renderTargets = 1;
    int maximumTextureSize = 0;
    bool anyTextureSize = true;   // not only powers of two
    bool squareTextures = false;  // only those
    std::u16string apiName{}, deviceName{};
};

enum class GraphicsApi : int { Software = 0, Direct3D9 = 1, Direct3D11 = 2 };

struct GraphicsSystemState {
    bool running = false;
    bool ending = false;
    GraphicsApi api = GraphicsApi::Software;
    DeviceAbilities device;

    // Chosen before the start.
    bool softwareRequested = false;
    bool direct3D11Forbidden = false;
    bool direct3D9Extended = true;
};
extern GraphicsSystemState graphicsSystem;  // written by QzGraphicsStart.cpp

struct PresentState {
    bool presenting = false;
    uint64_t presentTime = 0, previousPresentTime = 0;  // by the finest clock
    int drawCalls = 0;                                  // of the back end, in this frame
    int drawCallsInLastFrame = 0;
};
extern PresentState presentState;  // written by QzPresent.cpp; whoever draws on a device counts its draw calls

}  // namespace qz
