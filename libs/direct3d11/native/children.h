// The objects that a device hands out. Each keeps its device alive.
#pragma once

#include "batch.h"
#include "pipelines.h"

namespace direct3d11::native {

template <class Interface, class... Bases>
class Child : public Object<Interface, Bases..., ID3D11DeviceChild> {
 public:
  explicit Child(ID3D11Device* device) : device_(device) {}
  void GetDevice(ID3D11Device** device) override {
    device_->AddRef();
    *device = device_.get();
  }

 private:
  Ref<ID3D11Device> device_;
};

// One that is no more than a value.
template <class Interface, class Value, class... Bases>
struct Holder final : Child<Interface, Bases...> {
  Holder(ID3D11Device* device, Value held) : Child<Interface, Bases...>(device), value(std::move(held)) {}
  Value value;

  static const Value& of(Interface* object) {
    static const Value absent{};
    return object ? static_cast<Holder*>(object)->value : absent;
  }
};

// A constant buffer has no memory on the device: each batch that uses it has a copy.
struct Constants {
  std::vector<std::byte> bytes;  // as made, or as the immediate context last wrote them
};

struct Buffer final : Child<ID3D11Buffer, ID3D11Resource> {
  using Child::Child;
  void GetDesc(D3D11_BUFFER_DESC* out) override { *out = description; }

  D3D11_BUFFER_DESC description{};
  std::shared_ptr<BufferPart> part;  // one of these two
  std::shared_ptr<Constants> constants;
};

struct Texture final : Child<ID3D11Texture2D, ID3D11Resource> {
  using Child::Child;
  void GetDesc(D3D11_TEXTURE2D_DESC* out) override { *out = description; }

  D3D11_TEXTURE2D_DESC description{};
  std::shared_ptr<ImagePart> image;  // one of these two
  std::shared_ptr<BufferPart> staging;
  Ticket written;  // the last copy into `staging`
};

template <class Interface>
using View = Holder<Interface, std::shared_ptr<ViewPart>>;
template <class Interface>
using Program = Holder<Interface, std::shared_ptr<ProgramPart>>;
using InputLayout = Holder<ID3D11InputLayout, std::shared_ptr<InputLayoutPart>>;
using SamplerState = Holder<ID3D11SamplerState, std::shared_ptr<SamplerPart>>;
using BlendState = Holder<ID3D11BlendState, Blending>;
using DepthState = Holder<ID3D11DepthStencilState, DepthTest>;
using RasterizerState = Child<ID3D11RasterizerState>;
using Query = Holder<ID3D11Query, Ticket, ID3D11Asynchronous>;
using CommandList = Holder<ID3D11CommandList, std::unique_ptr<Batch>>;

}  // namespace direct3d11::native
