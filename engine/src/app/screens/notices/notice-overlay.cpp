/*
 * Runs one modal box over a menu, in the same way for a notice and for a prompt. The small
 * overloads at the top hide the difference between the two types, so both templates can be written
 * once. Input enters through take_box_input, which sends pressed keys to take_key and the rest to
 * pointer_input; draw_box paints with the same placement that the pointer is tested against. The
 * caller owns the box and the held key, and passes both in again with the next input.
 */
#include "app/screens/notices/notice-overlay.h"

#include <SDL3/SDL.h>

#include <cmath>

#include "app/controls/touch/touch-state.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/settings-state.h"
#include "ui/engine-settings/notices/draw-notices.h"
#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::app {
namespace {

using namespace ui::engine_settings;

constexpr i32 frame_width = 640, frame_height = 480;

PlacedNotice place(const Notice& notice, const DialogFonts* fonts) { return place_notice(notice, fonts); }
PlacedNotice place(const Prompt& prompt, const DialogFonts* fonts) { return place_prompt(prompt, fonts); }
NoticeInput take_key(Notice& notice, DialogKey key) { return notice_key(notice, key); }
NoticeInput take_key(Prompt& prompt, DialogKey key) { return prompt_key(prompt, key); }
void draw(const TextBrush& brush, const Notice& notice, const ui::frontend_renderer::RgbaPicture& icon) {
  draw_notice(brush, notice, icon);
}
void draw(const TextBrush& brush, const Prompt& prompt, const ui::frontend_renderer::RgbaPicture& icon) {
  draw_prompt(brush, prompt, icon);
}

i32 left() { return (frame_width - notice_width) / 2; }
// The height comes from the placed content, so the top must be worked out anew for the box at
// hand: one 200 high starts at (480 - 200) / 2 = 140.
i32 top(const PlacedNotice& placed) { return (frame_height - placed.height) / 2; }

template <class Box>
NoticeInput pointer_input(Runtime& runtime, Box& box, const ScreenInput& input) {
  const PlacedNotice placed = place(box, engine_settings_fonts(runtime));
  // The floor matters left of and above the frame: a bare cast would turn -0.5 into 0, while this
  // gives -1.
  const i32 x = static_cast<i32>(std::floor(input.x)) - left(), y = static_cast<i32>(std::floor(input.y)) - top(placed);
  if (input.kind == ScreenInputKind::motion) return notice_pointer_move(box, placed, x, y);
  if (input.button != SDL_BUTTON_LEFT) return {};
  if (input.kind == ScreenInputKind::button_up) return notice_pointer_up(box, placed, x, y);
  if (input.kind != ScreenInputKind::button_down) return {};
  return engine_settings_state(runtime).pointer_is_touch
             ? notice_finger_down(box, placed, x, y, finger_reach(runtime, 1))
             : notice_pointer_down(box, placed, x, y);
}

}  // namespace

template <class Box>
BoxInput take_box_input(const ScreenContext& context, Box* box, i32& held_key) {
  const ScreenInput& input = *context.input;
  const bool key_down = input.kind == ScreenInputKind::key_down, key_up = input.kind == ScreenInputKind::key_up;
  // Tested before the box, because the box is usually gone by the time its key is let go. Repeated
  // key-downs are swallowed too, and only the key-up ends the hold.
  if (held_key && (key_down || key_up) && input.key == held_key) {
    if (key_up) held_key = 0;
    return {true};
  }
  if (!box) return {};
  // Taken even when the pointer hits nothing, so the menu below stays out of reach while a box
  // shows.
  if (!key_down) return {true, pointer_input(*context.runtime, *box, input).button};
  const auto key = engine_settings_dialog_key(input.key, input.modifiers);
  const BoxInput result{true, key ? take_key(*box, *key).button : -1};
  if (result.button >= 0) held_key = input.key;
  return result;
}

template <class Box>
void draw_box(const ScreenContext& context, const Box& box) {
  const DialogFonts* fonts = engine_settings_fonts(*context.runtime);
  // Leaves before dimming, so a box that cannot be drawn does not darken the menu either.
  if (!context.frame || !fonts) return;
  dim_frontend(frontend_view(*context.runtime));
  draw({*context.frame, {left(), top(place(box, fonts)), 1, {}}, *fonts}, box, engine_settings_icon(*context.runtime));
}

template BoxInput take_box_input(const ScreenContext&, Notice*, i32&);
template BoxInput take_box_input(const ScreenContext&, Prompt*, i32&);
template void draw_box(const ScreenContext&, const Notice&);
template void draw_box(const ScreenContext&, const Prompt&);

}  // namespace zq::app
