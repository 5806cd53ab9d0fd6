#include "paint/palette.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <set>
#include <stdexcept>
#include <tuple>
#include <unordered_map>
#include <vector>

namespace fixture {
namespace {

struct Fixed {
  int index;
  unsigned colour;
};
struct Ramp {
  int first, last;
  std::vector<unsigned> stops;  // from dark to bright
};

// The side column has this colour while nothing is selected. In the interface's own palette it is the green of good
// health, so no picture may use it.
constexpr int bare_column = 10;

// Entries that the engine's interface, radar and effects know by number.
constexpr Fixed fixed_entries[] = {
    {0, 0x000000},
    {1, 0xFF30D0},  // the key of unit images, kept out of all pictures; countdowns are written in it
    {2, 0xC9D6E2},
    {3, 0x7D8EA0},
    {4, 0xB02A1C},
    {5, 0x586A7B},
    {6, 0x3C7FD0},
    {7, 0x465463},
    {8, 0xC87A28},
    {9, 0x9FE8FF},
    {10, 0x39D353},
    {11, 0x8A5CD0},
    {12, 0xFF4433},
    {13, 0xFFB347},
    {14, 0xFFE14D},
    {15, 0xFAFAF8},
    {16, 0x000001},
    {17, 0xAEBCCB},
    {18, 0x14181E},
    {19, 0x39424D},
    {20, 0x62717F},
    {21, 0x1E252D},
    {22, 0x78899A},
    {23, 0x97A5B3},
    {24, 0x303B47},
    {25, 0x43505E},
    {26, 0x4F5E6E},
    {27, 0x6D7F90},
    {28, 0x8B9AA8},
    {29, 0xA3B1BD},
    {30, 0xBCCAD6},
    {31, 0xD9E3EC},
    {32, 0x6A8450},  // the bare ground of a new map in the editor
    // Texts of briefings: the side's own colour, then green, yellow and other words.
    {53, 0xBFD8EC},
    {51, 0x8FE8A0},
    {64, 0xFFF07A},
    {117, 0xEAD9B4},
    {86, 0x84D98E},
    {82, 0xFFE36B},
    {67, 0x1C1C22},
    {80, 0x33CC33},
    {81, 0xE8ECD0},
    {93, 0xFF8A2B},
    {94, 0xFFFFA0},
    {95, 0xF7EFD2},
    {96, 0x0A1F33},
    {108, 0x9933CC},
    {109, 0xC79BF0},
    {110, 0xD9C2FA},
    {111, 0xECE2FF},
    {130, 0xF0F0F0},
    {208, 0xFFC42E},
    {209, 0x8A4A86},
    {210, 0x2B120C},
    {211, 0x412917},  // stands in for 67 in the earth, or faint shadows there would be red
    {212, 0xFF3333},
    {213, 0x7A3A22},
    {214, 0xA35733},
    {215, 0xC4764B},
    {216, 0xDD9A6F},
    {217, 0xEFBF9C},
    {218, 0xF7DCC6},
    {219, 0x33E6E6},
    {220, 0x1D7F84},
    {221, 0x9FE9EA},
    {222, 0xC8F5F3},
    {223, 0xE4FCFA},
    {224, 0xB9D3E0},
    {225, 0x1B0B2B},
    {226, 0x35154F},
    {227, 0x3399FF},
    {228, 0x55237C},
    {229, 0x7A35AB},
    {230, 0xB45FE0},
    {231, 0x4A1030},
    {232, 0x8A1F57},
    {233, 0xCC3D85},
    {234, 0xF07AB5},
    {235, 0xFFE633},
    {236, 0x9C8412},
    {237, 0xFFF08A},
    {238, 0xFFF6B8},
    {239, 0xFFFBE0},
    {252, 0xC6E2CC},
    {253, 0xDDF1E1},
    {254, 0xD5E8F2},
    {255, 0xFFFFFF},
};

const std::vector<Ramp>& ramps() {
  static const std::vector<Ramp> all = {
      {33, 47, {0x101010, 0xF5F5F5}},                                  // true greys
      {48, 63, {0x0E131B, 0x2D3B4E, 0x5D7590, 0x9DB6CC, 0xE0EEF8}},    // steel
      {64, 79, {0x1A0F08, 0x4A2F1A, 0x8A6138, 0xC49A64, 0xECD3A6}},    // earth
      {82, 92, {0x5E4E33, 0xA38B5F, 0xD6BF8C, 0xF0E2B8}},              // sand
      {97, 103, {0x8FD4E0, 0x2A6F8E, 0x103A56}},                       // wakes, which die away
      {104, 107, {0xA9E0E8, 0xEBFBFA}},                                // foam
      {112, 127, {0x0D190B, 0x2A401F, 0x537139, 0x8BA455, 0xCFDC92}},  // grass
      {128, 143, {0x14170B, 0x38421F, 0x687439, 0xA3A45A, 0xE6DFA8}},  // moss
      {144, 159, {0x120F0E, 0x3D3632, 0x766A60, 0xB3A594, 0xECE0CF}},  // rock
      {160, 175, {0x04241C, 0x0E6B4C, 0x2FD08A, 0xA7FFD0, 0xF0FFF4}},  // building light
      {176, 191, {0x2A0503, 0x8A1708, 0xE04A10, 0xFFA92E, 0xFFF3B0}},  // fire
      {192, 207, {0x050A2A, 0x12307A, 0x2F6FD6, 0x7FB6F5, 0xDCEFFF}},  // blue
      {240, 251, {0xB0D2B8, 0x6FA382, 0x2F6A4C, 0x163A2C, 0x071410}},  // pine; the first shows frames on time
  };
  return all;
}

Rgb8 split(unsigned hex) {
  return {static_cast<std::uint8_t>(hex >> 16), static_cast<std::uint8_t>(hex >> 8), static_cast<std::uint8_t>(hex)};
}

std::array<Rgb8, 256> build() {
  std::array<Rgb8, 256> out{};
  std::array<bool, 256> taken{};
  for (const Ramp& ramp : ramps())
    for (int i = ramp.first; i <= ramp.last; ++i) {
      const float t = static_cast<float>(i - ramp.first) / static_cast<float>(ramp.last - ramp.first) *
                      static_cast<float>(ramp.stops.size() - 1);
      const std::size_t k = std::min(static_cast<std::size_t>(t), ramp.stops.size() - 2);
      const Colour c = mix(rgb(ramp.stops[k]), rgb(ramp.stops[k + 1]), t - static_cast<float>(k));
      auto byte = [](float v) { return static_cast<std::uint8_t>(std::lround(v * 255)); };
      out[static_cast<std::size_t>(i)] = {byte(c.r), byte(c.g), byte(c.b)};
      taken[static_cast<std::size_t>(i)] = true;
    }
  for (const Fixed& entry : fixed_entries) {
    out[static_cast<std::size_t>(entry.index)] = split(entry.colour);
    taken[static_cast<std::size_t>(entry.index)] = true;
  }
  std::set<std::tuple<int, int, int>> seen;
  for (int i = 0; i < 256; ++i) {
    const Rgb8 c = out[static_cast<std::size_t>(i)];
    if (!taken[static_cast<std::size_t>(i)] || !seen.insert({c.r, c.g, c.b}).second)
      throw std::logic_error("palette entry " + std::to_string(i) + " is missing or stands twice");
  }
  return out;
}

// A space in which distances are those that the eye sees.
struct Lab {
  float l, a, b;
};
Lab lab(Colour c) {
  auto linear = [](float v) { return v <= 0.04045f ? v / 12.92f : std::pow((v + 0.055f) / 1.055f, 2.4f); };
  const float r = linear(c.r), g = linear(c.g), b = linear(c.b);
  const float l = std::cbrt(0.4122214708f * r + 0.5363325363f * g + 0.0514459929f * b);
  const float m = std::cbrt(0.2119034982f * r + 0.6806995451f * g + 0.1073969566f * b);
  const float s = std::cbrt(0.0883024619f * r + 0.2817188376f * g + 0.6299787005f * b);
  return {0.2104542553f * l + 0.7936177850f * m - 0.0040720468f * s,
          1.9779984951f * l - 2.4285922050f * m + 0.4505937099f * s,
          0.0259040371f * l + 0.7827717662f * m - 0.8086757660f * s};
}

constexpr int cube_side = 48;

// For every colour of a coarse cube the nearest entry, so that pictures are converted quickly.
const Bytes& cube() {
  static const Bytes table = [] {
    std::array<Lab, 256> entries{};
    for (int i = 0; i < 256; ++i)
      entries[static_cast<std::size_t>(i)] = lab(palette_colour(static_cast<std::uint8_t>(i)));
    Bytes out(cube_side * cube_side * cube_side);
    for (int r = 0, at = 0; r < cube_side; ++r)
      for (int g = 0; g < cube_side; ++g)
        for (int b = 0; b < cube_side; ++b, ++at) {
          constexpr float top = cube_side - 1;
          const Lab want =
              lab({static_cast<float>(r) / top, static_cast<float>(g) / top, static_cast<float>(b) / top, 1});
          float best = std::numeric_limits<float>::max();
          for (int i = 2; i < 256; ++i) {
            if (i == bare_column) continue;
            const Lab& e = entries[static_cast<std::size_t>(i)];
            const float dl = e.l - want.l, da = e.a - want.a, db = e.b - want.b;
            const float distance = dl * dl + 1.4f * (da * da + db * db);
            if (distance < best) best = distance, out[static_cast<std::size_t>(at)] = static_cast<std::uint8_t>(i);
          }
        }
    return out;
  }();
  return table;
}

// The search that the engine makes when it builds such a table itself: brightest sum first within 40, then distance.
struct Finder {
  std::array<int, 256> value{}, order{};
  Finder() {
    for (int i = 0; i < 256; ++i) {
      const Rgb8 c = palette()[static_cast<std::size_t>(i)];
      value[static_cast<std::size_t>(i)] = c.r + c.g + c.b, order[static_cast<std::size_t>(i)] = i;
    }
    for (std::size_t i = 0; i < 256; ++i)
      for (std::size_t j = i + 1; j < 256; ++j)
        if (value[j] < value[i]) std::swap(value[i], value[j]), std::swap(order[i], order[j]);
  }
  std::uint8_t find(int r, int g, int b) const {
    const int sum = r + g + b;
    int best = -1, least = std::numeric_limits<int>::max();
    for (std::size_t k = 0; k < 256; ++k) {
      if (value[k] < sum - 40) continue;
      if (value[k] > sum + 40) return static_cast<std::uint8_t>(best < 0 ? order[k] : best);
      const Rgb8 c = palette()[static_cast<std::size_t>(order[k])];
      const int distance = (c.r - r) * (c.r - r) + (c.g - g) * (c.g - g) + (c.b - b) * (c.b - b);
      if (distance < least) least = distance, best = order[k];
    }
    return static_cast<std::uint8_t>(best < 0 ? order[0] : best);
  }
};

// Entries by their colour, as flat grounds have it.
std::uint32_t key_of(Rgb8 c) { return c.r << 16 | c.g << 8 | c.b; }
const std::unordered_map<std::uint32_t, std::uint8_t>& own_colours() {
  static const auto table = [] {
    std::unordered_map<std::uint32_t, std::uint8_t> out;
    for (std::size_t i = 2; i < 256; ++i)
      if (i != bare_column) out.emplace(key_of(palette()[i]), static_cast<std::uint8_t>(i));
    return out;
  }();
  return table;
}

const Finder& finder() {
  static const Finder one;
  return one;
}

Bytes brightness_table(double first, double step) {
  Bytes out;
  double factor = first;
  for (int row = 0; row < 32; ++row) {
    for (const Rgb8 c : palette()) {
      auto channel = [&](int v) { return std::min(255, static_cast<int>(v * factor)); };
      out.push_back(finder().find(channel(c.r), channel(c.g), channel(c.b)));
    }
    factor = first == 0 ? factor + step : first + (row + 1) * step;
  }
  return out;
}

}  // namespace

const std::array<Rgb8, 256>& palette() {
  static const std::array<Rgb8, 256> entries = build();
  return entries;
}

Colour palette_colour(std::uint8_t index) {
  const Rgb8 c = palette()[index];
  return {static_cast<float>(c.r) / 255, static_cast<float>(c.g) / 255, static_cast<float>(c.b) / 255, 1};
}

Colour player_colour(int player) {
  // The entries in which the engine marks the ten players on its radar.
  constexpr std::uint8_t dots[10] = {227, 212, 80, 235, 108, 219, 208, 93, 130, 67};
  return palette_colour(dots[player % 10]);
}

std::uint8_t nearest_index(Colour colour) {
  auto step = [](float v) {
    return static_cast<std::size_t>(std::clamp(v, 0.0f, 1.0f) * static_cast<float>(cube_side - 1) + 0.5f);
  };
  return cube()[(step(colour.r) * cube_side + step(colour.g)) * cube_side + step(colour.b)];
}

std::uint8_t nearest_without(std::uint8_t index, int nibble) {
  const Lab want = lab(palette_colour(index));
  float least = std::numeric_limits<float>::max();
  std::uint8_t best = 0;
  for (int i = 2; i < 256; ++i) {
    if (i % 16 >= nibble) continue;
    const Lab e = lab(palette_colour(static_cast<std::uint8_t>(i)));
    const float dl = e.l - want.l, da = e.a - want.a, db = e.b - want.b, distance = dl * dl + da * da + db * db;
    if (distance < least) least = distance, best = static_cast<std::uint8_t>(i);
  }
  return best;
}

Sprite to_palette(const Canvas& canvas, float grain) {
  static constexpr int order[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
  Sprite out{canvas.width, canvas.height, 0, 0, Bytes(canvas.pixels.size())};
  for (int y = 0, i = 0; y < canvas.height; ++y)
    for (int x = 0; x < canvas.width; ++x, ++i) {
      Colour c = canvas.at(x, y);
      if (c.a < 0.5f) continue;
      const auto byte = [](float v) { return static_cast<std::uint8_t>(std::lround(255 * std::clamp(v, 0.0f, 1.0f))); };
      const auto own = own_colours().find(key_of({byte(c.r), byte(c.g), byte(c.b)}));
      if (own != own_colours().end()) {
        out.pixels[static_cast<std::size_t>(i)] = own->second;
        continue;
      }
      const float push = (static_cast<float>(order[y & 3][x & 3]) - 7.5f) / 7.5f * grain;
      c.r += push, c.g += push, c.b += push;
      out.pixels[static_cast<std::size_t>(i)] = nearest_index(c);
    }
  return out;
}

Sprite centred(Sprite sprite) {
  sprite.origin_x = sprite.width / 2, sprite.origin_y = sprite.height / 2;
  return sprite;
}

Canvas to_canvas(const Sprite& sprite) {
  Canvas out(sprite.width, sprite.height);
  for (std::size_t i = 0; i < sprite.pixels.size(); ++i)
    if (sprite.pixels[i] != no_colour) out.pixels[i] = palette_colour(sprite.pixels[i]);
  return out;
}

Bytes interface_palette_file() {
  Bytes out;
  for (const Rgb8 c : palette()) out.insert(out.end(), {c.r, c.g, c.b, 0});
  return out;
}

Bytes palette_file() {
  Bytes out = interface_palette_file();
  std::ranges::copy(Bytes{0x0F, 0x18, 0x1F}, out.begin() + 4 * bare_column);
  return out;
}

// Around the button in focus the engine lights the ground at six levels. Here the strongest, which nothing else uses,
// is a flat line on all that is dark. On the ground of a dialog the others don't show.
Bytes light_table() {
  constexpr std::size_t line = 2, ring_levels = 29, strongest = 31;
  constexpr int dark = 192;
  Bytes out = brightness_table(1.0, 1.0 / 30);
  for (std::size_t i = 0; i < 256; ++i) {
    const Rgb8 c = palette()[i];
    if (i == line || c.r + c.g + c.b < dark) out[strongest * 256 + i] = line;
  }
  for (const std::uint8_t ground : {nearest_index(rgb(0x14181E)), nearest_index(rgb(0x1D1918))})  // of both sides
    for (std::size_t level = 0; level < ring_levels; ++level) out[level * 256 + ground] = ground;
  return out;
}
// The fields of dialogs and the bare side column become black below a question. The nearest dark colour would be green.
Bytes shade_table() {
  constexpr std::size_t below_question = 8, field = 48, black = 16;
  Bytes out = brightness_table(0.0, 0.06875);
  for (const std::size_t dark : {field, std::size_t{bare_column}}) out[below_question * 256 + dark] = black;
  return out;
}

Bytes alpha_table() {
  constexpr std::size_t unit_key = 1;  // around a building there is nothing else, and its edges keep their own colours
  Bytes out(65536);
  for (std::size_t a = 0; a < 256; ++a)
    for (std::size_t b = 0; b < 256; ++b) {
      const Rgb8 x = palette()[a], y = palette()[b];
      if (a == b || b == unit_key)
        out[a * 256 + b] = static_cast<std::uint8_t>(a);
      else if (a == unit_key)
        out[a * 256 + b] = static_cast<std::uint8_t>(b);
      else
        out[a * 256 + b] = finder().find((x.r + y.r) >> 1, (x.g + y.g) >> 1, (x.b + y.b) >> 1);
    }
  return out;
}

}  // namespace fixture
