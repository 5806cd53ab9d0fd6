// Stockpile builds check: every unit that stockpiles rounds queues them by its button, and keeps them in a saved game.
#include <algorithm>

#include "app/match/setup/match-content.h"
#include "checks/hud/finished-structure.h"
#include "checks/hud/hud-check.h"
#include "checks/hud/hud-checks.h"
#include "data/mission-types.h"
#include "sim/match-runtime/orders/queues.h"
#include "ui/hud/orders/build-buttons.h"

namespace zq::app {
namespace {

// Places one finished structure of each type whose first weapon stockpiles, then clicks that
// weapon's button and reads the match's own queue back after the clicks. The silos' numbers tie
// the steps together: place makes one, queue_rounds selects it and leaves its queue empty, and
// visit_orders goes on from the selection and weapon page that queue_rounds left open. The silo
// with the cheapest round then builds one for real. stockpile_a_round leaves it with one round
// held and one queued, which is the exact state that keep_through_a_save expects, so those two
// must run in that order.
struct StockpileCheck : HudCheck {
  using HudCheck::HudCheck;

  // Looks at weapon slot 0 alone, so a type that stockpiles in a later slot is not listed.
  // Counting begins at 1 because type 0 stands for no unit, as the lookups by type_index elsewhere
  // in this check show.
  std::vector<u16> stockpiling_types() const {
    std::vector<u16> types;
    const MatchContent& content = match_content(runtime);
    for (u16 type = 1; type < content.type_names.size(); ++type) {
      const auto* definition = unit_definition(match(), type);
      const auto* weapon = definition ? content.weapons.find(definition->weapons[0]) : nullptr;
      if (weapon && (weapon->flags & weapon_flag_stockpile)) types.push_back(type);
    }
    return types;
  }
  // Weapon types count from 1 while the table counts from 0: type 1 reads entry 0 and type 256
  // reads entry 255. Type 0 and numbers above 256 give null.
  const WeaponDef* first_weapon(u16 silo) const {
    const u32 weapon = unit(silo).weapons[0].weapon_type;
    return weapon >= 1 && weapon <= 256 ? &world().weapon_defs[weapon - 1] : nullptr;
  }
  // Puts both resources on one scale, so that rounds can be ranked: a round of 10 metal and 500
  // energy weighs 10 * 60 + 500 = 1100. The weapon must exist, which place has required for each
  // silo.
  f32 cost_of_round(u16 silo) const {
    constexpr f32 energy_for_metal = 60;
    return first_weapon(silo)->metal_per_shot * energy_for_metal + first_weapon(silo)->energy_per_shot;
  }
  i32 queued(u16 silo) const { return queued_build_count(match(), silo, 0); }
  i32 held(u16 silo) const { return unit(silo).weapons[0].stockpile; }

  // The page test sits in the loop's condition, so any page but the first build page answers empty
  // without a search.
  std::optional<std::size_t> weapon_button() const {
    const auto& gadgets = hud_gadgets(runtime);
    for (std::size_t i = 1; i < gadgets.size() && page().build_page == 1; ++i) {
      if (gadgets[i].common.active && (gadgets[i].common.commonattribs & ui::hud::builds_weapon)) return i;
    }
    return {};
  }
  void select(u16 silo) const { require(click_unit(silo), "did not select", type_name(silo)); }

  // Tries the commander's surroundings first and the rest of the map second. The weapon is tested
  // again on the placed unit, because the type list was made from the definitions and the later
  // steps read the unit's own slot.
  u16 place(u16 type) const {
    const auto* placed = place_finished_structure(runtime, type, commander());
    if (!placed) placed = place_finished_structure_anywhere(runtime, type, commander());
    require(placed, "could not place", match_content(runtime).type_names[type]);
    const WeaponDef* weapon = first_weapon(placed->index);
    require(weapon && (weapon->flags & weapon_flag_stockpile), type_name(placed->index),
            "has no stockpiling first weapon");
    return placed->index;
  }

  // Takes the queue from 0 to 1, 6, 1 and back to 0. Ending at 0 matters, since stockpile_a_round
  // later counts on its two clicks being the whole queue.
  void queue_rounds(u16 silo) const {
    const std::string name = type_name(silo);
    select(silo);
    snapshot("stockpile-" + name + "-selected.ppm");
    const auto button = weapon_button();
    require(button.has_value(), name, "did not open its weapon page when selected");
    const ui::gui_layout::Gadget& shown = hud_gadgets(runtime)[*button];
    const auto* fields = std::get_if<ui::gui_layout::ButtonFields>(&shown.fields);
    require(fields && !fields->grayedout && has_art(shown.common.name), name, "has no live, drawn weapon button");

    const MapPoint at = hud_gadget_centre(runtime, *button);
    sim::match_runtime::OrderRecordView records[2];
    click(at);
    // The count alone would not tell what kind of order was queued, so the record is read as well.
    require(queued(silo) == 1 && queue_records(match(), silo, true, records) == 1 &&
                records[0].kind == data::mission_types::build_weapon && records[0].value == 0,
            name, "did not queue one round as BuildWeapon");
    // One round was queued already, so five more make 6. The caption begins with a space because
    // no round is held yet; with one held and one queued it reads "1 +1".
    click(at, SDL_BUTTON_LEFT, true);
    require(queued(silo) == 6 && caption(*button) == " +6", name,
            "did not add five rounds with a shift-click and count them on the button");
    click(at, SDL_BUTTON_RIGHT, true);
    require(queued(silo) == 1, name, "did not take five rounds off with a shift right-click");
    click(at, SDL_BUTTON_RIGHT);
    require(queued(silo) == 0 && queue_records(match(), silo, true, records) == 0, name,
            "did not take the last round off with a right click");
  }

  // Matches the end of the name, so the tab is found whatever prefix stands before it.
  std::optional<std::size_t> tab(std::string_view ending) const {
    const auto& gadgets = hud_gadgets(runtime);
    for (std::size_t i = 1; i < gadgets.size(); ++i) {
      if (gadgets[i].common.name.ends_with(ending)) return i;
    }
    return {};
  }

  // False when its page has no such tab.
  bool visit_orders(u16 silo) const {
    // Needs the silo selected and its weapon page showing. A page without the tab is no failure;
    // the caller just does not count it.
    const auto orders = tab("ORDERS");
    if (!orders) return false;
    click(hud_gadget_centre(runtime, *orders));
    const auto build = tab("BUILD");
    require(build && page().build_page == 0, type_name(silo), "did not go to the order page on ORDERS");
    click(hud_gadget_centre(runtime, *build));
    require(weapon_button().has_value(), type_name(silo), "did not come back to its weapon page on BUILD");
    return true;
  }

  // Answers the ticks that the round took.
  i32 stockpile_a_round(u16 silo) const {
    const std::string name = type_name(silo);
    select(silo);
    const auto button = weapon_button();
    require(button.has_value(), name, "did not open its weapon page when selected");
    // Two clicks, so that one round is still queued when the first is finished and the save has
    // both numbers to keep.
    for (i32 i = 0; i < 2; ++i) click(hud_gadget_centre(runtime, *button));
    const i32 start = world().game_tick;
    // Waits 12,000 ticks at most and stops at the first held round. The unit is looked at on the
    // way, so a lost silo is reported as that and not as a round that did not come.
    ticks_until(12'000, [&] {
      require(unit(silo).type_index != 0, "lost a unit it placed");
      return held(silo) > 0;
    });
    require(held(silo) == 1 && queued(silo) == 1, name, "did not stockpile one round and keep one queued");
    require(caption(*button) == "1 +1", name, "did not show one round held and one queued");
    snapshot("stockpile-built.ppm");
    return world().game_tick - start;
  }

  void keep_through_a_save(u16 silo) const {
    const std::string name = type_name(silo);
    save_and_load("stockpile.sav");
    // The silo is known by its slot number alone, so the slot must hold the same type before its
    // counts mean anything.
    require(type_name(silo) == name, name, "was not restored in its slot");
    require(held(silo) == 1 && queued(silo) == 1, name, "lost its round or its queue in the save");
    // Selects anew and looks the button up again, so that the caption comes from a page opened
    // after the load.
    select(silo);
    const auto button = weapon_button();
    require(button && caption(*button) == "1 +1", name, "did not show its round and queue after the load");
    snapshot("stockpile-loaded.ppm");
  }
};

}  // namespace

void check_stockpile_builds(Runtime& runtime) {
  const StockpileCheck check{runtime, "stockpile build check"};
  check.start_skirmish();
  const std::vector<u16> types = check.stockpiling_types();
  check.require(!types.empty(), "found no unit type that stockpiles");

  std::vector<u16> silos;
  std::string names;
  i32 round_trips = 0;
  for (const u16 type : types) {
    const u16 silo = silos.emplace_back(check.place(type));
    check.queue_rounds(silo);
    // The answer adds 1 for a silo that went to ORDERS and back and 0 for one without the tab.
    round_trips += check.visit_orders(silo);
    names += (names.empty() ? "" : ", ") + check.type_name(silo);
  }

  // Building the cheapest round is meant to keep the wait short. On a tie the silo placed first is
  // taken.
  const u16 cheapest = std::ranges::min(silos, {}, [&](u16 silo) { return check.cost_of_round(silo); });
  const i32 ticks = check.stockpile_a_round(cheapest);
  check.keep_through_a_save(cheapest);
  check.say(names + " open their weapon page when selected and queue and drop rounds by one and by five; " +
            std::to_string(round_trips) + " went to ORDERS and back; " + check.type_name(cheapest) +
            " stockpiled a round in " + std::to_string(ticks) +
            " ticks and kept it and its queue through a save and a load");
}

}  // namespace zq::app
