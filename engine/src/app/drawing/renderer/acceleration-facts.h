// Acceleration facts: what the player is told about who draws, and why it is not the graphics card.
#pragma once

#include <string>
#include <string_view>

#include "app/drawing/renderer/tiers/tier-ladder.h"
#include "app/drawing/renderer/tiers/tier-policy.h"
#include "ui/engine-settings/hardware-acceleration.h"

namespace zq::platform::render_probe {
struct AdapterFacts;
}

namespace zq::app {

using ui::engine_settings::AccelerationReach;
using ui::engine_settings::AccelerationState;

AccelerationReach acceleration_reach(const render_policy::LadderState& rung);

struct AccelerationStatus {
  AccelerationState state = AccelerationState::from_next_start;
  AccelerationReach reach = AccelerationReach::none;
  bool in_replay = false;  // what the tier waits for is the end of a replay
  render_policy::HardwareAcceleration asked = render_policy::HardwareAcceleration::off;
  bool setting_locked = false;  // the player's choice changes nothing
  bool vsync_unavailable = false;
};

// What earlier runs have to say about the renderer's driver.
struct RecordFacts {
  bool skipped_any = false, skipped_unexplained = false;  // drivers that were passed over
  bool skipped_stopped_in_use = false, skipped_failed = false;
  bool driver_failed = false, driver_stopped_in_use = false;
};

render_policy::Assessment assess_renderer(const platform::render_probe::AdapterFacts& facts, u32 texture_limit,
                                          bool before_vista);
AccelerationStatus report_acceleration(const render_policy::TierInputs& inputs, const render_policy::LadderState& rung,
                                       render_policy::RenderTier tier, const RecordFacts& records = {});

std::string_view standard_reason(AccelerationState state);
std::string tier_description(const AccelerationStatus& status);

}  // namespace zq::app
