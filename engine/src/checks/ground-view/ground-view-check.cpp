/*
 * Proves that drawing leaves a battle unchanged and that the ground view shows it well. The map
 * controls are tried first, then the battle is played undrawn, from the map and from the ground,
 * with the results gathered in one Proof. sum_up compares the passes tick by tick, writes the
 * tables and report and prints the figures. judge comes last and throws at the first requirement
 * that fails, so its order decides which message is seen.
 */
#include "checks/ground-view/ground-view-check.h"

#include <cstdio>
#include <iomanip>
#include <iostream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/receipts.h"
#include "checks/ground-view/passes.h"

namespace zq::app {
namespace ground_view {
namespace {

struct Comparison {
  // Zero stands for no mismatch, which is free to use because ticks count from 1.
  u32 first_state_mismatch_tick = 0;
  Observation peaks;  // of the ground pass
};

// Bundles the counters that must agree between passes, so that they can be compared in one step.
// The counts of drawn things are left out.
auto presentation_of(const Observation& o) {
  return std::tuple{o.presentation_fragments, o.presentation_shatter_events, o.presentation_fragment_spawns};
}

// Walks the three passes in step, so each must already hold an observation for every battle tick.
Comparison compare_passes(const Proof& proof, Table& checkpoints) {
  using O = Observation;
  Comparison result;
  for (u32 tick = 1; tick <= battle_ticks; ++tick) {
    // Observations are stored from index 0: tick 1 is at 0, and tick 30 at 29.
    const O &u = proof.passes[undrawn_pass][tick - 1], &m = proof.passes[map_pass][tick - 1],
            &g = proof.passes[ground_pass][tick - 1];
    // Keeps the first differing tick and goes on, so the later ticks still reach the table. judge
    // turns it into a failure.
    if (!result.first_state_mismatch_tick && (u.state != m.state || u.state != g.state))
      result.first_state_mismatch_tick = tick;
    // Two comparisons with the undrawn pass are enough to make all three equal.
    require(presentation_of(u) == presentation_of(m) && presentation_of(u) == presentation_of(g),
            "drawing changed presentation fragment event or tick progression");
    // Each counter takes its own maximum, so the peaks need not come from one tick: 5 projectiles
    // at tick 10 and 8 debris at tick 40 are both kept. For a running total that does not fall,
    // the maximum is the final value.
    for (const auto count : {&O::projectiles, &O::losses, &O::explosions, &O::debris, &O::fragments, &O::drawn_debris,
                             &O::drawn_fragments, &O::presentation_fragments, &O::drawn_presentation_fragments,
                             &O::presentation_shatter_events, &O::presentation_fragment_spawns})
      result.peaks.*count = std::max(result.peaks.*count, g.*count);
    // The values follow the column names given in sum_up, so a change to one needs the same change
    // in the other. Effect counts come from the ground pass.
    checkpoints.row(tick, u.state.world, m.state.world, g.state.world, u.state.random, m.state.random, g.state.random,
                    u.state.lcg, m.state.lcg, g.state.lcg, g.projectiles, g.losses, g.explosions, g.debris, g.fragments,
                    g.drawn_debris, g.drawn_fragments, g.presentation_fragments, g.drawn_presentation_fragments,
                    g.presentation_shatter_events, g.presentation_fragment_spawns);
  }
  return result;
}

void write_proof(const Proof& proof, const Comparison& comparison) {
  using std::quoted;
  const FrameEvaluation& f = proof.frames;
  const Observation& peaks = comparison.peaks;
  // Both arrays are indexed by EvidenceKind, so the lists in the report read projectile,
  // explosion, debris, fragment. A new kind would need another entry written out by hand.
  const auto &central = f.frames_with.central, &contrast = f.frames_with.contrast;
  // A panel folder means the panel was asked for; a panel tick other than zero is what reports the
  // snapshot as saved.
  const bool requested = !proof.panel.folder.empty();
  Report report;
  // Text goes through std::quoted to carry its own quotation marks, while numbers, flags and
  // bracketed lists are passed without them.
  report.add("projection", quoted("perspective"))
      .add("eye", '[', proof.entry.eye.x, ", ", proof.entry.eye.y, ", ", proof.entry.eye.z, ']')
      .add("vertical_fov_radians", proof.entry.lens)
      .add("pitch_radians", proof.entry.pitch)
      .add("camera_clearance", proof.entry.clearance)
      .add("ticks", battle_ticks)
      .add("simulation_ticks_per_second", 30)
      .add("frames_per_tick", 2)
      .add("frame_rate", 60)
      .add("first_capture_tick", proof.first_capture_tick)
      .add("first_loss_tick", proof.first_loss_tick)
      .add("last_capture_tick", proof.last_capture_tick)
      .add("frames", f.ground.frames)
      .add("paired_map_frames", f.map.frames)
      .add("width", f.width)
      .add("height", f.height)
      .add("frame_bytes_sha256", quoted(hex_digest(f.ground.hasher)))
      .add("map_frame_bytes_sha256", quoted(hex_digest(f.map.hasher)))
      .add("framing_scope", quoted("same-tick submitted effect centers and terrain/model-bound camera receipts"))
      .add("readback_scope",
           quoted("unmodified native RGB; local spatial contrast is not semantic effect identification"))
      .add("runtime_panel_requested", requested)
      .add("runtime_panel_snapshot_saved", proof.panel.tick != 0)
      .add("runtime_panel_export_observed_tick", proof.panel.tick)
      .add("runtime_panel_scope",
           quoted(requested ? "production panel over this native battle; exact rendered tick is in panel summary"
                            : "not requested"))
      .add("evaluated_frames", f.ground.frames)
      .add("useful_subject_frames", f.useful_subject_frames)
      .add("minimum_subject_scale_ratio", f.minimum_subject_scale_ratio)
      .add("maximum_abs_pitch_radians", f.maximum_abs_pitch)
      .add("central_projectile_approach_frames", f.central_projectile_approach_frames)
      .add("central_destruction_frames", f.central_destruction_frames)
      .add("central_effect_frames", '[', central[0], ',', central[1], ',', central[2], ',', central[3], ']')
      .add("contrast_effect_frames", '[', contrast[0], ',', contrast[1], ',', contrast[2], ',', contrast[3], ']')
      .add("first_state_mismatch_tick", comparison.first_state_mismatch_tick)
      .add("peak_projectiles", peaks.projectiles)
      .add("losses", peaks.losses)
      .add("peak_explosions", peaks.explosions)
      .add("peak_debris", peaks.debris)
      .add("peak_fragments", peaks.fragments)
      .add("peak_drawn_debris", peaks.drawn_debris)
      .add("peak_drawn_fragments", peaks.drawn_fragments)
      .add("peak_presentation_fragments", peaks.presentation_fragments)
      .add("peak_drawn_presentation_fragments", peaks.drawn_presentation_fragments)
      .add("presentation_shatter_events", peaks.presentation_shatter_events)
      .add("central_presentation_fragment_frames", f.frames_with.central_presentation)
      .add("contrast_presentation_fragment_frames", f.frames_with.contrast_presentation)
      .add("presentation_fragment_spawns", peaks.presentation_fragment_spawns);
  require(report.write(proof.evidence.folder / "proof.json"), "cannot write the native proof report");
}

// Before the verdict, so that a failure leaves all there is to know.
Comparison sum_up(Proof& proof) {
  Evidence& evidence = proof.evidence;
  // Stays unopened when no evidence is kept, yet compare_passes still sends it rows. Its
  // comparison is needed either way.
  Table checkpoints;
  if (evidence.kept())
    require(checkpoints.open(evidence.folder / "state-checkpoints.csv",
                             "tick,undrawn_world,map_world,ground_world,undrawn_random,map_random,ground_random,"
                             "undrawn_lcg,map_lcg,ground_lcg,projectiles,losses,explosions,debris,fragments,"
                             "drawn_debris,drawn_fragments,presentation_fragments,drawn_presentation_fragments,"
                             "presentation_shatter_events,presentation_fragment_spawns"),
            "cannot write the state checkpoints");
  // Fills the checkpoint table, so it has to run before that table is asked whether its writes
  // succeeded.
  const Comparison comparison = compare_passes(proof, checkpoints);
  const FrameEvaluation& f = proof.frames;
  std::printf("ground view RGB hashes: ground %s, map %s\n", hex_digest(f.ground.hasher).c_str(),
              hex_digest(f.map.hasher).c_str());
  if (evidence.kept()) {
    // The tables are checked before the report is written, so a failed table write stops the run
    // without a new proof.json.
    for (Table* table :
         {&evidence.frames, &checkpoints, &evidence.framing, &evidence.effects, &evidence.shatter_events})
      require(table->written(), "a capture evidence write failed");
    write_proof(proof, comparison);
  }
  const Observation& peaks = comparison.peaks;
  std::cout << "ground view: " << battle_ticks << " ticks, " << f.ground.frames << " native frames with "
            << f.map.frames << " paired map frames; projectiles " << peaks.projectiles << ", losses " << peaks.losses
            << ", explosions " << peaks.explosions << ", debris " << peaks.debris << ", fragments " << peaks.fragments
            << "; first state mismatch " << comparison.first_state_mismatch_tick << '\n';
  std::printf(
      "ground framing: %u/%u useful subjects; scale ratio %.3f minimum; %u approach and %u explosion/breakup frames in "
      "the central safe region\n",
      f.useful_subject_frames, f.ground.frames, f.minimum_subject_scale_ratio, f.central_projectile_approach_frames,
      f.central_destruction_frames);
  return comparison;
}

void judge(const Proof& proof, const Comparison& comparison) {
  const Observation& peak = comparison.peaks;
  const FrameEvaluation& f = proof.frames;
  // Each kind needs a frame, but not the same frame. The separate count of central destruction
  // frames asks for an explosion together with debris or a fragment in one frame.
  const auto of_destruction = [](const auto& frames) {
    return frames[explosion_sprite] && frames[debris] && frames[fragment];
  };
  require(!comparison.first_state_mismatch_tick, "a drawn pass changed the world or random streams at tick " +
                                                     std::to_string(comparison.first_state_mismatch_tick));
  require(peak.projectiles && peak.losses && peak.explosions,
          "actual weapons did not produce projectiles, losses and explosions");
  require(peak.debris && peak.fragments && peak.drawn_debris && peak.drawn_fragments,
          "actual COB destruction did not produce visible debris and shatter fragments");
  require(peak.presentation_shatter_events && peak.presentation_fragment_spawns && peak.presentation_fragments &&
              peak.drawn_presentation_fragments,
          "genuine COB shatter events did not produce submitted presentation fragments");
  // These totals are raised by ground frames alone, so passing here also shows that there was at
  // least one.
  require(f.frames_with.central_presentation && f.frames_with.contrast_presentation,
          "actual presentation fragments lack central projection and native readback contrast");
  // Two frames are due for each tick, with the first and last tick included: ticks 100 to 129 are
  // 30 ticks and need 60 frames in each view. Equal totals of another size would fail as well.
  require(
      f.ground.frames == f.map.frames && f.map.frames == 2 * (proof.last_capture_tick - proof.first_capture_tick + 1),
      "projectile approach, impact and breakup have incomplete same-tick paired captures");
  // Equality means that not a single ground frame may miss one of the conditions in judge_framing.
  require(f.useful_subject_frames == f.ground.frames,
          "an action camera is obstructed, off-center, overhead or farther away than the map view");
  require(f.central_projectile_approach_frames,
          "the central ground view missed projectile approach before the first destruction");
  require(of_destruction(f.frames_with.central) && f.central_destruction_frames,
          "submitted explosions, debris and shatter fragments missed the central ground view");
  // Being projected into the middle is not enough: the pixels read back around some explosion,
  // debris and fragment centres must also differ in colour.
  require(of_destruction(f.frames_with.contrast),
          "projected destruction centers have no non-uniform native readback neighborhoods");
}

}  // namespace
}  // namespace ground_view

// Runs the whole check in a fixed order and leaves by exception when a requirement fails. The
// options are held by reference, so the mute set here stays on in the runtime afterwards.
void check_ground_view(Runtime& runtime) {
  using namespace ground_view;
  Options& options = runtime.options;
  require(!options.headless_check && runtime.sdl.renderer, "a native window and renderer are required");
  // Extra units would make it another battle than the one the requirements are meant for.
  require(!options.busy_combat && options.stage.empty(),
          "the proof uses the common benchmark army without additional placements");
  options.mute = true;
  Proof proof{{}, Evidence{ground_evidence_folder(options)}};
  // Begins and leaves a battle of its own, so it comes before the measured passes.
  check_map_controls(runtime);
  // All three passes must be complete before sum_up, which reads them side by side.
  for (const Pass pass : {undrawn_pass, map_pass, ground_pass}) play_pass(runtime, proof, pass);
  // sum_up is an argument here, so it has finished its files and printed lines before judge can
  // throw.
  judge(proof, sum_up(proof));
  // Reached after a passed verdict, and then just when a mission is set.
  if (options.mission) capture_foliage(runtime, proof.evidence);
}

}  // namespace zq::app
