// Driver walk: SDL's render drivers are tried one after another, until one gives a renderer.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::app {

struct CreationAttempt {
  std::string driver{};  // empty when SDL chose
  bool made = false;
  std::string error{};
};

struct CreationOutcome {
  std::vector<CreationAttempt> attempts;
  bool made = false;
  bool records_skipped = false;      // a driver was passed over because it had failed before
  std::vector<std::string> skipped;  // which ones, before the one that was made
  bool second_walk = false;          // even those had to be tried
  std::string error{};               // when nothing was made
};

// What the walk does to the world. Both answer whether it was done, else with an error.
struct CreationHooks {
  std::function<bool(const std::string& value, std::string& error)> set_framebuffer_hint;
  std::function<bool(const std::string& driver, std::string& error)> create_renderer;
  std::function<void(const std::string& line)> log_line;
};

struct CreationInputs {
  std::vector<std::string> drivers{};  // in SDL's order
  std::vector<std::string> failed{};   // in earlier runs
  std::vector<std::string> hinted{};   // named by the environment
  bool hint_set = false;
  bool native_framebuffer = false;  // the system shows software pictures without help of another driver
  bool framebuffer_lists = false;   // SDL takes several drivers for that help
};

CreationOutcome walk_render_drivers(const CreationInputs& inputs, const CreationHooks& hooks);
// Goes on behind the driver that has just failed.
CreationOutcome walk_rebuild_drivers(const CreationInputs& inputs, std::string_view failed_driver,
                                     const CreationHooks& hooks);

std::vector<std::string> split_driver_list(std::string_view text);

namespace render_policy {

enum class WalkMode : u8 { start, rebuild, start_hinted, rebuild_hinted };

struct CreationWalk {
  WalkMode mode = WalkMode::start;
  std::string failed_driver{};
  std::size_t position = 0;
  bool second_walk = false;
  bool accelerated_passed = false;  // software is not the first choice
  bool records_skipped = false;
  bool software_tried = false;
  bool last_not_software = false;
  bool finished = false;
};

enum class AttemptKind : u8 { named_driver, sdl_choice, none_left };
struct NextAttempt {
  AttemptKind kind = AttemptKind::none_left;
  std::string driver{};
  std::optional<std::string> framebuffer_hint{};
  bool second_walk = false;
};

CreationWalk start_creation(const CreationInputs& inputs);
CreationWalk start_rebuild(const CreationInputs& inputs, std::string_view failed_driver);
NextAttempt next_attempt(CreationWalk& walk, const CreationInputs& inputs);

}  // namespace render_policy
}  // namespace zq::app
