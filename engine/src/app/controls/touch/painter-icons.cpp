/*
 * Turns an icon's name into a few strokes, arcs and dots. draw_icon() fits a square into the given
 * area and sets up a Pen with its corner and scale; draw() then picks the strokes, and the Pen
 * turns each grid coordinate into a place for the Painter. The Pen's methods return the Pen
 * itself, so that an icon reads as one chain, painted in the order written.
 */
#include "app/controls/touch/painter-icons.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace zq::app::touch_paint {
namespace {

constexpr f32 pi = std::numbers::pi_v<f32>;

// Draws on the grid of 24 by 24 on which the icons were designed. Angles are in half turns.
struct Pen {
  Painter& painter;
  Spot corner;
  f32 scale;
  Rgba colour;

  // Two units of the grid, but no thinner than 1.2. The floor takes hold below a scale of 0.6,
  // which is a side of 14.4.
  f32 width() const { return std::max(1.2f, 2 * scale); }
  Spot at(Spot p) const { return {corner.x + p.x * scale, corner.y + p.y * scale}; }
  const Pen& line(std::initializer_list<Spot> points) const {
    // Starts at the second point and looks back, so the list needs at least one; a single point
    // draws nothing.
    for (const Spot* p = points.begin() + 1; p != points.end(); ++p) {
      painter.stroke_line(at(p[-1]), at(*p), width(), colour);
    }
    return *this;
  }
  const Pen& loop(std::initializer_list<Spot> points) const {
    // Adds the stroke from the last point back to the first, so callers don't repeat the first
    // one.
    return line(points).line({points.end()[-1], *points.begin()});
  }
  const Pen& square(f32 x, f32 y, f32 side) const {
    return loop({{x, y}, {x + side, y}, {x + side, y + side}, {x, y + side}});
  }
  const Pen& ring(Spot centre, f32 radius) const {
    painter.outline_circle(at(centre), radius * scale, width(), colour);
    return *this;
  }
  const Pen& arc(Spot centre, f32 radius, f32 direction, f32 half_angle) const {
    // The Painter takes radians, hence the factor of pi: a direction of 0.25 becomes pi / 4.
    painter.stroke_arc(at(centre), radius * scale, direction * pi, half_angle * pi, width(), colour);
    return *this;
  }
  const Pen& dot(Spot centre, f32 radius) const {
    painter.fill_circle(at(centre), radius * scale, colour);
    return *this;
  }
  const Pen& bar(f32 x) const {
    // Spans 4 units across and 16 down from y = 4. The pause icon's bars at 6 and 14 cover 6 to 10
    // and 14 to 18, evenly about the middle at 12.
    painter.fill_rounded_rect({at({x, 4}).x, at({x, 4}).y, 4 * scale, 16 * scale}, scale, colour);
    return *this;
  }
  // The short stroke inside the ring is a minus; zoom_in lays an upright one over it to make a
  // plus.
  const Pen& lens() const { return ring({10, 10}, 6.5).line({{15, 15}, {20.5, 20.5}}).line({{7, 10}, {13, 10}}); }
  const Pen& tray() const { return line({{4, 14}, {4, 20}, {20, 20}, {20, 14}}); }
  const Pen& dashes() const {
    // Dashes of 3.5 start at 4, 10 and 16. The bottom and left sides are shifted by 0.5, so that
    // their last dash ends at 20, in the corner, and the box looks the same after a half turn.
    for (const f32 from : {4.0f, 10.0f, 16.0f}) {
      line({{from, 4}, {from + 3.5f, 4}}).line({{20, from}, {20, from + 3.5f}});
      line({{from + 0.5f, 20}, {from + 4, 20}}).line({{4, from + 0.5f}, {4, from + 4}});
    }
    return *this;
  }
  const Pen& star() const {
    const auto point = [](i32 i) {
      // Even points are the tips at 9.5 and odd ones the notches at 4, each a tenth of a turn
      // further. The centre lies at 12.8 because a star reaches further up than down: its top
      // comes to 3.3 and its feet to about 20.5, nearly even on the grid.
      const f32 radius = i % 2 ? 4 : 9.5f, angle = static_cast<f32>(i) * pi / 5;
      return Spot{12 + radius * std::sin(angle), 12.8f - radius * std::cos(angle)};
    };
    // Point 10 is a full turn and falls on point 0 again, which closes the outline.
    for (i32 i = 0; i < 10; ++i) line({point(i), point(i + 1)});
    return *this;
  }
};

// clang-format off
const Pen& draw(const Pen& p, Icon icon) {
  switch (icon) {
    case Icon::none: return p;
    case Icon::house: return p.loop({{12, 3.5}, {20.5, 12}, {16, 12}, {16, 20}, {8, 20}, {8, 12}, {3.5, 12}});
    case Icon::plus: return p.line({{12, 4}, {12, 20}}).line({{4, 12}, {20, 12}});
    case Icon::cross: return p.line({{5.5, 5.5}, {18.5, 18.5}}).line({{18.5, 5.5}, {5.5, 18.5}});
    case Icon::dashed_box: return p.dashes();
    case Icon::pause: return p.bar(6).bar(14);
    case Icon::gauge: return p.arc({12, 15}, 8.5, 0, 0.62f).line({{12, 15}, {16.5, 9}}).dot({12, 15}, 1.8f);
    case Icon::speech: return p.loop({{4, 5}, {20, 5}, {20, 16}, {11, 16}, {6.5, 20}, {7, 16}, {4, 16}});
    case Icon::crosshair:
      return p.ring({12, 12}, 6.5).line({{12, 2.5}, {12, 7}}).line({{12, 17}, {12, 21.5}})
              .line({{2.5, 12}, {7, 12}}).line({{17, 12}, {21.5, 12}}).dot({12, 12}, 1.6f);
    case Icon::eye: return p.arc({12, 20}, 12, 0, 0.27f).arc({12, 4}, 12, 1, 0.27f).dot({12, 12}, 3);
    case Icon::double_chevron: return p.line({{5, 5}, {11, 12}, {5, 19}}).line({{12, 5}, {18, 12}, {12, 19}});
    case Icon::info: return p.ring({12, 12}, 9).dot({12, 7.5}, 1.5).line({{12, 11}, {12, 17}});
    case Icon::menu: return p.line({{4, 6}, {20, 6}}).line({{4, 12}, {20, 12}}).line({{4, 18}, {20, 18}});
    case Icon::grid: return p.square(4, 4, 6.5).square(13.5, 4, 6.5).square(4, 13.5, 6.5).square(13.5, 13.5, 6.5);
    case Icon::zoom_out: return p.lens();
    case Icon::zoom_in: return p.lens().line({{10, 7}, {10, 13}});
    case Icon::arrow: return p.line({{4, 12}, {19, 12}}).line({{13, 6}, {19.5, 12}, {13, 18}});
    case Icon::two_arrows:
      return p.line({{4, 8.5}, {19, 8.5}}).line({{15, 4.5}, {19.5, 8.5}, {15, 12.5}})
              .line({{5, 15.5}, {20, 15.5}}).line({{9, 11.5}, {4.5, 15.5}, {9, 19.5}});
    case Icon::shield:
      return p.loop({{12, 3}, {19.5, 6}, {19, 13}, {15.5, 18}, {12, 21}, {8.5, 18}, {5, 13}, {4.5, 6}});
    case Icon::square: return p.square(5.5, 5.5, 13);
    case Icon::star: return p.star();
    case Icon::dots: return p.dot({5, 12}, 2.4f).dot({12, 12}, 2.4f).dot({19, 12}, 2.4f);
    case Icon::tray_in: return p.tray().line({{12, 3.5}, {12, 15}}).line({{7.5, 10.5}, {12, 15}, {16.5, 10.5}});
    case Icon::tray_out: return p.tray().line({{12, 4}, {12, 15.5}}).line({{7.5, 8.5}, {12, 4}, {16.5, 8.5}});
    case Icon::wrench: return p.line({{5, 19}, {13, 11}}).arc({15.5, 8.5}, 4.5, 1.25, 0.62f);
    case Icon::flag:
      return p.line({{6, 3.5}, {6, 21}}).line({{6, 4.5}, {18.5, 4.5}, {15, 8.5}, {18.5, 12.5}, {6, 12.5}});
    case Icon::warning: return p.loop({{12, 3.5}, {21.5, 20}, {2.5, 20}}).line({{12, 9}, {12, 14}}).dot({12, 17}, 1.4f);
    case Icon::chevron_left: return p.line({{15, 4.5}, {8, 12}, {15, 19.5}});
    case Icon::chevron_right: return p.line({{9, 4.5}, {16, 12}, {9, 19.5}});
    case Icon::chevron_down: return p.line({{5, 9}, {12, 16}, {19, 9}});
    case Icon::power: return p.arc({12, 13}, 7.5, 1, 0.78f).line({{12, 3}, {12, 12}});
    case Icon::four_arcs:
      // The arcs stand a quarter turn apart, which is 0.5 in these units. Each spans 0.16 to both
      // sides, 0.32 in all, so gaps of 0.18 remain.
      for (const f32 direction : {0.25f, 0.75f, 1.25f, 1.75f}) p.arc({12, 12}, 8, direction, 0.16f);
      return p.dot({12, 12}, 2.5);
  }
  return p;
}
// clang-format on

}  // namespace

void draw_icon(Painter& painter, Icon icon, const Area& area, Rgba colour) {
  const f32 side = std::min(area.width, area.height);
  // Written as a negation so that a side that is not a number is turned away as well.
  if (!(side > 0)) return;
  // An area of 60 by 40 gives a side of 40, a corner 10 to the right of the area's own and a scale
  // of 40 / 24. The Pen lives only for this statement, so the reference that draw() returns must
  // not be kept.
  draw({painter, {area.x + (area.width - side) / 2, area.y + (area.height - side) / 2}, side / 24, colour}, icon);
}

}  // namespace zq::app::touch_paint
