// Planets: the worlds of the campaigns as their briefings show them, from the ground and from space.
#include <cmath>

#include "game-files.h"
#include "paint/noise.h"

namespace fixture {
namespace {

struct World {
  Colour sky, near_land, far_land, sea, land, height;
};

Colour colour_of(const std::string& word) {
  return rgb(static_cast<unsigned>(std::stoul(word.substr(1), nullptr, 16)));
}

// Ridges behind ridges under a hazy sky.
Canvas panorama(const World& world, std::uint32_t seed) {
  constexpr int width = 584, height = 96, ridges = 4;
  Canvas out(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const auto px = static_cast<float>(x), py = static_cast<float>(y);
      const float cloud = clouds(px / 70, py / 14, 4, seed);
      out.at(x, y) =
          mix(scaled(world.sky, 0.55f), mix(world.sky, rgb(0xFFFFFF), 0.25f), py / 70 + 0.35f * (cloud - 0.5f));
    }
  for (int ridge = 0; ridge < ridges; ++ridge) {
    const float near = static_cast<float>(ridge + 1) / ridges;
    for (int x = 0; x < width; ++x) {
      const auto px = static_cast<float>(x);
      const float top =
          34 + 40 * near -
          (38 - 14 * near) * clouds(px / (40 + 60 * near), 3 * near, 4, seed + 10 + static_cast<std::uint32_t>(ridge));
      for (int y = std::max(0, static_cast<int>(top)); y < height; ++y) {
        const float depth = (static_cast<float>(y) - top) / 40,
                    grain = clouds(px / 9, static_cast<float>(y) / 4, 2, seed + 20) - 0.5f;
        const Colour ground = mix(mix(world.sky, world.far_land, 0.35f + 0.4f * near), world.near_land, near * near);
        out.at(x, y) = scaled(ground, 1.12f - 0.4f * depth + 0.25f * near * grain);
      }
    }
  }
  return out;
}

// A ball that turns once in all its frames, lit from the upper left.
std::vector<Canvas> turning_ball(const World& world, std::uint32_t seed) {
  constexpr int frames = 16, side = 112, around = 8;  // the map repeats after so many bumps
  constexpr float middle = side / 2.0f, radius = 50;
  std::vector<Canvas> out;
  for (int f = 0; f < frames; ++f) {
    Canvas ball(side, side);
    for (int y = 0; y < side; ++y)
      for (int x = 0; x < side; ++x) {
        const float dx = (static_cast<float>(x) + 0.5f - middle) / radius,
                    dy = (static_cast<float>(y) + 0.5f - middle) / radius;
        const float d = dx * dx + dy * dy;
        if (d > 1.12f) continue;
        if (d > 1) {  // air
          if (d < 1.07f && dx + dy < 0.2f) ball.at(x, y) = scaled(world.sky, 0.8f);
          continue;
        }
        const float dz = std::sqrt(1 - d);
        const float turn = (std::atan2(dx, dz) / 6.2831853f + static_cast<float>(f) / frames) * around;
        const float land = clouds(turn + around, 4 + 3 * std::asin(dy), 5, seed, around);
        Colour c = mix(world.sea, world.land, smooth(0.47f, 0.5f, land));
        c = mix(c, world.height, smooth(0.54f, 0.66f, land));
        const float cloud = clouds(turn * 1 + around, 9 + 5 * std::asin(dy), 4, seed + 5, around);
        c = mix(c, rgb(0xFFFFFF), 0.55f * smooth(0.58f, 0.72f, cloud));
        const float light = std::max(0.0f, -0.55f * dx - 0.5f * dy + 0.66f * dz);
        ball.at(x, y) = scaled(mix(c, world.sky, 0.35f * smooth(0.7f, 1, d)), 0.1f + 1.1f * light);
      }
    out.push_back(std::move(ball));
  }
  return out;
}

}  // namespace

void add_planets(Game& game) {
  std::uint32_t seed = 100;
  for (const Line& line : read_lines(game.sources / "planets.txt")) {
    const World world{colour_of(line.word(4)), colour_of(line.word(5)), colour_of(line.word(6)),
                      colour_of(line.word(7)), colour_of(line.word(8)), colour_of(line.word(9))};
    std::vector<Sprite> ball;
    for (const Canvas& frame : turning_ball(world, ++seed)) ball.push_back(to_palette(frame, 0.02f));
    game.sprites("anims/" + lower(line.word(1)) + ".gaf",
                 {sequence(line.word(2), {to_palette(panorama(world, seed), 0.02f)}, 1),
                  sequence(line.word(3), std::move(ball), 4)});
  }
}

}  // namespace fixture
