// All that a renderer keeps between frames. Only the files of this folder look inside.
#pragma once

#include <vector>

#include "render/device/fixed-states.h"
#include "render/device/frame-targets.h"
#include "render/device/instance-groups.h"
#include "render/device/light/environment.h"
#include "render/device/light/shadow-fit.h"
#include "render/device/renderer.h"
#include "render/device/shaders/shader-variants.h"
#include "render/device/uploads.h"

namespace kry::render {

namespace d3d11 {

struct Cube {
  Ref<ID3D11Texture2D> texture;
  Ref<ID3D11ShaderResourceView> image;
  std::vector<Ref<ID3D11RenderTargetView>> faces;       // of a cube that is drawn
  std::vector<Ref<ID3D11UnorderedAccessView>> outputs;  // of one that is computed: one for each level
  std::uint32_t size = 0, levels = 0;
};

struct BrdfTable {
  Ref<ID3D11Texture2D> texture;
  Ref<ID3D11ShaderResourceView> image;
  Ref<ID3D11UnorderedAccessView> output;
};

struct OpenDevice {
  OpenDevice(ID3D11Device* given_device, ID3D11DeviceContext* given_context);
  std::uint64_t memory_budget() const;

  Ref<ID3D11Device> device;
  Ref<ID3D11DeviceContext> immediate;
  Ref<ID3D11DeviceContext> commands;  // deferred: a frame is one command list
  Ref<IDXGIAdapter3> adapter3;        // not every adapter has it
  std::uint64_t adapter_memory = 0;
  RenderStatistics statistics;
};

}  // namespace d3d11

struct Renderer::Impl : d3d11::OpenDevice {
  using OpenDevice::OpenDevice;

  // environment-cubes.cpp. True when it has recorded commands.
  bool prepare_environment(const Scene& scene, const Camera& camera);

  // depth-maps.cpp. The first is true when the world's depth must be drawn.
  bool prepare_world_depth(const Scene& scene, const Camera& camera, std::uint32_t width, std::uint32_t height);
  void prepare_shadows(const Scene& scene, const Camera& camera);

  // frame-passes.cpp
  d3d11::Draw frame_parameters(const Scene& scene, const Camera& camera) const;
  d3d11::PixelImages sky_images(ID3D11ShaderResourceView* visibility) const;
  void draw_screen(ID3D11PixelShader* program, const d3d11::Draw& record, const d3d11::PixelImages& images);
  void record_passes(const Scene& scene, const Camera& camera, bool with_world_depth);

  d3d11::ShaderVariants shaders{device.get()};
  d3d11::FixedStates states{device.get()};
  d3d11::Uploads uploads{device.get(), immediate.get(), statistics};
  d3d11::FrameTargets targets;
  std::string initialization_error;
  std::uint64_t submitted_frames = 0;

  d3d11::Environment environment;
  d3d11::Cube source_cube, specular_cube, diffuse_cube;
  d3d11::BrdfTable brdf_table;
  d3d11::Ref<ID3D11Buffer> environment_samples;
  d3d11::AtmosphereUniform pending_key, prepared_key;  // recorded; submitted
  bool environment_ready = false, brdf_ready = false;

  d3d11::DepthImage broad_shadow_depth, close_shadow_depth, world_depth;
  Camera broad_shadow_camera;
  d3d11::CloseShadowRegion close_shadow_region;
  Vec4 shadow_options;
  d3d11::D3D11ContactUniform contact;
};

}  // namespace kry::render
