// Admission: what is asked of a motion fixture before any match starts. The rest is read where it is used.
#pragma once

#include <chrono>
#include <set>

#include "checks/motion/motion-document.h"

namespace zq {
class AssetStore;
}

namespace zq::app {

struct MotionFixture {
  struct FilePin {
    std::filesystem::path path;
    std::string sha256;
  };

  std::vector<u8> bytes;
  Node document;
  bool verifying = false;  // else the run calibrates
  u32 seed = 0, last_tick = 0;
  std::chrono::steady_clock::time_point deadline;
  bool limits_reviewed = false;
  std::string initial_world_hash;  // when verifying
  std::vector<FilePin> file_pins;
  std::set<u32> picture_ticks;

  u32 tick_of(const Node& node, std::string_view name = "tick") const {
    return motion_document::whole<u32>(node, name, 0, last_tick);
  }
};

// Both throw `std::runtime_error`.
MotionFixture admit_motion_fixture(std::vector<u8> bytes, bool verifying, const AssetStore& assets);
void require_pins_unchanged(const MotionFixture& fixture);

}  // namespace zq::app
