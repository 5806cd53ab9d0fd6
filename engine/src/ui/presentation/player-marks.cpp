/*
 * Supplies the colour, side name and emblem by which players are told apart. An emblem is a table
 * of strokes in relative sizes, which draw_stroke blends pixel by pixel with soft edges.
 * draw_player_mark combines a ground, the emblem and small squares, all derived from one number.
 */
#include "ui/presentation/player-marks.h"

#include <algorithm>
#include <cmath>

namespace zq::ui::frontend_renderer {
namespace {

// From one point to another, in sizes of the emblem from its middle; y goes down.
struct Stroke {
  f64 from_x, from_y, to_x, to_y;
};
// No point is further than 0.36 from the middle, which leaves room for the stroke's width inside
// the rect.
constexpr Stroke chevrons[] = {{-0.34, -0.18, 0, -0.36}, {0, -0.36, 0.34, -0.18}, {-0.26, 0.06, 0, -0.08},
                               {0, -0.08, 0.26, 0.06},   {0, 0.12, 0, 0.36},      {-0.14, 0.36, 0.14, 0.36}},
                 diamond[] = {{-0.32, 0, 0, -0.32}, {0, -0.32, 0.32, 0},        {0.32, 0, 0, 0.32},
                              {0, 0.32, -0.32, 0},  {-0.12, -0.12, 0.12, 0.12}, {-0.12, 0.12, 0.12, -0.12}};

void draw_stroke(Surface& surface, const SourceRect& rect, const Stroke& stroke, const Colour& colour) {
  // The shorter side sets the scale, so an emblem in an oblong rect is centred, not stretched.
  const f64 size = std::min(rect.width, rect.height), middle_x = rect.x + rect.width / 2.0,
            middle_y = rect.y + rect.height / 2.0;
  const f64 x0 = middle_x + size * stroke.from_x, y0 = middle_y + size * stroke.from_y;
  const f64 dx = size * (stroke.to_x - stroke.from_x), dy = size * (stroke.to_y - stroke.from_y);
  // Half a pixel is added for the soft edge, and 0.8 keeps small emblems visible. At size 40 this
  // is 1.8 + 0.5 = 2.3: full colour up to 1.3 pixels from the line, none from 2.3. `length` is the
  // squared length, as the projection below needs it.
  const f64 half_width = std::max(0.045 * size, 0.8) + 0.5, length = dx * dx + dy * dy;
  const SourceRect area = intersection(rect, {0, 0, static_cast<i32>(surface.width), static_cast<i32>(surface.height)});
  for (i32 y = area.y; y < area.y + area.height; ++y) {
    for (i32 x = area.x; x < area.x + area.width; ++x) {
      const f64 px = x + 0.5 - x0, py = y + 0.5 - y0;
      // The nearest point on the stroke, from 0 at its start to 1 at its end. Clamping rounds the
      // ends, and the test avoids dividing by zero.
      const f64 along = length > 0 ? std::clamp((px * dx + py * dy) / length, 0.0, 1.0) : 0;
      const f64 coverage = std::clamp(half_width - std::hypot(px - along * dx, py - along * dy), 0.0, 1.0);
      blend_source_rect(surface, {}, {x, y, 1, 1}, colour, static_cast<u32>(coverage * 256));
    }
  }
}

}  // namespace

const char* presentation_side_name(std::size_t side) { return side ? "Dominion" : "Coalition"; }

Colour presentation_player_color(u32 player) {
  constexpr Colour colours[] = {{51, 153, 255}, {255, 51, 51},   {51, 204, 51},  {255, 230, 51},  {153, 51, 204},
                                {51, 230, 230}, {255, 102, 204}, {255, 153, 51}, {240, 240, 240}, {20, 20, 20}};
  // Repeats after ten colours: player 10 looks like player 0.
  return colours[player % std::size(colours)];
}

void draw_faction_mark(Surface& surface, const SourceRect& rect, u32 side, const Colour& colour) {
  if (rect.empty()) return;
  for (const Stroke& stroke : side ? diamond : chevrons) draw_stroke(surface, rect, stroke, colour);
}

void draw_player_mark(Surface& surface, const SourceRect& rect, u32 number) {
  if (rect.empty()) return;
  const Colour colour = presentation_player_color(number);
  // Goes by the second component, which is below 40 only for the last colour.
  const Colour ground = colour[1] < 40 ? Colour{118, 138, 149} : Colour{10, 21, 29};  // black needs a light one
  fill_source_rect(surface, {}, rect, ground);
  draw_faction_mark(surface, rect, number & 1, colour);
  const i32 square = std::max(std::min(rect.width, rect.height) / 10, 1);
  // One square per set bit, the lowest on the left. Players 0 and 10 share colour and chevrons,
  // but 10 shows the second and fourth squares and 0 shows none.
  for (i32 bit = 0; bit < 4; ++bit) {
    if (!(number >> bit & 1)) continue;
    fill_source_rect(surface, {}, {rect.x + square * (bit + 1), rect.y + rect.height - 2 * square, square, square},
                     colour);
  }
}

}  // namespace zq::ui::frontend_renderer
