/*
 * Works a match and its dialogs by pointer and keys, and measures what that did to the picture and
 * to the match. A check first starts a skirmish, then names gadgets, which are looked up on the
 * panel on top, hovered and clicked. Pictures are drawn with the pointer out of the way, so that
 * two of them can be compared pixel by pixel by the functions at the end. held() and
 * run_clock_second() show whether the match stood still meanwhile. Most steps end in require(), so
 * a step that goes wrong stops the check there.
 */
#include "checks/match-dialogs/dialog-driver.h"

#include <algorithm>

#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/render.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/match-clock.h"
#include "app/match/menus/outcome.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/settings/match-placement.h"
#include "assets/store/asset-store.h"
#include "checks/aspects/native-aspects.h"
#include "checks/campaign/end-screen-steps.h"
#include "checks/frames/pixels.h"
#include "checks/headless/headless-match.h"
#include "checks/skirmish-view.h"
#include "sim/match-runtime/orders/queues.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/frontend-renderer/colours/palette-index.h"

namespace zq::app {
namespace {

// Right and bottom belong to the rectangle: left 10 and right 19 give a width of 10.
Area area_of(const Rect32& rect) {
  return {rect.left, rect.top, rect.right - rect.left + 1, rect.bottom - rect.top + 1};
}

}  // namespace

DialogDriver::DialogDriver(Runtime& program, std::string topic) : ScreenDriver(program, std::move(topic)) {
  // Made up front, as the pictures are written straight into it.
  create_directories(report_folder);
}

// --- The match ---

void DialogDriver::leave_and_resize(MapSize window) {
  leave_for_main_menu(runtime);
  if (!resize_check_window(runtime, window.width, window.height)) {
    throw std::runtime_error(std::string{"SDL_SetWindowSize: "} + SDL_GetError());
  }
}

void DialogDriver::start_skirmish(const std::string& otherwise) {
  // A running skirmish is started again through its own menu. Without a match, or in a campaign,
  // that menu is not the way back, so a new skirmish is started from the main menu.
  if (runtime.match && !campaign_state(runtime).session_active) {
    return_to_skirmish_menu(runtime);
    exercise_click(runtime, "Start");
  } else {
    leave_for_main_menu(runtime);
    start_benchmark_skirmish(runtime);
  }
  require(runtime.match && !match_menu_shown(runtime) && !outcome_title_shown(runtime), otherwise);
}

void DialogDriver::start_skirmish(MapSize window, const std::string& unsized) {
  leave_and_resize(window);
  // Called after the resize, so the match takes its layout from the new window; the canvas is then
  // compared with what was asked.
  start_skirmish();
  require(runtime.layout.canvas_width == window.width && runtime.layout.canvas_height == window.height,
          unsized + label(window));
}

void DialogDriver::win_and_reach_end_panel() {
  for (u8 player = 0; player < player_count; ++player) {
    // Spares the local player and passes over seats that own no units.
    if (player != world().local_player && world().players[player].units_owned) {
      destroy_player_units(*runtime.match, player);
    }
  }
  // The end does not come in the tick of the destruction, so up to 600 ticks are allowed. The
  // outcome is presented after each, because the title is what the loop waits for.
  for (i32 tick = 0; tick < 600 && !outcome_title_shown(runtime); ++tick) {
    step_match_simulation(runtime);
    present_match_outcome(runtime);
  }
  require(outcome_title_shown(runtime), "the skirmish swept of its opponents did not end");
  require(reach_end_panel(), "the skirmish did not end on ENDMSN.GUI");
}

bool DialogDriver::reach_end_panel() {
  step_outcome_to_end_screen(runtime);
  return step_end_screen_to_panel(runtime);
}

HeldMatch DialogDriver::held() const {
  if (!runtime.match) return {};
  const MatchCamera& camera = match_camera(runtime);
  // The address of the match is part of the value, so a new match with equal numbers still counts
  // as a change. Without a match the value is the default one.
  return {&*runtime.match,
          static_cast<u32>(world().game_tick),
          saved_match_timing(runtime).flags,
          selected_local_ids(runtime),
          camera.position.x,
          camera.position.y,
          camera.zoom,
          campaign_state(runtime).session_active};
}

u32 DialogDriver::run_clock_second() {
  constexpr u32 frames = 40, frame_ms = 25;
  base::game_loop::Timing& timing = match_clock(runtime).timing;
  // Sets the clock's last reading to this driver's own time, and the fraction to 0, so that the
  // first frame counts 25 ms and not the gap since the last real frame.
  timing.last_clock = base::game_loop::scaled_clock(clock_ms_, match_clock_scale);
  timing.fraction = 0;
  const u32 before = timing.tick;
  // 40 frames of 25 ms make one second. The time moves on even when the clock may not step, so a
  // paused match answers 0 ticks, with no backlog carried into the next call.
  for (u32 frame = 0; frame < frames; ++frame) {
    clock_ms_ += frame_ms;
    if (match_clock_steps(runtime)) advance_match_clock(runtime, clock_ms_);
  }
  return timing.tick - before;
}

// --- Hands ---

void DialogDriver::tap(u32 key) {
  key_down({.key = key});
  key_up({.key = key});
  require(running, "a key ended the run");
}

void DialogDriver::hold(u32 key) {
  // No release follows: this is one repeat of a key that is already down.
  key_down({.key = key, .repeat = true});
  require(running, "a held key ended the run");
}

Rect32 DialogDriver::shown_rect(std::string_view gadget) const {
  // The order matters for the failure text: first that a panel is there at all, then that the
  // gadget shows on it, and only then its place.
  require(ui::frontend_dialogs::dialog_top(), joined("no panel is loaded for ", gadget));
  require(panel_gadget(gadget), joined(gadget, " does not show on ", panel_file()));
  return panel_gadget_rect(runtime, gadget);
}

void DialogDriver::activate(std::string_view gadget) {
  const MapPoint middle = middle_of(shown_rect(gadget));
  // Hovering first proves that the gadget, and not something over it, will get the click.
  require_hovered(middle, gadget, joined("the pointer over ", gadget, " is not over it"));
  click_check_point(runtime, middle);
}

void DialogDriver::activate(std::initializer_list<const char*> gadgets) {
  // Each name is looked up when its turn comes, so a list can lead from one panel to the next that
  // a click opens.
  for (const char* gadget : gadgets) activate(std::string_view{gadget});
}

// --- Eyes ---

bool DialogDriver::shows_pause_menu() const { return ingame_menu_column_shown(runtime) && top_panel_is("ARMOPT"); }

bool DialogDriver::asks(std::string_view question) const {
  return runtime.state.screen == Screen::match && match_question_open(runtime) && top_panel_is("YESORNO") &&
         panel_text("TITLE") == question;
}

Surface DialogDriver::picture() {
  if (runtime.state.screen != Screen::match) return frame_without_cursor(runtime);
  // The tick stays the same for all 256 updates, so a readout that nears its values step by step
  // can settle, and two pictures don't differ by it. Nothing is updated when no valid player is
  // being viewed.
  for (i32 step = 0; step < 256 && world().viewing_player < player_count; ++step) {
    update_resource_readout(hud_look(runtime).readout, world().players[world().viewing_player], world().game_tick);
  }
  // Parks the pointer on the last pixel of the canvas, 1919,1079 for 1920x1080, to keep hover
  // effects out of the picture.
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION,
                     {runtime.layout.canvas_width - 1, runtime.layout.canvas_height - 1});
  if (!match_menu_shown(runtime)) runtime.state.status_text.clear();  // whose line would go with a menu
  render(runtime);
  return composed_frame(runtime);
}

Surface DialogDriver::picture_without_pack() {
  PresentationScreens& screens = runtime.presentations.make();
  // Taken out while the picture is drawn and put back after, so the menu is drawn as it would be
  // without it.
  auto menu = std::exchange(screens.menu, nullptr);
  Surface shown = picture();
  screens.menu = std::move(menu);
  return shown;
}

Surface DialogDriver::keep_picture(const std::string& name, i32 checkpoint) {
  Surface kept = picture();
  write_ppm(report_folder / (name + ".ppm"), kept);
  // A checkpoint of 0 means that only the picture is kept.
  if (checkpoint) capture_dialog_aspects(runtime, checkpoint);
  return kept;
}

Area DialogDriver::panel_area() { return area_of(open_panel_rect(runtime)); }
Area DialogDriver::gadget_area(std::string_view gadget) { return area_of(shown_rect(gadget)); }

MapPoint DialogDriver::centred_place(i32 left_edge) const {
  const f64 scale = match_dialog_scale(runtime);
  const auto& panel = ui::frontend_dialogs::dialog_top()->root().common;
  // Rounds up: 1920 canvas pixels at scale 1.5 are 1280 of the dialog's own, and 1921 are 1281.
  const auto own_pixels = [scale](i32 length) { return trunc_i32((length - 1) / scale) + 1; };
  const i32 edge = trunc_i32(left_edge / scale);
  // Centres in the dialog's own pixels, in the space right of left_edge. For a 1920x1080 canvas at
  // scale 1.5, a left edge of 192 and a panel of 640x480, the edge is 128, x is 128 + (1280 - 128
  // - 640) / 2 = 384 and y is (720 - 480) / 2 = 120. Both are turned into canvas pixels at the
  // end.
  const i32 x = edge + (own_pixels(runtime.layout.canvas_width) - edge - panel.width) / 2;
  const i32 y = (own_pixels(runtime.layout.canvas_height) - panel.height) / 2;
  return {first_canvas_pixel(x, scale), first_canvas_pixel(y, scale)};
}

u64 DialogDriver::not_darkened(const Surface& before, const Surface& after, const Area& area,
                               std::initializer_list<Area> left_out) const {
  constexpr std::size_t darker_row = 8;
  const auto& palette = hud_look(runtime).palette;
  const std::vector<u8> shade = runtime.assets.read("palettes/palette.shd").bytes;
  // Makes sure that the row read below lies inside the table: row 8 covers bytes 2048 to 2303.
  require(shade.size() == 32 * 256, "the palette's shade and light tables are not 32 rows of 256");
  ui::frontend_renderer::PaletteIndex index;
  index.use(palette);
  const Area seen = area.within(after.width, after.height);
  const auto light = [](const u8* pixel) { return pixel[0] + pixel[1] + pixel[2]; };
  u64 wrong = 0, darker = 0;
  for (i32 y = seen.y; y < seen.y + seen.height; ++y) {
    for (i32 x = seen.x; x < seen.x + seen.width; ++x) {
      if (std::ranges::any_of(left_out, [&](const Area& one) { return one.contains(x, y); })) continue;
      const u8 *was = pixel_at(before, x, y), *is = pixel_at(after, x, y);
      const u8 nearest = index(was);
      // Only a colour that is exactly in the palette can be looked up in the shade table. Others
      // are judged by light: it must fall by at least a tenth, so 300 may become 270, but 271 is
      // wrong.
      if (!std::equal(was, was + 3, &palette[nearest * std::size_t{4}])) {  // the table doesn't know it
        darker += light(is) < light(was);
        wrong += light(is) > light(was) * 9 / 10;
        continue;
      }
      const u8* colour = &palette[shade[darker_row * 256 + nearest] * std::size_t{4}];
      // Counts where a darker colour was to be expected at all. It keeps an area that shading
      // would not change, such as a black one, from passing with 0 wrong pixels.
      darker += !std::equal(colour, colour + 3, was);
      wrong += !std::equal(colour, colour + 3, is);
    }
  }
  require(darker, "the shade table darkens nothing under " + panel_file());
  return wrong;
}

u64 DialogDriver::paused_title(const Surface& before, const Surface& now) const {
  const auto& layout = runtime.layout;
  const i32 height = layout.top_bar_height;
  // The middle of the battlefield, which begins right of the side column: a canvas of 640 with a
  // column of 128 gives 384. With a top bar of 32 and a canvas 480 high, the area compared is
  // 64x32 at 352,224.
  const i32 middle = (layout.canvas_width + layout.side_width) / 2;
  return changed_within(before, now, {middle - height, layout.canvas_height / 2 - height / 2, 2 * height, height});
}

Area DialogDriver::settings_button() const {
  const auto button = settings_button_rect(runtime.layout);
  return {button.x, button.y, button.width, button.height};
}

void DialogDriver::require_hovered(MapPoint at, std::string_view gadget, const std::string& failure) {
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, at);
  const ui::frontend_dialogs::Dialog& dialog = *ui::frontend_dialogs::dialog_top();
  const i32 hovered = dialog.live ? dialog.live->panel.hovered : -1;
  // An empty name asks that nothing be hovered, which -1 for a panel that is not live and 0 both
  // satisfy. With a name, the index must be that gadget's.
  require(gadget.empty() ? hovered <= 0 : hovered == dialog_find(dialog, gadget), failure);
}

u64 changed_within(const Surface& before, const Surface& after, const Area& area) {
  return differing_pixels(before, after, {area.x, area.y, area.width, area.height});
}

bool covers(const Surface& before, const Surface& after, const Area& area) {
  // More than half of the pixels must differ: for an area of 10x10, 51 are enough and 50 are not.
  return changed_within(before, after, area) > static_cast<u64>(area.width * area.height / 2);
}

u64 changed_outside(const Surface& before, const Surface& after, std::initializer_list<Area> areas) {
  // Pictures of different shapes can't be compared pixel by pixel, so all pixels count as changed.
  if (!same_shape(before, after)) return before.pixels.size() / 3;
  u64 changed = 0;
  for (i32 y = 0; y < static_cast<i32>(before.height); ++y) {
    for (i32 x = 0; x < static_cast<i32>(before.width); ++x) {
      const u8* pixel = pixel_at(before, x, y);
      if (std::equal(pixel, pixel + 3, pixel_at(after, x, y))) continue;
      // Adds 1 when the pixel lies in none of the areas; with an empty list every changed pixel
      // counts.
      changed += std::ranges::none_of(areas, [&](const Area& area) { return area.contains(x, y); });
    }
  }
  return changed;
}

u64 brightness(const Surface& picture, const Area& area, const Area& left_out) {
  // Clipped to the picture, so an area that reaches past its edge sums only what is there.
  const Area seen = area.within(picture.width, picture.height);
  u64 sum = 0;
  for (i32 y = seen.y; y < seen.y + seen.height; ++y) {
    for (i32 x = seen.x; x < seen.x + seen.width; ++x) {
      const u8* pixel = pixel_at(picture, x, y);
      if (!left_out.contains(x, y)) sum += u64{pixel[0]} + pixel[1] + pixel[2];
    }
  }
  return sum;
}

bool darkened(const Surface& before, const Surface& after, const Area& area, const Area& left_out) {
  // At least a quarter of the light must be gone: from 1000, 750 passes and 751 does not. Whole
  // numbers on both sides avoid rounding.
  return 4 * brightness(after, area, left_out) <= 3 * brightness(before, area, left_out);
}

ScratchUserFolder::ScratchUserFolder(Runtime& runtime, const std::string& name) : runtime_(runtime) {
  const std::filesystem::path scratch = absolute(report_folder / name);
  // Emptied first, so nothing from an earlier run is found in it. The path is absolute, so it
  // holds even if the working folder changes.
  remove_all(scratch);
  create_directories(scratch);
  // Each exchange puts the scratch path in and keeps the old one for the destructor.
  folder_ = std::exchange(runtime.user_folder.make().folder, scratch);
  preferences_ = std::exchange(runtime.preferences.make().file, scratch / "preferences.conf");
}

ScratchUserFolder::~ScratchUserFolder() {
  // Gives back both paths, also when a failed check throws, as long as the exception is caught
  // further up. The runtime must outlive this object, which holds a reference to it.
  runtime_.user_folder.make().folder = folder_;
  runtime_.preferences.make().file = preferences_;
}

}  // namespace zq::app
