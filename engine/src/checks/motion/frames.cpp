// The frames of a motion pass: each tick is drawn once, some are kept, and none may touch the match.
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/render.h"
#include "checks/motion/motion-pass.h"
#include "checks/motion/state-digest.h"
#include "sim/match-runtime/digests/future-state.h"

namespace zq::app {
namespace {

using namespace local_control;
using motion_document::require;

// Captures the frame and writes it as a PPM file named after the tick, checking the pixels before
// and the file size after.
void keep_picture(const MotionPass& pass) {
  present::world_renderer::Surface picture;
  capture_metal_frame(pass.runtime, picture);
  pass.recorder.raise_drawing_failure();
  require(!picture.pixels.empty(), "native transition frame capture is empty");
  require(picture.width && picture.height, "native frame dimensions are empty");
  // Three bytes a pixel: a 2 by 2 picture needs 12, and 12 / 3 = 4 = 2 * 2.
  require(picture.pixels.size() % 3 == 0 && picture.pixels.size() / 3 == u64{picture.width} * picture.height,
          "native frame RGB payload is incomplete");
  // Serves only to foretell the file size: 11 bytes for a 2 by 2 picture, so the file must have 11
  // + 12 = 23.
  const std::string header = "P6\n" + std::to_string(picture.width) + ' ' + std::to_string(picture.height) + "\n255\n";
  const u64 bytes = header.size() + picture.pixels.size();
  pass.recorder.charge(bytes);
  const std::filesystem::path path = pass.folder / ("frame-" + std::to_string(pass.recorder.tick) + ".ppm");
  write_ppm(path, picture);
  require(std::filesystem::file_size(path) == bytes, "native frame output is incomplete");
}

void report_change(const MotionPass& pass, const std::vector<u32>& before, const std::vector<u32>& after) {
  Node changed = array();
  // Words beyond the shorter list are not compared; the two counts in the report show that the
  // lengths differ.
  for (u32 k = 0; k < std::min(before.size(), after.size()); ++k)
    if (before[k] != after[k])
      append(changed, object({{"word", integer(k)}, {"before", integer(before[k])}, {"after", integer(after[k])}}));
  const Node report = object({{"changed_words", std::move(changed)},
                              {"before_count", integer(std::ssize(before))},
                              {"after_count", integer(std::ssize(after))}});
  write_evidence(pass.folder / "render-state-change.json", compact_json(report) + '\n',
                 "render state evidence write failed");
}

}  // namespace

// `state_hash` and `future_words` must be taken before the call, as the state after drawing is
// compared with both.
void draw_tick(const MotionPass& pass, u64 state_hash, const std::vector<u32>& future_words) {
  Runtime& runtime = pass.runtime;
  // Set ahead of the branch, so kept and unkept ticks are drawn with the same alpha.
  runtime.state.tick_alpha = 1;
  if (pass.fixture.picture_ticks.contains(pass.recorder.tick))
    keep_picture(pass);
  else
    app::render(runtime);
  pass.recorder.raise_drawing_failure();
  require(frame_painter(runtime) == FramePainter::metal_view, "native renderer fell back");
  // Reported before the digest check, which throws, so the changed words are written by the time
  // the pass stops. A difference here does not itself fail the tick.
  if (const auto now = future_state_words(pass.match); now != future_words) report_change(pass, future_words, now);
  require(continuous_motion_state_digest(runtime) == state_hash, "rendering changed canonical simulation");
}

}  // namespace zq::app
