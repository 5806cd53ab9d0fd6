/*
 * Collects counters and events in phases for the self-checks. The checking side opens a phase,
 * waits for a mix and reads copies, while the sounding side reports through to_open_phase, which
 * drops reports unless the probe is enabled and a phase is open. Both sides share the records and
 * the open flag under one mutex. Call enable and begin_phase before the sound that is to be
 * counted.
 */
#include "audio/routing-probe.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <mutex>
#include <stdexcept>

namespace zq::audio::routing_probe {
namespace {

std::atomic<bool> enabled = false;
std::mutex probe_mutex;  // guards the two below
std::vector<Phase> records;
bool phase_open = false;

// Calls `report` with the open phase, if there is one.
template <class Report>
void to_open_phase(const Report& report) {
  // Read before the lock, so that a report costs one atomic load while the probe is off. Past it,
  // `report` runs with the mutex held and must not call functions that lock it again, as
  // std::mutex is not recursive.
  if (!enabled) return;
  const std::lock_guard guard{probe_mutex};
  if (phase_open && !records.empty()) report(records.back());
}

template <class Wanted>
auto newest_start(Phase& phase, const Wanted& wanted) {
  return std::find_if(phase.starts.rbegin(), phase.starts.rend(), wanted);
}

std::string nothing_heard(const Phase& phase) {
  std::string text = "audio routing check: no submitted nonzero callback mix in " + phase.label +
                     "; callbacks=" + std::to_string(phase.callbacks) +
                     ", submissions=" + std::to_string(phase.successful_submissions) +
                     ", frames=" + std::to_string(phase.frames) + ", nonzero=" + std::to_string(phase.nonzero_frames) +
                     ", starts=" + std::to_string(phase.starts.size());
  for (const Start& start : phase.starts)
    text += "; " + start.route + ":" + start.resource + ", decoded=" + std::to_string(start.decoded_frames);
  return text;
}

}  // namespace

void enable() { enabled = true; }

void begin_phase(std::string_view label) {
  const std::lock_guard guard{probe_mutex};
  records.emplace_back().label = label;
  phase_open = true;
}

void end_phase() {
  const std::lock_guard guard{probe_mutex};
  phase_open = false;
}

Phase current() {
  const std::lock_guard guard{probe_mutex};
  return records.empty() ? Phase{} : records.back();
}

std::vector<Phase> phases() {
  const std::lock_guard guard{probe_mutex};
  return records;
}

void reset_mix_window(bool stream_only) {
  const std::lock_guard guard{probe_mutex};
  if (records.empty()) return;
  Phase& phase = records.back();
  // Only the counters go back to zero; starts, announcements and stages stay, so a later stage
  // still finds its stream.
  phase.callbacks = phase.successful_submissions = phase.frames = phase.nonzero_frames = 0;
  phase.left_energy = phase.right_energy = 0;
  phase.stream_only_window = stream_only;
}

void stage(std::string_view label) {
  const std::lock_guard guard{probe_mutex};
  if (!phase_open || records.empty()) return;
  Phase& phase = records.back();
  const auto start = newest_start(phase, [](const Start& s) { return s.route == "wav-stream"; });
  if (start == phase.starts.rend())
    throw std::runtime_error("audio routing check: briefing stage has no successful stream start");
  // The distance to rend counts the match and all before it: with three starts and the match in
  // the middle it is 2, so the index is 1.
  const u64 index = static_cast<u64>(phase.starts.rend() - start) - 1;
  phase.stages.push_back(
      {std::string(label), index, phase.callbacks, phase.successful_submissions, phase.frames, phase.nonzero_frames});
}

void wait_for_mix(u32 milliseconds) {
  const u64 begin = SDL_GetTicks();
  while (SDL_GetTicks() - begin < milliseconds) {
    const Phase phase = current();
    // Each poll judges a fresh copy, so the lock is free during the sleep. One nonzero frame is
    // enough, but a single block that the device refused keeps this false until the counters start
    // anew.
    if (phase.callbacks >= 2 && phase.nonzero_frames && phase.successful_submissions == phase.callbacks) return;
    SDL_Delay(10);
  }
  throw std::runtime_error(nothing_heard(current()));
}

void started(std::string_view route, std::string_view resource, u64 decoded_frames, float left_gain, float right_gain) {
  to_open_phase([&](Phase& phase) {
    phase.starts.push_back({std::string(route), std::string(resource), decoded_frames, left_gain, right_gain});
  });
}

void announcement(u8 category, u32 tick, std::string_view resource) {
  to_open_phase([&](Phase& phase) { phase.announcements.push_back({category, tick, std::string(resource)}); });
}

void decoded(std::string_view resource, u64 frames) {
  to_open_phase([&](Phase& phase) {
    const auto start =
        newest_start(phase, [&](const Start& s) { return s.route == "music" && s.resource == resource; });
    if (start != phase.starts.rend()) start->decoded_frames += frames;
  });
}

void mixed(const i16* samples, u32 frames, bool submitted) {
  to_open_phase([&](Phase& phase) {
    ++phase.callbacks;
    phase.successful_submissions += submitted;
    phase.frames += frames;
    for (u32 i = 0; i < frames; ++i) {
      const i32 left = samples[2 * i], right = samples[2 * i + 1];
      // A frame counts once if either side sounds: left 0 and right -5 add 1 here and 5 to the
      // right energy.
      phase.nonzero_frames += left || right;
      phase.left_energy += static_cast<u64>(std::abs(left));
      phase.right_energy += static_cast<u64>(std::abs(right));
    }
  });
}

}  // namespace zq::audio::routing_probe
