/*
 * Decides before drawing which of a unit's kept results have gone stale. A new rotation or a moved
 * piece drops the measured frames, and sets frames_valid to 0 where the cached picture is
 * affected. prepare_linked_draw brings the poses up to date first, then looks at what picture
 * there is, has prepare_unit_sprite decide and rebuilds if told to. The image is made from the
 * piece vertices, so this order matters.
 */
#include "present/model/model-changes.h"

#include <cstdlib>
#include <tuple>

#include "present/model/model-images.h"

namespace zq::present::model {
namespace {

constexpr i32 still = 7;

bool nearly_equal(const RotationWords& a, const RotationWords& b) {
  // The cast to 16 bits measures across the wrap: 65,533 and 2 differ by 5, not by 65,531.
  const auto near = [](u16 one, u16 other) { return std::abs(static_cast<i16>(one - other)) <= still; };
  return near(a.x, b.x) && near(a.y, b.y) && near(a.z, b.z);
}

bool same_pose(const PieceSnapshot& known, const PieceState& piece) {
  const auto place = [](const FixedVector3& v) { return std::tie(v.x, v.y, v.z); };
  return place(known.move) == place(piece.move) && known.turn == piece.turn;
}

}  // namespace

void set_model_shift(const ModelRef& ref, const RotationWords& words) {
  ModelState& state = *ref.state;
  // The stored rotation stays as it is here, so a slow turn adds up against it and takes effect
  // once it exceeds the limit.
  if (nearly_equal(words, state.rotation)) return;
  state.rotation = words;
  state.transforms_dirty = true;
  PieceState* root = ref.instance->find_piece(ref.instance->root_piece);
  if (!root) return;
  root->pose_mark = 0;
  if (root->flags & sim::model_runtime::piece_cached) state.frames_valid = 0;
}

void update_model_transforms(const ModelRef& ref) {
  set_model_shift(ref, rotation_of(*ref.unit));
  if (!ref.state->transforms_dirty && !ref.instance->transforms_dirty) return;
  ref.instance->rebuild_transforms(ref.state->rotation);
  // Either flag is enough to get here. The frames were measured from the old vertices and have to
  // go with them.
  ref.state->frames.reset();
  ref.state->transforms_dirty = false;
}

void update_linked_transforms(const ModelRenderer& renderer, const ModelRef& ref) {
  update_model_transforms(ref);
  if (!renderer.carried_model) return;
  each_carried(renderer.world, *ref.unit, [&](const Unit& unit) {
    const ModelRef carried = renderer.carried_model(renderer.host, unit);
    if (carried.instance && carried.state && carried.unit) update_model_transforms(carried);
    return true;
  });
}

void note_piece_changes(const ModelRef& ref) {
  ModelState& state = *ref.state;
  const auto& pieces = ref.instance->pieces;
  // With another number of pieces there is nothing to compare with, so this call just takes the
  // snapshots.
  const bool known = state.pieces.size() == pieces.size();
  state.pieces.resize(pieces.size());
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    const PieceState& piece = pieces[i];
    PieceSnapshot& before = state.pieces[i];
    if (known) {
      const u16 toggled = piece.flags ^ before.flags;
      const bool changed = !same_pose(before, piece) || (toggled & sim::model_runtime::piece_visible);
      if (changed) state.frames.reset();
      // A piece outside the cached picture may move without spoiling it; just the frames are
      // measured again.
      if (changed && (piece.flags & sim::model_runtime::piece_cached)) state.frames_valid = 0;
      // The piece enters or leaves the cached picture, so that picture is wrong even if nothing
      // moved.
      if (toggled & sim::model_runtime::piece_cached) {
        free_image(state.image);
        state.frames_valid = 0;
      }
    }
    before = {piece.move, piece.turn, piece.flags};
  }
}

// Reads had_image and had_depth, which must be noted beforehand. For a unit that is no building
// and keeps no depth plane, a missing image alone is no reason to rebuild; frames_valid has to be
// 0.
SpriteDecision prepare_unit_sprite(const Unit& unit, ModelState& state, bool frozen_default) {
  const bool building = is_model_unit(unit);
  SpriteDecision decision;
  if (state.had_image && building && under_construction(unit) && (unit.state_flags & unit_state::completed) &&
      !state.had_depth)
    decision.rebuild = true;  // the glow needs the depth
  else if (!state.had_image && building)
    decision.rebuild = true;
  else if (unit.state_flags2 & keeps_depth_plane)
    decision.rebuild = !state.had_image || !state.frames_valid;
  else
    decision.rebuild = !state.frames_valid;
  decision.frozen = building ? !(unit.activation & activation_bit::active) : frozen_default;
  // Any value but 0 means valid, so this also marks the picture that the caller is about to make.
  ++state.frames_valid;
  return decision;
}

DrawDecision prepare_linked_draw(ModelRenderer& renderer, const ModelRef& ref, bool frozen_default) {
  if (ref.unit->carried_by != no_unit) return {};
  ModelState& state = *ref.state;
  update_linked_transforms(renderer, ref);
  // A picture from the time of construction holds every piece and a depth plane, so it is given up
  // once the work is done.
  if (state.built_unfinished && !under_construction(*ref.unit)) {
    free_image(state.image);
    state.frames_valid = 0;
    state.built_unfinished = false;
  }
  const auto note_image = [&state] {
    state.had_image = state.image.sprite.pixels != nullptr;
    state.had_depth = state.image.sprite.plane != nullptr;
  };
  note_image();
  const SpriteDecision sprite = prepare_unit_sprite(*ref.unit, state, frozen_default);
  if (!state.had_image || sprite.rebuild) free_image(state.shadow);
  if (sprite.rebuild) prepare_model_image(renderer, ref, false, PieceChoice::cached);
  // Noted again, since a rebuild may have added an image or left none.
  note_image();
  return {true, sprite.frozen};
}

}  // namespace zq::present::model
