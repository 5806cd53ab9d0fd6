/*
 * Turns a pad's buttons and thumb into picks from a ring of wedges around the pointer. Opening a
 * ring records its button, the pointer's place and the unit in the pad's ring state, while the
 * shape and the open flags live in the HUD state shared with the touch controls, so both sides
 * must agree before a ring counts as shown. Refreshing keeps them in step, aiming turns a
 * trackpad, stick or moved pointer into a wedge, and giving or releasing acts on it. Closing
 * clears both sides, so what is needed from the ring is copied or read first.
 */
#include "app/controls/pad/pad-rings.h"

#include <algorithm>

#include "app/controls/pad/open-pads.h"
#include "app/controls/pad/pad-actions.h"
#include "app/controls/pad/pad-pointer.h"
#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/radial-orders.h"
#include "app/controls/touch/sheet-gadgets.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/settings/apply-settings.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app::pad_access {
namespace {

namespace touch = touch_dispatch_access;
using namespace touch_hud;
using Kind = PadRing::Kind;

constexpr f32 trackpad_dead_zone = 0.15f;
// Takes a touch from 0..1 to -1..1 about the pad's centre: (1, 0.5) becomes (1, 0), and (0.5, 0.5)
// becomes the zero vector.
Vec2 from_middle(Vec2 thumb) { return (thumb - Vec2{0.5f, 0.5f}) * 2; }

HudState& hud_of(Runtime& runtime) { return touch_state(runtime).hud; }

// Null when the pad has none, or a finger has closed it.
const RingShape* shown_ring(Runtime& runtime) {
  const HudState& hud = hud_of(runtime);
  const Kind kind = pad_state(runtime).ring.kind;
  // The kind and the HUD's flag must agree. A ring of the pad whose flag has been cleared is
  // therefore treated as gone before its state is reset.
  if (kind == Kind::order && hud.radial_open) return &hud.radial;
  return kind == Kind::build && hud.build_ring_open ? &hud.build_ring : nullptr;
}

// Points into the HUD's own ring, which a refill replaces as a whole. Whoever turns a page or
// closes the ring must work on a copy, as the giving functions do by taking their slot by value.
const touch_hud::BuildSlot* aimed_build_slot(Runtime& runtime) {
  const PadRing& ring = pad_state(runtime).ring;
  if (ring.kind != Kind::build || !shown_ring(runtime) || !ring.aim.slot()) return nullptr;
  return &hud_of(runtime).build_ring.slots[*ring.aim.slot()];
}

void take_ring(Runtime& runtime, Kind kind, PadButton opener) {
  const bool by_pad = opener != PadButton::none;
  // Replaces the whole state, so aim, factory mark and self-destruct timer of an earlier ring
  // don't leak into this one. The time comes from the button's press and not from now, so a tap is
  // measured from the moment the button went down. The builder is kept to notice later that
  // another unit has been selected.
  pad_state(runtime).ring = {.kind = kind,
                             .opener = opener,
                             .held = by_pad,
                             .by_pad = by_pad,
                             .opened_ms = pad_state(runtime)[opener].pressed_ms,
                             .anchor = sync_pointer(runtime),
                             .aim = WedgeAim{kind == Kind::order ? u8{12} : u8{8}},
                             .builder = pointer_state(runtime).primary_unit};
}

// --- What the build ring holds ---

BuildRingContent build_page_content(Runtime& runtime) {
  // Six wedges hold units and the two at the sides turn pages, so the fourth gadget lands in wedge
  // 4, past the east one. Gadgets beyond the sixth get no wedge.
  constexpr std::size_t unit_wedges[] = {0, 1, 3, 4, 5, 7}, west = 6, east = 2;
  BuildRingContent content;
  const std::vector<u16> gadgets = build_page_gadgets(runtime);
  const auto host = build_panel_host(runtime);
  for (std::size_t i = 0; i < std::min(gadgets.size(), std::size(unit_wedges)); ++i) {
    const u16 type = host.type_index(host.user_data, hud_gadgets(runtime)[gadgets[i]].common.name.c_str());
    // A type of 0 counts as nothing queued, without asking the queues.
    const i64 queued = type ? queued_build_count(*runtime.match, pointer_state(runtime).primary_unit, type) : 0;
    // The count is narrowed to 16 bits, so it is clamped first: 70000 shows as 65535 and doesn't
    // wrap to 4464.
    content.slots[unit_wedges[i]] = {BuildWedgeKind::unit, static_cast<i16>(gadgets[i]),
                                     static_cast<u16>(std::clamp<i64>(queued, 0, UINT16_MAX)),
                                     !hud_page(runtime).states[gadgets[i]].grayedout};
  }
  // More than six gadgets enable the page wedges even where the panel itself shows no page
  // buttons, as the rest would otherwise be out of reach.
  const bool turns =
      build_page_nav_shown(runtime.match.get(), pointer_state(runtime)) || gadgets.size() > std::size(unit_wedges);
  content.slots[west] = {BuildWedgeKind::page_previous, -1, 0, turns};
  content.slots[east] = {BuildWedgeKind::page_next, -1, 0, turns};
  return content;
}

BuildRingContent orders_content(Runtime& runtime) {
  using enum BuildWedgeKind;
  // In the order of the standing toggles.
  constexpr std::pair<std::size_t, BuildWedgeKind> wedges[] = {
      {0, fire_orders}, {1, move_orders}, {3, on_off}, {7, cloak}};
  // Wedges 2 and 5 are left as a default slot.
  BuildRingContent content{.orders = true};
  const std::vector<u16> toggles = more_sheet_gadgets(runtime).toggles;
  // The index pairs this table with the standing toggles, so the two must keep the same order and
  // the toggles must not be fewer. A toggle that the unit lacks keeps its wedge, disabled and with
  // gadget -1, so the others don't change places.
  for (std::size_t i = 0; i < std::size(wedges); ++i) {
    const auto gadget = std::ranges::find_if(toggles, [&](u16 index) {
      return hud_gadgets(runtime)[index].common.name.find(standing_toggles[i]) != std::string::npos;
    });
    const bool found = gadget != toggles.end();
    content.slots[wedges[i].first] = {wedges[i].second, found ? static_cast<i16>(*gadget) : i16{-1}, 0, found};
  }
  content.slots[6] = {info, -1, 0, true};
  content.slots[4] = {self_destruct, -1, 0, true};
  return content;
}

void fill_build_ring(Runtime& runtime, Point origin) {
  PadRing& ring = pad_state(runtime).ring;
  const World& world = runtime.match->world;
  // Needs the builder in the ring's state already, so the ring must be taken before it is filled.
  const bool builds = primary_unit_builds(runtime.match.get(), pointer_state(runtime));
  // A builder whose definition has a bmcode of 0 is treated as a factory: its wedges then count up
  // a queue and leave the ring open. The unit is looked up only if it builds.
  ring.factory = builds && definition_of(world, world.units[ring.builder])->bmcode == 0;
  hud_of(runtime).build_ring =
      make_build_ring(origin, builds ? build_page_content(runtime) : orders_content(runtime), touch_viewport(runtime));
}

// --- Giving ---

// The grip that queues orders counts five at a time here.
void press_factory_button(Runtime& runtime, std::size_t gadget, bool left) {
  Latches& latches = hud_of(runtime).latches;
  // Times-five is pressed just for this one click and cancelled after it. If the player has
  // latched it already, nothing is borrowed, so the cancel can't take away a latch of theirs.
  const bool borrowed = latches.active(Latch::queue) && !latches.active(Latch::times_five);
  if (borrowed) latches.press(Latch::times_five, now_ms(runtime));
  activate_match_hud(runtime, gadget, left);
  if (borrowed) latches.cancel(Latch::times_five);
  use_latch(runtime, borrowed ? ActionClass::order : ActionClass::build_button);
}

void give_order_wedge(Runtime& runtime, RadialSlot slot, bool arm) {
  if (!slot.available) return;
  const auto order = radial_order(slot.item);
  // Arming closes the ring first and then leaves the command waiting for a target. An item that
  // stands for no order can't wait, so it is picked at once even when arming was asked for.
  if (arm && order) {
    close_ring(runtime);
    arm_match_command(runtime, order_name(*order), false);
  } else {
    touch::radial_pick(runtime, slot.item);
    close_ring(runtime);
  }
}

void give_build_wedge(Runtime& runtime, touch_hud::BuildSlot slot, bool on_release) {
  using enum BuildWedgeKind;
  if (!slot.enabled) return;
  // Page, info and self-destruct wedges carry -1 here, which becomes a huge index. It may be used
  // only in the branches for units and toggles.
  const auto gadget = static_cast<std::size_t>(slot.gadget);
  if (slot.kind == page_previous || slot.kind == page_next) {
    // The ring stays open on the new page, and refilling at once keeps the old page's gadgets from
    // being given in the meantime.
    touch::turn_build_ring_page(runtime, slot.kind == page_next);
    return refresh_rings(runtime);
  }
  // Letting go orders nothing of a factory, and destroys nothing.
  if (slot.kind == self_destruct || (slot.kind == unit && pad_state(runtime).ring.factory)) {
    if (on_release) return close_ring(runtime);
    if (slot.kind == unit) press_factory_button(runtime, gadget, true);
    // A press on self-destruct ends here without effect, as the timed hold is what sets it off.
    return;
  }
  close_ring(runtime);
  slot.kind == info ? touch::show_unit_info(runtime) : activate_match_hud(runtime, gadget, true);
}

// --- Aiming ---

struct Thumb {
  Vec2 vector;
  f32 dead_zone = 0;
};

std::optional<Thumb> aiming_thumb(Runtime& runtime, const RingShape& shape) {
  // The sources are tried in order: a touched right trackpad, the right stick pushed past half
  // way, then the pointer's way from where the ring opened. With two trackpads the pointer is left
  // out. No answer keeps the last aim, so a stick that springs back doesn't lose the wedge.
  const PadState& state = pad_state(runtime);
  const bool trackpads = map_context(runtime).two_trackpads;
  if (trackpads && state.right_pad.touched()) return Thumb{from_middle(state.right_pad.touch()), trackpad_dead_zone};
  if (const Vec2 pushed = stick(pad_state(runtime), engine_settings(runtime), Side::right); pushed.length() > 0.5f)
    return Thumb{pushed, 0.5f};
  if (trackpads || shape.radius <= 0) return {};
  // A trackpad that comes as a mouse moves the pointer. One that has not moved leaves the aim to the stick.
  const Vec2 moved = sync_pointer(runtime) - state.ring.anchor;
  const f32 radius = static_cast<f32>(shape.radius);
  if (moved == Vec2{} && !state.ring.held) return {};
  // Scales pixels to the ring: with a radius of 100 and a hub of 30, a move of 50 gives a length
  // of 0.5 against a dead zone of 0.3.
  return Thumb{moved * (1 / radius), static_cast<f32>(shape.hub) / radius};
}

void time_self_destruct(Runtime& runtime) {
  const touch_hud::BuildSlot* slot = aimed_build_slot(runtime);
  auto& since = pad_state(runtime).ring.destruct_since_ms;
  // A thumb that only rests there destroys nothing.
  const bool meant =
      action_held(pad_state(runtime), Action::ring_give) || action_held(pad_state(runtime), Action::ring_arm);
  // Letting go or aiming elsewhere forgets the time held so far, so short holds don't add up.
  if (!meant || !slot || slot->kind != BuildWedgeKind::self_destruct) return since.reset();
  if (!since) since = now_ms(runtime);
  // A hold that began at 5000 ms acts in the first frame at or after 6000.
  if (now_ms(runtime) < *since + self_destruct_hold_ms) return;
  // Closing also clears the timer that `since` refers to, so the next frame can't fire again.
  close_ring(runtime);
  act_press(runtime, PadButton::none, Action::self_destruct);
}

}  // namespace

void open_order_ring(Runtime& runtime, PadButton button) {
  hud_of(runtime).build_ring_open = false;
  touch::open_radial(runtime, sync_pointer(runtime));
  take_ring(runtime, Kind::order, button);
}

void open_build_ring(Runtime& runtime, PadButton button) {
  HudState& hud = hud_of(runtime);
  // One ring at a time: the order ring goes before this one opens.
  hud.radial_open = false;
  touch::close_sheet(runtime, true);
  // With no unit selected there is nothing to fill a ring with, and closing also clears what an
  // earlier ring left in the state.
  if (pointer_state(runtime).primary_unit == 0) return close_ring(runtime);
  if (primary_unit_builds(runtime.match.get(), pointer_state(runtime)) && hud_page(runtime).build_page < 1)
    open_match_build_page(runtime, 1);
  take_ring(runtime, Kind::build, button);
  fill_build_ring(runtime, rounded(sync_pointer(runtime)));
  hud.build_ring_open = true;
}

std::optional<Action> regrab_ring(Runtime& runtime, PadButton button) {
  PadRing& ring = pad_state(runtime).ring;
  if (!shown_ring(runtime) || ring.held || button != ring.opener) return {};
  ring.held = true;
  // An aim left from the tap counts for this hold, so a quick second press and release gives it.
  ring.aimed_in_hold = ring.aim.slot().has_value();
  ring.opened_ms = now_ms(runtime);
  return ring.kind == Kind::order ? Action::order_ring : Action::build_ring;
}

void release_ring(Runtime& runtime, PadButton button) {
  PadRing& ring = pad_state(runtime).ring;
  // The exchange makes a second release of the same press do nothing.
  if (button != ring.opener || !std::exchange(ring.held, false)) return;
  // With a hold delay of 400 ms, letting go unaimed after 200 ms leaves the ring open, and after
  // 500 ms closes it.
  const bool tapped = !ring.aimed_in_hold && now_ms(runtime) < ring.opened_ms + pad_settings(runtime).hold_ms;
  if (!tapped) give_ring(runtime, false, true);
}

void give_ring(Runtime& runtime, bool arm, bool on_release) {
  const PadRing& ring = pad_state(runtime).ring;
  const auto aimed = ring.aim.slot();
  // Letting go without an aim closes the ring, while a press without one leaves it open for
  // another try.
  if (!shown_ring(runtime) || !in_match(runtime) || (!aimed && on_release)) return close_ring(runtime);
  if (!aimed) return;
  if (ring.kind == Kind::order) return give_order_wedge(runtime, hud_of(runtime).radial.slots[*aimed], arm);
  // The slot can't be null here, as a shown build ring and an aimed wedge have just been checked.
  give_build_wedge(runtime, *aimed_build_slot(runtime), on_release);
}

void reduce_ring(Runtime& runtime) {
  const touch_hud::BuildSlot* slot = aimed_build_slot(runtime);
  // Factory queues alone can be reduced. Other build wedges start a placement and toggles have no
  // count to take from.
  if (!slot || !pad_state(runtime).ring.factory || slot->kind != BuildWedgeKind::unit || !slot->enabled) return;
  press_factory_button(runtime, static_cast<std::size_t>(slot->gadget), false);
  play_haptic(runtime, Haptic::armed);
}

void close_ring(Runtime& runtime) {
  // The state is cleared first and its old kind decides which flag falls. With no ring of the pad,
  // a radial that a finger opened stays open.
  const Kind kind = std::exchange(pad_state(runtime).ring, {}).kind;
  if (kind == Kind::order) hud_of(runtime).radial_open = false;
  if (kind == Kind::build) hud_of(runtime).build_ring_open = false;
}

void refresh_rings(Runtime& runtime) {
  const PadRing& ring = pad_state(runtime).ring;
  const HudState& hud = hud_of(runtime);
  // `ring` is a reference, so after this close it reads as none, and the checks below see that.
  if (!shown_ring(runtime) || !in_match(runtime)) close_ring(runtime);
  if (ring.kind == Kind::none && hud.radial_open) take_ring(runtime, Kind::order, PadButton::none);  // a finger's
  if (ring.kind != Kind::build) return;
  if (pointer_state(runtime).primary_unit != ring.builder) return close_ring(runtime);
  fill_build_ring(runtime, hud.build_ring.origin);
}

void aim_ring(Runtime& runtime) {
  const RingShape* shape = shown_ring(runtime);
  if (!shape) return;
  PadRing& ring = pad_state(runtime).ring;
  if (const auto thumb = aiming_thumb(runtime, *shape)) {
    // The old wedge is read before the new aim overwrites it, so the step is felt on a change and
    // not in each frame.
    const auto before = ring.aim.slot(), aimed = ring.aim.aim(thumb->vector, thumb->dead_zone);
    ring.aim_vector = thumb->vector;
    if (aimed) ring.aimed_in_hold = true;
    if (aimed && aimed != before) play_pad_feel(runtime, Feel::ring_step);
  }
  time_self_destruct(runtime);
}

void write_ring_look(Runtime& runtime, PadLook& look) {
  const RingShape* shape = shown_ring(runtime);
  if (!shape) return;
  const PadRing& ring = pad_state(runtime).ring;
  (ring.kind == Kind::order ? look.radial_aim : look.build_aim) = ring.aim.slot();
  // A vector up to length 1 is drawn in proportion, a longer one at the rim: with a radius of 100,
  // 0.5 lies 50 from the centre and 2 lies 100.
  const f32 reach = static_cast<f32>(shape->radius) / std::max(ring.aim_vector.length(), 1.0f);
  look.aim_at = rounded(frame_point(shape->centre) + ring.aim_vector * reach);
  look.ring_by_pad = ring.by_pad;
  look.works_ring = ring.factory;
  if (const touch_hud::BuildSlot* slot = aimed_build_slot(runtime); slot && ring.destruct_since_ms) {
    look.hold_progress = static_cast<f32>(now_ms(runtime) - *ring.destruct_since_ms) / self_destruct_hold_ms;
    look.hold_at = middle(slot->rect);
  }
}

void aim_group_ring(Runtime& runtime, Vec2 thumb) {
  PadState& state = pad_state(runtime);
  const auto wedge = state.group_aim.aim(from_middle(thumb), trackpad_dead_zone);
  // The pick is the wedge plus one, since 0 means none: wedge 0 is stored as 1. Lifting the thumb
  // keeps the last pick.
  if (!wedge || state.group_pick == *wedge + 1) return;
  state.group_pick = static_cast<u8>(*wedge + 1);
  play_pad_feel(runtime, Feel::ring_step);
}

}  // namespace zq::app::pad_access
