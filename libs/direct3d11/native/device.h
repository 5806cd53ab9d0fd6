// The device: makes resources, programs and states, and owns the queue and the immediate context.
#pragma once

#include "children.h"
#include "queue.h"

namespace direct3d11::native {

// Only declared, to keep the context's header out of this one.
class Context;

// One object with two faces: the Direct3D interface it derives from and the DXGI one in dxgi_. The
// order of its data members matters, as they are built from top to bottom and destroyed from
// bottom to top.
class Device final : public Object<ID3D11Device> {
 public:
  // The card must outlive the device, because Gpu keeps a reference to it and no copy.
  explicit Device(const Card& card);
  ~Device() override;
  HRESULT QueryInterface(REFIID wanted, void** found) override;

  HRESULT CreateBuffer(const D3D11_BUFFER_DESC*, const D3D11_SUBRESOURCE_DATA*, ID3D11Buffer**) override;
  HRESULT CreateTexture2D(const D3D11_TEXTURE2D_DESC*, const D3D11_SUBRESOURCE_DATA*, ID3D11Texture2D**) override;
  HRESULT CreateShaderResourceView(ID3D11Resource*, const D3D11_SHADER_RESOURCE_VIEW_DESC*,
                                   ID3D11ShaderResourceView**) override;
  HRESULT CreateRenderTargetView(ID3D11Resource*, const D3D11_RENDER_TARGET_VIEW_DESC*,
                                 ID3D11RenderTargetView**) override;
  HRESULT CreateDepthStencilView(ID3D11Resource*, const D3D11_DEPTH_STENCIL_VIEW_DESC*,
                                 ID3D11DepthStencilView**) override;
  HRESULT CreateUnorderedAccessView(ID3D11Resource*, const D3D11_UNORDERED_ACCESS_VIEW_DESC*,
                                    ID3D11UnorderedAccessView**) override;
  HRESULT CreateInputLayout(const D3D11_INPUT_ELEMENT_DESC*, UINT, const void*, SIZE_T, ID3D11InputLayout**) override;
  HRESULT CreateVertexShader(const void*, SIZE_T, ID3D11ClassLinkage*, ID3D11VertexShader**) override;
  HRESULT CreatePixelShader(const void*, SIZE_T, ID3D11ClassLinkage*, ID3D11PixelShader**) override;
  HRESULT CreateComputeShader(const void*, SIZE_T, ID3D11ClassLinkage*, ID3D11ComputeShader**) override;
  HRESULT CreateBlendState(const D3D11_BLEND_DESC*, ID3D11BlendState**) override;
  HRESULT CreateDepthStencilState(const D3D11_DEPTH_STENCIL_DESC*, ID3D11DepthStencilState**) override;
  HRESULT CreateRasterizerState(const D3D11_RASTERIZER_DESC*, ID3D11RasterizerState**) override;
  HRESULT CreateSamplerState(const D3D11_SAMPLER_DESC*, ID3D11SamplerState**) override;
  HRESULT CreateQuery(const D3D11_QUERY_DESC*, ID3D11Query**) override;
  HRESULT CreateDeferredContext(UINT, ID3D11DeviceContext**) override;
  HRESULT CheckFormatSupport(DXGI_FORMAT, UINT*) override;
  HRESULT CheckMultisampleQualityLevels(DXGI_FORMAT, UINT, UINT*) override;
  // The one level offered, which D3D11CreateDevice therefore looks for in the caller's list.
  D3D_FEATURE_LEVEL GetFeatureLevel() override { return D3D_FEATURE_LEVEL_11_0; }
  HRESULT GetDeviceRemovedReason() override;
  void GetImmediateContext(ID3D11DeviceContext**) override;

  // A later call replaces the earlier reason. The value is atomic, so this may run while another
  // thread asks for it.
  void remove(HRESULT reason) { removed_ = reason; }

  // Must stay first: the members below are built from it. Parts share it, so the Vulkan device can
  // outlive this object.
  const std::shared_ptr<Gpu> gpu;
  const std::shared_ptr<ConstantLayout> constant_layout;
  const std::shared_ptr<SamplerPart> plain_sampler;  // for slots without one
  Queue queue;

 private:
  // The same object, as DXGI sees it.
  struct DxgiSide final : IDXGIDevice {
    explicit DxgiSide(Device& of) : device(of) {}
    // Lookups and counting all go to the device, so both faces give the same answers and the
    // device lives while either is held.
    HRESULT QueryInterface(REFIID wanted, void** found) override { return device.QueryInterface(wanted, found); }
    ULONG AddRef() override { return device.AddRef(); }
    ULONG Release() override { return device.Release(); }
    HRESULT GetParent(REFIID wanted, void** parent) override;
    HRESULT GetAdapter(IDXGIAdapter** adapter) override;
    Device& device;
  };

  // Defined in device.cpp, so it can be used only there.
  template <class Interface>
  HRESULT create_program(VkShaderStageFlagBits stage, const void* code, SIZE_T size, Interface** made);

  // Only stores the reference, which is why it may take *this while the device is still being
  // built.
  DxgiSide dxgi_{*this};
  std::atomic<HRESULT> removed_{S_OK};
  // Must stay last: it is built with the finished members above, and destroyed while the queue and
  // gpu still exist.
  std::unique_ptr<Context> immediate_;
};

}  // namespace direct3d11::native
