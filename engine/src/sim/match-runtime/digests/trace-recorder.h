// Trace recorder: writes the digests of every tick, and on demand every unit, to files.
#pragma once

#include <fstream>
#include <string>
#include <vector>

#include "sim/match-runtime/digests/trace.h"

namespace zq::sim::match_runtime {

class TraceRecorder {
 public:
  ~TraceRecorder();
  bool open(const std::string& digest_path, const std::string& unit_path, u32 seed);  // no unit log for an empty path
  void sample(Match& match);
  void close();
  bool cut_short() const { return cut_short_; }  // by a full disk, say

 private:
  void log_units(const Match& match);

  std::ofstream digests_, units_;
  std::vector<trace::UnitSide> sides_;
  bool cut_short_ = false;
};

void fill_trace_sides(const Match& match, std::span<trace::UnitSide> sides);
bool rule_state_digest(const Match& match, trace::SectionDigest& out);
trace::TickDigest match_tick_digest(const Match& match, std::span<trace::UnitSide> sides);

bool record_trace(Match& match, const std::string& digest_path, const std::string& unit_path);

}  // namespace zq::sim::match_runtime
