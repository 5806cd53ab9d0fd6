/*
 * Turns points into views and judges views against each other, the map and its water. A box about
 * the points gives the height they need, and `clamp_planned` then brings the view within the
 * stage's limits; the functions here that build a view end with it. Middles are doubled
 * throughout, so a view's full width serves as its half width in those units. Water is read from a
 * table of sums, which makes trying many views cheap. `PointGroup` chooses beforehand which points
 * can share a view.
 */
#include "director/planning/camera/framing.h"

#include <cstdlib>

#include "base/measures.h"

namespace zq::media::director::planning {
namespace {

struct Box {
  Point least, most;
  Box with(Point p) const {
    return {{std::min(least.x, p.x), std::min(least.y, p.y)}, {std::max(most.x, p.x), std::max(most.y, p.y)}};
  }
};

Box box_of(Points points) {
  Box box{points.front(), points.front()};
  for (const Point point : points) box = box.with(point);
  return box;
}

i64 height_for(const Stage& stage, Box box, i64 percent) {
  const i64 across = i64{box.most.x} - box.least.x, down = i64{box.most.y} - box.least.y;
  // The greater of what the box's height and width ask for, rounded up. A box of 960 by 300 at 60
  // percent of a 1920 by 1080 picture needs 500 for its height but 900 for its width, so 900.
  return std::max(ceil_div(down * 100, percent),
                  ceil_div(across * stage.output_height * 100, percent * stage.output_width));
}

i64 even(i64 value) { return value & ~i64{1}; }

// On a whole world unit where there is room for that.
i64 centre_on_map(i64 doubled, i64 extent, i64 map) {
  // A view of 400 on a map of 1000 may have its doubled middle from 400 to 1600. An odd value is
  // then moved by one, inwards at the ends, unless the range has no room.
  const i64 last = 2 * map - extent, centre = std::min(last, std::max(extent, doubled));
  if (centre % 2 == 0) return centre;
  return centre > extent ? centre - 1 : centre < last ? centre + 1 : centre;
}

i64 water_of_cells(const Analysis& a, i64 left, i64 top, i64 right, i64 bottom) {
  // Each row of the table has one entry more than there are columns. The corners passed in are
  // inclusive, hence the + 1 at the far ones; the sum above and to the left is subtracted twice
  // and so added back.
  const auto sum = [&](i64 row, i64 column) { return a.water_sums[row * (a.water_columns + 1) + column]; };
  return (sum(bottom + 1, right + 1) - sum(top, right + 1) - sum(bottom + 1, left) + sum(top, left)) /
         ((right + 1 - left) * (bottom + 1 - top));
}

}  // namespace

PlannedView clamp_planned(const Stage& stage, PlannedView view) {
  const i64 height = std::clamp<i64>(view.height, smallest_view_height, stage.tallest);
  // Compared by multiplying, so no rounding enters. Where the view is as wide as the map, its
  // doubled middle is simply the map's width.
  const bool narrower = height * stage.output_width < stage.output_height * stage.map_width;
  const i64 width = ceil_div(height * stage.output_width, stage.output_height);
  return {narrower ? centre_on_map(view.x2, width, stage.map_width) : stage.map_width,
          height < stage.map_height ? centre_on_map(view.y2, height, stage.map_height) : stage.map_height, height};
}

PlannedView widened(const Stage& stage, PlannedView view, i64 percent) {
  return clamp_planned(stage, {view.x2, view.y2, view.height * percent / 100});
}

PlannedView whole_map(const Stage& stage) {
  PlannedView view = clamp_planned(stage, {stage.map_width, stage.map_height, stage.tallest});
  // A view over the full height keeps the exact middle, even on a half; a shorter one can go to a
  // whole unit.
  view.y2 = stage.tallest < stage.map_height ? even(stage.map_height) : stage.map_height;
  return view;
}

PlannedView limit_zoom(const Stage& stage, const PlannedView& from, const PlannedView& to, u32 ticks) {
  constexpr i64 percent_a_second = 50;
  const i64 factor = 100 + ticks * percent_a_second / ticks_a_second;
  // After two seconds the factor is 200, so a height of 1000 may become 500 to 2000. The middle is
  // not limited.
  const i64 low = ceil_div(from.height * 100, factor), high = std::max(factor * from.height / 100, low);
  return clamp_planned(stage, {to.x2, to.y2, std::clamp(to.height, low, high)});
}

formats::zqscript::CameraState camera_of(const PlannedView& view) {
  using formats::zqscript::Decimal;
  // A doubled 7 becomes 35 with one decimal place, 3.5, without floating point.
  const auto half = [](i64 doubled) { return doubled % 2 ? Decimal{doubled * 5, 1} : Decimal{doubled / 2}; };
  return {half(view.x2), {view.height}, half(view.y2), {}};
}

Point middle_of_points(Points points) {
  const Box box = box_of(points);
  return point_at(floor_div(i64{box.least.x} + box.most.x, 2), floor_div(i64{box.least.y} + box.most.y, 2));
}

i64 framed_height(const Stage& stage, Points points) {
  return points.empty() ? 0 : height_for(stage, box_of(points), safe_area);
}

std::optional<PlannedView> frame_points(const Stage& stage, Points points, i64 min_height, i64 max_height,
                                        i64 percent) {
  if (points.empty()) return {};
  // At least 1, since the height is divided by it.
  const i64 needed = height_for(stage, box_of(points), std::clamp<i64>(percent, 1, 100));
  const Point middle = middle_of_points(points);
  // The lower limit wins over the upper one. Where the upper one cuts the needed height, points
  // may lie outside the wanted part.
  return clamp_planned(stage,
                       {2 * i64{middle.x}, 2 * i64{middle.y}, std::max(min_height, std::min(needed, max_height))});
}

bool within_part(const Stage& stage, const PlannedView& view, Point point, i64 percent) {
  // Both sides are in doubled units: in a view 1000 wide, 60 percent allows 600, which is 300
  // world units either way.
  return std::abs(2 * i64{point.x} - view.x2) * 100 <= percent * view_width(stage, view.height) &&
         std::abs(2 * i64{point.y} - view.y2) * 100 <= percent * view.height;
}

bool all_within_part(const Stage& stage, const PlannedView& view, Points points, i64 percent) {
  return std::ranges::all_of(points, [&](Point point) { return within_part(stage, view, point, percent); });
}

bool near_enough_to_pan(const Stage& stage, const PlannedView& from, const PlannedView& to) {
  constexpr i64 farthest = 150;  // percent of the view's width, in doubled units
  // Since the middles are doubled, the limit is three quarters of the width: 750 world units for a
  // view 1000 wide.
  const i64 reach = farthest * view_width(stage, from.height), dx = to.x2 - from.x2, dy = to.y2 - from.y2;
  return reach * reach >= (dx * dx + dy * dy) * 100 * 100 &&
         std::max(from.height, to.height) <= 2 * std::min(from.height, to.height);
}

i64 overlap_percent(const Stage& stage, const PlannedView& a, const PlannedView& b) {
  const auto shared = [](i64 p, i64 p_half, i64 q, i64 q_half) {
    return std::max<i64>(std::min(p + p_half, q + q_half) - std::max(p - p_half, q - q_half), 0);
  };
  const i64 a_width = view_width(stage, a.height), b_width = view_width(stage, b.height);
  // Each side is doubled, so this is four times the shared area, and the sum of areas below is
  // multiplied to match. Equal views give 100; one moved by half its width gives 33.
  const i64 both = shared(a.x2, a_width, b.x2, b_width) * shared(a.y2, a.height, b.y2, b.height);
  return both ? both * 100 / (4 * (a_width * a.height + b_width * b.height) - both) : 0;
}

i64 water_percent(const Analysis& a, const PlannedView& view) {
  if (a.water_sums.empty()) return 0;
  const auto cell = [](i64 doubled, i64 cells) {
    return std::clamp<i64>(floor_div(doubled, 2 * water_cell), 0, cells - 1);
  };
  const i64 width = std::max<i64>(view_width(a.stage, view.height), 1);
  // The far edges are drawn in by one, so that a view ending on a cell's border doesn't count the
  // next cell. Cells it partly covers count in full.
  return water_of_cells(a, cell(view.x2 - width, a.water_columns), cell(view.y2 - view.height, a.water_rows),
                        cell(view.x2 + width - 1, a.water_columns), cell(view.y2 + view.height - 1, a.water_rows));
}

i64 water_at(const Analysis& a, Point point) {
  const i64 column = floor_div(point.x, water_cell), row = floor_div(point.y, water_cell);
  if (column < 0 || row < 0 || column >= a.water_columns || row >= a.water_rows) return 0;
  return water_of_cells(a, column, row, column, row);
}

PlannedView settle_on_land(const Analysis& a, Points points, const PlannedView& view, i64 percent) {
  constexpr i64 steps = 4;
  if (points.empty() || a.water_sums.empty()) return view;
  const i64 part = std::clamp<i64>(percent, 0, safe_area);
  const i64 across = view_width(a.stage, view.height) * part / 100, down = view.height * part / 100;
  const Box box = box_of(points);
  // The doubled middles that keep the box inside the part. For a view 1000 wide, 60 percent and
  // points from x 100 to 300, they run from 0 to 800, tried in steps of 200. A negative span means
  // that the box doesn't fit.
  const i64 low_x = 2 * i64{box.most.x} - across, span_x = 2 * i64{box.least.x} + across - low_x;
  const i64 low_y = 2 * i64{box.most.y} - down, span_y = 2 * i64{box.least.y} + down - low_y;
  if (span_x < 0 || span_y < 0) return view;

  const auto cost = [&](const PlannedView& v) {
    // Water decides first; among equals the view that moved least wins.
    return std::pair{water_percent(a, v), std::abs(v.x2 - view.x2) + std::abs(v.y2 - view.y2)};
  };
  PlannedView best = view;
  for (i64 row = 0; row <= steps; ++row) {
    for (i64 column = 0; column <= steps; ++column) {
      const PlannedView wanted{even(low_x + column * span_x / steps), even(low_y + row * span_y / steps), view.height};
      const PlannedView kept = clamp_planned(a.stage, wanted);
      // Clamping may have pushed the points out of the part. Two corners of the box are enough to
      // tell, as each axis is tested alone.
      if (kept != wanted && !all_within_part(a.stage, kept, std::array{box.least, box.most}, part)) continue;
      if (cost(kept) < cost(best)) best = kept;
    }
  }
  return best;
}

std::optional<Framing> frame_on_land(const Analysis& a, std::vector<Point> points, i64 min_height, i64 max_height,
                                     i64 percent) {
  constexpr i64 dry_enough = 30, closer = 85;  // percent
  // Framed for the safe area; `percent` only limits how far the view may then slide.
  const auto view = frame_points(a.stage, points, min_height, max_height);
  if (!view) return {};
  PlannedView best = settle_on_land(a, points, *view, percent);
  const i64 lowest = std::max(close_height, framed_height(a.stage, points));
  // From 1000 the heights tried are 850, 722 and 613; the next, 521, is below `close_height`. It
  // ends sooner once the best is dry enough or the points would outgrow the safe area.
  for (i64 height = view->height * closer / 100; water_percent(a, best) > dry_enough && height >= lowest;
       height = height * closer / 100) {
    const PlannedView lower = settle_on_land(a, points, clamp_planned(a.stage, {view->x2, view->y2, height}), percent);
    if (water_percent(a, lower) < water_percent(a, best)) best = lower;
  }
  return Framing{best, std::move(points)};
}

void PointGroup::add_if_it_fits(Point point) {
  const Box box = points.empty() ? Box{point, point} : Box{least_, most_}.with(point);
  // A refused point leaves the box as it was, so a later one may still fit. The box follows only
  // points added here.
  if (!points.empty() && height_for(stage_, box, safe_area) > max_height_) return;
  least_ = box.least;
  most_ = box.most;
  points.push_back(point);
}

void PointGroup::gather_around_weight(std::vector<WeightedPoint> candidates) {
  if (candidates.empty()) return;
  // Without this the total would be zero and the centre a division by it.
  const bool weightless = std::ranges::none_of(candidates, [](const WeightedPoint& p) { return p.weight > 0; });
  i64 x = 0, y = 0, total = 0;
  for (const auto& [point, given] : candidates) {
    const i64 weight = weightless ? 1 : std::max<i64>(given, 0);
    x += point.x * weight;
    y += point.y * weight;
    total += weight;
  }
  const Point centre = point_at(floor_div(x, total), floor_div(y, total));
  // From here the weight holds the squared distance to the centre, which is why the list is taken
  // by value.
  for (WeightedPoint& candidate : candidates) candidate.weight = distance_squared(candidate.point, centre);
  std::ranges::sort(candidates, {}, [](const WeightedPoint& p) { return std::pair{p.weight, p.point}; });
  for (const WeightedPoint& candidate : candidates) add_if_it_fits(candidate.point);
}

}  // namespace zq::media::director::planning
