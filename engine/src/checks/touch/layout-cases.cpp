// Where the touch controls lie, and that the game's own panels keep out of their way.
#include <algorithm>

#include "app/controls/touch/made-input.h"
#include "app/match/battle-panels/board-paint.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/match-clock.h"
#include "app/match/megamap/megamap.h"
#include "app/match/view/commander-placement.h"
#include "app/match/view/radar.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/settings/settings-state.h"
#include "base/scoped-value.h"
#include "checks/touch/touch-run.h"
#include "sim/match-runtime/land/placement.h"
#include "ui/battle-panels/kill-board.h"
#include "ui/touch/hud-texts.h"
#include "view/messages.h"

namespace zq::app::controls_check {
namespace {

using namespace touch_hud;
using Phase = sim::match_runtime::Match::CommanderPlacement;

bool shows_minimap(const ui::display_layout::PlacedRegion& region) {
  return region.kind == ui::display_layout::RegionKind::radar;
}

// Counts down from region_count and reads at i - 1, so the unsigned index never goes below zero.
// With no match it ends in fail, after which there is no value to return.
Rect minimap_region(const TouchRun& run) {  // the last, which is drawn over the others
  const auto& layout = run.runtime.layout;
  for (std::size_t i = layout.region_count; i > 0; --i) {
    if (shows_minimap(layout.regions[i - 1])) return layout.regions[i - 1].canvas;
  }
  fail("no placed region shows the minimap", lane::phone);
}

// Around the pixels that `change` changes, without those that change by themselves.
Rect changed_box(TouchRun& run, const std::function<void()>& change) {
  // Holds the frontend's clock at its present tick, so that what it animates does not differ
  // between the pictures.
  const base::ScopedValue held{frontend_view(run.runtime).held_clock, std::optional{frontend_tick(run.runtime)}};
  // Two pictures are taken before the change. A value that differs between them changes by itself,
  // and the loop leaves it out.
  const auto earlier = run.picture(), before = run.picture();
  change();
  const auto after = run.picture();
  // Starting values that the first changed pixel replaces on both sides. If high.x is still -1 at
  // the end, nothing changed and the box is empty.
  Point low{INT32_MAX, INT32_MAX}, high{-1, -1};
  // Pictures of different sizes cannot be compared value by value, so the loop is then skipped and
  // the result is an empty box.
  for (std::size_t i = 0; after.pixels.size() == before.pixels.size() && i < after.pixels.size(); ++i) {
    if (after.pixels[i] == before.pixels[i] || earlier.pixels[i] != before.pixels[i]) continue;
    // Each pixel takes three values, so i / 3 is the pixel's number. In a picture 100 wide, i 613
    // is pixel 204, at x 4 and y 2.
    const Point at{static_cast<i32>(i / 3 % after.width), static_cast<i32>(i / 3 / after.width)};
    low = {std::min(low.x, at.x), std::min(low.y, at.y)};
    high = {std::max(high.x, at.x), std::max(high.y, at.y)};
  }
  // The corners are inclusive, hence the added 1: columns 10 to 19 make a width of 10.
  return high.x < 0 ? Rect{} : Rect{low.x, low.y, high.x - low.x + 1, high.y - low.y + 1};
}

// Sets the least size that counts as a line of text, 24 by 6 canvas pixels, so a few stray pixels
// or an empty box fail here. It hands the box back so that callers can go on to check its place.
Rect line_of_text(const Rect& box, const std::string& what, const std::string& guess = {}) {
  expect(box.width >= 24 && box.height >= 6,
         what + " drew no line of text on the canvas (changed " + rect_text(box) + guess + ")", lane::fullbleed);
  return box;
}

// It has to end above `end`.
void check_chat_line(TouchRun& run, i32 end, const std::string& place) {
  // The line has to be closed first, or the pictures before the change would already contain it
  // and the difference would miss it.
  close_chat_line(run.runtime);
  const Rect box = changed_box(run, [&run] {
    open_chat_line(run.runtime);
    run.runtime.chat.make().text = "TOUCH CONTROLS CHECK";
  });
  close_chat_line(run.runtime);
  const Rect area = overlay_area(run.runtime);
  line_of_text(box, "the chat line", run.phone ? "; placed below the screen?" : "");
  // One pixel of play is allowed around the area, but none at the lower limit that the caller
  // gives.
  expect(holds(grown(area, 1), box) && bottom(box) <= end,
         "the chat line " + rect_text(box) + " is not drawn inside overlay_area " + rect_text(area) + place,
         lane::fullbleed);
}

Rect message_box(TouchRun& run) {
  // Older messages are removed before the first picture, so that the measured box is that of the
  // posted one.
  sim::messages::clear_messages(*run.runtime.view);
  return line_of_text(
      changed_box(
          run, [&run] { post_match_message(run.runtime, "Touch controls check", sim::messages::aside, 0, no_player); }),
      "a posted message");
}

SDL_Event press_at(FramePoint at, u32 type = SDL_EVENT_MOUSE_BUTTON_DOWN) {
  return made_mouse_event(type, 0, at, SDL_BUTTON_LEFT, 1);
}

// Where a player finds it, in the picture that the interface was drawn for.
FramePoint done_button(const ui::display_layout::MatchLayout& layout, const Rect& area) {
  const FramePoint corner = frame_point({area.x, area.y});
  // In this mode the button lies at a fixed offset from the area's corner, enlarged with the
  // interface: 260, 108 at scale 2 is 520, 216 canvas pixels away.
  if (layout.placed || layout.region_count > 0)
    return corner + frame_point({260, 108}) * static_cast<f32>(layout.scale);
  // Otherwise the point is mapped to the canvas first. The side panel's width and the top bar's
  // height are then taken off, because the result is added to the area's corner and not to the
  // canvas's origin.
  const auto at = source_to_canvas(layout, 388, 140);
  return corner + frame_point({at.x - layout.side_width, at.y - layout.top_bar_height});
}

// Takes the placement through its phases in order, from placing by way of placed to none. Each
// step needs the one before it, and the commander is put back where it stood before Done is
// tapped.
void check_commander_placement(TouchRun& run, const Rect& area, FramePoint control) {
  auto& match = run.match();
  // Stays paused until Done has been checked. The pause is lifted just before the simulation step
  // that must close the placing.
  run.paused() = true;
  const Rect box = changed_box(run, [&match] { begin_commander_placement(match); });
  run.require(match.commander_placement == Phase::placing, "the commander placement did not open");
  expect(!empty(box) && holds(grown(area, 1), box),
         "the commander placement's prompt and Done " + rect_text(box) + " are not drawn inside overlay_area " +
             rect_text(area),
         lane::fullbleed);
  // The handler is called directly with a press on a control and has to answer false, which leaves
  // the press to the control.
  expect(!commander_placement_pointer(run.runtime, press_at(control), control.x, control.y),
         "the commander placement took a press on a touch control", lane::fullbleed);

  // A reference, so the comparison after the tap reads the commander's new position.
  const Unit& commander = match.world.units[run.commander];
  // The shift drops the 16 fraction bits of the world position: 5.5 is stored as 0x58000 and gives
  // 5. The map's y is the world's z.
  const MapPoint home{commander.x >> 16, commander.z >> 16};
  const FramePoint point = run.open_ground(frame_point({area.x + area.width / 4, area.y + area.height * 3 / 4}));
  const FixedVec3 wanted = run.ground_under(point, "the test point has no ground");
  run.tap(point);
  // Compares whole map pixels, so a difference in the fraction alone does not fail.
  expect(commander.x >> 16 == wanted.x >> 16 && commander.z >> 16 == wanted.z >> 16,
         "a tap in the overlays' area did not move the commander to the point under it", lane::fullbleed);
  place_commander(match, home.x, home.y);

  run.tap(done_button(run.runtime.layout, area));
  expect(match.commander_placement == Phase::placed, "a tap on Done did not end the placing", lane::fullbleed);
  run.paused() = false;
  step_match_simulation(run.runtime);
  run.require(match.commander_placement == Phase::none, "the running game did not close the placing");
}

// Opens the megamap, gathers its rectangle and its answers to three mouse events, closes it and
// only then judges them, so the megamap is already shut when a check fails. If the option is off,
// it leaves a note and checks nothing.
void check_megamap(TouchRun& run, const Rect& area, FramePoint control) {
  Runtime& runtime = run.runtime;
  const base::ScopedValue no_wheel_zoom{engine_settings_state(runtime).settings.wheel_zoom, false};
  if (!megamap_on(runtime)) return run.notes.push_back("18d: ui.megamap is off, so its placement was not checked");
  set_megamap_open(runtime, true);
  // The picture itself is not used; drawing it comes before the layout is read, so that the layout
  // belongs to the megamap just opened.
  run.picture();
  const auto& shown = runtime.megamap.make().layout;
  const MapPoint corner = battlefield_corner(runtime.layout);
  // The megamap's layout counts from the battlefield's corner, so the corner is added to compare
  // it with canvas rectangles.
  const Rect map{corner.x + shown.x, corner.y + shown.y, shown.width, shown.height};
  const FramePoint inside = centre_of(area);
  const bool took_control = megamap_pointer(runtime, press_at(control), control.x, control.y);
  const bool took_area = megamap_pointer(runtime, press_at(inside), inside.x, inside.y);
  // Gives the press in the area its release, so that no button is left held when the megamap
  // closes.
  megamap_pointer(runtime, press_at(inside, SDL_EVENT_MOUSE_BUTTON_UP), inside.x, inside.y);
  set_megamap_open(runtime, false);
  expect(!empty(map) && holds(area, map),
         "the megamap's map " + rect_text(map) + " is not inside overlay_area " + rect_text(area), lane::fullbleed);
  expect(!took_control, "the megamap took a press on a touch control", lane::fullbleed);
  expect(took_area, "the megamap did not take a press in its area", lane::fullbleed);
  run.notes.push_back("18d: the megamap's map " + rect_text(map) + " lies in overlay_area " + rect_text(area));
}

}  // namespace

void case_phone_start_zoom(TouchRun& run) {
  expect(std::abs(run.start_zoom - 1.25f) < 0.001f, "the phone match did not start at zoom 1.25 (touch_match_started)");
}

void case_phone_layout(TouchRun& run) {
  const auto& layout = run.runtime.layout;
  expect(layout.placed, "the phone window is not laid out full-bleed (placed mode)", lane::phone);
  // With no side panel and no bars, nothing is taken from the canvas, which leaves the battlefield
  // the whole of it.
  expect(layout.side_width == 0 && layout.top_bar_height == 0 && layout.bottom_bar_height == 0,
         "the phone's battlefield is not the whole canvas", lane::phone);
  expect(layout.region_count > 0, "the phone layout has no placed regions", lane::phone);
  const Rect region = minimap_region(run), picture = run.runtime.radar.make().canvas;
  expect(!empty(picture) && holds(grown(region, 1), picture),
         "the minimap's picture " + rect_text(picture) + " lies outside its region " + rect_text(region), lane::phone);
  // Only an overlap is asked for, not equal rectangles, since the region and the controls' frame
  // are two separate records of the same place.
  expect(overlap(run.frame().minimap, region), "the minimap region is not where the controls' frame puts the minimap",
         lane::phone);
}

void case_phone_safe_area(TouchRun& run) {
  run.impose_safe_area();
  const auto& layout = run.runtime.layout;
  // Rounds points to whole canvas pixels, 59 points at density 3 being 177. The expected insets
  // and the safe rectangle both use it, so they cannot differ by rounding.
  const auto pixels = [&layout](i32 points) { return static_cast<i32>(std::lround(points * layout.density)); };
  expect(layout.insets == ui::display_layout::Insets{pixels(59), 0, pixels(59), pixels(21)},
         "match_layout_.safe is not the safe area's insets in canvas pixels", lane::phone);
  // Both side insets come off the width but just the lower one off the height: at density 1 a
  // canvas of 800 by 400 leaves 682 by 379, starting at x 59.
  const Rect safe{pixels(59), 0, layout.canvas_width - 2 * pixels(59), layout.canvas_height - pixels(21)};
  for (const ControlRect& control : run.frame().all()) {
    expect(holds(safe, control.rect),
           "a control at " + rect_text(control.rect) + " lies outside the safe area " + rect_text(safe),
           lane::touch_ui);
  }
  for (std::size_t i = 0; i < layout.region_count; ++i) {
    const Rect& region = layout.regions[i].canvas;
    expect(holds(safe, region), "a placed region at " + rect_text(region) + " lies outside the safe area", lane::phone);
    // 67 points is the side inset of 59 and 8 more. One pixel of play is allowed because the two
    // parts may be rounded separately.
    expect(!shows_minimap(layout.regions[i]) || std::abs(region.x - pixels(67)) <= 1,
           "the minimap region does not start at 67 pt but at x " + std::to_string(region.x), lane::phone);
  }
  // Called for its failure alone: the loop above would pass unnoticed if no region showed the
  // minimap.
  minimap_region(run);
  run.snapshot("touch-phone-safe.ppm");
}

void case_phone_left_handed(TouchRun& run) {
  run.set_touch_settings({}, {}, true);
  run.step(16, 2);
  // Both checks compare the left edge with the middle, so the whole minimap has to lie in the
  // right half.
  const i32 half = run.runtime.layout.canvas_width / 2;
  expect(run.frame().minimap.x > half, "the left-handed layout keeps the minimap on the left", lane::touch_ui);
  expect(minimap_region(run).x > half, "the left-handed minimap region stays on the left", lane::phone);
}

void case_tablet_layout(TouchRun& run) {
  using enum Control;
  const auto& layout = run.runtime.layout;
  expect(!layout.placed && layout.region_count == 0, "a tablet window was laid out in the phone's placed mode",
         lane::phone);
  expect(std::abs(run.start_zoom - 1) < 0.001f, "a tablet match did not start at the default zoom");
  for (const Control kind : {queue, add, clear, store, select, pause, centre, info, menu}) {
    // Made before the control is looked up, so that the failure can name a control that is
    // missing.
    const std::string label{control_label(kind, 0, run.hud())};
    const ControlRect* control = run.frame().find(kind);
    expect(control, "the tablet layout has no " + label, lane::touch_ui);
    expect(holds({0, 0, layout.canvas_width, layout.canvas_height}, control->rect),
           label + " lies off the canvas at " + rect_text(control->rect), lane::touch_ui);
  }
}

void case_overlay_area(TouchRun& run) {
  const MapPoint corner = battlefield_corner(run.runtime.layout);
  const MapSize size = battlefield_size(run.runtime.layout);
  const Rect area = overlay_area(run.runtime), field{corner.x, corner.y, size.width, size.height};
  expect(!empty(area) && holds(field, area),
         "overlay_area " + rect_text(area) + " does not lie inside the battlefield " + rect_text(field),
         lane::touch_ui);
  // Panels are placed inside this area, so a control that overlapped it could be covered by one of
  // them.
  for (const ControlRect& control : run.frame().all()) {
    expect(!overlap(area, control.rect),
           "overlay_area " + rect_text(area) + " overlaps a control at " + rect_text(control.rect), lane::touch_ui);
  }
}

void case_chat_line(TouchRun& run) {
  // Begins at the area's lower edge and moves up to the top of SELECT or STORE, whichever is
  // higher: an edge of 700 and a SELECT at y 650 give 650. Without either control the area's edge
  // remains the limit.
  i32 group_bar = bottom(overlay_area(run.runtime));
  for (const ControlRect& one : run.frame().all()) {
    if (one.control == Control::select || one.control == Control::store) group_bar = std::min(group_bar, one.rect.y);
  }
  check_chat_line(run, group_bar, " above the group bar");
}

void case_phone_chat_line(TouchRun& run) {
  run.tap(Control::menu, "MENU");
  expect(run.hud().sheet == Sheet::phone_menu, "MENU did not open the phone's menu");
  run.tap(Control::menu_item, "the phone menu's Chat", 3);
  expect(chat_open(run.runtime), "the phone menu's Chat opened no chat line");
  // Opening it from the menu has proved that route. The line is closed again because
  // check_chat_line opens its own with a known text.
  close_chat_line(run.runtime);
  run.step(16, 2);
  check_chat_line(run, run.runtime.layout.canvas_height, "");
}

void case_message_log(TouchRun& run) {
  const Rect area = overlay_area(run.runtime), box = message_box(run);
  // Only the line's upper left corner has to be inside; a long line may run past the area's right
  // edge.
  expect(contains(grown(area, 1), {box.x, box.y}) && box.x < right(area) && box.y < bottom(area),
         "the message log's line " + rect_text(box) + " does not start inside overlay_area " + rect_text(area),
         lane::fullbleed);
}

void case_phone_message_log(TouchRun& run) {
  using enum Control;
  // Becomes the right edge of whatever reaches furthest in the left column, beginning with the
  // minimap. Controls that the frame does not have now are passed over.
  i32 column = right(run.frame().minimap);
  for (const Control kind : {queue, add, clear, select, build, zoom_out, zoom_in}) {
    if (const ControlRect* control = run.frame().find(kind)) column = std::max(column, right(control->rect));
  }
  const Rect box = message_box(run);
  expect(box.x >= column && box.y >= bottom(run.frame().hint),
         "the message log's line " + rect_text(box) + " is not right of the left column and under the status pill",
         lane::fullbleed);
}

void case_phone_kill_board(TouchRun& run) {
  run.begin_with(run.commander);
  // Starting values for a minimum and a maximum: the rail's left edge and the lower edge of PAUSE
  // and MENU. If rail is never lowered there is no rail to compare with, which is checked first.
  i32 rail = INT32_MAX, buttons = 0;
  for (const auto& [control, item, rect] : run.frame().all()) {
    if (control == Control::rail_order || control == Control::more) rail = std::min(rail, rect.x);
    if (control == Control::pause || control == Control::menu) buttons = std::max(buttons, bottom(rect));
  }
  expect(rail != INT32_MAX, "the commander's rail is empty");
  const i32 rows = static_cast<i32>(ui::hud::kill_board_rows(run.match().world).size());
  // The board's corners are given in its own coordinates and turned into canvas points. Its height
  // grows by 40 for each row: 3 rows end at 167 and 4 rows at 207.
  const CanvasPoint from = board_canvas(run.runtime, 515, 32), to = board_canvas(run.runtime, 640, 40 * rows + 47);
  expect(to.x <= rail && from.y >= buttons,
         "the kill board " + rect_text({from.x, from.y, to.x - from.x, to.y - from.y}) +
             " is not left of the rail and under PAUSE and MENU",
         lane::fullbleed);
}

void case_placement_and_megamap(TouchRun& run) {
  expect(run.frame().count > 0, "the touch frame has no controls", lane::touch_ui);
  // The first control stands for the others: both overlays are given a press at its centre and
  // must leave it alone.
  const FramePoint control = centre_of(run.frame().controls[0].rect);
  check_commander_placement(run, overlay_area(run.runtime), control);
  run.step();
  // The area is asked for again, since the placement has been opened and closed and a step has run
  // in between.
  check_megamap(run, overlay_area(run.runtime), control);
}

}  // namespace zq::app::controls_check
