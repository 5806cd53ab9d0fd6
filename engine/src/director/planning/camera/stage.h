// Stage: the map's picture and the film's shape, and the arithmetic in which plans are made on them.
//
// It is all in whole numbers, so that a recording gets the same plan on every machine.
#pragma once

#include <algorithm>
#include <span>

#include "director/film/views.h"
#include "director/planning/timeline.h"

namespace zq::media::director {

struct PlannerSettings {
  std::string demo;  // how the script names the recording
  u32 width = 1920, height = 1080;
  formats::zqscript::Decimal framerate = formats::zqscript::default_framerate;
  formats::zqscript::Decimal tickrate = formats::zqscript::default_tickrate;
};

}  // namespace zq::media::director

namespace zq::media::director::planning {

constexpr u32 never = UINT32_MAX;  // a tick

// Ticks that would run past either end stay at it.
constexpr u32 later(u32 tick, u32 by) { return static_cast<u32>(std::min<u64>(u64{tick} + by, never - 1)); }
constexpr u32 earlier(u32 tick, u32 by) { return tick - std::min(tick, by); }

// Those of a list in the order of its ticks that lie from `first` to before `end`.
template <class Record, class Tick = u32 Record::*>
std::span<const Record> between(const std::vector<Record>& records, u32 first, u32 end, Tick tick = &Record::tick) {
  const auto from = std::ranges::lower_bound(records, first, {}, tick);
  return {from, std::ranges::lower_bound(from, records.end(), end, {}, tick)};
}

constexpr i64 floor_div(i64 a, i64 b) { return a / b - (a % b < 0); }  // b above 0
constexpr i64 ceil_div(i64 a, i64 b) { return a / b + (a % b > 0); }
u64 integer_sqrt(u64 n);

// Where something is drawn on the map's picture.
struct Point {
  i32 x = 0, y = 0;
  auto operator<=>(const Point&) const = default;
};
constexpr Point ground_of(WorldPoint place) { return {place.x, place.z - place.y / 2}; }
constexpr Point point_at(i64 x, i64 y) { return {static_cast<i32>(x), static_cast<i32>(y)}; }
i64 distance_squared(Point a, Point b);
i64 distance(Point a, Point b);
inline bool within(Point a, Point b, i64 reach) { return distance_squared(a, b) <= reach * reach; }

struct Stage {
  i64 output_width = 1, output_height = 1;  // pixels
  i64 map_width = 0, map_height = 0;
  i64 tallest = smallest_view_height;  // of views
};
Stage make_stage(const TimelineHeader&, const PlannerSettings&);
inline i64 view_width(const Stage& stage, i64 height) { return height * stage.output_width / stage.output_height; }

}  // namespace zq::media::director::planning
