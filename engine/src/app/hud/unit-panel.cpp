#include "app/hud/unit-panel.h"

#include <algorithm>
#include <map>
#include <string>

#include "app/hud/hud-pages.h"
#include "app/hud/hud-paint.h"
#include "app/hud/hud-presentation.h"
#include "app/hud/resource-readout.h"
#include "app/hud/side-hud.h"
#include "app/output/match-pictures.h"
#include "app/runtime/runtime.h"
#include "app/scene/effect-sprites.h"
#include "app/text/interface-language.h"
#include "app/view/armed-commands.h"
#include "app/view/selected-units.h"
#include "base/ascii.h"
#include "data/languages.h"
#include "present/game-text.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/gameplay-input.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/hud/order-status.h"

namespace zq::app {
namespace {

using data::languages::unit_display_description;
using data::languages::unit_display_name;
using ui::hud::HudRect;

constexpr u8 missing_health = 4;

struct Lines {
  std::string name, description;
};

std::string translated(Runtime& runtime, const char* text) {
  const char* known = game_translation(runtime, text);
  return known ? known : text;
}

std::string number(f32 value) { return std::to_string(static_cast<i64>(value)); }

const UnitDef* definition_named(const World& world, std::string_view name) {
  for (u32 i = 1; i < world.unit_def_count; ++i) {
    if (base::same_letters(world.unit_defs[i].unit_name, name)) return &world.unit_defs[i];
  }
  return nullptr;
}

Lines of_build_button(Runtime& runtime) {
  const HudPage& page = hud_page(runtime);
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
  if (type == 0 || type >= world.unit_def_count) return {};
  const UnitDef& unit = world.unit_defs[type];
  return {std::string{unit_display_name(unit)}, std::string{unit_display_description(unit)}};
}

Lines of_feature_under_pointer(Runtime& runtime) {
  const World& world = runtime.match->world;
  const FeatureDef* feature =
      sim::gameplay_input::feature_at_position(world, sim::gameplay_input::pointer_position(world));
  if (!feature || (feature->flags & feature_flag_no_display_info)) return {};
  const auto& text = feature->description;
  const std::string name{text, std::find(std::begin(text), std::end(text), '\0')};
  if (feature->flags & feature_flag_indestructible) return {translated(runtime, name.c_str()), {}};
  return {translated(runtime, name.c_str()) + " " + (feature->metal != 0 ? " M:" + number(feature->metal) : "") +
              (feature->energy != 0 ? " E:" + number(feature->energy) : ""),
          {}};
}

Lines of_several(Runtime& runtime, const std::vector<u16>& units) {
  const World& world = runtime.match->world;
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

void draw_health(Runtime& runtime, const HudRect& bar, const Unit& unit, const UnitDef& definition) {
  const i64 most = std::max<i64>(definition.max_damage, 1), health = std::clamp<i64>(unit.health, 0, most);
  const i32 filled = static_cast<i32>((bar.w - 1) * health / most) + 1;
  fill_hud_rect(runtime, {bar.x, bar.y, filled, bar.h}, hud_colour::good);
  fill_hud_rect(runtime, {bar.x + filled, bar.y, bar.w - filled, bar.h}, missing_health);
}

void draw_centred(Runtime& runtime, const HudRect& at, std::string_view text) {
  draw_hud_label(runtime, at.x, at.y, present::interface_caption(text), hud_colour::label, TextEdge::centre);
}

// Of the player whose unit it is.
void draw_logo(Runtime& runtime, const Unit& unit) {
  const World& world = runtime.match->world;
  const u32 setup = unit.player_id < player_count ? world.players[unit.player_id].setup_index : 0u;
  if (setup < 1 || setup > std::size(world.setups)) return;
  const auto* logos = gaf_sequence(hud_page(runtime).resources.logos, "32xlogos");
  const auto* frame = formats::gaf::frame_at(logos, world.setups[setup - 1].colour);
  if (!frame) return;
  const auto picture = formats::gaf::render_normal(*frame);
  if (!picture) return;
  const HudLook& look = hud_look(runtime);
  const HudRect& at = look.layout.logo;
  record_match_hud_picture(runtime, at);
  ui::frontend_renderer::blit_stretched(match_pictures(runtime).hud, *picture.value, at.x, at.y, at.w, at.h,
                                        look.palette);
}

void draw_one(Runtime& runtime, const Unit& unit) {
  auto& match = *runtime.match;
  const UnitDef* definition = definition_of(match.world, unit);
  if (!definition) return;
  const auto& at = hud_look(runtime).layout;
  draw_centred(runtime, at.unit_name, unit_display_name(*definition));
  draw_hud_label(runtime, at.description.x, at.description.y, unit_display_description(*definition), hud_colour::label);
  draw_logo(runtime, unit);
  draw_health(runtime, at.damage_bar, unit, *definition);
  draw_unit_rates(runtime, unit);
  if (unit.kill_count != 0 && (unit.state_flags & unit_state::armed)) {
    draw_hud_label(runtime, at.damage_bar.x, at.damage_bar.y + at.damage_bar.h + 1,
                   std::to_string(unit.kill_count) + (unit.kill_count == 1 ? " kill" : " kills"), hud_colour::plain);
  }
  sim::match_runtime::Match::OrderRecordView order[1];
  const bool busy = match.queue_records(unit.index, false, order) != 0;
  draw_centred(runtime, at.mission_text, translated(runtime, ui::hud::order_status_text(busy ? order[0].kind : u8{0})));
  if (!busy || order[0].target == 0 || order[0].target >= match.world.unit_count) return;
  const Unit& target = match.world.units[order[0].target];
  const UnitDef* kind = target.type_index ? definition_of(match.world, target) : nullptr;
  if (!kind || !match.unit_visible(match.world.viewing_player, target)) return;
  draw_centred(runtime, at.second_unit_name, unit_display_name(*kind));
  if (target.player_id == match.world.viewing_player) draw_health(runtime, at.second_damage_bar, target, *kind);
}

}  // namespace

void draw_unit_panel(Runtime& runtime) {
  for (const auto lines_of : {of_build_button, of_pending_building}) {
    const Lines lines = lines_of(runtime);
    if (!lines.name.empty()) return draw_lines(runtime, lines);
  }
  const std::vector<u16> units = selected_local_ids(runtime);
  if (units.empty()) return draw_lines(runtime, of_feature_under_pointer(runtime));
  if (units.size() > 1) return draw_lines(runtime, of_several(runtime, units));
  draw_one(runtime, runtime.match->world.units[units.front()]);
}

}  // namespace zq::app
