#include "app/controls/pad/menu-prompts.h"

#include "app/controls/pad/pad-actions.h"
#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/layer/paint-context.h"
#include "app/controls/touch/layer/touch-layer.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/settings/menu-host.h"
#include "present/world/viewport.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using namespace touch_paint;

constexpr i32 line_height = 15;

// Over the foot of the picture.
void blend(present::world_renderer::Surface& frame, const Canvas& line) {
  const std::size_t count = static_cast<std::size_t>(line.width) * static_cast<std::size_t>(line.height);
  u8* below = &frame.pixels[frame.pixels.size() - count * 3];
  for (std::size_t i = 0; i < count; ++i) {
    const u8* above = &line.pixels[i * 4];
    for (std::size_t channel = 0; channel < 3; ++channel, ++below)
      *below = static_cast<u8>((above[3] * above[channel] + (255 - above[3]) * *below) / 255);
  }
}

void draw_prompts(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  const bool menu = context.screen != Screen::match && context.screen != Screen::loading;
  if (!menu || !context.frame || !pad_used(runtime) || frame_owned_by_package(runtime)) return;
  TouchState& touch = touch_state(runtime);
  const i32 width = static_cast<i32>(context.frame->width);
  if (!touch.hud.pad.badges || std::cmp_less(context.frame->height, line_height)) return;
  auto& fonts = touch.layer.make().fonts;
  if (!fonts) fonts = FontStack::open(platform::text_font::bundled_font_directory());

  Canvas line = make_canvas(width, line_height);
  Painter painter{line};
  const PaintContext c{painter, fonts->get(), {1, 1}, 1, touch_words, touch.hud, touch.frame};
  const bool dialog = touch_dispatch_access::dialog_takes_input(runtime);
  const MenuOffers offers{.back = dialog || context.screen != Screen::main_menu,
                          .pages = pad_access::menu_has_pages(runtime),
                          .settings = !dialog && settings_menu_button(runtime).width > 0};
  const PadHint hint = menu_hint(offers, touch.hud.pad.map);
  c.paint_hint_in(hint, {0, 0, static_cast<f32>(width), line_height});
  blend(*context.frame, line);
}

}  // namespace

void register_pad_menu_prompts(ScreenRegistry& registry) {
  overlay_register(registry, {.name = "pad_menu_prompts", .order = 110, .draw = draw_prompts});
}

}  // namespace zq::app
