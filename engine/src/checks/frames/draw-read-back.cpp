/*
 * Takes a match's state in four parts, two as copies and two as digests, and names the first part
 * in which two takes differ. A caller takes one before and one after a draw and compares them.
 */
#include "checks/frames/draw-read-back.h"

#include "app/core/runtime/runtime.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/saves/save-match.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/models/physics/word-hash.h"

namespace zq::app {
namespace {

u64 piece_transform_digest(const sim::match_runtime::Match& match) {
  sim::WordHash hash;
  const auto add = [&hash](const auto& point) { hash.add(std::array<i64, 3>{point.x, point.y, point.z}); };
  for (const Unit& unit : match.state.units) {
    // Units without a type, and those without an instance, have no pieces to add.
    const auto* instance = unit.type_index ? match.instance(unit.index) : nullptr;
    if (!instance) continue;
    for (const auto& piece : instance->model.pieces) {
      add(piece.origin);
      for (const auto& vertex : piece.vertices) add(vertex);
    }
  }
  return hash.value;
}

}  // namespace

DrawReadBack match_draw_read_back(Runtime& runtime) {
  // Called for its effect, before units_on_screen is read below.
  on_screen_lists(runtime);
  // A raw copy: a change in any byte of World counts, but what its pointers lead to is not seen
  // here.
  const auto* game = reinterpret_cast<const u8*>(&runtime.match->world);
  return {{game, game + sizeof(World)},
          pointer_state(runtime).units_on_screen,
          piece_transform_digest(*runtime.match),
          match_world_digest(runtime)};
}

// Empty when the four parts agree. The names are literals, so the view outlives both arguments.
std::optional<std::string_view> draw_read_back_difference(const DrawReadBack& a, const DrawReadBack& b) {
  if (a.game_block != b.game_block) return "the Game block";
  if (a.on_screen != b.on_screen) return "the on-screen list";
  if (a.piece_transforms != b.piece_transforms) return "the piece transforms";
  if (a.world_digest != b.world_digest) return "the world's digest";
  return {};
}

}  // namespace zq::app
