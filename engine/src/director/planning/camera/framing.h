// Framing: views that show given points, lie on the map, and have as little water in them as may be.
#pragma once

#include "director/planning/analysis.h"

namespace zq::media::director::planning {

constexpr i64 safe_area = 60;   // percent of a view, about its middle, in which a subject belongs
constexpr i64 open_water = 50;  // percent; above it a place is at sea
constexpr i64 close_height = 540;

struct PlannedView {
  i64 x2 = 0, y2 = 0;  // its middle, doubled, so that halves are exact
  i64 height = smallest_view_height;
  bool operator==(const PlannedView&) const = default;
  Point centre() const { return point_at(floor_div(x2, 2), floor_div(y2, 2)); }
};

struct Framing {
  PlannedView view;
  std::vector<Point> points;  // that it was made for
};

struct WeightedPoint {
  Point point;
  i64 weight = 0;
};

using Points = std::span<const Point>;

PlannedView clamp_planned(const Stage&, PlannedView);
PlannedView widened(const Stage&, PlannedView, i64 percent);  // of its height
PlannedView whole_map(const Stage&);
PlannedView limit_zoom(const Stage&, const PlannedView& from, const PlannedView& to, u32 ticks);
formats::zqscript::CameraState camera_of(const PlannedView&);

Point middle_of_points(Points);           // of their box; at least one
i64 framed_height(const Stage&, Points);  // at which they fill the safe area
std::optional<PlannedView> frame_points(const Stage&, Points, i64 min_height, i64 max_height, i64 percent = safe_area);

bool within_part(const Stage&, const PlannedView&, Point, i64 percent = safe_area);
bool all_within_part(const Stage&, const PlannedView&, Points, i64 percent = safe_area);
bool near_enough_to_pan(const Stage&, const PlannedView& from, const PlannedView& to);
i64 overlap_percent(const Stage&, const PlannedView&, const PlannedView&);  // of what both cover together

i64 water_percent(const Analysis&, const PlannedView&);
i64 water_at(const Analysis&, Point);
// Moved off the water as far as the points stay in its middle `percent`.
PlannedView settle_on_land(const Analysis&, Points, const PlannedView&, i64 percent);
// Also closer, where that helps.
std::optional<Framing> frame_on_land(const Analysis&, std::vector<Point> points, i64 min_height, i64 max_height,
                                     i64 percent = safe_area);

// Points that a view of a given height can show together.
class PointGroup {
 public:
  PointGroup(const Stage& stage, i64 max_height) : stage_(stage), max_height_(max_height) {}
  void add_if_it_fits(Point point);  // the first always does
  // As many as fit, from those nearest to their centre of weight outwards.
  void gather_around_weight(std::vector<WeightedPoint> candidates);

  std::vector<Point> points;

 private:
  const Stage& stage_;
  i64 max_height_;
  Point least_, most_;
};

}  // namespace zq::media::director::planning
