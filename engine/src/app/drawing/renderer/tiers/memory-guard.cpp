/*
 * Watches samples of the system's memory and trips when the game has committed too much or the
 * machine stays short for three seconds. The caller asks whether a sample is due, then passes it
 * to observe_memory, which keeps the spell of shortage and the fault counter in MemoryGuard. Once
 * tripped, the guard refuses further allocations and takes no more samples until
 * retry_memory_guard. A buffer's size can be checked against the same thresholds before it is
 * made.
 */
#include "app/drawing/renderer/tiers/memory-guard.h"

#include "base/measures.h"
#include "platform/memory/memory-samples.h"

namespace zq::app::render_policy {
namespace {

constexpr u64 longest_spell_ns = 3 * ns_in_second, most_faults_a_second = 128;
constexpr u8 critical_pressure = 3;

// Turns a running counter into a rate, which takes two readings: 300 more faults in 2 s are over
// the 256 allowed. On the first reading, or when the counter or the clock has gone back, the rate
// counts as not high.
void note_faults(MemoryGuard& guard, const platform::SystemMemorySample& sample, u64 now_ns) {
  guard.faults_high = false;
  if (sample.pressure_events_known && guard.faults_valid && now_ns > guard.last_faults_ns &&
      sample.pressure_events >= guard.last_faults) {
    const f64 seconds = static_cast<f64>(now_ns - guard.last_faults_ns) / ns_in_second;
    guard.faults_high = static_cast<f64>(sample.pressure_events - guard.last_faults) > most_faults_a_second * seconds;
  }
  guard.faults_valid = sample.pressure_events_known;
  guard.last_faults = sample.pressure_events;
  guard.last_faults_ns = now_ns;
}

// The first measure that is known decides alone: with free memory known, neither the pressure nor
// the faults are asked. A pressure level of 0 counts as not known and leaves it to the faults.
MemoryGuardCause low_cause(const MemoryGuard& guard, const platform::SystemMemorySample& sample) {
  if (sample.physical_known && guard.free_threshold)
    return sample.available_physical < guard.free_threshold ? MemoryGuardCause::free_low : MemoryGuardCause::none;
  if (sample.pressure_level)
    return sample.pressure_level >= critical_pressure ? MemoryGuardCause::pressure : MemoryGuardCause::none;
  return guard.faults_high ? MemoryGuardCause::page_faults : MemoryGuardCause::none;
}

}  // namespace

std::string_view memory_drop_reason(MemoryGuardCause cause) {
  switch (cause) {
    case MemoryGuardCause::committed:
      return "too little memory: the game's committed memory passed its threshold";
    case MemoryGuardCause::free_low:
      return "too little memory: free memory stayed under its threshold";
    case MemoryGuardCause::pressure:
      return "too little memory: the system's memory pressure stayed critical";
    case MemoryGuardCause::page_faults:
      return "too little memory: hard page faults stayed high";
    case MemoryGuardCause::none:
      break;
  }
  return "too little memory";
}

// With 16 GiB the game may commit 8 GiB and 1 GiB has to stay free. A total of 0 gives thresholds
// of 0, which observe_memory takes as unset and fills in from the first sample that knows the
// total.
MemoryGuard make_memory_guard(u64 total_bytes) {
  return {.total = total_bytes, .committed_threshold = total_bytes / 2, .free_threshold = total_bytes / 16};
}

bool memory_guard_sample_due(const MemoryGuard& guard, u64 now_ns) {
  if (guard.tripped != MemoryGuardCause::none) return false;
  // The clock is compared before the subtraction, which is unsigned and would wrap if it had gone
  // back.
  return !guard.sampled || now_ns < guard.last_sample_ns || now_ns - guard.last_sample_ns >= ns_in_second;
}

bool observe_memory(MemoryGuard& guard, const platform::SystemMemorySample& sample, u64 now_ns) {
  if (guard.tripped != MemoryGuardCause::none) return true;
  if (!guard.total && sample.total_physical) {
    guard.total = sample.total_physical;
    guard.committed_threshold = guard.total / 2;
    guard.free_threshold = guard.total / 16;
  }
  if (guard.sampled && now_ns < guard.last_sample_ns) {  // the clock went back
    // The old start of the spell may now lie in the future, and the unsigned difference below
    // would wrap to a huge value and trip the guard at once.
    guard.cause = MemoryGuardCause::none;
    guard.faults_valid = false;
  }
  guard.sampled = true;
  guard.last_sample_ns = now_ns;
  // Trips on a single sample, without the three seconds that the other causes need.
  if (sample.process_known && guard.committed_threshold && sample.process_committed > guard.committed_threshold) {
    guard.tripped = MemoryGuardCause::committed;
    return true;
  }
  // Kept here because note_faults overwrites it with the present time.
  const u64 faults_before_ns = guard.last_faults_ns;
  note_faults(guard, sample, now_ns);
  const MemoryGuardCause cause = low_cause(guard, sample);
  // A spell begins only when there was no cause before; a change from one cause to another keeps
  // its start. A fault rate covers the time since the previous sample, so its spell begins there:
  // seen first at 11 s after a sample at 10 s, it trips at 13 s, while low free memory seen first
  // at 11 s trips at 14 s.
  if (cause != MemoryGuardCause::none && guard.cause == MemoryGuardCause::none)
    guard.low_since_ns = cause == MemoryGuardCause::page_faults ? faults_before_ns : now_ns;
  guard.cause = cause;
  if (cause == MemoryGuardCause::none || now_ns - guard.low_since_ns < longest_spell_ns) return false;
  // The cause at the end of the spell is the one reported, even if another began it.
  guard.tripped = cause;
  return true;
}

// Asks whether `bytes` more would still keep both thresholds. It refuses when the machine's total
// is unknown or when no measure is known, and it doesn't change the guard.
bool memory_guard_allows(const MemoryGuard& guard, const platform::SystemMemorySample& sample, u64 bytes) {
  if (guard.tripped != MemoryGuardCause::none) return false;
  const MemoryGuard limits = guard.total ? guard : make_memory_guard(sample.total_physical);
  if (!limits.total) return false;
  if (sample.process_known && bytes + sample.process_committed > limits.committed_threshold) return false;
  // The first comparison keeps the unsigned subtraction in the second from wrapping.
  if (sample.physical_known)
    return bytes <= sample.available_physical && sample.available_physical - bytes >= limits.free_threshold;
  if (sample.pressure_level) return sample.pressure_level < critical_pressure;
  return sample.pressure_events_known && !guard.faults_high;
}

// Begins the sampling anew, so that time spent without samples counts neither as part of a spell
// nor in a fault rate. The total and the thresholds stay.
void resume_memory_guard(MemoryGuard& guard) {
  guard.cause = MemoryGuardCause::none;
  guard.sampled = guard.faults_valid = guard.faults_high = false;
  guard.last_sample_ns = guard.low_since_ns = 0;
}

void retry_memory_guard(MemoryGuard& guard) {
  resume_memory_guard(guard);
  guard.tripped = MemoryGuardCause::none;
}

}  // namespace zq::app::render_policy
