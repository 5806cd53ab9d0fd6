// Director script: how a match is filmed, shot by shot.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "formats/documents/script-document.h"

namespace zq::formats::zqscript {

constexpr Decimal default_tickrate{30};
constexpr Decimal max_tickrate{3000};
constexpr Decimal default_framerate{60};
constexpr Decimal max_framerate{240};
constexpr Decimal default_chunk_seconds{60};
constexpr Decimal max_chunk_seconds{86'400};
constexpr Decimal default_chunk_ticks{1800};
constexpr Decimal max_chunk_ticks{2'592'000};
constexpr Decimal max_spring_frequency{20};
constexpr Decimal default_damping_ratio{1};
constexpr Decimal max_damping_ratio{10};
constexpr Decimal max_transition_seconds{60};

struct Orientation {
  Decimal pitch, yaw, roll;
  bool operator==(const Orientation&) const = default;
};

struct CameraState {
  Decimal x, y, z;  // y is the height, above 0
  std::optional<Orientation> orientation;
  bool operator==(const CameraState&) const = default;
};

enum class TransitionKind : u8 { fade, wipe, dissolve, checkerboard };

struct Transition {
  TransitionKind kind = TransitionKind::dissolve;
  Decimal duration;  // seconds
  bool operator==(const Transition&) const = default;
};

struct Shot {
  u32 tick = 0;  // at which it begins
  std::optional<CameraState> camera_start;
  CameraState camera_end;
  bool spring = false;  // how the camera moves: else in a line
  Decimal frequency;
  Decimal damping_ratio = default_damping_ratio;
  std::optional<Transition> transition;  // from the shot before
  TextPosition position;                 // in the document
  bool operator==(const Shot&) const = default;
};
static_assert(std::is_trivially_copyable_v<Shot>);

enum class ChunkMode : u8 { seconds, ticks };

struct Script {
  std::string demo;   // the recording to play, or
  std::string stage;  // the stage to play
  Decimal tickrate = default_tickrate;
  u32 width = 1920, height = 1080;
  Decimal framerate = default_framerate;
  ChunkMode chunk_mode = ChunkMode::seconds;
  Decimal chunk_length = default_chunk_seconds;
  bool show_ux = false;  // is the game's interface in the film?
  std::vector<Shot> shots;
  std::optional<u32> end_tick;
  bool operator==(const Script&) const = default;
};

struct Diagnostic {
  std::string path;  // in the document, such as director.shots[3].tick
  TextPosition position;
  std::string message;
  bool operator==(const Diagnostic&) const = default;
};

struct DecodeReport {
  std::vector<Diagnostic> errors, warnings;
};

// Reports every fault at once. False when there is an error; the script is of no use then.
bool decode_script(const Node& document, Script& script, DecodeReport& report);
bool read_script(std::span<const u8> text, Script& script, DecodeReport& report);

// Checks nothing: a faulty script is written as it is.
Node encode_script(const Script& script);
std::string write_script(const Script& script, DocumentForm form);

}  // namespace zq::formats::zqscript
