#pragma once

#include "QzGraphicsBackEnd.h"
#include "QzMaskRows.h"

namespace qz {

// Draws with the software renderer and shows its screen in the window.
class SoftwareBackEnd final : public GraphicsBackEnd {
public:
    GraphicsApi Api() const override { return GraphicsApi::Software; }

    int SetBlendMode() override;
    int SetBlendGraph(const GraphRecord* graph) override;
    int SetDrawTarget(const RenderTarget& old) override;

    int ClearDrawTarget(const RECT* area) override;
    int ReadPixel(int x, int y) override;
    int CreateGraphImage(GraphSource& source) override;
    int UploadImage(GraphSource& destination, int x, int y, const BaseImage& image, const BaseImage* alphaImage,
                    const RECT& area, bool colorKeyTransparency) override;
    bool FillGraph(const GraphRecord& graph, const ColorRGBA& color) override;
    int CopyGraphArea(const RenderTarget& source, const RECT& area, int x, int y,
                      const GraphRecord& destination) override;
    int LockDrawTarget(const RenderTarget& target, const RECT& area, BaseImage& view) override;

    int ReleaseMaskSurfaces() override;
    int UpdateMaskTarget() override;
    int BeginMaskedDraw(const RECT& area) override;
    int EndMaskedDraw(const RECT& area) override;

private:
    MemImg maskWork_;              // takes the draws while the mask screen is active
    MemImg unmasked_;              // where they end up
    MaskCoverage maskCoverage_{};  // of the open draw
};
extern SoftwareBackEnd softwareBackEnd;

const MemImg& GetSoftwareImage(int target);  // that of a graph, or else of the screen

}  // namespace qz
