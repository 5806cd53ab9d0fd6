/*
 * Holds the amounts and rates that the top bar shows and formats rates with a colour for gain or
 * cost. update_resource_readout moves the amounts a step on each call, but takes new rates only
 * when their time has come or the player has changed; the format functions keep no state.
 */
#include "ui/hud/resource-readout.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "base/measures.h"
#include "ui/hud/side-layout.h"

namespace zq::ui::hud {
namespace {

constexpr i64 most_shown = 99'999;  // beyond it thousands are shown
constexpr i32 ticks_between_rates = ticks_a_second;

// NaN and sizes from 1e15 up count as 0, which keeps the conversion to 64 bits defined.
i64 whole(f32 value) { return std::abs(value) < 1e15f ? static_cast<i64>(value) : 0; }

u8 colour_of(bool gain) {
  constexpr u8 good = 10, cost = 12;
  return gain ? good : cost;
}

std::string rounded(const char* format, f64 value) {
  char text[16];
  std::snprintf(text, sizeof text, format, value);
  return text;
}

}  // namespace

void update_resource_readout(ResourceReadout& readout, const Player& player, i32 tick) {
  // The limit applies after the glide, so when storage shrinks the shown amount drops to it at
  // once.
  readout.energy = std::min(ease_toward(whole(player.energy), readout.energy), whole(player.energy_storage));
  readout.metal = std::min(ease_toward(whole(player.metal), readout.metal), whole(player.metal_storage));
  // Another player's rates are taken immediately, without waiting for `next_rates`.
  if (readout.player == player.player_id && tick < readout.next_rates) return;
  readout.player = player.player_id;
  readout.next_rates = tick + ticks_between_rates;
  readout.energy_produced = player.energy_produced;
  readout.energy_used = player.energy_requested;
  readout.metal_produced = player.metal_produced;
  readout.metal_used = player.metal_requested;
}

RateText format_energy_rate(f32 value, bool produced) {
  const i64 rate = whole(value);
  if (produced ? rate > most_shown : rate < -most_shown)
    return {std::to_string(rate / 1000) + "K", colour_of(produced)};
  return {std::to_string(produced ? rate : std::abs(rate)), colour_of(produced)};
}

RateText format_metal_rate(f32 value, bool produced) {
  return {rounded("%.1f", produced ? value : std::abs(value)), colour_of(produced)};
}

RateText format_unit_rate(f32 value, bool metal, bool made) {
  // The sign comes from `made`, so a negative value is raised to 0 first: 2.5 metal used reads
  // "-2.5".
  return {(made ? "+" : "-") + rounded(metal ? "%.1f" : "%.0f", std::max(value, 0.0f)), colour_of(made)};
}

}  // namespace zq::ui::hud
