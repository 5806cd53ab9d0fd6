/*
 * Plays one unit's smoke, explosions and debris by the engine's own particle rules, in a private
 * world with no match behind it. ReviewEffects owns a State holding that world, a game record and
 * a seeded random source. Events and pieces are added to it, tick advances it by one game tick,
 * and collect reads out what to draw. ReviewDebris is separate: it keeps just each piece's motion
 * and borrows a scratch world while advancing.
 */
#include "workbench/review/review-effects.h"

#include <algorithm>

#include "base/ascii.h"
#include "sim/match-runtime/land/offline-effects.h"

namespace kry::render {
namespace {

namespace particles = sim::effect_particles;
namespace gaf = zq::formats::gaf;

// Far too large for a stack.
struct Ground {
  particles::EffectWorld world;
  zq::Game game = {};
  u32 seed = 0x2545F491;
  // The host keeps `this` for its random draws, so a copied Ground would go on drawing from the
  // first one's seed; hence the deleted copy. A bound of 0 is answered with 0 to avoid dividing by
  // zero.
  particles::EffectHost host{
      this,
      [](void* ground) { return static_cast<i32>(draw(ground) >> 16 & 0x7FFF); },
      [](void*, const zq::FixedVec3&) { return 0; },
      [](void*, const zq::FixedVec3&) { return 0; },
      [](void* ground, u32 bound) { return bound ? (draw(ground) >> 8) % bound : 0; },
  };

  Ground() { game.gravity = 0x4000; }
  Ground(const Ground&) = delete;

  static u32 draw(void* ground) {
    u32& word = static_cast<Ground*>(ground)->seed;
    // The product wraps modulo 2^32. Callers shift the low bits away because they repeat soonest
    // in this kind of generator.
    return word = word * 214013 + 2531011;
  }
};

const gaf::Sequence* sequence_named(const gaf::Archive& sprites, std::string_view name) {
  const auto found = std::ranges::find_if(
      sprites.sequences, [&](const gaf::Sequence& one) { return zq::base::same_letters(one.name, name); });
  // The result points into the archive, so the archive must outlive any world that holds it.
  return found == sprites.sequences.end() ? nullptr : &*found;
}

template <class Item>
void append_to(void* list, const Item& item) {
  // The cast is right only if `list` really is a vector of the very type the draw function passes.
  static_cast<std::vector<Item>*>(list)->push_back(item);
}

}  // namespace

struct ReviewEffects::State : Ground {
  gaf::Sequence flashes[particles::flash_tier_count];
};

ReviewEffects::ReviewEffects(const gaf::Archive* sprites) : sprites_(sprites) { clear(); }
ReviewEffects::~ReviewEffects() = default;

void ReviewEffects::clear() {
  // Starting from a new State also restores the seed and tick count, so the same events replay
  // identically.
  state_ = std::make_unique<State>();
  for (u32 fx = 0; sprites_ && fx < particles::fx_count; ++fx) {
    state_->world.fx[fx] = sequence_named(*sprites_, particles::fx_name(static_cast<particles::Fx>(fx)));
  }
  gaf::Sequence* const flashes[] = {&state_->flashes[0], &state_->flashes[1], &state_->flashes[2]};
  particles::init_explosion_tables(state_->world, flashes, state_->host);
}

void ReviewEffects::add(const sim::unit_effects::Event& event) {
  sim::unit_effects::spawn_event_particles(state_->world, state_->game, state_->host, event);
}

void ReviewEffects::add(const ReviewDetachedPiece& piece) {
  if (!piece.shatters()) particles::add_debris(state_->world, piece.debris);
}

void ReviewEffects::tick() {
  // The counter moves first, so all three steps below see the new tick.
  ++state_->game.game_tick;
  particles::tick_explosions(state_->world, state_->game, state_->host);
  particles::tick_particles(state_->world, state_->game, state_->host);
  particles::start_debris_particles(state_->world, state_->game, state_->host);
}

void ReviewEffects::collect(Draws& draws) const {
  // The bounds span 2^31 - 1, the largest difference an i32 can hold.
  constexpr i32 far = 1 << 30;
  for (u32 layer = 0; layer < particles::layer_count; ++layer) {
    particles::draw_layer(state_->world, layer, &draws.particles, append_to);
  }
  particles::draw_explosions(state_->world, {0, 0, -far, -far, far - 1, far - 1}, &draws.explosions, append_to);
  particles::draw_debris(state_->world, &draws.debris, append_to);
}

void ReviewDebris::launch(const ReviewDetachedPiece& piece) {
  if (!piece.shatters()) flights_.push_back({piece, piece.debris});
}

void ReviewDebris::advance(unsigned ticks) {
  if (ticks == 0) return;
  const auto scratch = std::make_unique<Ground>();
  // Height is tested before settle_debris runs: at height 5 with velocity -6 the next height is
  // -1, so the flight ends here.
  const auto stays_up = [&](particles::DebrisPiece& motion) {
    return motion.position.y > 0 && motion.position.y + motion.velocity.y > 0 &&
           particles::settle_debris(motion, scratch->world, scratch->game, scratch->host);
  };
  std::vector<Flight> left;
  for (Flight& flight : flights_) {
    unsigned flown = 0;
    while (flown < ticks && stays_up(flight.motion)) ++flown;
    // A piece that comes down early, say after 6 of 10 ticks, is dropped for good.
    if (flown == ticks) left.push_back(flight);
  }
  flights_ = std::move(left);
}

std::vector<ReviewDetachedPiece> ReviewDebris::flying() const {
  std::vector<ReviewDetachedPiece> pieces;
  for (const auto& [piece, motion] : flights_) {
    // Rotation and origin come from the current motion, while event and object stay as launched.
    pieces.push_back({piece.event, piece.object, rotation_of(motion), motion.position, motion});
  }
  return pieces;
}

sim::model_runtime::RotationWords rotation_of(const particles::DebrisPiece& piece) {
  return {.z = piece.angle_c, .y = static_cast<zq::u16>(piece.angle_b), .x = static_cast<zq::u16>(piece.angle_a)};
}

}  // namespace kry::render
