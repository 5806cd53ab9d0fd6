// How much of the drawing the graphics card does.
#pragma once

#include "base/numbers.h"

namespace zq::ui::engine_settings {

enum class HardwareAcceleration : u8 { off, basic, full };

// Who draws, and why it is not the graphics card.
enum class AccelerationState : u8 {
  off_after_failures,
  little_memory_after_failures,
  little_memory,
  off_by_setting,
  off_by_option,
  environment_decides,
  memory_failed,
  match_runs,
  error_stopped,
  driver_failed,
  stopped_in_use,
  no_usable_card,
  lacks_feature,
  cannot_save,
  from_next_start,
  full_trial_unwritable,
  full_needs_memory,
  full_stopped,
  full_failed_before,
  full_lacks_feature,
  full_waits_for_match,
  basic_after_failures,
  basic_unsmoothed,
  full,
  basic
};

// What it scales and smooths when it does.
enum class AccelerationReach : u8 { interface, magnified, magnified_and_smoothed, smoothed, none };

}  // namespace zq::ui::engine_settings
