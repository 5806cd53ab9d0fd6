/*
 * Describes one subject in the HUD, picked anew at each draw from a fixed order of candidates.
 * Build buttons, buildings to be placed, map features and groups are turned into two lines of
 * text. A single unit goes another way: panel_host supplies callbacks and settings,
 * unit_panel_snapshot gathers what may be shown, and draw_one paints it. The callbacks get the
 * runtime back through an untyped user pointer.
 */
#include "app/hud/unit-panel.h"

#include <algorithm>
#include <map>
#include <string>

#include "app/frontend/frontend-services.h"
#include "app/hud/hud-pages.h"
#include "app/hud/hud-paint.h"
#include "app/hud/hud-presentation.h"
#include "app/hud/overlay-raster.h"
#include "app/hud/resource-readout.h"
#include "app/hud/side-hud.h"
#include "app/output/match-pictures.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/settings/profile-layers.h"
#include "app/view/armed-commands.h"
#include "app/view/match-pointer-state.h"
#include "app/view/selected-units.h"
#include "base/ascii.h"
#include "data/languages.h"
#include "data/mods/mod-profile.h"
#include "present/game-text.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/gameplay-input.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/hud/unit-panel.h"

namespace zq::app {
namespace {

using data::languages::unit_display_description;
using data::languages::unit_display_name;
using ui::hud::HudRect;

// An empty name means that the source has nothing to say, and draw_unit_panel then tries the next
// one.
struct Lines {
  std::string name, description;
};

// The cast drops the fraction, so 99.9 becomes "99".
std::string number(f32 value) { return std::to_string(static_cast<i64>(value)); }

const UnitDef* definition_named(const World& world, std::string_view name) {
  // Entry 0 is skipped, in keeping with build type 0, which stands for no building.
  for (u32 i = 1; i < world.unit_def_count; ++i) {
    if (base::same_letters(world.unit_defs[i].unit_name, name)) return &world.unit_defs[i];
  }
  return nullptr;
}

Lines of_build_button(Runtime& runtime) {
  const HudPage& page = hud_page(runtime);
  // The hovered index is checked against the current layout before it is used. A gadget is tied to
  // a unit by its name alone, so buttons that name no unit give empty lines.
  if (!page.hovered || *page.hovered >= page.resources.layout.size()) return {};
  const UnitDef* unit = definition_named(runtime.match->world, page.resources.layout[*page.hovered].common.name);
  if (!unit) return {};
  return {std::string{unit_display_name(*unit)} + "  M:" + number(unit->build_cost_metal) +
              " E:" + number(unit->build_cost_energy),
          std::string{unit_display_description(*unit)}};
}

Lines of_pending_building(Runtime& runtime) {
  const World& world = runtime.match->world;
  const u16 type = command_state(runtime).build_type;
  // Zero means that no building is waiting to be placed, and the upper check keeps the index
  // inside the definitions.
  if (type == 0 || type >= world.unit_def_count) return {};
  const UnitDef& unit = world.unit_defs[type];
  return {std::string{unit_display_name(unit)}, std::string{unit_display_description(unit)}};
}

Lines of_feature_under_pointer(Runtime& runtime) {
  const World& world = runtime.match->world;
  if (!battlefield_contains(runtime, runtime.state.pointer_x, runtime.state.pointer_y)) return {};
  const FeatureDef* feature =
      sim::gameplay_input::feature_at_position(world, sim::gameplay_input::pointer_position(world));
  if (!feature || (feature->flags & feature_flag_no_display_info)) return {};
  const auto& text = feature->description;
  // The description is a fixed array, and the search stops at its end even if no terminating zero
  // is found.
  const std::string name{text, std::find(std::begin(text), std::end(text), '\0')};
  // An indestructible feature shows its name without metal or energy.
  if (feature->flags & feature_flag_indestructible) return {translate_ui(name), {}};
  // An amount of zero is left out: a feature with 25 metal and no energy gets only the "M:25"
  // part.
  return {translate_ui(name) + " " + (feature->metal != 0 ? " M:" + number(feature->metal) : "") +
              (feature->energy != 0 ? " E:" + number(feature->energy) : ""),
          {}};
}

Lines of_several(Runtime& runtime, const std::vector<u16>& units) {
  const World& world = runtime.match->world;
  // The map sorts by type index, so the text doesn't depend on the order of selection. Three units
  // of one type and two of another give "5 units selected" with "3 x ..., 2 x ..." below; a single
  // type gives its count and its own description.
  std::map<u16, u32> kinds;
  for (const u16 unit : units) ++kinds[world.units[unit].type_index];
  const auto counted = [&](const auto& kind) {
    return std::to_string(kind.second) + " x " + std::string{unit_display_name(world.unit_defs[kind.first])};
  };
  if (kinds.size() == 1) {
    return {counted(*kinds.begin()), std::string{unit_display_description(world.unit_defs[kinds.begin()->first])}};
  }
  Lines lines{std::to_string(units.size()) + " units selected", {}};
  for (const auto& kind : kinds) lines.description += (lines.description.empty() ? "" : ", ") + counted(kind);
  return lines;
}

void draw_lines(Runtime& runtime, const Lines& lines) {
  const auto& at = hud_look(runtime).layout;
  draw_hud_label(runtime, at.name.x, at.name.y, lines.name, hud_colour::label);
  draw_hud_label(runtime, at.description.x, at.description.y, lines.description, hud_colour::label);
}

void draw_health(Runtime& runtime, const HudRect& bar, i32 health, i32 most) {
  // The bar goes through the overlay raster with the interface colours, not through draw_hud_bar.
  // The corners are inclusive, hence the subtracted 1.
  present::world_renderer::overlay_meter_bar(source_overlay_raster(runtime), nullptr, health, most,
                                             {bar.x, bar.y, bar.x + bar.w - 1, bar.y + bar.h - 1},
                                             runtime.match->world.view.interface_colours.data(), 0);
}
void draw_health(Runtime& runtime, const HudRect& bar, const Unit& unit) {
  const UnitDef* definition = definition_of(runtime.match->world, unit);
  if (definition) draw_health(runtime, bar, unit.health, static_cast<i32>(definition->max_damage));
}

void draw_centred(Runtime& runtime, const HudRect& at, std::string_view text) {
  // The rectangle's x is taken as the middle of the text, and its width plays no part.
  draw_hud_label(runtime, at.x, at.y, present::interface_caption(text), hud_colour::label, TextEdge::centre);
}

void draw_logo(Runtime& runtime, const Unit& unit) {
  const auto picture = player_logo(runtime, unit.player_id);
  if (!picture) return;
  const HudRect& at = hud_look(runtime).layout.logo;
  ui::frontend_renderer::blit_stretched(match_pictures(runtime).hud, *picture, at.x, at.y, at.w, at.h,
                                        hud_look(runtime).palette);
  record_match_hud_picture(runtime, at);
}

// --- What the program knows of a unit ---

Runtime& program(void* user) { return *static_cast<Runtime*>(user); }

// How much of the weapon that is being made is finished.
i32 stockpile_percent(const World& world, const Unit& unit, const sim::match_runtime::Match::OrderRecordView& order) {
  // The order's value selects the weapon slot, so it has to lie within the unit's weapons.
  if (order.value >= std::size(unit.weapons)) return 0;
  const u32 weapon = unit.weapons[order.value].weapon_type;
  // Weapon types count from 1 while the definitions count from 0: type 1 reads entry 0, and type 0
  // has no definition. The reload of 0 that results also prevents a division by zero below.
  const i32 reload = weapon >= 1 && weapon <= 256 ? world.weapon_defs[weapon - 1].reload_ticks : 0;
  // Whole-number division: a count of 45 with a reload of 60 ticks gives 75.
  return reload > 0 ? order.count * 100 / reload : 0;
}

// Kind and target come from the first record of one queue, while the stockpile is looked for in
// the other. The search ends at the first percentage above zero, so a stockpile order that has
// just begun doesn't stop it.
ui::hud::UnitPanelOrder order_of(void* user, const Unit& unit) {
  constexpr u8 stockpiles = 8;  // of `queue_flags`
  auto& match = *program(user).match;
  sim::match_runtime::Match::OrderRecordView head[1], saved[8];
  ui::hud::UnitPanelOrder order;
  if (match.queue_records(unit.index, false, head)) order = {.kind = head[0].kind, .target = head[0].target};
  // The returned count can exceed the array, so it is limited to the eight records that fit.
  const u32 count = std::min<u32>(match.queue_records(unit.index, true, saved), std::size(saved));
  for (u32 i = 0; i < count && order.stockpile_percent == 0; ++i)
    if (saved[i].queue_flags & stockpiles) order.stockpile_percent = stockpile_percent(match.world, unit, saved[i]);
  return order;
}

std::optional<u32> veterancy_of(void* user, const Unit& unit) {
  const auto rules = program(user).match->rules_view();
  const auto& own = rules.unit_type(unit.type_index);
  // Thresholds of the unit's own type replace the common ones; the two lists are not merged.
  if (own.has_veterancy_thresholds) {
    const std::vector<i32> thresholds(own.veterancy_thresholds,
                                      own.veterancy_thresholds + own.veterancy_threshold_count);
    return ui::hud::veterancy_label_level(thresholds, unit.kill_count);
  }
  const auto& common = rules->veterancy_model;
  return ui::hud::veterancy_label_level({common.default_thresholds, common.threshold_count}, unit.kill_count);
}

// The host borrows the runtime and the profile's strings, so it may not outlive them. A new one is
// built for each snapshot, which lets changed rules and session state take effect at the next
// draw.
ui::hud::UnitPanelHost panel_host(Runtime& runtime) {
  const auto& rules = ui_rules(runtime);
  ui::hud::UnitPanelHost host;
  host.user = &runtime;
  host.visible = [](void* user, const Unit& unit) {
    auto& match = *program(user).match;
    return match.unit_visible(match.world.viewing_player, unit);
  };
  host.order = order_of;
  // Without this rule the callback stays unset.
  if (rules.veterancy_label.on) host.veterancy_level = veterancy_of;
  host.translate = translate_ui;
  if (const auto* profile = mod_profile(runtime)) {
    host.nanolathing = profile->strings.status.nanolathing.c_str();
    host.paralyzed = profile->strings.status.paralyzed.c_str();
  }
  host.shows_allies = rules.allied_unit_display.on;
  const unsigned state = current_extension_state(runtime);
  host.network = (state & network_session) != 0;
  host.replay = (state & replaying) != 0;
  return host;
}

// The snapshot decides how far the drawing goes. No unit draws nothing, an unidentified one shows
// only its name, and one without details stops after description, logo and health.
void draw_one(Runtime& runtime, const ui::hud::UnitPanelSnapshot& shown) {
  const auto& at = hud_look(runtime).layout;
  if (!shown.unit) return;
  const Unit& unit = *shown.unit;
  // A player's name is drawn as it stands, while a unit's name goes through interface_caption.
  if (shown.is_player_name) {
    draw_hud_label(runtime, at.unit_name.x, at.unit_name.y, shown.name, hud_colour::label, TextEdge::centre);
  } else {
    draw_centred(runtime, at.unit_name, shown.name);
  }
  if (shown.unidentified) return;
  draw_hud_label(runtime, at.description.x, at.description.y,
                 unit_display_description(*definition_of(runtime.match->world, unit)), hud_colour::label);
  draw_logo(runtime, unit);
  if (shown.shows_damage) draw_health(runtime, at.damage_bar, unit);
  if (!shown.details) return;
  draw_unit_rates(runtime, unit);
  draw_hud_label(runtime, at.damage_bar.x, at.damage_bar.y + at.damage_bar.h + 1, shown.kills, hud_colour::plain);
  draw_centred(runtime, at.mission_text, shown.order);
  // Stockpile and target share the second name and bar, so a weapon in progress hides the target.
  // Its percentage is drawn as health out of 100.
  if (shown.stockpile_percent > 0) {
    draw_centred(runtime, at.second_unit_name, translate_ui("Weapon"));
    draw_health(runtime, at.second_damage_bar, shown.stockpile_percent, 100);
  } else if (shown.target) {
    draw_centred(runtime, at.second_unit_name, unit_display_name(*definition_of(runtime.match->world, *shown.target)));
    if (shown.target_shows_damage) draw_health(runtime, at.second_damage_bar, *shown.target);
  }
}

}  // namespace

// What the pointer means comes first, then the unit that the player has pinned, then what is selected.
void draw_unit_panel(Runtime& runtime) {
  World& world = runtime.match->world;
  // This is a reference into the world's view, so clearing it really unpins a dead unit, and its
  // slot isn't shown later under the old pin.
  u16& pinned = world.view.pinned_unit;
  if (pinned && !lives(world.units[pinned])) pinned = 0;
  for (const auto lines_of : {of_build_button, of_pending_building}) {
    const Lines lines = lines_of(runtime);
    if (!lines.name.empty()) return draw_lines(runtime, lines);
  }
  // A hovered unit ends the search even if its snapshot turns out empty; the pinned unit doesn't
  // step in.
  if (world.hover_unit) return draw_one(runtime, unit_panel_snapshot(world, world.hover_unit, panel_host(runtime)));
  const Lines feature = of_feature_under_pointer(runtime);
  if (!feature.name.empty()) return draw_lines(runtime, feature);
  if (pinned) return draw_one(runtime, unit_panel_snapshot(world, pinned, panel_host(runtime)));
  const std::vector<u16> units = selected_local_ids(runtime);
  if (units.size() > 1) return draw_lines(runtime, of_several(runtime, units));
  if (!units.empty()) draw_one(runtime, unit_panel_snapshot(world, units.front(), panel_host(runtime)));
}

}  // namespace zq::app
