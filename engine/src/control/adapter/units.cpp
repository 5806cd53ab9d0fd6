// Units as the player knows them: own ones fully, others while they are in sight, radar contacts roughly.
#include <cinttypes>
#include <cstdio>

#include "control/adapter/queries.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/rules/economy/unit-activation.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::app::local_control {
namespace {

using activation_bit::active, activation_bit::cloaked;

// Whether a unit is active or cloaked is given for any unit passed in. For a unit of another
// player the remaining keys are absent, not null, so a client has to test for them.
Node unit_state_record(const AdapterState& adapter, const Unit& unit) {
  Node state = object({{"active", boolean(unit.activation & active)}, {"cloaked", boolean(unit.activation & cloaked)}});
  if (!owned(adapter, unit)) return state;
  put(state, "cloak_requested", boolean(unit.state_flags & unit_state::cloak_wanted));
  put(state, "move", integer(unit.move_order()));
  put(state, "fire", integer(unit.fire_order()));
  put(state, "cargo_count", integer(loaded_child_count(*adapter.match, unit)));
  put(state, "extracted_metal", number(unit.metal_extraction));
  return state;
}

Node unit_record(const AdapterState& adapter, const Unit& unit) {
  const UnitDef& type = adapter.world().unit_defs[unit.type_index];
  const bool own = owned(adapter, unit);
  // `build_remaining` falls to 0 as the unit is built: 0.25 left is a progress of 0.75. "finished"
  // needs exactly 0, so a unit with a tiny remainder is still unfinished.
  Node record = object({{"handle", handle_of(adapter, unit.index)},
                        {"type_id", integer(unit.type_index)},
                        {"name", game_text(adapter, text_of(type.name))},
                        {"key", game_text(adapter, text_of(type.unit_name))},
                        {"owner", integer(unit.player_id)},
                        {"relationship", string(own                       ? "owned"
                                                : friendly(adapter, unit) ? "allied"
                                                                          : "enemy")},
                        {"position", position({unit.x, unit.y, unit.z})},
                        {"health", integer(unit.health)},
                        {"max_health", integer(type.max_damage)},
                        {"build_remaining", number(unit.build_remaining)},
                        {"progress", number(1.0f - unit.build_remaining)},
                        {"finished", boolean(unit.build_remaining == 0)},
                        {"state", unit_state_record(adapter, unit)}});
  // An own unit's record leaves here without an "orders" key. For others the key is present as
  // null, with the reason.
  if (own) return record;
  put(record, "orders", null());
  put(record, "orders_reason", string("not_disclosed"));
  return record;
}

// "units" and the pagination, of the living units that are `wanted`.
template <class Wanted>
Node unit_page(const AdapterState& adapter, const Page& page, Wanted wanted) {
  // Goes through the slots in rising order from 1, so the order of the pages is stable while the
  // units stay the same.
  Node units = array();
  i64 total = 0;
  for (u32 slot = 1; slot < adapter.lifetimes.size(); ++slot) {
    const Unit* unit = live_unit(adapter, slot);
    // The order of the tests matters. `wanted` is asked about each living unit, also those outside
    // the page, and `total` grows for each match before the page decides. The total thus covers
    // all pages, and `get_selection` can gather its digest inside `wanted`.
    if (unit && wanted(*unit) && page.holds(total++)) append(units, unit_record(adapter, *unit));
  }
  Node answer = object({{"units", std::move(units)}});
  put_pagination(answer, page, total);
  return answer;
}

// The middle of the square of 32 world units in which it stands.
i64 roughly(i32 fixed) { return (static_cast<i16>(fixed >> 16) & ~31) | 16; }

// Lists what the player has on radar without seeing it. It writes the paging keys into `answer`
// itself and returns the contacts for the caller to put there.
Node radar_contacts(AdapterState& adapter, const Page& page, Node& answer) {
  Node contacts = array();
  i64 total = 0;
  for (const u16 slot : adapter.match->knowledge->sightings[adapter.player].contact_units()) {
    const Unit* unit = live_unit(adapter, slot);
    // A disclosed enemy is already in "units" with its full record, so it must not appear here a
    // second time.
    if (!unit || friendly(adapter, *unit) || disclosed(adapter, slot)) continue;
    // A reference into the slot's lifetime: the number given below is kept there, and later calls
    // report the same contact under the same id.
    i64& id = adapter.lifetimes[slot].contact_id;
    // Numbers are given before the page is consulted, so contacts outside it get theirs too. Once
    // the serial reaches `max_exact_integer`, a contact without a number keeps 0 and is neither
    // listed nor counted.
    if (id == 0 && adapter.contact_serial < max_exact_integer) id = ++adapter.contact_serial;
    if (id == 0 || !page.holds(total++)) continue;
    // The high half of a coordinate is its whole part. An x of 1000 lies in the square from 992 to
    // 1023 and is sent as 1008, and -5 is sent as -16.
    append(contacts, object({{"contact_id", integer(id)},
                             {"position", cell(roughly(unit->x), roughly(unit->z))},
                             {"approximate", boolean(true)},
                             {"type_id", null()},
                             {"reason", string("radar_only")}}));
  }
  put(answer, "contacts_truncated", boolean(page.cuts(total)));
  put(answer, "contacts_next_offset", page.next_offset(total));
  return contacts;
}

}  // namespace

Node get_unit(AdapterState& adapter, const Node& params) {
  return unit_record(adapter, resolve(adapter, find(params, "handle")));
}

Node list_units(AdapterState& adapter, const Node& params) {
  const Page page = read_page(params, "Invalid unit pagination.");
  // Without "ownership" the filter is "all". A word that sets none of the three flags below is
  // refused.
  const Node* given = find(params, "ownership");
  const std::string_view filter = given ? string_value(given).value_or("") : "all";
  const bool all = filter == "all";
  const bool own = all || filter == "owned", allies = all || filter == "allied", enemies = all || filter == "visible";
  require_params(own || allies || enemies, "Invalid ownership filter.");

  Node answer = unit_page(adapter, page, [&](const Unit& unit) {
    // Ownership is asked before friendship, so an own unit falls under `own` even where `friendly`
    // holds for it too. Each group must also pass `disclosed`.
    return (owned(adapter, unit) ? own : friendly(adapter, unit) ? allies : enemies) && disclosed(adapter, unit.index);
  });
  // The same page is applied to units and contacts, each with its own total. For "owned" and
  // "allied" the contacts are an empty array and the two `contacts_` paging keys are absent.
  Node contacts = enemies ? radar_contacts(adapter, page, answer) : array();
  put(answer, "contacts", std::move(contacts));
  return answer;
}

// Pages the player's selected units and adds a digest over all of them. The digest is complete
// only when `unit_page` has returned, so it is put into the answer afterwards.
Node get_selection(AdapterState& adapter, const Node& params) {
  constexpr u64 fnv_basis = 0xcbf29ce484222325, fnv_prime = 0x100000001b3;
  u64 digest = fnv_basis;  // of the whole selection, so that a client sees a change without paging
  Node answer = unit_page(adapter, read_page(params, "Invalid selection pagination."), [&](const Unit& unit) {
    if (!owned(adapter, unit) || !(unit.state_flags & unit_state::selected)) return false;
    // The generation is mixed in beside the index, so that a new unit in a reused slot changes the
    // digest. Each step depends on the one before, and the fixed slot order is what gives the same
    // selection the same digest. An empty selection leaves `fnv_basis`.
    digest =
        ((digest ^ unit.index) * fnv_prime ^ static_cast<u64>(adapter.lifetimes[unit.index].generation)) * fnv_prime;
    return true;
  });
  // Sixteen digits and the closing zero. The digest goes out as text because many JSON readers
  // hold numbers as doubles, which cannot carry 64 bits exactly.
  char digits[17];
  std::snprintf(digits, sizeof digits, "%016" PRIx64, digest);
  put(answer, "digest", string(digits));
  return answer;
}

}  // namespace zq::app::local_control
