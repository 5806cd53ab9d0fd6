// Offline effects: what scripts show of their units becomes flames, smoke and debris of the match.
#pragma once

#include <memory>
#include <vector>

#include "sim/match-runtime/match-inputs.h"
#include "sim/models/model-runtime.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/effects/unit-effects.h"

namespace zq::sim::unit_effects {

using match_runtime::Match;

class OfflineEffects final : public match_runtime::Effects, private Host, private Sink {
 public:
  explicit OfflineEffects(Sink& outgoing) : outgoing_(outgoing) {}

  void bind(Match& match);  // until `unbind`, which comes before the match goes
  void unbind();

  // Do nothing while no match is bound.
  void emit_sfx(Slot& slot, u32 piece, i32 kind) override;
  void explode_piece(Slot& slot, u32 piece, i32 flags) override;
  void attach_unit(Slot& slot, i32 unit, i32 piece, i32 mode) override;
  void drop_unit(Slot& slot, i32 unit) override;

  // The polygons that the match leaves out when a piece shatters, for whoever shows more than it needs.
  void shatter_presentation(const Event& event, effect_particles::EffectWorld& effects,
                            const effect_particles::EffectHost& host);

 private:
  bool visible(Slot& slot) override;
  void refresh_transform(Slot& slot) override;
  FixedVec3 piece_start(Slot& slot, u32 piece) override { return piece_point(slot, piece, 0); }
  FixedVec3 piece_end(Slot& slot, u32 piece) override { return piece_point(slot, piece, 1); }
  FixedVec3 piece_origin(Slot& slot, u32 piece) override;
  FixedVec3 piece_world(Slot& slot, u32 piece) override;
  i32 sea_level_fixed() override;
  u32 random_bounded(u32 bound) override;
  void set_piece_visible(Slot& slot, u32 piece, bool visible) override;
  void effect(const Event& event) override;

  model_runtime::PieceState* find_piece(const Slot& slot, u32 piece) const;
  FixedVec3 piece_point(const Slot& slot, u32 piece, std::size_t point) const;
  // Both answer false when the unit has no such piece.
  bool prepare_debris(const Event& event, effect_particles::DebrisPiece& debris);
  bool prepare_shatter(const effect_particles::DebrisPiece& debris, effect_particles::ShatterPiece& piece);
  const unit_movement::Movement* movement(u16 unit) const;

  Match* match_ = nullptr;
  Sink& outgoing_;
  std::unique_ptr<Runtime> rules_;

  std::vector<effect_particles::PiecePrimitive> primitives_;
  struct {
    const model_runtime::Instance* model = nullptr;
    i32 tick = 0;
    model_runtime::RotationWords words;
  } transformed_;  // last
};

// False for debris, which is no particle.
bool spawn_event_particles(effect_particles::EffectWorld& effects, const Game& game,
                           const effect_particles::EffectHost& host, const Event& event);

}  // namespace zq::sim::unit_effects
