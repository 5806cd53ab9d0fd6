/*
 * Converts points and rectangles between the 640 pixels wide source picture and the canvas of a
 * match, in both directions. Going to the canvas, mapping_of first chooses one of three ways, by a
 * placed region, by the battlefield or by the scaled picture, and map_point then applies it. Going
 * back, a layout with regions or a placed one knows only its regions, while others undo the
 * scaling of column, bars and battlefield. The functions only read the layout.
 */
#include "ui/display-layout/layout-mapping.h"

#include <algorithm>
#include <cmath>

namespace zq::ui::display_layout {
namespace {

constexpr i32 column_width = 128, bar_height = 32, bottom_bar = 448, source_width = 640;

i32 nearest(f64 value) { return static_cast<i32>(std::lround(value)); }

// Rounds up for either sign, given a positive divisor: 7 / 2 gives 4, and -7 / 2 gives -3, as C++
// division already cuts towards zero.
i32 ceil_div(i64 n, i64 d) { return static_cast<i32>(n >= 0 ? (n + d - 1) / d : n / d); }

bool on_battlefield(i32 x, i32 y) { return x >= column_width && x < source_width && y >= bar_height && y < bottom_bar; }

// The column is drawn smaller than the rest.
bool column_apart(const MatchLayout& layout) { return layout.side_scale > 0 && layout.side_scale < layout.scale; }

// Rounds up because canvas_to_source rounds down, so that a source pixel finds its way back in a
// region that isn't shrunk. With 3 source pixels on 10 canvas pixels, pixel 1 goes to 4, and 4 * 3
// / 10 is 1 again; rounded down to 3, it would come back as 0.
Point through_region(const PlacedRegion& region, i32 x, i32 y) {
  const auto& [source, canvas, gadget, kind] = region;
  return {canvas.x + ceil_div(i64{x - source.x} * canvas.width, source.width),
          canvas.y + ceil_div(i64{y - source.y} * canvas.height, source.height)};
}

// Later regions cover earlier ones. `edge` 1 takes the right and lower edges in.
const PlacedRegion* find_region(const MatchLayout& layout, i32 x, i32 y, i32 edge) {
  for (std::size_t i = std::min<std::size_t>(layout.region_count, layout.regions.size()); i-- > 0;) {
    const Rect& r = layout.regions[i].source;
    if (r.width > 0 && r.height > 0 && x >= r.x && y >= r.y && x < r.x + r.width + edge && y < r.y + r.height + edge) {
      return &layout.regions[i];
    }
  }
  return nullptr;
}

Point through_battlefield(const MatchLayout& layout, i32 x, i32 y) {
  return {layout.side_width + nearest((x - column_width) * layout.scale),
          layout.top_bar_height + nearest((y - bar_height) * layout.scale)};
}

// Below row 448, right of the column, rows count from the canvas's lower end, so the bottom bar
// stays there whatever the height. With a canvas 1080 high, a bar of 64 and scale 2, row 460 lands
// at 1080 - 64 + 24 = 1040.
Point through_picture(const MatchLayout& layout, i32 x, i32 y) {
  const bool apart = column_apart(layout);
  if (x < column_width && apart) return {nearest(x * layout.side_scale), nearest(y * layout.side_scale)};
  Point point{apart ? layout.side_width + nearest((x - column_width) * layout.scale) : nearest(x * layout.scale),
              nearest(y * layout.scale)};
  if (x >= column_width && y >= bottom_bar) {
    point.y = layout.canvas_height - layout.bottom_bar_height + nearest((y - bottom_bar) * layout.scale);
  }
  return point;
}

enum class Way : u8 { region, battlefield, picture };
struct Mapping {
  Way way = Way::picture;
  const PlacedRegion* region = nullptr;
};

// The order matters: a region that truly contains the point wins, then the battlefield, and only
// then a region that it just touches at the right or lower edge. A region that ends at x 128 thus
// doesn't take the battlefield's first column.
Mapping mapping_of(const MatchLayout& layout, i32 x, i32 y) {
  if (layout.region_count > 0) {
    if (const PlacedRegion* region = find_region(layout, x, y, 0)) return {Way::region, region};
    if (on_battlefield(x, y)) return {Way::battlefield};
    if (const PlacedRegion* region = find_region(layout, x, y, 1)) return {Way::region, region};
  } else if (layout.placed && on_battlefield(x, y)) {
    return {Way::battlefield};
  }
  return {};
}

Point map_point(const MatchLayout& layout, const Mapping& mapping, i32 x, i32 y) {
  switch (mapping.way) {
    case Way::region:
      return through_region(*mapping.region, x, y);
    case Way::battlefield:
      return through_battlefield(layout, x, y);
    case Way::picture:
      break;
  }
  return through_picture(layout, x, y);
}

}  // namespace

Point source_to_canvas(const MatchLayout& layout, i32 x, i32 y) {
  return map_point(layout, mapping_of(layout, x, y), x, y);
}

Rect source_rect_to_canvas(const MatchLayout& layout, i32 x, i32 y, i32 width, i32 height) {
  // Chosen once, by the upper left corner, and used for both corners; otherwise a far corner in
  // another region would tear the rectangle apart.
  const Mapping mapping = mapping_of(layout, x, y);
  const Point corner = map_point(layout, mapping, x, y);
  if (mapping.way != Way::picture) {
    const Point end = map_point(layout, mapping, x + width, y + height);
    return {corner.x, corner.y, end.x - corner.x, end.y - corner.y};
  }
  const bool apart = column_apart(layout);
  const f64 scale = x < column_width && apart ? layout.side_scale : layout.scale;
  const i32 base = x >= column_width && apart ? x - column_width : x;
  // The size is the difference of two rounded ends, so neighbours meet without gap or overlap: at
  // scale 1.5, pixels 0 and 1 become 2 and 1 wide, 3 together.
  return {corner.x, corner.y, nearest((base + width) * scale) - nearest(base * scale),
          nearest((y + height) * scale) - nearest(y * scale)};
}

const PlacedRegion* region_at(const MatchLayout& layout, Point point) {
  for (std::size_t i = std::min<std::size_t>(layout.region_count, layout.regions.size()); i-- > 0;) {
    const Rect& r = layout.regions[i].canvas;
    if (point.x >= r.x && point.y >= r.y && point.x < r.x + r.width && point.y < r.y + r.height) {
      return &layout.regions[i];
    }
  }
  return nullptr;
}

// In a layout with regions, a point outside them answers a place far off the picture, which hits
// nothing there. The divisions can't meet a zero, because region_at finds only regions with a
// width and height above 0.
Point canvas_to_source(const MatchLayout& layout, i32 x, i32 y) {
  constexpr Point nowhere{-10'000, -10'000};
  if (layout.region_count > 0 || layout.placed) {
    const PlacedRegion* region = region_at(layout, {x, y});
    if (!region) return nowhere;
    const auto& [source, canvas, gadget, kind] = *region;
    return {source.x + static_cast<i32>(i64{x - canvas.x} * source.width / canvas.width),
            source.y + static_cast<i32>(i64{y - canvas.y} * source.height / canvas.height)};
  }
  const f64 scale = layout.scale > 0 ? layout.scale : 1;
  const bool apart = column_apart(layout);
  if (apart && x < layout.side_width) {
    return {static_cast<i32>(std::floor(x / layout.side_scale)), static_cast<i32>(std::floor(y / layout.side_scale))};
  }
  Point point{apart ? nearest((x - layout.side_width) / scale) + column_width : nearest(x / scale), nearest(y / scale)};
  const i32 bottom = layout.canvas_height - layout.bottom_bar_height;
  if (x >= layout.side_width && y >= bottom) {
    point.y = nearest((y - bottom) / scale) + bottom_bar;
  } else if (x >= layout.side_width && y >= layout.top_bar_height) {
    // A tall battlefield shows more than the source has rows for. Without the limit, its lower
    // part would count as the bottom bar: at scale 1.5, canvas row 1000 gives 667, which is held
    // at 447.
    point.y = std::min(point.y, bottom_bar - 1);
  }
  return point;
}

i32 bar_width(const MatchLayout& layout) {
  const i32 room = layout.canvas_width - layout.side_width;
  if (!(layout.scale > 0) || room <= 0) return 0;
  // Rounds up to whole source pixels: 1000 canvas pixels at scale 1.5 need 667 of them, which
  // gives 1001. The small subtraction keeps a rounding error from adding one more when the
  // division comes out even.
  return nearest(std::ceil(room / layout.scale - 1e-9) * layout.scale);
}

}  // namespace zq::ui::display_layout
