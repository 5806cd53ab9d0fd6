// The graphics device of the combat cameras: one of their own, on a second adapter where there is one.
#pragma once

#include <memory>
#include <vector>

#include "direct3d11.h"
#include "render/device/renderer.h"
#include "render/panel/pacing.h"

namespace kry::render {

struct DrawingTimes {
  double encode_ms = 0, transfer_ms = 0, convert_ms = 0;
};

// Failures throw std::runtime_error.
class CameraDevice {
 public:
  // `host` is the game's device, or null.
  CameraDevice(ID3D11Device* host, bool keep_to_its_adapter);

  std::uint64_t display_identity() const { return display_identity_; }
  std::uint64_t render_identity() const { return render_identity_; }
  const std::string& name() const { return renderer_->statistics().device_name; }

  // R, G, B, A, rows from the top. Adds to `times`.
  std::vector<std::uint8_t> draw(const Scene& scene, const Camera& camera, PictureSize size, DrawingTimes& times);

 private:
  void open(ID3D11Device* host, IDXGIAdapter* adapter);
  void fit_textures(PictureSize size);

  direct3d11::Ref<ID3D11Device> device_;
  direct3d11::Ref<ID3D11DeviceContext> context_;
  std::unique_ptr<Renderer> renderer_;
  direct3d11::Ref<ID3D11Texture2D> target_, readback_;
  PictureSize size_;
  std::uint64_t display_identity_ = 0, render_identity_ = 0;
};

}  // namespace kry::render
