// Subjects: what a film can show at a tick, and what each is worth. Scores are roughly in metal.
#pragma once

#include "director/planning/camera/framing.h"

namespace zq::media::director::planning {

enum class SubjectKind : u8 { hot, army, barrage, commander, factory, builder, base, moment, overview, ending };

struct SubjectKey {
  SubjectKind kind = SubjectKind::overview;
  i32 first = 0;   // a player; a hot spot's column; a moment's place in the analysis
  i32 second = 0;  // a factory's or builder's life; a hot spot's row
  auto operator<=>(const SubjectKey&) const = default;

  bool action() const { return kind <= SubjectKind::barrage; }
  HotCell cell() const { return {first, second}; }
};

constexpr i64 idle_commander_score = 1000, idle_base_score = 800, overview_score = 700;
constexpr u32 fight_lead = 90;  // ticks by which the camera comes before the fighting

std::string key_text(const Analysis&, const SubjectKey&);
i64 subject_score(const Analysis&, const SubjectKey&, u32 tick);

struct SideSubject {
  SubjectKey key;
  i64 score = 0;
};
// The player's commander and base, and its busiest factory and builder, as far as there are such.
std::vector<SideSubject> side_subjects(const Analysis&, u8 player, u32 tick);

// Two long-range impacts or more in the next ten seconds.
struct Barrage {
  i64 score = 0;
  std::vector<Point> points;  // both ends of each
};
std::optional<Barrage> find_barrage(const Analysis&, u32 tick);

// A cell and its eight neighbours, with the fighting that is about to happen there.
struct HotSpot {
  HotCell cell;
  i64 score = 0;
  u32 tick = 0;  // at which it begins
};
struct HotSpots {
  std::optional<HotSpot> best, elsewhere;  // the second has no cell in common with the current one
};
HotSpots find_hot_spots(const Analysis&, u32 tick, std::optional<HotCell> current, std::vector<i64>& scratch);
std::span<const HotEvent> coming_fight(const Analysis&, u32 tick);
bool neighbours(HotCell a, HotCell b);
bool neighbourhoods_overlap(HotCell a, HotCell b);
i64 damage_between(const Analysis&, u32 first, u32 last);

// What subjects are made of.
std::vector<WeightedPoint> recent_buildings(const Analysis&, u8 player, u32 tick);  // none unless they make a base
std::vector<Creation> begun_within_reach(const Analysis&, u8 player, u32 life, u32 tick, u32 first, u32 end);
const Production* next_production(const Analysis&, u32 factory, u32 tick);  // or one of the last seconds

}  // namespace zq::media::director::planning
