// Shot compiler: a script's shots in frames, checked against the map, the recording and the frame rate.
#pragma once

#include <numbers>
#include <string>
#include <vector>

#include "director/film/frame-clock.h"
#include "director/film/views.h"

namespace zq::media::director {

using formats::zqscript::TransitionKind;

constexpr f64 full_turn = 2 * std::numbers::pi;

struct CompiledShot {
  u32 tick = 0;
  u64 first_frame = 0, frame_count = 0;
  bool continues = false;  // from where the camera is, instead of `start`
  View start, end;
  bool spring = false;  // else the camera moves in a line
  f64 frequency = 0, damping_ratio = 1;
  TransitionKind transition = TransitionKind::dissolve;
  u64 transition_frames = 0;  // 0: a cut
  u64 index = 0;              // in the script
};

struct ShotList {
  FrameClock clock;
  ChunkRule chunks;
  OutputSize output;
  MapBounds bounds;
  u32 end_tick = 0;  // the first that is not shown
  u64 frame_count = 0;
  std::vector<CompiledShot> shots;
};

// Each line begins with the place in the script that it is about.
struct CompileMessages {
  std::vector<std::string> errors, warnings;
};

// Reports every fault at once. False, with an empty list, when there is an error.
bool compile_shots(const formats::zqscript::Script&, MapBounds, u32 recording_end, ShotList& list,
                   CompileMessages& messages);

}  // namespace zq::media::director
