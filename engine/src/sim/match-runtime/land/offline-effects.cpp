/*
 * Turns what unit scripts show into particles and debris of the bound match. Script effects go to
 * the rules, which ask back through the private Host side for transforms, piece points and random
 * numbers and hand their results to `effect`. There a particle event spawns at once, while a
 * debris event is first joined with the state of its model piece, then added whole or shattered.
 * Either way the event is passed on to the outgoing sink. Attaching and dropping units bypass the
 * rules and act on the match directly.
 */
#include "sim/match-runtime/land/offline-effects.h"

#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/effects/debris-launch.h"

namespace zq::sim::unit_effects {

namespace {

// From the unit to its piece. A model counts z towards the north, the map towards the south.
FixedVec3 offset_on_map(const model_runtime::PieceState& piece) {
  return {piece.origin.x, piece.origin.y, -piece.origin.z};
}

}  // namespace

void OfflineEffects::bind(Match& match) {
  match_ = &match;
  rules_ = std::make_unique<Runtime>(static_cast<Host&>(*this), static_cast<Sink&>(*this));
}

void OfflineEffects::unbind() {
  rules_.reset();
  match_ = nullptr;
  // The key holds a bare model address. Left in place, it could match a model of the next match at
  // the same address and tick, whose transforms would then not be rebuilt.
  transformed_ = {};
}

// --- What scripts ask for ---

void OfflineEffects::emit_sfx(Slot& slot, u32 piece, i32 kind) {
  if (rules_) rules_->emit_sfx(slot, piece, kind);
}
void OfflineEffects::explode_piece(Slot& slot, u32 piece, i32 flags) {
  if (rules_) rules_->explode_piece(slot, piece, flags);
}
void OfflineEffects::attach_unit(Slot& slot, i32 unit, i32 piece, i32 mode) {
  if (match_) script_attach_unit(*match_, slot.index, unit, piece, mode);
}
void OfflineEffects::drop_unit(Slot& slot, i32 unit) {
  if (match_) script_drop_unit(*match_, slot.index, unit);
}

// --- What the rules ask about a unit ---

bool OfflineEffects::visible(Slot& slot) { return unit_visible(*match_, match_->world.viewing_player, slot.legacy); }

// Rebuilds the piece transforms of a posed unit, unless the last rebuild was for the same model,
// tick and rotation words and the model is not marked dirty. Only one model is remembered, so
// asking about unit 5, then 8, then 5 again in one tick rebuilds three times.
void OfflineEffects::refresh_transform(Slot& slot) {
  auto* posed = match_->instance(slot.index);
  if (!posed) return;
  const model_runtime::RotationWords words = posed->rotation_words();
  const i32 tick = match_->world.game_tick;
  const bool current = transformed_.model == &posed->model && transformed_.tick == tick &&
                       transformed_.words == words && !posed->model.transforms_dirty;
  if (current) return;
  posed->model.rebuild_transforms(words);
  transformed_ = {&posed->model, tick, words};
}

// Null when no match is bound, the slot has no instance or the model lacks the piece. The
// transforms are not refreshed here, so origins are as old as the last rebuild.
model_runtime::PieceState* OfflineEffects::find_piece(const Slot& slot, u32 piece) const {
  auto* posed = match_ ? match_->instance(slot.index) : nullptr;
  return posed ? posed->model.find_piece(piece) : nullptr;
}

FixedVec3 OfflineEffects::piece_point(const Slot& slot, u32 piece, std::size_t point) const {
  const auto* state = find_piece(slot, piece);
  // Callers pass point 0 or 1, the start and end of a piece. With fewer than two vertices both
  // answer the zero vector.
  return state && state->vertices.size() >= 2 ? state->vertices[point] : FixedVec3{};
}

FixedVec3 OfflineEffects::piece_origin(Slot& slot, u32 piece) {
  const auto* state = find_piece(slot, piece);
  return state ? state->origin : FixedVec3{};
}

FixedVec3 OfflineEffects::piece_world(Slot& slot, u32 piece) {
  auto* posed = match_->instance(slot.index);
  return posed ? posed->piece_world(static_cast<i32>(piece)) : FixedVec3{};
}

// The level is read as an unsigned byte and scaled to 16.16, so 200 gives 13107200 and not a
// negative height.
i32 OfflineEffects::sea_level_fixed() { return static_cast<u8>(match_->world.sea_level) * 65536; }
u32 OfflineEffects::random_bounded(u32 bound) { return match_->random.bounded(bound); }

void OfflineEffects::set_piece_visible(Slot& slot, u32 piece, bool visible) {
  auto* state = find_piece(slot, piece);
  if (!state) return;
  // The bool goes in as 0 or 1 after the flag is cleared, which works only while piece_visible is
  // bit 0.
  state->flags = static_cast<u16>((state->flags & ~model_runtime::piece_visible) | u16{visible});
}

// --- What the rules make of it ---

void OfflineEffects::effect(const Event& event) {
  // Without an effect world neither particles nor debris are made, but the event still reaches the
  // outgoing sink below.
  if (match_->scenery->effects &&
      !spawn_event_particles(*match_->scenery->effects, match_->world, effect_host(*match_), event)) {
    effect_particles::DebrisPiece debris;
    if (prepare_debris(event, debris)) {
      if (event.debris_flags & effect_particles::debris_shatter) {
        effect_particles::ShatterPiece piece;
        if (prepare_shatter(debris, piece)) {
          effect_particles::shatter_piece(*match_->scenery->effects, match_->world, effect_host(*match_), debris,
                                          match_->slots[event.unit.index].legacy, movement(event.unit.index), piece);
        }
      } else {
        effect_particles::add_debris(*match_->scenery->effects, debris);
      }
    }
  }
  outgoing_.effect(event);
}

bool OfflineEffects::prepare_debris(const Event& event, effect_particles::DebrisPiece& debris) {
  if (event.unit.index >= match_->slots.size()) return false;
  Slot& slot = match_->slots[event.unit.index];
  // Comes before the piece is read, because the debris position is the unit's place plus the
  // piece's transformed origin.
  refresh_transform(slot);
  const auto* state = find_piece(slot, event.piece);
  if (!state) return false;
  debris = debris_from_event(event, *state, match_->instance(event.unit.index)->model.model.get(),
                             slot.legacy.place() + offset_on_map(*state));
  return true;
}

// Expects debris that prepare_debris has just filled: unit index and piece are used without
// another check. The primitives are gathered in a member that the next call uses again.
bool OfflineEffects::prepare_shatter(const effect_particles::DebrisPiece& debris,
                                     effect_particles::ShatterPiece& piece) {
  const auto* state = find_piece(match_->slots[debris.unit.index], debris.piece);
  if (!loaded_primitives(*match_, *debris.model, state->object, primitives_, piece.excluded)) return false;
  piece.primitives = primitives_;
  piece.vertices = state->vertices;
  piece.origin = offset_on_map(*state);
  piece.model = debris.model;
  piece.piece = debris.object;
  return true;
}

const unit_movement::Movement* OfflineEffects::movement(u16 unit) const {
  const auto& runtime = match_->movement->ground_runtimes[unit];
  return runtime ? &runtime->motion : nullptr;
}

void OfflineEffects::shatter_presentation(const Event& event, effect_particles::EffectWorld& effects,
                                          const effect_particles::EffectHost& host) {
  effect_particles::DebrisPiece debris;
  effect_particles::ShatterPiece piece;
  // The null test comes first because prepare_debris uses the match unchecked. Debris that stays
  // whole is ignored.
  if (!match_ || event.kind != EventKind::debris || !(event.debris_flags & effect_particles::debris_shatter)) return;
  if (!prepare_debris(event, debris) || !prepare_shatter(debris, piece)) return;
  effect_particles::shatter_surface_piece(effects, match_->world, host, debris, match_->slots[event.unit.index].legacy,
                                          movement(event.unit.index), piece);
}

bool spawn_event_particles(effect_particles::EffectWorld& effects, const Game& game,
                           const effect_particles::EffectHost& host, const Event& event) {
  using namespace effect_particles;
  switch (event.kind) {
    case EventKind::flame:
      spawn_flame(effects, game, host, event.a, event.b, 1, event.value, 7);
      return true;
    case EventKind::lit_wake:
      spawn_wake_lit(effects, game, host, event.a, event.b, event.value, 2);
      return true;
    case EventKind::white_smoke:
      spawn_white_smoke(effects, game, host, event.a, 9);
      return true;
    case EventKind::black_smoke:
      spawn_black_smoke(effects, game, host, event.a, 9);
      return true;
    case EventKind::unlit_wake:
      spawn_wake_unlit(effects, game, host, event.a, event.b, 8, 7);
      return true;
    case EventKind::debris:
      // Left to the caller, since debris needs the posed piece of the unit, which the event does
      // not carry.
      return false;
    case EventKind::explosion_sprites:
      log_cob_explosions(effects, game, host, event.a, static_cast<u32>(event.value));
      return true;
  }
  // A kind outside the cases above counts as handled, so no debris is tried for it.
  return true;
}

}  // namespace zq::sim::unit_effects
