/*
 * Adds the building that is being placed to the frame's list of models. Each frame looks up the
 * site under the pointer and the facing, and `rebuild` makes a new model instance only when type
 * or facing has changed. The unit record that goes with it is written afresh each time and exists
 * only in `models.preview`, not among the world's units. Its remaining build share runs in a loop
 * of one second, which makes the frame seem to grow.
 */
#include "app/drawing/scene/overlays/build-preview.h"

#include <SDL3/SDL.h>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/placing/build-tool.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/screens/settings/profile-layers.h"
#include "base/ascii.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using data::defs::UnitPreviewKeys;

// A type past the end of the list gets one shared set of empty keys, so the returned reference
// stays valid either way.
const UnitPreviewKeys& preview_keys(Runtime& runtime, u16 type) {
  static const UnitPreviewKeys none;
  const auto& previews = match_content(runtime).previews;
  return type < previews.size() ? previews[type] : none;
}

// Positions carry 16 bits of fraction, and the shift leaves whole map units. The player's chosen
// facing counts when the keys don't ask for the opponent's direction or none is found.
BuildFacing shown_facing(Runtime& runtime, const UnitPreviewKeys& keys, const PendingBuildSite& site) {
  const auto opponent = keys.face_opponent
                            ? opponent_facing(runtime.match->world, site.position.x >> 16, site.position.z >> 16)
                            : std::nullopt;
  return opponent.value_or(pending_build_facing(runtime));
}

// An empty list leaves all pieces as they are. Flags are only cleared here, never set again, so
// the instance must be a fresh one; that is why a change of facing rebuilds it.
void hide_unlisted_pieces(sim::model_runtime::Instance& instance, std::string_view list) {
  if (list.empty()) return;
  for (auto& piece : instance.pieces) {
    if (piece.object >= instance.model->objects.size()) continue;
    if (!preview_lists_piece(list, instance.model->objects[piece.object].name)) {
      piece.flags &= static_cast<u16>(~sim::model_runtime::piece_visible);
    }
  }
}

// False when the type has no model.
bool rebuild(Runtime& runtime, BuildPreview& preview, const UnitPreviewKeys& keys, u16 type, BuildFacing facing) {
  // The keys' own object is tried first and the type's normal model second. Nothing in `preview`
  // changes before a model is found, so after a failure the type or facing still differs and the
  // next frame tries again.
  auto model = load_object_model(runtime.assets, "build preview model", keys.object);
  if (!model) model = match_content(runtime).loaded_types[type].model;
  if (!model) return false;
  preview.instance = sim::model_runtime::make_instance(std::move(model), 0, {});
  preview.state = {};
  preview.state.transforms_dirty = true;
  preview.type = type;
  preview.facing = facing;
  // A list for this facing takes the place of the general one; the two aren't joined.
  const std::string& own = keys.pieces_by_facing[static_cast<u8>(facing)];
  hide_unlisted_pieces(preview.instance, own.empty() ? keys.pieces : own);
  return true;
}

void stand_on(const World& world, BuildPreview& preview, const FixedVec3& position, f32 remaining) {
  constexpr u16 south = 0x8000;
  Unit& unit = preview.unit = {};
  unit.type_index = preview.type;
  // `def_index` and `owner_ref` count from 1, while `type_index` and `player_id` count from 0.
  unit.def_index = preview.type + 1u;
  unit.player_id = world.local_player;
  unit.owner_ref = world.local_player + 1u;
  unit.x = position.x;
  unit.y = position.y;
  unit.z = position.z;
  // A facing is a quarter turn, 0x4000, counted from south. The sum wraps at 16 bits: facing 2
  // gives 0x8000 + 0x8000, which becomes 0.
  unit.heading = static_cast<u16>(south + static_cast<u16>(preview.facing) * 0x4000);
  unit.state_flags = unit_state::structure | unit_state::in_play;
  unit.build_remaining = remaining;
}

}  // namespace

// Cuts the list at commas and strips spaces and tabs from both ends of each item. Items left
// empty, as in "base,,turret", are passed over, and an empty list names no piece at all.
bool preview_lists_piece(std::string_view list, std::string_view piece) {
  const auto blank = [](char c) { return c == ' ' || c == '\t'; };
  while (!list.empty()) {
    const std::size_t comma = list.find(',');
    std::string_view item = list.substr(0, comma);
    list = comma == std::string_view::npos ? std::string_view{} : list.substr(comma + 1);
    while (!item.empty() && blank(item.front())) item.remove_prefix(1);
    while (!item.empty() && blank(item.back())) item.remove_suffix(1);
    if (!item.empty() && base::same_letters(item, piece)) return true;
  }
  return false;
}

// Falls in a straight line and jumps back to 1 at each full second. At 500 milliseconds it is 0.9,
// or 0.5 with `fill`.
f32 build_preview_remaining(bool fill, u64 milliseconds) {
  return 1.0f - (fill ? 1.0f : 0.2f) * static_cast<f32>(milliseconds % 1000) / 1000.0f;
}

void draw_build_preview(Runtime& runtime, MatchModels& models) {
  const auto& rule = ui_rules(runtime).build_preview;
  if (!rule.on || !placing_building(runtime)) return;
  const BuildToolState& tool = command_state(runtime).tool;
  // A line or ring of buildings gets no preview.
  if (tool.line_active || tool.ring_active) return;
  const auto site = build_site_shown(runtime, runtime.state.pointer_x, runtime.state.pointer_y);
  if (!site) return;

  const u16 type = command_state(runtime).build_type;
  const UnitPreviewKeys& keys = preview_keys(runtime, type);
  const BuildFacing facing = shown_facing(runtime, keys, *site);
  BuildPreview& preview = models.preview;
  if ((preview.type != type || preview.facing != facing) && !rebuild(runtime, preview, keys, type, facing)) return;
  const World& world = models.match->world;
  stand_on(world, preview, site->position, build_preview_remaining(rule.fill, SDL_GetTicks()));

  ModelDraw draw;
  // The draw holds pointers into `models.preview` and the world, so both must stay in place until
  // the list has been drawn. Definitions are indexed by the type itself here, not by the record's
  // `def_index`.
  draw.ref = {&preview.instance, present::model::prepare_model(models.library, preview.instance.model), &preview.state,
              &preview.unit, &world.unit_defs[type]};
  models.draws.add(std::move(draw));
}

}  // namespace zq::app
