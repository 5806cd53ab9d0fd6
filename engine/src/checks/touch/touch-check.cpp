/*
 * Plays one skirmish with synthetic fingers, first saving pictures of the touch controls and then
 * running a table of named cases. One TouchRun carries the whole check: it starts the match,
 * learns whether the window counts as a phone, and is handed to each picture and case in turn.
 * That phone flag picks the pictures to take, the table of cases to run and the title of the
 * report, so it has to be set before any of them. Trouble while a picture's scene is set up
 * becomes a note on the run, and the check goes on to the next picture.
 */
#include "checks/touch/touch-check.h"

#include "app/match/console/chat-line.h"
#include "app/match/hud/match-messages.h"
#include "checks/touch/touch-run.h"
#include "view/messages.h"

namespace zq::app {
namespace {

using namespace controls_check;

// TouchCase is a function type, so run is a plain function pointer and the tables below can be
// constexpr.
struct NamedCase {
  const char* name;
  TouchCase* run;
};

// Cases run in the order of the table, which isn't that of their labels: P15 comes before P12. The
// entries without a P stand in the tablet's table too, so a change to one of those functions
// changes both runs.
constexpr NamedCase phone_cases[] = {{"P0 start zoom", case_phone_start_zoom},
                                     {"P1 phone layout", case_phone_layout},
                                     {"P11 safe area", case_phone_safe_area},
                                     {"P2 drag scrolls", case_phone_scroll},
                                     {"P3 hold box", case_phone_hold_box},
                                     {"P4 rail", case_phone_rail},
                                     {"P5 drawer factory", case_phone_drawer_factory},
                                     {"P6 drawer placement", case_phone_drawer_placement},
                                     {"P7 zoom buttons", case_phone_zoom},
                                     {"P8 controls keep taps", case_phone_no_reach},
                                     {"P9 MORE info", case_phone_more_info},
                                     {"P10 left-handed", case_phone_left_handed},
                                     {"P15 overlay area", case_overlay_area},
                                     {"P12 chat line", case_phone_chat_line},
                                     {"P13 message log", case_phone_message_log},
                                     {"P14 kill board", case_phone_kill_board},
                                     {"P16 placement and megamap", case_placement_and_megamap},
                                     {"13 ignored devices", case_ignored_devices},
                                     {"15 modifiers", case_modifiers},
                                     {"16 pause and lifecycle", case_pause_and_lifecycle},
                                     {"19 help", case_help_tips},
                                     {"20 groups", case_groups},
                                     {"21 SELECT menu", case_select_menu}};

// Some functions go by another label here: case_overlay_area is 18 here and P15 on the phone, and
// case_placement_and_megamap is 18d here and P16 there.
constexpr NamedCase tablet_cases[] = {{"0 tablet layout", case_tablet_layout},
                                      {"1 tap selects", case_tap_selects},
                                      {"1b double tap", case_double_tap},
                                      {"2 tap moves", case_tap_moves},
                                      {"3 box", case_box},
                                      {"4 hold box and scroll", case_hold_box_and_scroll},
                                      {"5 QUEUE", case_queue},
                                      {"6 factory", case_factory},
                                      {"7 two-finger tap", case_two_finger_clear},
                                      {"8 pinch and pan", case_pinch_and_pan},
                                      {"9 radial", case_radial},
                                      {"10 placement", case_placement},
                                      {"11 minimap", case_minimap},
                                      {"12 edges", case_edges},
                                      {"13 ignored devices", case_ignored_devices},
                                      {"14 Cmd keys", case_command_keys},
                                      {"15 modifiers", case_modifiers},
                                      {"16 pause and lifecycle", case_pause_and_lifecycle},
                                      {"17 same as the mouse", case_same_as_mouse},
                                      {"18 overlay area", case_overlay_area},
                                      {"18b chat line", case_chat_line},
                                      {"18c message log", case_message_log},
                                      {"18d placement and megamap", case_placement_and_megamap},
                                      {"19 help", case_help_tips},
                                      {"20 groups", case_groups},
                                      {"21 SELECT menu", case_select_menu}};

// A scene that can't be set is noted, and what there is of it is written all the same.
void take_picture(
    TouchRun& run, const std::string& file, u16 unit, const std::function<bool()>& set_scene = [] { return true; },
    const std::string& otherwise = {}) {
  // Each picture starts from a reset, so whatever the last scene opened, armed or imposed doesn't
  // show in the next. An exception from the reset, the selection or the scene is caught here, so
  // that one bad scene doesn't cost the later pictures and the cases.
  try {
    run.reset();
    run.begin_with(unit);
    // A scene can fall short in two ways: answering false notes the caller's own words, while
    // throwing skips the two steps and notes the exception's message.
    if (!set_scene()) run.notes.push_back(file + ": " + otherwise);
    run.step(16, 2);
  } catch (const std::exception& error) {
    run.notes.push_back(file + ": " + error.what());
  }
  // This stands outside the try, so an exception from the snapshot itself does leave the function
  // and ends the check.
  run.snapshot(file);
}

void take_pictures(TouchRun& run) {
  take_picture(run, run.phone ? "touch-phone.ppm" : "touch-tablet.ppm", run.commander);
  if (run.phone) {
    // impose_safe_area answers nothing, so the comma supplies the true that the scene must return.
    // The area stays imposed until the reset that begins the next picture.
    take_picture(run, "touch-phone-safe.ppm", run.commander, [&] { return run.impose_safe_area(), true; });
  }
  take_picture(
      run, "touch-radial.ppm", run.troopers[0],
      [&] {
        run.hold_release(run.ground_beside(run.troopers[0], 96, 0));
        return run.hud().radial_open;
      },
      "a hold released did not open the radial");
  take_picture(
      run, "touch-placement.ppm", run.commander,
      [&] {
        // On a phone the building's tile lies in the drawer, which must be open before drawer_cell
        // can find its cell. A tablet has the tile on the build page itself.
        if (run.phone) run.open_drawer();
        run.tap(run.phone ? run.drawer_cell("ARMSOLAR") : run.page_tile("ARMSOLAR"));
        return run.armed_building(run.type_of("ARMSOLAR"));
      },
      "the tile's tap did not arm the building");
  take_picture(run, "touch-overlays.ppm", run.commander, [&] {
    run.type_key(SDLK_F4);
    run.step(16, 30);
    post_match_message(run.runtime, "Touch controls check: the message log", sim::messages::aside, 0, no_player);
    open_chat_line(run.runtime);
    // The text is written straight into the chat's state instead of being typed, so this picture
    // doesn't depend on text input.
    run.runtime.chat.make().text = "TOUCH CONTROLS CHECK: THE CHAT LINE";
    return true;
  });
  // Only the phone run takes the pictures of the drawer and of MORE's sheet.
  if (!run.phone) return;
  take_picture(
      run, "touch-drawer.ppm", run.commander,
      [&] {
        run.tap(Control::build, "BUILD");
        return run.hud().sheet == Sheet::drawer;
      },
      "BUILD did not open the drawer");
  take_picture(
      run, "touch-more.ppm", run.troopers[0],
      [&] {
        run.tap(Control::more, "MORE");
        return run.hud().sheet == Sheet::more;
      },
      "MORE did not open its sheet");
}

}  // namespace

void check_touch_controls(Runtime& runtime) {
  TouchRun run{runtime};
  run.start_skirmish();
  // Asked after the skirmish has started and before take_pictures, which already reads the flag.
  run.phone = touch_phone_class(runtime);
  take_pictures(run);
  // The two tables are arrays of different lengths and so of different types. Naming the span on
  // one side gives the conditional a common type to which the other converts.
  for (const NamedCase& one : run.phone ? std::span<const NamedCase>{phone_cases} : tablet_cases) {
    run.run_case(one.name, [&] { one.run(run); });
  }
  run.report(run.phone ? "phone run" : "tablet run");
}

}  // namespace zq::app
