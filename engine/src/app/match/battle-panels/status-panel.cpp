#include "app/match/battle-panels/status-panel.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>

#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/frontend/frontend-services.h"
#include "sim/match-runtime/match.h"
#include "ui/battle-panels/status-panel.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

// In pixels of the strip, from its own upper left corner.
constexpr i32 text_row = 10, text_columns[] = {25, 190, 380}, strip_width = 512;

}  // namespace

void draw_status_panel(Runtime& runtime) {
  ui::hud::StatusStrip& strip = hud_look(runtime).status_strip;
  status_panel_step(strip, SDL_GetTicks(), boards_key_down(runtime));
  if (strip.offset == 0) return;

  const HudPage& page = hud_page(runtime);
  present::world_renderer::Surface& target = paint_target(runtime);
  // Letters have whole scales; rounded up, the strip could be wider than the battlefield.
  const f64 scale = std::min<f64>(hud_text_scale(runtime), static_cast<f64>(target.width) / strip_width);
  const auto scaled = [scale](i32 length) { return static_cast<i32>(std::lround(length * scale)); };
  // It rises from behind the bottom bar, where the battlefield's picture ends. Its first row shows at once.
  const i32 top = static_cast<i32>(target.height) - scaled(1 - strip.offset);
  const auto* frame = formats::gaf::frame_at(gaf_sequence(page.resources.shared_sprites, "LIGHTBAR"), 1);
  if (frame && frame->width > 0) {
    if (const auto picture = formats::gaf::render_normal(*frame))
      ui::frontend_renderer::blit_stretched(target, *picture.value, 0, top, scaled(frame->width), scaled(frame->height),
                                            hud_look(runtime).palette);
  }
  const auto texts = ui::hud::status_panel_texts(runtime.match->world, translate_ui);
  for (std::size_t i = 0; i < texts.size(); ++i)
    draw_target_text(runtime,
                     {.font = page.resources.font, .text = texts[i], .scale = std::max(1, static_cast<i32>(scale))},
                     scaled(text_columns[i]), top + scaled(text_row));
}

}  // namespace zq::app
