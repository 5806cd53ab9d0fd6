// Features: trees, rocks, ore and vents, with their shadows and the ways in which they go.
#include <algorithm>
#include <cmath>

#include "game-files.h"
#include "paint/fire.h"
#include "paint/noise.h"

namespace fixture {
namespace {

// Draws the plants, stones, ore and vents of the maps and turns them into named sprite sequences.
// Most plants are lists of `Ball`s that `heap` renders by height; glass, ore and vents are painted
// or computed pixel by pixel. Each picture travels as a `Plant` together with the point where it
// stands, and the shadow, burning, falling and dissolving frames are derived from that finished
// picture. `add_features` gathers the sequences, keeps their first frames as stills and adds the
// definitions. Fixed seeds make the random shapes repeatable.
constexpr int finer = 3;  // trees are grown larger and reduced, which softens their leaves

// A round tuft of leaves or a stone. The one with the greatest height hides the others.
struct Ball {
  // Position and radius are in pixels of the finished picture. The height points towards the
  // viewer and only decides what hides what; it does not move the ball.
  float x, y, height, radius;
  Colour colour;
  // Only the vertical radius shrinks with it. `heap` searches a square of the full radius, so a
  // value above 1 would be cut off at the top and bottom.
  float flat = 1;  // 1 a ball, less a disc seen from ahead
};

// Keeps the greatest height drawn so far for each pixel, so the balls need no sorting. At equal
// height the later ball wins.
Canvas heap(const std::vector<Ball>& balls, int width, int height, float rough, std::uint32_t seed) {
  Canvas out(width * finer, height * finer);
  std::vector<float> top(out.pixels.size(), -1e9f);
  for (const Ball& ball : balls) {
    const float r = ball.radius * finer, bx = ball.x * finer, by = ball.y * finer;
    for (int y = static_cast<int>(by - r); y <= static_cast<int>(by + r) + 1; ++y)
      for (int x = static_cast<int>(bx - r); x <= static_cast<int>(bx + r) + 1; ++x) {
        if (!out.inside(x, y)) continue;
        const float dx = (static_cast<float>(x) + 0.5f - bx) / r,
                    dy = (static_cast<float>(y) + 0.5f - by) / (r * ball.flat);
        // The noise depends on the place and seed, not on the ball, so overlapping balls share one
        // grain. It changes in squares of 2 enlarged pixels and both frays the rim and varies the
        // light.
        const float ragged = rough * (hash(x / 2, y / 2, seed) - 0.5f), d = dx * dx + dy * dy + ragged;
        if (d > 1) continue;
        const float up = std::sqrt(std::max(0.0f, 1 - d)), level = ball.height + up * ball.radius;
        float& highest = top[static_cast<std::size_t>(y * out.width + x)];
        if (level < highest) continue;
        highest = level;
        // Light from the upper left.
        const float light = 0.62f + 0.5f * (-0.55f * dx - 0.62f * dy) + 0.3f * up + 0.9f * ragged;
        Colour c = scaled(ball.colour, light);
        c.a = 1;
        out.at(x, y) = c;
      }
  }
  return out.reduced(finer);
}

struct Plant {
  Canvas picture;
  // In pixels of the picture. It becomes the origin of the sprite, so frames of different sizes
  // still stand on the same spot.
  int root_x, root_y;  // where it stands
};

void trunk(std::vector<Ball>& balls, float x, float foot, float top, float width) {
  // Height -20 keeps the wood behind the leaves, whose heights stay well above it. The last four
  // pixels widen to 1.6 times the width at the foot.
  for (float y = foot; y > top; y -= 1) {
    const float spread = 1 + 0.6f * smooth(foot - 4, foot, y);
    balls.push_back({x, y, -20, width * spread, rgb(0x6E5238)});
  }
}

Plant round_tree(std::uint32_t seed) {
  // Every draw moves the dice on, so adding, removing or reordering one changes all that follows
  // for the same seed.
  Dice dice(seed);
  const int width = 46, height = 56;
  const float x = 23, foot = 52, crown = 22, wide = 17, tall = 16;
  std::vector<Ball> balls;
  trunk(balls, x, foot, 30, 1.9f);
  for (int i = 0; i < 90; ++i) {
    // The square root spreads the tufts evenly over the crown; without it they would crowd in the
    // middle.
    const float angle = dice.between(0, 6.2831853f), far = std::sqrt(dice.unit());
    const float dx = far * std::cos(angle) * wide, dy = far * std::sin(angle) * tall;
    // Tufts in the middle and upper crown stand further forward: the height is 9 at the centre,
    // 5.6 at the top and -5.6 at the bottom. The tone without its random part runs from 0.8 at the
    // top to -0.1 at the bottom.
    const float inside = 1 - far * far,
                tone = 0.35f - 0.45f * dy / tall - 0.22f * dx / wide + dice.between(-0.12f, 0.16f);
    balls.push_back({x + dx, crown + dy, 9 * inside - dy * 0.35f, dice.between(3.2f, 5.4f),
                     mix(rgb(0x2C5A26), rgb(0xA6C552), tone)});
  }
  return {heap(balls, width, height, 0.45f, seed), 23, 52};
}

Plant fir_tree(std::uint32_t seed) {
  Dice dice(seed);
  const int width = 38, height = 64;
  const float x = 19, foot = 60;
  std::vector<Ball> balls;
  trunk(balls, x, foot, 46, 1.6f);
  constexpr int rows = 11;
  for (int row = 0; row < rows; ++row) {
    // Rows go from the ground up: the first lies at y = 51 and reaches 16.1 pixels, the last at y
    // = 5 and reaches 0.6. Their counts of tufts fall from 30 to 6.
    const float up = static_cast<float>(row) / (rows - 1), reach = 15.5f * std::pow(1 - up, 0.85f) + 0.6f,
                y = 51 - 46 * up;
    const int count = 6 + static_cast<int>(reach * 1.5f);
    for (int i = 0; i < count; ++i) {
      // The random shift is less than one step, so the tufts keep their order around the stem and
      // no side stays empty.
      const float angle = (static_cast<float>(i) + dice.between(0, 0.8f)) / static_cast<float>(count) * 6.2831853f;
      const float dx = reach * std::cos(angle), near = std::sin(angle);
      const float tone = 0.16f + 0.42f * up - 0.2f * std::cos(angle) + 0.18f * near + dice.between(-0.08f, 0.12f);
      // Each row is a ring seen a little from above: its near side is drawn lower and further
      // forward. The term 30 * up lets higher rows hang over lower ones.
      balls.push_back({x + dx * dice.between(0.82f, 1.08f), y + reach * 0.34f * near + dice.between(-1.6f, 2),
                       30 * up + 6 * near, 1.9f + reach * 0.14f, mix(rgb(0x17382C), rgb(0x7FB08A), tone), 0.85f});
    }
  }
  return {heap(balls, width, height, 0.5f, seed), 19, 60};
}

// A ribbed stem with arms, for dry worlds.
Plant spike_tree(std::uint32_t seed) {
  Dice dice(seed);
  std::vector<Ball> balls;
  auto stem = [&](float x, float foot, float top, float width) {
    for (float y = foot; y > top; y -= 0.8f)
      for (const float rib : {-0.6f, 0.0f, 0.6f}) {
        const float tone = 0.55f - 0.4f * rib + dice.between(-0.08f, 0.08f);
        balls.push_back(
            {x + rib * width, y, 10 - 4 * rib * rib, width * 0.62f, mix(rgb(0x2F5A3A), rgb(0xA9BE78), tone)});
      }
  };
  stem(17, 46, 8, 3.6f), stem(8, 24, 14, 2.4f), stem(26, 30, 18, 2.4f);
  // Joins the feet of both arms to the main stem, at y = 25 on the left and 31 on the right. The
  // height of 4 keeps these balls behind the stems.
  for (float x = 8; x < 26; x += 1.2f) balls.push_back({x, x < 17 ? 25.0f : 31.0f, 4, 2.2f, rgb(0x55804C)});
  balls.push_back({17, 7, 14, 2.6f, rgb(0xE07A8A)});
  return {heap(balls, 34, 50, 0.3f, seed), 17, 46};
}

// Glass that grew out of the ground, for worlds without air.
Plant glass_tree() {
  Plant out{Canvas(36, 48), 18, 43};
  const struct {
    float foot, tip_x, tip_y, half;
  } shards[] = {{10, 3, 18, 3.2f}, {26, 33, 15, 3.4f}, {14, 12, 9, 3.6f}, {23, 26, 24, 3}, {18, 19, 2, 4.4f}};
  // Later shards cover earlier ones, so the tall middle one is last in the list.
  for (const auto& s : shards) {
    // The shard is widest at 22 % of the way down from its tip. For the last one that is y = 2 +
    // 41 * 0.22, about 11, with its axis at x = 18.75. The pale left and dark right faces meet
    // along that axis.
    const float bend = s.tip_y + (43 - s.tip_y) * 0.22f, lean = (s.tip_x - s.foot) * 0.75f + s.foot;
    paint(
        out.picture,
        Polygon{
            {{s.tip_x, s.tip_y}, {lean - s.half, bend}, {s.foot - s.half * 0.7f, 43}, {s.foot, 44}, {lean, bend + 2}}},
        rgb(0xBFE6F5));
    paint(
        out.picture,
        Polygon{
            {{s.tip_x, s.tip_y}, {lean, bend + 2}, {s.foot, 44}, {s.foot + s.half * 0.7f, 43}, {lean + s.half, bend}}},
        rgb(0x4A7FB0));
    paint(out.picture, Stroke{s.tip_x, s.tip_y, lean, bend + 2, 0.4f}, rgb(0xFFFFFF));
  }
  return out;
}

Plant rocks(std::uint32_t seed) {
  Dice dice(seed);
  std::vector<Ball> balls;
  const struct { float x, y, r; } stones[] = {{15, 17, 11}, {27, 21, 8.5f}, {20, 26, 7}, {9, 26, 5.5f}, {32, 28, 4.5f}};
  for (const auto& s : stones) {
    const Colour tone = mix(rgb(0x7D7164), rgb(0xC4B6A2), dice.unit());
    // A stone is a bunch of blunt faces, so it is made of many flat balls around one place.
    for (int i = 0; i < 14; ++i) {
      const float angle = dice.between(0, 6.2831853f), far = dice.between(0, 0.5f) * s.r;
      // Stones lower in the picture get a greater height, so they stand in front of those behind
      // them.
      balls.push_back({s.x + far * std::cos(angle), s.y + far * 0.7f * std::sin(angle), s.y * 0.4f - far * 0.2f,
                       s.r * dice.between(0.45f, 0.62f), scaled(tone, dice.between(0.82f, 1.12f)), 0.8f});
    }
  }
  return {heap(balls, 38, 36, 0.14f, seed), 19, 20};
}

Plant stump(std::uint32_t seed) {
  std::vector<Ball> balls;
  for (int i = 0; i < 6; ++i)
    balls.push_back({8, 11 - static_cast<float>(i), static_cast<float>(i), 3.4f, rgb(0x4A3A2C)});
  Plant out{heap(balls, 16, 16, 0.3f, seed), 8, 11};
  // Lies on the topmost ball, which is centred at y = 11 - 5 = 6, and is painted after `heap` so
  // that no bark covers it.
  paint(out.picture, Disc{8, 6, 2.4f}, rgb(0x9A7C58));
  paint(out.picture, Ring{8, 6, 1.3f, 0.35f}, rgb(0x6E5238));
  return out;
}

// What a plant keeps from the sun, laid on the ground to the lower right.
Plant shadow_of(const Plant& plant) {
  // The picture widens by half the plant's height because a pixel moves right by half its distance
  // above the foot.
  const int reach = plant.picture.height / 2, width = plant.picture.width + reach;
  Plant out{Canvas(width, plant.picture.height / 2 + 8), plant.root_x, 0};
  out.root_y = out.picture.height - 6;
  for (int y = 0; y < plant.picture.height; ++y)
    for (int x = 0; x < plant.picture.width; ++x) {
      if (plant.picture.at(x, y).a < 0.5f) continue;
      // A pixel 52 above the foot lands 26 to the right and 19 above the shadow's own foot. Parts
      // below the foot have a negative `up` and go the other way, into the rows left under it.
      const int up = plant.root_y - y, sx = x + up / 2, sy = out.root_y - up * 3 / 8;
      if (out.picture.inside(sx, sy)) out.picture.at(sx, sy) = rgb(0x08090C);
    }
  return out;
}

Sprite sprite_of(const Plant& plant, float grain = 0.03f) {
  Sprite out = to_palette(plant.picture, grain);
  out.origin_x = plant.root_x, out.origin_y = plant.root_y;
  return out;
}

GafSequence still(const std::string& name, const Plant& plant, float grain = 0.03f) {
  return sequence(name, {sprite_of(plant, grain)}, 1);
}

GafSequence played(const std::string& name, const std::vector<Plant>& plants, int duration) {
  std::vector<Sprite> sprites;
  for (const Plant& plant : plants) sprites.push_back(sprite_of(plant));
  GafSequence out = sequence(name, std::move(sprites), duration);
  // Plays once and ends, since a plant that has burnt, fallen or dissolved must not begin again.
  out.wraps = false;
  return out;
}

std::vector<Plant> burning(const Plant& plant, std::uint32_t seed) {
  constexpr int frames = 16, crown = 12;
  const std::vector<Canvas> fire = flames(plant.picture.width, plant.picture.height, 8, seed);
  std::vector<Plant> out;
  for (int f = 0; f < frames; ++f) {
    // The flames grow over the first quarter, hold, and die down in the last fifth, so the last
    // frame shows none.
    const float t = static_cast<float>(f) / (frames - 1), blaze = smooth(0, 0.25f, t) * (1 - smooth(0.8f, 1, t));
    // Each frame starts from the whole plant, not from the frame before, so tints do not add up.
    Plant frame = plant;
    for (int y = 0; y < plant.picture.height; ++y)
      for (int x = 0; x < plant.picture.width; ++x) {
        Colour& c = frame.picture.at(x, y);
        // The noise is the same in all frames while its limit rises, so a pixel once gone stays
        // gone. The limit ends at 0.75, which leaves some of the crown, and the 14 rows above the
        // foot are spared.
        const bool gone = c.a >= 0.5f && hash(x / 2, y / 2, seed) < 0.75f * smooth(0.4f, 1, t) && y < plant.root_y - 14;
        c = gone ? Colour{0, 0, 0, 0} : tinted(c, rgb(0x241C18), 0.85f * smooth(0.1f, 0.7f, t));
        // Also keeps the read below within the fire's canvas, as the flames are taken from 12 rows
        // further down.
        if (y + crown >= plant.picture.height) continue;  // the trunk stands clear of the flames
        const Colour& flame = fire[static_cast<std::size_t>(f % 8)].at(x, y + crown);
        // Patches of 5 by 5 pixels catch fire in a fixed order as `blaze` rises and go out in
        // reverse.
        if (flame.a > 0.5f && hash(x / 5, y / 5, seed + 9) < blaze) c = flame;
      }
    out.push_back(std::move(frame));
  }
  return out;
}

// Turns the plant about its foot until it lies.
std::vector<Plant> falling(const Plant& plant) {
  constexpr int frames = 7;
  std::vector<Plant> out;
  // The plant falls to the right, so its height above the foot becomes width there. The 8 rows
  // below leave room for what turns under the foot.
  const int reach = plant.root_y + 2, below = 8;
  for (int f = 0; f < frames; ++f) {
    // The square makes the fall begin slowly and speed up: halfway through, the angle is 0.36, a
    // quarter of the final 1.45, which is just short of lying flat.
    const float t = static_cast<float>(f) / (frames - 1), angle = 1.45f * t * t, c = std::cos(angle),
                s = std::sin(angle);
    Plant frame{Canvas(plant.root_x + reach, reach + below), plant.root_x, reach};
    for (int y = 0; y < frame.picture.height; ++y)
      for (int x = 0; x < frame.picture.width; ++x) {
        const float dx = static_cast<float>(x - frame.root_x), dy = static_cast<float>(y - frame.root_y);
        // Works backwards from each target pixel to its source, since turning the source pixels
        // forwards would leave holes.
        const int px = static_cast<int>(std::lround(static_cast<float>(plant.root_x) + dx * c + dy * s));
        const int py = static_cast<int>(std::lround(static_cast<float>(plant.root_y) - dx * s + dy * c));
        if (plant.picture.inside(px, py)) frame.picture.at(x, y) = plant.picture.at(px, py);
      }
    out.push_back(std::move(frame));
  }
  return out;
}

// Taken apart by a builder's light, from the top.
std::vector<Plant> dissolving(const Plant& plant, std::uint32_t seed) {
  constexpr int frames = 10;
  std::vector<Plant> out;
  for (int f = 0; f < frames; ++f) {
    const float t = static_cast<float>(f + 1) / frames;
    Plant frame = plant;
    for (int y = 0; y < plant.picture.height; ++y)
      for (int x = 0; x < plant.picture.width; ++x) {
        Colour& c = frame.picture.at(x, y);
        // The row counts for more than the noise, so the top goes first with a ragged edge. In the
        // first frame the constants still leave 0.025, so nothing is missing yet.
        const float left = 0.7f * static_cast<float>(y) / static_cast<float>(plant.picture.height) +
                           0.5f * hash(x, y, seed) - 1.25f * t + 0.15f;
        if (left < 0) {
          c = {0, 0, 0, 0};
        } else if (left < 0.16f) {
          c = tinted(c, rgb(0xA7FFD0), 0.8f);
        }
      }
    out.push_back(std::move(frame));
  }
  return out;
}

// Veins of metal in broken ground.
Plant ore() {
  constexpr int side = 48;
  Plant out{Canvas(side, side), side / 2, side / 2};
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      const float dx = static_cast<float>(x) - 23.5f, dy = static_cast<float>(y) - 23.5f;
      const float lumps = clouds(static_cast<float>(x) / 6, static_cast<float>(y) / 6, 3, 81);
      // Noise added to the distance frays the outline. Where `lumps` is 0.5 the ground ends about
      // 21 pixels from the middle, and the darker rim begins at about 18.
      const float edge = std::hypot(dx, dy) / 23 + 0.55f * (lumps - 0.5f);
      if (edge > 0.92f) continue;
      // Noise crosses 0.5 along thin winding lines, and the distance from that value gives a vein
      // its bright core and dull sides.
      const float vein = std::abs(clouds(static_cast<float>(x) / 8, static_cast<float>(y) / 8, 2, 82) - 0.5f);
      Colour c = mix(rgb(0x38302B), rgb(0x6E6258), lumps);
      if (vein < 0.055f) c = mix(rgb(0xE8F2F8), rgb(0x6F93A8), vein / 0.055f);
      if (edge > 0.78f) c = mix(c, rgb(0x2A2420), 0.4f);
      out.picture.at(x, y) = c;
    }
  return out;
}

std::vector<Plant> vent() {
  constexpr int side = 40;
  std::vector<Plant> out;
  for (int f = 0; f < 6; ++f) {
    // One full turn of the sine over six frames, so the last leads back into the first without a
    // jump.
    const float glow = 0.5f + 0.5f * std::sin(static_cast<float>(f) / 6 * 6.2831853f);
    Plant frame{Canvas(side, side), side / 2, side / 2};
    for (int y = 0; y < side; ++y)
      for (int x = 0; x < side; ++x) {
        const float dx = static_cast<float>(x) - 19.5f, dy = (static_cast<float>(y) - 19.5f) * 1.15f;
        // The noise does not depend on the frame, so the stone stays still and only the heat in
        // the throat changes.
        const float lumps = clouds(static_cast<float>(x) / 5, static_cast<float>(y) / 5, 3, 91),
                    r = std::hypot(dx, dy) / 19 + 0.4f * (lumps - 0.5f);
        if (r > 0.95f) continue;
        Colour c = mix(rgb(0x2C2623), rgb(0x857668),
                       smooth(0.35f, 0.62f, r) * (1 - smooth(0.7f, 0.95f, r)) + 0.5f * (lumps - 0.5f));
        if (r < 0.4f)
          c = mix(heat(0.55f + 0.25f * glow + 0.5f * (lumps - 0.5f)), rgb(0x2C1410), smooth(0.12f, 0.4f, r));
        frame.picture.at(x, y) = c;
      }
    out.push_back(std::move(frame));
  }
  return out;
}

// The suffixes tie each sequence to its tree. Shadows take no grain, and dissolving gets a seed of
// its own.
void add_tree(std::vector<GafSequence>& out, const std::string& name, const Plant& tree, std::uint32_t seed) {
  out.push_back(still(name, tree));
  out.push_back(still(name + "shad", shadow_of(tree), 0));
  out.push_back(played(name + "burn", burning(tree, seed), 9));
  out.push_back(played(name + "die", falling(tree), 3));
  out.push_back(played(name + "reclaim", dissolving(tree, seed + 1), 3));
}

}  // namespace

void add_features(Game& game) {
  std::vector<GafSequence> out;
  const Plant rock = rocks(5), burnt = stump(6);
  out.push_back(still("rock", rock)), out.push_back(still("rockshad", shadow_of(rock), 0));
  out.push_back(played("rockreclaim", dissolving(rock, 7), 3));
  add_tree(out, "tree1", round_tree(21), 31);
  add_tree(out, "tree2", fir_tree(22), 32);
  add_tree(out, "tree3", spike_tree(23), 33);
  add_tree(out, "tree4", glass_tree(), 34);
  out.push_back(still("stump", burnt)), out.push_back(still("stumpshad", shadow_of(burnt), 0));
  out.push_back(still("ore", ore()));
  std::vector<Sprite> glow;
  for (const Plant& frame : vent()) glow.push_back(sprite_of(frame));
  // Made without `played`, which would clear `wraps`; the vent has no end state to stop at.
  out.push_back(sequence("vent", std::move(glow), 6));
  // Takes the first frame of each sequence, those of shadows and burning too. A repeated name
  // would replace the earlier picture.
  for (const GafSequence& one : out) game.stills[one.name] = one.frames[0].sprite;
  game.sprites("anims/fxflora.gaf", out);

  const std::vector<Block> definitions = read_blocks(game.sources / "features.tdf");
  game.text("features/all worlds/fxfeatures.tdf", text_of(definitions));
  // Put in front of features that are already there, so the order of calls does not move these
  // from the head of the list unless a later one also inserts there.
  game.features.insert(game.features.begin(), definitions.begin(), definitions.end());
}

}  // namespace fixture
