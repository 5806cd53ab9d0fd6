/*
 * Turns a brightness factor into a 256-entry table and maps drawn bytes through it.
 * set_display_gamma fills the table in the output layers and also passes the factor to the session
 * display's palette when there is one. The pixel functions read that table when they are called,
 * so a new factor shows only in pixels mapped after it was set.
 */
#include "app/drawing/output/window/display-gamma.h"

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/session-display.h"
#include "app/screens/frontend/frontend-session.h"
#include "present/world/viewport.h"

namespace zq::app {

void set_display_gamma(Runtime& runtime, f32 factor) {
  if (SessionDisplay* session = runtime.session_display.get())
    present::set_palette_gamma(session->display, factor, session->display.palette);
  DisplayGamma& gamma = output_layers(runtime).gamma;
  gamma.factor = factor;
  gamma.identity = true;
  for (std::size_t value = 0; value < gamma.table.size(); ++value) {
    gamma.table[value] = present::gamma_channel(static_cast<u8>(value), factor);
    gamma.identity &= gamma.table[value] == value;
  }
}

f32 gamma_factor_of_setting(i32 setting) {
  // A setting of 0 gives 0.5 and 24 gives 24 / 24 + 0.5 = 1.5.
  constexpr f32 step = 1.0f / 24;
  return static_cast<f32>(static_cast<f64>(setting) * step + 0.5);
}

void apply_saved_gamma(Runtime& runtime) {
  set_display_gamma(runtime, gamma_factor_of_setting(frontend_session(runtime).preferences.gamma));
}

const u8* display_gamma_table(Runtime& runtime) {
  const DisplayGamma& gamma = output_layers(runtime).gamma;
  // An unfilled table is all zeros, but identity starts as true, so such a table isn't handed out.
  return gamma.identity ? nullptr : gamma.table.data();
}

void apply_gamma_rgb(Runtime& runtime, u8* pixels, std::size_t count, std::size_t step) {
  const u8* table = display_gamma_table(runtime);
  if (!table) return;
  for (; count; --count, pixels += step)
    for (std::size_t channel = 0; channel < 3; ++channel) pixels[channel] = table[pixels[channel]];
}

present::world_renderer::Surface as_displayed(Runtime& runtime, present::world_renderer::Surface picture) {
  apply_gamma_rgb(runtime, picture.pixels.data(), picture.pixels.size() / 3, 3);
  return picture;
}

}  // namespace zq::app
