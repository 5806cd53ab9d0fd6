/*
 * Paints the line that tells a pad's user what the buttons do in the menus. Each call checks
 * whether the line is due, gathers what the present screen allows into a hint, paints that into a
 * fresh canvas as wide as the output, and draws it through a texture at the foot or beside the
 * heading. Sizes and places follow from the height of the output, measured against a menu height
 * of 480. Fonts and texture stay with the runtime and are used again.
 */
#include "app/controls/pad/menu-prompts.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/pad/pad-actions.h"
#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/layer/paint-context.h"
#include "app/controls/touch/layer/touch-layer.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/output-layers.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/menu-host.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::app {
namespace {

using namespace touch_paint;

constexpr f32 menu_height = 480, line_height = 15;  // in which standard letters are as high as those of the menus

bool shows_prompts(Runtime& runtime) {
  const Screen screen = runtime.state.screen;
  // All of these must hold. A frame that a package owns gets the line only while the multiplayer
  // screens are showing.
  return !end_screen_hides_cursor(runtime.endgame.get(), runtime.state) && screen != Screen::match &&
         screen != Screen::loading && pad_used(runtime) &&
         (!frame_owned_by_package(runtime) || ui::frontend_multiplayer::multiplayer_showing()) &&
         touch_state(runtime).hud.pad.badges;
}

bool stands_in_text() {
  namespace multiplayer = ui::frontend_multiplayer;
  if (!multiplayer::multiplayer_showing()) return false;
  const multiplayer::Panel& panel = multiplayer::multiplayer_top_panel();
  // Both bounds guard the index below, and 0 doesn't count as standing in a control: of five
  // controls, 1 to 4 are looked up.
  return panel.focus > 0 && panel.focus < std::ssize(panel.controls) &&
         panel.controls[static_cast<std::size_t>(panel.focus)].kind == multiplayer::ControlType::text_box;
}

PadHint prompts(Runtime& runtime) {
  const bool dialog = touch_dispatch_access::dialog_takes_input(runtime);
  const auto& pager = campaign_state(runtime).briefing.pager;
  // The main menu has nowhere to go back to unless a dialog lies on it. A dialog also hides the
  // last page of the briefing, whose pager still holds its state underneath.
  return menu_hint({.back = dialog || runtime.state.screen != Screen::main_menu,
                    .pages = pad_access::menu_has_pages(runtime),
                    .last_page = !dialog && pager.more() == ui::campaign::MoreLabel::back_to_start,
                    .settings = menu_opens_engine_settings(runtime),
                    .changes = pad_access::menu_keeps_changes(runtime),
                    .writes = stands_in_text(),
                    .sideways = pad_access::menu_steps_sideways(runtime)},
                   touch_state(runtime).hud.pad.map);
}

// At the foot, but beside the heading of the multiplayer screens, which have buttons and figures down there.
f32 line_top(f32 height, i32 rows) {
  constexpr f32 beside_heading = 10;
  const bool multiplayer = ui::frontend_multiplayer::multiplayer_showing();
  // The top edge in pixels. On an output 1080 high it is 10 * 1080 / 480 = 22.5 beside the
  // heading, or 1080 - 33 = 1047 at the foot for 33 rows.
  return multiplayer ? beside_heading * height / menu_height : height - static_cast<f32>(rows);
}

// Of the width, from the left: where the first menu has the button of the settings at its foot, the game's version
// stands beside it in the middle.
f32 line_share(Runtime& runtime) {
  const bool first_menu = runtime.state.screen == Screen::main_menu;
  // The button's place is in menu units, so it counts as being at the foot below 240, whatever the
  // output's height.
  const bool taken = first_menu && settings_menu_button(runtime).y > menu_height / 2;
  return taken && !touch_dispatch_access::dialog_takes_input(runtime) ? 0.5f : 1.0f;
}

}  // namespace

void present_menu_prompts(Runtime& runtime) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  if (!shows_prompts(runtime)) return;
  TouchState& touch = touch_state(runtime);
  auto& fonts = touch.layer.make().fonts;
  // Opened at the first line that is shown and kept in the touch layer for later calls.
  if (!fonts) fonts = FontStack::open(platform::text_font::bundled_font_directory());

  without_logical_size(renderer, [&] {
    int width = 0, height = 0;
    // Returning here leaves only the lambda, and nothing is drawn.
    if (!SDL_GetRenderOutputSize(renderer, &width, &height)) return;
    // The lowest buttons end where a standard line begins.
    const f32 finer =
        static_cast<f32>(height) / menu_height * std::min(touch_control_scale(engine_settings(runtime)), 1.0f);
    // At a height of 1080 and a control scale of 1 this is 15 * 2.25 = 33.75, cut to 33 rows; a
    // scale of 0.5 gives 16. Larger scales than 1 don't make the line higher.
    const i32 rows = trunc_i32(line_height * finer);
    // A very low output has no room: 24 pixels would give 0.75 of a row.
    if (rows < 1) return;
    Canvas line = make_canvas(width, rows);
    Painter painter{line};
    const PaintContext context{painter, fonts->get(), {finer, finer}, finer, touch_words, touch.hud, touch.frame};
    // The share narrows only the box of the hint; canvas and texture keep the full width.
    context.paint_hint_in(prompts(runtime),
                          {0, 0, static_cast<f32>(width) * line_share(runtime), static_cast<f32>(rows)});

    TiledTexture& layer = output_layers(runtime).menu_prompts;
    layer.ensure(renderer, SDL_PIXELFORMAT_ABGR8888, width, rows, render_texture_limit(runtime), SDL_BLENDMODE_BLEND);
    // Four bytes a pixel, and all rows are sent, since the canvas is new each time.
    layer.update(line.pixels.data(), width * 4, 4, 0, static_cast<u32>(rows));
    const SDL_FRect all{0, 0, static_cast<f32>(width), static_cast<f32>(rows)};
    // As large as the source, so that a pixel of the canvas covers one of the output and letters
    // stay sharp.
    const SDL_FRect place{0, line_top(static_cast<f32>(height), rows), all.w, all.h};
    layer.draw(renderer, &all, &place);
  });
}

}  // namespace zq::app
