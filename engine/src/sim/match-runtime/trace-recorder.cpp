/*
 * Gives the trace recorder and the match functions beside it bodies that each pass their own name
 * to `unwritten` and do nothing else. The recorder's destructor is the exception: it is defaulted
 * here, after match.h has been read.
 */
#include "sim/match-runtime/trace-recorder.h"

#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

TraceRecorder::~TraceRecorder() = default;
bool TraceRecorder::open(const std::string&, const std::string&, u32) { unwritten("open"); }
void TraceRecorder::sample(Match&) { unwritten("sample"); }
void TraceRecorder::close() { unwritten("close"); }
bool Match::record_trace(const std::string&, const std::string&) { unwritten("record_trace"); }
void fill_trace_sides(const Match&, std::span<trace::UnitSide>) { unwritten("fill_trace_sides"); }
bool rule_state_digest(const Match&, trace::SectionDigest&) { unwritten("rule_state_digest"); }
trace::TickDigest match_tick_digest(const Match&, std::span<trace::UnitSide>) { unwritten("match_tick_digest"); }

}  // namespace zq::sim::match_runtime
