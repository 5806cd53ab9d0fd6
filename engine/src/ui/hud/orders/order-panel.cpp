/*
 * Loads the side column's pages, keeps their buttons in step with the selection and works out what
 * a click on them means. Loading a page ends with a refresh from `OrderPanelState`, so that
 * summary has to be current before a load. Toggles write their new value into the same state,
 * report the order and refresh again. Clicks that turn pages only leave a request bit in the
 * state's flags, while the other clicks go to the host or come back as something to place.
 * Callbacks for gadgets, loading and events do the actual work.
 */
#include "ui/hud/orders/order-panel.h"

#include <string>

#include "base/ascii.h"
#include "ui/hud/orders/build-menu.h"
#include "ui/hud/orders/order-commands.h"

namespace zq::ui::hud {
namespace {

constexpr i32 first_build_button = 4;  // of a page for downloaded units

bool has(std::string_view name, std::string_view word) { return name.find(word) != name.npos; }

// A gadget that the loaded page lacks is passed over, so the same names can be tried on any
// layout.
void show(const PanelControls& controls, const char* name, bool usable, u32 value) {
  const i32 gadget = ask(-1, controls.find, controls.user_data, name);
  if (gadget == -1) return;
  if (usable) {
    tell(controls.set_state, controls.user_data, gadget, static_cast<i32>(value));
  } else {
    tell(controls.disable, controls.user_data, gadget);
  }
}

void disable(const PanelControls& controls, const char* name) { show(controls, name, false, 0); }

bool link_downloads(const PanelLoader& loader, const UnitDef& definition, u32 page) {
  bool linked = false;
  for (const data::defs::DownloadMenu& menu : loader.downloads) {
    for (i32 i = 0; i < menu.count; ++i) {
      const auto& entry = menu.entries[i];
      // Menu numbers of downloads run one ahead of the pages: page 1 takes the entries of menu 2.
      if (entry.builder != definition.type_id || entry.menu != page + 1) continue;
      // Download buttons are numbered from 0 but sit behind the page's first gadgets, so button 2
      // becomes 6.
      tell(loader.link_download, loader.user_data, entry.button + first_build_button, entry.unit_name);
      linked = true;
    }
  }
  return linked;
}

void disable_page_buttons(const PanelControls& controls, const UnitDef& definition, std::string_view side_prefix) {
  if (definition.gui_page_count > 1) return;
  for (const char* word : {"PREV", "NEXT"}) {
    const std::string name = std::string{side_prefix} + word;
    const i32 gadget = ask(-1, controls.find, controls.user_data, name.c_str());
    if (gadget != -1) tell(controls.set_value, controls.user_data, gadget, 0);
  }
}

// Steps 0, 1, 2 and back to 0. The mixed state 3 also leads to 0, which brings a selection with
// different orders to a common one.
u32 next_standing_order(u32 order) { return order < 2 ? order + 1 : 0; }

}  // namespace

void load_build_page(OrderPanelState& state, const Unit& unit, const UnitDef& definition, const char* name, u32 page,
                     std::string_view side_prefix, const PanelControls& controls, const PanelLoader& loader) {
  // This return and the one after a failed load leave `state` as it was; the unit is entered only
  // at the very end.
  if (unit.build_remaining != 0) return;
  const std::string download_page = std::string{side_prefix} + "DL";
  // A page without a layout of its own falls back to the side's download layout, named by the side
  // prefix and "DL".
  const bool exists = ask(false, loader.page_exists, loader.user_data, name);
  if (!ask(false, loader.load, loader.user_data, exists ? name : download_page.c_str(), &unit,
           static_cast<i32>(page))) {
    return;
  }
  // Links need the loaded page, and the follow-up call comes once after all of them, not once for
  // each.
  if (link_downloads(loader, definition, page)) tell(loader.after_links, loader.user_data);
  disable_page_buttons(controls, definition, side_prefix);
  refresh_order_buttons(controls, state, &unit, &definition);
  if (loader.after_load) loader.after_load(loader.user_data, unit);
  // The refresh above set ONOFF from the summary. For a structure the unit's own activation bit
  // now replaces that.
  if (unit.state_flags & unit_state::structure) {
    const i32 gadget = ask(-1, controls.find, controls.user_data, "ONOFF");
    if (gadget != -1) tell(controls.set_state, controls.user_data, gadget, unit.activation & activation_bit::active);
  }
  if (page != 0) tell(loader.page_chosen, loader.user_data);
  state.unit = unit.index;
  state.unit_type = unit.type_index;
}

void load_general_page(OrderPanelState& state, const Unit* unit, const UnitDef* definition,
                       std::string_view side_prefix, const PanelControls& controls, const PanelLoader& loader) {
  const Unit* no_unit = nullptr;
  if (!ask(false, loader.load, loader.user_data, format_general_page_name(side_prefix).c_str(), no_unit, 0)) return;
  refresh_order_buttons(controls, state, unit, definition);
  state.unit = unit ? unit->index : u16{0};
  state.unit_type = unit ? unit->type_index : u16{0};
}

void refresh_order_buttons(const PanelControls& controls, const OrderPanelState& state, const Unit* unit,
                           const UnitDef* definition) {
  const bool builds = unit && definition && definition->gui_page_count != 0;
  const bool build_page = builds && build_menu_shown(unit->state_flags);
  // For a unit with build pages exactly one of these two is lit. Without a unit, or for one
  // without pages, both are greyed.
  show(controls, "BUILD", builds, build_page);
  show(controls, "ORDERS", builds, !build_page);
  // A mixed selection isn't greyed: its value goes to the gadget as it is, 2 for the switches and
  // 3 for the standing orders.
  show(controls, "CLOAK", state.cloak() != standing::no_switches, state.cloak());
  show(controls, "ONOFF", state.activation() != standing::no_switches, state.activation());
  show(controls, "MOVEORD", state.move_order() != standing::no_orders, state.move_order());
  show(controls, "FIREORD", state.fire_order() != standing::no_orders, state.fire_order());
  for (const OrderButton& button : order_buttons()) {
    const std::string name{button.name};
    if (button.command == sim::gameplay_input::OrderCommand::blast && (state.orders & order_bit::load)) {
      // Loading takes the place of the special attack, which transports don't have.
      const i32 blast = ask(-1, controls.find, controls.user_data, name.c_str());
      if (blast != -1) tell(controls.set_active, controls.user_data, blast, 0);
    } else if (!order_offered(state, button)) {
      // Only takes away: an offered button isn't touched here and keeps the state it already has.
      disable(controls, name.c_str());
    }
  }
}

// The gadget's name picks the setting. Its new value goes into `state` before the gadget and the
// rest of the panel are drawn from it, so the panel changes without waiting for the units to take
// the order.
bool order_panel_toggle(OrderPanelState& state, const UnitTable& table, const PanelControls& controls, i32 gadget,
                        const char* name, const HudEvents& events) {
  if (!name) return false;
  const auto order = [&](const char* what, u32 value) {
    tell(events.state_order, events.user_data, what, static_cast<i32>(value));
  };
  u16 shown = 0;
  const char* sound = "specialorders";
  if (has(name, "MOVEORD")) {
    // If no selected unit takes such orders, the value stays at 4 and no order goes out, though
    // the sound still plays.
    if (state.move_order() != standing::no_orders) {
      state.set_move_order(next_standing_order(state.move_order()));
      order("STANDING_MOVEORDER", state.move_order());
    }
    shown = state.move_order();
    sound = "setmoveorders";
  } else if (has(name, "FIREORD")) {
    if (state.fire_order() != standing::no_orders) {
      state.set_fire_order(next_standing_order(state.fire_order()));
      order("STANDING_FIREORDER", state.fire_order());
    }
    shown = state.fire_order();
    sound = "setfireorders";
  } else if (has(name, "STATUS") || has(name, "ONOFF")) {
    if (state.activation() != standing::no_switches) {
      // A mixed selection has the value 2, which counts as off here, so the first click activates
      // all of it and the next one deactivates it.
      const bool on = state.activation() != 1;
      order(on ? "ACTIVATE" : "DEACTIVATE", 0);
      state.set_activation(on);
    }
    shown = state.activation();
  } else if (has(name, "CLOAK")) {
    // Mixed goes the other way than for activation: 2 isn't 0, so the click switches cloaking off.
    const bool on = state.cloak() == 0;
    order(on ? "CLOAK_ON" : "CLOAK_OFF", 0);
    state.set_cloak(on);
    shown = state.cloak();
  } else {
    return false;
  }
  tell(events.play, events.user_data, sound);
  if (gadget != -1) tell(controls.set_state, controls.user_data, gadget, i32{shown});
  const Unit* unit = table.unit(state.unit);
  const UnitDef* definition = table.definition(state.unit_type);
  // Unit and definition are passed together or not at all. Without them the refresh greys BUILD
  // and ORDERS.
  const bool known = unit && definition;
  refresh_order_buttons(controls, state, known ? unit : nullptr, known ? definition : nullptr);
  return true;
}

// Filters an order given to a group: standing orders reach just the units whose definition allows
// them, while any other named order reaches all.
bool group_order_reaches(const char* order, const UnitDef& definition) {
  if (!order) return false;
  if (base::same_letters(order, "Standing_FireOrder"))
    return (definition.ability_flags & unit_ability_fire_orders) != 0;
  if (base::same_letters(order, "Standing_MoveOrder"))
    return (definition.ability_flags & unit_ability_move_orders) != 0;
  return true;
}

// Tries the meanings of a click in a fixed order: turning pages, placing a unit on the map, the
// host's order buttons, and last a change of the queue. The page words count anywhere in a name,
// so they win over a unit whose name contains one.
BuildPanelPress on_build_panel_click(OrderPanelState& state, const UnitTable& table, const char* name, bool left,
                                     const BuildPanelHost& host, const HudEvents& events) {
  if (!name) return {};
  const auto turn = [&](u16 request, const char* sound, BuildPanelClick click) {
    state.flags |= request;
    if (sound) tell(events.play, events.user_data, sound);
    return BuildPanelPress{click, 0};
  };
  if (has(name, "PREV")) return turn(hud_flag::previous_page, nullptr, BuildPanelClick::previous);
  if (has(name, "NEXT")) return turn(hud_flag::next_page, nullptr, BuildPanelClick::next);
  if (has(name, "ORDERS")) return turn(hud_flag::orders_page, "ordersbutton", BuildPanelClick::orders);
  if (has(name, "BUILD")) return turn(hud_flag::build_page, "buildbutton", BuildPanelClick::build);

  const u16 type = ask(u16{0}, host.type_index, host.user_data, name);
  if (const UnitDef* definition = table.definition(type)) {
    const UnitDef* builder = table.definition(state.unit_type);
    // Who decides depends on the host. With `mobile_builders_place` it is the builder, whose
    // `bmcode` must not be 0; otherwise it is the thing to be built, whose `bmcode` must be 0.
    const bool placed = host.mobile_builders_place ? builder && builder->bmcode != 0 : definition->bmcode == 0;
    if (placed) {
      tell(events.play, events.user_data, "addbuild");
      return {BuildPanelClick::place, type};
    }
  }
  // A press that the host takes also answers `not_handled`, so callers can't tell it from an
  // ignored one.
  if (ask(false, host.press_order_button, host.user_data, name)) return {};

  const Unit* unit = table.unit(state.unit);
  if (!unit || (unit->state_flags & unit_state::selected) == 0) return {};
  const i32 amount = ask(false, host.queue_modifier, host.user_data) ? host.batch : 1;
  // The left button adds and the other takes away: with a batch of 5 the host gets 5 or -5,
  // without the modifier 1 or -1.
  if (host.change_queue) host.change_queue(host.user_data, name, *unit, left ? amount : -amount);
  const bool refresh = (host.refresh_wanted && host.refresh_wanted(host.user_data, *unit)) ||
                       (unit->state_flags & unit_state::structure) != 0;
  if (refresh && host.refresh) host.refresh(host.user_data, *unit);
  return {BuildPanelClick::queued, 0};
}

BuildQueueChange classify_build_queue_change(const char* name, const Unit& unit, u8 local_player, i32 amount,
                                             const BuildPanelHost& host, const HudEvents& events) {
  // The sound comes before the name is examined, so it plays even when the change turns out to be
  // of no kind. Only the unit's own player hears it; an amount of 0 sounds like a removal.
  if (unit.player_id == local_player) {
    tell(events.play, events.user_data, amount >= 1 ? "addbuild" : "subbuild");
  }
  if (!name) return {};
  // Weapons are told by name before any lookup and keep type 0, as in the queue counts of the
  // build buttons.
  if (has(name, "MAKENUKE") || has(name, "MAKEANTI")) return {QueueChangeKind::weapon, 0, "BUILDWEAPON"};
  const u16 type = ask(u16{0}, host.type_index, host.user_data, name);
  if (type == 0) return {};
  if (unit.has_movement) return {QueueChangeKind::mobile_build, type, "MOBILEBUILD"};
  return {QueueChangeKind::building_build, type, "BUILDINGBUILD"};
}

}  // namespace zq::ui::hud
