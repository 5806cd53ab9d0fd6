// Health bars reach the window pixel for pixel in every tier, but not through the panel of statistics.
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/pacing/frame-stats-panel.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-pictures.h"
#include "base/scoped-value.h"
#include "checks/full-tier/full-check.h"
#include "ui/engine-settings/settings-keys.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using std::to_string;
using ui::hud::HealthBar;
using Tier = FullCheck::Tier;

// Bars laid out for a frame are held against the pixels of that same frame: first their size,
// trough and fill over a table of tiers and zooms, then whether the colour of full health comes
// through the panel of statistics. A case sets the tier and the zoom, takes a frame, and only then
// reads the list of bars, so that places and pixels belong together. Bar places are relative to
// the battlefield and are moved into the window before a pixel is looked up. The display flag for
// the bars is set before the first case and held over both groups.
constexpr u8 full_health = 10;  // colour of the interface

std::string name_of(Tier tier) { return std::string{ui::engine_settings::hardware_acceleration_text(tier)}; }

// The rect includes its right and bottom edges, hence the + 1: left 10 and right 44 make a width
// of 35. The area that comes out leaves its far edges out.
Area on_screen(const FullCheck& check, const Rect32& rect) {
  const Area field = check.field();
  return {field.x + rect.left, field.y + rect.top, rect.right - rect.left + 1, rect.bottom - rect.top + 1};
}

// Areas that merely touch do not overlap: one from x 0 with width 5 and one from x 5 fail at 5 < 0
// + 5.
bool overlap(const Area& a, const Area& b) {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

// The gamma is applied in place to the looked-up colour, because callers compare the answer with
// pixels of the window for equality, with no tolerance.
Pixel screen_colour(Runtime& runtime, u8 interface_colour) {
  Pixel colour = ui_colour_rgb(runtime, interface_colour);
  apply_gamma_rgb(runtime, colour.data(), 1, 3);
  return colour;
}

// A bar can be judged only if both its extreme corners are in the battlefield and neither the
// pointer nor another bar may cover it. Others are told apart by address, so the argument must be
// an element of the list itself: a copy would overlap its own original and never stand free.
bool stands_free(const FullCheck& check, const HealthBar& bar) {
  const Area place = on_screen(check, bar.outer), field = check.field();
  return field.contains(place.x, place.y) && field.contains(place.x + place.width - 1, place.y + place.height - 1) &&
         !overlap(place, pointer_square(check.runtime)) &&
         std::ranges::none_of(match_pictures(check.runtime).health_bars, [&](const HealthBar& other) {
           return &other != &bar && overlap(place, on_screen(check, other.outer));
         });
}

// Probes the four corners for the trough and one pixel diagonally inside the first for the fill. A
// bar of 35 by 5 at (100, 50) is probed at x 100 and 134 with y 50 and 54, and for its fill at
// (101, 51). Call it only for a bar that stands free, or the pixels may be something else's.
void expect_bar_shown(const FullCheck& check, const FramePicture& frame, const HealthBar& bar,
                      const std::string& label) {
  const Area place = on_screen(check, bar.outer);
  for (const i32 y : {place.y, place.y + place.height - 1})
    for (const i32 x : {place.x, place.x + place.width - 1})
      if (pixel_of(frame, x, y) != screen_colour(check.runtime, bar.background))
        fail_full_tier("a health bar's trough " + label + " is not drawn at " + to_string(x) + ", " + to_string(y));
  if (pixel_of(frame, place.x + 1, place.y + 1) != screen_colour(check.runtime, bar.fill))
    fail_full_tier("a health bar's fill " + label + " is not drawn");
}

// Width and height are those of the whole bar with its trough, in window pixels, not map pixels.
struct BarCase {
  Tier tier;
  f32 zoom;
  i32 width, height;
};

// The size is demanded of every bar laid out, even a covered one; the colours only of those that
// stand free. At least one must have been compared with the frame, or the case would pass having
// seen no pixel.
void check_bars(const FullCheck& check, const BarCase& wanted) {
  const std::string label = name_of(wanted.tier) + " at zoom " + zoom_text(wanted.zoom);
  check.set_acceleration(wanted.tier);
  check.set_zoom(wanted.zoom);
  const FramePicture frame = check.frame_in(wanted.tier);
  check.write_picture("health-bars-" + name_of(wanted.tier) + "-zoom-" + zoom_text(wanted.zoom), frame);
  const std::vector<HealthBar>& bars = match_pictures(check.runtime).health_bars;
  if (bars.empty()) fail_full_tier("the frame " + label + " drew no health bar");
  u32 held = 0;
  for (const HealthBar& bar : bars) {
    const Area place = on_screen(check, bar.outer);
    // Bottom minus top is one less than the number of inner rows, so height - 3 asks for one row
    // of trough above and one below: a bar 5 high must have a difference of 2, which is 3 rows of
    // fill, and a bar 3 high a difference of 0, which is one row.
    if (place.width != wanted.width || place.height != wanted.height ||
        bar.inner.bottom - bar.inner.top != place.height - 3) {
      fail_full_tier("a health bar " + label + " is " + to_string(place.width) + " by " + to_string(place.height) +
                     ", not " + to_string(wanted.width) + " by " + to_string(wanted.height));
    }
    if (!stands_free(check, bar)) continue;
    expect_bar_shown(check, frame, bar, label);
    ++held;
  }
  if (!held) fail_full_tier("no health bar " + label + " showed apart from the others");
  tell_render_tiers("health bars ", label, ": ", wanted.width, " by ", wanted.height, ", ", bars.size(), " laid out, ",
                    held, " held to the frame");
}

// Looks for a bar at full health whose middle can be brought to the panel's middle by a camera the
// map allows, and moves there. It only sets the camera, so the caller has to take another frame.
// False means that no bar qualified and the camera was left alone.
bool move_bar_under(const FullCheck& check, const Area& panel, i32 zoom) {
  Runtime& runtime = check.runtime;
  const MapSize map = shown_map_size(runtime), visible = visible_map_size(runtime);
  // The + 1 lets in the last camera position, since contains leaves out the far edge. A map
  // smaller than the view leaves just position 0.
  const Area cameras{0, 0, std::max(map.width - visible.width, 0) + 1, std::max(map.height - visible.height, 0) + 1};
  const MapPoint camera = view_camera(runtime);
  for (const HealthBar& bar : match_pictures(runtime).health_bars) {
    const Area fill = on_screen(check, bar.inner);
    // Moving the camera by one map pixel moves the bar by zoom window pixels the other way. With
    // the bar's middle at 400, the panel's at 200 and zoom 4, the camera goes 50 to the right and
    // the bar 200 to the left. The division drops a remainder of less than one map pixel.
    const MapPoint moved{camera.x + (fill.x + fill.width / 2 - panel.x - panel.width / 2) / zoom,
                         camera.y + (fill.y + fill.height / 2 - panel.y - panel.height / 2) / zoom};
    if (bar.fill != full_health || !cameras.contains(moved.x, moved.y)) continue;
    set_camera(runtime, moved);
    return true;
  }
  return false;
}

void check_stats_over_bars(const FullCheck& check, Tier tier) {
  constexpr i32 zoom = 4;
  const std::string label = name_of(tier);
  check.set_acceleration(tier);
  check.set_zoom(zoom);
  show_frame_stats(check.runtime, true);
  // Gives the bars and the panel their places, which the move below is measured from; the picture
  // itself is not needed.
  check.frame_in(tier);
  if (!move_bar_under(check, area_of_stats_panel(check, " " + label), zoom))
    fail_full_tier("no health bar at full health " + label + " can lie under the +stats panel");
  const FramePicture frame = check.frame_in(tier);
  check.write_picture("stats-over-health-bars-" + label, frame);
  // Asked anew, as the frame that is judged is the second one and not the one the camera was moved
  // by.
  const Area panel = area_of_stats_panel(check, " " + label);

  const Pixel colour = screen_colour(check.runtime, full_health);
  u64 under = 0, showing = 0;
  for (const HealthBar& bar : match_pictures(check.runtime).health_bars) {
    // Every bar at full health counts here, not just the one moved. A single pixel under the panel
    // with exactly the bar's colour is enough to fail, while no pixel under it at all fails too,
    // since then nothing was tested.
    check.each_judged(on_screen(check, bar.inner), [&](i32 x, i32 y) {
      if (bar.fill != full_health || !panel.contains(x, y)) return;
      ++under;
      showing += pixel_of(frame, x, y) == colour;
    });
  }
  // Hidden before the two tests below, which may throw, and before the next tier begins.
  show_frame_stats(check.runtime, false);
  tell_render_tiers("+stats over the health bars ", label, ": ", under,
                    " pixels of bars at full health under the panel, ", showing, " showing their colour");
  if (!under) fail_full_tier("no health bar " + label + " lay under the +stats panel");
  if (showing) fail_full_tier("health bars " + label + " show over the +stats panel");
}

}  // namespace

void check_health_bars(const FullCheck& check) {
  // From zoom 1 up the size stays 35 by 5. Below it the width shrinks to 29, 23, 15 and 13, and
  // the height is 3 from zoom 0.5 down.
  constexpr BarCase cases[] = {{Tier::off, 2, 35, 5},        {Tier::off, 1, 35, 5},      {Tier::off, 0.75f, 29, 5},
                               {Tier::off, 0.5f, 23, 3},     {Tier::basic, 2, 35, 5},    {Tier::basic, 1, 35, 5},
                               {Tier::basic, 0.75f, 29, 5},  {Tier::basic, 0.5f, 23, 3}, {Tier::full, 4, 35, 5},
                               {Tier::full, 1, 35, 5},       {Tier::full, 0.5f, 23, 3},  {Tier::full, 0.25f, 15, 3},
                               {Tier::full, 1.0f / 6, 13, 3}};
  // The flag is added to those already set, so the other display options stay as they are.
  u16& flags = check.view().display_flags;
  const base::ScopedValue shown{flags, static_cast<u16>(flags | display_option::damage_bars)};
  for (const BarCase& wanted : cases) check_bars(check, wanted);
  for (const Tier tier : {Tier::off, Tier::basic, Tier::full}) check_stats_over_bars(check, tier);
}

}  // namespace zq::app
