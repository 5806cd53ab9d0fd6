// Planets: the worlds of the campaigns as their briefings show them, from the ground and from space.
#include <cmath>
#include <map>

#include "game-files.h"
#include "paint/noise.h"

namespace fixture {
namespace {

// Filled by position in add_planets from words 5 to 10 of a line, so the order of the fields is
// also the order of the columns.
struct Planet {
  Colour sky, near_land, far_land, sea, land, height;
};

// Drops the first character and reads the rest as a hexadecimal number: "#204060" gives 0x204060.
// An empty word, or one with no digits after the first character, throws.
Colour colour_of(const std::string& word) {
  return rgb(static_cast<unsigned>(std::stoul(word.substr(1), nullptr, 16)));
}

// How high the land stands against the sky, 0 to 1, about one rise to each step of `x`.
using Skyline = float (*)(float x, std::uint32_t seed);

float hills(float x, std::uint32_t seed) { return clouds(x, 3, 4, seed); }

// A long slope on the windward side, and a short one behind the crest.
float dunes(float x, std::uint32_t seed) {
  // `at` is how far x has come through its dune, 0 to 1. The rise takes the first 72 hundredths
  // and the fall the rest, and the clouds make the dunes differ in length.
  const float along = 0.8f * x + 0.5f * clouds(x / 2, 0, 2, seed), crest = 0.72f, at = along - std::floor(along);
  const float rise = at < crest ? smooth(0, crest, at) : 1 - smooth(crest, 1, at);
  // The whole part of `along` numbers the dune, so the height changes from one dune to the next
  // but not within one. The jump between two does not show, because `rise` is 0 at both ends.
  return 0.2f + 0.55f * rise * (0.5f + clouds(std::floor(along) / 3, 5, 1, seed + 1));
}

float mesas(float x, std::uint32_t seed) {
  const float plain = 0.12f + 0.12f * clouds(3 * x, 3, 2, seed + 1);
  // The narrow band from 0.5 to 0.54 makes the sides steep: below it lies the plain, and above it
  // the full 0.62 is added.
  return plain + 0.62f * smooth(0.5f, 0.54f, clouds(0.8f * x, 3, 2, seed));
}

float peaks(float x, std::uint32_t seed) {
  float sum = 0, weight = 0.62f;
  // Folding the noise about its middle turns smooth waves into sharp crests. The four weights add
  // up to about 1.08, so a summit can stand slightly above 1.
  for (std::uint32_t octave = 0; octave < 4; ++octave, x *= 2, weight *= 0.45f)
    sum += weight * (1 - std::abs(2 * noise(1.3f * x, 3, seed + octave) - 1));
  return sum;
}

float towers(float x, std::uint32_t seed) {
  // Rounding down gives neighbouring places the same number, and so flat roofs with upright sides.
  const int block = static_cast<int>(std::floor(5 * x)), quarter = static_cast<int>(std::floor(1.6f * x));
  // The comparison counts as 0 or 1: a block whose hash is 0.4 or less gets nothing from its
  // quarter and stays low.
  return 0.15f + 0.35f * hash(block, 0, seed) + 0.45f * hash(quarter, 1, seed) * (hash(block, 2, seed) > 0.4f);
}

float islands(float x, std::uint32_t seed) {
  return 0.12f + 1.3f * std::max(0.0f, clouds(0.7f * x, 3, 3, seed) - 0.44f);
}

Skyline skyline_of(const std::string& word) {
  const std::map<std::string, Skyline> known = {{"hills", hills}, {"dunes", dunes},   {"mesas", mesas},
                                                {"peaks", peaks}, {"towers", towers}, {"islands", islands}};
  // An unknown word throws here instead of giving an empty skyline.
  return known.at(word);
}

// Ridges behind ridges under a hazy sky.
Canvas panorama(const Planet& world, Skyline skyline, std::uint32_t seed) {
  constexpr int width = 584, height = 96, ridges = 4;
  Canvas out(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const auto px = static_cast<float>(x), py = static_cast<float>(y);
      const float cloud = clouds(px / 70, py / 14, 4, seed);
      out.at(x, y) =
          mix(scaled(world.sky, 0.55f), mix(world.sky, rgb(0xFFFFFF), 0.25f), py / 70 + 0.35f * (cloud - 0.5f));
    }
  // From far to near, as each ridge is filled down to the lower edge and covers what was painted
  // before.
  for (int ridge = 0; ridge < ridges; ++ridge) {
    const float near = static_cast<float>(ridge + 1) / ridges;
    for (int x = 0; x < width; ++x) {
      const auto px = static_cast<float>(x);
      // The farthest ridge has its foot at row 44 and rises up to 34.5 rows, one step of the
      // skyline being 55 pixels. For the nearest it is row 74, 24 rows and 100 pixels.
      const float top =
          34 + 40 * near -
          (38 - 14 * near) * skyline(px / (40 + 60 * near), seed + 10 + 10 * static_cast<std::uint32_t>(ridge));
      for (int y = std::max(0, static_cast<int>(top)); y < height; ++y) {
        const float depth = (static_cast<float>(y) - top) / 40,
                    grain = clouds(px / 9, static_cast<float>(y) / 4, 2, seed + 20) - 0.5f;
        // The share of the near colour is the square of `near`: 1/16, 1/4, 9/16 and 1, so the haze
        // clears quickly towards the front.
        const Colour ground = mix(mix(world.sky, world.far_land, 0.35f + 0.4f * near), world.near_land, near * near);
        out.at(x, y) = scaled(ground, 1.12f - 0.4f * depth + 0.25f * near * grain);
      }
    }
  }
  return out;
}

// A ball that turns once in all its frames, lit from the upper left.
std::vector<Canvas> turning_ball(const Planet& world, std::uint32_t seed) {
  constexpr int frames = 16, side = 112, around = 8;  // the map repeats after so many bumps
  constexpr float middle = side / 2.0f, radius = 50;
  std::vector<Canvas> out;
  for (int f = 0; f < frames; ++f) {
    Canvas ball(side, side);
    for (int y = 0; y < side; ++y)
      for (int x = 0; x < side; ++x) {
        const float dx = (static_cast<float>(x) + 0.5f - middle) / radius,
                    dy = (static_cast<float>(y) + 0.5f - middle) / radius;
        // The squared distance from the middle, in radii. The ball ends at 1, and the rim of air
        // at 1.07 is less than two pixels wide.
        const float d = dx * dx + dy * dy;
        if (d > 1.12f) continue;
        if (d > 1) {  // air
          if (d < 1.07f && dx + dy < 0.2f) ball.at(x, y) = scaled(world.sky, 0.8f);
          continue;
        }
        const float dz = std::sqrt(1 - d);
        // The visible half spans -2 to 2 bumps. Each frame adds half a bump, so sixteen add 8, one
        // full repeat, and the last frame leads into the first without a jump.
        const float turn = (std::atan2(dx, dz) / 6.2831853f + static_cast<float>(f) / frames) * around;
        // Adding `around` shifts the map by one whole repeat, which changes nothing in the picture
        // but keeps the coordinate above 0.
        const float land = clouds(turn + around, 4 + 3 * std::asin(dy), 5, seed, around);
        Colour c = mix(world.sea, world.land, smooth(0.47f, 0.5f, land));
        c = mix(c, world.height, smooth(0.54f, 0.66f, land));
        const float cloud = clouds(turn * 1 + around, 9 + 5 * std::asin(dy), 4, seed + 5, around);
        c = mix(c, rgb(0xFFFFFF), 0.55f * smooth(0.58f, 0.72f, cloud));
        // How squarely the place faces the light; dy grows downwards, so its minus means from
        // above. Places turned away get 0, and the 0.1 below keeps them faintly visible.
        const float light = std::max(0.0f, -0.55f * dx - 0.5f * dy + 0.66f * dz);
        ball.at(x, y) = scaled(mix(c, world.sky, 0.35f * smooth(0.7f, 1, d)), 0.1f + 1.1f * light);
      }
    out.push_back(std::move(ball));
  }
  return out;
}

}  // namespace

void add_planets(Game& game) {
  // Counted up once a line and shared by the ball and the panorama. A line put in between changes
  // the look of the planets after it.
  std::uint32_t seed = 100;
  for (const Line& line : read_lines(game.sources / "planets.txt")) {
    const Planet world{colour_of(line.word(5)), colour_of(line.word(6)), colour_of(line.word(7)),
                       colour_of(line.word(8)), colour_of(line.word(9)), colour_of(line.word(10))};
    std::vector<Sprite> ball;
    for (const Canvas& frame : turning_ball(world, ++seed)) ball.push_back(to_palette(frame, 0.02f));
    game.sprites("anims/" + lower(line.word(1)) + ".gaf",
                 {sequence(line.word(2), {to_palette(panorama(world, skyline_of(line.word(4)), seed), 0.02f)}, 1),
                  sequence(line.word(3), std::move(ball), 4)});
  }
}

}  // namespace fixture
