/*
 * Draws a frame from far to near into a small render target, then stretches that onto the back
 * screen; the quay comes in two parts, with the people between.
 */
#include "Scene.h"

#include "Stage.h"

Scene::Scene(const Land& land)
    : stage_(qz::CreateRenderTargetGraph(stageWidth, stageHeight, false)), village_(land), water_(land.painting) {}

void Scene::Draw(int frame) const {
    const Moment now(frame);
    qz::SelectDrawTarget(stage_);
    sky_.Draw(now);
    village_.Draw(now);
    water_.Draw(now);
    quay_.Draw(now);
    people_.Draw(now);
    quay_.DrawFront(now);
    air_.Draw(now);

    qz::SelectDrawTarget(qz::backScreen);
    qz::DrawGraphStretched(0, 0, 2 * stageWidth, 2 * stageHeight, stage_, false);
}
