// Jobs: long work on a copy of the controller, so that one that fails or is cancelled leaves the document as it was.
#include <utility>

#include "editor/window/app.h"

namespace kry::editor {

void App::run(Job next) {
  if (busy) return;
  job = std::move(next);
  cancel = false;
  job_error.clear();
  // A key can start a job in the middle of a gesture, whose end would then be missed.
  if (std::exchange(stroking, false)) controller.end_stroke(), show_texts();
  orbiting = panning = false;
  worker = std::thread{&App::work, this};
  busy = true;
  enable_controls();
  report(job.label);
}

// On the worker's thread. The window changes nothing of what is read here until the job is complete.
void App::work() {
  try {
    native::Controller copy = controller;
    if (job.work) job.work(copy, cancel);
    native::check_cancel(&cancel);
    if (job.with_preview) {
      const auto& palette = copy.catalog && copy.catalog->has_palette ? copy.catalog->palette : fallback_palette;
      preview_result = native::build_preview(copy.document, copy.schema, palette, &cancel);
    }
    result = std::move(copy);
  } catch (const std::exception& error) {
    job_error = error.what();
  }
  window.post([this] { complete(); });
}

void App::complete() {
  worker.join();
  busy = false;
  const Job ended = std::exchange(job, {});
  auto edited = std::exchange(result, std::nullopt);
  auto built = std::exchange(preview_result, std::nullopt);
  enable_controls();
  window.post([this] {
    for (const forms::PointerEvent& event : std::exchange(waiting_events, {})) pointed(event);
  });
  if (!edited) {
    report(job_error);
    if (!ended.quiet && job_error != native::cancelled_text) failure(job_error);
    return;
  }
  if (ended.apply_result) {
    controller = std::move(*edited);
    if (built) terrain_preview = std::move(*built), picture_outdated = true, picture_due = false;
    if (ended.reset_camera) reset_view();
    refresh();
  }
  report_complete(ended.label);
  if (ended.continuation) ended.continuation();
}

}  // namespace kry::editor
