/*
 * Paints nine square pictures of ground, and the brightness of water, pixel by pixel in memory. A
 * painter turns one pixel into a Stain with the help of field and stones, which both repeat at
 * ground_side so that copies of a picture join without a seam. paint_ground runs a painter over
 * the whole square, row by row. grounds does this for all kinds at once on its first call and then
 * keeps the result; waves does likewise with a single surface.
 */
#include "land/grounds.h"

#include <future>

#include "base/enum-rows.h"
#include "paint/noise.h"

namespace fixture {
namespace {

// Noise that repeats with the picture. `bumps` of them lie side by side in it.
float field(int x, int y, int bumps, int octaves, std::uint32_t seed) {
  const float scale = static_cast<float>(bumps) / ground_side;
  return clouds(static_cast<float>(x) * scale, static_cast<float>(y) * scale, octaves, seed, bumps);
}

// Distance to the nearest and the second nearest of scattered points, in units of their spacing.
struct Stones {
  float nearest, second, id;
};
// Cuts the square into `count` by `count` cells with one point in each, and searches the pixel's
// cell and its eight neighbours. `second - nearest` falls to 0 on the border between two points,
// which rock and ash use for cracks; `id` is the same for all pixels around one point.
Stones stones(int x, int y, int count, std::uint32_t seed) {
  const float scale = static_cast<float>(count) / ground_side;
  const float px = static_cast<float>(x) * scale, py = static_cast<float>(y) * scale;
  const int cx = static_cast<int>(px), cy = static_cast<int>(py);
  Stones out{9, 9, 0};
  for (int j = -1; j <= 1; ++j)
    for (int i = -1; i <= 1; ++i) {
      // Adding count keeps the remainder from going negative: column -1 of 26 becomes 25. Only the
      // hash takes the wrapped cell; the position keeps -1, so the point lies just left of the
      // picture, as its twin does inside the right edge.
      const int gx = (cx + i + count) % count, gy = (cy + j + count) % count;
      const float sx = static_cast<float>(cx + i) + 0.15f + 0.7f * hash(gx, gy, seed);
      const float sy = static_cast<float>(cy + j) + 0.15f + 0.7f * hash(gx, gy, seed + 1);
      const float distance = std::hypot(sx - px, sy - py);
      if (distance < out.nearest) {
        out = {distance, out.nearest, hash(gx, gy, seed + 2)};
      } else {
        out.second = std::min(out.second, distance);
      }
    }
  return out;
}

struct Stain {
  Colour colour;
  float relief;
};

Stain grass(int x, int y) {
  // Doubling y makes the blades finer downwards than across. The picture still repeats, because
  // 256 rows then cover two whole periods.
  const float patch = field(x, y, 6, 3, 11), tuft = field(x, y, 42, 2, 12), blade = field(x, y * 2, 128, 1, 13);
  // Nothing here is larger than a tuft, or the eye would find the seams of the repeating picture.
  const float light = 0.42f + 0.16f * (patch - 0.5f) + 0.6f * (tuft - 0.5f) + 0.4f * (blade - 0.5f);
  // Taking 0.5 off each noise lets its weight set the contrast without moving the middle: a tuft
  // of 0.8 alone lifts light from 0.42 to 0.60.
  return {mix(rgb(0x354F27), rgb(0x7F9C4C), light), 0.35f + 0.5f * tuft + 0.2f * blade};
}

Stain meadow(int x, int y) {
  const float patch = field(x, y, 5, 3, 21), tuft = field(x, y, 36, 2, 22), blade = field(x, y * 2, 128, 1, 23);
  const float light = 0.45f + 0.16f * (patch - 0.5f) + 0.6f * (tuft - 0.5f) + 0.45f * (blade - 0.5f);
  return {mix(rgb(0x4E562A), rgb(0x9DA055), light), 0.3f + 0.45f * tuft + 0.25f * blade};
}

Stain earth(int x, int y) {
  const float patch = field(x, y, 7, 4, 31), grain = field(x, y, 100, 1, 32);
  Colour c = mix(rgb(0x54402A), rgb(0x957650), 0.2f + 0.55f * patch + 0.35f * (grain - 0.5f));
  float relief = 0.25f + 0.3f * patch;
  const Stones pebble = stones(x, y, 26, 33);
  // An id of 0.82 gives a radius of 0.08 spacings and an id of 1 gives 0.35. For low ids the
  // formula turns negative, so both branches test the id first.
  const float size = 0.08f + 1.5f * (pebble.id - 0.82f);
  if (pebble.id > 0.82f && pebble.nearest < size) {
    const float edge = pebble.nearest / size;
    c = mix(rgb(0x94826A), rgb(0x66523C), edge * edge), relief = 0.9f - 0.3f * edge;
  } else if (pebble.id > 0.82f && pebble.nearest < size + 0.07f) {
    c = scaled(c, 0.74f);
  }
  return {c, relief};
}

Stain rock(int x, int y) {
  const float warp = field(x, y, 8, 3, 41);
  // Looking up a shifted pixel bends the straight borders between stones. The shift itself repeats
  // and the remainder wraps it, so the edges still meet.
  const int wx = (x + static_cast<int>(warp * 26)) % ground_side, wy = (y + static_cast<int>(warp * 18)) % ground_side;
  const Stones block = stones(wx, wy, 11, 42), chip = stones(wx, wy, 30, 43);
  const float crack = smooth(0.0f, 0.13f, block.second - block.nearest),
              fine = smooth(0.0f, 0.16f, chip.second - chip.nearest);
  const float grain = field(x, y, 90, 1, 44);
  float light = 0.3f + 0.3f * block.id + 0.22f * chip.id + 0.18f * (grain - 0.5f);
  light *= 0.5f + 0.5f * crack;
  light *= 0.82f + 0.18f * fine;
  return {mix(rgb(0x35302B), rgb(0xB3A794), light * 1.25f), 0.25f + 0.75f * crack * (0.5f + 0.5f * block.id)};
}

Stain sand(int x, int y) {
  const float drift = field(x, y, 6, 3, 51), grain = field(x, y, 128, 1, 52);
  // Eight ripples down the picture, bent by the drift.
  const float ripple = 0.5f + 0.5f * std::sin(static_cast<float>(y) * 6.2831853f * 20 / ground_side + drift * 16 +
                                              1.5f * std::sin(static_cast<float>(x) * 6.2831853f * 2 / ground_side));
  const float light = 0.35f + 0.35f * drift + 0.2f * ripple + 0.25f * (grain - 0.5f);
  return {mix(rgb(0x9C8455), rgb(0xEBD9A8), light), 0.15f + 0.25f * ripple};
}

Stain ash(int x, int y) {
  const float patch = field(x, y, 6, 4, 61), grain = field(x, y, 110, 1, 62);
  const Stones block = stones(x, y, 16, 63);
  const float crack = smooth(0.0f, 0.12f, block.second - block.nearest);
  float light = 0.1f + 0.55f * patch + 0.25f * (grain - 0.5f) + 0.15f * block.id;
  light *= 0.6f + 0.4f * crack;
  return {mix(rgb(0x211C1B), rgb(0x7A6A60), light), 0.2f + 0.6f * crack * block.id};
}

Stain red(int x, int y) {
  const float patch = field(x, y, 9, 3, 65), grain = field(x, y, 110, 1, 66);
  const float drift =
      0.5f + 0.5f * std::sin(static_cast<float>(y) * 6.2831853f * 14 / ground_side + field(x, y, 6, 2, 67) * 14);
  Stain out{mix(rgb(0x6E3420), rgb(0xC47A50), 0.2f + 0.4f * patch + 0.14f * drift + 0.3f * (grain - 0.5f)),
            0.2f + 0.3f * patch};
  const Stones stone = stones(x, y, 22, 68);
  if (stone.id > 0.8f && stone.nearest < 0.25f) out = {mix(rgb(0xB88868), rgb(0x5A3024), stone.nearest * 4), 0.9f};
  return out;
}

// Old dust, struck by small stones.
Stain dust(int x, int y) {
  const float patch = field(x, y, 8, 4, 81), grain = field(x, y, 120, 1, 82);
  float light = 0.3f + 0.35f * patch + 0.25f * (grain - 0.5f);
  const Stones pit = stones(x, y, 12, 83);
  // A rim of 1 is the pit's radius: below 0.8 the bowl is darkened, from there to 1.25 its edge is
  // lit.
  const float size = 0.1f + 0.3f * pit.id, rim = pit.nearest / size;
  if (pit.id > 0.4f && rim < 1.25f) light += rim < 0.8f ? -0.16f : 0.16f;
  return {mix(rgb(0x343F4E), rgb(0xB2C1D4), light), 0.25f + 0.4f * patch};
}

// The floor of a world built over: plates of different sizes, with seams, vents and rivets.
Stain plate(int x, int y) {
  const int large = 64, column = x / large, row = y / large;
  const bool split = hash(column, row, 91) > 0.5f;
  const int side = split ? large / 2 : large, px = x % side, py = y % side;
  // split adds 0 or 1 to the seed, so a small plate and a large one with equal indices draw
  // separate shades.
  const float id = hash(x / side, y / side, 92 + split), grain = field(x, y, 100, 1, 93);
  float light = 0.34f + 0.22f * id + 0.1f * (grain - 0.5f);
  // A plate draws just its left and top edges; its neighbours close the other two. As 64 divides
  // 256, this holds across the repeat as well.
  const bool seam = px == 0 || py == 0, shine = px == 1 || py == 1;
  const bool vent = id > 0.78f && px > 6 && px < side - 6 && py > 6 && py < side - 6 && py % 6 < 3;
  const bool rivet = (px == 4 || px == side - 4) && (py == 4 || py == side - 4);
  if (seam || vent) light -= 0.24f;
  if (shine || rivet) light += 0.14f;
  return {mix(rgb(0x27313B), rgb(0x9DB0C0), light), seam ? 0.0f : 0.6f};
}

Ground paint_ground(Stain (*spot)(int, int)) {
  Ground out;
  for (int y = 0; y < ground_side; ++y)
    for (int x = 0; x < ground_side; ++x) {
      const Stain s = spot(x, y);
      out.colours.push_back(s.colour), out.relief.push_back(s.relief);
    }
  return out;
}

}  // namespace

const std::array<Ground, ground_kinds>& grounds() {
  static const std::array<Ground, ground_kinds> all = [] {
    constexpr zq::base::EnumRow<GroundKind, Stain (*)(int, int)> painters[] = {
        {ground_grass, grass}, {ground_meadow, meadow}, {ground_earth, earth},
        {ground_rock, rock},   {ground_sand, sand},     {ground_ash, ash},
        {ground_red, red},     {ground_dust, dust},     {ground_plate, plate}};
    // A new kind without a painter stops the build here, before work could be left with an empty
    // future.
    static_assert(std::size(painters) == ground_kinds && zq::base::rows_in_order(painters));
    std::array<std::future<Ground>, ground_kinds> work;
    for (const auto& [kind, painter] : painters) work[kind] = std::async(std::launch::async, paint_ground, painter);
    std::array<Ground, ground_kinds> out;
    // get waits for the painter and passes on what it threw; the static then stays unset and the
    // next call starts again.
    for (std::size_t i = 0; i < ground_kinds; ++i) out[i] = work[i].get();
    return out;
  }();
  return all;
}

const std::vector<float>& waves() {
  static const std::vector<float> surface = [] {
    std::vector<float> out;
    for (int y = 0; y < ground_side; ++y)
      for (int x = 0; x < ground_side; ++x) {
        // Thin bright lines where two slow swells are equally high.
        const float a = field(x, y, 10, 2, 71), b = field(x, y, 14, 2, 72), c = field(x, y, 24, 1, 73);
        const float line = 1 - smooth(0.0f, 0.07f, std::abs(a - b));
        // The weights add up to 1, which keeps the sum within 0 to 1. Lines vanish where c is
        // below 0.35; with c at 0.7 and a full line the result is 0.895.
        out.push_back(0.35f * c + 0.65f * line * smooth(0.35f, 0.7f, c));
      }
    return out;
  }();
  return surface;
}

}  // namespace fixture
