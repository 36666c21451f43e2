#include "QzD3D11Ptr.h"

#include "QzGraph.h"
#include "QzLog.h"

namespace qz {

using namespace win;

void D3D11_DumpObjectCounts() {
    const std::pair<const char16_t*, int> kinds[] = {
        {u"ID3D11Buffer", d3d11ObjectCount<ID3D11Buffer>},
        {u"ID3D11Texture2D", d3d11ObjectCount<ID3D11Texture2D>},
        {u"ID3D11Texture3D", d3d11ObjectCount<ID3D11Texture3D>},
        {u"ID3D11ShaderResourceView", d3d11ObjectCount<ID3D11ShaderResourceView>},
        {u"ID3D11RenderTargetView", d3d11ObjectCount<ID3D11RenderTargetView>},
        {u"ID3D11DepthStencilView", d3d11ObjectCount<ID3D11DepthStencilView>},
        {u"ID3D11InputLayout", d3d11ObjectCount<ID3D11InputLayout>},
        {u"ID3D11VertexShader", d3d11ObjectCount<ID3D11VertexShader>},
        {u"ID3D11PixelShader", d3d11ObjectCount<ID3D11PixelShader>},
        {u"ID3D11BlendState", d3d11ObjectCount<ID3D11BlendState>},
        {u"ID3D11DepthStencilState", d3d11ObjectCount<ID3D11DepthStencilState>},
        {u"ID3D11RasterizerState", d3d11ObjectCount<ID3D11RasterizerState>},
        {u"ID3D11SamplerState", d3d11ObjectCount<ID3D11SamplerState>},
    };
    AddLogTextUtf16(u"Direct3D11 のオブジェクト数を出力\n");
    int total = 0;
    for (const auto& [name, count] : kinds) {
        if (count <= 0) continue;
        AddLogFormatUtf16(u"%s : %d", name, count);
        total += count;
    }
    AddLogFormatUtf16(u"Direct3D11 のオブジェクト合計数 : %d", total);
}

D3D11_TEXTURE2D_DESC D3D11Surface::Describe() const {
    D3D11_TEXTURE2D_DESC description;
    if (!texture) return description;
    texture->GetDesc(&description);
    const SIZE size = CalcMipLevelSize(description.Width, description.Height, mipLevel);
    description.Width = size.cx;
    description.Height = size.cy;
    return description;
}

RECT D3D11Surface::Area() const {
    const D3D11_TEXTURE2D_DESC description = Describe();
    return {0, 0, static_cast<LONG>(description.Width), static_cast<LONG>(description.Height)};
}

}  // namespace qz
