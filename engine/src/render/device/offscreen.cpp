/*
 * Draws a scene into a texture of its own and copies the pixels to memory. Each draw renders to
 * the target, copies that to a staging texture the processor can map, and packs the rows tightly.
 * Both textures are made once and used again by later draws.
 */
#include "render/device/offscreen.h"

#include <cstring>
#include <stdexcept>

namespace kry::render {
namespace {

void require_step(HRESULT result, const char* step) {
  // The parentheses build a std::string first, since two character pointers cannot be added. The
  // code is printed as an unsigned decimal.
  if (result < 0) throw std::runtime_error(step + (": " + std::to_string(static_cast<std::uint32_t>(result))));
}

}  // namespace

OffscreenTarget::OffscreenTarget(Renderer& renderer, std::uint32_t width, std::uint32_t height, DXGI_FORMAT format)
    : renderer_(renderer), width_(width), height_(height) {
  auto* const device = static_cast<ID3D11Device*>(renderer.device());
  device->GetImmediateContext(context_.put());
  D3D11_TEXTURE2D_DESC description{width, height, 1, 1, format, {1, 0}, D3D11_USAGE_DEFAULT, D3D11_BIND_RENDER_TARGET,
                                   0,     0};
  require_step(device->CreateTexture2D(&description, nullptr, target_.put()), "Create snapshot target");
  // A default texture of this kind cannot be mapped, and a staging texture may have no bind flags.
  description.Usage = D3D11_USAGE_STAGING;
  description.BindFlags = 0;
  description.CPUAccessFlags = D3D11_CPU_ACCESS_READ;
  require_step(device->CreateTexture2D(&description, nullptr, staging_.put()), "Create snapshot readback");
}

std::vector<std::uint8_t> OffscreenTarget::draw(const Scene& scene, const Camera& camera) {
  // Flushing is enough here, because Map below blocks until the copy has finished.
  if (std::string error; !renderer_.render_to_texture(target_.get(), scene, camera, error, Completion::flush))
    throw std::runtime_error(error);
  const std::size_t row_bytes = std::size_t{width_} * 4;
  std::vector<std::uint8_t> pixels(row_bytes * height_);
  context_->CopyResource(staging_.get(), target_.get());
  D3D11_MAPPED_SUBRESOURCE mapped{};
  require_step(context_->Map(staging_.get(), 0, D3D11_MAP_READ, 0, &mapped), "Map snapshot pixels");
  // The driver may pad its rows, so RowPitch can exceed row_bytes and one copy of the whole block
  // would skew the picture.
  for (std::size_t row = 0; row < height_; ++row)
    std::memcpy(&pixels[row * row_bytes], static_cast<const std::byte*>(mapped.pData) + row * mapped.RowPitch,
                row_bytes);
  context_->Unmap(staging_.get(), 0);
  return pixels;
}

}  // namespace kry::render
