/*
 * Keeps the renderer's shared settings and its composite, the buffer in which pictures are put
 * together. Colour and depth lie one after the other in a single block that grows but never
 * shrinks, and each resize sets both pointers anew.
 */
#include "present/model/model-renderer.h"

#include <algorithm>
#include <tuple>

#include "data/legacy-defs.h"

namespace zq::present::model {

// Defined here because the header declares them while FinerModel, which the state owns, is still
// incomplete.
ModelState::ModelState(ModelState&&) noexcept = default;
ModelState& ModelState::operator=(ModelState&&) noexcept = default;
ModelState::~ModelState() = default;

void free_image(SpriteBuffer& image) { image = {}; }

void copy_renderer_settings(const ModelRenderer& from, ModelRenderer& to) {
  // Both sides go through this one list, so a new setting is copied only once it is added here.
  const auto settings = [](auto& r) {
    return std::tie(r.world, r.display_flags, r.tick, r.pulse_lag, r.camera_x, r.camera_y, r.origin_x, r.origin_y,
                    r.player_colours, r.light, r.shade_scale, r.host, r.ground_height, r.carried_model, r.scale,
                    r.composite_width, r.composite_height, r.fixed_composite, r.view_rule, r.shadow_table);
  };
  settings(to) = settings(from);
}

void set_model_light(ModelRenderer& renderer, i32 x, i32 y, i32 z) {
  renderer.light = {static_cast<f32>(x) / 100, static_cast<f32>(y) / 100, static_cast<f32>(z) / 100};
}

bool size_composite(ModelRenderer& renderer, i32 width, i32 height) {
  // A fixed composite is cut down and the call still succeeds, so a caller that needs the full
  // size must compare: at scale 2, a limit of 600 allows 1200.
  if (renderer.fixed_composite) {
    const i32 scale = static_cast<i32>(renderer.scale);
    width = std::min(width, renderer.composite_width * scale);
    height = std::min(height, renderer.composite_height * scale);
  }
  if (width < 0 || height < 0 || width > UINT16_MAX || height > UINT16_MAX) return false;
  const std::size_t size = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
  if (size > max_sprite_pixels) return false;
  // Growing may move the block, which is why the pointers below are set on each call.
  if (renderer.composite_storage.size() < 2 * size) renderer.composite_storage.assign(2 * size, 0);
  renderer.composite.width = static_cast<u16>(width);
  renderer.composite.height = static_cast<u16>(height);
  renderer.composite.pixels = renderer.composite_storage.data();
  renderer.composite.plane = renderer.composite.pixels + size;
  return true;
}

void clear_composite(ModelRenderer& renderer) { clear_sprite(renderer.composite, renderer.composite.key); }

bool has_unit_flag(const ModelRef& ref, u32 flag) { return ref.unit_type && (ref.unit_type->unit_flags & flag); }

i32 depth_base(const ModelRef& ref) { return has_unit_flag(ref, unit_flag_digger) ? 125 : 50; }

}  // namespace zq::present::model
