// The touch controls themselves, and the input that they are to leave alone.
#include <algorithm>

#include "app/match/battle-panels/unit-info.h"
#include "app/match/match-clock.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera-and-modifiers.h"
#include "checks/touch/touch-run.h"

namespace zq::app::controls_check {
namespace {

// Expects the caller to have begun with the commander selected and without orders, as begin_with
// is used for here. The first sign of a reaction names the failure, in the order given order,
// changed selection, started box; with no sign the pointer stays null and nothing fails.
void expect_untouched(TouchRun& run, const std::string& tap) {
  const char* reaction = !run.queue_of(run.commander).empty() ? "the commander was given an order"
                         : !run.selected(run.commander)       ? "the selection changed"
                         : run.drawing_box()                  ? "a selection box started"
                                                              : nullptr;
  if (reaction) fail(tap + " reached the battlefield (" + reaction + ")", lane::dispatch);
}

// Empties the tip first, so that help left from an earlier press cannot pass for this one.
void long_press(TouchRun& run, FramePoint point, const std::string& name) {
  run.hud().tip = {};
  const u64 finger = run.put_down(point);
  run.step(100, 4);
  // Read while the finger is still down. Both halves are needed: the HUD state must hold a text,
  // and the laid-out frame must have given it a rectangle.
  const bool shown = !run.hud().tip.text.empty() && !touch_hud::empty(run.frame().tip);
  run.lift(finger);
  run.step(400);
  expect(shown, "a long press on " + name + " showed no help");
}

// The event starts zeroed and gets a timestamp in nanoseconds, the unit SDL's own events carry.
SDL_Event lifecycle_event(u32 type) {
  SDL_Event event{};
  event.type = type;
  event.common.timestamp = SDL_GetTicksNS();
  return event;
}

}  // namespace

void case_phone_rail(TouchRun& run) {
  run.begin_with(run.commander);
  const auto& rail = run.hud().rail;
  // Points into the live rail, not at a copy. Its distance from the start is the item number for
  // the tap, and its armed flag can be read again afterwards.
  const auto slot = std::ranges::find(rail, touch_hud::Order::attack, &touch_hud::RailSlot::order);
  expect(slot != rail.end(), "the rail lists no ATTACK for the commander");
  run.tap(Control::rail_order, "ATTACK's rail slot", static_cast<u8>(slot - rail.begin()));
  expect(run.armed() == OrderCommand::attack, "the rail's ATTACK did not arm ATTACK");
  expect(slot->armed, "the armed ATTACK slot is not lit");
  run.two_finger_tap(run.open_ground(run.overlay_centre()));
  expect(run.armed() == OrderCommand::click, "a two-finger tap did not take back the rail's ATTACK");
}

void case_phone_no_reach(TouchRun& run) {
  run.begin_with(run.commander);
  const touch_hud::Rect& bar = run.frame().top_bar;  // metal in its first half
  // Looks a quarter of the way across and halfway down: a bar at 0, 0 of 400 by 40 is asked at
  // 100, 20. The result may be null, so the check below tests it before reading its kind.
  const auto* strip = region_at(run.runtime.layout, {bar.x + bar.width / 4, bar.y + bar.height / 2});
  expect(strip && strip->kind == ui::display_layout::RegionKind::top_bar, "no placed region shows the resources",
         lane::phone);
  // Copied, so that the failure text still names the tapped place if the layout changes during the
  // tap.
  const Rect place = strip->canvas;
  run.tap(centre_of(place));
  expect_untouched(run, "a tap on the resource strip at " + rect_text(place));
  run.tap(Control::select, "SELECT");
  expect(run.hud().sheet == Sheet::select, "SELECT did not open its menu");
  // The same button is tapped again, and the check after it covers both taps: neither may go
  // through to the units behind the menu.
  run.tap(Control::select, "SELECT");
  expect_untouched(run, "a tap on SELECT");
}

void case_phone_more_info(TouchRun& run) {
  run.begin_with(run.troopers[0]);
  run.tap(Control::more, "MORE");
  expect(run.hud().sheet == Sheet::more, "MORE did not open its sheet");
  run.tap(Control::more_action, "MORE's INFO", 0);
  expect(unit_info_open(run.runtime), "MORE's INFO did not open the unit info panel");
}

void case_help_tips(TouchRun& run) {
  run.begin_with(run.troopers[0]);
  long_press(run, run.control_point(Control::clear, "CLEAR"), "CLEAR");
  // Showing the help is not enough: the release that ends a long press must not also count as a
  // tap on the button.
  expect(run.selected(run.troopers[0]), "a long press on CLEAR cleared the selection rather than showing its help");
  // The orders page's buttons are pressed on larger windows only; on a phone the case ends here.
  if (run.phone) return;
  const auto move = run.gadget_named("MOVE");
  run.require(move.has_value(), "the Trooper's orders page has no MOVE");
  long_press(run, run.gadget_point(*move), "the 3.1c MOVE button");
  expect(run.armed() == OrderCommand::click, "a long press on the 3.1c MOVE button armed MOVE as a click would");
}

void case_groups(TouchRun& run) {
  const auto [first, second, third] = run.troopers;
  run.begin_with(first);
  // A copy taken before STORE, because the search below compares the old sizes with the new ones.
  const auto before = run.hud().group_sizes;
  run.tap(Control::store, run.phone ? "+" : "STORE");
  // Looks for the group that was empty and now holds one unit, skipping entry 0. Old sizes 0, 2, 0
  // and new sizes 0, 2, 1 give group 2. If there is none, the index ends at the size and the check
  // fails.
  u8 group = 1;
  while (group < before.size() && (before[group] != 0 || run.hud().group_sizes[group] != 1)) ++group;
  expect(group < before.size(), "STORE stored the selection in no free group");
  // Selects the third trooper first, who is stored in neither round, so that the right selection
  // can come only from the chip.
  const auto recall = [&] {
    run.select_alone(third);
    run.step();
    run.tap(Control::group, "the stored group's chip", group);
  };
  recall();
  expect(run.selected({first}, {second, third}), "a tap on the stored group's chip did not select its unit");
  run.begin_with(second);
  // Holding the chip must replace the group's content. After it, recalling has to give the second
  // trooper without the first, who was stored there before.
  run.hold_release(run.control_point(Control::group, "chip", group));
  recall();
  expect(run.selected({second}, {first, third}), "a hold on a group's chip did not store the selection in it");
}

void case_select_menu(TouchRun& run) {
  run.tap(Control::select, "SELECT");
  expect(run.hud().sheet == Sheet::select, "SELECT did not open its menu");
  run.tap(Control::menu_item, "SELECT's All", 0);
  expect(run.selected({run.commander, run.troopers[0], run.troopers[2]}, {}),
         "SELECT's All did not select every unit (Ctrl+A)");
  expect(run.hud().sheet == Sheet::none, "SELECT's menu stayed open after a pick");
  // The selection is changed before the next pick, so that All's result cannot pass for that of On
  // screen.
  run.select_alone(0);
  run.tap(Control::select, "SELECT");
  run.tap(Control::menu_item, "SELECT's On screen", 4);
  // Asks only for the commander, and makes no claim about units outside the view.
  expect(run.selected(run.commander), "SELECT's On screen did not select the commander in view (Ctrl+S)");
}

void case_ignored_devices(TouchRun& run) {
  const FramePoint point = run.unit_point(run.commander);
  // SDL uses these two device ids for touch events that it makes from a pen or a mouse. Handling
  // such a finger as well as the original input would make one action count twice.
  for (const SDL_TouchID device : {SDL_PEN_TOUCHID, SDL_MOUSE_TOUCHID}) {
    const u64 finger = run.put_down(point, device);
    run.step(60);
    expect(touch_finger_count(run.runtime) == 0, "a finger from the pen's or the mouse's touch device was claimed");
    run.lift(finger);
    // Waits before looking at the selection, so that a tap acted on late would show as well. The
    // finger lies on the commander, so a claimed one has something to select.
    run.step(400);
    expect(!run.any_selected(), "a finger from the pen's or the mouse's touch device selected a unit");
  }
  // The reverse direction: SDL gives this mouse id to mouse events that it makes from touches.
  run.mouse_click(point, SDL_KMOD_NONE, SDL_TOUCH_MOUSEID);
  expect(!run.any_selected(), "a mouse click SDL made from a finger selected a unit while touch controls are on");
}

void case_modifiers(TouchRun& run) {
  expect(run.modifiers_are_the_keyboards(), "with no latch input_modifiers differs from SDL_GetModState");
}

void case_command_keys(TouchRun& run) {
  run.select_alone(run.troopers[0]);
  run.require(arm_match_command(run.runtime, "ATTACK", false), "ATTACK could not be armed for the Trooper");
  run.type_key(SDLK_PERIOD, SDL_KMOD_LGUI);
  // Both halves matter: the key has to give up the armed order and yet leave the Trooper selected.
  expect(run.armed() == OrderCommand::click && run.selected(run.troopers[0]),
         "Cmd+. did not take back the armed order as Escape does");
  run.type_key(SDLK_P, SDL_KMOD_LGUI);
  expect(run.paused(), "Cmd+P did not set the pause bit as Pause does");
  run.type_key(SDLK_P, SDL_KMOD_LGUI);
  expect(!run.paused(), "a second Cmd+P did not clear the pause bit");
}

void case_pause_and_lifecycle(TouchRun& run) {
  Runtime& runtime = run.runtime;
  run.tap(Control::pause, "PAUSE");
  expect(run.paused(), "PAUSE did not set the pause bit");
  expect(run.hud().paused, "HudState::paused does not follow the pause bit");
  // The pause bit and the in-game menu are separate ways to hold a match, and the button may use
  // only the first.
  expect(!match_menu_shown(runtime), "PAUSE opened the in-game menu");
  run.tap(Control::pause, "PAUSE");
  expect(!run.paused() && !run.hud().paused, "PAUSE again did not clear the pause bit and HudState::paused");

  SDL_Event leaving = lifecycle_event(SDL_EVENT_WILL_ENTER_BACKGROUND);
  run.require(SDL_PushEvent(&leaving), SDL_GetError());  // the queue's watchers hear of it first
  run.step();
  const std::string panel = std::get<std::string>(run.menu_state());
  expect(match_menu_shown(runtime) && (panel == "ARMOPT" || panel == "COROPT"),
         "going to the background did not open the in-game menu over the match", lane::platform);
  // Here it is the menu that holds the match, with the pause bit left clear. Resume can then take
  // up the match again just by closing the menu.
  expect(!run.paused(), "going to the background set the pause bit", lane::platform);
  expect(run.hud().menu_open, "HudState::menu_open does not follow the menu");
  // Handed straight to the dispatcher, unlike the leaving event, which went through SDL's queue.
  run.dispatch(lifecycle_event(SDL_EVENT_DID_ENTER_FOREGROUND));
  run.step();
  expect(match_menu_shown(runtime) && !run.paused() && run.running,
         "coming back to the foreground changed the held match", lane::platform);

  resume_match_pause(runtime);
  run.step();
  expect(!match_menu_shown(runtime) && !run.paused() && match_clock_steps(runtime), "Resume left the match held",
         lane::platform);
  const i32 tick = run.match().world.game_tick;
  // Puts the clock's timing back to that of a new MatchClock, because the loop below feeds it
  // made-up times that start at 1000 and bear no relation to the real ones.
  match_clock(runtime).timing = MatchClock{}.timing;
  // Makes 41 calls 25 ms apart, one pretended second of play without waiting for it.
  for (u32 ms = 1000; ms <= 2000; ms += 25) advance_match_clock(runtime, ms);
  expect(run.match().world.game_tick > tick, "the match did not run again after Resume", lane::platform);
  expect(!run.hud().menu_open, "HudState::menu_open stayed after Resume");
}

}  // namespace zq::app::controls_check
