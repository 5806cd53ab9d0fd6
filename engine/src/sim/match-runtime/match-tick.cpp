// One tick of the match: its steps in their order, which is part of the rules.
#include "base/enum-rows.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/dynamics/seam.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/land/wind.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/gifts.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/economy/match-economy.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/sight/match-knowledge.h"
#include "sim/rules/weapons/match-shots.h"

namespace zq::sim::match_runtime {

namespace {

// Numbers that whoever measures the match knows its stages by.
enum Stage : u32 { units_done = 1, players_done = 2, particles_done = 6, projectiles_done = 7, world_done = 8 };

}  // namespace

// Both host bases carry rules. The second gets the same ones as the first, so unit steps and
// ground orders go by equal values.
TickHost::TickHost(Match& owner) : simulation_state::Host(owner.rules_view()), match(owner) {
  ground_orders::Host::rules = simulation_state::Host::rules;
}

void Match::tick() {
  // Holds for one tick only, so it is cleared before anything in this tick can set it.
  commander_placement = CommanderPlacement::none;
  // The trace samples the state as the previous tick left it, before any step changes it.
  if (trace) trace->sample(*this);

  if (dynamics) {
    tick_with_bodies(*this);
  } else {
    TickHost host(*this);
    tick(host);
  }

  ai::prepare_match_computer_players(*this);
  update_player_slots();
  reach_stage(players_done);

  project_plot_occupants(*this);
  feature_runtime::tick_features(world, feature_host(*this));
  refresh_wind(*this);
  if (listeners->tick_hook.ticked) listeners->tick_hook.ticked(listeners->tick_hook.user);
  // A stage number can come more than once in a tick: world_done is also reported by the unit
  // steps and after sight has expired. A listener must not take it for the end of the tick.
  reach_stage(world_done);

  effect_particles::tick_particles(*scenery->effects, world, effect_host(*this));
  reach_stage(particles_done);
  visibility_state::expire_remembered_sight(knowledge->remembered_sight, static_cast<u32>(world.game_tick), true,
                                            sight_context(*this));
  reach_stage(world_done);
  effect_particles::start_debris_particles(*scenery->effects, world, effect_host(*this));
  reach_stage(particles_done);
  give_due_structure_gifts(*this);
}

void Match::tick(simulation_state::Host& host) {
  // Without a configured outcome no unit or projectile moves. The fault ends only this function;
  // the steps that follow in tick() still run.
  if (!contest->outcome_settings.configured) {
    return fault.raise("offline tick requires configured outcome identity and alliances");
  }
  resolve_effect_sequences(*this);
  // A failed step is noted as a fault, and the projectiles, explosions and path search of this
  // tick go on all the same.
  note_step(simulation_state::update_units(world_view, state.order_queues, host));
  reach_stage(units_done);
  update_projectiles(*this);
  reach_stage(projectiles_done);
  effect_particles::tick_explosions(*scenery->effects, world, effect_host(*this));
  reach_stage(world_done);
  advance_path_search();
}

void Match::reach_stage(u32 stage) {
  if (listeners->stage_hook.reached) listeners->stage_hook.reached(listeners->stage_hook.user, stage);
}

void Match::note_step(simulation_state::StepFault step) {
  using simulation_state::StepFault;
  // The rows stand in the order of the enum, which the assertion below checks at compile time. A
  // new fault needs its row at the matching place.
  constexpr base::EnumRow<StepFault, const char*> texts[] = {
      {StepFault::none, nullptr},
      {StepFault::budget, "order execution budget exhausted; unresolved handler failed to yield"},
      {StepFault::rotated_order_missing, "rotated order is not in primary queue"},
      {StepFault::unit_without_type, "unit has no type"},
      {StepFault::zero_maximum_health, "health percentage divisor is zero"},
      {StepFault::queues_do_not_cover_pool, "order queues do not cover the unit pool"},
      {StepFault::shared_physics_failed, "shared physical world could not advance or publish"}};
  static_assert(base::rows_in_order(texts));
  // none has a null text, so it must not reach raise().
  if (step != StepFault::none) fault.raise(base::said_of(texts, step));
}

// --- Players ---

void Match::update_player_slots() {
  // Players are handled in the order of their numbers, so later ones see what earlier ones changed
  // in this tick.
  for (u8 p = 0; p < player_count; ++p) {
    zq::Player& player = world.players[p];
    if (!simulation_state::takes_part(player)) continue;
    if (player.controller == controller::computer) {
      ai::tick_match_computer_orders(*this, p);
    } else {
      computer_players->players[p].active = false;  // a computer that takes the seat again begins anew
    }
    // Targets of a remote player are not swept here, but the knowledge and sight of that player
    // are still brought up to date.
    if (player.controller != controller::remote)
      sweep_weapon_targets(*this, p, player.controller == controller::computer);
    refresh_player_knowledge(*this, p);
    update_player_sight(*this, player);
    if (player.next_settlement_tick > world.game_tick) continue;
    // Adding to the due tick, not to the current one, keeps the rhythm. Were the interval 30, a
    // settlement due at 90 but reached at 92 would be followed by one at 120, not 122.
    player.next_settlement_tick += settlement_ticks;
    settle_player(p);
  }
  end_abandoned_match(*this);
}

// What comes round once a second for each player.
void Match::settle_player(u8 p) {
  const zq::Player& player = world.players[p];
  // This comes before the flags are read, so a match that ends now already stops the local
  // player's income in this settlement.
  if (p == world.local_player) advance_local_outcome(*this);
  constexpr u16 ends = scenario::outcome_flag::over | scenario::outcome_flag::counting;
  const bool undecided = (contest->outcome_state.flags & ends) == 0;
  // A player who has lost all units gets no more income, while one who has not created any yet
  // still does. Players not simulated here are left out.
  if (simulation_state::simulated_here(player) && undecided && (player.units_owned != 0 || player.units_created == 0)) {
    update_player_economy(*this, p);
  }
  follow_alliances_in_sight(*this);
  if (p == world.viewing_player) scan_contacts(*this);
}

}  // namespace zq::sim::match_runtime
