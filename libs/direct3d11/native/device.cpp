/*
 * Builds the Direct3D 11 objects on top of Vulkan. Nearly every Create method does its work in a
 * lambda given to hand_out: bad arguments and Vulkan errors are thrown inside it and reach the
 * caller as a result code. The lambda makes the Vulkan side as a shared part, then wraps it in the
 * interface object. First contents of buffers and textures go through queue.set_up, while constant
 * buffers stay in ordinary memory. D3D11CreateDevice picks a card, builds the device on it and
 * hands out references to the device and its immediate context.
 */
#include "device.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "bindings.h"
#include "context/context.h"
#include "formats.h"

namespace direct3d11::native {
namespace {

// Direct3D 11 itself allows 65,536 bytes, so CreateBuffer refuses some sizes that are legal there.
// 16,384 bytes hold 1,024 constants of 16 bytes.
constexpr UINT most_constant_bytes = 16384;  // what every Vulkan device can bind

// Shared by all devices of the process. While it holds a failure, GetDeviceRemovedReason returns
// it instead of the device's own reason.
std::atomic<HRESULT> removed_for_test{S_OK};

// Runs make and stores what it returns. The out pointer is checked first, so nothing is created
// that no one could release.
template <class Interface, class Make>
HRESULT hand_out(Interface** made, Make&& make) {
  if (!made) return E_INVALIDARG;
  *made = nullptr;
  // The store happens only once make has returned. If make throws, the caller finds the null
  // written above and not a stale pointer.
  return result_of([&] { *made = make(); });
}

VkBufferUsageFlags buffer_usage(UINT bind) {
  // Set whatever the bind flags say, because contents are copied into the buffer after it is made.
  VkBufferUsageFlags usage = VK_BUFFER_USAGE_TRANSFER_DST_BIT;
  if (bind & D3D11_BIND_VERTEX_BUFFER) usage |= VK_BUFFER_USAGE_VERTEX_BUFFER_BIT;
  if (bind & D3D11_BIND_INDEX_BUFFER) usage |= VK_BUFFER_USAGE_INDEX_BUFFER_BIT;
  // Programs read these as storage buffers, so views of them are plain byte ranges, as
  // readable_view works them out.
  if (bind & D3D11_BIND_SHADER_RESOURCE) usage |= VK_BUFFER_USAGE_STORAGE_BUFFER_BIT;
  return usage;
}

// A view of a texture that was made for that use.
std::shared_ptr<ViewPart> texture_view(ID3D11Resource* resource, UINT bind, VkImageViewType type, UINT level,
                                       UINT levels, UINT layer, UINT layers) {
  // The cast gives null for a null resource and for a buffer. Staging textures have no image, so
  // they fail here too.
  const auto* texture = dynamic_cast<Texture*>(resource);
  expect_argument(texture && texture->image && (texture->description.BindFlags & bind));
  // The range starts with the aspect mask, left at 0 here, then come first level, level count,
  // first layer and layer count.
  return std::make_shared<ViewPart>(texture->image, type, VkImageSubresourceRange{0, level, levels, layer, layers});
}

// Of one level: render targets and writable textures.
template <class Description>
std::shared_ptr<ViewPart> level_view(ID3D11Resource* resource, UINT bind, const Description* view, bool array) {
  // Without a description this is level 0. The view covers one level of layer 0.
  if (!array) return texture_view(resource, bind, VK_IMAGE_VIEW_TYPE_2D, view ? view->Texture2D.MipSlice : 0, 1, 0, 1);
  // Both callers set array only when view is not null, so view can be followed here without a
  // check.
  const D3D11_SLICE_RANGE& slices = view->Texture2DArray;
  return texture_view(resource, bind, VK_IMAGE_VIEW_TYPE_2D_ARRAY, slices.MipSlice, 1, slices.FirstArraySlice,
                      slices.ArraySize);
}

// Tries the resource as a buffer first and as a texture second. Without a description the view
// covers the whole buffer, or all levels of the texture.
std::shared_ptr<ViewPart> readable_view(ID3D11Resource* resource, const D3D11_SHADER_RESOURCE_VIEW_DESC* view) {
  if (const auto* buffer = dynamic_cast<Buffer*>(resource)) {
    // A constant buffer has no part, since CreateBuffer keeps its bytes elsewhere, so it is
    // refused whatever its other flags are.
    expect_argument(buffer->part && (buffer->description.BindFlags & D3D11_BIND_SHADER_RESOURCE));
    if (!view) return std::make_shared<ViewPart>(buffer->part, 0, buffer->part->size);
    // The description counts in elements, the view in bytes: with a stride of 16, FirstElement 10
    // and NumElements 4 become offset 160 and 64 bytes. The 64-bit type keeps the products from
    // wrapping at 32 bits.
    const VkDeviceSize stride = buffer->description.StructureByteStride;
    return std::make_shared<ViewPart>(buffer->part, view->Buffer.FirstElement * stride,
                                      view->Buffer.NumElements * stride);
  }
  const auto* texture = dynamic_cast<Texture*>(resource);
  expect_argument(texture);
  // Without a description, the flag the texture was made with decides whether it is seen as a
  // cube.
  const bool cube = view ? view->ViewDimension == D3D11_SRV_DIMENSION_TEXTURECUBE
                         : texture->description.MiscFlags & D3D11_RESOURCE_MISC_TEXTURECUBE;
  // ~0u has the same bits as VK_REMAINING_MIP_LEVELS, so it reaches Vulkan as "every level from
  // the first on" and needs no count.
  const D3D11_LEVEL_RANGE levels = !view ? D3D11_LEVEL_RANGE{0, ~0u} : cube ? view->TextureCube : view->Texture2D;
  // A cube view takes the first six layers, one for each face, and a plain view only layer 0.
  return texture_view(resource, D3D11_BIND_SHADER_RESOURCE, cube ? VK_IMAGE_VIEW_TYPE_CUBE : VK_IMAGE_VIEW_TYPE_2D,
                      levels.MostDetailedMip, levels.MipLevels, 0, cube ? 6 : 1);
}

// D3D11_BLEND_ZERO has no test of its own: it shares the last branch with the values not named
// here.
VkBlendFactor factor_of(D3D11_BLEND blend) {
  if (blend == D3D11_BLEND_SRC_ALPHA) return VK_BLEND_FACTOR_SRC_ALPHA;
  if (blend == D3D11_BLEND_INV_SRC_ALPHA) return VK_BLEND_FACTOR_ONE_MINUS_SRC_ALPHA;
  return blend == D3D11_BLEND_ONE ? VK_BLEND_FACTOR_ONE : VK_BLEND_FACTOR_ZERO;
}

// Finds the card to build on: the adapter's own, or the first in the list that fits the driver
// type.
const Card& choose_card(IDXGIAdapter* adapter, D3D_DRIVER_TYPE type) {
  // Direct3D's rule: a given adapter goes with type UNKNOWN, and no adapter goes with any other
  // type.
  expect_argument((adapter != nullptr) == (type == D3D_DRIVER_TYPE_UNKNOWN));
  // The cast is unchecked, so the adapter must be one of this library's own Adapter objects.
  if (adapter) return static_cast<Adapter*>(adapter)->card;
  // WARP asks for a card that is a processor, and each other type for one that is not. The order
  // of cards() decides between several that fit.
  for (const Card& card : cards())
    if (card.is_processor() == (type == D3D_DRIVER_TYPE_WARP)) return card;
  throw Failure{DXGI_ERROR_UNSUPPORTED};
}

}  // namespace

// Members are built in the order device.h declares them, so gpu is ready for those that take it.
// VK_LOD_CLAMP_NONE leaves all mip levels within reach of the plain sampler, where a MaxLOD of 0
// would hold it to the most detailed one.
Device::Device(const Card& card)
    : gpu(std::make_shared<Gpu>(card)),
      constant_layout(std::make_shared<ConstantLayout>(gpu)),
      plain_sampler(std::make_shared<SamplerPart>(
          gpu, D3D11_SAMPLER_DESC{.Filter = D3D11_FILTER_MIN_MAG_MIP_LINEAR, .MaxLOD = VK_LOD_CLAMP_NONE})),
      queue(gpu),
      immediate_(std::make_unique<Context>(*this, D3D11_DEVICE_CONTEXT_IMMEDIATE)) {}

// Defined here, where Context is a complete type: device.h only declares it, and unique_ptr needs
// the whole class to delete it.
Device::~Device() = default;

HRESULT Device::QueryInterface(REFIID wanted, void** found) {
  // The DXGI interfaces are answered with the address of dxgi_, which has its own table of methods
  // but shares the device's reference count.
  if (SUCCEEDED(answer_query<IDXGIDevice, IDXGIObject>(&dxgi_, wanted, found))) return S_OK;
  return Object::QueryInterface(wanted, found);
}

// The parent of a DXGI device is its adapter. The local reference is dropped on return, and the
// caller keeps the one that QueryInterface added.
HRESULT Device::DxgiSide::GetParent(REFIID wanted, void** parent) {
  Ref<IDXGIAdapter> adapter;
  const HRESULT result = GetAdapter(adapter.put());
  return FAILED(result) ? result : adapter->QueryInterface(wanted, parent);
}

// Each call makes a new Adapter for the same card, so two calls give different pointers.
HRESULT Device::DxgiSide::GetAdapter(IDXGIAdapter** adapter) {
  return hand_out(adapter, [&] { return new Adapter(device.gpu->card); });
}

HRESULT Device::CreateBuffer(const D3D11_BUFFER_DESC* description, const D3D11_SUBRESOURCE_DATA* data,
                             ID3D11Buffer** made) {
  return hand_out(made, [&] {
    // Only default usage may start without data.
    expect_argument(description && description->ByteWidth && (data || description->Usage == D3D11_USAGE_DEFAULT));
    const UINT size = description->ByteWidth;
    // The unique_ptr frees the half-made buffer if a later step throws. release() passes it to the
    // caller at the end.
    auto buffer = std::make_unique<Buffer>(this);
    buffer->description = *description;
    // A constant buffer gets plain bytes and no Vulkan buffer. The vector starts zeroed, so
    // without data all constants read as 0.
    if (description->BindFlags & D3D11_BIND_CONSTANT_BUFFER) {
      expect_argument(size % 16 == 0 && size <= most_constant_bytes);
      buffer->constants = std::make_shared<Constants>(Constants{std::vector<std::byte>(size)});
      if (data) std::memcpy(buffer->constants->bytes.data(), data->pSysMem, size);
    } else {
      buffer->part = std::make_shared<BufferPart>(gpu, size, buffer_usage(description->BindFlags), MemoryUse::buffer);
      // The lambda borrows locals and the caller's data by reference, so this relies on set_up
      // running it before it returns.
      if (data) queue.set_up([&](Batch& batch) { batch.write(buffer->part, 0, data->pSysMem, size); });
    }
    return buffer.release();
  });
}

HRESULT Device::CreateTexture2D(const D3D11_TEXTURE2D_DESC* description, const D3D11_SUBRESOURCE_DATA* data,
                                ID3D11Texture2D** made) {
  return hand_out(made, [&] {
    expect_argument(description && (data || description->Usage != D3D11_USAGE_IMMUTABLE));
    auto texture = std::make_unique<Texture>(this);
    // A reference to the texture's own copy: filling in MipLevels below changes what the texture
    // remembers and leaves the caller's struct alone.
    D3D11_TEXTURE2D_DESC& own = texture->description = *description;
    // The full chain halves the longer side down to 1: for 256 x 64 the bit width of 256 is 9, for
    // levels 256, 128 and so on to 1. An unknown format gives a texel of 0 bytes.
    const UINT all_levels = std::bit_width(std::max(own.Width, own.Height)), texel = format_of(own.Format).bytes;
    if (own.MipLevels == 0) own.MipLevels = all_levels;
    // Checked after 0 levels has been replaced by the full count. A zero texel refuses unknown
    // formats, and has_single_bit also refuses a sample count of 0.
    expect_argument(own.Width && own.Height && own.ArraySize && texel && own.MipLevels <= all_levels &&
                    std::has_single_bit(own.SampleDesc.Count));
    // A staging texture is no image but a buffer the processor can read, with rows packed without
    // padding.
    if (own.Usage == D3D11_USAGE_STAGING) {
      expect_argument(own.MipLevels == 1 && own.ArraySize == 1 && own.BindFlags == 0 && !data);
      // The first factor is widened before multiplying: 16,384 x 16,384 texels of 16 bytes are
      // 2^32 bytes, which would wrap to 0 in 32 bits.
      texture->staging = std::make_shared<BufferPart>(gpu, VkDeviceSize{own.Width} * own.Height * texel,
                                                      VK_BUFFER_USAGE_TRANSFER_DST_BIT, MemoryUse::read_back);
      return texture.release();
    }
    texture->image = std::make_shared<ImagePart>(gpu, own);
    // Every image goes through initialize, with or without data, because a new Vulkan image starts
    // in an undefined layout. The writes must follow it.
    queue.set_up([&](Batch& batch) {
      batch.initialize(texture->image);
      // Counts subresources in Direct3D's order, all levels of one layer before the next. With 9
      // levels, entry 10 is level 1 of layer 1. The caller's array must have an entry for each: 54
      // for a cube of 9 levels.
      for (UINT i = 0; data && i < own.MipLevels * own.ArraySize; ++i)
        batch.write(texture->image, i, nullptr, data[i].pSysMem, data[i].SysMemPitch);
    });
    return texture.release();
  });
}

HRESULT Device::CreateShaderResourceView(ID3D11Resource* resource, const D3D11_SHADER_RESOURCE_VIEW_DESC* view,
                                         ID3D11ShaderResourceView** made) {
  return hand_out(made, [&] { return new View<ID3D11ShaderResourceView>(this, readable_view(resource, view)); });
}

HRESULT Device::CreateRenderTargetView(ID3D11Resource* resource, const D3D11_RENDER_TARGET_VIEW_DESC* view,
                                       ID3D11RenderTargetView** made) {
  const bool array = view && view->ViewDimension == D3D11_RTV_DIMENSION_TEXTURE2DARRAY;
  return hand_out(made, [&] {
    return new View<ID3D11RenderTargetView>(this, level_view(resource, D3D11_BIND_RENDER_TARGET, view, array));
  });
}

HRESULT Device::CreateDepthStencilView(ID3D11Resource* resource, const D3D11_DEPTH_STENCIL_VIEW_DESC* view,
                                       ID3D11DepthStencilView** made) {
  // Depth views have no array form here: they show one level of layer 0.
  const UINT level = view ? view->Texture2D.MipSlice : 0;
  return hand_out(made, [&] {
    return new View<ID3D11DepthStencilView>(
        this, texture_view(resource, D3D11_BIND_DEPTH_STENCIL, VK_IMAGE_VIEW_TYPE_2D, level, 1, 0, 1));
  });
}

HRESULT Device::CreateUnorderedAccessView(ID3D11Resource* resource, const D3D11_UNORDERED_ACCESS_VIEW_DESC* view,
                                          ID3D11UnorderedAccessView** made) {
  const bool array = view && view->ViewDimension == D3D11_UAV_DIMENSION_TEXTURE2DARRAY;
  return hand_out(made, [&] {
    return new View<ID3D11UnorderedAccessView>(this, level_view(resource, D3D11_BIND_UNORDERED_ACCESS, view, array));
  });
}

// The program's code is not looked at. Locations come from the semantic names alone, so programs
// must number their inputs the way semantic_location does.
HRESULT Device::CreateInputLayout(const D3D11_INPUT_ELEMENT_DESC* elements, UINT count, const void*, SIZE_T,
                                  ID3D11InputLayout** made) {
  return hand_out(made, [&] {
    auto layout = std::make_shared<InputLayoutPart>();
    for (const D3D11_INPUT_ELEMENT_DESC& element : std::span(elements, count)) {
      const int location = semantic_location(element.SemanticName, element.SemanticIndex);
      const Format format = format_of(element.Format);
      // A negative location marks a semantic without a place. Refusing it here also keeps the cast
      // to unsigned below in range.
      expect_argument(location >= 0 && format.bytes && element.InputSlot < vertex_streams);
      layout->attributes.push_back(
          {static_cast<std::uint32_t>(location), element.InputSlot, format.vulkan, element.AlignedByteOffset});
    }
    return new InputLayout(this, std::move(layout));
  });
}

// The type of the out pointer picks the interface, so the three callers differ only in their
// stage.
template <class Interface>
HRESULT Device::create_program(VkShaderStageFlagBits stage, const void* code, SIZE_T size, Interface** made) {
  return hand_out(made, [&] {
    // Vulkan takes a program as 32-bit words, so 1,024 bytes make 256 words and a size of 1,022 is
    // refused.
    expect_argument(code && size && size % 4 == 0);
    std::vector<std::uint32_t> words(size / 4);
    // Copied, not cast, because the caller's pointer need not be aligned for 32-bit words.
    std::memcpy(words.data(), code, size);
    return new Program<Interface>(this, std::make_shared<ProgramPart>(constant_layout, stage, words));
  });
}

HRESULT Device::CreateVertexShader(const void* code, SIZE_T size, ID3D11ClassLinkage*, ID3D11VertexShader** made) {
  return create_program(VK_SHADER_STAGE_VERTEX_BIT, code, size, made);
}

HRESULT Device::CreatePixelShader(const void* code, SIZE_T size, ID3D11ClassLinkage*, ID3D11PixelShader** made) {
  return create_program(VK_SHADER_STAGE_FRAGMENT_BIT, code, size, made);
}

HRESULT Device::CreateComputeShader(const void* code, SIZE_T size, ID3D11ClassLinkage*, ID3D11ComputeShader** made) {
  return create_program(VK_SHADER_STAGE_COMPUTE_BIT, code, size, made);
}

HRESULT Device::CreateBlendState(const D3D11_BLEND_DESC* description, ID3D11BlendState** made) {
  return hand_out(made, [&] {
    expect_argument(description && !description->AlphaToCoverageEnable);
    // Only the first target's settings are read. The write mask passes through unchanged, as
    // Direct3D and Vulkan use the same bits for red, green, blue and alpha.
    const D3D11_RENDER_TARGET_BLEND_DESC& blend = description->RenderTarget[0];
    return new BlendState(
        this, {blend.BlendEnable != 0, factor_of(blend.SrcBlend), factor_of(blend.DestBlend),
               factor_of(blend.SrcBlendAlpha), factor_of(blend.DestBlendAlpha), blend.RenderTargetWriteMask});
  });
}

HRESULT Device::CreateDepthStencilState(const D3D11_DEPTH_STENCIL_DESC* description, ID3D11DepthStencilState** made) {
  return hand_out(made, [&] {
    // Stencil is refused, in line with format_of, which has no depth format with a stencil part.
    expect_argument(description && !description->StencilEnable);
    return new DepthState(
        this, {description->DepthEnable != 0, description->DepthWriteMask != 0, comparison_of(description->DepthFunc)});
  });
}

// There is one way to rasterise: solid, both sides, clipped in depth.
HRESULT Device::CreateRasterizerState(const D3D11_RASTERIZER_DESC* description, ID3D11RasterizerState** made) {
  return hand_out(made, [&] {
    expect_argument(description && description->FillMode == D3D11_FILL_SOLID &&
                    description->CullMode == D3D11_CULL_NONE && description->DepthClipEnable);
    // The object carries no settings, since only one combination gets past the check.
    return new RasterizerState(this);
  });
}

HRESULT Device::CreateSamplerState(const D3D11_SAMPLER_DESC* description, ID3D11SamplerState** made) {
  return hand_out(made, [&] {
    expect_argument(description);
    return new SamplerState(this, std::make_shared<SamplerPart>(gpu, *description));
  });
}

HRESULT Device::CreateQuery(const D3D11_QUERY_DESC*, ID3D11Query** made) {
  return hand_out(made, [&] { return new Query(this, nullptr); });
}

HRESULT Device::CreateDeferredContext(UINT, ID3D11DeviceContext** made) {
  // Belongs to the caller, unlike the immediate context, which the device owns.
  return hand_out(made, [&] { return new Context(*this, D3D11_DEVICE_CONTEXT_DEFERRED); });
}

HRESULT Device::CheckFormatSupport(DXGI_FORMAT format, UINT* support) {
  *support = 0;
  // An unknown format leaves *support at the 0 written above and returns E_FAIL.
  const VkFormat own = format_of(format).vulkan;
  if (own == VK_FORMAT_UNDEFINED) return E_FAIL;
  // D32 is the only depth format in the table. R32_TYPELESS maps to it as well and is reported as
  // depth.
  const bool depth = own == VK_FORMAT_D32_SFLOAT;
  *support = D3D11_FORMAT_SUPPORT_TEXTURE2D;
  if (supports_samples(gpu->card, own, 1))
    *support |= depth ? D3D11_FORMAT_SUPPORT_DEPTH_STENCIL : D3D11_FORMAT_SUPPORT_RENDER_TARGET;
  // Four samples stand for multisampling as a whole. Depth formats never get the resolve flag.
  if (supports_samples(gpu->card, own, 4))
    *support |= D3D11_FORMAT_SUPPORT_MULTISAMPLE_RENDERTARGET | (depth ? 0 : D3D11_FORMAT_SUPPORT_MULTISAMPLE_RESOLVE);
  return S_OK;
}

// The answer is a yes or no stored as 1 or 0, so a supported count has the single quality level 0.
HRESULT Device::CheckMultisampleQualityLevels(DXGI_FORMAT format, UINT samples, UINT* levels) {
  *levels = supports_samples(gpu->card, format_of(format).vulkan, samples);
  return S_OK;
}

HRESULT Device::GetDeviceRemovedReason() {
  // Read once into a local, so the value tested is the value returned even if another thread
  // changes it in between.
  const HRESULT staged = removed_for_test;
  return FAILED(staged) ? staged : removed_.load();
}

void Device::GetImmediateContext(ID3D11DeviceContext** context) {
  // This reference is the caller's, who has to release it.
  immediate_->AddRef();
  *context = immediate_.get();
}

}  // namespace direct3d11::native

HRESULT D3D11CreateDevice(IDXGIAdapter* adapter, D3D_DRIVER_TYPE type, HMODULE, UINT, const D3D_FEATURE_LEVEL* levels,
                          UINT level_count, UINT, ID3D11Device** device, D3D_FEATURE_LEVEL* level,
                          ID3D11DeviceContext** context) {
  using namespace direct3d11::native;
  // Both are cleared before the first check, so every failure leaves them null.
  if (device) *device = nullptr;
  if (context) *context = nullptr;
  // No list means any level will do. Otherwise 11_0 must be in it, at any position: {11_1, 11_0}
  // passes and {10_0} does not.
  if (levels && !std::count(levels, levels + level_count, D3D_FEATURE_LEVEL_11_0)) return DXGI_ERROR_UNSUPPORTED;
  return result_of([&] {
    // Holds the device only during this call; the pointers handed out have references of their
    // own. A caller who passes neither pointer can still learn the level, and the device goes away
    // on return.
    direct3d11::Ref<ID3D11Device> made;
    *made.put() = new Device(choose_card(adapter, type));
    if (level) *level = made->GetFeatureLevel();
    if (context) made->GetImmediateContext(context);
    if (device) made->QueryInterface(__uuidof(ID3D11Device), reinterpret_cast<void**>(device));
  });
}

// Acts on all devices at once. Passing S_OK gives each its own reason back.
void direct3d11_test_remove(HRESULT reason) { direct3d11::native::removed_for_test = reason; }
