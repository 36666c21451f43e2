#pragma once

#include "QzGraphicsBackEnd.h"

namespace qz {

// Draws with the software renderer and shows its screen in the window.
class SoftwareBackEnd final : public GraphicsBackEnd {
public:
    GraphicsApi Api() const override { return GraphicsApi::Software; }

    int SetBlendMode() override;
    int SetBlendGraph(const GraphRecord* graph) override;
    int SetDrawTarget(const RenderTarget& old) override;
};
extern SoftwareBackEnd softwareBackEnd;

}  // namespace qz
