// Routing probe: records, for a self-check, that sound really travels from the players through the mixer to the device.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::audio::routing_probe {

// A playback: "wav-effect", "wav-loop", "wav-stream" or "music".
struct Start {
  std::string route, resource;
  u64 decoded_frames = 0;
  float left_gain = 0, right_gain = 0;
};

struct Announcement {
  u8 category = 0;
  u32 tick = 0;
  std::string resource;  // empty: it was silent
};

// The counters at a named moment of a briefing.
struct Stage {
  std::string label;
  u64 start_index = 0;  // of the newest "wav-stream" in the phase's starts
  u64 callbacks = 0, successful_submissions = 0, frames = 0, nonzero_frames = 0;
};

struct Phase {
  std::string label;
  // Since the phase began or the window was reset.
  u64 callbacks = 0, successful_submissions = 0;  // blocks that were mixed, and those that the device took
  u64 frames = 0, nonzero_frames = 0;
  u64 left_energy = 0, right_energy = 0;  // sums of absolute samples

  std::vector<Start> starts;
  std::vector<Announcement> announcements;
  std::vector<Stage> stages;
  bool stream_only_window = false;  // only the briefing's voice was meant to sound
};

// For the self-checks.
void enable();  // for the rest of the process; until then all reports cost next to nothing
void begin_phase(std::string_view label);
void end_phase();
Phase current();  // the newest one, also when it has ended
std::vector<Phase> phases();
void reset_mix_window(bool stream_only);
void stage(std::string_view label);   // throws when no stream has started
void wait_for_mix(u32 milliseconds);  // throws when nothing could be heard in that time

// For all that sounds. Reports are taken while a phase is open.
void started(std::string_view route, std::string_view resource, u64 decoded_frames, float left_gain, float right_gain);
void announcement(u8 category, u32 tick, std::string_view resource);
void decoded(std::string_view resource, u64 frames);  // adds to the newest "music" of that resource
void mixed(const i16* samples, u32 frames, bool submitted);

}  // namespace zq::audio::routing_probe
