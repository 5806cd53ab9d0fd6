/*
 * Moves a reclaim click that hit no feature to a nearby one worth reclaiming.
 * snapped_reclaim_point checks the rule, the radius and the override key, then gives snap_cell a
 * score for the map cells around the click. The winning cell is turned back into a point; an empty
 * answer means that there is nothing to snap to.
 */
#include "app/view/click-snap.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/frontend/preference-host.h"
#include "app/runtime/runtime.h"
#include "app/settings/profile-layers.h"
#include "app/touch/camera-and-modifiers.h"
#include "app/view/reclaim-point.h"
#include "data/legacy-defs.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

constexpr i32 greatest_radius = 9;
constexpr const char* section = "Eye";

// A stored value above 9 counts as not set. With a usual radius of 3 and a largest of 5, a stored
// 8 gives 5 and a stored 12 gives 3.
i32 snap_radius(const Runtime& runtime, const char* setting, i32 usual, i32 largest) {
  const auto stored = read_preference_number(runtime, section, setting);
  const i32 radius = stored && *stored <= u32{greatest_radius} ? static_cast<i32>(*stored) : usual;
  return std::clamp(radius, 0, std::clamp(largest, 0, greatest_radius));
}

// Either Control, Shift or Alt key stands for both of its kind. Other keys are looked up by their
// place on the keyboard; place 0 is SDL's unknown key and counts as not held.
bool key_held(Runtime& runtime, SDL_Keycode key) {
  const u16 modifiers = input_modifiers(runtime);
  if (key == SDLK_LCTRL || key == SDLK_RCTRL) return modifiers & SDL_KMOD_CTRL;
  if (key == SDLK_LSHIFT || key == SDLK_RSHIFT) return modifiers & SDL_KMOD_SHIFT;
  if (key == SDLK_LALT || key == SDLK_RALT) return modifiers & SDL_KMOD_ALT;
  int count = 0;
  const bool* const held = SDL_GetKeyboardState(&count);
  const auto place = static_cast<int>(SDL_GetScancodeFromKey(key, nullptr));
  return held && place > 0 && place < count && held[place];
}

}  // namespace

// The highest score wins, then the cell whose middle is nearest the pointer; on a full tie the
// first one found stays. The pointer is in map pixels, 16 to a cell: 40 is 2.5 cells, the exact
// middle of cell 2. Scores of 0 or less rule a cell out.
std::optional<SnapCell> snap_cell(SnapCell start, i32 radius, f64 pointer_x, f64 pointer_z,
                                  const std::function<i32(i32 x, i32 z)>& score) {
  std::optional<SnapCell> best;
  f64 least = 0;
  for (i32 x = start.x - radius; x <= start.x + radius; ++x) {
    for (i32 z = start.z - radius; z <= start.z + radius; ++z) {
      const i32 found = score(x, z);
      if (found <= 0 || (best && found < best->score)) continue;
      const f64 across = x + 0.5 - pointer_x / 16, down = z + 0.5 - pointer_z / 16;
      const f64 distance = across * across + down * down;
      if (best && found == best->score && distance >= least) continue;
      best = {x, z, found};
      least = distance;
    }
  }
  return best;
}

std::optional<FixedVec3> snapped_reclaim_point(Runtime& runtime, const FixedVec3& point) {
  const auto& rule = ui_rules(runtime).click_snap;
  if (!rule.on || !runtime.match) return {};
  const i32 radius = snap_radius(runtime, "WreckSnapRadius", rule.wreck_default, rule.wreck_max);
  if (radius == 0) return {};
  if (key_held(runtime, read_preference_number(runtime, section, "ClickSnapOverrideKey").value_or(SDLK_LALT)))
    return {};
  const auto& match = *runtime.match;
  if (match.feature_word_under(point) != feature_word::none) return {};

  // The middle of a cell in 16.16 fixed point, at the click's height: cell 2 gives 2 * 1048576 +
  // 524288, which is pixel 40.
  const auto middle = [&](i32 x, i32 z) {
    constexpr i32 plot = 16 * 65536;
    return FixedVec3{x * plot + plot / 2, point.y, z * plot + plot / 2};
  };
  const auto worth = [&](i32 x, i32 z) {
    const World& world = match.world;
    if (x < 0 || z < 0 || x >= world.width_cells || z >= world.height_cells) return 0;
    const u16 feature = match.feature_word_under(middle(x, z));
    // Words from the count upwards have no definition, so this test must come before the table is
    // read.
    if (feature >= world.feature_def_count) return 0;
    const FeatureDef& def = world.feature_defs[feature];
    // Worthwhile features all score 1, so distance alone decides between them.
    return (def.flags & feature_flag_reclaimable) && (def.metal > 0 || def.energy > 0) ? 1 : 0;
  };
  // Shifting by 16 leaves whole pixels, by 20 whole cells, since 16 pixels take four more bits.
  const auto cell = snap_cell({point.x >> 20, point.z >> 20}, radius, point.x >> 16, point.z >> 16, worth);
  return cell ? feature_reclaim_point(runtime, middle(cell->x, cell->z)) : std::nullopt;
}

}  // namespace zq::app
