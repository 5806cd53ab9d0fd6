// The checks of what the console shows to developers: the line of the debug keys, contours, profile bars.
#include <algorithm>

#include "app/core/options/options.h"
#include "app/match/console/console-lines.h"
#include "app/match/console/match-options.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/view/camera/match-camera.h"
#include "base/measures.h"
#include "checks/console/console-checks.h"
#include "checks/console/console-driver.h"
#include "present/world/debug-grid.h"
#include "sim/rules/sight/visibility-state.h"
#include "ui/display-layout/layout-mapping.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using namespace ui::console;
using Picture = ConsoleDriver::Picture;

// Types developer commands into a running match, redraws, and judges the result by comparing
// pictures pixel by pixel. The two functions at the end are the entry points; each builds a
// ConsoleDriver, through which the helpers enter commands, redraw and report failures. Most
// helpers take a plain picture first, switch something on, compare, and switch it off again, so
// the order of redraws and commands matters. Camera, match flags, clock option and crash hook are
// shared with the match and are put back after use.
std::string describe(const PictureChange& change) {
  const Rect32& box = change.box;
  return joined(change.count, " pixels in (", box.left, ", ", box.top, ")-(", box.right, ", ", box.bottom, ")");
}

// Narrows each_change to the battlefield, so that changes in the panels around it do not count.
// The right and bottom edges are exclusive: with corner.x 128 and width 512, x runs from 128 to
// 639.
void each_battlefield_change(Runtime& runtime, const Picture& a, const Picture& b,
                             const std::function<void(i32, i32)>& visit) {
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize size = battlefield_size(runtime.layout);
  ConsoleDriver::each_change(a, b, [&](i32 x, i32 y) {
    if (x >= corner.x && x < corner.x + size.width && y >= corner.y && y < corner.y + size.height) visit(x, y);
  });
}

// Draws a new frame to compare, so it judges the state left by the last command and not an older
// picture.
bool battlefield_is(const ConsoleDriver& check, const Picture& wanted) {
  bool same = true;
  each_battlefield_change(check.runtime, wanted, check.redraw(), [&](i32, i32) { same = false; });
  return same;
}

// Level ground has no contour lines.
void look_at_steepest_slope(const ConsoleDriver& check) {
  const World& world = check.world;
  // The last 16 rows of cells are left out of the search, so the map must be taller than that.
  const std::span plots{world.plots, static_cast<std::size_t>(world.width_cells * (world.height_cells - 16))};
  const auto steepest =
      std::ranges::max_element(plots, {}, [](const MapPlot& at) { return at.max_height - at.min_height; });
  // The plots lie row by row: on a map 100 cells wide, place 250 is column 50 of row 2. Half the
  // visible size is then taken off to bring that plot to the middle of the view.
  const auto place = static_cast<i32>(steepest - plots.begin());
  const MapSize view = visible_map_size(check.runtime);
  set_camera(check.runtime, {place % world.width_cells * plot_size - view.width / 2,
                             place / world.width_cells * plot_size - view.height / 2});
}

void check_contours(const ConsoleDriver& check) {
  // Must be drawn before the command, as both the lines and their removal are measured against it.
  const Picture plain = check.redraw();
  check.enter("+contour 3");
  // The argument sets both values: 3 gives a spacing of 3 * 256 = 768 and a phase of a quarter of
  // that, 192.
  const ConsoleDisplays& shown = console_displays(check.runtime);
  check.require(shown.contour_interval == 768 && shown.contour_phase == 192,
                "+contour 3 did not set spacing 768 and phase 192");
  const Picture lined = check.redraw();
  u64 changed = 0, of_ramp = 0;
  each_battlefield_change(check.runtime, plain, lined, [&](i32 x, i32 y) {
    ++changed;
    of_ramp += std::ranges::any_of(present::world_renderer::contour_ramp, [&](u8 colour) {
      return hud_rgb(check.runtime, game_colour(colour)) == check.pixel(lined, x, y);
    });
  });
  // At least half of the changed pixels must have a colour of the ramp, so of 100 changed ones 50
  // are enough. The first condition is needed because 0 of 0 would pass the second.
  check.require(of_ramp > 0 && of_ramp * 2 >= changed, "+contour drew ", of_ramp, " ramp pixels of ", changed,
                " changed");
  check.enter("+contour 0");
  check.require(battlefield_is(check, plain), "+contour 0 left lines on the battlefield");
}

// Tries the command without and with the passphrase, then feeds made-up times to the panel, so
// that the length and colour of the bars are known beforehand.
void check_profile_bars(const ConsoleDriver& check) {
  Runtime& runtime = check.runtime;
  const Picture plain = check.redraw();
  // A reference, so each test below reads the switch as the last command left it.
  const bool& shown = console_displays(runtime).profile_bars;
  check.set_passphrase(false);
  check.enter("+profile");
  check.require(!shown, "+profile ran without the passphrase");
  check.set_passphrase(true);
  check.enter("+profile");
  // The font is tested here because its height is read through the pointer further down.
  check.require(shown && match_label_font(runtime), "+profile did not turn the bars on");

  // The nine sums add up to 100, the total set below, and differ enough to tell a misplaced bar.
  // The 0 covers a part that took no time.
  constexpr i32 sums[] = {10, 20, 5, 15, 0, 25, 5, 10, 10};
  std::ranges::copy(sums, check.view.profile_times.window);
  check.view.profile_times.window_total = 100;
  const Picture bars = check.redraw();
  // Takes a point in the coordinates of the source layout and finds its canvas pixel, so the
  // numbers below hold at other window sizes too.
  const auto shows = [&](i32 x, i32 y, i32 colour) {
    const auto at = source_to_canvas(runtime.layout, x, y);
    return check.pixel(bars, at.x, at.y) == hud_rgb(runtime, game_colour(static_cast<u8>(colour)));
  };
  const i32 height = match_label_font(runtime)->height;
  for (i32 bar = 0; bar < std::ssize(sums); ++bar) {
    // Bars grow leftwards from x 550, one font height apart, and the pixel at the far end is
    // tested. With a font 10 high, bar 1 has the sum 20 and is looked for at x 530, y 10 + 5 + 40
    // = 55, in colour 2. A sum of 0 has no pixel to look for.
    check.require(sums[bar] == 0 || shows(550 - sums[bar], height * bar + height / 2 + 40, bar + 1),
                  "+profile drew no bar in colour ", bar + 1);
  }
  check.require(shows(350, 38, 255), "+profile drew no frame in colour 0xFF");
  check.enter("+profile");
  check.require(!shown && battlefield_is(check, plain), "+profile did not take the bars away");
}

// Runs one tick between two window starts on the fixed clock, which makes its length a known 33.
// Both the total and slot 1 must be 33, so no time may go to another slot.
void check_tick_time(const ConsoleDriver& check) {
  const bool fixed = std::exchange(check.runtime.options.fixed_clock, true);
  begin_profile_window(check.runtime);
  check.tick();
  // The times read below are those of the window that ends here, so this call has to follow the
  // tick.
  begin_profile_window(check.runtime);
  check.runtime.options.fixed_clock = fixed;
  const ProfileTimes& times = check.view.profile_times;
  check.require(times.window[1] == 33 && times.window_total == 33, "a tick's time was not charged to the units");
}

// Swaps the host's crash hook for one that only writes down the number of the test, so the command
// can be run without a crash.
void check_crash_gate(const ConsoleDriver& check) {
  // A lambda passed as a plain function pointer cannot capture, so the record has to be static,
  // and is cleared because it outlives the call.
  static std::string reached;  // the host's own pointer is taken
  reached.clear();
  const auto crash = std::exchange(check.console.host.crash_test,
                                   [](void*, CrashTest test) { reached += std::to_string(static_cast<int>(test)); });
  check.require(crash, "DebugBreak has no crash hook");
  // With no match flags set the command must not reach the hook: a 3 recorded here would come
  // first in the result and fail the comparison.
  const u16 flags = std::exchange(check.view.match_flags, 0);
  check.enter("+debugbreak 3");
  check.view.match_flags = debug_keys_on;
  // Arguments 1 to 3 record their own number; the empty argument and 4 together may add just one
  // 0, which gives 1230.
  for (const char* argument : {" 1", " 2", " 3", "", " 4"}) check.enter("+debugbreak", argument);
  // Flags and hook go back before the result is judged, since a failed requirement throws.
  check.view.match_flags = flags;
  check.console.host.crash_test = crash;
  check.require(reached == "1230", "DebugBreak did not reach the crash tests as the game does");
}

}  // namespace

// Compares three frames that differ only in the match flags: without debug keys, with them, and
// with the info words added. The first pair shows where the line is drawn, the second that the
// info words change nothing outside the end of that line.
void check_debug_status_line(Runtime& runtime) {
  const ConsoleDriver check{runtime, "console check"};
  const auto with_flags = [&](u16 flags) {
    const u16 before = std::exchange(check.view.match_flags, flags);
    Picture picture = check.redraw();
    check.view.match_flags = before;
    return picture;
  };
  const Picture off = with_flags(0), on = with_flags(debug_keys_on), info = with_flags(debug_keys_on | info_words);

  const formats::fnt::Font& font = message_font(runtime);
  const auto start = source_to_canvas(runtime.layout, 131, debug_status_row(font));
  const i32 words = source_to_canvas(runtime.layout, 494, 0).x;
  // The canvas layer is chosen before the text scale is asked for, as the row's height is wanted
  // in canvas pixels.
  paint_on(runtime, PaintLayer::canvas);
  // With the row at y 400, a line height of 12 and scale 2 the line ends at 424; the tests allow
  // one pixel more on either side.
  const i32 end = start.y + line_height(font) * hud_text_scale(runtime);

  PictureChange line, mode;
  // Other parts of the frame may change with the debug keys, so only pixels on the line's own rows
  // are gathered.
  check.each_change(off, on, [&](i32 x, i32 y) {
    if (y >= start.y - 1 && y <= end + 1) line.add(x, y);
  });
  check.require(line.count > 39 && line.box.left >= start.x - 1, "the debug keys' line changed ", describe(line),
                " on its row from (", start.x, ", ", start.y, ") to y ", end);
  // Here nothing is filtered: a single pixel changed elsewhere widens the box and fails the test.
  check.each_change(on, info, [&](i32 x, i32 y) { mode.add(x, y); });
  check.require(
      mode.count > 0 && mode.box.top >= start.y - 1 && mode.box.bottom <= end + 1 && mode.box.left >= words - 1,
      "debug key 'i' changed ", describe(mode), ", not the debug keys' line's mode words from x ", words);
}

void check_console_debug_commands(Runtime& runtime) {
  const ConsoleDriver check{runtime, "console check"};
  using namespace sight_flag;
  // No fog lies on the lines.
  const u8 sight = std::exchange(check.world.sight_rules, check.world.sight_rules & altitude);
  // Kept because the contour check moves the camera to a slope; it is put back before the profile
  // bars are checked.
  const MapPoint camera = match_camera(runtime).position;
  look_at_steepest_slope(check);
  check_contours(check);
  set_camera(runtime, camera);
  check_profile_bars(check);
  check.world.sight_rules = sight & (mapping | line_of_sight | altitude);
  check_tick_time(check);
  check_crash_gate(check);
}

}  // namespace zq::app
