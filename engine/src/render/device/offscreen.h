// Off-screen pictures: a scene drawn and read back, for whoever shows or stores the pixels itself.
#pragma once

#include <cstdint>
#include <vector>

#include "direct3d11.h"
#include "render/device/renderer.h"

namespace kry::render {

class OffscreenTarget {
 public:
  // Throws std::runtime_error. `format` is RGBA8 or BGRA8.
  OffscreenTarget(Renderer& renderer, std::uint32_t width, std::uint32_t height,
                  DXGI_FORMAT format = DXGI_FORMAT_R8G8B8A8_UNORM);

  // Waits for the picture: four bytes a pixel, rows from the top without gaps. Throws std::runtime_error.
  std::vector<std::uint8_t> draw(const Scene& scene, const Camera& camera);

  std::uint32_t width() const { return width_; }
  std::uint32_t height() const { return height_; }
  ID3D11Texture2D* texture() const { return target_.get(); }

 private:
  Renderer& renderer_;
  std::uint32_t width_, height_;
  direct3d11::Ref<ID3D11DeviceContext> context_;
  direct3d11::Ref<ID3D11Texture2D> target_, staging_;
};

}  // namespace kry::render
