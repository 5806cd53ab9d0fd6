// Button and dialog over a match: where they lie, how they look, and what the window shows of them.
#include <cmath>

#include "app/core/options/options.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/match-placement.h"
#include "checks/engine-settings/layer-diagnostic.h"
#include "checks/engine-settings/settings-check.h"
#include "checks/engine-settings/settings-driver.h"
#include "checks/frames/pixels.h"
#include "checks/headless/headless-match.h"
#include "checks/reports.h"
#include "checks/settings-clicks.h"
#include "checks/skirmish-view.h"
#include "sim/match-runtime/match.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/display-layout/layout-mapping.h"
#include "ui/engine-settings/drawing/draw-dialog.h"
#include "ui/engine-settings/drawing/zq-button.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

using settings::ButtonLook;
using ui::display_layout::MatchLayout;
using ui::display_layout::Rect;

// Blended over the match and its menu while the dialog is open. Those who use it copy it first, as
// gamma changes the copy in place.
constexpr ui::frontend_renderer::Colour behind_dialog{5, 6, 4};

// An empty rectangle lies within nothing, so a button without a size can't pass. Touching edges
// count as inside.
bool within(const Rect& inner, const Rect& outer) {
  return inner.width > 0 && inner.height > 0 && inner.x >= outer.x && inner.y >= outer.y &&
         inner.x + inner.width <= outer.x + outer.width && inner.y + inner.height <= outer.y + outer.height;
}
// Below the open dialog. Each share is rounded down by itself, as SDL's own renderer does it.
u8 darkened(u8 value, u8 colour) { return static_cast<u8>(value * 127 / 255 + colour * 128 / 255); }
// Three bytes for each pixel, which the vector starts at zero.
Surface black(i32 width, i32 height) {
  return {static_cast<u32>(width), static_cast<u32>(height),
          std::vector<u8>(static_cast<std::size_t>(width * height * 3))};
}

// Uses a layout made by hand that the runtime never gets, so no window or match is needed.
void check_phone(const SettingsDriver& driver) {
  MatchLayout phone;
  phone.canvas_width = 2556, phone.canvas_height = 1179;
  phone.side_width = phone.top_bar_height = phone.bottom_bar_height = 0;
  phone.placed = true;
  phone.insets = {177, 0, 177, 63};
  const Rect safe = safe_area(phone), dialog = settings_dialog_rect(phone);
  // The insets go off left, top, right and bottom: 2556 - 177 - 177 = 2202 wide and 1179 - 63 =
  // 1116 high.
  driver.require(safe == Rect{177, 0, 2202, 1116}, "the phone's safe area is not the canvas less its insets");
  // The height decides: 1116 / 324 is about 3.44, and 480 times that gives 1653. The 549 pixels
  // left over are halved to 274, and 177 + 274 = 451.
  driver.require(dialog == Rect{451, 0, 1653, 1116}, "the dialog does not fit the phone's safe area, centred");
  const auto corner = settings_dialog_point(dialog, static_cast<f32>(dialog.x + dialog.width - 1), 1115);
  driver.require(corner.x == 479 && corner.y == 323,
                 "the fitted dialog's corner does not map to its last source pixel");
  driver.require(within(settings_button_rect(phone), safe), "the ZQ button leaves the phone's safe area");
  // The same phone without fitting: the dialog falls back to its plain 480 pixels, and the button
  // is now expected to leave the safe area, which shows that the fitting did the work above.
  phone.placed = false;
  driver.require(settings_dialog_rect(phone).width == 480 && !within(settings_button_rect(phone), safe),
                 "without fitting, the dialog does not keep the side column's scale");
}

// In the open menu. `where` ends the verdict.
void require_under_resume(const SettingsDriver& driver, const MatchLayout& layout, const std::string& where) {
  const auto& panel = ui::frontend_dialogs::dialog_top()->root().common;
  const Rect menu = source_rect_to_canvas(layout, panel.xpos, panel.ypos, panel.width, panel.height),
             button = settings_button_rect(layout);
  driver.ScreenDriver::require(within(button, menu), "the ZQ button leaves the in-game menu" + where);
  // The side column may be drawn smaller than the rest, and then its scale counts. A side scale of
  // zero means that there is none, so the layout's own is used.
  const f64 scale = layout.side_scale > 0 ? std::min(layout.side_scale, layout.scale) : layout.scale;
  // One pixel of play, because the places are rounded separately. At a scale of 2.5 a distance of
  // 30 should be 75, and 74 to 76 pass.
  const auto near = [scale](i32 place, i32 source) { return std::abs(place - std::lround(source * scale)) <= 1; };
  // The button's place is 100, 455 in source pixels. Taking off the panel's corner turns it into a
  // distance inside the menu, like the canvas distance it is compared with.
  driver.ScreenDriver::require(near(button.x - menu.x, 100 - panel.xpos) && near(button.y - menu.y, 455 - panel.ypos),
                               "the ZQ button is not under Resume" + where);
}

// Makes layouts for more window sizes without resizing the window. The in-game menu has to be
// open, since its panel is read for each of them.
void check_other_windows(const SettingsDriver& driver) {
  constexpr MapSize sizes[] = {{1024, 768}, {1440, 900}, {1512, 982}, {2880, 1800}, {3024, 1964}, {1920, 1080}};
  constexpr f64 tall_page = 540;
  for (const auto [width, height] : sizes) {
    MatchLayout layout = ui::display_layout::make_match_layout(width, height, 2);
    const std::string where = joined(" on a ", width, 'x', height, " window");
    require_under_resume(driver, layout, where);
    // A page of 540 narrows the column just where it wouldn't fit the height at the layout's
    // scale. Elsewhere the second case would be no different.
    if (height >= std::lround(layout.scale * tall_page)) continue;
    // A window 900 high gets a side scale of 900 / 540, about 1.67, and a column of 213 pixels.
    layout.side_scale = height / tall_page;
    layout.side_width = static_cast<i32>(std::lround(layout.side_scale * 128));
    require_under_resume(driver, layout, where + " whose side column a taller page narrows");
  }
}

// Checks one window size from play to the open dialog. The steps have to run in the order of their
// declaration: places opens the menu and keeps its frame, button_looks opens the dialog and notes
// the tick, and the last two checks compare with these. The rectangles are read from the layout
// when the object is made, so the window must have its size and the match its layout by then.
class MatchPictureCheck {
 public:
  MatchPictureCheck(SettingsDriver& driver, MapSize size) : driver_(driver), size_(size) {}

  void places();
  void button_looks();
  void dialog_over_paused_game();
  void presented_as_composed();
  void tell_places() const;

 private:
  const MatchLayout& layout() const { return runtime_.layout; }
  MapPoint button_centre() const { return {button.x + button.width / 2, button.y + button.height / 2}; }
  void point(u32 type, MapPoint at) { send_check_pointer(runtime_, type, at, SDL_BUTTON_LEFT); }
  Surface composed();
  Surface keep(const char* name, i32 checkpoint);  // with the pointer in the corner
  Surface face(ButtonLook look) const;
  Surface dialog_face() const;
  void lay_settings_over(Surface& frame) const;
  u64 differing(const Surface& frame, Surface picture, const Rect& rect) const;
  u64 not_darkened(const Surface& frame, const Rect& rect) const;  // since the menu alone was open
  void require_picture(const Surface& frame, Surface picture, const Rect& rect, const std::string& what) const {
    driver_.require_same(differing(frame, std::move(picture), rect), what);
  }
  void require_presented(const Surface& presented, const Surface& expected) const;

  SettingsDriver& driver_;
  Runtime& runtime_ = driver_.runtime;
  const MapSize size_;
  // Whether SDL's software renderer draws the window. It decides how the expected blend is rounded
  // and whether the presented pixels may be off by 1.
  const bool exact_ = std::string_view{SDL_GetRendererName(runtime_.sdl.renderer)} == SDL_SOFTWARE_RENDERER;
  // Both read the layout through runtime_, so they have to stay declared after it.
  const Rect button = settings_button_rect(layout()), dialog = settings_dialog_rect(layout());
  // The menu without the dialog, with the pointer away from the button. It serves as the picture
  // of the button at rest and as the base from which darkening is judged.
  Surface menu_frame_;
  i32 tick_at_click_ = 0;
};

Surface MatchPictureCheck::composed() {
  Surface frame;
  render(runtime_);
  compose_match_frame(runtime_, frame);
  return frame;
}

Surface MatchPictureCheck::keep(const char* name, i32 checkpoint) {
  // Away from the button, which would otherwise show its hovered look in the kept picture.
  point(SDL_EVENT_MOUSE_MOTION, {size_.width - 1, size_.height - 1});
  Surface frame = composed();
  write_ppm(report_folder / joined("native-engine-settings-", name, '-', size_.width, ".ppm"), frame);
  driver_.match_checkpoint(checkpoint);
  return frame;
}

// Drawn at least as large as it shows.
Surface MatchPictureCheck::face(ButtonLook look) const {
  // Rounds up to a whole scale: if the button's own size were 40, one that shows 100 wide would be
  // drawn at 3, or 120 pixels, and be sampled down from there.
  const i32 scale = (button.width + settings_button_size - 1) / settings_button_size;
  Surface picture = black(settings_button_size * scale, settings_button_size * scale);
  const ui::frontend_renderer::Placement placement{0, 0, scale, {}};
  draw_zq_button({picture, placement, *engine_settings_fonts(runtime_)}, settings_button_size, look,
                 engine_settings_icon(runtime_));
  return picture;
}

Surface MatchPictureCheck::dialog_face() const {
  // Drawn at its own size, and from the driver's dialog, so the dialog has to be open.
  Surface picture = black(settings::dialog_width, settings::dialog_height);
  draw_dialog(picture, {0, 0, 1, {}}, driver_.dialog(), *engine_settings_fonts(runtime_),
              engine_settings_icon(runtime_));
  return picture;
}

// As the window shows them: each picture has the display's gamma before it is laid over the match.
void MatchPictureCheck::lay_settings_over(Surface& frame) const {
  const auto stamp = [&](Surface picture, const Rect& rect) {
    apply_gamma_rgb(runtime_, picture.pixels.data(), picture.pixels.size() / 3, 3);
    ui::frontend_renderer::stretch(frame, rect, picture,
                                   {0, 0, static_cast<i32>(picture.width), static_cast<i32>(picture.height)});
  };
  // The button comes before the darkening and the dialog after it, because the open dialog dims
  // the button along with the match but not itself.
  stamp(face(ButtonLook::rest), button);
  auto colour = behind_dialog;
  apply_gamma_rgb(runtime_, colour.data(), 1, 3);
  for (std::size_t i = 0; i < frame.pixels.size(); ++i) {
    u8& value = frame.pixels[i];
    // The two roundings can differ by 1. For a value of 200 and a colour of 5, two shares rounded
    // down give 99 + 2 = 101, while a single rounded sum gives 102.
    value = exact_ ? darkened(value, colour[i % 3]) : static_cast<u8>((value * 127 + colour[i % 3] * 128 + 127) / 255);
  }
  stamp(dialog_face(), dialog);
}

u64 MatchPictureCheck::differing(const Surface& frame, Surface picture, const Rect& rect) const {
  // The frame already has gamma and the picture does not. It was passed by value, so the caller's
  // stays as it was.
  apply_gamma_rgb(runtime_, picture.pixels.data(), picture.pixels.size() / 3, 3);
  const i32 width = static_cast<i32>(picture.width), height = static_cast<i32>(picture.height);
  u64 wrong = 0;
  for (i32 y = 0; y < rect.height; ++y) {
    for (i32 x = 0; x < rect.width; ++x) {
      // Takes the source pixel that the place falls on, rounded down. With 480 source pixels on
      // 1653, the last place, 1652, gives 479, so the picture's edge is not overrun.
      const u8* expected = pixel_at(picture, x * width / rect.width, y * height / rect.height);
      wrong += !std::equal(expected, expected + 3, pixel_at(frame, rect.x + x, rect.y + y));
    }
  }
  return wrong;
}

// Needs menu_frame_ from places. The rounding is that of darkened whatever the renderer is, since
// the frames handed in come from composed and not from the window.
u64 MatchPictureCheck::not_darkened(const Surface& frame, const Rect& rect) const {
  auto colour = behind_dialog;
  apply_gamma_rgb(runtime_, colour.data(), 1, 3);
  u64 wrong = 0;
  for (i32 y = rect.y; y < rect.y + rect.height; ++y) {
    for (i32 x = rect.x; x < rect.x + rect.width; ++x) {
      const u8 *before = pixel_at(menu_frame_, x, y), *now = pixel_at(frame, x, y);
      for (std::size_t c = 0; c < 3; ++c) {
        if (now[c] == darkened(before[c], colour[c])) continue;
        ++wrong;
        // A pixel counts once, however many of its channels are wrong.
        break;
      }
    }
  }
  return wrong;
}

void MatchPictureCheck::places() {
  const i32 side = layout().side_width;
  driver_.require(layout().canvas_width == size_.width && layout().canvas_height == size_.height,
                  "the match canvas is not the window's size");
  driver_.require(within(button, {0, 0, side, layout().frame_height}), "the ZQ button leaves the side column");
  driver_.require(within(dialog, {side, 0, size_.width - side, size_.height}),
                  "the dialog leaves the area right of the column");
  point(SDL_EVENT_MOUSE_MOTION, {size_.width - 1, size_.height - 1});
  // One differing pixel is enough here: the place must not look like the button while no menu is
  // open.
  driver_.require(differing(composed(), face(ButtonLook::rest), button), "the ZQ button shows in play");
  // Presses where the button would be. Its place exists in the layout during play too, so a press
  // there could be taken for a click on it.
  click_check_point(runtime_, button_centre());
  driver_.require(!driver_.is_open(), "a press in play opened the dialog");
  show_match_pause_menu(runtime_);
  driver_.require(match_menu_shown(runtime_), "the in-game menu's column does not show");
  require_under_resume(driver_, layout(), driver_.where);
  check_other_windows(driver_);
  menu_frame_ = keep("menu", 2);
  if (const auto& base = runtime_.options.snapshot; !base.empty())
    write_ppm(step_snapshot(base, joined("match-menu-", size_.width, 'x', size_.height)), menu_frame_);
  // Passed with or without the snapshot above, so the numbers of the checkpoints stay the same.
  driver_.match_checkpoint(3);
}

void MatchPictureCheck::button_looks() {
  require_picture(menu_frame_, face(ButtonLook::rest), button, "the ZQ button");
  point(SDL_EVENT_MOUSE_MOTION, button_centre());
  require_picture(composed(), face(ButtonLook::hovered), button, "the hovered ZQ button");
  point(SDL_EVENT_MOUSE_BUTTON_DOWN, button_centre());
  driver_.require(!driver_.is_open(), "a press opened the dialog before its release");
  require_picture(composed(), face(ButtonLook::pressed), button, "the pressed ZQ button");
  // Read before the release that opens the dialog, so that any tick the game makes under the
  // dialog counts against it.
  tick_at_click_ = runtime_.match->world.game_tick;
  point(SDL_EVENT_MOUSE_BUTTON_UP, button_centre());
  driver_.require(driver_.is_open(), "a click on the ZQ button did not open the dialog");
  driver_.require(match_menu_shown(runtime_), "the in-game menu did not stay under the dialog");
  const settings::Locks& locks = driver_.dialog().locks;
  driver_.require(locks.path_search_lock == settings::Lock::during_a_game &&
                      locks.unit_limit_lock == settings::Lock::during_a_game &&
                      locks.shared_game_lock == settings::Lock::none,
                  "a game played alone does not lock Pathfinding cycles and Unit limit");
}

// Lets the program idle with the dialog open. The tick must still be that of the click, which
// shows that the game stands still and not just that it looks so.
void MatchPictureCheck::dialog_over_paused_game() {
  idle_over_settings(runtime_);
  driver_.require(runtime_.match->world.game_tick == tick_at_click_ && driver_.is_open(),
                  "the game ran on under the dialog");
  const Surface frame = keep("match", 4);
  require_picture(frame, dialog_face(), dialog, "the dialog");
  driver_.require_same(not_darkened(frame, button), "the darkened ZQ button");
  // A strip of the button's size right above it, which belongs to the menu. It shows that the
  // darkening reaches past the button.
  driver_.require(!not_darkened(frame, {button.x, button.y - button.height, button.width, button.height}),
                  "the in-game menu's column is not darkened under the dialog");
}

// Exact with SDL's own renderer. A graphics card rounds its blends in a way of its own.
void MatchPictureCheck::require_presented(const Surface& presented, const Surface& expected) const {
  constexpr i32 around_pointer = 64;
  const i32 rounding = exact_ ? 0 : 1;
  u64 wrong = 0;
  for (i32 y = 0; y < size_.height; ++y) {
    for (i32 x = 0; x < size_.width; ++x) {
      // Leaves out the corner where keep has put the pointer: in a window of 640 by 480, the
      // pixels from 576, 416 on.
      if (x >= size_.width - around_pointer && y >= size_.height - around_pointer) continue;
      i32 apart = 0;
      for (i32 c = 0; c < 3; ++c)
        apart = std::max(apart, std::abs(pixel_at(presented, x, y)[c] - pixel_at(expected, x, y)[c]));
      wrong += apart > rounding;
    }
  }
  // The pictures are written just for a failure, and before the verdict, so they exist when it is
  // told.
  if (!wrong) return;
  write_ppm(report_folder / "native-engine-settings-composed.ppm", expected);
  driver_.match_checkpoint(6);
  write_ppm(report_folder / "native-engine-settings-presented.ppm", presented);
  driver_.match_checkpoint(7);
  driver_.require(false, joined(wrong, " presented pixels differ from the composed frame"));
}

// Holds the presented frame against two references: the frame composed by the processor, and the
// captured backdrop with the settings laid over it here. The second checks the settings layer by
// itself, whatever the renderer does with the match below.
void MatchPictureCheck::presented_as_composed() {
  Surface presented, backdrop;
  {
    OutputLayers& layers = output_layers(runtime_);
    // Both captures point at local pictures and are put back at the end of the block, so no later
    // render writes into them.
    const base::ScopedValue whole{layers.capture_target, &presented};
    const base::ScopedValue below{layers.capture_under_settings, &backdrop};
    render(runtime_);
  }
  const bool pictured = !runtime_.options.snapshot.empty();
  if (pictured && size_.width == 640) write_layer_diagnostic(runtime_, presented);
  driver_.require(same_shape(presented, backdrop), "the settings layer has no complete native backdrop");
  // A further dialog would be in the presented frame but not in the reference, which adds just the
  // button, the darkening and the settings dialog.
  driver_.require(ui::frontend_dialogs::open_dialogs().size() == 1,  // the in-game menu
                  "another dialog overlays the settings layer reference");
  if (pictured) write_ppm(report_folder / "native-engine-settings-backdrop.ppm", backdrop);
  driver_.match_checkpoint(5);
  lay_settings_over(backdrop);
  Surface composed_frame = composed();
  driver_.require(same_shape(presented, composed_frame), "the presented frame is not the composed frame's size");
  // Compared with the processor's frame only under the software renderer. The comparison with the
  // backdrop below runs in both cases, with a difference of 1 allowed on other renderers.
  if (exact_) require_presented(presented, composed_frame);
  require_presented(presented, backdrop);
}

void MatchPictureCheck::tell_places() const {
  driver_.tell(joined("the in-game menu's ZQ button at ", button.x, ',', button.y, " and the dialog at ", dialog.x, ',',
                      dialog.y, driver_.where));
}

}  // namespace

void settings_check::over_a_match(SettingsDriver& driver) {
  Runtime& runtime = driver.runtime;
  const base::ScopedValue mod_dir{runtime.options.mod_dir, {}};
  // Turned off for the whole check, as the command line's lock would otherwise come before the
  // game's and the Mods page would give the wrong reason.
  const base::ScopedValue base_game{runtime.options.base_game, false};
  const FlatDrawing flat{runtime};  // in 3D the card puts the layers together
  std::filesystem::create_directories(report_folder);
  check_phone(driver);
  load(runtime, Screen::main_menu);
  for (const MapSize size : checked_window_sizes) {
    const base::ScopedValue where{driver.where, joined(" on the ", size.width, 'x', size.height, " window")};
    // The size comes first, then the match, then the check object, which reads the places from the
    // finished layout.
    driver.resize_window(size);
    start_benchmark_skirmish(runtime);
    MatchPictureCheck check{driver, size};
    check.places();
    check.button_looks();
    check.dialog_over_paused_game();
    check.presented_as_composed();
    // Goes on with the dialog that the check has left open and closes it together with the menu.
    // The shared game then opens its own.
    game_played_alone(driver);
    shared_game(driver);
    check.tell_places();
    leave_for_main_menu(runtime);
  }
  // The lock must end with the game, so Mods is looked at once more from the main menu, after the
  // last match has been left.
  driver.tap(settings_shortcut);
  driver.require(driver.is_open() && driver.dialog().locks.mod_lock == settings::Lock::none,
                 "Mods is locked on the main menu after a game");
  driver.tap({SDLK_ESCAPE});
  driver.require(!driver.is_open(), "Escape did not close the main menu's dialog");
  driver.resize_window({1920, 1080});
  driver.tell("the in-game menu");
}

}  // namespace zq::app
