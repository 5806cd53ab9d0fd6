// Map plans: a land with what grows and lies on it, its players' starts, and its files.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "game-files.h"
#include "land/terrain.h"

namespace fixture {

struct Spot {
  float x = 0, z = 0;  // pixels from the north-west corner
};
float distance(Spot a, Spot b);

struct MapPlan {
  std::string name, description;
  Land land;
  std::vector<std::string> features;  // those that the map may hold, rocks first
  std::vector<PlacedFeature> placed;
  std::vector<std::uint8_t> taken;  // cells under a feature
  Block header{"GlobalHeader", {}, {}};
  Bytes metal;

  MapPlan(std::string map_name, std::string text, int cells);

  // Fills the heights from a height at each place.
  void raise(const std::function<float(float x, float z)>& height);
  // Puts a feature's middle near a spot; false where it has no dry, even and free ground.
  bool try_place(const Game& game, const std::string& feature, Spot middle);
  // The same for what a map must have: it takes the nearest ground that will do, and throws when none is near.
  void place(const Game& game, const std::string& feature, Spot middle);
  // Plants features where `density` (0 to 1) says, one try for each `spacing` x `spacing` pixels.
  void scatter(const Game& game, const std::vector<std::string>& kinds, float spacing, std::uint32_t seed,
               const std::function<float(float x, float z)>& density);
  // Adds a way to play the map: "Network 1", "Easy" and so on.
  Block& add_schema(const std::string& type, const std::vector<Spot>& starts);

  // Paints the land. Plans that share one are copied after that.
  void paint();
  void add_to(Game& game);  // paints it if that has not been done

  std::shared_ptr<const PaintedLand> painted;
};

// Degrees, as maps give them: 0 is north, 90 west.
inline constexpr int facing_south = 180, facing_east = 270;
int facing(Spot from, Spot to);

// A unit that stands there from the start. Player 11 is nobody's.
Block& add_unit(Block& schema, const std::string& name, int player, Spot at, int angle);

}  // namespace fixture
