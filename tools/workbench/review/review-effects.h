// Review effects: the engine's own smoke, explosions and debris, for one unit on flat, dry ground.
#pragma once

#include "formats/pictures/gaf.h"
#include "workbench/review/review-hosts.h"

namespace kry::render {

// The same events give the same draws.
class ReviewEffects {
 public:
  struct Draws {
    std::vector<sim::effect_particles::ParticleDraw> particles, explosions;
    std::vector<sim::effect_particles::DebrisPiece> debris;
    void clear() { particles.clear(), explosions.clear(), debris.clear(); }
  };

  explicit ReviewEffects(const zq::formats::gaf::Archive* sprites);  // may be null; it outlives the effects
  ~ReviewEffects();

  void add(const sim::unit_effects::Event& event);
  void add(const ReviewDetachedPiece& piece);  // one that shatters does not fly
  void tick();
  void clear();
  void collect(Draws& draws) const;  // appends

 private:
  struct State;
  const zq::formats::gaf::Archive* sprites_;
  std::unique_ptr<State> state_;
};

// Flying pieces alone, without what they leave behind.
class ReviewDebris {
 public:
  void launch(const ReviewDetachedPiece& piece);
  void advance(unsigned ticks);
  std::vector<ReviewDetachedPiece> flying() const;

 private:
  struct Flight {
    ReviewDetachedPiece piece;
    sim::effect_particles::DebrisPiece motion;
  };
  std::vector<Flight> flights_;
};

sim::model_runtime::RotationWords rotation_of(const sim::effect_particles::DebrisPiece& piece);

}  // namespace kry::render
