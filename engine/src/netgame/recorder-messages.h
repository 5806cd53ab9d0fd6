// Recorder messages: records of kind 251, by which programs with a recorder know each other.
#pragma once

#include <cstddef>

#include "base/numbers.h"

namespace zq::netgame {

// What the host has chosen for the match, in the order of the wire.
struct RecorderSession {
  u8 autopause = 0, f1off = 0, command_warp = 0, speed_lock = 0;
  i8 upper = 1, lower = 20;  // game speeds from -10 to 10; without meaning until `speed_lock` is set
  bool operator==(const RecorderSession&) const = default;
};
using RecorderHostOptions = RecorderSession;

namespace recorder_kind {
constexpr u8 hello = 1, host_options = 4, whiteboard = 16, camera = 17;
}

struct RecorderMessage {
  u8 kind = 0;
  const u8* body = nullptr;
  std::size_t length = 0;
};

constexpr std::size_t recorder_head_bytes = 3;  // 251, the body's length, the kind

// Each answers 0 on success.
int encode_recorder_message(u8 kind, const u8* body, std::size_t length, u8* out, std::size_t capacity,
                            std::size_t* out_length);
int decode_recorder_message(const u8* bytes, std::size_t length, RecorderMessage* message);
int encode_recorder_host_options(const RecorderHostOptions& options, u8 (&out)[6]);
int decode_recorder_host_options(const u8* body, std::size_t length, RecorderHostOptions* options);

}  // namespace zq::netgame
