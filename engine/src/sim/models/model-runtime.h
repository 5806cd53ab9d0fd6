// Model runtime: one unit's own copy of its model, posed piece by piece by its script.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "base/numbers.h"
#include "formats/objects3d.h"
#include "sim/models/physics/articulation.h"

namespace zq::sim::model_runtime {

using formats::objects3d::FixedVector3;

inline constexpr u32 no_piece_index = 0xFFFFFFFF;

struct RotationWords {  // 65,536 to the turn
  u16 z = 0, y = 0, x = 0;
  bool operator==(const RotationWords&) const = default;
};

enum PieceFlag : u16 { piece_visible = 1, piece_cached = 2, piece_shaded = 4 };

struct PieceState {
  u32 object = 0;
  FixedVector3 move;
  RotationWords turn;
  FixedVector3 origin;                 // in the frame of the instance
  std::vector<FixedVector3> vertices;  // in the same frame; none before the first rebuild
  u16 pose_mark = 0;                   // cleared whenever pose or visibility change
  u16 flags = 0;
  u32 sibling = no_piece_index, child = no_piece_index, parent = no_piece_index;
};

extern const PieceState no_piece;

struct PieceBox {
  i32 min_x = 0, min_y = 0, min_z = 0, max_x = 0, max_y = 0, max_z = 0;
};

struct Instance {
  struct BoundsAncestor {
    u32 piece = 0, object = 0, parent = no_piece_index;
    FixedVector3 move;
    RotationWords turn;
  };
  struct BoundsCache {
    PieceBox box;
    std::vector<BoundsAncestor> ancestors;
    RotationWords words;
    u32 object = 0;
    bool under_root = false, valid = false;
  };

  PieceState* find_piece(u32 piece);
  const PieceState* find_piece(u32 piece) const;
  // Outside the pieces the writable form hands out a spare that nobody reads.
  PieceState& piece_for_script_index(u32 piece);
  const PieceState& piece_for_script_index(u32 piece) const;
  bool under_root(u32 piece) const;

  void rebuild_transforms(const RotationWords& words);
  FixedVector3 attachment_position(u32 piece, const RotationWords& words) const;
  RotationWords turning_words(u32 piece, const RotationWords& words) const;
  PieceBox piece_box(u32 piece, const RotationWords& words, const PieceBox& box) const;

  bool bind_articulation(rigid_dynamics::World& world, u32 root_body, const ArticulationProfile& profile);
  bool adopt_articulation(rigid_dynamics::World& world, u32 root_body, const ArticulationProfile& profile,
                          std::span<const ArticulationBinding> given);
  void unbind_articulation();
  void detach_articulation();
  bool reset_articulation();
  bool publish_articulation();
  bool apply_piece_impulse(u32 piece, const rigid_dynamics::Vector& impulse);
  bool apply_piece_impulse_at(u32 piece, const rigid_dynamics::Vector& impulse, const rigid_dynamics::Vector& point);
  ArticulationState articulation_state() const;
  bool restore_articulation_state(const ArticulationState& state);
  bool physical_motion(u32 piece, u32 axis, u32 opcode, i32 value, i32 speed, i32 acceleration, i32 time_scale,
                       bool synced);
  bool physical_motion_complete(u32 piece, u32 axis, bool turn) const;
  void physical_instant(u32 piece);
  void source_frame_duration(u32 frame, u32 ticks);
  bool source_reference_piece(u32 piece) const;
  void set_gait_scale(i64 scale);
  bool prepare_articulation();
  bool prepare_balance(bool travelling);
  std::vector<PieceBox> source_support_bounds(const RotationWords& words) const;

  std::shared_ptr<const formats::objects3d::Model> model;
  std::vector<PieceState> pieces;
  std::vector<u32> object_pieces;  // model object to piece
  std::vector<rigid_dynamics::BodyState> body_states;
  mutable std::vector<BoundsCache> bounds_cache;
  PieceState spare_piece;
  u32 root_piece = no_piece_index;
  u64 owner = 0;
  bool transforms_dirty = true;

  // Set while pieces have bodies of their own.
  rigid_dynamics::World* articulation_world = nullptr;
  u32 articulation_root = rigid_dynamics::no_handle;
  ArticulationProfile articulation_profile;
  std::vector<ArticulationBinding> bindings;
  std::vector<ArticulationMotorState> motor_states;
  i64 gait_scale = 65536;
  u64 profile_fingerprint = 0;
  u8 balance_mode = 0;
  std::vector<u8> balance_driven;
  i32 stepping_piece = -1;
  u32 gait_frame = no_piece_index;  // script context whose gait motion is being issued
};

// Null when the tree of objects is sound.
const char* model_hierarchy_error(const std::shared_ptr<const formats::objects3d::Model>& model);
// A refused model yields an instance without pieces.
Instance make_instance(std::shared_ptr<const formats::objects3d::Model> model, u64 owner,
                       std::span<const std::string_view> piece_names);
u32 count_linked_objects(const formats::objects3d::Model& model, u32 object);
FixedVector3 rotate_vector(const FixedVector3& vector, const RotationWords& words);

}  // namespace zq::sim::model_runtime
