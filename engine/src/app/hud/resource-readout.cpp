/*
 * Draws the watched player's energy and metal, and the rates of a single unit. The player's
 * figures pass through a readout kept in the HUD look: amounts move toward the real ones with each
 * draw, while rates are copied only at intervals of game ticks. A unit's rates skip that state and
 * come straight from its economy record.
 */
#include "app/hud/resource-readout.h"

#include <algorithm>
#include <string>

#include "app/hud/hud-paint.h"
#include "app/hud/side-hud.h"
#include "app/runtime/runtime.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/resource-rates.h"

namespace zq::app {
namespace {

using ui::hud::HudRect;

constexpr i32 ticks_between_rates = 30;

// The cap comes after the easing, so a drop in storage shows at once: an eased 1200 with storage
// for 1000 gives 1000.
i64 shown(i64 current, f32 amount, f32 storage) {
  return std::min(ui::hud::ease_toward(static_cast<i64>(amount), current), static_cast<i64>(storage));
}

void ease(HudLook::Readout& readout, const World& world, const Player& player) {
  // When another player is watched, the amounts start at the real values instead of sliding over
  // from the previous player's. Setting next_rates to the current tick makes the rates below load
  // in this same call.
  if (readout.player != world.viewing_player) {
    readout = {.player = world.viewing_player,
               .energy = static_cast<i64>(player.energy),
               .metal = static_cast<i64>(player.metal),
               .next_rates = world.game_tick};
  }
  readout.energy = shown(readout.energy, player.energy, player.energy_storage);
  readout.metal = shown(readout.metal, player.metal, player.metal_storage);
  // Rates copied at tick 100 stay until tick 130, which keeps the numbers readable.
  if (world.game_tick < readout.next_rates) return;
  readout.next_rates = world.game_tick + ticks_between_rates;
  readout.energy_produced = player.energy_produced;
  readout.energy_used = player.energy_requested;
  readout.metal_produced = player.metal_produced;
  readout.metal_used = player.metal_requested;
}

void draw_text(Runtime& runtime, const HudRect& at, std::string_view text, u8 colour, TextEdge edge = TextEdge::left) {
  draw_hud_label(runtime, at.x, at.y, text, colour, edge);
}

}  // namespace

void draw_resource_readout(Runtime& runtime) {
  const World& world = runtime.match->world;
  // The number indexes the player array below, so a viewer outside it gets no readout.
  if (world.viewing_player >= player_count) return;
  const Player& player = world.players[world.viewing_player];
  HudLook& look = hud_look(runtime);
  // Easing must come before the drawing, as bars and numbers both read its result. It changes the
  // look itself, so the next draw goes on from there.
  ease(look.readout, world, player);
  const HudLook::Readout& now = look.readout;
  const ui::hud::SideLayout& at = look.layout;

  // The bar uses the eased amount, so it agrees with the number beside it, but its full length
  // stands for the real storage.
  draw_hud_bar(runtime, at.energy_bar,
               {static_cast<f64>(now.energy), player.energy_storage, player.energy_share_threshold, at.energy_colour});
  draw_text(runtime, at.energy_number, std::to_string(now.energy), hud_colour::plain);
  draw_text(runtime, at.energy_zero, "0", hud_colour::plain);
  draw_text(runtime, at.energy_maximum, std::to_string(static_cast<i64>(player.energy_storage)), hud_colour::plain,
            TextEdge::right);
  draw_text(runtime, at.energy_produced, ui::hud::energy_rate_text(now.energy_produced, true), hud_colour::good);
  draw_text(runtime, at.energy_consumed, ui::hud::energy_rate_text(now.energy_used, false), hud_colour::cost);

  draw_hud_bar(runtime, at.metal_bar,
               {static_cast<f64>(now.metal), player.metal_storage, player.metal_share_threshold, at.metal_colour});
  draw_text(runtime, at.metal_number, std::to_string(now.metal), hud_colour::plain);
  draw_text(runtime, at.metal_zero, "0", hud_colour::plain);
  draw_text(runtime, at.metal_maximum, std::to_string(static_cast<i64>(player.metal_storage)), hud_colour::plain,
            TextEdge::right);
  draw_text(runtime, at.metal_produced, ui::hud::metal_rate_text(now.metal_produced), hud_colour::good);
  draw_text(runtime, at.metal_consumed, ui::hud::metal_rate_text(now.metal_used), hud_colour::cost);
}

void draw_unit_rates(Runtime& runtime, const Unit& unit) {
  const ui::hud::SideLayout& at = hud_look(runtime).layout;
  const EconomyRecord& economy = unit.economy;
  using ui::hud::unit_rate_text;
  // The first flag of unit_rate_text tells metal from energy, and the second tells making from
  // using.
  draw_text(runtime, at.unit_energy_make, unit_rate_text(economy.energy.last_produced, false, true), hud_colour::good);
  draw_text(runtime, at.unit_energy_use, unit_rate_text(economy.energy.last_requested, false, false), hud_colour::cost);
  draw_text(runtime, at.unit_metal_make, unit_rate_text(economy.metal.last_produced, true, true), hud_colour::good);
  draw_text(runtime, at.unit_metal_use, unit_rate_text(economy.metal.last_requested, true, false), hud_colour::cost);
}

}  // namespace zq::app
