/*
 * Puts a long list of questions to a running match and gathers the answers as one row of words, so
 * that two matches can be compared by comparing rows. answers_of asks first about each living unit
 * and its orders, then about places on the map and along its edges, the session and what a player
 * can pay. Each helper appends to the same StateWords, so the order of calls is part of the
 * result. saved_game_of gives the match as the bytes of a saved game instead.
 */
#include "sim/battles/questions.h"

#include <array>
#include <cstdio>
#include <cstdlib>

#include "data/legacy-defs.h"
#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "saves/saved-game.h"
#include "sim/match-runtime/digests/state-words.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/orders/selection/gameplay-input.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/environment/world-environment.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/scenario/scenario.h"
#include "sim/rules/weapons/weapon-execution.h"
#include "view/pointer.h"

namespace zq::test {
namespace {

using sim::match_runtime::Match;
using sim::match_runtime::StateWords;

// Reads the orders in two ways, as records of both queues and through a visitor of the primary
// queue, so that a difference between the two views shows in the answers.
void ask_about_orders(Match& match, u16 unit, StateWords& answers) {
  // Room for eight records, used again for the secondary queue; only the first count of them are
  // fresh after each call.
  std::array<sim::match_runtime::OrderRecordView, 8> orders;
  for (const bool secondary : {false, true}) {
    const u32 count = queue_records(match, unit, secondary, orders);
    for (const auto& order : std::span(orders).first(count)) {
      answers.add(order.kind, order.queue_flags, order.order_flags, order.class_flags, order.target.index, order.point,
                  order.value, order.count, order.sighting_cell, order.issue_tick);
    }
  }
  // Captures nothing, so that it can be passed as a plain function; the answers reach it through
  // the void pointer, which has to point to a StateWords.
  const auto show = [](void* words, const sim::match_runtime::QueuedCommandView& order) {
    static_cast<StateWords*>(words)->add(order.kind, order.point, order.value);
  };
  visit_primary_queue(match, unit, show, &answers);
  answers.add(primary_order_command_flags(match, unit), self_destruct_remaining(match, unit), selectable(match, unit),
              takes_move_order(match, unit), unit_build_facing(match, match.state.units[unit]));
}

void ask_about_unit(Match& match, const zq::Unit& unit, std::span<const sim::trace::UnitSide> sides,
                    StateWords& answers) {
  // Zeroed, because the whole buffer goes into the answers and not just the text. Without that,
  // whatever lay behind the text would differ from run to run.
  std::array<char, 1024> text{};
  answers.add(format_unit(match.world, unit.index, sides, static_cast<u32>(match.world.game_tick), text.data(),
                          static_cast<u32>(text.size())));
  answers.add_all(text);
  for (u32 weapon = 0; weapon < 3; ++weapon) {
    // 150 units along x whatever way the unit faces, so some weapons have to turn for it and
    // others may not reach it.
    const FixedVec3 ahead{unit.x + 150 * 65536, unit.y, unit.z};
    answers.add(sim::weapon_execution::weapon_muzzle_offset(unit, weapon),
                sim::weapon_execution::slot_reaches_point(match.world, unit, ahead, weapon, match.rules_view()));
  }
  // One fixed place for all units, at (300, 40, 900) in whole units, so the angles depend on where
  // each unit stands.
  const FixedVec3 corner{300 * 65536, 40 * 65536, 900 * 65536};
  answers.add(sim::unit_movement::aim_angles({unit.x, unit.y, unit.z}, corner));
  ask_about_orders(match, unit.index, answers);
}

// What the pointer asks of the places that it comes by.
void ask_about_places(Match& match, StateWords& answers) {
  // Every tenth plot in both directions is enough to cover the map without asking about each one.
  constexpr i32 step = 10;  // plots
  const auto types = static_cast<u16>(match.world.unit_def_count);
  u16 type = 1;
  for (i32 row = 1; row < match.world.height_cells; row += step) {
    for (i32 column = 1; column < match.world.width_cells; column += step) {
      // A plot is 16 units wide and a unit is 65536, so a shift by 20 gives the plot's corner:
      // column 11 lies at x = 176.
      const FixedVec3 point{column << 20, 0, row << 20};
      answers.add(point_mapped(match, point), point_seen_by(match, 1, point), feature_word_under(match, point),
                  cell_or_footprint_corner_visible(match, 0, column, row, 2, 3, 20));
      // Types go round without 0, which is no kind of unit: with five types it runs 2, 3, 4, 1, 2.
      // The type is moved on before it is used, so the first place is asked about type 2.
      type = type + 1 < types ? static_cast<u16>(type + 1) : u16{1};
      // The facing follows the type, so a type is asked about with the same facing wherever it
      // comes up.
      const auto facing = static_cast<u8>(type % 4);
      answers.add(building_site(match, type, column, row, 0, 0, {.facing = facing}),
                  footprint_height(match, type, column, row, 1), site_clear_for(match, type, column, row, 0, 1, 0));
    }
  }
}

void ask_about_height(const World& world, i32 column, i32 row, StateWords& answers) {
  using namespace sim::feature_runtime;
  // Off the corner on purpose, by 5 and 11 of 16, so that a height between the corners is sampled:
  // column 3 gives x = 53.
  const i32 x = (column * 16 + 5) * 65536, z = (row * 16 + 11) * 65536;  // somewhere within the plot
  answers.add(plot_height(world, column, row), sample_height(world, x, z), mean_plot_height(world, x, z));
}

// What players can pay, and what they have selected.
void ask_about_means(World& world, StateWords& answers) {
  using namespace sim::unit_spawn;
  // A copy, since paying takes from the player; the match itself must stay as it was.
  zq::Player player = world.players[0];
  f32 energy = 0, metal = 0;
  // The first amount is read before anything is paid, and payments add up over the rounds, so
  // later ones meet a poorer player. For 2000 the player is asked for 500, then for 666.7 and 400.
  for (const f32 amount : {player.metal, 700.0F, 2000.0F, 9000.0F}) {
    answers.add(player_pay_metal(player, metal, amount / 4));
    answers.add(player_pay_resources(player, energy, metal, amount / 3, amount / 5), energy, metal);
  }
  std::array<zq::Unit*, 5> selected{};
  answers.add(sim::gameplay_input::collect_selected_units(world, selected));
  // All five places are answered, empty ones with 0, so the row keeps its length however many
  // units are selected.
  for (const zq::Unit* const unit : selected) answers.add(unit ? unit->index : u16{0});
}

// Where pointers slip off the map, and buildings would hang over its edge.
void ask_about_edges(Match& match, StateWords& answers) {
  const i32 width = match.world.width_cells, height = match.world.height_cells;
  const auto types = static_cast<u32>(match.world.unit_def_count);
  u32 asked = 0;
  // Eight rows by eight columns, from one plot before the map to the first one beyond it, with the
  // middle for comparison. The calls below must therefore cope with places that do not exist.
  for (const i32 row : {-1, 0, 1, height / 2, height - 3, height - 2, height - 1, height}) {
    for (const i32 column : {-1, 0, 1, width / 2, width - 3, width - 2, width - 1, width}) {
      const FixedVec3 point{column * 16 * 65536, 0, row * 16 * 65536};
      // Counting goes on through all 64 places, so neighbours get different types. Type 0 comes
      // round here too, unlike in ask_about_places.
      const auto type = static_cast<u16>(++asked % types);
      answers.add(point_mapped(match, point), point_seen_by(match, 1, point), feature_word_under(match, point),
                  cell_or_footprint_corner_visible(match, 0, column, row, 2, 3, 20));
      answers.add(building_site(match, type, column, row, 0, 0, {}), site_clear_for(match, type, column, row, 0, 1, 0));
      ask_about_height(match.world, column, row, answers);
    }
  }
}

void ask_about_session(Match& match, StateWords& answers) {
  using namespace sim::scenario;
  const World& world = match.world;
  for (const zq::Player& player : std::span(world.players).first(2)) answers.add(board_score(world, player));
  answers.add(connected_participants(world), computer_participants(world), defeated_player_watches(world),
              host_player_index(world));
  for (const GameKind kind : {GameKind::campaign, GameKind::skirmish, GameKind::multiplayer})
    answers.add(session_cheats_allowed(kind, world, false));
  const auto wind = sim::world_environment::wind_state(world);
  answers.add(wind.speed, wind.heading, particle_count(match));
}

void ask_for_reports(Match& match, StateWords& answers) {
  for (u8 player = 0; player < 2; ++player) {
    char* text = nullptr;
    std::size_t size = 0;
    std::FILE* const file = open_memstream(&text, &size);
    // The report is written to a FILE, so it is caught in memory rather than in a file on disk.
    sim::ai::write_match_computer_report(match, player, "map", "profile", file);
    // Text and size are only settled once the stream is closed, so they may not be read before
    // this. The buffer belongs to the caller afterwards and is freed when its bytes are in the
    // answers.
    std::fclose(file);
    answers.add_all(std::span(text, size));
    std::free(text);
  }
}

}  // namespace

std::vector<u32> answers_of(Match& match) {
  StateWords answers;
  // One entry for each unit of the world, filled once for all units and before the first of them
  // is formatted.
  std::vector<sim::trace::UnitSide> sides(match.world.unit_count);
  fill_trace_sides(match, sides);
  for (const zq::Unit& unit : match.state.units) {
    if (unit.type_index != 0) ask_about_unit(match, unit, sides, answers);
  }
  for (const auto& beam : nano_lasers(match)) answers.add(beam.source, beam.box_start, beam.box_extent);
  ask_about_places(match, answers);
  ask_about_edges(match, answers);
  ask_about_session(match, answers);
  ask_about_means(match.world, answers);
  // A match without computer players has no reports to give and leaves this part of the row out.
  if (match.computer_players) ask_for_reports(match, answers);
  // The words are a member of a local object, which a plain return would copy.
  return std::move(answers.words);
}

// Holds the match and its rule states but no separate meteors, unlike the bank that
// saved_and_loaded fills.
std::vector<u8> saved_game_of(const Match& match) {
  data::persist::Bank bank;
  data::persist::save_write_match(match, bank);
  data::persist::save_write_rule_states(bank, match);
  return bank_write_image(bank, data::persist::saved_game_description, false);
}

}  // namespace zq::test
