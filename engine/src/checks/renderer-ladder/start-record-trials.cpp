// Trials of what the records keep of a start, or of the first use of the card's paths, that never came to its end.
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/program/frame.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/runtime-services.h"
#include "app/screens/frontend/screen-packages.h"
#include "checks/renderer-ladder/record-bench.h"
#include "ui/engine-settings/dialog/dialog-records.h"
#include "ui/frontend-state/state-machine.h"

namespace zq::app {
namespace {

using namespace render_policy;
using namespace renderer_state;

bool stopped_while_accelerated(const RecordBench& b) {
  return b.driver().accelerated_unusable.failure == RecordedFailure::stopped;
}

// Two crashes in a row with no evidence of their cause: the first gives a strike and the next
// start still accelerates, while the second makes a record that keeps the driver standard. The
// notice is told once, and the record still holds at the start after.
void left_over_trial(RecordBench& b) {
  RendererLadder& l = b.l;
  b.start_and_draw();
  l.expect(l.accelerated(), "the start did not run the function test and accelerate by itself");
  l.expect(b.trial() && b.trial()->stage == SentinelStage::accelerated && b.trial()->driver == "software",
           "no trial probe software stood through the first accelerated frames");
  l.expect(b.file_has("trial"), "the trial was not written before the function test");
  l.expect(b.sentinel_at(SentinelStage::accelerated), "the first accelerated frame did not move the sentinel");
  l.expect(!accelerated_output(l.runtime).screen_target.tiles.empty(),
           "the front end was not scaled through a prescale target");

  // The sentinel can no longer be read, so the trial in the records file has to show what was
  // under way.
  b.write_text(b.folder / sentinel_file_name, "garbled");
  b.start_after_crash();
  l.expect(l.host.leftovers.crash && b.driver().strike.kind == StrikeKind::probe && !b.driver().accelerated_unusable,
           "the first left-over trial was not a strike alone");
  b.frames();
  l.expect(l.accelerated(), "the start after a strike did not run as if nothing were recorded");

  // This time the sentinel is gone altogether, and the trial left in the records file must be
  // enough to count as the second crash.
  std::filesystem::remove(b.folder / sentinel_file_name);
  b.start_after_crash();
  l.expect(stopped_while_accelerated(b) && l.host.leftovers.change.recorded,
           "the second left-over trial in a row was not recorded accelerated-unusable");
  b.frames(3);
  l.expect(b.standard_for(TierReason::records_refuse) && !b.trial(),
           "the recorded driver did not stay standard with no trial");
  l.expect_status(AccelerationState::stopped_in_use, "the status did not say the game stopped while using it");
  b.expect_notice(NoticeKind::card_unusable);

  // A clean start over the same folder: the record is honoured, but it was marked told before, so
  // no notice comes.
  b.start_and_draw(3);
  b.expect_notice({});
  l.expect(b.standard_for(TierReason::records_refuse), "the next start did not honour the record");
}

void first_trial_counts(RecordBench& b) {
  // run_trials turned the evidence off. With it on, one left-over trial is recorded at once, where
  // left_over_trial needs two.
  b.l.host.faults.crash_evidence = true;
  b.start_and_draw();
  b.start_after_crash();
  b.l.expect(stopped_while_accelerated(b), "the first left-over trial was not recorded");
  b.frames();
  b.l.expect(b.standard_for(TierReason::records_refuse), "the start after it did not stay standard");
}

// A strike is wiped by a start that passes its stage. After that the sentinel stands at running
// with no trial beside it, so a crash is noticed and logged but held against no driver.
void clean_pass(RecordBench& b) {
  RendererLadder& l = b.l;
  b.start_and_draw();
  b.start_after_crash();
  l.expect(b.driver().strike.kind == StrikeKind::probe, "the left-over trial was not struck");
  b.frames();
  b.pass_start();
  l.expect(b.driver().strike.kind == StrikeKind::none, "passing the stage did not clear the strike");
  l.expect(!b.file_has("trial"), "the trial was not erased from the file");
  b.start_after_crash();
  const LeftoverOutcome& left = l.host.leftovers;
  l.expect(left.crash && left.driver.empty() && !left.change.changed,
           "a left-over running marker was struck or recorded");
  l.expect(b.logged("without a clean exit (running") == 1, "the left-over running marker was not logged once");
}

void unwritable_trial(RecordBench& b) {
  RendererLadder& l = b.l;
  // A reference, so the lambda below reads the state as it is at each call and not as it was at
  // the start.
  const FunctionTestState& test = l.host.tier_inputs.function_test;
  const auto skipped = [&] {
    return test == FunctionTestState::trial_unwritable && b.standard_for(TierReason::trial_unwritable);
  };
  b.write_text(b.folder / "blocker", "a file, not a folder");
  // The parent of this folder is a plain file, so neither the folder nor anything in it can be
  // made, and each write of the records fails.
  b.folder = b.folder / "blocker" / "profile";
  b.start_and_draw();
  l.expect(skipped(), "the function test ran with no trial written");
  const AccelerationStatus status = acceleration_status(l.runtime);
  l.expect(status.state == AccelerationState::cannot_save && !status.setting_locked,
           "the status did not say the game cannot save its files, with the row free");
  l.expect(!b.trial() && b.no_driver_records(), "a trial or a record was kept");
  l.expect(b.logged("cannot write"), "the failed writes were not logged");
  // The retry by itself sets the test back to not run. The frame after it makes the new attempt,
  // which fails again since the folder is still blocked.
  b.retry_in_settings();
  l.expect(test == FunctionTestState::not_run, "Off then On did not let the test try again");
  b.frames();
  l.expect(skipped(), "the retry did not try the trial again");
  b.close_settings(ui::engine_settings::DialogAction::ok);
}

void unwritable_path(RecordBench& b) {
  RendererLadder& l = b.l;
  // A folder of its own keeps the record that paths has just made against the driver from deciding
  // this start.
  b.use_folder("path-unwritable");
  b.start_and_pass();
  // Blocked after the start has passed, so the first write to fail is that of the path's trial.
  b.block_file();
  try {
    begin_accelerated_path(l.runtime, AcceleratedPath::magnify);
  } catch (const AccelerationError& error) {
    // The path is begun here by a direct call and not from a frame, so the error is caught and
    // handed on by hand. The tier drops, but the driver gets no strike, since a file that can't be
    // written says nothing about the card.
    take_acceleration_error(l.runtime, error);
  }
  l.expect(l.host.tier_inputs.running_failure == Drop::trial_unwritable && b.no_driver_records(),
           "a path whose trial could not be written did not drop the tier with nothing struck");
  b.frames();
  l.expect_status(AccelerationState::cannot_save, "the status did not say the game cannot save its files");
  b.unblock_file();
}

// Goes from a path that passes, through a later use that writes nothing, to two crashes in the
// path's first use. It calls the host directly, without a match; path_window covers the same rules
// with real frames.
void paths(RecordBench& b) {
  RendererLadder& l = b.l;
  constexpr AcceleratedPath path = AcceleratedPath::magnify;
  const auto begin = [&] { l.expect(l.host.begin_path(path), "the path's trial could not be written"); };
  b.start_and_pass();
  begin();
  l.expect(b.trying(path), "the path's first use did not write its trial and sentinel");
  // Sixty presented frames that carry the path's mark pass the stage. The bench's clock is not
  // moved here, so the frames alone do it.
  for (u32 frame = 0; frame < 60; ++frame) l.host.note_presented_frame(path_mark(path));
  l.expect(b.settled(), "the path's first frames did not pass");
  l.expect(l.host.begin_path(path), "a later use of the path was refused");
  l.expect(b.settled(), "a later use of the path wrote its sentinel again");

  b.start_and_pass();
  begin();
  b.start_after_crash();
  b.frames();
  // The start-up stage passes between the two crashes. The strike from the path has to outlive
  // that, or the second crash would be a first one again and leave no record.
  b.pass_start();
  begin();
  b.start_after_crash();
  l.expect(stopped_while_accelerated(b), "two left-over path trials in a row were not recorded");
  unwritable_path(b);
}

// Checks when a path's trial stands: not at zoom 1, from the first zoomed-in frame until the
// sixtieth, and no longer once the tier is switched off.
void path_window(RecordBench& b) {
  RendererLadder& l = b.l;
  const AcceleratedOutput& output = accelerated_output(l.runtime);
  // The forced rung holds for both starts below, since a start does not clear it; run_trials
  // resets it before the next trial.
  l.run.forced_rung = {.smoothing = 2, .reach = true, .interface = true, .card_filter = CardFilter::quarter_budget};
  b.start_and_pass();
  l.fresh_skirmish();
  // Twice the 60 frames of a path's stage, at a zoom that must not begin the path at all.
  l.draw_at(1, 120);
  l.expect(l.accelerated() && output.ladder.reach && output.layout_key.width,
           "the match was not drawn in the accelerated tier on a magnify rung");
  l.expect(b.settled(), "a match at zoom 1 left a path's sentinel or trial standing");
  l.expect(output.scene_texture.pieces.empty() && output.overlay.texture.pieces.empty(),
           "the magnified world's textures were made at zoom 1");
  l.draw_at(1.37f);
  l.expect(output.overlay_active && b.trying(AcceleratedPath::magnify),
           "the first zoomed-in frame did not write the magnified world's trial and sentinel");
  l.expect(b.file_has("trial"), "the path's trial was not written before its first frame");
  // With the frame drawn at zoom 1.37 above, these 59 make the 60 that pass the stage.
  l.draw(59);
  l.expect(b.settled(), "the path's first 60 magnified frames did not pass its stage");

  b.start_and_pass();
  l.fresh_skirmish();
  l.draw_at(1.37f);
  l.expect(b.sentinel_at(SentinelStage::path), "the path's first frame wrote no sentinel");
  // One frame of the path has been drawn, so its stage is still open when the tier goes off. A
  // trial left standing then would look like a crash at the next start.
  b.set_setting(HardwareAcceleration::off);
  l.draw();
  l.expect(!l.accelerated(), "the setting set to Off left the tier on");
  l.expect(b.settled(), "switching the tier off left the path's sentinel or trial standing");
  l.expect(!b.file_has("trial"), "switching the tier off left the path's trial in the file");
  l.show_main_menu();
}

// A notice must wait while the player is on the way to, or in, the multiplayer screens, and still
// come once the main menu is back.
void notice_waits(RecordBench& b) {
  RendererLadder& l = b.l;
  b.start();
  // Each round draws a frame, which begins a trial, and then crashes. The first leaves a strike
  // and the second the record whose notice is awaited.
  for (u32 crash = 0; crash < 2; ++crash) {
    b.frames();
    b.start_after_crash();
  }
  l.expect(next_notice(l.host.records.records, {}).has_value(), "the second left-over trial left no record to tell");
  constexpr u32 patience = 30;
  // Both loops below end by this reference, which follows the screen as the ticks change it.
  const Screen& screen = l.runtime.state.screen;
  const RuntimeServices& services = *screen_context(l.runtime).services;
  // The signal is only set here. The frames that follow tell and draw but run no tick, so the main
  // menu stays up with the signal waiting, which is the moment to be tested.
  services.set_frontend_signal(&l.runtime, ui::frontend_state::signal::multiplayer);
  b.frames(patience);
  l.expect(screen == Screen::main_menu && l.run.pending_notices.empty(),
           "the notice was told while the multiplayer signal waited");
  // The ticks now let the signal take effect. The bound of 30 makes a screen that does not come a
  // failed check, not a hang.
  for (u32 tick = 0; tick < patience && screen == Screen::main_menu; ++tick) idle_tick(l.runtime);
  l.expect(screen == multiplayer_screen, "the multiplayer screens never showed");
  b.frames(patience);
  l.expect(l.run.pending_notices.empty(), "the notice was told over the multiplayer screens");
  services.set_frontend_signal(&l.runtime, ui::frontend_state::signal::back);
  // Going back needs the front end run by hand before each tick, until the main menu shows.
  for (u32 tick = 0; tick < patience && screen != Screen::main_menu; ++tick) {
    services.run_frontend(&l.runtime);
    idle_tick(l.runtime);
  }
  l.expect(screen == Screen::main_menu, "the main menu never showed again");
  b.frames(patience);
  b.expect_notice(NoticeKind::card_unusable);
}

// A name also becomes the trial's folder in the scratch folder. Two equal names would share
// records, as use_folder accepts a folder that is already there.
constexpr RecordTrial start_trials[] = {
    {"records-trial", left_over_trial},
    {"records-first-trial", first_trial_counts},
    {"records-clean-pass", clean_pass},
    {"records-unwritable", unwritable_trial},
    {"records-paths", paths},
    {"records-path-window", path_window},
    {"records-notice-wait", notice_waits},
};

}  // namespace

// The span points into a constant array of static storage, so it stays valid after the call.
std::span<const RecordTrial> start_record_trials() { return start_trials; }

}  // namespace zq::app
