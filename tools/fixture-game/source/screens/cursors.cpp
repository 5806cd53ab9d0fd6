// Cursors, fog and the chat line's sign: small art that lies over the battlefield.
#include <cmath>

#include "game-files.h"
#include "paint/kit.h"
#include "paint/noise.h"

namespace fixture {
namespace {

// The shapes below are written in coordinates of this 24 pixel square, many as plain numbers
// around 12, so a new size means redrawing them.
constexpr int side = 24;
constexpr float middle = side / 2.0f;
constexpr unsigned ink = 0x14181E;

// A shape with a dark rim, so that it shows on any ground.
template <class Shape>
void sign(Canvas& canvas, const Shape& shape, Colour colour) {
  // A shape gives the distance to its edge, negative inside. Taking 1 away moves the edge out by a
  // pixel, and the coloured shape painted afterwards leaves just that rim showing.
  paint(
      canvas, [&](float x, float y) { return shape(x, y) - 1; }, rgb(ink));
  paint(canvas, shape, colour);
}
template <class Shape>
void turned(Canvas& canvas, const Shape& shape, Colour colour, float angle) {
  // The point is turned backwards instead of the shape forwards, which makes the shape appear
  // turned clockwise. At a quarter turn c is 0 and s is 1, so the point (20, 12) on the right
  // looks up (12, 4) at the top. Distances survive the turn, so the rim keeps its width.
  const float c = std::cos(angle), s = std::sin(angle);
  sign(
      canvas,
      [&](float x, float y) {
        return shape((x - middle) * c + (y - middle) * s + middle, (y - middle) * c - (x - middle) * s + middle);
      },
      colour);
}

// Points upwards, with a notch below. At (12, 5) and size 4 the tip is at (12, 3), the feet at y =
// 7.8 and the notch at y = 5.8.
Polygon chevron(float x, float y, float size) {
  return {{{x - size, y + size * 0.7f}, {x, y - size * 0.5f}, {x + size, y + size * 0.7f}, {x, y + size * 0.2f}}};
}

constexpr float quarter = 1.5707963f;

// Only the top left corner is described; quarter turns give the other three. `in` moves them all
// towards the middle: at 1.5 an arm ends at 10.5, which leaves a gap of 3 pixels before its
// neighbour.
void brackets(Canvas& c, Colour colour, float in) {
  for (int i = 0; i < 4; ++i)
    turned(c,
           Polygon{{{3 + in, 3 + in},
                    {9 + in, 3 + in},
                    {9 + in, 5 + in},
                    {5 + in, 5 + in},
                    {5 + in, 9 + in},
                    {3 + in, 9 + in}}},
           colour, quarter * static_cast<float>(i));
}
void crosshair(Canvas& c, Colour colour, float phase) {
  sign(c, Ring{middle, middle, 7.2f, 1}, colour);
  for (int i = 0; i < 4; ++i)
    turned(c, Box{middle - 1, 1 + phase, middle + 1, 6 + phase}, colour, quarter * static_cast<float>(i));
}
void arrows(Canvas& c, Colour colour, int count, float phase) {
  // `count` arrows share a full turn evenly, each pointing outwards; a larger `phase` draws them
  // towards the middle.
  for (int i = 0; i < count; ++i)
    turned(c, chevron(middle, 5 + phase, 4), colour, 4 * quarter * static_cast<float>(i) / static_cast<float>(count));
}
void ring_of_arrows(Canvas& c, Colour colour, float phase) {
  sign(
      c,
      [](float x, float y) {
        // The larger of two distances keeps what both shapes share. Radius times sine is just y -
        // middle, so the second term removes a band 2.2 pixels above and below the middle, which
        // opens the ring at its left and right.
        return std::max(
            Ring{middle, middle, 7, 1.1f}(x, y),
            2.2f - std::abs(std::hypot(x - middle, y - middle) * std::sin(std::atan2(y - middle, x - middle))));
      },
      colour);
  // Two heads half a turn apart look the same after half a turn. Callers therefore pass a phase of
  // 0, 45, 90 and 135 degrees over four frames, and the next step is the first frame again.
  for (int i = 0; i < 2; ++i)
    turned(c, Polygon{{{15, 9}, {22, 9}, {18.5f, 14}}}, colour, phase + 2 * quarter * static_cast<float>(i));
}

struct Cursor {
  const char* name;
  int frames;
  // A plain function pointer, so the lambdas in the table can't capture anything; they reach the
  // colours as constants of the namespace.
  void (*draw)(Canvas& canvas, float phase);  // phase 0 to 1
};

const Colour green = rgb(0x39D353), red = rgb(0xFF4433), amber = rgb(0xFFC42E), blue = rgb(0x7FB6F5),
             white = rgb(0xFAFAF8), grey = rgb(0x8B9AA8);

// The order here is the order of sequences in the file. With four frames t is 0, 0.25, 0.5 and
// 0.75, so the term abs(2 * t - 1) gives 1, 0.5, 0 and 0.5: a movement there and back without a
// jump.
const Cursor cursors[] = {
    {"cursornormal", 1,
     [](Canvas& c, float) {
       sign(c, Polygon{{{1.5f, 1.5f}, {1.5f, 17}, {5.5f, 13.5f}, {8.5f, 20}, {11.5f, 18.6f}, {8.6f, 12.4f}, {14, 12}}},
            white);
     }},
    {"cursorselect", 4, [](Canvas& c, float t) { brackets(c, green, 1.5f * std::abs(2 * t - 1)); }},
    {"cursorattack", 4, [](Canvas& c, float t) { crosshair(c, red, 1.5f * std::abs(2 * t - 1)); }},
    {"cursorairstrike", 4,
     [](Canvas& c, float t) { crosshair(c, red, 0), sign(c, chevron(middle, middle + 3 * t - 1.5f, 4), amber); }},
    {"cursortoofar", 1,
     [](Canvas& c, float) {
       crosshair(c, grey, 0), sign(c, Stroke{5, 19, 19, 5, 1.1f}, red);
     }},
    {"cursorcapture", 4,
     [](Canvas& c, float t) {
       brackets(c, amber, 0), sign(c, Polygon{{{9, 6}, {18, 8 + t}, {9, 12}}}, amber),
           sign(c, Box{8, 5, 9.6f, 19}, white);
     }},
    {"cursordefend", 1,
     [](Canvas& c, float) {
       // The inner shield uses `paint`, not `sign`, as a dark rim would otherwise part it from the
       // blue.
       sign(c, Polygon{{{12, 3}, {20, 6}, {18.5f, 14}, {12, 21}, {5.5f, 14}, {4, 6}}}, blue),
           paint(c, Polygon{{{12, 5}, {18, 7.4f}, {17, 13}, {12, 18}}}, white);
     }},
    {"cursorrepair", 4,
     [](Canvas& c, float t) {
       turned(
           c,
           [](float x, float y) {
             // A spanner: the larger distance cuts the ring open above y = 4.4, and the smaller
             // one joins the handle to it. As a single shape it gets one rim around the whole,
             // with no dark line at the joint.
             return std::min(std::max(Ring{12, 6, 3, 1.3f}(x, y), 4.4f - y), Box{10.8f, 9, 13.2f, 21}(x, y));
           },
           green, 0.7f + 0.5f * t);
     }},
    {"cursorpatrol", 4, [](Canvas& c, float t) { ring_of_arrows(c, blue, quarter * 2 * t); }},
    {"cursorpickup", 4,
     [](Canvas& c, float t) {
       sign(c, chevron(middle, 10 - 4 * t, 5), green), sign(c, Box{5, 17, 19, 19}, white);
     }},
    {"cursorteleport", 4,
     [](Canvas& c, float t) {
       sign(c, Ring{middle, middle, 3 + 6 * t, 1}, blue), sign(c, Disc{middle, middle, 2}, white);
     }},
    {"cursorrevive", 4,
     [](Canvas& c, float t) {
       sign(c, Ring{middle, middle, 8.5f, 0.8f + 0.5f * t}, green),
           sign(
               c,
               [](float x, float y) {
                 return std::min(Box{10.5f, 6, 13.5f, 18}(x, y), Box{6, 10.5f, 18, 13.5f}(x, y));
               },
               white);
     }},
    {"cursorreclamate", 4, [](Canvas& c, float t) { ring_of_arrows(c, green, quarter * 2 * t); }},
    {"cursorload", 4,
     [](Canvas& c, float t) {
       sign(c, Polygon{{{7, 4 + 3 * t}, {17, 4 + 3 * t}, {12, 11 + 3 * t}}}, amber),
           sign(c, Polygon{{{4, 14}, {6, 14}, {6, 19}, {18, 19}, {18, 14}, {20, 14}, {20, 21}, {4, 21}}}, white);
     }},
    {"cursorunload", 4,
     [](Canvas& c, float t) {
       sign(c, Polygon{{{7, 11 - 3 * t}, {17, 11 - 3 * t}, {12, 4 - 3 * t}}}, amber),
           sign(c, Polygon{{{4, 14}, {6, 14}, {6, 19}, {18, 19}, {18, 14}, {20, 14}, {20, 21}, {4, 21}}}, white);
     }},
    {"cursormove", 4, [](Canvas& c, float t) { arrows(c, green, 4, 2.4f * std::abs(2 * t - 1)); }},
    {"cursorfindsite", 2,
     [](Canvas& c, float t) {
       brackets(c, white, t), sign(c, Box{9, 9, 15, 15}, amber);
     }},
    {"cursorred", 1,
     [](Canvas& c, float) {
       sign(c, Stroke{6, 6, 18, 18, 1.6f}, red), sign(c, Stroke{6, 18, 18, 6, 1.6f}, red);
     }},
    {"cursorgrn", 1,
     [](Canvas& c, float) {
       sign(c, Polygon{{{4, 12}, {7, 10}, {10, 14.5f}, {18, 4}, {21, 6}, {10.5f, 20}}}, green);
     }},
    {"cursorhourglass", 4,
     [](Canvas& c, float t) {
       // The sand is painted without a rim inside the glass. From the first frame to the last the
       // heap's tip climbs from y = 19 to 14.5, while the upper surface sinks from 5 to 8 and
       // narrows with the funnel.
       sign(c, Polygon{{{6, 3}, {18, 3}, {13, 12}, {18, 21}, {6, 21}, {11, 12}}}, white),
           paint(c, Polygon{{{8, 20}, {16, 20}, {12, 19 - 6 * t}}}, amber),
           paint(c, Polygon{{{8 + 3 * t, 5 + 4 * t}, {16 - 3 * t, 5 + 4 * t}, {12, 12}}}, amber);
     }},
    {"pathicon", 1,
     [](Canvas& c, float) {
       sign(c, Disc{middle, middle, 3}, green);
     }},
};

GafSequence cursor_art(const Cursor& cursor) {
  std::vector<Sprite> frames;
  for (int f = 0; f < cursor.frames; ++f) {
    Canvas canvas(side, side);
    // Dividing by the number of frames keeps the phase below 1, so the last frame doesn't repeat
    // the first.
    cursor.draw(canvas, static_cast<float>(f) / static_cast<float>(cursor.frames));
    Sprite sprite = centred(to_palette(canvas, 0));
    // The arrow points with its tip, drawn at (1.5, 1.5), and so needs its drawing point there.
    // This must follow `centred`, or its result would replace these values.
    if (std::string_view(cursor.name) == "cursornormal") sprite.origin_x = sprite.origin_y = 1;
    frames.push_back(std::move(sprite));
  }
  return sequence(cursor.name, std::move(frames), 4);
}

// Fog between four corners, of which `mask` says which are covered. Tiles of all variants meet at their edges.
Sprite fog_tile(int mask, std::uint32_t seed) {
  constexpr int width = 32;
  constexpr std::uint8_t cover = 16;
  Sprite out{width, width, 0, 0, Bytes(width * width)};
  for (int y = 0; y < width; ++y)
    for (int x = 0; x < width; ++x) {
      const float u = (static_cast<float>(x) + 0.5f) / width, v = (static_cast<float>(y) + 0.5f) / width;
      // Each covered corner adds its bilinear weight; bits 1, 2, 4 and 8 stand for top left, top
      // right, bottom left and bottom right. For mask 3 the sum is 1 - v: dense along the top and
      // fading downwards.
      float dense = 0;
      if (mask & 1) dense += (1 - u) * (1 - v);
      if (mask & 2) dense += u * (1 - v);
      if (mask & 4) dense += (1 - u) * v;
      if (mask & 8) dense += u * v;
      // This is 1 in the middle of the tile and falls to almost 0 at its edges. The noise differs
      // with each seed, and fading it out here is what lets neighbouring tiles meet.
      const float inner = 16 * u * (1 - u) * v * (1 - v);
      dense += 0.5f * inner * (clouds(u * 3, v * 3, 2, seed) - 0.5f);
      // Towards the light it thins out pixel by pixel.
      if (dense > 0.25f + 0.5f * hash(x, y, 5)) out.pixels[static_cast<std::size_t>(y * width + x)] = cover;
    }
  return out;
}

}  // namespace

void add_cursors(Game& game) {
  std::vector<GafSequence> out;
  for (const Cursor& cursor : cursors) out.push_back(cursor_art(cursor));
  game.sprites("anims/cursors.gaf", out);

  std::vector<GafSequence> fog;
  for (const char* kind : {"Black", "Gray"})
    for (std::uint32_t variant = 1; variant <= 4; ++variant) {
      std::vector<Sprite> tiles;
      // Masks 0 and 15, no corner and all corners, get no tile, so mask m is frame m - 1. Steps of
      // 16 keep the seeds of the variants apart: 17 to 30 for the first, 33 to 46 for the second.
      for (int mask = 1; mask < 15; ++mask)
        tiles.push_back(fog_tile(mask, variant * 16 + static_cast<std::uint32_t>(mask)));
      fog.push_back(sequence(kind + std::to_string(variant), std::move(tiles), 1));
    }
  game.sprites("anims/fog.gaf", fog);

  // It covers the bottom bar: a sign of speech, and a trough for the field of guis/talk.gui.
  Canvas talk = panel(511, 32), bubble(20, 20);
  sign(bubble, Polygon{{{2, 4}, {18, 4}, {18, 13}, {9, 13}, {5, 17}, {5, 13}, {2, 13}}}, white);
  for (const float y : {6.5f, 9.5f}) paint(bubble, Box{5, y, 15, y + 1}, rgb(ink));
  // The sign takes x from 4 to 24 and the trough from 26 to 504, so they stay apart and inside the
  // bar's 511.
  talk.lay(bubble, 4, 6), talk.lay(trough(478, 22), 26, 5);
  game.sprites("anims/talk.gaf", {sequence("CONSOLE", {to_palette(talk, 0.01f)}, 1)});
}

}  // namespace fixture
