#include "app/match/hud/resource-readout.h"

#include <string>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/side-column/side-hud.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using ui::hud::HudRect;
using ui::hud::RateText;

struct Store {
  HudRect bar, number, zero, maximum;
  i64 shown;
  f32 amount, storage, share_level;
  u8 colour;  // of the game's palette
  f32 produced, used;
};

// Less than a second's need is there, and less comes in than is used: works and builders wait.
bool runs_dry(const Store& store) { return store.used > store.produced && static_cast<f32>(store.shown) < store.used; }

void draw_store(Runtime& runtime, const Store& store) {
  draw_sidedata_bar(runtime, store.bar,
                    {static_cast<f64>(store.shown), store.storage, store.share_level, store.amount, store.colour});
  if (runs_dry(store)) fill_hud_rect(runtime, store.bar, hud_colour::cost);
  draw_hud_label(runtime, store.number.x, store.number.y, std::to_string(store.shown),
                 runs_dry(store) ? hud_colour::cost : hud_colour::plain);
  draw_hud_label(runtime, store.zero.x, store.zero.y, "0", hud_colour::plain);
  draw_hud_label(runtime, store.maximum.x, store.maximum.y, std::to_string(static_cast<i64>(store.storage)),
                 hud_colour::plain, TextEdge::right);
}

void draw_rate(Runtime& runtime, const HudRect& at, const RateText& rate) {
  draw_hud_label(runtime, at.x, at.y, rate.text, rate.colour);
}

// The game's own bar has the signs in its art.
void draw_signed_rate(Runtime& runtime, const HudRect& at, const char* sign, const RateText& rate) {
  constexpr i32 sign_width = 8;
  if (const auto* font = match_label_font(runtime))
    record_match_hud_text(runtime.hud_presentation.get(), sign, *font, at.x - sign_width, at.y,
                          hud_rgb(runtime, rate.colour));
  draw_rate(runtime, at, rate);
}

}  // namespace

void draw_resource_readout(Runtime& runtime) {
  const World& world = runtime.match->world;
  if (world.viewing_player >= player_count) return;
  const Player& player = world.players[world.viewing_player];
  ui::hud::ResourceReadout& now = hud_look(runtime).readout;
  for (u32 steps = take_readout_eases(frame_clock(runtime)); steps > 0; --steps)
    update_resource_readout(now, player, world.game_tick);
  const ui::hud::SideLayout& at = hud_look(runtime).layout;

  draw_store(runtime, {at.energy_bar, at.energy_number, at.energy_zero, at.energy_maximum, now.energy, player.energy,
                       player.energy_storage, player.energy_share_threshold, at.energy_colour, now.energy_produced,
                       now.energy_used});
  draw_signed_rate(runtime, at.energy_produced, "+", ui::hud::format_energy_rate(now.energy_produced, true));
  draw_signed_rate(runtime, at.energy_consumed, "-", ui::hud::format_energy_rate(now.energy_used, false));

  draw_store(runtime,
             {at.metal_bar, at.metal_number, at.metal_zero, at.metal_maximum, now.metal, player.metal,
              player.metal_storage, player.metal_share_threshold, at.metal_colour, now.metal_produced, now.metal_used});
  draw_signed_rate(runtime, at.metal_produced, "+", ui::hud::format_metal_rate(now.metal_produced, true));
  draw_signed_rate(runtime, at.metal_consumed, "-", ui::hud::format_metal_rate(now.metal_used, false));
}

void draw_unit_rates(Runtime& runtime, const Unit& unit) {
  const ui::hud::SideLayout& at = hud_look(runtime).layout;
  const EconomyRecord& economy = unit.economy;
  using ui::hud::format_unit_rate;
  draw_rate(runtime, at.unit_energy_make, format_unit_rate(economy.energy.last_produced, false, true));
  draw_rate(runtime, at.unit_energy_use, format_unit_rate(economy.energy.last_requested, false, false));
  draw_rate(runtime, at.unit_metal_make, format_unit_rate(economy.metal.last_produced, true, true));
  draw_rate(runtime, at.unit_metal_use, format_unit_rate(economy.metal.last_requested, true, false));
}

}  // namespace zq::app
