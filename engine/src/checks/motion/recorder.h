// Motion recorder: one pass of the motion check, written tick by tick into six trace files of bounded size.
#pragma once

#include <fstream>

#include "app/drawing/metal/draw-watcher.h"
#include "checks/motion/clearance/gzip-evidence.h"
#include "checks/motion/clearance/measurement.h"
#include "checks/motion/exact-words.h"
#include "sim/match-runtime/digests/trace.h"

namespace zq::app {

// Failures are `std::runtime_error`. What was written by then stays, the compressed file without its end.
class ContinuousMotionRecorder final : public DrawWatcher {
 public:
  ContinuousMotionRecorder(const std::filesystem::path& folder, const Node& fixture);  // which outlives it
  ContinuousMotionRecorder(ContinuousMotionRecorder&&) = delete;

  void begin_tick(u32 number);
  void canonical_snapshot(u64 state_hash, const sim::match_runtime::Match& match,
                          std::span<sim::trace::UnitSide> sides);
  std::string finish_tick(u64 state_hash, bool rendered, bool limits_reviewed);  // the digest of its events
  void complete_evidence();

  void charge(u64 bytes);  // before they are written

  Node event(std::string_view kind, u16 slot, std::initializer_list<local_control::Member> more = {}) const;
  void observe(Node record);

  // --- surfaces.cpp ---
  void expect_surface(u32 unit, u32 object, u32 surface);
  void mesh(const kry::render::Instance& instance, const kry::render::Mesh* drawn, const kry::render::Mat4& model,
            int level, bool visible);
  const std::string& mesh_hash(const std::shared_ptr<const kry::render::Mesh>& mesh);
  void raise_drawing_failure() const;  // that `drawn` could not throw through the renderer

  bool follows(u32 unit) const override { return actor_units.contains(unit); }
  void renderer_activity(const Activity& activity) override;
  void drawn(const kry::render::Instance& instance, const kry::render::Mesh* mesh, const kry::render::Mat4& model,
             int level, bool visible) noexcept override;

  // Of this tick.
  u32 tick = 0;
  Node events, units, units_after_render_boundary;
  bool clearance_ok = true;

  std::set<u32> actor_units;
  std::map<std::string, u64> event_counts;  // by "kind:slot", and by "kind:slot:script"

 private:
  void write(std::ofstream& stream, const Node& line);
  void write_text(std::ofstream& stream, std::string_view text, const char* failure);

  std::ofstream events_, poses_, geometry_, clearance_, states_, ticks_;
  u64 output_bytes_ = 0, maximum_output_bytes_ = 0;
  std::unique_ptr<GzipEvidenceWriter> clearance_writer_;
  std::optional<motion_clearance::ClearanceMeasurement> measurement_;

  std::set<motion_clearance::SurfaceName> expected_surfaces_;
  std::vector<motion_clearance::MeshSample> samples_;
  std::exception_ptr drawing_failure_;
  std::set<std::string> written_geometry_;
  std::map<std::shared_ptr<const kry::render::Mesh>, std::string> mesh_hashes_;
};

}  // namespace zq::app
