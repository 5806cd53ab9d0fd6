/*
 * Lets the settings dialog open over a running match and draws it with its button. Input reaches
 * the dialog first while it shows; otherwise a click on the button or the mod options' keys open
 * it, after the match's menu has been brought up. One state, held by the runtime, ties input, tick
 * and drawing together: actions mark the picture stale, and the next draw renews it. The same
 * pictures go either into a software frame or through textures to the renderer. A tick closes the
 * dialog once the menu beneath it is gone or covered.
 */
#include "app/screens/settings/match-host.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/match-placement.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/engine-settings/drawing/draw-dialog.h"
#include "ui/engine-settings/drawing/zq-button.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {

struct EngineSettingsMatchState {
  bool hovered = false, pressed = false;  // the button
  bool dialog_open = false;
  std::optional<i32> held_key;  // closed the dialog: its repeats do nothing

  // Two flags, as two consumers share the picture: drawing it anew clears this one, but only
  // presenting it through the renderer sets the next. A frame composed in between therefore can't
  // make the texture miss a change.
  bool stale = true;      // the dialog's picture
  bool uploaded = false;  // to its texture
  present::world_renderer::Surface dialog, button;
};

namespace {

using present::world_renderer::Surface;
using ui::display_layout::Rect;
using ui::engine_settings::ButtonLook;
using ui::engine_settings::dialog_height;
using ui::engine_settings::dialog_width;
using ui::engine_settings::DialogAction;
using ui::engine_settings::DialogKind;

constexpr i32 match_button_size = settings_button_size;
constexpr ui::frontend_renderer::Colour behind_dialog{5, 6, 4};
constexpr u32 behind_dialog_weight = 128;  // of 255

EngineSettingsMatchState& host(Runtime& runtime) { return runtime.settings_match_host.make(); }

// Not while something lies over the menu: the settings would cover it and take its answer.
bool match_button_shown(Runtime& runtime) {
  return ingame_menu_column_shown(runtime) && engine_settings_fonts(runtime);
}

// All three must hold: the flag says that the match opened the dialog, and the dialog itself is
// shared with the menus and can be closed elsewhere.
bool dialog_shown(Runtime& runtime) {
  return host(runtime).dialog_open && match_button_shown(runtime) && engine_settings_dialog(runtime);
}

// A phone shows the menu in its middle, and the button goes with it.
Rect button_rect(const Runtime& runtime) {
  const auto& open = ui::frontend_dialogs::open_dialogs();
  const auto menu = std::ranges::find_if(open, &ui::frontend_dialogs::Dialog::in_column);
  // Without a placed layout or a menu in the column, the fixed place from the layout serves.
  if (!runtime.layout.placed || menu == open.end()) return settings_button_rect(runtime.layout);
  const f64 scale = match_dialog_scale(runtime);
  const auto on_canvas = [scale](i32 at) { return static_cast<i32>(std::lround(at * scale)); };
  const auto& panel = menu->root().common;
  const i32 size = on_canvas(settings_button_size);
  // The button keeps its distance from the panel, and the sum is scaled only at the end. With a
  // scale of 1.5 and panel and menu both at 0, the button lies at 150, 683 and is 36 wide.
  return {on_canvas(panel.xpos + settings_button.x - menu->x), on_canvas(panel.ypos + settings_button.y - menu->y),
          size, size};
}
Rect dialog_rect(const Runtime& runtime) { return settings_dialog_rect(runtime.layout); }

// The right and bottom edges are outside, so a rectangle at 0 of width 24 takes 23.9 but not 24.
bool inside(const Rect& rect, f32 x, f32 y) {
  return x >= static_cast<f32>(rect.x) && y >= static_cast<f32>(rect.y) && x < static_cast<f32>(rect.x + rect.width) &&
         y < static_cast<f32>(rect.y + rect.height);
}

// --- Input ---

void take_action(Runtime& runtime, DialogAction action, std::optional<i32> key) {
  // Every other action may have changed what the dialog shows, so the picture is marked stale even
  // if the dialog stays open.
  if (action == DialogAction::none) return;
  EngineSettingsMatchState& state = host(runtime);
  state.stale = true;
  if (action == DialogAction::cancel) play_interface_sound(runtime, "Previous");
  if (action == DialogAction::ok) play_interface_sound(runtime, "Options");
  // False means that the dialog stays open, and the state must then keep its flag.
  if (!take_engine_settings_action(runtime, action)) return;
  state.dialog_open = state.hovered = false;
  // Empty after a click. After a key it makes take_input swallow that key until it is released, or
  // its repeats would reach the menu beneath.
  state.held_key = key;
}

void take_dialog_input(Runtime& runtime, const ScreenInput& input) {
  const bool key = input.kind == ScreenInputKind::key_down;
  // The shortcut that asks for the settings isn't handed to the dialog as a key of its own. The
  // caller still counts it as taken.
  if (key && engine_settings_shortcut(input.key, input.modifiers)) return;
  const Rect rect = dialog_rect(runtime);
  const auto [x, y] = settings_dialog_point(rect, input.x, input.y);
  // The dialog works in its own unscaled pixels, so it gets the converted point, and the scale
  // beside it.
  take_action(runtime, settings_dialog_input(runtime, input, x, y, static_cast<f64>(rect.width) / dialog_width),
              key ? std::optional{input.key} : std::nullopt);
}

i32 take_button_input(Runtime& runtime, const ScreenInput& input) {
  EngineSettingsMatchState& state = host(runtime);
  if (!match_button_shown(runtime)) {
    // A press that began before the button vanished must not count as a click when it comes back.
    state.hovered = state.pressed = false;
    return 0;
  }
  const bool over = inside(button_rect(runtime), input.x, input.y);
  if (input.kind == ScreenInputKind::motion) state.hovered = over;
  if (input.button != SDL_BUTTON_LEFT) return 0;
  // Takes the press only if it lies on the button; elsewhere it is left to the menu.
  if (input.kind == ScreenInputKind::button_down) return state.pressed = over;
  // A release belongs to the button only if the press did. It is then taken even off the button,
  // where it opens nothing, so dragging away cancels the click.
  if (input.kind != ScreenInputKind::button_up || !std::exchange(state.pressed, false)) return 0;
  if (over) open_engine_settings_in_match(runtime, DialogKind::engine);
  return 1;
}

// Returns 1 for input that is used up here and 0 for input that others may have.
i32 take_input(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  EngineSettingsMatchState& state = host(runtime);
  const ScreenInput& input = *context.input;
  const bool key_down = input.kind == ScreenInputKind::key_down;
  // An empty held key equals no key, so this passes until a key has closed the dialog. The release
  // is swallowed too, and ends the wait.
  if (state.held_key == input.key && (key_down || input.kind == ScreenInputKind::key_up)) {
    if (!key_down) state.held_key.reset();
    return 1;
  }
  // An open dialog takes all input, even what it has no use for, so nothing gets through to the
  // menu or the match.
  if (dialog_shown(runtime)) {
    take_dialog_input(runtime, input);
    return 1;
  }
  // The dialog can be closed without this state hearing of it. If it still exists but is covered,
  // the flag stays, and the tick needs it to close the dialog.
  if (!engine_settings_dialog(runtime)) state.dialog_open = false;
  if (key_down) {
    if (!opens_mod_options(ui_rules(runtime), input.key, input.modifiers)) return 0;
    open_engine_settings_in_match(runtime, DialogKind::mod_options);
    return 1;
  }
  return take_button_input(runtime, input);
}

// Drawing never closes the dialog; this does when the menu has gone or something lies over it.
// Otherwise it picks up changes from outside and has the picture redrawn only for those.
void tick(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  EngineSettingsMatchState& state = host(runtime);
  if (!state.dialog_open) return;
  if (!match_button_shown(runtime)) {
    close_engine_settings_in_match(runtime);
  } else if (refresh_engine_settings_dialog(runtime)) {
    state.stale = true;
  }
}

// --- Drawing ---

void resize(Surface& picture, i32 width, i32 height) {
  picture.width = static_cast<u32>(width);
  picture.height = static_cast<u32>(height);
  // Three bytes a pixel, all black, with nothing kept of the former picture. The product starts as
  // a size_t so that it isn't reckoned in 32 bits where that type is wider.
  picture.pixels.assign(std::size_t{picture.width} * picture.height * 3, 0);
}

// As large as it shows, each pixel as it is.
void enlarge(Surface& picture, const Surface& own, const Rect& shown) {
  // Only the size of the shown rectangle counts here; its place on the canvas is applied when the
  // picture is drawn there.
  resize(picture, shown.width, shown.height);
  ui::frontend_renderer::stretch(picture, {0, 0, shown.width, shown.height}, own,
                                 {0, 0, static_cast<i32>(own.width), static_cast<i32>(own.height)});
}

const Surface& draw_button_face(Runtime& runtime) {
  EngineSettingsMatchState& state = host(runtime);
  const Rect rect = button_rect(runtime);
  // Rounded up, so the face is drawn at a whole scale no smaller than needed and then shrunk. A
  // button 36 wide gives (36 + 23) / 24 = 2, a face of 48, brought down to 36.
  const i32 scale = std::max(1, (rect.width + match_button_size - 1) / match_button_size);
  Surface face;
  resize(face, match_button_size * scale, match_button_size * scale);
  // A held button looks pressed only while the pointer is on it, which is also where a release
  // would open the dialog.
  const ButtonLook look = !state.hovered ? ButtonLook::rest : state.pressed ? ButtonLook::pressed : ButtonLook::hovered;
  const ui::frontend_renderer::Placement placement{0, 0, scale, {}};
  const ui::engine_settings::TextBrush brush{face, placement, *engine_settings_fonts(runtime)};
  draw_zq_button(brush, match_button_size, look, engine_settings_icon(runtime));
  enlarge(state.button, face, rect);
  return state.button;
}

const Surface& draw_dialog_picture(Runtime& runtime) {
  EngineSettingsMatchState& state = host(runtime);
  const Rect rect = dialog_rect(runtime);
  const bool resized = state.dialog.width != static_cast<u32>(rect.width);
  // The exchange stands first so that the flag is cleared even when the size has changed as well;
  // otherwise the next frame would draw the same picture again.
  if (std::exchange(state.stale, false) || resized) {
    state.uploaded = false;
    Surface own;
    resize(own, dialog_width, dialog_height);
    // Drawn once at its own size and then stretched, so layout and hit testing share the same
    // coordinates at every scale.
    draw_dialog(own, {0, 0, 1, {}}, *engine_settings_dialog(runtime), *engine_settings_fonts(runtime),
                engine_settings_icon(runtime));
    enlarge(state.dialog, own, rect);
  }
  return state.dialog;
}

Rect whole(const Surface& picture) { return {0, 0, static_cast<i32>(picture.width), static_cast<i32>(picture.height)}; }

void show(Runtime& runtime, TiledTexture& layer, const Surface& picture, const Rect& rect, bool uploaded) {
  const auto [x, y, width, height] = whole(picture);
  const bool made = layer.ensure(runtime.sdl.renderer, opaque_layer_format(runtime), width, height,
                                 render_texture_limit(runtime), SDL_BLENDMODE_NONE);
  // A texture made anew holds nothing yet, so it is filled even if the picture was uploaded
  // before.
  if (made || !uploaded) layer.upload_rgb24(picture, display_gamma_table(runtime), draw_pool(runtime));
  // Whole multiples, the equal size among them, stay sharp; other ratios are smoothed.
  layer.set_scale_mode(width % rect.width == 0 ? SDL_SCALEMODE_NEAREST : SDL_SCALEMODE_LINEAR);
  const SDL_FRect target{static_cast<f32>(rect.x), static_cast<f32>(rect.y), static_cast<f32>(rect.width),
                         static_cast<f32>(rect.height)};
  layer.draw(runtime.sdl.renderer, nullptr, &target);
}

void darken_match(Runtime& runtime) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_BLEND);
  auto colour = behind_dialog;
  // The pictures get their gamma while they are uploaded. A plain fill doesn't pass there, so its
  // colour is corrected by hand.
  apply_gamma_rgb(runtime, colour.data(), 1, 3);
  SDL_SetRenderDrawColor(renderer, colour[0], colour[1], colour[2], behind_dialog_weight);
  SDL_RenderFillRect(renderer, nullptr);
  // Put back, or later fills by the same renderer would blend too.
  SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_NONE);
}

// Each share is rounded down by itself, as the software renderer does: a capture is then what the window shows.
void darken_match(Runtime& runtime, Surface& frame) {
  auto colour = behind_dialog;
  apply_gamma_rgb(runtime, colour.data(), 1, 3);
  for (std::size_t at = 0; at < frame.pixels.size(); ++at) {
    // A byte of 200 keeps 200 * 127 / 255 = 99 and gains 5 * 128 / 255 = 2 from a colour byte of
    // 5, which makes 101. The remainder by 3 picks red, green or blue.
    frame.pixels[at] = static_cast<u8>(frame.pixels[at] * (255 - behind_dialog_weight) / 255 +
                                       colour[at % 3] * behind_dialog_weight / 255);
  }
}

}  // namespace

// Closes as OK does. The flag is cleared before the action runs, so a second call, or one without
// an open dialog, does nothing.
void close_engine_settings_in_match(Runtime& runtime) {
  if (std::exchange(host(runtime).dialog_open, false)) take_engine_settings_action(runtime, DialogAction::ok);
}

Rect engine_settings_match_rect(const Runtime& runtime) { return dialog_rect(runtime); }

void register_engine_settings_match_overlay(ScreenRegistry& registry) {
  constexpr i16 above_match_menu = 30'100;  // which takes every input
  overlay_register(
      registry,
      {.name = "engine settings in a match", .screen = Screen::match, .order = above_match_menu, .input = take_input});
  // Names no screen, unlike the entry above, so that a dialog left open is still closed after the
  // match's screen has gone.
  overlay_register(registry,
                   {.name = "engine settings left with the in-game menu", .order = above_match_menu, .tick = tick});
}

// Either Ctrl key will do, and further modifiers don't prevent it.
bool opens_mod_options(const data::mod_profile::UiRules& rules, i32 key, u16 modifiers) {
  return key == static_cast<i32>(SDLK_F2) && (modifiers & SDL_KMOD_CTRL) != 0 && rules.options_dialog.on;
}

void open_engine_settings_in_match(Runtime& runtime, DialogKind kind) {
  // Only one settings dialog exists at a time, so an open one refuses the next, whichever kind is
  // asked for.
  if (runtime.state.screen != Screen::match || !runtime.match || outcome_title_shown(runtime) ||
      engine_settings_dialog(runtime) || !engine_settings_fonts(runtime) ||
      (kind == DialogKind::mod_options && !ui_rules(runtime).options_dialog.on))
    return;
  // The pause menu comes up only if neither the menu nor any other dialog is there. Whether the
  // button shows is asked afterwards, since the menu may have failed to open or may be covered.
  if (!match_menu_shown(runtime) && !ui::frontend_dialogs::dialog_top()) show_match_pause_menu(runtime);
  if (!match_button_shown(runtime)) return;
  open_engine_settings_dialog(runtime, kind);
  play_interface_sound(runtime, "Options");
  EngineSettingsMatchState& state = host(runtime);
  // The picture may still hold the dialog from last time, so it is marked stale with the opening.
  state.dialog_open = state.stale = true;
  state.hovered = false;
}

void compose_engine_settings_layer(Runtime& runtime, Surface& frame) {
  if (!match_button_shown(runtime)) return;
  const auto stamp = [&](const Surface& picture, const Rect& rect) {
    ui::frontend_renderer::stretch(frame, rect, as_displayed(runtime, picture), whole(picture));
  };
  // The order counts: the button is stamped before the match is darkened and dims with it, while
  // the dialog comes after and keeps its full brightness.
  stamp(draw_button_face(runtime), button_rect(runtime));
  if (!dialog_shown(runtime)) return;
  darken_match(runtime, frame);
  stamp(draw_dialog_picture(runtime), dialog_rect(runtime));
}

void present_engine_settings_layer(Runtime& runtime) {
  if (!runtime.sdl.renderer || !match_button_shown(runtime)) return;
  OutputLayers& layers = output_layers(runtime);
  // The button's face is drawn anew each frame without a note of changes, so it is uploaded each
  // time.
  show(runtime, layers.settings_button, draw_button_face(runtime), button_rect(runtime), false);
  if (!dialog_shown(runtime)) return;
  darken_match(runtime);
  // Must come before the exchange below, since drawing may clear the uploaded flag. As arguments
  // of a single call the two could run in either order, and a changed picture might never reach
  // its texture.
  const Surface& picture = draw_dialog_picture(runtime);
  show(runtime, layers.settings_dialog, picture, dialog_rect(runtime), std::exchange(host(runtime).uploaded, true));
}

// Asks only for the fonts: match_button_shown would refuse here, as another dialog lies over the
// menu.
void draw_settings_button_below(Runtime& runtime, Surface& menu, i32 left, i32 top) {
  if (!engine_settings_fonts(runtime)) return;
  const Surface& button = draw_button_face(runtime);
  const Rect at = button_rect(runtime);
  // From the canvas into the menu's picture: a button at 150 in a picture whose left edge is at
  // 100 lands at 50.
  ui::frontend_renderer::stretch(menu, {at.x - left, at.y - top, at.width, at.height}, button, whole(button));
}

}  // namespace zq::app
