// Gamepads are found, told apart and shown; without one, nothing of them is.
#include <algorithm>

#include "app/match/view/selection/squads.h"
#include "app/screens/settings/dialog-actions.h"
#include "checks/pad/pad-run.h"
#include "ui/engine-settings/dialog/dialog.h"

namespace zq::app::controls_check {
namespace {

using enum PadButton;
using pad_controls::GlyphStyle;
using pad_controls::PadType;
using pad_controls::Scheme;

// Three frames pass after attach() so that the dispatcher can open the pad before the list is
// searched by id. The expect has to stand before the return, because open may be end() until then.
// The result refers into the runtime's own pad list and is no copy, so callers read it while that
// pad stays plugged in.
const pad_controls::PadTraits& plug_in(PadRun& run, StandIn& pad, const std::string& otherwise) {
  pad.attach();
  run.step(16, 3);
  const auto& pads = pad_state(run.runtime).pads;
  const auto open = std::ranges::find(pads, pad.id(), &OpenPad::id);
  expect(open != pads.end() && open->gamepad, otherwise);
  return open->traits;
}

// Hands the key event straight to take_pad_event and returns its answer, so a caller can tell
// "taken" from "ignored" without reading it off the HUD. Callers send down and then up, which
// leaves no key held.
bool takes_f13(PadRun& run, bool down) {
  return take_pad_event(run.runtime, run.key_event(SDLK_F13, down), run.running);
}

// The flag is copied before the cancel, since the dialog may be gone afterwards. A dialog that did
// not open counts as not listing the controller, and the cancel runs either way so that the next
// check does not start behind a dialog.
bool settings_list_controller(Runtime& runtime) {
  open_engine_settings_dialog(runtime, ui::engine_settings::DialogKind::engine);
  const auto* dialog = engine_settings_dialog(runtime);
  const bool listed = dialog && dialog->offered.controller;
  take_engine_settings_action(runtime, ui::engine_settings::DialogAction::cancel);
  return listed;
}

// The selection is cleared after the group is stored. Otherwise the unit would still be selected
// and a later recall of group 1 would prove nothing.
void store_group_one(PadRun& run, u16 unit) {
  run.select_alone(unit);
  assign_squad(run.runtime, 1);
  run.select_alone(0);
  run.step(16, 2);
}

// On the sticks scheme a short R1 toggles QUEUE and a long one opens the ring, so the tap must do
// the first and not the second. press() waits 400 ms after each tap, which keeps the two taps of
// R1 apart.
void check_shoulder_taps(PadRun& run) {
  touch_hud::Latches& latches = run.hud().latches;
  latches.clear();
  run.press(r1);
  expect(latches.latched(Latch::queue), "a tap of R1 did not toggle QUEUE on");
  expect(!run.hud().radial_open, "a tap of R1 opened the order ring");
  run.press(r1);
  expect(!latches.latched(Latch::queue), "a second tap of R1 left QUEUE on");
  run.press(l1);
  expect(latches.latched(Latch::add), "a tap of L1 did not toggle ADD on");
  // ADD is still latched here and would carry over into the ring check that follows.
  latches.clear();
}

// The ring for a pad without trackpads: hold R1, aim with the right stick, release R1. The match
// is paused so that the simulation does not work on the order before it is counted.
void check_ring_by_stick(PadRun& run) {
  run.paused() = true;
  run.select_alone(run.troopers[0]);
  run.step();
  run.hold(r1);
  expect(run.hud().radial_open, "R1 held on the Xbox pad did not open the order ring");
  const u8 patrol = run.radial_slot(touch_hud::radial_item(touch_hud::Order::patrol));
  // The stick is pushed nine tenths of the way toward the wedge, of twelve around the ring. If
  // Patrol sat in wedge 6, the direction would be (0, 1) and the stick would go to (0, 0.9),
  // straight down.
  run.xbox.set_stick(Side::right, wedge_direction(patrol, 12) * 0.9f);
  run.step(16, 2);
  expect(run.hud().pad.radial_aim == patrol, "the right stick did not aim the order ring at Patrol");
  // R1 comes up while the stick still points at Patrol, because the release gives the order aimed
  // at. Centring the stick first would test a release without an aim.
  run.up(r1);
  run.xbox.set_stick(Side::right, {});
  run.step();
  expect(run.patrols_of(run.troopers[0]).size() == 1 && !run.hud().radial_open,
         "releasing R1 on Patrol did not give it from the Xbox pad");
}

}  // namespace

void case_no_pad(PadRun& run) {
  run.require(!run.deck.id() && !run.xbox.id(), "X0 runs before any stand-in");
  expect(!pad_used(run.runtime), "pad_used() is true before any gamepad");
  expect(!takes_f13(run, true) && !takes_f13(run, false),
         "F13 was taken with no gamepad open (the grips' keys are read only while a pad is open)");
  // The same key again, now typed through the run instead of handed to take_pad_event, and it must
  // still leave no trace in the pad state.
  run.type_key(SDLK_F13);
  const PadState& state = pad_state(run.runtime);
  expect(!state.grip_keys_seen && !state.force_held && !state.input_seen,
         "F13 with no gamepad open changed the pad state");
  expect(!pad_force_held(run.runtime), "FORCE is held with no gamepad");
  expect(run.modifiers_are_the_keyboards(), "with no gamepad input_modifiers differs from SDL_GetModState");
  const TouchState& touch = touch_state(run.runtime);
  expect(!touch.hud.pad.hud && !touch.hud.pad.badges && !touch.hud.pad.force_shown,
         "the pad's looks are on with no gamepad (HudState::pad)");
  // Without a valid frame there is no layout to search, so the last two checks are left out and do
  // not count as failed.
  if (!touch.frame_valid) return;
  expect(!touch.frame.find(Control::force), "the touch layer lays out FORCE with no gamepad", lane::hud);
  expect(touch_hud::empty(touch.frame.hint), "the touch layer lays out the pad HUD's status pill with no gamepad",
         lane::hud);
}

void case_detection(PadRun& run) {
  const auto& traits =
      plug_in(run, run.deck, "the dispatcher did not open the Steam Deck stand-in on SDL_EVENT_GAMEPAD_ADDED");
  expect(traits.type == PadType::steam_deck,
         "the Steam Deck stand-in's type is not steam_deck (pad_type_of on 0x28de/0x1205)");
  expect(traits.touchpads == 2 && traits.grips && traits.gyro && !traits.steam_input,
         "the Steam Deck stand-in's traits miss its two trackpads, grips or gyro (trackpads " +
             std::to_string(traits.touchpads) + ")");
  expect(traits.vendor == 0x28DE && traits.product == 0x1205,
         "the Steam Deck stand-in's traits carry other USB numbers");
  expect(!pad_used(run.runtime), "pad_used() is true before the pad sent input");
  // A reference, so the same name shows the HUD's state before the tap and again after it.
  const touch_hud::PadLook& look = run.hud().pad;
  expect(!look.hud, "the slim pad HUD shows before the pad sent input");
  // The type is worked out anew with PadType::standard as the type passed in, so a Steam Deck
  // result has to come from the vendor and product numbers.
  expect(pad_controls::glyph_style_for(pad_controls::Prompts::automatic,
                                       pad_type_of(traits.vendor, traits.product, PadType::standard)) ==
             GlyphStyle::steam_deck,
         "Automatic prompts do not pick the Steam Deck glyphs for the Deck", lane::pad_model);

  // The first input of the pad. From here on it counts as used, becomes the active pad and sets
  // the glyphs and the map.
  run.tap(west);
  run.step();
  expect(pad_used(run.runtime), "pad_used() is false after the pad sent input");
  expect(pad_state(run.runtime).active_pad == run.deck.id(), "the Deck stand-in is not the active pad after its input");
  expect(look.glyphs == GlyphStyle::steam_deck,
         "HudState::pad.glyphs is not the Steam Deck set after the Deck's input");
  expect(look.map.scheme == Scheme::trackpads && look.map.two_trackpads && !look.map.no_grips,
         "the Deck's map is not the trackpads scheme with grips (HudState::pad.map)");
  expect(settings_list_controller(run.runtime),
         "a settings dialog opened after pad input does not list Controller (Dialog::controller)", lane::settings);
}

// Group 1 is stored first, since the last chip looked up below is that of a stored group. Both
// touch.hud and touch.frame are read through a reference and so follow later frames.
void case_pad_hud(PadRun& run) {
  store_group_one(run, run.troopers[0]);
  const TouchState& touch = touch_state(run.runtime);
  expect(touch.hud.pad.hud, "HudState::pad.hud is off after pad input with touch controls off");
  expect(touch.hud.pad.badges, "HudState::pad.badges is off after pad input");
  expect(touch.hud.pad.force_shown, "HudState::pad.force_shown is off for a pad with grips");
  expect(touch.frame_valid, "the touch layer laid out no frame for the pad HUD", lane::hud);
  const MapPoint corner = battlefield_corner(run.runtime.layout);
  const MapSize size = battlefield_size(run.runtime.layout);
  // The battlefield in screen coordinates. The status pill and the three chips must lie inside it,
  // clear of the side column.
  const Rect field{corner.x, corner.y, size.width, size.height};
  expect(!touch_hud::empty(touch.frame.hint) && touch_hud::holds(field, touch.frame.hint),
         "the slim pad HUD lays out no status pill inside the battlefield", lane::hud);
  const std::pair<Control, std::string> chips[] = {
      {Control::queue, "QUEUE"}, {Control::add, "ADD"}, {Control::force, "FORCE"}};
  for (const auto& [control, name] : chips) {
    const touch_hud::ControlRect* chip = touch.frame.find(control);
    // This has to come before the next check, which reads chip->rect.
    expect(chip != nullptr, "the slim pad HUD has no " + name + " chip", lane::hud);
    expect(touch_hud::holds(field, chip->rect), "the slim pad HUD's " + name + " chip lies off the battlefield",
           lane::hud);
  }
  expect(touch.frame.find(Control::group, 1) != nullptr, "the slim pad HUD shows no chip for a stored group",
         lane::hud);
  run.snapshot("pad-hud.ppm");
  run.down(l5);
  expect(touch.hud.pad.groups_layer, "the group chips show no buttons while L5 is held");
}

void case_xbox_fallback(PadRun& run) {
  run.pad = &run.xbox;
  const auto& traits = plug_in(run, run.xbox, "the dispatcher did not open the Xbox stand-in");
  expect(traits.type == PadType::xbox && traits.touchpads == 0 && !traits.grips && !traits.gyro,
         "the Xbox stand-in's traits are not an Xbox pad's without trackpads, grips or gyro");
  run.tap(west);
  run.step();
  // The Deck is still plugged in, so this shows that input, and not merely being connected,
  // decides which pad is active.
  expect(pad_state(run.runtime).active_pad == run.xbox.id(), "the Xbox stand-in is not the active pad after its input");
  const touch_hud::PadLook& look = run.hud().pad;
  expect(look.glyphs == GlyphStyle::xbox, "the Xbox pad's prompts are not the Xbox set");
  expect(look.map.no_grips && look.map.scheme == Scheme::sticks && !look.map.two_trackpads,
         "the Xbox pad's map is not the fallback with the sticks scheme");
  expect(!look.force_shown, "the FORCE chip shows for a pad without grips");

  // Starts the cursor in the middle, where it has room to move right.
  run.send_mouse(SDL_EVENT_MOUSE_MOTION, run.overlay_centre());
  run.step();
  const f32 before = run.pointer().x;
  run.push_stick(Side::right, {0.9f, 0});
  expect(run.pointer().x > before, "the right stick pushed right did not move the stick cursor right");
  check_shoulder_taps(run);
  check_ring_by_stick(run);

  // Another Trooper than the one the ring check selected, so a selection left over from there
  // cannot pass for a recall of the group.
  store_group_one(run, run.troopers[1]);
  run.tap_with(back, dpad_up);
  expect(run.selected({run.troopers[1]}, {run.troopers[0]}),
         "View held with a tap of D-pad up did not select group 1 on the Xbox pad");

  // The stick is pushed for one frame and then let go without a step, so the game still holds 0.9.
  // Pumping puts the release into SDL's queue and the flush drops it, which leaves
  // pad_screen_changed() to bring the stored stick back to rest. A step before the flush would
  // deliver the release and prove nothing.
  run.xbox.set_stick(Side::left, {0.9f, 0});
  run.step();
  run.xbox.set_stick(Side::left, {});
  SDL_PumpEvents();
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);  // as a new screen does
  pad_screen_changed(run.runtime);
  expect(pad_state(run.runtime).sticks[0].length() < 0.1f, "a stick let go while a screen loaded still pushes");
}

void case_grip_keys(PadRun& run) {
  run.pad = &run.xbox;
  run.tap(west);
  expect(takes_f13(run, true) && takes_f13(run, false), "F13 with a gamepad open was not taken as R4");
  // Lets the F13 pair above settle; the latches are cleared next, because that short press may
  // have switched one on.
  run.step(400);
  touch_hud::HudState& hud = run.hud();
  hud.latches.clear();
  // Samples on() one frame after the key goes down, keeps the key down for 450 ms more so that its
  // release ends a hold and not a tap, then samples again. The first sample is kept in was_on and
  // checked after the release, so a failure does not leave the key down.
  const auto while_held = [&run](SDL_Keycode key, const std::function<bool()>& on, const std::string& what,
                                 const std::string& grip) {
    run.dispatch(run.key_event(key, true));
    run.step();
    const bool was_on = on();
    run.step(50, 9);
    run.dispatch(run.key_event(key, false));
    run.step();
    // The keycodes F13 to F16 follow one another, so SDLK_F15 gives 13 + 2, or "F15".
    const std::string name = "F" + std::to_string(13 + key - SDLK_F13);
    expect(was_on, name + " held did not hold " + what + " (" + grip + ")");
    expect(!on(), what + " stayed on after " + name + " came up");
  };
  while_held(
      SDLK_F13, [&] { return hud.latches.active(Latch::queue); }, "QUEUE", "R4");
  while_held(
      SDLK_F14, [&] { return pad_force_held(run.runtime); }, "FORCE", "R5");
  while_held(
      SDLK_F15, [&] { return hud.latches.active(Latch::add); }, "ADD", "L4");
  while_held(
      SDLK_F16, [&] { return hud.pad.groups_layer; }, "the groups layer", "L5");
  expect(pad_state(run.runtime).grip_keys_seen, "F13 to F16 left grip_keys_seen off");
  // The same pad had no_grips set in case_xbox_fallback; having seen the grip keys is enough to
  // change the map.
  expect(!hud.pad.map.no_grips, "F13 to F16 did not end the fallback map");
}

}  // namespace zq::app::controls_check
