/*
 * Explains in words and states what became of hardware acceleration. assess_renderer judges the
 * adapter; report_acceleration takes that judgement among its inputs, together with the tier and
 * rung in use and the recorded failures, and fills an AccelerationStatus. tier_description turns
 * the status into a sentence. Nearly all of it is ordered tests in which the first match wins, so
 * the order decides which of several true reasons the player reads.
 */
#include "app/drawing/renderer/acceleration-facts.h"

#include "platform/graphics/render-probe.h"

namespace zq::app {
namespace {

using namespace render_policy;
using State = AccelerationState;

std::string_view reach_text(AccelerationReach reach) {
  switch (reach) {
    case AccelerationReach::interface:
      return "the graphics card scales the interface";
    case AccelerationReach::magnified:
      return "the graphics card scales the interface and the zoomed-in view";
    case AccelerationReach::magnified_and_smoothed:
      return "the graphics card scales the interface and the zoomed-in view, and the zoomed-out view is smoothed";
    case AccelerationReach::smoothed:
      return "the zoomed-out view is smoothed";
    case AccelerationReach::none:
      return "the view is drawn as in the standard tier";
  }
  return "";
}

// Why the battlefield is not drawn by the card, though it was asked for.
std::string_view full_shortfall_note(State state) {
  switch (state) {
    case State::full_trial_unwritable:
      return " (Full's trial cannot be written)";
    case State::full_needs_memory:
      return " (there is too little memory for Full)";
    case State::full_stopped:
      return " (Full stopped for this run)";
    case State::full_failed_before:
      return " (Full failed before on this driver)";
    case State::full_lacks_feature:
      return " (the graphics card lacks a feature Full needs)";
    case State::full_waits_for_match:
      return " (Full waits for the game to end)";
    default:
      return "";
  }
}

// Goes through the reasons for missing Full only if Full was asked for. Without one, it tells of
// skipped records first and of smoothing last.
State basic_state(const TierInputs& in, const LadderState& rung, const RecordFacts& records) {
  if (acceleration_asked(in) == HardwareAcceleration::full) {
    if (in.full_failure == FullDrop::lacks_feature) return State::full_lacks_feature;
    // A recorded failure doesn't count as the reason when the command line itself asks for Full.
    if (in.records_refuse_full && in.option != HardwareAcceleration::full) return State::full_failed_before;
    if (in.full_failure == FullDrop::stopped_for_run) return State::full_stopped;
    if (in.full_failure == FullDrop::trial_unwritable) return State::full_trial_unwritable;
    if (in.full_failure == FullDrop::too_little_memory) return State::full_needs_memory;
    if (in.match_gate.kind != MatchKind::none && !in.match_gate.full_open) return State::full_waits_for_match;
  }
  if (records.skipped_any) return State::basic_after_failures;
  return rung.smoothing ? State::basic : State::basic_unsmoothed;
}

bool card_unusable(const TierInputs& in) {
  const bool test_failed = in.function_test == FunctionTestState::failed;
  // force_capable overrules the assessment of the adapter, but not a function test that failed.
  if (test_failed || in.force_capable) return test_failed;
  return in.assessment != Assessment::capable;
}

State unusable_state(const TierInputs& in, const RecordFacts& records) {
  // The records serve as an explanation only if every skipped one is accounted for. A single
  // unexplained one leads to from_next_start instead.
  const bool explained = records.skipped_any && !records.skipped_unexplained;
  if (explained && records.skipped_stopped_in_use) return State::stopped_in_use;
  if (explained && records.skipped_failed) return State::driver_failed;
  if (records.skipped_unexplained) return State::from_next_start;
  const bool lacks = in.assessment == Assessment::small_textures || in.function_test == FunctionTestState::failed;
  // A software renderer is reported as no usable card, even if its function test failed.
  return lacks && in.assessment != Assessment::software ? State::lacks_feature : State::no_usable_card;
}

bool environment_decides(const TierInputs& in) {
  // A named driver or windowless video has the last word unless the command line asks for the card
  // or force_capable is set.
  return (in.driver_named || in.windowless_video) && !flag_asks_for_card(in.option) && !in.force_capable;
}

State standard_state(const TierInputs& in, const RecordFacts& records) {
  // With a driver named by the environment, what lies on disk about earlier runs is left out of
  // account.
  const bool on_disk = in.records_on_disk && !in.driver_named;
  // A running match is given as the reason before the rest, except where its end would change
  // nothing: an unusable card, or a driver or memory failure in this run.
  if (in.match_gate.kind != MatchKind::none && !card_unusable(in) && in.running_failure != Drop::driver_failed &&
      in.running_failure != Drop::too_little_memory) {
    return State::match_runs;
  }
  if (in.running_failure == Drop::driver_failed) return State::driver_failed;
  if (in.running_failure == Drop::too_little_memory) return State::memory_failed;
  if (in.running_failure == Drop::error_stopped) return State::error_stopped;
  // Failures on record are passed over when the command line asks for the card; those of the
  // present run, tested above, are not.
  if (!flag_asks_for_card(in.option)) {
    if (records.driver_stopped_in_use) return State::stopped_in_use;
    if (records.driver_failed) return State::driver_failed;
  }
  if (in.left_over_sentinel && on_disk) return State::stopped_in_use;
  if (card_unusable(in)) return unusable_state(in, records);
  const bool unwritable = (on_disk && in.function_test == FunctionTestState::trial_unwritable) ||
                          in.running_failure == Drop::trial_unwritable;
  return unwritable ? State::cannot_save : State::from_next_start;
}

State state_of(const TierInputs& in, const LadderState& rung, RenderTier tier, const RecordFacts& records) {
  const bool explained = records.skipped_any && !records.skipped_unexplained;
  // Memory comes before everything else, even before acceleration being switched off, so a machine
  // below the least reads little_memory in either case.
  if (in.memory < least_memory) return explained ? State::little_memory_after_failures : State::little_memory;
  if (acceleration_asked(in) == HardwareAcceleration::off) {
    if (explained) return State::off_after_failures;
    return in.option ? State::off_by_option : State::off_by_setting;
  }
  if (environment_decides(in)) return State::environment_decides;
  if (tier == RenderTier::full) return State::full;
  return tier == RenderTier::basic ? basic_state(in, rung, records) : standard_state(in, records);
}

}  // namespace

AccelerationReach acceleration_reach(const LadderState& rung) {
  // Without the interface on the card, the rung's reach has no effect and smoothing alone decides.
  // Further down, smoothing outranks reach in the same way.
  if (!rung.interface) return rung.smoothing ? AccelerationReach::smoothed : AccelerationReach::none;
  if (rung.smoothing) return AccelerationReach::magnified_and_smoothed;
  return rung.reach ? AccelerationReach::magnified : AccelerationReach::interface;
}

// The tests run from the renderer itself to the adapter behind it, and capable is what remains
// when none applies.
Assessment assess_renderer(const platform::render_probe::AdapterFacts& facts, u32 texture_limit, bool before_vista) {
  namespace probe = platform::render_probe;
  constexpr u32 smallest_limit = 1024;
  if (facts.renderer == probe::software_renderer) return Assessment::software;
  if (before_vista && !probe::capable_before_vista(facts.renderer)) return Assessment::before_vista;
  // A limit of zero skips this test instead of failing it. 512 counts as small, 1024 passes.
  if (texture_limit && texture_limit < smallest_limit) return Assessment::small_textures;
  if (facts.under_wine) return Assessment::under_wine;
  if (facts.software_rasteriser) return Assessment::software_rasteriser;
  if (facts.virtual_adapter) return Assessment::virtual_adapter;
  // An adapter without a name matters only for renderers that adapter_needed picks out.
  const bool unknown = facts.adapter_source != probe::AdapterSource::named && probe::adapter_needed(facts.renderer);
  return unknown ? Assessment::unknown_adapter : Assessment::capable;
}

AccelerationStatus report_acceleration(const TierInputs& inputs, const LadderState& rung, RenderTier tier,
                                       const RecordFacts& records) {
  AccelerationStatus status;
  status.state = state_of(inputs, rung, tier, records);
  status.reach = acceleration_reach(rung);
  status.asked = acceleration_asked(inputs);
  const bool waits = status.state == State::match_runs || status.state == State::full_waits_for_match;
  // The kind of match is told only in the two states that wait for one to end.
  status.in_replay = waits && inputs.match_gate.kind == MatchKind::replay;
  // Too little memory makes the setting useless in any case; an unusable card does so unless the
  // driver failed during this run.
  const bool useless =
      inputs.memory < least_memory || (card_unusable(inputs) && inputs.running_failure != Drop::driver_failed);
  // Skipped records keep the setting open even where the card is useless, but not where the
  // environment decides.
  status.setting_locked = environment_decides(inputs) || (useless && !records.skipped_any);
  status.vsync_unavailable = inputs.assessment == Assessment::software && !inputs.force_capable;
  return status;
}

std::string_view standard_reason(State state) {
  switch (state) {
    case State::off_after_failures:
    case State::off_by_setting:
    case State::off_by_option:
      return "hardware acceleration is off";
    case State::little_memory_after_failures:
    case State::little_memory:
      return "it needs at least 2 GB of memory";
    case State::environment_decides:
      return "the environment names a driver";
    case State::memory_failed:
      return "there is too little memory";
    case State::match_runs:
      return "it waits for the game to end";
    case State::error_stopped:
      return "an error stopped it for this run";
    case State::driver_failed:
      return "the graphics driver failed";
    case State::stopped_in_use:
      return "the game stopped while using it";
    case State::no_usable_card:
      return "no usable graphics card was found";
    case State::lacks_feature:
      return "the graphics card lacks a feature";
    case State::cannot_save:
      return "the game cannot save its files";
    default:
      // Serves from_next_start and also catches states that have no reason of their own here.
      return "it takes effect from the next start";
  }
}

std::string tier_description(const AccelerationStatus& status) {
  if (status.state == State::full) return "full tier: the graphics card draws the battlefield and scales the interface";
  // Relies on the order of AccelerationState: the states of the basic tier have to stand at
  // full_trial_unwritable or after it, and those of the standard tier before. A new state in the
  // wrong place would be described as the wrong tier.
  if (status.state >= State::full_trial_unwritable)
    return std::string{"basic tier"}
        .append(full_shortfall_note(status.state))
        .append(": ")
        .append(reach_text(status.reach));
  return std::string{"standard tier: the processor draws everything ("}
      .append(standard_reason(status.state))
      .append(")");
}

}  // namespace zq::app
