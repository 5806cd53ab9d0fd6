/*
 * Fills the bottom bar with what the player points at or has selected. draw_unit_panel picks a
 * single subject in a fixed order and returns once it is drawn: a build button, a building waiting
 * to be placed, a unit, a feature, then the selection. Buttons, features and groups need two lines
 * of text, while units go through a snapshot that the panel rules build by calling back into this
 * code for sight, orders and veterancy. draw_one then shows as much as the snapshot permits. Texts
 * are cut to fit beside the numbers, at positions taken from the side's layout.
 */
#include "app/match/hud/unit-panel.h"

#include <algorithm>
#include <string>

#include "app/core/runtime/runtime-of.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/modern-fonts.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/overlay-raster.h"
#include "app/match/hud/resource-readout.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/match-clock.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/profile-texts.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/settings/profile-layers.h"
#include "data/definitions/unit-definitions.h"
#include "data/languages.h"
#include "data/mission-types.h"
#include "data/mods/mod-profile.h"
#include "present/text/game-text.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/orders/selection/gameplay-input.h"
#include "ui/console/console.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/hud/unit-panel.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using data::languages::unit_display_description;
using data::languages::unit_display_name;
using ui::hud::HudRect;
using ui::hud::Readout;

// The console's debug keys also show what players aren't told.
bool shows_everything(const WorldView& view) { return (view.match_flags & ui::console::debug_keys_on) != 0; }

std::optional<Readout> of_pending_building(Runtime& runtime) {
  const World& world = runtime.match->world;
  // Type 0 means that no building is waiting; the upper bound keeps the lookup inside the table.
  const u16 type = command_state(runtime).build_type;
  if (type == 0 || type >= world.unit_def_count) return {};
  return ui::hud::unit_type_readout(world.unit_defs[type]);
}

std::optional<Readout> of_feature_under_pointer(Runtime& runtime) {
  const World& world = runtime.match->world;
  const f32 x = runtime.state.pointer_x, y = runtime.state.pointer_y;
  // Over the column or the bars the pointer has no place on the ground, so no feature is looked
  // up.
  if (!battlefield_contains(runtime, x, y)) return {};
  const FeatureDef* feature =
      sim::gameplay_input::feature_at_position(world, sim::gameplay_input::pointer_position(*runtime.view));
  return feature ? ui::hud::feature_readout(*feature, shows_everything(*runtime.view), translate_ui) : std::nullopt;
}

void draw_lines(Runtime& runtime, const Readout& lines) {
  const auto& at = hud_look(runtime).layout;
  draw_hud_label(runtime, at.name.x, at.name.y, lines.name, hud_colour::label);
  draw_hud_label(runtime, at.description.x, at.description.y, lines.description, hud_colour::label);
}

void draw_health(Runtime& runtime, const HudRect& bar, i32 health, i32 most) {
  // The bar's corners are inclusive: 100 columns from x = 200 end at 299.
  present::world_renderer::overlay_meter_bar(source_overlay_raster(runtime), nullptr, health, most,
                                             {bar.x, bar.y, bar.x + bar.w - 1, bar.y + bar.h - 1},
                                             runtime.view->interface_colours.data(), 0);
}
void draw_health(Runtime& runtime, const HudRect& bar, const Unit& unit) {
  const UnitDef* definition = definition_of(runtime.match->world, unit);
  if (definition) draw_health(runtime, bar, unit.health, static_cast<i32>(definition->max_damage));
}

void draw_centred(Runtime& runtime, const HudRect& at, std::string_view text) {
  draw_hud_label(runtime, at.x, at.y, present::interface_caption(text), hud_colour::label, TextEdge::centre);
}

i32 text_width(Runtime& runtime, std::string_view text) {
  const formats::fnt::Font* font = match_label_font(runtime);
  // Without a font the width is 0, so fitted leaves texts whole.
  return font ? ui::frontend_renderer::scaled_text_width({.font = *font, .text = text}) : 0;
}

// Long texts end before the numbers beside them.
std::string fitted(Runtime& runtime, std::string_view text, i32 room) {
  // A room of zero or less sets no limit.
  const auto too_wide = [&](std::string_view shown) { return room > 0 && text_width(runtime, shown) > room; };
  if (!too_wide(text)) return std::string{text};
  std::string cut;
  do {
    while (text.size() > 1 && (text.back() & 0xC0) == 0x80) text.remove_suffix(1);  // the rest of a letter
    // Removes the first byte of the letter once its continuation bytes are gone, so UTF-8 letters
    // go whole. The loop ends at the latest with an empty text, when the dots alone are returned
    // however narrow the room is.
    text.remove_suffix(1);
    cut = std::string{text} + "...";
  } while (!text.empty() && too_wide(cut));
  return cut;
}

// Tails of letters end above the health bar.
void draw_name(Runtime& runtime, std::string_view whole, bool beside_numbers) {
  const auto& at = hud_look(runtime).layout;
  // The name is centred, so it may reach equally far to both sides, up to 2 columns before the
  // nearer of the two income numbers. Centred at 200 with that number at 320, it has 2 * (320 - 2
  // - 200) = 236 columns.
  const i32 room = 2 * (std::min(at.unit_metal_make.x, at.unit_energy_make.x) - 2 - at.unit_name.x);
  const std::string name = beside_numbers ? fitted(runtime, whole, room) : std::string{whole};
  // The clip is given a width only for a name that starts above a bar that exists; it then ends at
  // the bar's first row.
  const bool above_bar = at.damage_bar.h > 0 && at.unit_name.y < at.damage_bar.y;
  const HudRect clip{0, 0, above_bar ? static_cast<i32>(paint_target(runtime).width) : 0, at.damage_bar.y};
  draw_hud_label(runtime, at.unit_name.x, at.unit_name.y, name, hud_colour::label, TextEdge::centre, clip);
}

// How far the tall letters of outline fonts reach above the row that a text is written at.
i32 letters_above_row(const formats::fnt::Font* font) {
  const auto style = present::game_text_settings().style;
  if (!font || !style.modern) return 0;
  // Sizes above 100 percent are held to 100 here, so a larger text setting doesn't push the
  // description further down.
  const i32 size = present::face_pixel_size(face_base_size(ui::frontend_renderer::fnt_font_face(*font)), 1,
                                            std::min(style.size_percent, 100));
  // Takes capitals as three quarters of the size, rounded up. Size 16 gives 51 / 4 = 12 rows; with
  // a baseline of 9, 3 of them stand above the row.
  return std::max((3 * size + 3) / 4 - ui::frontend_renderer::fnt_font_baseline(*font), 0);
}

// A description that is long enough to run under the health bar stays clear of it.
i32 description_row(Runtime& runtime) {
  const ui::hud::SideLayout& at = hud_look(runtime).layout;
  const bool below_bar = at.description.y >= at.damage_bar.y;
  // A bar at row 460 that is 4 high, with letters reaching 3 rows up, gives 468; a description
  // laid out at 465 moves down to that, one at 470 stays.
  const i32 highest = at.damage_bar.y + at.damage_bar.h + 1 + letters_above_row(match_label_font(runtime));
  return below_bar ? std::max(at.description.y, highest) : at.description.y;
}

constexpr i32 gap_before_kills = 8;

// The numbers and the kills are for those alone who see the unit's details.
std::string fitted_description(Runtime& runtime, const ui::hud::UnitPanelSnapshot& shown) {
  // Needs a snapshot whose unit has a definition; draw_one returns before this for a missing or
  // unidentified unit.
  const std::string_view whole = unit_display_description(*definition_of(runtime.match->world, *shown.unit));
  if (!shown.details) return std::string{whole};
  const auto& at = hud_look(runtime).layout;
  const i32 kills = shown.kills.empty() ? 0 : gap_before_kills + text_width(runtime, shown.kills);
  // The kills may follow on the same line, so their width and the gap are taken off, too. With the
  // nearer number at 330, the description at 120 and kills 40 wide, 330 - 2 - 120 - 48 = 160
  // columns are left.
  return fitted(runtime, whole, std::min(at.unit_metal_use.x, at.unit_energy_use.x) - 2 - at.description.x - kills);
}

// Below the health bar, and where the description stands there, too, in its line and behind it.
void draw_kills(Runtime& runtime, std::string_view kills, std::string_view description) {
  const auto& at = hud_look(runtime).layout;
  const formats::fnt::Font* font = match_label_font(runtime);
  if (!font) return;
  i32 x = at.damage_bar.x;
  i32 y = at.damage_bar.y + at.damage_bar.h + 1;
  const i32 row = description_row(runtime);
  // Two rows less than a line's height apart would overlap, so they are treated as one line.
  const bool one_line = std::abs(row - y) < formats::fnt::line_height(*font);
  if (one_line && at.description.x <= x) {
    y = std::max(y, row);
    // Measures the shortened description that was drawn, not the whole one, so the kills follow
    // directly behind it.
    x = std::max(x, at.description.x + text_width(runtime, description) + gap_before_kills);
  }
  draw_hud_label(runtime, x, y, kills, hud_colour::plain);
}

void draw_logo(Runtime& runtime, const Unit& unit) {
  const auto picture = player_logo_frame(runtime, unit.player_id);
  if (!picture) return;
  const HudRect& at = hud_look(runtime).layout.logo;
  ui::frontend_renderer::blit_stretched(match_pictures(runtime).hud, *picture, at.x, at.y, at.w, at.h,
                                        hud_look(runtime).palette);
  record_match_hud_picture(runtime.hud_presentation.get(), at);
}

// --- What the program knows of a unit ---

// How much is finished of the round that the unit is making for its store.
i32 stockpile_percent(const sim::match_runtime::Match& match, const Unit& unit) {
  i32 percent = 0;
  // Looks for the first weapon-building order in the secondary queue: returning true goes on to
  // the next order, false stops the walk. Without such an order the result stays 0.
  sim::match_runtime::walk_queue(match.unit_views[unit.index].queue.secondary, [&](const auto& order) {
    const sim::match_runtime::RuntimeOrder* round = runtime_order(match, &order);
    if (!round || round->kind != data::mission_types::build_weapon) return true;
    // A negative value becomes huge as std::size_t, so the one comparison below refuses it as
    // well.
    const auto place = static_cast<std::size_t>(round->work_type);
    const u32 weapon = place < std::size(unit.weapons) ? unit.weapons[place].weapon_type : 0;
    // Weapon types count from 1, so type 5 reads weapon_defs[4], and 0 means no weapon.
    const i32 reload =
        weapon >= 1 && weapon <= weapon_type_count ? match.world.weapon_defs[weapon - 1].reload_ticks : 0;
    // A round 150 ticks into a reload of 600 is at 25 percent. The test prevents a division by
    // zero.
    if (reload > 0) percent = round->work_progress * 100 / reload;
    return false;
  });
  return percent;
}

ui::hud::UnitPanelOrder order_of(void* user, const Unit& unit) {
  const auto& match = *runtime_of(user).match;
  sim::match_runtime::OrderRecordView head[1];
  ui::hud::UnitPanelOrder order;
  // Assigns the whole struct, so the percentage has to be filled in after it or it would be lost.
  // An empty queue leaves the defaults.
  if (queue_records(match, unit.index, false, head)) order = {.kind = head[0].kind, .target = head[0].target};
  order.stockpile_percent = stockpile_percent(match, unit);
  return order;
}

std::optional<u32> veterancy_of(void* user, const Unit& unit) {
  const auto rules = runtime_of(user).match->rules_view();
  const auto& own = rules.unit_type(unit.type_index);
  // Thresholds of the unit type itself go before the common ones of the rules.
  if (own.has_veterancy_thresholds) {
    const std::vector<i32> thresholds(own.veterancy_thresholds,
                                      own.veterancy_thresholds + own.veterancy_threshold_count);
    return ui::hud::veterancy_label_level(thresholds, unit.kill_count);
  }
  const auto& common = rules->veterancy_model;
  return ui::hud::veterancy_label_level({common.default_thresholds, common.threshold_count}, unit.kill_count);
}

// The callbacks get the runtime back through host.user, which is a bare pointer, so the host must
// not outlive it. What a callback reads is the state of the match at the time of the call.
ui::hud::UnitPanelHost panel_host(Runtime& runtime) {
  const auto& rules = ui_rules(runtime);
  ui::hud::UnitPanelHost host;
  host.user = &runtime;
  host.visible = [](void* user, const Unit& unit) {
    auto& match = *runtime_of(user).match;
    // Sight is judged for the player being watched, which in a replay need not be the one at the
    // keyboard.
    return unit_visible(match, match.world.viewing_player, unit);
  };
  host.order = order_of;
  // Left unset when the rule is off, so there is no level to ask for.
  if (rules.veterancy_label.on) host.veterancy_level = veterancy_of;
  host.translate = translate_ui;
  const auto texts = view_rules::profile_texts(mod_profile(runtime));
  host.nanolathing = texts.nanolathing;
  host.paralyzed = texts.paralyzed;
  host.all_details = shows_everything(*runtime.view);
  host.shows_allies = rules.allied_unit_display.on;
  const unsigned state = current_extension_state(runtime);
  host.network = (state & network_session) != 0;
  host.replay = (state & replaying) != 0;
  return host;
}

// Draws in stages of knowledge: the name for any unit, then description, logo and health once it
// is identified, and rates, kills, order and target only with details. The early returns are what
// keeps hidden facts off the panel, so a new item belongs behind the right one.
void draw_one(Runtime& runtime, const ui::hud::UnitPanelSnapshot& shown) {
  const auto& at = hud_look(runtime).layout;
  if (!shown.unit) return;
  const Unit& unit = *shown.unit;
  // The name of a player is drawn as it stands; other names go through the caption conversion.
  draw_name(runtime, shown.is_player_name ? shown.name : present::interface_caption(shown.name), shown.details);
  if (shown.unidentified) return;
  const std::string description = fitted_description(runtime, shown);
  draw_hud_label(runtime, at.description.x, description_row(runtime), description, hud_colour::label);
  draw_logo(runtime, unit);
  if (shown.shows_damage) draw_health(runtime, at.damage_bar, unit);
  if (!shown.details) return;
  draw_unit_rates(runtime, unit);
  draw_kills(runtime, shown.kills, description);
  draw_centred(runtime, at.mission_text, shown.order);
  // The second name and bar serve two uses, and a round in progress goes before the target. The
  // percentage is drawn as health out of 100; at 0 the place is free for the target.
  if (shown.stockpile_percent > 0) {
    draw_centred(runtime, at.second_unit_name, translate_ui("Weapon"));
    draw_health(runtime, at.second_damage_bar, shown.stockpile_percent, 100);
  } else if (shown.target) {
    draw_centred(runtime, at.second_unit_name, unit_display_name(*definition_of(runtime.match->world, *shown.target)));
    if (shown.target_shows_damage) draw_health(runtime, at.second_damage_bar, *shown.target);
  }
}

}  // namespace

std::string unit_info_name(Runtime& runtime, u16 unit) {
  const World& world = runtime.match->world;
  // An index beyond the units is treated like type 0 and gives an empty name.
  const u16 type = unit < world.unit_count ? world.units[unit].type_index : u16{0};
  if (type == 0) return {};
  const auto& definition = *unit_definition(*runtime.match, type);
  if (definition.name.empty()) return definition.unit_name;
  // With a side the result has the form "side name"; a definition without a display name gives its
  // internal one.
  return definition.side.empty() ? definition.name : definition.side + " " + definition.name;
}

std::optional<Readout> build_button_lines(Runtime& runtime, std::string_view button) {
  return ui::hud::build_button_readout(runtime.match->world, button);
}

// What the pointer means comes first, then what is selected. A finger that was lifted means nothing any more, but for a
// unit that it has tapped while nothing is selected, wherever that has gone since.
void draw_unit_panel(Runtime& runtime) {
  World& world = runtime.match->world;
  const std::vector<u16> units = selected_local_ids(runtime);
  const PointerState& pointer = pointer_state(runtime);
  // A lifted pointer counts only while nothing is selected; otherwise a place touched earlier
  // would hide the selected unit.
  const bool lifted = pointer.lifted, points = !lifted || units.empty();
  const auto button = points ? build_button_lines(runtime, hovered_gadget_name(hud_page(runtime))) : std::nullopt;
  if (button) return draw_lines(runtime, *button);
  if (const auto building = of_pending_building(runtime)) return draw_lines(runtime, *building);
  // After a tap the unit is remembered by its id instead of being looked up under the pointer, so
  // it stays shown when it moves away.
  const u16 meant = lifted ? pointer.tapped_unit : runtime.view->hover_unit;
  if (points && meant) return draw_one(runtime, unit_panel_snapshot(world, meant, panel_host(runtime)));
  // Features are left out for any lifted finger, as the pointer's last place no longer means
  // anything there.
  if (const auto feature = !lifted ? of_feature_under_pointer(runtime) : std::nullopt)
    return draw_lines(runtime, *feature);
  // One selected unit gets the full panel, and several get a common readout, if there is one for
  // them.
  if (units.size() == 1) return draw_one(runtime, unit_panel_snapshot(world, units.front(), panel_host(runtime)));
  if (const auto several = ui::hud::selection_readout(world, units, translate_ui)) draw_lines(runtime, *several);
}

}  // namespace zq::app
