// The environment of a frame: the air and the sun as the programs read them, and a photographed sky if there is one.
#pragma once

#include "render/device/uploads.h"
#include "render/packs/photographic-environment.h"
#include "render/scene/camera.h"

namespace kry::render::d3d11 {

struct Environment {
  // Takes over the scene's photographs, or lets go of those held. True when that changed anything.
  bool adopt(const std::shared_ptr<const PhotographicEnvironment>& next, const Uploads& uploads);
  void describe(const Scene& scene, const Camera& camera);

  // All of the atmosphere that the light from the sky depends on.
  AtmosphereUniform key() const;
  std::uint32_t cube_size() const;

  std::shared_ptr<const PhotographicEnvironment> active;
  Ref<ID3D11ShaderResourceView> visible_panorama, lighting_panorama;
  float panorama_peak = 1;
  float pre_exposure = 1;  // a power of two that keeps the photographs within the range of a half float
  Vec3 frame_sun_direction;
  AtmosphereUniform atmosphere;
};

}  // namespace kry::render::d3d11
