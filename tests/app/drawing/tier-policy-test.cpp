/*
 * Checks how the game chooses between the graphics card and the processor, and how it retreats
 * when the card or the memory fails. A set of inputs is turned into a tier with its reason, and
 * stepping that decision over time gives an action to switch the card on or off, held back while a
 * match runs. Within a tier, a ladder of rungs says how much the card does, from a start fitted to
 * the machine down to less costly ways. A memory guard watches samples over time and trips when
 * memory stays short. All of it works on plain values, so no window or renderer is needed.
 */
#include "app/drawing/renderer/tiers/tier-policy.h"

#include <gtest/gtest.h>

#include "app/drawing/renderer/acceleration-facts.h"
#include "app/drawing/renderer/tiers/memory-guard.h"
#include "app/drawing/renderer/tiers/tier-ladder.h"
#include "platform/memory/memory-samples.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::render_policy;

namespace {

// Times given to the memory guard are in nanoseconds.
constexpr u64 gigabyte = u64{1} << 30, second = 1'000'000'000;

// Inputs with nothing against the full tier. Each case spoils one or two of them, so the reason it
// expects can't come from elsewhere.
TierInputs good_machine() {
  TierInputs inputs;
  inputs.renderer_ready = inputs.records_on_disk = true;
  inputs.memory = 16 * gigabyte;
  inputs.function_test = FunctionTestState::passed;
  return inputs;
}

}  // namespace

TEST(TierPolicy, DecidesByTheFirstReasonThatHolds) {
  const struct {
    const char* name;
    // The lambdas capture nothing, which lets them be kept as plain function pointers.
    void (*change)(TierInputs&);
    // Members left out of a decision keep their defaults, so {RenderTier::basic} also claims that
    // there is no reason against it and no blocker.
    TierDecision decision;
    const char* text;
  } cases[] = {
      {"good",
       [](TierInputs&) {},
       {RenderTier::full, TierReason::none, FullBlocker::open},
       "full tier: the graphics card draws the battlefield and scales the interface"},
      {"basic is enough",
       [](TierInputs& in) { in.setting = HardwareAcceleration::basic; },
       {RenderTier::basic},
       "basic tier: the graphics card scales the interface"},
      {"one byte short",
       [](TierInputs& in) { in.memory = least_memory - 1; },
       {RenderTier::standard, TierReason::little_memory},
       "standard tier: the processor draws everything (it needs at least 2 GB of memory)"},
      {"switched off",
       [](TierInputs& in) { in.setting = HardwareAcceleration::off; },
       {RenderTier::standard, TierReason::setting_off},
       "standard tier: the processor draws everything (hardware acceleration is off)"},
      {"driver named",
       [](TierInputs& in) { in.driver_named = true; },
       {RenderTier::standard, TierReason::environment},
       "standard tier: the processor draws everything (the environment names a driver)"},
      {"driver named, but asked for",
       [](TierInputs& in) { in.driver_named = true, in.option = HardwareAcceleration::basic; },
       {RenderTier::basic},
       "basic tier: the graphics card scales the interface"},
      {"software",
       [](TierInputs& in) { in.assessment = Assessment::software; },
       {RenderTier::standard, TierReason::incapable},
       "standard tier: the processor draws everything (no usable graphics card was found)"},
      {"failed test",
       [](TierInputs& in) { in.function_test = FunctionTestState::failed; },
       {RenderTier::standard, TierReason::test_failed},
       "standard tier: the processor draws everything (the graphics card lacks a feature)"},
      {"software taken for a card, failed test",
       [](TierInputs& in) {
         // Forcing gets the renderer past its assessment but not past the function test. The
         // decision names the failed test, while the text still goes by the assessment and says
         // that no card was found.
         in.assessment = Assessment::software, in.force_capable = true;
         in.function_test = FunctionTestState::failed;
       },
       {RenderTier::standard, TierReason::test_failed},
       "standard tier: the processor draws everything (no usable graphics card was found)"},
      {"full failed before",
       [](TierInputs& in) { in.records_refuse_full = true; },
       {RenderTier::basic, TierReason::none, FullBlocker::records},
       "basic tier (Full failed before on this driver): the graphics card scales the interface"},
      {"stopped in this run",
       [](TierInputs& in) { in.running_failure = Drop::error_stopped; },
       {RenderTier::standard, TierReason::running_failure},
       "standard tier: the processor draws everything (an error stopped it for this run)"},
  };
  const LadderState rung = start_rung({.processors = 8, .memory = 16 * gigabyte});
  for (const auto& c : cases) {
    TierInputs inputs = good_machine();
    c.change(inputs);
    const TierDecision decision = decide_render_tier(inputs);
    EXPECT_EQ(decision, c.decision) << c.name;
    // The text is made from the inputs as well as the tier, so two cases with the same decision
    // can read differently.
    EXPECT_EQ(tier_description(report_acceleration(inputs, rung, decision.tier)), c.text) << c.name;
  }
}

TEST(TierPolicy, TestsTheRendererOnceAndKeepsAMatchToItsTier) {
  TierInputs inputs = good_machine();
  inputs.function_test = FunctionTestState::not_run;
  int tests = 0;
  // Counts its calls, to show that the renderer is tested when first needed and that the result is
  // then kept in the inputs.
  const auto test = [&tests] { return ++tests, FunctionTestState::passed; };
  // The second argument says whether the card is in use now. A good machine with it off is told to
  // switch on, and with it on there is nothing to do.
  EXPECT_EQ(step_tier(inputs, false, test).action, TierAction::switch_on);
  EXPECT_EQ(step_tier(inputs, true, test).action, TierAction::nothing);
  EXPECT_EQ(tests, 1);

  begin_match(inputs.match_gate, MatchKind::shared, true, true);
  inputs.running_failure = Drop::driver_failed;
  EXPECT_EQ(step_tier(inputs, true, test).action, TierAction::switch_off);
  // Forgetting the failure removes the reason for the switch, but the match gate still refuses.
  // Only end_match opens the way back, so a match that lost the card doesn't get it again halfway.
  forget_failures(inputs);
  EXPECT_EQ(step_tier(inputs, false, test).reason, TierReason::match_runs) << "given up until the match ends";
  end_match(inputs.match_gate);
  EXPECT_EQ(step_tier(inputs, false, test).action, TierAction::switch_on);
}

TEST(TierLadder, FitsTheMachine) {
  // The pixel-art filter needs its own flag from the machine. The plain inputs further down lack
  // it, and a rung taken over from here is cut accordingly.
  const LadderState strong =
      start_rung({.processors = 8, .memory = 16 * gigabyte, .direct3d11 = true, .pixelart = true});
  EXPECT_EQ(strong.smoothing, 1);
  EXPECT_TRUE(strong.reach && strong.interface && !strong.blend_allowed);
  EXPECT_EQ(strong.card_filter, CardFilter::pixel_art);
  // A light machine still lets the card scale the interface, but gets a quarter of the budget for
  // prescaling and no reach.
  const LadderState weak = start_rung({.processors = 2, .light_machine = true});
  EXPECT_TRUE(!weak.reach && weak.interface);
  EXPECT_EQ(weak.card_filter, CardFilter::quarter_budget);

  const LadderState lower = rung_without(strong, AcceleratedBuffer::magnified_world);
  EXPECT_EQ(describe_step(strong, lower), "the graphics card no longer magnifies the battlefield");
  // The second rung is the ceiling: one step up gives back what was taken away and goes no
  // further.
  EXPECT_EQ(step_up(lower, strong), strong);
  EXPECT_EQ(describe_step(weak, rung_without(weak, AcceleratedBuffer::prescale)),
            "the graphics card magnifies by plain linear filtering");

  // A rung that another machine reached is cut to what this one bears, and climbs from there.
  const StartInputs plain{.processors = 8, .direct3d11 = true};
  LadderState cut = start_rung(plain);
  // With 60 the smoothing stays as the machine's own start has it, and with 59 it becomes 2. In
  // both cases the filter is the one this machine can bear.
  EXPECT_EQ(resume_rung(plain, strong, 60), cut);
  cut.smoothing = 2;
  EXPECT_EQ(resume_rung(plain, strong, 59), cut);
  EXPECT_EQ(resume_rung({.processors = 2, .light_machine = true}, strong, 60), weak);

  // The scale is rounded up and then lowered until the enlarged picture fits the budget. 2.25
  // becomes 3, or 1920 by 1440. 4.5 would be 5, or 3200 by 2400, but a quarter of the budget
  // allows only 2. If nothing fits, the factor is 1.
  EXPECT_EQ(prescale_factor(prescale_budget(CardFilter::full_budget), 640, 480, 2.25), 3u);
  EXPECT_EQ(prescale_factor(prescale_budget(CardFilter::quarter_budget), 640, 480, 4.5), 2u);
  EXPECT_EQ(prescale_factor(100, 640, 480, 2), 1u);
}

TEST(MemoryGuard, TripsWhenMemoryStaysShort) {
  // Both known flags are set, so that the guard may rely on the free as well as the committed
  // memory.
  const auto sample = [](u64 free, u64 committed) {
    platform::SystemMemorySample taken;
    taken.total_physical = 16 * gigabyte;
    taken.available_physical = free;
    taken.process_committed = committed;
    taken.physical_known = taken.process_known = true;
    return taken;
  };
  MemoryGuard guard = make_memory_guard(16 * gigabyte);
  const auto low = sample(gigabyte / 2, gigabyte), fine = sample(4 * gigabyte, gigabyte);
  // Low at 10 and 12 seconds is not long enough. The good sample at 13 starts the count again, or
  // the one at 14 would already make four seconds. From 14 to 17 makes three, and the guard trips.
  EXPECT_FALSE(observe_memory(guard, low, 10 * second));
  EXPECT_FALSE(observe_memory(guard, low, 12 * second));
  EXPECT_FALSE(observe_memory(guard, fine, 13 * second)) << "a new spell begins";
  EXPECT_FALSE(observe_memory(guard, low, 14 * second));
  // One nanosecond after the last sample it is too early for another.
  EXPECT_FALSE(memory_guard_sample_due(guard, 14 * second + 1));
  EXPECT_TRUE(observe_memory(guard, low, 17 * second));
  EXPECT_EQ(memory_drop_reason(guard.tripped), "too little memory: free memory stayed under its threshold");
  // Once tripped, the guard refuses even a single byte, however much memory is free, until it is
  // told to retry.
  EXPECT_FALSE(memory_guard_allows(guard, fine, 1));
  retry_memory_guard(guard);
  EXPECT_TRUE(memory_guard_allows(guard, fine, gigabyte));
  // A request for all the 4 GB that are free is refused, while 1 GB of them is granted.
  EXPECT_FALSE(memory_guard_allows(guard, fine, 4 * gigabyte));
  // 9 GB committed by the process trips the guard on the first sample, although free memory is as
  // good as before.
  EXPECT_TRUE(observe_memory(guard, sample(4 * gigabyte, 9 * gigabyte), 20 * second)) << "at once";
}
