// Tier policy: whether the processor or the graphics card scales and draws, decided before each frame.
#pragma once

#include <functional>
#include <optional>
#include <string_view>

#include "base/numbers.h"
#include "ui/engine-settings/hardware-acceleration.h"

namespace zq::app::render_policy {

using ui::engine_settings::HardwareAcceleration;

// Less is told to the player as "2 GB".
inline constexpr u64 least_memory = 1'879'048'192;

enum class RenderTier : u8 { standard, basic, full };

enum class Assessment : u8 {
  capable,
  software,
  before_vista,
  small_textures,
  under_wine,
  software_rasteriser,
  virtual_adapter,
  unknown_adapter
};
enum class FunctionTestState : u8 { not_run, passed, failed, trial_unwritable };

// Why a tier was given up in this run. The first reason holds.
enum class Drop : u8 { none, driver_failed, error_stopped, too_little_memory, trial_unwritable = 5 };
enum class FullDrop : u8 { none, stopped_for_run, lacks_feature, too_little_memory, trial_unwritable };

// A match that can't wait for a change of the tier keeps the one it began with: what is given up during it stays off
// until its end. One that is played alone is of no such kind.
enum class MatchKind : u8 { none, shared, replay };
struct SharedMatchGate {
  MatchKind kind = MatchKind::none;
  bool accelerated_open = false, full_open = false;
};
void begin_match(SharedMatchGate& gate, MatchKind kind, bool accelerated_now, bool full_now);
void note_match_frame(SharedMatchGate& gate, RenderTier tier, bool in_use);
void stop_until_match_end(SharedMatchGate& gate);
void end_match(SharedMatchGate& gate);

struct TierInputs {
  bool renderer_ready = false;
  bool director_mode = false;
  u64 memory = 0;                              // bytes of the machine
  std::optional<HardwareAcceleration> option;  // of the command line
  bool force_capable = false;
  bool driver_named = false;  // by the environment
  bool windowless_video = false;
  bool records_on_disk = false;
  HardwareAcceleration setting = HardwareAcceleration::full;
  Assessment assessment = Assessment::capable;
  FunctionTestState function_test = FunctionTestState::not_run;
  bool records_refuse_acceleration = false, left_over_sentinel = false;
  Drop running_failure = Drop::none;
  FullDrop full_failure = FullDrop::none;
  bool records_refuse_full = false;
  bool device_wait = false;
  SharedMatchGate match_gate;
};

enum class TierReason : u8 {
  none,
  no_renderer,
  director,
  little_memory,
  option_off,
  environment,
  setting_off,
  incapable,
  test_failed,
  left_over_sentinel,
  records_refuse,
  running_failure,
  device_wait,
  match_runs,
  trial_unwritable,
  untested
};
enum class FullBlocker : u8 { none, open, records, failure, match_runs };

struct TierDecision {
  RenderTier tier = RenderTier::standard;
  TierReason reason = TierReason::none;  // of the standard tier
  FullBlocker full_blocker = FullBlocker::none;

  bool operator==(const TierDecision&) const = default;
};
TierDecision decide_render_tier(const TierInputs& inputs);

enum class TierAction : u8 { nothing, switch_on = 2, switch_off = 3 };
struct TierStep : TierDecision {
  TierAction action = TierAction::nothing;
};
// Runs the renderer's test when that is the only open question.
TierStep step_tier(TierInputs& inputs, bool accelerated_now, const std::function<FunctionTestState()>& test);

HardwareAcceleration acceleration_asked(const TierInputs& inputs);
bool flag_asks_for_card(std::optional<HardwareAcceleration> option);
void forget_failures(TierInputs& inputs);  // but not those for want of memory
bool windowless_video_driver(std::string_view driver);

}  // namespace zq::app::render_policy
