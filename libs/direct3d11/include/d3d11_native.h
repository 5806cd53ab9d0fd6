// The interfaces of Direct3D 11 that our layer offers. Include "direct3d11.h" instead.
#pragma once

#include "d3d11_native_records.h"

// An interface is known by the address of its identifier.
struct IID {};
using REFIID = const IID&;
// Being inline, the variable is one object per interface across the whole program, so its address
// can serve as the identity. The contents of an IID are empty and tell nothing apart.
template <class Interface>
inline IID direct3d11_identifier;
// Lets code written for the compiler's own __uuidof build unchanged. The argument must be the
// interface type itself, since an expression does not fit the template.
#define __uuidof(Interface) (direct3d11_identifier<Interface>)

// Objects are counted by reference: a successful QueryInterface adds a reference that the caller
// has to release.
struct IUnknown {
  virtual HRESULT QueryInterface(REFIID wanted, void** found) = 0;
  virtual ULONG AddRef() = 0;
  virtual ULONG Release() = 0;

 protected:
  // Protected, so that deleting through an interface pointer does not compile and Release remains
  // the way to let go. Being virtual, it also takes room in the function table, so these classes
  // do not match the binary layout of the system's COM interfaces.
  virtual ~IUnknown() = default;
};

// The pointer belongs to the blob and is valid only while a reference to the blob is held.
struct ID3DBlob : IUnknown {
  virtual void* GetBufferPointer() = 0;
  virtual SIZE_T GetBufferSize() = 0;
};
// These three are only declared, so that the signatures below keep their usual form; with this
// header alone a caller can pass null for them.
struct ID3DInclude;
struct ID3D11ClassLinkage;
struct ID3D11ClassInstance;

struct IDXGIObject : IUnknown {
  virtual HRESULT GetParent(REFIID wanted, void** parent) = 0;
};
struct IDXGIOutput : IDXGIObject {};
struct IDXGIAdapter : IDXGIObject {
  // A loop over outputs must therefore cope with ending at index 0.
  virtual HRESULT EnumOutputs(UINT index, IDXGIOutput** output) = 0;  // there are none here
  virtual HRESULT GetDesc(DXGI_ADAPTER_DESC* description) = 0;
};
struct IDXGIAdapter1 : IDXGIAdapter {
  virtual HRESULT GetDesc1(DXGI_ADAPTER_DESC1* description) = 0;
};
// Callers that ask for it through QueryInterface must be ready for a refusal and do without the
// memory figures.
struct IDXGIAdapter3 : IDXGIAdapter1 {  // no adapter of ours offers it
  virtual HRESULT QueryVideoMemoryInfo(UINT node, DXGI_MEMORY_SEGMENT_GROUP, DXGI_QUERY_VIDEO_MEMORY_INFO*) = 0;
};
struct IDXGIFactory : IDXGIObject {
  virtual HRESULT EnumAdapters(UINT index, IDXGIAdapter** adapter) = 0;
};
// In Direct3D 11 this is the way from a device back to its factory: QueryInterface on the device,
// then GetAdapter, then GetParent. Each step hands out a reference to release.
struct IDXGIDevice : IDXGIObject {
  virtual HRESULT GetAdapter(IDXGIAdapter** adapter) = 0;
};

struct ID3D11Device;
struct ID3D11DeviceChild : IUnknown {
  // Adds a reference to the device, which the caller must release.
  virtual void GetDevice(ID3D11Device** device) = 0;
};
// The common base lets views, copies and Map take buffers and textures alike.
struct ID3D11Resource : ID3D11DeviceChild {};
struct ID3D11Buffer : ID3D11Resource {
  virtual void GetDesc(D3D11_BUFFER_DESC* description) = 0;
};
struct ID3D11Texture2D : ID3D11Resource {
  virtual void GetDesc(D3D11_TEXTURE2D_DESC* description) = 0;
};
// The views and state objects have no GetDesc here, so whoever creates one must keep its
// description if it is needed later. Their separate types stop one kind from being bound in place
// of another.
struct ID3D11ShaderResourceView : ID3D11DeviceChild {};
struct ID3D11RenderTargetView : ID3D11DeviceChild {};
struct ID3D11DepthStencilView : ID3D11DeviceChild {};
struct ID3D11UnorderedAccessView : ID3D11DeviceChild {};
struct ID3D11InputLayout : ID3D11DeviceChild {};
struct ID3D11VertexShader : ID3D11DeviceChild {};
struct ID3D11PixelShader : ID3D11DeviceChild {};
struct ID3D11ComputeShader : ID3D11DeviceChild {};
struct ID3D11BlendState : ID3D11DeviceChild {};
struct ID3D11DepthStencilState : ID3D11DeviceChild {};
struct ID3D11RasterizerState : ID3D11DeviceChild {};
struct ID3D11SamplerState : ID3D11DeviceChild {};
struct ID3D11Asynchronous : ID3D11DeviceChild {};
struct ID3D11Query : ID3D11Asynchronous {};
struct ID3D11CommandList : ID3D11DeviceChild {};  // can be executed once

// What a deferred context writes into a constant buffer lasts to the end of its command list.
struct ID3D11DeviceContext : ID3D11DeviceChild {
  // Tells an immediate context from a deferred one, which matters for FinishCommandList and
  // ExecuteCommandList.
  virtual D3D11_DEVICE_CONTEXT_TYPE GetType() = 0;

  virtual void VSSetShader(ID3D11VertexShader*, ID3D11ClassInstance* const*, UINT) = 0;
  virtual void PSSetShader(ID3D11PixelShader*, ID3D11ClassInstance* const*, UINT) = 0;
  virtual void CSSetShader(ID3D11ComputeShader*, ID3D11ClassInstance* const*, UINT) = 0;
  // Sets the slots from first to first + count - 1 and leaves the others as they were; a null
  // entry empties its slot. The same holds for the resource and sampler calls.
  virtual void VSSetConstantBuffers(UINT first, UINT count, ID3D11Buffer* const*) = 0;
  virtual void PSSetConstantBuffers(UINT first, UINT count, ID3D11Buffer* const*) = 0;
  virtual void CSSetConstantBuffers(UINT first, UINT count, ID3D11Buffer* const*) = 0;
  virtual void VSSetShaderResources(UINT first, UINT count, ID3D11ShaderResourceView* const*) = 0;
  virtual void PSSetShaderResources(UINT first, UINT count, ID3D11ShaderResourceView* const*) = 0;
  virtual void CSSetShaderResources(UINT first, UINT count, ID3D11ShaderResourceView* const*) = 0;
  virtual void PSSetSamplers(UINT first, UINT count, ID3D11SamplerState* const*) = 0;
  virtual void CSSetSamplers(UINT first, UINT count, ID3D11SamplerState* const*) = 0;
  // The last array gives starting values for the hidden counters of append and consume buffers; -1
  // keeps the current one.
  virtual void CSSetUnorderedAccessViews(UINT first, UINT count, ID3D11UnorderedAccessView* const*, const UINT*) = 0;
  virtual void IASetInputLayout(ID3D11InputLayout*) = 0;
  virtual void IASetPrimitiveTopology(D3D11_PRIMITIVE_TOPOLOGY) = 0;
  // Strides and offsets are in bytes, with one entry for each buffer.
  virtual void IASetVertexBuffers(UINT first, UINT count, ID3D11Buffer* const*, const UINT* strides,
                                  const UINT* offsets) = 0;
  virtual void IASetIndexBuffer(ID3D11Buffer*, DXGI_FORMAT, UINT offset) = 0;
  // A resource cannot be written here while a shader still reads it, so empty its resource slots
  // first.
  virtual void OMSetRenderTargets(UINT count, ID3D11RenderTargetView* const*, ID3D11DepthStencilView*) = 0;
  // A null factor stands for 1 in all four channels. The mask chooses samples, so 0 would write
  // nothing.
  virtual void OMSetBlendState(ID3D11BlendState*, const FLOAT* factor, UINT mask) = 0;
  virtual void OMSetDepthStencilState(ID3D11DepthStencilState*, UINT stencil) = 0;
  virtual void RSSetState(ID3D11RasterizerState*) = 0;
  virtual void RSSetViewports(UINT count, const D3D11_VIEWPORT*) = 0;
  virtual void ClearState() = 0;

  virtual void Draw(UINT count, UINT first) = 0;
  // The base is added to each index after it is read: index 2 with a base of 100 fetches vertex
  // 102.
  virtual void DrawIndexed(UINT count, UINT first, INT base_vertex) = 0;
  virtual void DrawIndexedInstanced(UINT count, UINT instances, UINT first, INT base_vertex, UINT first_instance) = 0;
  // Counts groups, not threads: a 256 by 256 image with groups of 8 by 8 needs 32, 32, 1.
  virtual void Dispatch(UINT x, UINT y, UINT z) = 0;

  virtual void ClearRenderTargetView(ID3D11RenderTargetView*, const FLOAT* color) = 0;
  virtual void ClearDepthStencilView(ID3D11DepthStencilView*, UINT flags, FLOAT depth, UINT8 stencil) = 0;
  // The texture must have been created with the flag for generated mips and be bindable both as
  // render target and as shader resource.
  virtual void GenerateMips(ID3D11ShaderResourceView*) = 0;
  // The target comes first. Both resources must have the same size and kind, as nothing is scaled.
  virtual void CopyResource(ID3D11Resource* to, ID3D11Resource* from) = 0;
  // A null box means the whole subresource. The pitch is in bytes from row to row: 64 pixels of 4
  // bytes give 256.
  virtual void UpdateSubresource(ID3D11Resource*, UINT subresource, const D3D11_BOX*, const void* data, UINT row_pitch,
                                 UINT depth_pitch) = 0;
  virtual void ResolveSubresource(ID3D11Resource* to, UINT, ID3D11Resource* from, UINT, DXGI_FORMAT) = 0;
  // Rows may lie further apart than their width, so step by the RowPitch of the answer. Check the
  // result before writing, as the call can fail.
  virtual HRESULT Map(ID3D11Resource*, UINT subresource, D3D11_MAP, UINT flags, D3D11_MAPPED_SUBRESOURCE*) = 0;
  // The pointer from Map is invalid after this, and it has to be called before the GPU uses the
  // resource.
  virtual void Unmap(ID3D11Resource*, UINT subresource) = 0;

  // There is no Begin, so only queries that need End alone can be used, such as events and
  // timestamps.
  virtual void End(ID3D11Asynchronous*) = 0;
  // S_FALSE means not ready yet and passes SUCCEEDED, so compare with S_OK before reading the
  // data.
  virtual HRESULT GetData(ID3D11Asynchronous*, void* data, UINT size, UINT flags) = 0;
  virtual void Flush() = 0;
  // For deferred contexts only. Without restore the context starts its next list from the default
  // state.
  virtual HRESULT FinishCommandList(BOOL restore, ID3D11CommandList**) = 0;
  // Without restore the state of the calling context is cleared afterwards, so everything must be
  // bound again before the next draw.
  virtual void ExecuteCommandList(ID3D11CommandList*, BOOL restore) = 0;
};

// Each object created here comes with one reference that belongs to the caller.
struct ID3D11Device : IUnknown {
  virtual HRESULT CreateBuffer(const D3D11_BUFFER_DESC*, const D3D11_SUBRESOURCE_DATA*, ID3D11Buffer**) = 0;
  virtual HRESULT CreateTexture2D(const D3D11_TEXTURE2D_DESC*, const D3D11_SUBRESOURCE_DATA*, ID3D11Texture2D**) = 0;
  virtual HRESULT CreateShaderResourceView(ID3D11Resource*, const D3D11_SHADER_RESOURCE_VIEW_DESC*,
                                           ID3D11ShaderResourceView**) = 0;
  virtual HRESULT CreateRenderTargetView(ID3D11Resource*, const D3D11_RENDER_TARGET_VIEW_DESC*,
                                         ID3D11RenderTargetView**) = 0;
  virtual HRESULT CreateDepthStencilView(ID3D11Resource*, const D3D11_DEPTH_STENCIL_VIEW_DESC*,
                                         ID3D11DepthStencilView**) = 0;
  virtual HRESULT CreateUnorderedAccessView(ID3D11Resource*, const D3D11_UNORDERED_ACCESS_VIEW_DESC*,
                                            ID3D11UnorderedAccessView**) = 0;
  // The code is that of a vertex shader whose inputs the elements must match, so compile the
  // shader before making the layout.
  virtual HRESULT CreateInputLayout(const D3D11_INPUT_ELEMENT_DESC*, UINT count, const void* code, SIZE_T size,
                                    ID3D11InputLayout**) = 0;
  virtual HRESULT CreateVertexShader(const void* code, SIZE_T size, ID3D11ClassLinkage*, ID3D11VertexShader**) = 0;
  virtual HRESULT CreatePixelShader(const void* code, SIZE_T size, ID3D11ClassLinkage*, ID3D11PixelShader**) = 0;
  virtual HRESULT CreateComputeShader(const void* code, SIZE_T size, ID3D11ClassLinkage*, ID3D11ComputeShader**) = 0;
  virtual HRESULT CreateBlendState(const D3D11_BLEND_DESC*, ID3D11BlendState**) = 0;
  virtual HRESULT CreateDepthStencilState(const D3D11_DEPTH_STENCIL_DESC*, ID3D11DepthStencilState**) = 0;
  virtual HRESULT CreateRasterizerState(const D3D11_RASTERIZER_DESC*, ID3D11RasterizerState**) = 0;
  virtual HRESULT CreateSamplerState(const D3D11_SAMPLER_DESC*, ID3D11SamplerState**) = 0;
  virtual HRESULT CreateQuery(const D3D11_QUERY_DESC*, ID3D11Query**) = 0;
  virtual HRESULT CreateDeferredContext(UINT flags, ID3D11DeviceContext**) = 0;

  virtual HRESULT CheckFormatSupport(DXGI_FORMAT, UINT* support) = 0;
  // A level count of 0 means that the format does not offer this number of samples; otherwise the
  // quality must stay below the count.
  virtual HRESULT CheckMultisampleQualityLevels(DXGI_FORMAT, UINT samples, UINT* levels) = 0;
  virtual D3D_FEATURE_LEVEL GetFeatureLevel() = 0;
  // Gives S_OK while the device works. Ask it when another call reports a removed device.
  virtual HRESULT GetDeviceRemovedReason() = 0;
  // Adds a reference to the one immediate context of the device, so release it after use.
  virtual void GetImmediateContext(ID3D11DeviceContext**) = 0;
};

// The first of these two in a process loads the drivers. "Hardware" is a card, "WARP" the processor.
HRESULT D3D11CreateDevice(IDXGIAdapter*, D3D_DRIVER_TYPE, HMODULE, UINT flags, const D3D_FEATURE_LEVEL* levels,
                          UINT level_count, UINT version, ID3D11Device**, D3D_FEATURE_LEVEL*, ID3D11DeviceContext**);
HRESULT CreateDXGIFactory(REFIID wanted, void** factory);

// The code is SPIR-V.
HRESULT D3DCompile(LPCVOID text, SIZE_T size, LPCSTR name, const D3D_SHADER_MACRO*, ID3DInclude*, LPCSTR entry,
                   LPCSTR profile, UINT flags, UINT effect_flags, ID3DBlob** code, ID3DBlob** errors);

// For tests: every device gives this as the reason of its removal, until it is set to S_OK again.
void direct3d11_test_remove(HRESULT reason);
