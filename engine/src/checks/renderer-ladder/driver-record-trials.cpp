// Trials of what the records keep against a driver itself. They speak of the hardware driver, whichever one runs.
#include <algorithm>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/render-tier.h"
#include "base/scoped-value.h"
#include "checks/renderer-ladder/record-bench.h"

namespace zq::app {
namespace {

using namespace render_policy;
using namespace renderer_state;

// Plays a run that died in `stage`: the sentinel it would have left, such as "create" and the
// driver's name, is put in place, and the next start finds it.
void crash_at(RecordBench& b, const std::string& stage) {
  b.leave_over_sentinel(stage + " " + b.l.host.record_driver());
  b.start_after_crash();
}

// One crash is not enough for a record, so the same sentinel is left twice in a row with no good
// run between. `otherwise` lets a trial that is about this very rule give its own message.
void crash_twice_in_creation(RecordBench& b, const char* otherwise = "the driver was not recorded failed-driver") {
  crash_at(b, "create");
  crash_at(b, "create");
  b.l.expect(b.driver().failed_driver.failure == RecordedFailure::stopped, otherwise);
}

// The count turns into a bool, so one attempt or several give true. An attempt that was refused
// counts as well.
bool attempted(const RecordBench& b) {
  return std::ranges::count(b.l.host.attempts, b.hardware_driver, &CreationAttempt::driver);
}

// Compares the whole list, so skipping a second driver, or the same one twice, fails too.
bool skipped(const RecordBench& b) { return b.l.host.skipped_drivers == std::vector{b.hardware_driver}; }

// The event alone only asks for a rebuild; the frames drawn after it carry the rebuild out and let
// the records take the loss.
void lose_device(RecordBench& b) {
  b.frames(2);
  b.l.post_render_event(SDL_EVENT_RENDER_DEVICE_LOST);
  b.frames();
}

// The watch is emptied first so that earlier resets don't count towards these three. They are
// posted with no frame between them.
void reset_three_times(RecordBench& b) {
  b.frames(2);
  b.l.run.reset_watch = {};
  for (u32 reset = 0; reset < 3; ++reset) b.l.post_render_event(SDL_EVENT_RENDER_DEVICE_RESET);
  b.frames();
}

void software_sentinel(RecordBench& b) {
  // Holds for this function alone: the name is put back on return, and the sentinels that
  // left_over_sentinel leaves afterwards speak of the hardware driver again.
  const base::ScopedValue own_name{b.l.host.faults.record_driver, ""};
  b.start_and_draw();
  crash_at(b, "standard");
  crash_at(b, "standard");
  b.l.expect(!b.driver().failed_driver, "software was recorded failed-driver");
}

void left_over_sentinel(RecordBench& b) {
  RendererLadder& l = b.l;
  software_sentinel(b);
  // A folder of its own keeps the records of the software half out of the hardware half.
  b.use_folder("hardware-sentinel");
  b.start_and_draw();
  crash_at(b, "standard");
  l.expect(b.driver().strike.kind == StrikeKind::standard, "a left-over standard sentinel was not struck");
  // The strike has to be gone before the create sentinels are tried, so that the record below
  // comes from those two crashes and not from the earlier one.
  b.frames();
  b.pass_start();
  l.expect(b.driver().strike.kind == StrikeKind::none, "a clean pass did not clear the strike");
  crash_twice_in_creation(b, "the same create sentinel twice in a row was not recorded failed-driver");
  l.expect(!attempted(b) && skipped(b), "the walk did not skip the recorded driver");
  b.frames(3);
  b.expect_notice(NoticeKind::driver_failed);
  l.expect_status(AccelerationState::basic_after_failures, "the status did not say another driver is in use");
}

// The records only advise: when nothing else starts, a driver that has failed is better than none.
void advice(RecordBench& b) {
  RendererHost& host = b.l.host;
  b.start_and_draw();
  crash_twice_in_creation(b);
  bool refused = false;
  // Drivers other than software are refused at every call, software at its first call only:
  // exchange gives false then, and true from the second on. The first walk therefore starts
  // nothing, and the walk with the records ignored ends on software.
  const base::ScopedValue refusal{host.faults.refuse, [&refused](std::string_view driver) {
                                    return driver != platform::render_probe::software_renderer ||
                                           !std::exchange(refused, true);
                                  }};
  b.start();
  b.l.expect(host.records_ignored && host.renderer && attempted(b),
             "the walk did not start again with the records ignored");
}

void adapter(RecordBench& b) {
  RendererLadder& l = b.l;
  const std::string card = "Example Graphics 3000", other_card = "Example Graphics 4000";
  std::string& reported = l.host.faults.adapter_name;
  // A reference, so each later test reads the name as the latest start or rebuild left it.
  const std::string& noted = l.host.records.records.adapter;
  reported = card;
  b.start_and_draw();
  l.expect(noted == card, "the start did not note the adapter");
  crash_twice_in_creation(b);

  // The recorded driver is skipped, so the name now comes from another driver, which words the
  // same card differently. Taking that for a new card would clear the record and bring the failed
  // driver back.
  reported = card + "/PCIe/SSE2";
  b.start();
  l.expect(skipped(b) && b.driver().failed_driver && noted == card && b.file_has("failed-driver." + b.hardware_driver),
           "a start that skipped a recorded driver took its driver's words for another adapter");
  // A rebuild reads the name again in the middle of a run. The strike shows that the loss was
  // counted, and the failure still being `stopped` shows that the older record was not replaced.
  lose_device(b);
  l.expect(b.driver().failed_driver.failure == RecordedFailure::stopped && b.driver().strike.kind == StrikeKind::lost &&
               noted == card,
           "a rebuild took its driver's words for another adapter and cleared the records");

  b.use_folder("adapter-other");
  reported = card;
  b.start_and_draw();
  reported = other_card;
  // The left-over sentinel alone would be a strike, as in left_over_sentinel. With another adapter
  // not even that may remain.
  crash_at(b, "standard");
  l.expect(b.no_driver_records() && noted == other_card, "another adapter did not clear the records");
}

void lost_device(RecordBench& b) {
  RendererLadder& l = b.l;
  const std::string key = "failed-driver." + b.hardware_driver;
  b.start();
  lose_device(b);
  // Copied, because the second loss further down changes the driver's records. The first loss
  // refuses acceleration and adds a strike, but leaves the driver itself in use.
  const DriverRecords once = b.driver();
  l.expect(once.accelerated_unusable.failure == RecordedFailure::lost && once.strike.kind == StrikeKind::lost &&
               !once.failed_driver,
           "a lost device did not record accelerated-unusable with a strike");
  b.frames(2);
  b.expect_notice(NoticeKind::card_unusable);
  b.start();
  l.expect(l.host.skipped_drivers.empty(), "a single lost device skipped the driver");
  b.frames(2);
  l.expect(b.standard_for(TierReason::records_refuse), "the start after a lost device did not stay standard");

  // The second loss happens inside a match on purpose: the record has to be in memory at once, but
  // must not reach the file until the main menu is back.
  l.fresh_skirmish();
  lose_device(b);
  l.expect(b.driver().failed_driver.failure == RecordedFailure::lost,
           "a second lost device in a row was not recorded failed-driver");
  l.expect(!b.file_has(key), "a record was written while the match ran");
  l.show_main_menu();
  l.expect(b.file_has(key), "the record was not written when the match ended");
  b.frames(3);
  b.expect_notice(NoticeKind::driver_failed);
  b.start();
  l.expect(skipped(b), "the start after two lost devices did not skip the driver");
}

void resets(RecordBench& b) {
  b.start();
  reset_three_times(b);
  b.l.expect(b.driver().accelerated_unusable.failure == RecordedFailure::resets &&
                 b.driver().strike.kind == StrikeKind::resets,
             "three resets did not record accelerated-unusable with a strike");
  // The first start makes a run with no resets, and the second start is the one that sees this and
  // clears the strike. The next three resets then count as a first time again.
  b.start_and_draw(2);
  b.start();
  b.l.expect(b.driver().strike.kind == StrikeKind::none, "a clean run did not clear the strike");
  reset_three_times(b);
  b.l.expect(!b.driver().failed_driver && b.driver().strike.kind == StrikeKind::resets,
             "resets after a clean run recorded failed-driver");
}

void present_repeats(RecordBench& b) {
  // The first round leaves a strike, the second meets the same error in a new run and turns it
  // into a record.
  for (u32 run = 0; run < 2; ++run) {
    b.start_and_draw(2);
    b.l.provoke(RenderFaultPoint::present);
  }
  b.l.expect(b.driver().failed_driver.failure == RecordedFailure::present,
             "the same present error in two runs was not recorded failed-driver");
}

void small_machine(RecordBench& b) {
  RendererLadder& l = b.l;
  // One GiB, half of the 2 GiB below which the tier stays standard.
  l.host.faults.machine_memory = u64{1} << 30;
  b.start_and_draw(2);
  l.expect(b.standard_for(TierReason::little_memory) &&
               l.host.tier_inputs.function_test == FunctionTestState::not_run && !b.trial() && !b.file_has("trial"),
           "a machine under 2 GiB ran the function test or wrote a trial");
  AccelerationStatus status = acceleration_status(l.runtime);
  l.expect(status.state == AccelerationState::little_memory && status.setting_locked,
           "the status did not say it needs the memory, with the row locked");
  // The card isn't used for acceleration here, so a loss says nothing against it and
  // accelerated-unusable stays empty. The strikes still add up over the two runs and put the
  // driver itself on record.
  for (u32 run = 0; run < 2; ++run) {
    lose_device(b);
    l.expect(!b.driver().accelerated_unusable, "a lost device under 2 GiB recorded accelerated-unusable");
    b.start();
  }
  l.expect(b.driver().failed_driver.failure == RecordedFailure::lost,
           "two lost devices in a row under 2 GiB were not recorded failed-driver");
  b.frames();
  status = acceleration_status(l.runtime);
  l.expect(status.state == AccelerationState::little_memory_after_failures && !status.setting_locked,
           "a skipped driver under 2 GiB did not show, with the row free");
}

constexpr RecordTrial driver_trials[] = {
    {"records-sentinel", left_over_sentinel},
    {"records-advice", advice},
    {"records-adapter", adapter},
    {"records-lost", lost_device},
    {"records-resets", resets},
    {"records-present", present_repeats},
    {"records-small", small_machine},
};

}  // namespace

// The table has static storage, so the span stays valid for as long as the program runs.
std::span<const RecordTrial> driver_record_trials() { return driver_trials; }

}  // namespace zq::app
