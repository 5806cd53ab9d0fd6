// Analysis: a timeline made ready to be asked who lived where, where they fought, and what its great moments were.
#pragma once

#include "director/planning/camera/stage.h"

namespace zq::media::director::planning {

constexpr i32 hot_cell = 512;  // world units a side
constexpr i32 no_life = -1;

// One unit from its creation to its death. A slot that is used again has another.
struct Life {
  u16 unit = 0, type = 0;
  u8 side = nobody;
  bool commander = false, mobile = false, armed = false, builder = false, factory = false;
  u32 start_tick = 0, end_tick = never;
  Point first_point, last_point;
  i64 metal_cost = 1, max_damage = 1;
  i64 reach = 0;                           // within which what is begun counts as its work
  u32 first_sample = 0, sample_count = 0;  // in `Analysis::life_samples`
};

// What is asked of a sample again and again, lying beside the others of its life.
struct LifeSample {
  u32 tick = 0;
  Point point;
  u8 flags = 0;
};

struct EventLives {
  i32 unit_life = no_life, other_life = no_life;
};

struct Creation {
  u32 tick = 0, life = 0;
  Point point;
};

// A unit that a factory has finished.
struct Production {
  u32 tick = 0, factory_life = 0, unit_life = 0;
  u32 ordinal = 0;  // how many that factory has made before
  Point point;
};

struct LongRangeFire {
  u32 fired_tick = 0, impact_tick = 0;
  Point from, to;
  u16 unit = 0;
  u8 weapon = 0;
  bool special = false;  // stockpiled, or launched straight up
  i64 weight = 0;
};

struct HotCell {
  i32 column = 0, row = 0;
};

// Damage, a death or a blast.
struct HotEvent {
  u32 tick = 0;
  HotCell cell;
  i64 weight = 0;
  Point point;
  i32 life = no_life, other_life = no_life;  // victim and attacker
  i32 long_range = -1;                       // in `Analysis::long_range_fires`
};

enum class MomentKind : u8 { launch, impact, blast, commander_death };  // the later, the greater

struct Moment {
  u32 tick = 0;
  MomentKind kind = MomentKind::launch;
  Point point;
  i64 weight = 0;
  i32 long_range = -1;
};

template <class T>
using ByPlayer = std::array<T, most_players>;

// Points into its timeline, which must outlive it. All its lists are in the order of time.
struct Analysis {
  const Timeline* timeline = nullptr;
  Stage stage;
  u32 first_tick = 0, end_tick = 0;

  std::vector<u8> sides;  // the players who take part, ascending
  ByPlayer<u8> team{};    // the first of a player's allies; `nobody` for who doesn't play
  ByPlayer<Point> start_point{};
  bool plays(u8 player) const { return player < most_players && team[player] != nobody; }

  std::vector<const TimelineUnitType*> unit_types;  // by their numbers; may be null
  std::array<const TimelineWeapon*, 256> weapons{};

  std::vector<u32> event_order, sample_order;  // places in the timeline's lists
  std::vector<Life> lives;
  std::vector<EventLives> event_lives;   // for each of the timeline's events
  std::vector<i32> sample_life;          // and samples
  std::vector<LifeSample> life_samples;  // grouped by life
  ByPlayer<std::vector<Creation>> creations;
  ByPlayer<std::vector<u32>> commanders, structures, builders;  // lives; builders move and are no commanders
  std::vector<Production> productions;

  u32 first_fight_tick = never;
  u32 ending_tick = never;  // of the commander's death that decides
  Point ending_point;
  i64 ending_weight = 0;
  std::vector<LongRangeFire> long_range_fires;  // by impact
  std::vector<HotEvent> hot_events;
  std::vector<Moment> moments;
  i32 hot_columns = 1, hot_rows = 1;

  i64 water_columns = 0, water_rows = 0;  // 0: not known
  std::vector<i64> water_sums;            // of all cells above and to the left; one column and one row more
};

Analysis analyse(const Timeline&, const PlannerSettings&);

bool enemies(const Analysis&, u8 a, u8 b);
u8 side_of(const Analysis&, Point);  // the team that starts nearest

}  // namespace zq::media::director::planning
