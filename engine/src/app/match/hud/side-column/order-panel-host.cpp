/*
 * Connects the panel code in ui::hud to the running match. Four builders fill tables of callbacks
 * that carry the Runtime as their user pointer; through these the panel code changes buttons,
 * loads pages, plays sounds and alters build queues. The panel's state is split between the view
 * and the open page, so an action takes a working copy with order_panel_load, lets the panel code
 * change it and writes it back with order_panel_store. Orders end in the match's own order
 * functions, for the selected units or for the unit that the panel passes in.
 */
#include "app/match/hud/side-column/order-panel-host.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <exception>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/suspended-input.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "data/data-warnings.h"
#include "data/mission-types.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/movement.h"
#include "ui/hud/orders/build-buttons.h"
#include "ui/hud/orders/order-commands.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using ui::hud::BuildQueueChange;
using ui::hud::OrderPanelState;
using ui::hud::QueueChangeKind;

// The cast holds only because the tables built below set user_data to a Runtime, which has to
// outlive them.
Runtime& owner(void* user) { return *static_cast<Runtime*>(user); }

// A gadget of -1, which find_gadget gives for none, becomes the largest index there is, so the
// checks against size() turn it away.
std::size_t place(i32 gadget) { return static_cast<std::size_t>(gadget); }

// --- The open page ---

// A unit may be named like an order: ARMLOADER.
bool builds_unit(const ui::gui_layout::Gadget& gadget) { return gadget.common.commonattribs & ui::hud::builds_unit; }

// The button of just that name, else the first that has it within its own: LOAD is not UNLOAD, wherever they stand.
i32 find_gadget(void* user, const char* name) {
  const auto& gadgets = hud_gadgets(owner(user));
  i32 part = -1;
  for (std::size_t i = 1; i < gadgets.size(); ++i) {
    if (builds_unit(gadgets[i])) continue;
    const std::string& own = gadgets[i].common.name;
    if (match_hud_action(own) == name) return static_cast<i32>(i);
    if (part == -1 && own.find(name) != std::string::npos) part = static_cast<i32>(i);
  }
  return part;
}

// The value is cut to 16 bits. A gadget that the page doesn't have is passed over, so the panel
// code may set buttons without asking whether they were found.
void set_status(void* user, i32 gadget, i32 value) {
  auto& states = hud_page(owner(user)).states;
  if (place(gadget) < states.size()) states[place(gadget)].status = static_cast<i16>(value);
}

void set_active(void* user, i32 gadget, i32 active) {
  auto& gadgets = hud_page(owner(user)).resources.layout;
  if (place(gadget) < gadgets.size()) gadgets[place(gadget)].common.active = static_cast<u8>(active);
}

// A page that has fewer places for pictures goes on with its other buttons.
bool gives_order(const std::string& gadget) {
  // Compared without the side's prefix, so ARMNEXT and CORNEXT both count as NEXT.
  const std::string_view action = match_hud_action(gadget);
  constexpr std::string_view pages[] = {"ORDERS", "BUILD", "PREV", "NEXT"};
  return std::ranges::count(pages, action) ||
         std::ranges::count(ui::hud::order_buttons(), action, &ui::hud::OrderButton::name);
}

u16 type_index(void* user, const char* name) {
  return sim::unit_spawn::find_type_index(match_content(owner(user)).type_names, name);
}

// Turns a place on the loaded page into a build button for the unit. Places beyond the page's end
// and those that hold an order or page button are left as they are, with a warning.
void link_download(void* user, i32 gadget, const char* unit_name) {
  Runtime& runtime = owner(user);
  auto& gadgets = hud_page(runtime).resources.layout;
  if (place(gadget) >= gadgets.size() || gives_order(gadgets[place(gadget)].common.name)) {
    return data::warn_of_data(hud_page(runtime).file, unit_name,
                              "the page has no place for its button; a higher MENU opens a page of its own");
  }
  auto& common = gadgets[place(gadget)].common;
  // From here on the gadget is looked up by the unit's name, and its new attribute makes
  // find_gadget and press_order_button skip it. Its picture still belongs to the old name until
  // after_links binds the art again.
  common.name = unit_name;
  common.commonattribs = ui::hud::builds_unit;
  common.gaffile = true;
  grey_match_gadget(hud_page(runtime), place(gadget), false);
}

// --- The match ---

bool press_order_button(void* user, const char* name) {
  // Unlike find_gadget, this takes only the full name, prefix included. False means that the page
  // has no such button.
  Runtime& runtime = owner(user);
  const auto& gadgets = hud_gadgets(runtime);
  for (std::size_t i = 1; i < gadgets.size(); ++i) {
    if (gadgets[i].common.name == name && !builds_unit(gadgets[i])) return run_match_order_button(runtime, i);
  }
  return false;
}

void tell_unsupported(Runtime& runtime, std::string text) {
  // The text is moved away here, so the line below has to print it from status_text.
  runtime.state.status_text = std::move(text);
  std::fprintf(stderr, "unsupported operation: %s\n", runtime.state.status_text.c_str());
}

void change_queue(void* user, const char* name, const Unit& unit, i32 amount) {
  Runtime& runtime = owner(user);
  // The kind of change decides the path: a building_build goes to the unit's factory queue,
  // another kind alters the count of a queued order, whose number is looked up from the mission's
  // name.
  const BuildQueueChange change = classify_build_queue_change(name, unit, runtime.match->world.viewing_player, amount,
                                                              build_panel_host(runtime), order_panel_events(runtime));
  if (change.kind == QueueChangeKind::none) {
    return tell_unsupported(runtime, std::string{name} + " is not implemented yet.");
  }
  try {
    if (change.kind == QueueChangeKind::building_build) {
      queue_factory_build(*runtime.match, unit.index, change.type, amount);
    } else {
      const u8 kind = data::mission_types::index_for_name(change.mission);
      change_queued_count(*runtime.match, unit.index, kind, change.type, amount);
    }
    // The count is read back from the match after the change, so the status line shows what is
    // really queued and not the amount asked for.
    runtime.state.status_text = std::string{"Build "} + name + " x" +
                                std::to_string(queued_build_count(*runtime.match, unit.index, change.type));
  } catch (const std::exception& error) {
    tell_unsupported(runtime, std::string{"build queue: "} + error.what());
  }
}

bool stockpiles(void* user, const Unit& unit) {
  const World& world = owner(user).match->world;
  // Weapon types count from 1 and the table from 0: type 5 is entry 4, and 0 means no weapon. Only
  // the unit's first weapon is looked at.
  const u32 weapon = unit.weapons[0].weapon_type;
  return weapon >= 1 && weapon <= weapon_type_count &&
         (world.weapon_defs[weapon - 1].flags & weapon_flag_stockpile) != 0;
}

// An order that a unit can't even begin would break off every tick from then on.
bool can_begin(const sim::match_runtime::Match& match, u16 unit, u8 kind, i32 value) {
  using namespace data::mission_types;
  // A ground move needs the unit's ground runtime, which is null for units that have none.
  if (kind == move_ground) return match.movement->ground_runtimes.at(unit) != nullptr;
  const bool builds = kind == building_build || kind == mobile_build || kind == vtol_mobile_build;
  // For build orders the value is the type to build, and 0 is no type: with 200 types, 1 to 199
  // pass. Other orders pass with whatever value they have.
  return !builds || (value > 0 && value < std::ssize(match.inputs.types));
}

}  // namespace

ui::hud::UnitTable order_panel_table(const sim::match_runtime::Match* match) {
  if (!match) return {};
  const World& world = match->world;
  return {{world.units, world.unit_count}, {world.unit_defs, world.unit_def_count}};
}

ui::hud::PanelControls order_panel_controls(Runtime& runtime) {
  ui::hud::PanelControls controls;
  controls.user_data = &runtime;
  controls.find = find_gadget;
  // State and value share one function, as a gadget here has a single status number for both.
  controls.set_state = controls.set_value = set_status;
  controls.disable = [](void* user, i32 gadget) { grey_match_gadget(hud_page(owner(user)), place(gadget), true); };
  controls.set_active = set_active;
  return controls;
}

ui::hud::HudEvents order_panel_events(Runtime& runtime) {
  ui::hud::HudEvents events;
  events.user_data = &runtime;
  events.play = [](void* user, const char* sound) { play_interface_sound(owner(user), sound); };
  // Goes to the whole selection; give_state_order leaves out the units that the order doesn't
  // reach.
  events.state_order = [](void* user, const char* name, i32 value) {
    for (const u16 unit : selected_local_ids(owner(user))) give_state_order(owner(user), unit, name, value);
  };
  return events;
}

ui::hud::PanelLoader order_panel_loader(Runtime& runtime) {
  ui::hud::PanelLoader loader;
  loader.user_data = &runtime;
  loader.close_panel = [](void*) { return true; };
  // The page keeps the path of its file, so the name has to become a path before the two can be
  // compared.
  loader.is_showing = [](void* user, const char* name) {
    return base::same_letters(gui_panel_path(name), hud_page(owner(user)).file);
  };
  loader.load = [](void* user, const char* name, const Unit*, i32) {
    return load_match_hud_layout(owner(user), gui_panel_path(name), SidePage::column);
  };
  loader.downloads = match_content(runtime).units.download_menus;
  loader.link_download = link_download;
  // link_download renames gadgets after the page was loaded, so their art has to be bound and the
  // page fitted once more.
  loader.after_links = [](void* user) {
    bind_gadget_gaf_art(owner(user));
    fit_match_build_page(hud_page(owner(user)));
  };
  loader.page_exists = [](void* user, const char* name) {
    // A file of size 0 counts as no page.
    return owner(user).assets.file_size(gui_panel_path(name)) != 0;
  };
  loader.after_load = [](void* user, const Unit&) { refresh_build_page(owner(user), false); };
  loader.page_chosen = [](void* user) { refresh_build_page(owner(user), true); };
  return loader;
}

ui::hud::BuildPanelHost build_panel_host(Runtime& runtime) {
  ui::hud::BuildPanelHost host;
  host.user_data = &runtime;
  host.type_index = type_index;
  host.press_order_button = press_order_button;
  // Asked at the moment of use, unlike the batch below, which is settled when the host is built.
  host.queue_modifier = [](void* user) { return shift_held(owner(user), ModifierUse::build); };
  host.change_queue = change_queue;
  host.refresh_wanted = stockpiles;
  host.refresh = [](void* user, const Unit&) { refresh_build_page(owner(user), false); };
  const auto* profile = mod_profile(runtime);
  host.mobile_builders_place = profile && profile->match_rules.units_placement_by_builder.on;
  // Ctrl is read here once, so a host that is kept would go on with an old batch. Build a new one
  // for each action.
  if (ui_rules(runtime).selection_shortcuts.on && (input_modifiers(runtime) & SDL_KMOD_CTRL)) host.batch = 100;
  return host;
}

// The view has the last word on flags and unit; the rest comes from the page. Without a unit the
// type is cleared too, so that no type is left over from the one before.
OrderPanelState order_panel_load(const WorldView& view, const HudPage& page) {
  OrderPanelState state = page.panel;
  state.flags = view.hud_flags;
  state.unit = view.panel_unit;
  if (state.unit == 0) state.unit_type = 0;
  return state;
}

// The counterpart of order_panel_load. Whoever returns without calling it drops the changes to the
// working copy.
void order_panel_store(WorldView& view, HudPage& page, const OrderPanelState& state) {
  page.panel = state;
  view.panel_unit = state.unit;
  view.hud_flags = state.flags;
}

ui::hud::SelectionSummary summarize_order_panel(const sim::match_runtime::Match& match, OrderPanelState& state) {
  const World& world = match.world;
  // An empty range, as last is below first. It stays so when there is no local player, or when the
  // player's units don't lie in order within the table.
  u32 first = 1, last = 0;
  if (world.local_player < player_count) {
    const Player& player = world.players[world.local_player];
    if (player.first_unit != 0 && player.last_unit >= player.first_unit && player.last_unit < world.unit_count) {
      first = player.first_unit;
      last = player.last_unit;
    }
  }
  const auto summary = ui::hud::summarize_selection(state, order_panel_table(&match), first, last);
  // Written into the state as well, because order_offered and the page loader read the state and
  // not the summary.
  state.flags = summary.flags;
  state.orders = summary.orders;
  state.extra = summary.extra;
  return summary;
}

void show_match_orders_page(Runtime& runtime) {
  if (!runtime.match) return;
  OrderPanelState state = order_panel_load(*runtime.view, hud_page(runtime));
  const auto summary = summarize_order_panel(*runtime.match, state);
  const ui::hud::UnitTable table = order_panel_table(runtime.match.get());
  // With nothing selected the unit stays null, and so does its definition.
  const Unit* const unit = summary.count != 0 ? match_panel_unit(runtime) : nullptr;
  const UnitDef* definition = unit ? table.definition(unit->type_index) : nullptr;
  HudPage& page = hud_page(runtime);
  // The name is emptied for two reasons: is_showing then can't take the page for one already open,
  // and a name that is still empty afterwards shows that no page was loaded. In that case the old
  // name returns and the changed state is dropped.
  const std::string before = std::exchange(page.file, {});
  load_general_page(state, unit, definition, match_side_name_prefix(runtime.match.get(), side_table(runtime)),
                    order_panel_controls(runtime), order_panel_loader(runtime));
  if (page.file.empty()) {
    page.file = before;
    return;
  }
  order_panel_store(*runtime.view, page, state);
  page.build_page = 0;
  runtime.state.status_text = "Orders";
}

void toggle_order_button(Runtime& runtime, const std::string& name) {
  if (!runtime.match) return;
  OrderPanelState state = order_panel_load(*runtime.view, hud_page(runtime));
  // The gadget is sought without the prefix, but the toggle below gets the name as it came.
  const i32 gadget = find_gadget(&runtime, std::string{match_hud_action(name)}.c_str());
  order_panel_toggle(state, order_panel_table(runtime.match.get()), order_panel_controls(runtime), gadget, name.c_str(),
                     order_panel_events(runtime));
  order_panel_store(*runtime.view, hud_page(runtime), state);
}

std::string_view match_hud_action(std::string_view gadget) {
  // Something has to remain after the prefix: ARMLOAD becomes LOAD, while ARM alone stays whole.
  // The result points into the caller's characters and must not outlive them.
  if (gadget.size() > 3 && (gadget.starts_with("ARM") || gadget.starts_with("COR"))) gadget.remove_prefix(3);
  return gadget;
}

// Works on a copy that is never stored, so asking changes nothing in the panel. Without a match or
// a selection there is nothing to rule a command out, and the answer is yes.
bool order_command_available(Runtime& runtime, std::string_view command) {
  if (!runtime.match) return true;
  OrderPanelState state = order_panel_load(*runtime.view, hud_page(runtime));
  if (summarize_order_panel(*runtime.match, state).count == 0) return true;
  command = match_hud_action(command);
  // These two commands have other names on their buttons. The prefix has to be gone by now:
  // ARMGUARD becomes GUARD, then DEFEND.
  if (command == "GUARD") command = "DEFEND";
  if (command == "DGUN") command = "BLAST";
  const auto buttons = ui::hud::order_buttons();
  const auto button = std::ranges::find(buttons, command, &ui::hud::OrderButton::name);
  // A command without a button of its own is not held back here.
  return button == buttons.end() || order_offered(state, *button);
}

bool give_state_order(Runtime& runtime, u16 unit, const char* order, i32 value) {
  if (net_input_suspended(runtime)) return false;
  const u8 kind = data::mission_types::index_for_name(order);
  const ui::hud::UnitTable table = order_panel_table(runtime.match.get());
  const Unit* found = table.unit(unit);
  const UnitDef* definition = found ? table.definition(found->type_index) : nullptr;
  // Kind 0 stands for a name that is no order. False tells the caller that nothing was issued.
  if (kind == 0 || !definition || !ui::hud::group_order_reaches(order, *definition)) return false;
  issue_state_order(*runtime.match, unit, kind, value);
  return true;
}

void issue_group_mission(Runtime& runtime, u8 kind, i32 value, i32 second_value) {
  if (net_input_suspended(runtime)) return;
  if (!runtime.match || kind == 0 || kind >= data::mission_types::mission_type_count) return;
  auto& match = *runtime.match;
  const data::mission_types::OrderKind& order = data::mission_types::order_kind(kind);
  const bool aims = order.bits.order & data::mission_types::order_flag::has_target;
  // Only orders that aim take the unit under the pointer; for the others the target is 0, so that
  // a unit which happens to be there plays no part.
  const u16 target = aims ? pointer_state(runtime).cursor_unit : u16{0};
  // The try surrounds the whole loop: when one unit's order throws, those before it keep theirs
  // and those after it get none.
  try {
    for (const u16 unit : selected_local_ids(runtime)) {
      const UnitDef* definition = definition_of(match.world, match.world.units[unit]);
      // A unit is never its own target: when it is selected and under the pointer, the others get
      // the order and it is left out.
      if (unit == target || !definition || !ui::hud::group_order_reaches(order.name.data(), *definition)) continue;
      if (!can_begin(match, unit, kind, value)) continue;
      issue_or_cancel_order(match, unit, kind, queueing(runtime), target, nullptr, value, second_value);
    }
  } catch (const std::exception& error) {
    runtime.state.status_text = std::string{"assign: "} + error.what();
  }
}

}  // namespace zq::app
