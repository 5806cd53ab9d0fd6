/*
 * Decides for a frame whether the processor draws (standard) or the card does (basic or full), and
 * why. decide_render_tier looks for a reason against the card and, if there is none, for something
 * that blocks full. step_tier wraps it: it runs the function test when only that is open, narrows
 * the match gate by the outcome and tells the caller whether to switch. The test's result and the
 * gate live in TierInputs, so the same object has to be passed from frame to frame.
 */
#include "app/drawing/renderer/tiers/tier-policy.h"

#include "base/ascii.h"

namespace zq::app::render_policy {
namespace {

// Records count only if they are on disk and the environment named no driver; otherwise a
// left-over sentinel and an unwritable trial are passed over.
bool records_usable(const TierInputs& inputs) { return inputs.records_on_disk && !inputs.driver_named; }

// Why the processor has to draw, from what holds always to what may change soon.
TierReason standard_reason(const TierInputs& in) {
  const bool asked_on_command_line = flag_asks_for_card(in.option);
  if (!in.renderer_ready) return TierReason::no_renderer;
  if (in.director_mode) return TierReason::director;
  if (in.memory < least_memory) return TierReason::little_memory;
  if (in.option == HardwareAcceleration::off) return TierReason::option_off;
  // Asking for the card on the command line or forcing it as capable outranks the environment.
  if ((in.driver_named || in.windowless_video) && !asked_on_command_line && !in.force_capable)
    return TierReason::environment;
  if (acceleration_asked(in) == HardwareAcceleration::off) return TierReason::setting_off;
  if (in.assessment != Assessment::capable && !in.force_capable) return TierReason::incapable;
  if (in.function_test == FunctionTestState::failed) return TierReason::test_failed;
  if (in.left_over_sentinel && records_usable(in)) return TierReason::left_over_sentinel;
  // The command line outranks the records, but not a failure in this run, which is tested next.
  if (in.records_refuse_acceleration && !asked_on_command_line) return TierReason::records_refuse;
  if (in.running_failure != Drop::none) return TierReason::running_failure;
  if (in.device_wait) return TierReason::device_wait;
  if (in.match_gate.kind != MatchKind::none && !in.match_gate.accelerated_open) return TierReason::match_runs;
  if (in.function_test == FunctionTestState::trial_unwritable && records_usable(in))
    return TierReason::trial_unwritable;
  // Untested is the last reason of all, so step_tier can rely on it to mean that nothing else
  // stands against the card.
  return in.function_test == FunctionTestState::passed ? TierReason::none : TierReason::untested;
}

// Is asked only once the card may draw. `none` means that full wasn't wanted, `open` that nothing
// is in its way; the other values keep the tier at basic.
FullBlocker full_blocker(const TierInputs& in) {
  if (acceleration_asked(in) != HardwareAcceleration::full) return FullBlocker::none;
  if (in.records_refuse_full && in.option != HardwareAcceleration::full) return FullBlocker::records;
  if (in.full_failure != FullDrop::none) return FullBlocker::failure;
  return in.match_gate.kind == MatchKind::none || in.match_gate.full_open ? FullBlocker::open : FullBlocker::match_runs;
}

}  // namespace

// Full is open only if the card is in use as well, so the gate can't hold full without
// acceleration.
void begin_match(SharedMatchGate& gate, MatchKind kind, bool accelerated_now, bool full_now) {
  const bool accelerated = kind != MatchKind::none && accelerated_now;
  gate = {kind, accelerated, accelerated && full_now};
}

// The gate only ever closes here: a basic frame shuts full for the rest of the match, and a
// standard frame shuts both. With `in_use` set nothing is closed; step_tier passes it while the
// device is waited for, so that the card can come back in the same match.
void note_match_frame(SharedMatchGate& gate, RenderTier tier, bool in_use) {
  if (gate.kind == MatchKind::none || in_use) return;
  gate.accelerated_open &= tier != RenderTier::standard;
  gate.full_open &= tier == RenderTier::full;
}

// Not called by the engine.
void stop_until_match_end(SharedMatchGate& gate) {
  if (gate.kind != MatchKind::none) gate.accelerated_open = gate.full_open = false;
}

void end_match(SharedMatchGate& gate) { gate = {}; }

bool flag_asks_for_card(std::optional<HardwareAcceleration> option) {
  return option && *option != HardwareAcceleration::off;
}

// The command line replaces the setting in both directions, so `off` there beats a setting of
// full.
HardwareAcceleration acceleration_asked(const TierInputs& inputs) { return inputs.option.value_or(inputs.setting); }

TierDecision decide_render_tier(const TierInputs& inputs) {
  const TierReason reason = standard_reason(inputs);
  if (reason != TierReason::none) return {RenderTier::standard, reason, FullBlocker::none};
  const FullBlocker blocker = full_blocker(inputs);
  return {blocker == FullBlocker::open ? RenderTier::full : RenderTier::basic, TierReason::none, blocker};
}

TierStep step_tier(TierInputs& inputs, bool accelerated_now, const std::function<FunctionTestState()>& test) {
  TierDecision decision = decide_render_tier(inputs);
  // The result is stored in the inputs, so the test runs again on a later frame only if it left
  // them at not_run. The second decision makes it count for this very frame.
  if (decision.reason == TierReason::untested && test) {
    inputs.function_test = test();
    decision = decide_render_tier(inputs);
  }
  // Comes after the decision, so what this frame gives up binds the frames that follow.
  note_match_frame(inputs.match_gate, decision.tier, decision.reason == TierReason::device_wait);
  const bool accelerated = decision.tier != RenderTier::standard;
  const TierAction action = accelerated == accelerated_now ? TierAction::nothing
                            : accelerated                  ? TierAction::switch_on
                                                           : TierAction::switch_off;
  return {decision, action};
}

// Opens the way for another try: a test that failed is run again, while one that passed is kept
// and not repeated. The match gate isn't touched, so a tier closed during a match stays closed
// until its end.
void forget_failures(TierInputs& inputs) {
  if (inputs.function_test != FunctionTestState::passed) inputs.function_test = FunctionTestState::not_run;
  if (inputs.running_failure != Drop::too_little_memory) inputs.running_failure = Drop::none;
  if (inputs.full_failure != FullDrop::too_little_memory) inputs.full_failure = FullDrop::none;
}

bool windowless_video_driver(std::string_view driver) {
  return base::same_letters(driver, "dummy") || base::same_letters(driver, "offscreen");
}

}  // namespace zq::app::render_policy
