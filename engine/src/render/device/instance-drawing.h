// One pass over instances: each becomes buffers, constants, programs, images, states and a draw call.
#pragma once

#include "render/device/renderer-state.h"

namespace kry::render::d3d11 {

class InstancePass {
 public:
  enum class Kind : std::uint8_t { color, depth };

  // `record` holds the frame's constants with the view of this pass. Nothing else may bind images while it lasts.
  InstancePass(Renderer::Impl& renderer, const Scene& scene, Kind kind, const Draw& record,
               ID3D11ShaderResourceView* visibility);

  void draw(const Placed& placed);
  void draw(const OpaqueGroup& group, ID3D11ShaderResourceView* stream);

 private:
  void report(const Placed& placed) const;
  void record_draw(const Placed& placed, UINT count, UINT first, ID3D11ShaderResourceView* stream);
  void bind_material(const Instance& instance, const Material& material);
  Shading shading_of(const Placed& placed, const Material& material, UINT count) const;
  void bind_states(const Instance& instance) const;

  Renderer::Impl& renderer_;
  ID3D11DeviceContext* commands_;
  const Scene& scene_;
  Kind kind_;
  Draw record_;
  PixelImages images_{};
  const Material* bound_material_ = nullptr;
  const Texture* bound_texture_ = nullptr;
};

}  // namespace kry::render::d3d11
