// Trials of what the records keep of failures in the accelerated tiers, and of the player's wish for another try.
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "checks/renderer-ladder/record-bench.h"
#include "ui/engine-settings/dialog/dialog-records.h"

namespace zq::app {
namespace {

using namespace render_policy;
using namespace renderer_state;
using ui::engine_settings::DialogAction;

// The keys end in the driver's name, so these trials look for records against software. The trial
// text names the path, the tier and the driver, and has to match the file exactly.
constexpr const char *basic_key = "accelerated-unusable.software", *full_key = "full-unusable.software",
                     *full_trial = "path full software";

// The detail is the failing call without the driver's reason: "SDL_CreateTexture of a scene tile:
// out of memory" becomes "SDL_CreateTexture-of-a-scene-tile". The same call failing for another
// reason thus counts as the same failure.
bool struck_for_call(const RecordBench& b, std::string_view call) {
  const Strike strike = b.driver().strike;
  return strike.kind == StrikeKind::call && strike.detail == call;
}

// An error marked own_fault stops the tier for this run but must leave no strike, because it says
// nothing about the driver.
void own_error(RecordBench& b) {
  RendererLadder& l = b.l;
  b.start_and_draw();
  take_acceleration_error(
      l.runtime, {"the prescale target is smaller than the source it is to hold", AccelerationFault::own_fault});
  b.frames();
  l.expect(!l.accelerated() && l.host.tier_inputs.running_failure == Drop::error_stopped && b.no_driver_records(),
           "an error of the game's own did not drop the tier, or was struck against the driver");
  l.expect_status(AccelerationState::error_stopped, "the status did not say an error stopped it");
}

void run_with_failing_call(RecordBench& b) {
  RendererLadder& l = b.l;
  b.start_and_draw();
  // Matters in the second run above all: the strike of the first must not yet have kept the tier
  // standard, or there would be no failure to repeat.
  l.expect(l.accelerated(), "the tier was not accelerated before the failure");
  take_acceleration_error(l.runtime,
                          {"SDL_CreateTexture of a scene tile: out of memory", AccelerationFault::driver_fault});
  l.expect(!l.accelerated() && l.host.tier_inputs.running_failure == Drop::driver_failed,
           "the failure did not drop the tier");
}

// Needs a driver already recorded as unusable for acceleration, and goes through three retries:
// one cancelled, one cancelled after a new failure, and one confirmed. Until the dialog closes,
// the records are cleared in memory while the file keeps them.
void retries(RecordBench& b) {
  RendererLadder& l = b.l;
  b.retry_in_settings();
  l.expect(b.no_driver_records() && b.file_has(basic_key), "Off then On did not clear the records in memory alone");
  b.frames();
  l.expect(l.accelerated(), "the retry did not try the graphics card at once");
  b.close_settings(DialogAction::cancel);
  l.expect(!b.no_driver_records(), "Cancel did not put the records back");
  b.frames();
  l.expect(b.standard_for(TierReason::records_refuse), "the records put back did not keep the tier standard");

  b.retry_in_settings();
  b.frames();
  // Fails while the old records are out of memory. The strike has to be written beside them at
  // once, since a crash before the dialog closes would otherwise lose it.
  take_acceleration_error(l.runtime, {"SDL_SetRenderTarget: device removed", AccelerationFault::driver_fault});
  l.expect(b.file_has("strike.software") && b.file_has(basic_key),
           "a strike during the retry did not reach the file beside the records it cleared");
  b.close_settings(DialogAction::cancel);
  // Cancel merges the two: the old record comes back, and the strike is the one found during the
  // retry, not the one from before.
  l.expect(
      b.driver().accelerated_unusable.failure == RecordedFailure::call && struck_for_call(b, "SDL_SetRenderTarget"),
      "Cancel did not put back the records with the strike found since");

  b.retry_in_settings();
  b.close_settings(DialogAction::ok);
  l.expect(b.no_driver_records() && !b.file_has(basic_key), "OK did not write the records cleared");
}

void accelerated_failure_and_retry(RecordBench& b) {
  own_error(b);
  run_with_failing_call(b);
  b.l.expect(struck_for_call(b, "SDL_CreateTexture-of-a-scene-tile"), "the failure was not struck");
  // The same call fails in the next run, which turns the strike into a record. The third start
  // then has to stay standard without being told to.
  run_with_failing_call(b);
  b.l.expect(b.driver().accelerated_unusable.failure == RecordedFailure::call,
             "the same failure in the next run was not recorded");
  b.start_and_draw();
  b.l.expect(b.standard_for(TierReason::records_refuse), "the start after the record did not stay standard");
  retries(b);
}

// --- The full tier ---

DriverRecords crash_in_full(RecordBench& b) {
  b.leave_over_trial(full_trial);
  b.start_after_crash();
  b.l.expect(!b.driver().accelerated_unusable, "a left-over full trial counted against basic");
  return b.driver();
}

void left_over_full_trial(RecordBench& b) {
  RendererLadder& l = b.l;
  b.set_option(HardwareAcceleration::full);
  // Lets the start's own trial pass first, so that the trial found after the first full frame can
  // only be full's.
  b.start_and_pass();
  l.fresh_skirmish();
  l.full_frame();
  l.expect(b.trying(AcceleratedPath::full), "full's first frame did not write its trial and sentinel");
  l.expect(b.file()["trial"] == full_trial, "full's trial did not reach the file");
  l.draw(60);
  l.expect(b.settled(), "full's first frames did not pass");
  l.show_main_menu();

  const DriverRecords once = crash_in_full(b);
  l.expect(same_strike(once.strike, {StrikeKind::path, AcceleratedPath::full}) && !once.full_unusable,
           "the first left-over full trial was not a strike alone");
  // The second crash in a row turns the strike into a record, and the strike is used up by it.
  const DriverRecords twice = crash_in_full(b);
  l.expect(twice.full_unusable.failure == RecordedFailure::stopped && twice.strike.kind == StrikeKind::none,
           "the second left-over full trial in a row was not recorded");
  b.frames(3);
  // The command line outranks the record: the refusal is read and noted, yet full still runs.
  l.expect(l.host.tier_inputs.records_refuse_full && l.full(),
           "the record was not read, or --hardware-acceleration=full did not ignore it");
  b.expect_notice(NoticeKind::full_unusable);

  // With the option taken away the player's setting decides, and unlike the option it obeys the
  // record, so the tier falls to basic.
  b.set_option({});
  b.set_setting(HardwareAcceleration::full);
  b.frames();
  l.expect(!l.full() && l.accelerated() && l.run.decision.full_blocker == FullBlocker::records,
           "the setting's full did not fall to basic");
  l.expect(!full_allowed(l.host.records.records, "software"), "the record does not keep full off the driver");
  b.set_setting(HardwareAcceleration::basic);

  // With crash evidence the first left-over trial is enough for a record. A new folder is needed,
  // because the record made above would satisfy the test by itself.
  l.host.faults.crash_evidence = true;
  b.use_folder("full-first-trial");
  b.set_option(HardwareAcceleration::full);
  b.start_and_draw();
  l.expect(crash_in_full(b).full_unusable.failure == RecordedFailure::stopped,
           "the first left-over full trial was not recorded where the first counts");
}

void unwritable_full_trial(RecordBench& b) {
  RendererLadder& l = b.l;
  b.set_option(HardwareAcceleration::full);
  b.start_and_pass();
  // Blocked after the start has passed, so that full's trial is the first write to fail. Full must
  // not run without its trial on disk, since a crash would then leave no trace for the next start.
  b.block_file();
  l.fresh_skirmish();
  l.draw();
  l.expect(!l.full() && l.accelerated() && l.host.tier_inputs.full_failure == FullDrop::trial_unwritable &&
               b.no_driver_records(),
           "full whose trial could not be written did not fall to basic with nothing struck");
  l.expect(b.settled(), "full's unwritten trial left a sentinel or a trial");
  l.expect_status(AccelerationState::full_trial_unwritable, "the status did not say the game cannot save its files");
  b.unblock_file();
  // A file that can be written again isn't enough; the player's Off then On is what makes the game
  // try full once more.
  l.off_then_on();
  l.full_frame();
  l.expect(b.trying(AcceleratedPath::full), "Off then On did not write full's trial");
  l.show_main_menu();
}

// One whole run in which the card fails during a full frame. Going to the main menu ends the
// match, and records are held back from the file until then.
DriverRecords run_with_card_failure(RecordBench& b, const char* otherwise) {
  RendererLadder& l = b.l;
  b.set_option(HardwareAcceleration::full);
  b.start_and_draw();
  l.fresh_skirmish();
  l.full_frame();
  l.provoke(RenderFaultPoint::card);
  l.expect(!l.full(), otherwise);
  l.show_main_menu();
  return b.driver();
}

void card_failure_record(RecordBench& b) {
  RendererLadder& l = b.l;
  const char *not_struck = "the card's failure was not struck",
             *not_recorded = "the same failure in the next run was not recorded";
  // A copy of the records after the first run. That run may leave a strike only; the second run
  // with the same failure replaces the strike with the record.
  const DriverRecords once = run_with_card_failure(b, not_struck);
  l.expect(once.strike.kind == StrikeKind::card && !once.full_unusable, not_struck);
  const DriverRecords twice = run_with_card_failure(b, not_recorded);
  l.expect(twice.full_unusable.failure == RecordedFailure::card && twice.strike.kind == StrikeKind::none, not_recorded);
  l.expect(b.file_has(full_key), "the record did not reach the file");
  b.start_and_draw(3);
  b.expect_notice(NoticeKind::full_unusable);

  // The option would run full whatever the records say, so it is removed before the retry is made
  // through the setting.
  b.set_option({});
  b.retry_in_settings(HardwareAcceleration::full);
  b.close_settings(DialogAction::ok);
  l.expect(b.no_driver_records() && !b.file_has(full_key), "the raise did not clear the record");

  run_with_card_failure(b, not_struck);
  // This start follows the failing run, so the strike stands. The run it begins has no failure,
  // and the start after it clears the strike.
  b.start();
  l.expect(b.driver().strike.kind == StrikeKind::card, "the strike did not stand at the next start");
  b.start();
  l.expect(b.no_driver_records(), "a clean run did not clear the strike");
}

constexpr RecordTrial failure_trials[] = {
    {"records-call", accelerated_failure_and_retry},
    {"records-full-trial", left_over_full_trial},
    {"records-full-unwritable", unwritable_full_trial},
    {"records-card", card_failure_record},
};

}  // namespace

std::span<const RecordTrial> failure_record_trials() { return failure_trials; }

}  // namespace zq::app
