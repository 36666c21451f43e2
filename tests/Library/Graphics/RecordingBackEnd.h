/*
 * Puts itself in the place of the library's graphics device for as long as it lives, and turns the
 * device calls it overrides into lines of text. Library code reaches it through qz::backEnd, each
 * override builds a line and hands it to Note, and a test fetches the lines in order with Calls,
 * which also empties the list. Draws of graphs and boxes add the blend state of qz::drawState at
 * that moment, so a test also sees whether state was set in time.
 */
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "QuietBackEnd.h"
#include "QzGraphicsLight.h"

// A graphics device that only writes down what it is told.
class RecordingBackEnd : public qz::QuietBackEnd {
public:
    // previous_ is initialised before this body runs, so it still gets the old device. Recorders
    // that overlap must end in reverse order, or the wrong device is put back.
    RecordingBackEnd() { qz::backEnd = this; }
    ~RecordingBackEnd() override { qz::backEnd = previous_; }

    // What was said since the last call.
    std::vector<std::string> Calls() { return std::exchange(calls_, {}); }

    int UploadImage(qz::GraphSource&, int x, int y, const qz::BaseImage&, const qz::BaseImage*, const qz::RECT& area,
                    bool) override {
        // Only the size of the area is noted, not where it lies: left 2 and right 5 give a width
        // of 3.
        return Note("UploadImage " + std::to_string(area.right - area.left) + " x " +
                    std::to_string(area.bottom - area.top) + " at " + std::to_string(x) + ", " + std::to_string(y));
    }
    int DrawGraph(int, int, const qz::DrawnGraph&) override { return Note("DrawGraph" + Blending()); }
    int DrawVertexList(const qz::VertexList& list) override {
        // Reads the first vertex, so the list must hold at least one.
        return Note("DrawVertexList of type " + std::to_string(static_cast<int>(list.type)) + ", red " +
                    std::to_string(list.vertices[0].red));
    }
    int UploadBuffer(qz::DeviceBufferRecord&, int, int) override { return Note("UploadBuffer"); }
    int FillBox(const qz::RECT&, uint32_t) override { return Note("FillBox" + Blending()); }
    int SetBlendMode() override { return Note("SetBlendMode"); }
    int SetBlendGraph(const qz::GraphRecord*) override { return Note("SetBlendGraph"); }
    int SetAddColor() override { return Note("SetAddColor"); }
    int SetSamplingFilter() override { return Note("SetSamplingFilter"); }
    int SetTextureAddressMode(int stage) override { return Note("SetTextureAddressMode " + std::to_string(stage)); }
    int SetDrawArea() override { return Note("SetDrawArea"); }
    int SetDrawTarget(const qz::RenderTarget&) override { return Note("SetDrawTarget"); }
    int SetLight(int index, const qz::LightParam& light) override {
        // Five characters of the number are kept: 0.5 is noted as 0.500 and -0.5 as -0.50.
        return Note("SetLight " + std::to_string(index) + " x " + std::to_string(light.direction.x).substr(0, 5));
    }
    int EnableLight(int index, bool enable) override {
        return Note((enable ? "EnableLight " : "DisableLight ") + std::to_string(index));
    }
    // A shader without code fails and leaves no line, which gives tests a way into the failure
    // path.
    int CreateShader(qz::ShaderRecord& shader) override { return shader.code.empty() ? -1 : Note("CreateShader"); }
    int ReleaseShader(qz::ShaderRecord&) override { return Note("ReleaseShader"); }

private:
    static std::string Blending() {
        return " in mode " + std::to_string(static_cast<int>(qz::drawState.blendMode)) + " by " +
               std::to_string(qz::drawState.blendParameter) +
               (qz::drawState.brightColor == 0xFFFFFF ? "" : " with bright colour");
    }
    int Note(std::string call) {
        calls_.push_back(std::move(call));
        return 0;
    }

    qz::GraphicsBackEnd* previous_ = qz::backEnd;
    std::vector<std::string> calls_;
};
