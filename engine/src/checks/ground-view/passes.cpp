/*
 * Plays the same battle once for each pass and notes an Observation after every tick. The undrawn
 * pass has to come first, because its counts choose the ticks whose frames the later passes
 * capture and evaluate. The ground pass also enters the observer camera, polls the panel with its
 * frames and waits for the panel's export. What the passes share lies in Proof: observations,
 * capture range, evidence and frame evaluation. Each pass starts from the main menu and goes back
 * to it, which lets the next one begin.
 */
#include "checks/ground-view/passes.h"

#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/statistics.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/match-clock.h"
#include "checks/match-units.h"
#include "checks/skirmish-view.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/health/unit-health.h"

namespace zq::app::ground_view {
namespace {

constexpr u32 shatter_tick = 160, captured_after_loss = 119;

u64 in_use(const auto& slots) {
  return static_cast<u64>(std::ranges::count_if(slots, [](const auto& slot) { return slot.in_use != 0; }));
}

// Gathers the counts of one tick from the simulation, its effects and the models to be drawn.
// Without a shatter world the presentation counts stay zero, and the fragments are those of the
// simulation alone.
Observation observe(Runtime& runtime) {
  const World& world = runtime.match->world;
  const auto& effects = *runtime.match->scenery->effects;
  const MatchModels& models = match_models(runtime);
  // The projectile count is signed; a negative one would turn into a huge number when cast to u64,
  // so it is held at zero first.
  Observation seen{.state = battle_state(runtime),
                   .projectiles = static_cast<u64>(std::max(world.projectile_count, 0)),
                   .explosions = effects.explosion_count,
                   .debris = in_use(effects.debris),
                   .fragments = in_use(effects.fragments),
                   .drawn_debris = models.draws.debris.size(),
                   .drawn_fragments = models.draws.fragments.size()};
  for (const Player& player : std::span{world.players}.first(player_count)) seen.losses += player.losses;
  if (!models.shatter) return seen;
  // The inner assignment is done first, and its value is then added: fragments holds those of the
  // simulation and those of the picture together, while presentation_fragments holds only the
  // latter.
  seen.fragments += seen.presentation_fragments = in_use(models.shatter->world.fragments);
  for (const FragmentDraw& draw : models.draws.fragments)
    seen.drawn_presentation_fragments += is_presentation_fragment(runtime, draw);
  seen.presentation_shatter_events = models.shatter->captured;
  seen.presentation_fragment_spawns = models.shatter->fragments;
  return seen;
}

// With just so much damage that its script bursts it into fragments.
void shatter_a_trooper(Runtime& runtime) {
  sim::match_runtime::Match& match = *runtime.match;
  const u16 type = type_named(runtime, "ARMPW");
  const std::span units{match.world.units, match.world.unit_count};
  const auto trooper = std::ranges::find_if(units, [&](const Unit& unit) {
    return unit.type_index == type && unit.player_id == match.world.local_player && lives(unit) && unit.health >= 1;
  });
  require(trooper != units.end(), "the authored shatter fixture has no surviving Trooper");
  const i64 full = definition_of(match.world, *trooper)->max_damage, percent = trooper->health_percent_before;
  require(full >= 1 && percent <= 100, "the authored shatter fixture has invalid health state");
  // Overkill is the missing health percentage of full health, rounded up. With full 255 and
  // percent 67 it is (33 * 255 + 99) / 100 = 85, and the check below gets (33 + 67) / 2 = 50.
  // Rounded down to 84 it would get 32 instead of 33, and so 49.
  const i64 overkill = ((100 - percent) * full + 99) / 100, damage = trooper->health + overkill;
  require(std::in_range<i16>(damage), "the authored shatter damage does not fit its canonical event");
  require((100 * overkill / full + percent) / 2 == 50, "the authored shatter damage does not select severity 50");
  apply_damage_event(match, match.slots[trooper->index], nullptr, static_cast<i16>(damage),
                     sim::unit_health::weapon_hit, 0);
}

// Draws two frames for each tick, halfway and at its end. Only ticks within the capture range read
// the picture back and evaluate it; for the others draw_frame gets a null picture and just
// renders.
void draw_tick(Runtime& runtime, Proof& proof, Pass pass, u32 tick) {
  const bool captured = tick >= proof.first_capture_tick && tick <= proof.last_capture_tick;
  FramePicture picture;
  for (const f32 fraction : {0.5f, 1.0f}) {
    draw_frame(runtime, fraction, captured ? &picture : nullptr);
    if (pass == ground_pass) poll_panel(runtime);
    if (!captured) continue;
    // The last value of the frame's description tells whether the tick still lies before the first
    // loss.
    const CentralEffects effects =
        evaluate_frame(runtime, {picture, tick, fraction, tick < proof.first_loss_tick}, proof.frames, proof.evidence);
    // Waits only in the ground pass, and only at a captured frame whose effects show destruction.
    // If no such frame comes while the panel is due, end_on_ground waits for it after the last
    // tick.
    if (pass == ground_pass && proof.panel.due() && effects.destruction()) proof.panel.await(runtime, tick);
  }
}

void begin_on_ground(Runtime& runtime, Proof& proof) {
  proof.entry = enter_observer(runtime);
  FramePicture picture;
  draw_frame(runtime, 1, &picture);
  poll_panel(runtime);
  require(shows_something(picture), "the native ground readback is empty or uniform");
  require(proof.frames.takes_size_of(picture), "paired map and ground frames use different canvas dimensions");
  proof.evidence.keep("ground-initial.ppm", picture);
}

void choose_captured_ticks(Proof& proof) {
  const auto& ticks = proof.passes[undrawn_pass];
  // The member pointer serves as the predicate, so this finds the first observation whose count is
  // not zero. Index 0 holds tick 1, hence the added one; 0 is left to mean that no tick had any.
  const auto first_with = [&](u64 Observation::*count) {
    const auto found = std::ranges::find_if(ticks, count);
    return found == ticks.end() ? 0 : static_cast<u32>(found - ticks.begin()) + 1;
  };
  proof.first_capture_tick = first_with(&Observation::projectiles);
  proof.first_loss_tick = first_with(&Observation::losses);
  require(proof.first_capture_tick && proof.first_loss_tick > proof.first_capture_tick,
          "the actual battle did not provide projectile approach before destruction");
  // A first loss at tick 200 gives 319, which makes 120 ticks with the loss itself. A first loss
  // at tick 400 would give 519 and is held to 480, the end of the battle.
  proof.last_capture_tick = std::min(proof.first_loss_tick + captured_after_loss, battle_ticks);
}

void keep_last_map(Runtime& runtime, const Evidence& evidence) {
  FramePicture picture;
  draw_frame(runtime, 1, &picture);
  require(shows_something(picture), "the native map readback is empty");
  evidence.keep("map-final.ppm", picture);
}

void end_on_ground(Runtime& runtime, PanelExport& panel) {
  if (panel.due()) panel.await(runtime, battle_ticks);
  require(set_metal_ground_view(runtime, false) && !metal_ground_view(runtime),
          "the observer could not leave its ground camera");
  report_metal_statistics(runtime);
}

}  // namespace

void play_pass(Runtime& runtime, Proof& proof, Pass pass) {
  begin_battle(runtime);
  if (pass == ground_pass) begin_on_ground(runtime, proof);
  for (u32 tick = 1; tick <= battle_ticks; ++tick) {
    drain_events("the native proof window was closed");
    // Comes before the step, at the same tick in all passes, so that each of them simulates the
    // same battle.
    if (tick == shatter_tick) shatter_a_trooper(runtime);
    step_match_simulation(runtime);
    proof.evidence.note_shatter_events(runtime, pass);
    if (pass != undrawn_pass) draw_tick(runtime, proof, pass, tick);
    // Noted after the drawing, so a drawn pass counts the models as its frames left them. One
    // entry per tick keeps index and tick in the fixed relation that choose_captured_ticks relies
    // on.
    proof.passes[pass].push_back(observe(runtime));
  }
  if (pass == undrawn_pass) choose_captured_ticks(proof);
  if (pass == map_pass && proof.evidence.kept()) keep_last_map(runtime, proof.evidence);
  if (pass == ground_pass) end_on_ground(runtime, proof.panel);
  leave_for_main_menu(runtime);
}

}  // namespace zq::app::ground_view
