// The passes of a frame, in their order: shadows, world depth, sky, terrain, opaque, transparent, resolve, tone.
#include "render/device/instance-drawing.h"

namespace kry::render {

using namespace d3d11;

namespace {

// Dividing takes out the pre-exposure already present in the drawn light: an exposure of 2 with a
// pre-exposure of 4 gives 0.5. An exposure that is not finite counts as 1.
float exposure_of(const Scene& scene, const Environment& environment) {
  return bounded(scene.exposure, 0, 64, 1) / environment.pre_exposure;
}

std::array<float, 4> clear_color(const Scene& scene) {
  // Not a number fails the comparison, and so becomes 0 like a negative value.
  const auto unit = [](float value) { return value > 0 ? std::min(value, 1.0f) : 0; };
  const auto channel = [&](float value) {
    const float c = unit(value);
    // A physical scene is cleared in linear light, so the colour is decoded from sRGB: 0.5 becomes
    // about 0.214. Alpha is coverage and skips this step.
    return !scene.physical ? c : c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f);
  };
  const Vec4 color = scene.clear_color;
  return {channel(color.x), channel(color.y), channel(color.z), unit(color.w)};
}

// Holds what the passes of one frame share. Constants, visibility image and placed instances are
// worked out once in the constructor, so the passes agree on them. Scene, camera and renderer are
// held by reference and must outlive it.
class Frame {
 public:
  Frame(Renderer::Impl& renderer, const Scene& scene, const Camera& camera)
      : r_(renderer),
        commands_(renderer.commands.get()),
        scene_(scene),
        camera_(camera),
        record_(renderer.frame_parameters(scene, camera)),
        visibility_(renderer.uploads.visibility(scene)),
        terrain_instance_(terrain_instance(scene)) {
    const ViewVolume view(camera);
    terrain_ = place(terrain_instance_, camera, view);
    instances_.reserve(scene.instances.size());
    for (const Instance& instance : scene.instances) instances_.push_back(place(instance, camera, view));
  }

  void draw_shadows() {
    // A copy, because the later passes still need the camera's view in `record_`.
    Draw record = record_;
    record.display.w = flag(!scene_.physical);
    record.view = record_.shadow_view;
    // The broad map takes all instances, even those outside the camera's view, since their shadows
    // may fall into it.
    draw_depth(r_.broad_shadow_depth, record, [](const Placed&) { return true; });
    const CloseShadowRegion& close = r_.close_shadow_region;
    if (!close.exists()) return;
    record.view = close.view;
    draw_depth(r_.close_shadow_depth, record, [&](const Placed& placed) {
      const auto sphere = placed.mesh ? shadow_fit_detail::world_bounds(*placed.mesh, placed.model) : std::nullopt;
      // An instance is left out only when its bounds are known and cannot reach the region.
      // Without a mesh or bounds it is passed on.
      return !sphere || close.may_hold(*sphere);
    });
  }

  void draw_world_depth() {
    // Uses the camera's own view, but a depth image apart from the colour pass's depth buffer,
    // which is not created for reading in shaders.
    draw_depth(r_.world_depth, record_, [](const Placed&) { return true; });
  }

  void begin_colors() {
    const FrameTargets& targets = r_.targets;
    commands_->OMSetRenderTargets(1, targets.scene_view().address(), targets.depth_view.get());
    commands_->ClearRenderTargetView(targets.scene_view().get(), clear_color(scene_).data());
    // Depth 1 is the far end, so with the less-or-equal test the first surface at a pixel passes.
    commands_->ClearDepthStencilView(targets.depth_view.get(), D3D11_CLEAR_DEPTH, 1, 0);
    set_viewport(commands_, targets.width, targets.height);
  }

  void draw_sky() {
    // Drawn without depth test or writes, so it fills the view and leaves the depth cleared. It
    // therefore has to come before the surfaces that cover it.
    r_.draw_screen(r_.shaders.sky_pixel(r_.environment.active != nullptr), record_, r_.sky_images(visibility_.get()));
  }

  void draw_colors() {
    InstancePass pass(r_, scene_, InstancePass::Kind::color, record_, visibility_.get());
    if (scene_.terrain_mesh) pass.draw(terrain_);
    const InstanceGroups groups = group_instances(instances_, camera_, scene_.physical);
    // One upload holds the records of all opaque groups, and must precede their draws.
    ID3D11ShaderResourceView* const stream = r_.uploads.instance_stream(groups.stream);
    for (const OpaqueGroup& group : groups.opaque) pass.draw(group, stream);
    // Transparent surfaces come last because they blend with the colours already behind them.
    for (const Placed* placed : groups.transparent) pass.draw(*placed);

    ID3D11ShaderResourceView* const none = nullptr;
    // Direct3D 11 does not let a resource be read and written at once. Images and targets are
    // released here so that the tone pass can read what was just drawn, and the next frame can
    // draw into the depth images again.
    bind_images(commands_, {});
    commands_->VSSetShaderResources(instance_slot, 1, &none);
    commands_->OMSetRenderTargets(0, nullptr, nullptr);
  }

  void resolve() {
    const FrameTargets& targets = r_.targets;
    // In a physical scene the samples are averaged into the linear radiance, which the tone pass
    // reads next; otherwise they go straight to the final target.
    commands_->ResolveSubresource((targets.radiance ? targets.radiance : targets.target).get(), 0,
                                  targets.multisample.get(), 0, targets.color_format);
  }

  void map_tones() {
    // The whole record is uploaded, so fields not set here reach the shader with their defaults
    // rather than the scene's values.
    Draw record;
    record.display.y = bounded(scene_.brightness, 0, 256, 1);
    record.physical.y = exposure_of(scene_, r_.environment);
    commands_->OMSetRenderTargets(1, r_.targets.target_view.address(), nullptr);
    r_.draw_screen(r_.shaders.tone_pixel(), record, {r_.targets.radiance_image.get()});
    // Lets go of the radiance image, which is a render target again in the next frame.
    bind_images(commands_, {});
    commands_->OMSetRenderTargets(0, nullptr, nullptr);
  }

 private:
  // Clears and fills one depth image with no colour target bound. `wanted` filters the instances;
  // the terrain is passed on regardless.
  template <class Wanted>
  void draw_depth(const DepthImage& depth, const Draw& record, Wanted wanted) {
    commands_->OMSetRenderTargets(0, nullptr, depth.target.get());
    commands_->ClearDepthStencilView(depth.target.get(), D3D11_CLEAR_DEPTH, 1, 0);
    set_viewport(commands_, depth.width, depth.height);
    InstancePass pass(r_, scene_, InstancePass::Kind::depth, record, visibility_.get());
    pass.draw(terrain_);
    for (const Placed& placed : instances_)
      if (wanted(placed)) pass.draw(placed);
  }

  Renderer::Impl& r_;
  ID3D11DeviceContext* commands_;
  const Scene& scene_;
  const Camera& camera_;
  const Draw record_;
  const Ref<ID3D11ShaderResourceView> visibility_;
  const Instance terrain_instance_;
  Placed terrain_;
  std::vector<Placed> instances_;
};

}  // namespace

// Shadows and world depth come first because the colour pass can read them. With four samples in a
// physical scene, the colours go to the multisample texture, are resolved into the radiance and
// end in the target through the tone pass.
void Renderer::Impl::record_passes(const Scene& scene, const Camera& camera, bool with_world_depth) {
  Frame frame(*this, scene, camera);
  if (scene.cast_shadows) frame.draw_shadows();
  if (with_world_depth) frame.draw_world_depth();
  frame.begin_colors();
  if (scene.atmosphere) frame.draw_sky();
  frame.draw_colors();
  if (targets.multisample) frame.resolve();
  if (scene.physical) frame.map_tones();
}

// Only reads the renderer's state, so environment, shadow cameras and contact settings must be up
// to date before a `Frame` is made.
Draw Renderer::Impl::frame_parameters(const Scene& scene, const Camera& camera) const {
  const float light_scale = environment.atmosphere.options.w, cell = scene.visibility_cell_size;
  Draw record;
  record.view = camera.view_projection();
  record.model = identity();
  record.tint = {1, 1, 1, 1};
  record.light = joined(environment.frame_sun_direction, 0);
  // The count is capped to the lights that the record has room for.
  record.display = {flag(scene.lighting), scene.brightness,
                    static_cast<float>(std::min(scene.point_light_count, max_point_lights)), 0};
  std::ranges::transform(scene.point_lights, record.local_lights.begin(), [](const PointLight& light) {
    return D3D11PointLight{joined(light.position, light.radius), joined(light.color, light.intensity)};
  });
  // The grid's size in world units: 64 cells of 32 make 2048. The third number is 0 when there is
  // no grid.
  record.fog_size = {static_cast<float>(scene.visibility_width) * cell,
                     static_cast<float>(scene.visibility_height) * cell, flag(scene.visibility_width != 0), 0};
  record.view_direction = camera.is_perspective() ? joined(camera.eye, 1) : joined(-camera.ray_direction(), 0);
  const Vec4 sun = environment.atmosphere.sun_color;
  // Only the sun is multiplied by the light scale, and only with an active environment; sky and
  // ground go through unchanged.
  record.sun = environment.active ? joined(Vec3{sun.x, sun.y, sun.z} * light_scale, 0) : sun;
  record.sky = environment.atmosphere.sky_color;
  record.ground = environment.atmosphere.ground_color;
  record.physical = {flag(scene.physical), exposure_of(scene, environment), light_scale, environment.pre_exposure};
  record.atmosphere = environment.atmosphere;
  record.contact = contact;
  record.shadow_view = broad_shadow_camera.view_projection();
  record.shadow_options = shadow_options;
  record.close_shadow = close_shadow_region;
  return record;
}

PixelImages Renderer::Impl::sky_images(ID3D11ShaderResourceView* visibility) const {
  PixelImages images{};
  images[fog_slot] = visibility;
  // Without an environment a white image fills both panorama slots, so the shader still has
  // something to sample.
  images[visible_panorama_slot] = environment.active ? environment.visible_panorama.get() : uploads.white_image();
  images[lighting_panorama_slot] = environment.active ? environment.lighting_panorama.get() : uploads.white_image();
  return images;
}

// One triangle over the whole viewport.
void Renderer::Impl::draw_screen(ID3D11PixelShader* program, const Draw& record, const PixelImages& images) {
  // Overwrites the shared scene constants, so a later draw has to upload its own. Target and
  // viewport are the caller's to set.
  commands->UpdateSubresource(states.scene_uniforms.get(), 0, nullptr, &record, 0, 0);
  // No vertex data is read: the vertex shader has only the numbers of the three vertices to place
  // the corners by.
  commands->IASetInputLayout(nullptr);
  commands->VSSetShader(shaders.tone_vertex(), nullptr, 0);
  commands->PSSetShader(program, nullptr, 0);
  commands->OMSetBlendState(states.opaque_blend.get(), nullptr, 0xffffffff);
  commands->OMSetDepthStencilState(states.screen_depth.get(), 0);
  bind_images(commands.get(), images);
  commands->Draw(3, 0);
}

}  // namespace kry::render
