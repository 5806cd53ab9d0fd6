// Motion pass: one playing of the fixture's match, and the steps of its ticks.
#pragma once

#include "checks/motion/admission.h"
#include "checks/motion/camera-curve.h"
#include "checks/motion/recorder.h"

// Failures are `std::runtime_error`.
namespace zq::app {

class Runtime;

struct MotionPass {
  u16 slot_of(const Node& node, std::string_view name) const;  // of the actor whose label that member holds
  const Unit* unit_in(u16 slot) const;                         // null while it is empty
  u16 type_named(const Node& node) const;                      // by its "unit_key"; 0 when unknown

  Runtime& runtime;
  sim::match_runtime::Match& match;
  const MotionFixture& fixture;
  const std::filesystem::path& folder;
  ContinuousMotionRecorder& recorder;

  std::map<std::string, u16> slots = {};  // by label
  std::vector<sim::trace::UnitSide> sides = {};
  std::size_t next_action = 0, next_view = 0;
  std::optional<HorizontalCameraCurve> curve = {};
};

// --- actors.cpp ---
void place_actors(MotionPass&);
// With `announce` the recorder learns who the actors are and which surfaces must be drawn.
Node observe_actors(MotionPass&, bool announce);

// --- actions.cpp ---
void carry_out_actions(MotionPass&);
void check_completions(const MotionPass&);

// --- views.cpp ---
void apply_view(MotionPass&);

// --- frames.cpp ---
void draw_tick(const MotionPass&, u64 state_hash, const std::vector<u32>& future_words);  // both as they were before

void write_evidence(const std::filesystem::path& path, std::string_view bytes, std::string_view failure);

}  // namespace zq::app
