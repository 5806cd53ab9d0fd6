/*
 * Draws the stores of energy and metal for the viewing player, and the rates of a single unit.
 * draw_resource_readout first advances the eased figures kept in the HUD look, then paints both
 * stores from these and from the player's live record. Places and bar colours come from the side's
 * layout. Bar names and signs are only recorded for the high-resolution presentation, while
 * numbers and rates are drawn as labels.
 */
#include "app/match/hud/resource-readout.h"

#include <string>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/screens/frontend/frontend-services.h"
#include "present/text/game-text.h"
#include "sim/match-runtime/match.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"

namespace zq::app {
namespace {

using ui::hud::HudRect;
using ui::hud::RateText;

// `shown` is the eased figure behind the number, `amount` the live one; the bar is given both.
struct Store {
  HudRect bar, number, zero, maximum;
  i64 shown;
  f32 amount, storage, share_level;
  u8 colour;  // of the game's palette
};

// The game has pictures for this behind its bars, which high resolution draws anew.
void name_bar(Runtime& runtime, const HudRect& bar, const char* name, Rgb colour) {
  // The caption starts 52 left of the bar, with its baseline 9 below the bar's top. Taking off the
  // font's own baseline gives the row to record: with a font baseline of 7 that is bar.y + 2.
  constexpr i32 left = 52, baseline = 9;
  if (const auto* font = match_label_font(runtime))
    record_match_hud_text(runtime.hud_presentation.get(), translate_ui(present::interface_caption(name)), *font,
                          bar.x - left, bar.y + baseline - ui::frontend_renderer::fnt_font_baseline(*font), colour);
}

void draw_store(Runtime& runtime, const Store& store) {
  draw_sidedata_bar(runtime, store.bar,
                    {static_cast<f64>(store.shown), store.storage, store.share_level, store.amount, store.colour});
  draw_hud_label(runtime, store.number.x, store.number.y, std::to_string(store.shown), hud_colour::plain);
  draw_hud_label(runtime, store.zero.x, store.zero.y, "0", hud_colour::plain);
  // The cast drops the fraction, so a storage of 1000.9 reads 1000.
  draw_hud_label(runtime, store.maximum.x, store.maximum.y, std::to_string(static_cast<i64>(store.storage)),
                 hud_colour::plain, TextEdge::right);
}

void draw_rate(Runtime& runtime, const HudRect& at, const RateText& rate) {
  draw_hud_label(runtime, at.x, at.y, rate.text, rate.colour);
}

// The game's own bar has the signs in its art.
void draw_signed_rate(Runtime& runtime, const HudRect& at, const char* sign, const RateText& rate) {
  constexpr i32 sign_width = 8;
  // Without a font only the sign is left out; the rate is drawn either way.
  if (const auto* font = match_label_font(runtime))
    record_match_hud_text(runtime.hud_presentation.get(), sign, *font, at.x - sign_width, at.y,
                          hud_rgb(runtime, rate.colour));
  draw_rate(runtime, at, rate);
}

}  // namespace

void draw_resource_readout(Runtime& runtime) {
  const World& world = runtime.match->world;
  // Also guards the index into players below. The match itself must exist, as it is read
  // unchecked.
  if (world.viewing_player >= player_count) return;
  const Player& player = world.players[world.viewing_player];
  ui::hud::ResourceReadout& now = hud_look(runtime).readout;
  // The frame clock says how many easing steps are due, so one drawn frame may take several or
  // none; with none the figures stay as they were.
  for (u32 steps = take_readout_eases(frame_clock(runtime)); steps > 0; --steps)
    update_resource_readout(now, player, world.game_tick);
  const ui::hud::SideLayout& at = hud_look(runtime).layout;
  name_bar(runtime, at.metal_bar, "METAL", {184, 202, 210});
  name_bar(runtime, at.energy_bar, "ENERGY", {217, 183, 111});

  // The values follow the order of Store's fields. Amount, storage and share level have the same
  // type, so swapping them would still compile.
  draw_store(runtime, {at.energy_bar, at.energy_number, at.energy_zero, at.energy_maximum, now.energy, player.energy,
                       player.energy_storage, player.energy_share_threshold, at.energy_colour});
  draw_signed_rate(runtime, at.energy_produced, "+", ui::hud::format_energy_rate(now.energy_produced, true));
  draw_signed_rate(runtime, at.energy_consumed, "-", ui::hud::format_energy_rate(now.energy_used, false));

  draw_store(runtime, {at.metal_bar, at.metal_number, at.metal_zero, at.metal_maximum, now.metal, player.metal,
                       player.metal_storage, player.metal_share_threshold, at.metal_colour});
  draw_signed_rate(runtime, at.metal_produced, "+", ui::hud::format_metal_rate(now.metal_produced, true));
  draw_signed_rate(runtime, at.metal_consumed, "-", ui::hud::format_metal_rate(now.metal_used, false));
}

void draw_unit_rates(Runtime& runtime, const Unit& unit) {
  const ui::hud::SideLayout& at = hud_look(runtime).layout;
  const EconomyRecord& economy = unit.economy;
  using ui::hud::format_unit_rate;
  // The first flag picks metal over energy, the second production over use. Use is taken from
  // last_requested, and none of these figures is eased.
  draw_rate(runtime, at.unit_energy_make, format_unit_rate(economy.energy.last_produced, false, true));
  draw_rate(runtime, at.unit_energy_use, format_unit_rate(economy.energy.last_requested, false, false));
  draw_rate(runtime, at.unit_metal_make, format_unit_rate(economy.metal.last_produced, true, true));
  draw_rate(runtime, at.unit_metal_use, format_unit_rate(economy.metal.last_requested, true, false));
}

}  // namespace zq::app
