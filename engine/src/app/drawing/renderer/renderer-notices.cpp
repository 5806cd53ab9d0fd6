/*
 * Once the main menu is calm, finds one renderer failure that the player hasn't been told of and
 * shows a text for it. The records of each driver are searched first; then the chosen driver's
 * records are marked as told and written, and only after that does the notice appear. In a run
 * that nobody watches the notice goes to the run's pending list instead, which the search reads
 * back to pass over drivers already queued.
 */
#include "app/drawing/renderer/renderer-notices.h"

#include <algorithm>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/files/user-folder/player-folder.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/notices/start-notices.h"
#include "base/enum-rows.h"

namespace zq::app {

namespace renderer_state {

// Goes by the order of the records, and within a driver from the gravest failure to the mildest: a
// failed driver hides an unusable card, which hides an unusable Full. Nothing is changed here, so
// the same notice comes back until the driver is marked or waits in the list.
std::optional<PendingNotice> next_notice(const Records& records, const std::vector<PendingNotice>& waiting) {
  for (const DriverRecords& driver : records.drivers) {
    // A waiting driver is passed over whole, whatever kind its notice has, because marking it
    // later settles all three of its records too.
    if (std::ranges::find(waiting, driver.name, &PendingNotice::driver) != waiting.end()) continue;
    const auto untold = [](const FailureRecord& record) { return record && !record.told; };
    if (untold(driver.failed_driver)) return PendingNotice{driver.name, NoticeKind::driver_failed};
    if (untold(driver.accelerated_unusable)) return PendingNotice{driver.name, NoticeKind::card_unusable};
    if (untold(driver.full_unusable)) return PendingNotice{driver.name, NoticeKind::full_unusable};
  }
  return {};
}

// Settles all of the driver's failures at once, so that a driver with two of them gets one notice,
// not a second one on a later frame. A driver without records is left alone.
void mark_told(Records& records, const std::string& driver) {
  const auto found = std::ranges::find(records.drivers, driver, &DriverRecords::name);
  if (found == records.drivers.end()) return;
  for (FailureRecord* record : {&found->failed_driver, &found->accelerated_unusable, &found->full_unusable}) {
    // An empty record stays empty: there is no failure in it to mark.
    if (*record) record->told = true;
  }
}

}  // namespace renderer_state

namespace {

// The rows have to follow the order of NoticeKind, which the assertion below checks at compile
// time. A new kind needs its row at the same place.
constexpr base::EnumRow<renderer_state::NoticeKind, const char*> notice_texts[] = {
    {renderer_state::NoticeKind::driver_failed,
     "A graphics driver failed, so the game now uses another one. You can try it again under Graphics in the ZQ "
     "settings."},
    {renderer_state::NoticeKind::card_unusable,
     "The graphics card could not be used, so the processor draws the game. You can try it again under Graphics in the "
     "ZQ settings."},
    {renderer_state::NoticeKind::full_unusable,
     "The graphics card could not draw the battlefield, so it only scales it now. You can try Full again under "
     "Graphics "
     "in the ZQ settings."}};
static_assert(base::rows_in_order(notice_texts));

}  // namespace

void tell_renderer_records(Runtime& runtime) {
  RenderRun* run = runtime.render_run.get();
  if (!run || !run->host || !main_menu_is_calm(runtime, run->notice_wait)) return;
  renderer_state::RendererState& state = run->host->records;
  const auto notice = renderer_state::next_notice(state.records, run->pending_notices);
  if (!notice) return;
  // In a run that nobody watches the notice waits for the next one.
  const bool unwatched = unwatched_run(runtime.options);
  // Queued in memory, so the next call moves on to another driver instead of adding this one again
  // each frame.
  if (unwatched) run->pending_notices.push_back(*notice);
  // Leaves the records untold, so a later run can still show the notice. With
  // check_renderer_ladder they are marked and written even though nothing is shown.
  if (unwatched && !runtime.options.check_renderer_ladder) return;
  renderer_state::mark_told(state.records, notice->driver);
  state.write();
  if (!unwatched) show_linked_notice(runtime, base::said_of(notice_texts, notice->kind), false);
}

}  // namespace zq::app
