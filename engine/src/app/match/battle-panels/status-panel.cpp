#include "app/match/battle-panels/status-panel.h"

#include <SDL3/SDL.h>

#include "app/controls/game-code-services.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/match-pictures.h"
#include "app/drawing/scene/effect-sprites.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/hud-pages.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/side-hud.h"
#include "app/screens/frontend/frontend-services.h"
#include "sim/match-runtime/match.h"
#include "ui/battle-panels/status-panel.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

// From the strip's own upper left corner, in pixels of the strip.
constexpr i32 text_row = 10, text_columns[] = {25, 190, 380};

}  // namespace

void draw_status_panel(Runtime& runtime) {
  ui::hud::StatusStrip& strip = hud_look(runtime).status_strip;
  status_panel_step(strip, static_cast<u32>(SDL_GetTicks()),
                    (control_key_down(runtime, ControlKey::space) && !chat_open(runtime)));
  if (strip.offset == 0) return;

  // It rises from behind the bottom bar, where the battlefield's picture ends.
  const HudPage& page = hud_page(runtime);
  present::world_renderer::Surface& target = paint_target(runtime);
  const i32 scale = hud_text_scale(runtime), top = static_cast<i32>(target.height) + strip.offset * scale;
  const auto* frame = formats::gaf::frame_at(gaf_sequence(page.resources.shared_sprites, "LIGHTBAR"), 1);
  if (frame && frame->width > 0) {
    if (const auto picture = formats::gaf::render_normal(*frame))
      ui::frontend_renderer::blit_stretched(target, *picture.value, 0, top, frame->width * scale, frame->height * scale,
                                            hud_look(runtime).palette);
  }
  const auto texts = ui::hud::status_panel_texts(runtime.match->world, translate_ui);
  for (std::size_t i = 0; i < texts.size(); ++i)
    draw_target_text(runtime, {.font = page.resources.font, .text = texts[i], .scale = scale}, text_columns[i] * scale,
                     top + text_row * scale);
}

}  // namespace zq::app
