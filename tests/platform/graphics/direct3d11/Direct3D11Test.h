/*
 * Gives tests a Direct3D 11 device on a chosen OpenGL driver and checks at the end that nothing
 * leaked. SetUp creates the device and its context, and Make and Keep put further objects on the
 * same list, which TearDown releases. Read brings a texture back to the CPU for comparison.
 */
#pragma once

#include <gmock/gmock.h>

#include <vector>

#include "GraphicsDriver.h"
#include "d3d11.h"
#include "testing.h"

namespace win {

using Texels = std::vector<uint32_t>;  // 0xAABBGGRR

// A device. What the test gives to Keep is released at its end, and then nothing may be left.
class Direct3D11Test : public ::testing::Test {
protected:
    explicit Direct3D11Test(const char* driverName = "llvmpipe") : driver(driverName) {}

    void SetUp() override {
        const D3D_FEATURE_LEVEL level = D3D_FEATURE_LEVEL_11_0;
        ASSERT_EQ(D3D11CreateDevice(nullptr, D3D_DRIVER_TYPE_UNKNOWN, nullptr, 0, &level, 1, D3D11_SDK_VERSION, &device,
                                    nullptr, &context),
                  S_OK);
        kept_ = {device, context};
    }
    void TearDown() override {
        // The device's reference goes first, ahead of the objects made from it, so these must bear
        // being released after it. A reference that a test took without Keep or Release shows up
        // in the count below.
        for (IUnknown* object : kept_) object->Release();
        EXPECT_EQ(testing::CountGraphics().liveObjects, 0);
    }

    template <class Interface>
    Interface* Keep(Interface* object) {
        // Null passes through, so a refused creation can be tested directly on the result.
        if (object) kept_.push_back(object);
        return object;
    }

    // Calls a method of the device that gives an object in its last argument.
    template <class Interface, class Method, class... Arguments>
    Interface* Make(Method method, Arguments... arguments) {
        Interface* object = nullptr;
        const HRESULT result = (device->*method)(arguments..., &object);
        // The result and the object must agree: a failure leaves null, a success never does.
        EXPECT_EQ(FAILED(result), object == nullptr);
        return Keep(object);
    }
    ID3D11Texture2D* MakeTexture(const D3D11_TEXTURE2D_DESC& description,
                                 const D3D11_SUBRESOURCE_DATA* data = nullptr) {
        return Make<ID3D11Texture2D>(&ID3D11Device::CreateTexture2D, &description, data);
    }

    Texels Read(ID3D11Texture2D* texture, UINT subresource = 0, UINT width = 2, UINT height = 2) {
        // The texture itself may not be mappable, so its texels go through a staging copy. That
        // copy is kept until TearDown, like anything from Make.
        ID3D11Texture2D* staging = MakeTexture({.Width = width,
                                                .Height = height,
                                                .Format = DXGI_FORMAT_R8G8B8A8_UNORM,
                                                .Usage = D3D11_USAGE_STAGING,
                                                .CPUAccessFlags = D3D11_CPU_ACCESS_READ});
        const D3D11_BOX box = {.right = width, .bottom = height};
        context->CopySubresourceRegion(staging, 0, 0, 0, 0, texture, subresource, &box);
        D3D11_MAPPED_SUBRESOURCE mapped;
        // The rows are taken as one block below, which is right only when no padding follows a
        // row. An empty result makes the caller's comparison fail.
        if (context->Map(staging, 0, D3D11_MAP_READ, 0, &mapped) != S_OK || mapped.RowPitch != width * 4) return {};
        const auto* first = static_cast<const uint32_t*>(mapped.pData);
        const Texels texels(first, first + width * height);
        context->Unmap(staging, 0);
        return texels;
    }

    GraphicsDriver driver;
    ID3D11Device* device = nullptr;
    ID3D11DeviceContext* context = nullptr;

private:
    std::vector<IUnknown*> kept_;
};

}  // namespace win
