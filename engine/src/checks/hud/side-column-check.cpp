// Side column check: at every size of the window the commander's pages fit the column, and its tabs work.
#include <cstdio>
#include <set>
#include <stdexcept>

#include "app/drawing/scene/match-scene.h"
#include "app/match/hud/hud-strips.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/screens/frontend/screen-loading.h"
#include "checks/aspects/native-aspects.h"
#include "checks/hud/fixture-window.h"
#include "checks/hud/hud-check.h"
#include "checks/hud/hud-checks.h"
#include "ui/hud/orders/build-buttons.h"

namespace zq::app {
namespace {

constexpr MapSize window_sizes[] = {{640, 480},   {1024, 768},  {1280, 720},  {1920, 1080},
                                    {1920, 1200}, {2560, 1440}, {3840, 2160}, {5120, 2880}};
// Bounds the walk through the pages, in case they neither come round nor stop turning.
constexpr i32 most_side_pages = 16;

using Names = std::set<std::string>;

// Walks the commander's pages at each size and gathers two things: the build buttons that exist at
// all, and those that each size really shows. Comparing them at the end finds buttons that a size
// leaves out. Failures of the layout are collected, while a match that can't be set up throws.
struct SideColumnCheck : HudCheck {
  using HudCheck::HudCheck;
  std::string size{};  // that is being tried
  std::vector<std::string> failures{};
  Names seen{};                                        // build buttons, wherever they lie
  std::vector<std::pair<std::string, Names>> shown{};  // those within the column, for each size

  // Points and pixels differ on a display with scaling: at a factor of 2, 1280x720 points are
  // 2560x1440 pixels. Both are given, so that a refused size can be told from a scaled one.
  std::string window_sizes_text() const {
    MapSize points, pixels;
    SDL_GetWindowSize(runtime.sdl.window, &points.width, &points.height);
    SDL_GetWindowSizeInPixels(runtime.sdl.window, &pixels.width, &pixels.height);
    return "requested=" + size + " actual_points=" + size_text(points) + " actual_pixels=" + size_text(pixels);
  }

  void start_at(MapSize wanted) {
    size = size_text(wanted);
    if (runtime.match) leave_match(runtime);
    try {
      // The answer is not used here, because the size is compared below, once the skirmish has
      // laid the screen out again. Only an error from SDL ends the attempt at this point.
      resize(wanted);
    } catch (const std::exception& error) {
      // The parentheses make the right side a std::string first; two plain character pointers
      // could not be added.
      throw std::runtime_error(error.what() + ("; " + window_sizes_text()));
    }
    load(runtime, Screen::main_menu);
    start_skirmish();
    const std::string laid_out = size_text({runtime.layout.canvas_width, runtime.layout.canvas_height});
    const std::string sizing = window_sizes_text() + " layout=" + laid_out;
    std::printf("side column sizing: %s; native drawable/readback coverage, desktop may clip the window\n",
                sizing.c_str());
    require(laid_out == size, "could not size the match to " + size + "; " + sizing);
    // The column shows the pages of the selected unit, so the steps that follow need the commander
    // selected.
    require(click_unit(commander()), "did not select the commander on", size);
  }

  void show_page(i32 number) const {
    show_match_build_page(runtime, number);
    render_match_surface(runtime);
  }

  // Answers its build buttons that end within the column.
  std::vector<std::string> look_at_page(i32 number) {
    const SidePageScale scale = match_side_page_scale(hud_page(runtime), runtime.layout);
    // A page with more rows than there is room for is drawn squeezed from scale.y downwards, and
    // then its own end counts instead of the column's.
    const bool squeezed = scale.shown_rows > 0 && scale.shown_rows < scale.content_rows;
    const i32 end = squeezed ? scale.y + scale.shown_rows : match_hud_strips(runtime)[side_column_strip].source.height;
    std::vector<std::string> buttons;
    for (const auto& gadget : std::span{hud_gadgets(runtime)}.subspan(1)) {
      const auto& common = gadget.common;
      if (!common.active || common.width <= 0 || common.height <= 0) continue;
      const bool builds = (common.commonattribs & ui::hud::builds_unit) != 0;
      // Noted before the fit is tested, so a button that lies too low still counts as one that
      // exists and can be reported as lost.
      if (builds) seen.insert(common.name);
      const i32 bottom = common.ypos + common.height;
      // Rows above scale.y keep their place and those below shrink. With y 100 and 400 rows shown
      // in 300, a bottom of 500 is drawn at 100 + 400 * 300 / 400 = 400, which is just the end;
      // 504 comes to 403 and fails.
      const i32 drawn_to =
          squeezed && bottom > scale.y ? scale.y + (bottom - scale.y) * scale.shown_rows / scale.content_rows : bottom;
      if (drawn_to > end) {
        failures.push_back(size + " page " + std::to_string(number) + ": " + common.name + " ends at row " +
                           std::to_string(bottom) + ", below the column's " + std::to_string(end));
      } else if (builds) {
        buttons.push_back(common.name);
      }
    }
    snapshot("side-column-" + size + "-" + std::to_string(number) + ".ppm");
    capture_native_ui_aspects(runtime, "runtime_side_column_check-checkpoint-1");
    return buttons;
  }

  // Unlike look_at_page(), this tests neither the size of a button nor whether it ends within the
  // column, and it takes no picture.
  std::vector<std::string> build_buttons() const {
    std::vector<std::string> buttons;
    for (const auto& gadget : hud_gadgets(runtime)) {
      if (gadget.common.active && (gadget.common.commonattribs & ui::hud::builds_unit))
        buttons.push_back(gadget.common.name);
    }
    return buttons;
  }

  // Until the first page comes again, or the pages turn no more.
  void walk_pages() {
    // The reference stays good because nothing is added to `shown` during the walk.
    Names& at_this_size = shown.emplace_back(size, Names{}).second;
    std::vector<std::string> first;
    show_page(1);
    for (i32 number = 0; number < most_side_pages; ++number) {
      const std::vector<std::string> buttons = look_at_page(number);
      if (number == 0) first = buttons;
      // The pages have come round. With three pages the walk looks at 1, 2, 3 and 1 again, and
      // ends there; asking for page 1 alone would not do if its buttons had changed.
      if (number > 0 && page().build_page == 1 && buttons == first) return;
      at_this_size.insert(buttons.begin(), buttons.end());
      const i32 before = page().build_page;
      const std::string file = page().file;
      show_page(before + 1);
      // Asking for the next page changed neither its number, its file nor its buttons, so there
      // are no more. The first round is left out, and a single page that stays put is caught by
      // the test above in the second.
      if (number > 0 && page().build_page == before && page().file == file && build_buttons() == buttons) return;
    }
  }

  void click_below_column() {
    show_page(1);
    const HudStrips strips = match_hud_strips(runtime);
    // The page strip counts as the lowest part only when it has a height; otherwise the column
    // itself does. Where that reaches the bottom of the canvas, there is nothing below to click.
    const auto& lowest = strips[strips[side_page_strip].canvas.height > 0 ? side_page_strip : side_column_strip].canvas;
    const i32 bottom = lowest.y + lowest.height;
    if (bottom >= runtime.layout.canvas_height) return;
    // An armed command left from before would look like the work of this click; the reset at the
    // end keeps one that the click did arm from the steps that follow.
    reset_match_command(runtime);
    // Halfway between the column's end and the canvas's: with 480 and 720 the click lands at row
    // 600.
    click({runtime.layout.side_width / 2, (runtime.layout.canvas_height + bottom) / 2});
    const CommandState& command = command_state(runtime);
    if (command.build_type != 0 || armed_command(runtime) == OrderCommand::build_site) {
      failures.push_back(size + ": a click under the side column armed a build of type " +
                         std::to_string(command.build_type));
    }
    reset_match_command(runtime);
  }

  void try_tabs() {
    show_match_orders_page(runtime);
    snapshot("side-column-" + size + "-orders.ppm");
    capture_native_ui_aspects(runtime, "runtime_side_column_check-checkpoint-1");
    show_page(1);
    const auto orders = shown_gadget_ending("ORDERS");
    // A page without an ORDERS tab has nothing to try and is no failure, but once ORDERS has led
    // to the general page, a way back is required.
    if (!orders) return;
    click(hud_gadget_centre(runtime, *orders));
    if (page().build_page != 0) return failures.push_back(size + ": ORDERS did not open the general page");
    // Looked up after the click, since the general page has gadgets of its own and an index from
    // the build page would not fit them.
    const auto build = shown_gadget_ending("BUILD");
    if (!build) return failures.push_back(size + ": the general page has no BUILD tab");
    click(hud_gadget_centre(runtime, *build));
    if (page().build_page != 1) failures.push_back(size + ": BUILD did not come back to the first page");
  }

  // Has to run after the last size, because `seen` grows with each one: a button met at a single
  // size is expected at all the others.
  void look_for_lost_buttons() {
    for (const auto& [at_size, names] : shown) {
      for (const std::string& name : seen)
        if (!names.contains(name)) failures.push_back(at_size + ": " + name + " is on no build page the column shows");
    }
  }
};

}  // namespace

void check_side_column_at(Runtime& runtime, std::span<const MapSize> sizes) {
  SideColumnCheck check{runtime, "side column check"};
  // Lifts the limits that could keep the window from the listed sizes. If a step below throws, its
  // destructor puts the window back.
  NativeFixtureWindow window{runtime.sdl.window, "side column check"};
  for (const MapSize size : sizes) {
    check.start_at(size);
    check.walk_pages();
    check.click_below_column();
    check.try_tabs();
  }
  check.look_for_lost_buttons();
  if (runtime.match) leave_match(runtime);
  // Restored by hand, so that a window that doesn't come back fails the check; the destructor
  // could only print it.
  window.restore();
  for (const std::string& line : check.failures) std::fprintf(stderr, "side column check: %s\n", line.c_str());
  check.require(check.failures.empty(), std::to_string(check.failures.size()) + " failure(s)");
  check.say("passed on " + std::to_string(sizes.size()) + " window sizes");
}

void check_side_column(Runtime& runtime) { check_side_column_at(runtime, window_sizes); }

}  // namespace zq::app
