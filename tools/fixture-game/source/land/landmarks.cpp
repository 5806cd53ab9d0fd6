#include "land/landmarks.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "paint/noise.h"

namespace fixture {
namespace {

constexpr float side = small_cells * cell_pixels, middle = side / 2;

float bends(float x, float z, float width, std::uint32_t seed) {
  return width * (drifts(x / 260, z / 260, 3, seed) - 0.5f);
}

// 1 inside, 0 outside, with a slope of `slope` pixels around the rim.
float inside(float off, float slope) { return 1 - smooth(0, slope, off); }

float distance_to_way(Spot at, const std::vector<Spot>& way) {
  float least = 1e9f;
  for (std::size_t i = 1; i < way.size(); ++i) least = std::min(least, distance_to_line(at, way[i - 1], way[i]));
  return least;
}

// High ground in the north-west, low in the south-east, and a cliff with two ramps between them.
float escarpment(float x, float z, float height) {
  constexpr float rise = 58, ramp = 130;
  const float off = (x + z) / 1.4142f - middle * 1.4142f + bends(x, z, 260, 71);
  const float along = std::abs(x - z) / 1.4142f;
  const float cliff = inside(off, 30), slope = inside(off + 260, 520);
  return height - rise * (1 - std::lerp(cliff, slope, inside(std::abs(along - 760) - ramp, 40)));
}

// An arm of the sea from the south, under steep banks that open to a beach beside each camp.
float fjord(float x, float z, float height) {
  constexpr float head = 520, beach = 1240;
  const float arm = x - middle - 130 * std::sin(z / 260);
  const float off = std::hypot(arm, std::max(0.0f, head - z)) - std::lerp(120.0f, 210.0f, z / side);
  const float steep = smooth(130, 260, std::abs(z - beach));
  const float bank = 44 * steep * inside(std::abs(off - 110) - 30, 130);
  return std::lerp(8.0f, height + bank, smooth(0, std::lerp(170.0f, 60.0f, steep), off));
}

// A bay that grows shallow towards its head, with an island before the mouth.
float inlet(float x, float z, float height) {
  const float open = smooth(560, side, x);
  const float shore = std::abs(z - middle) - 430 * std::sqrt(open) + bends(x, z, 190, 72);
  const float bed = std::lerp(33.0f, 8.0f, smooth(760, 1180, x));
  const float island = inside(distance({x, z}, {1560, middle}) - 110 + bends(x, z, 120, 73), 120);
  return std::max(std::lerp(bed, height, smooth(0, 130, shore)), 62 * island);
}

// Between the roads the floor is stacked higher, but nowhere too steep for a tank.
float junction(float x, float z, float height) {
  constexpr float centre = junction_cells * cell_pixels / 2.0f;
  const float across = std::abs(x - centre), down = std::abs(z - centre), out = std::hypot(across, down);
  const float stack = smooth(110, 220, std::min(across, down)) * inside(out - 600, 150);
  return height + 34 * stack;
}

float knoll(float x, float z, float height) {
  return height + 92 * inside(distance({x, z}, {middle, middle}) - 70 + bends(x, z, 300, 74), 400);
}

// Water that reaches to the ankles of a walker.
float lowland(float x, float z, float height, float from_camps) {
  constexpr float dry = 50, wet = 33;
  const float pool = smooth(0.47f, 0.53f, drifts(x / 330, z / 330, 3, 75)) * smooth(250, 330, from_camps);
  return std::lerp(std::min(height, dry + 8), wet, pool);
}

// Table mountains; a way up leads to each from the south.
float mesa(float x, float z, float height) {
  struct Table {
    Spot at;
    float reach;
  };
  constexpr Table tables[] = {{{1010, 960}, 190}, {{1580, 1130}, 130}, {{480, 960}, 120},
                              {{1120, 330}, 140}, {{930, 1640}, 150},  {{1790, 1640}, 90}};
  for (const Table& table : tables) {
    const float off = distance({x, z}, table.at) - table.reach + bends(x, z, 70, 76);
    const float way_up = inside(std::abs(x - table.at.x) - 50, 20) * (z > table.at.z ? 1.0f : 0.0f);
    height += 84 * std::lerp(inside(off, 30), inside(off + 60, 260), way_up);
  }
  return height;
}

// Two valleys that meet in one gap.
float narrows(float x, float z, float height) {
  const float off = std::abs(x - middle) + bends(x, z, 140, 77);
  const float gap = inside(std::abs(z - middle) - 130 - std::max(0.0f, off) * 0.5f, 60);
  return height + 110 * inside(off - 100, 46) * (1 - gap);
}

// The river runs in the north. An old bend of it is a lake now, open to the south.
float oxbow(float x, float z, float height) {
  const float river = std::abs(z - 210 - 70 * std::sin(x / 190)) - 70;
  const float ring = std::abs(distance({x, z}, {middle, 1060}) - 330 + bends(x, z, 60, 78)) - 85;
  const float opening = inside(std::abs(x - middle) - 150, 60) * smooth(1060, 1160, z);
  const float water = std::max(inside(river, 70), inside(ring, 70) * (1 - opening));
  return std::lerp(std::min(height, 80.0f), 8.0f, water);
}

// One way winds through the molten ground.
float passage(float x, float z, float height, const std::vector<Spot>& starts) {
  const std::vector<Spot> way = {starts[0], {520, 900}, {900, 700}, {1150, 1350}, {1530, 1150}, starts[1]};
  const float off = distance_to_way({x, z}, way) - 130 + bends(x, z, 130, 79);
  const float camp = std::min(distance({x, z}, starts[0]), distance({x, z}, starts[1])) - 300;
  return std::lerp(height, 12.0f, smooth(0, 110, std::min(off, camp)));
}

// A pit, step below step.
float quarry(float x, float z, float height) {
  constexpr float rim = 710, tread = 140, step = 13;
  const float off = rim - distance({x, z}, {middle, middle}) + bends(x, z, 20, 80);
  const float steps = std::max(0.0f, off / tread), whole = std::floor(steps);
  return height - step * std::min(4.0f, whole + smooth(0.8f, 1, steps - whole));
}

}  // namespace

Shape landmark_of(const std::string& map, const std::vector<Spot>& starts) {
  static const std::map<std::string, float (*)(float, float, float)> plain = {
      {"Escarpment", escarpment}, {"Fjord", fjord}, {"Inlet v1.2", inlet},
      {"Junction", junction},     {"Knoll", knoll}, {"Mesa", mesa},
      {"Narrows", narrows},       {"Oxbow", oxbow}, {"Quarry", quarry}};
  if (const auto found = plain.find(map); found != plain.end()) return found->second;
  if (map == "Passage") return [starts](float x, float z, float height) { return passage(x, z, height, starts); };
  if (map == "Lowland")
    return [starts](float x, float z, float height) {
      return lowland(x, z, height, std::min(distance({x, z}, starts[0]), distance({x, z}, starts[1])));
    };
  return {};
}

float junction_road(float x, float z) {
  constexpr float centre = junction_cells * cell_pixels / 2.0f;
  const float across = std::abs(x - centre), down = std::abs(z - centre);
  const float ring = std::abs(std::hypot(across, down) - 790);
  return inside(std::min({across, down, ring}) - 60, 30);
}

}  // namespace fixture
