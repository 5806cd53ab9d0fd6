/*
 * Plays each row of a table at a run of numbered places and holds the mean of its answers against
 * the row's floor. A place's number seeds its random draws, and from these the trial sets up a
 * Ground: a copy of the cached armies and rules with a synthetic map, which the trial may still
 * change. It then adds units, gives orders and steps the match through play, play_until or
 * fires_within. These refill every player's stores before each tick, so a trial that calls tick
 * directly goes without that.
 */
#include "proving-ground/ground.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "data/mods/mod-profile.h"
#include "data/mods/mod-resolver.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/sight/visibility-state.h"
#include "sim/small-game.h"

namespace zq::test {

namespace {

constexpr i32 ground_height = 80, hill_height = 140;  // world units
constexpr u32 map_plots = 64;
constexpr u32 short_run = 20, full_run = 200;  // places of each row

// Heights are kept plot by plot in rows. The ground lies at 80, so a sea level of 140 covers it by
// 60, and the island rises to 180 because hill_height alone would only reach the surface. raise
// narrows to u8, so a height must stay below 256.
formats::tnt::Map map_of(Land land) {
  const u32 side = land == Land::gate || land == Land::ridge ? 2 * map_plots : map_plots;
  formats::tnt::Map map = flat_setup(side).map;
  for (auto& plot : map.attributes) plot.height = ground_height;
  if (land == Land::sea || land == Land::island) map.sea_level = ground_height + 60;
  const auto raise = [&](u32 first_column, u32 columns, u32 first_row, u32 rows, i32 height = hill_height) {
    for (u32 row = first_row; row < first_row + rows; ++row) {
      for (u32 column = first_column; column < first_column + columns; ++column) {
        map.attributes[row * side + column].height = static_cast<u8>(height);
      }
    }
  };
  // half stays 32 on the doubled maps too, so a ridge stands at x = 512 and the additional land
  // lies beyond it. For a gate, rows 0 to 26 and 37 to 127 are raised; the ten rows between them
  // make 160 world units, less 16 for the slope.
  constexpr u32 half = map_plots / 2, gate = 10;  // plots, of which a slope takes one
  if (land == Land::hill_in_the_east) raise(half, half, 0, map_plots);
  if (land == Land::island) raise(half - 8, 16, half - 12, 24, hill_height + 40);
  if (land == Land::mesa) raise(half - 8, 16, half - 12, 24);
  if (land == Land::ridge) raise(half, 2, 0, side);
  if (land == Land::gate) {
    raise(half, 2, 0, half - gate / 2);
    raise(half, 2, half + gate / 2, side - half - gate / 2);
  }
  return map;
}

MatchSetup armies_and_rules() {
  MatchSetup setup = small_game().whole_setup("knoll");  // with what units leave behind, though not with the ground
  setup.plots.clear();
  setup.metal.clear();
  setup.sight_patterns.clear();
  setup.registry.reset();  // so that rows may change `weapons`
  const std::string text = small_game().text("gamedata/rules.yaml");
  const auto rules =
      data::mod_profile::resolve_profile({reinterpret_cast<const u8*>(text.data()), text.size()}, "", {});
  setup.rules = rules.resolution.value().profile.match_rules;
  setup.limits = rules.resolution->profile.limits;
  return setup;
}

// The armies are built on the first call and copied for each match. change runs last, when the map
// already has its heights, so it can add to them.
MatchSetup setup_of(Land land, void (*change)(MatchSetup&)) {
  static const MatchSetup armies = armies_and_rules();
  MatchSetup setup = armies;
  setup.map = map_of(land);
  if (change) change(setup);
  return setup;
}

// Whoever repeats one place names its number.
std::vector<u32> places_to_play() {
  // Text that isn't a number becomes 0, and minstd_rand takes a seed of 0 as 1, so that plays the
  // same place as number 1.
  if (const char* wanted = std::getenv("ZQ_PLACE")) return {static_cast<u32>(std::atoi(wanted))};
  std::vector<u32> places(std::getenv("ZQ_FULL_LENGTH") ? full_run : short_run);
  for (u32 i = 0; i < places.size(); ++i) places[i] = i + 1;
  return places;
}

}  // namespace

u16 type(const char* name) { return small_game().type(name); }

Spot to_the_side(Place& place, Spot from, i32 least, i32 most) {
  return Ground::away(from, place.between(least, most), place.between(0, 359));
}

std::ostream& operator<<(std::ostream& out, const Row& row) { return out << row.name; }

// Test names may hold only letters, digits and underscores, so each run of other characters
// becomes one underscore: "a mesa, however" gives "a_mesa_however".
std::string row_name(const testing::TestParamInfo<Row>& row) {
  std::string name;
  for (const char* letter = row.param.name; *letter; ++letter) {
    if (std::isalnum(static_cast<unsigned char>(*letter))) {
      name += *letter;
    } else if (!name.empty() && name.back() != '_') {
      name += '_';
    }
  }
  return name;
}

TEST_P(ProvingGround, Row) {
  const Row& row = GetParam();
  // worst starts above the largest share, so the first place replaces it, and on a tie the earlier
  // place stays. With twenty places and a floor of 0.95, a trial that answers 0 or 1 may fail
  // once.
  f64 sum = 0, worst = 2;
  u32 worst_place = 0;
  const std::vector<u32> places = places_to_play();
  for (const u32 number : places) {
    Place place(number);
    const f64 share = row.trial(place);
    sum += share;
    if (share < worst) worst = share, worst_place = number;
  }
  const f64 mean = sum / static_cast<f64>(places.size());
  RecordProperty("share", std::to_string(mean));
  if (std::getenv("ZQ_SHARES")) std::printf("%5.1f %%  %s\n", mean * 100, row.name);
  EXPECT_GE(mean, row.floor) << row.name << ". Its worst place (" << worst << ") again:\n  ZQ_PLACE=" << worst_place
                             << " build/release/bin/test-proving-ground --gtest_filter='"
                             << testing::UnitTest::GetInstance()->current_test_info()->test_suite_name() << '.'
                             << testing::UnitTest::GetInstance()->current_test_info()->name() << "'";
}

Ground::Ground(Land land, void (*change)(MatchSetup&)) : MatchFixture(setup_of(land, change)) {
  (*this)->world.game_options |= game_option::features_take_damage;
}

// Degrees run clockwise from north, which is towards smaller z: 100 units at 90 degrees from {512,
// 512} end at {612, 512}, and 270 degrees lead west.
Ground::Spot Ground::away(Spot from, i32 distance, i32 degrees) {
  const f64 angle = degrees * std::numbers::pi / 180;
  return {from.x + static_cast<i32>(std::lround(distance * std::sin(angle))),
          from.z - static_cast<i32>(std::lround(distance * std::cos(angle)))};
}

Ground::Spot Ground::somewhere(Place& place) {
  return {map_middle + place.between(-100, 100), map_middle + place.between(-100, 100)};
}

// A unit that finds no room fails the test but doesn't end the trial, which goes on with 0 as the
// unit.
u16 Ground::add(u8 player, const char* type, Spot at) {
  const u16 unit = MatchFixture::add(player, small_game().type(type), at.x, at.z);
  EXPECT_NE(unit, 0) << type << " finds no place at " << at.x << ", " << at.z;
  return unit;
}

void Ground::put_feature(const char* name, Spot at) {
  World& world = (*this)->world;
  const std::span defs(world.feature_defs, world.feature_def_count);
  // A definition is known by its position in the table, which is what place_feature gets below. An
  // unknown name leaves the function here, before that position is used.
  const auto def = std::ranges::find_if(defs, [&](const FeatureDef& d) { return base::same_letters(d.name, name); });
  ASSERT_NE(def, defs.end()) << name;
  const u32 plot = static_cast<u32>(at.z / 16 * world.width_cells + at.x / 16);
  sim::feature_runtime::place_feature(world, feature_host(*(*this)), plot, static_cast<u16>(def - defs.begin()),
                                      nullptr, nullptr, 0);
  EXPECT_TRUE(feature_at(at)) << name;
}

bool Ground::feature_at(Spot at) {
  return sim::feature_runtime::definition_of((*this)->world, feature_word_under(*(*this), fixed(at), nullptr, nullptr));
}

// Both orders are fields of two bits, hence the mask of 3. Clearing them leaves the other state
// flags alone, and orders can still be given afterwards.
void Ground::calm(u16 unit) {
  this->unit(unit).state_flags &= ~(3u << unit_state::move_order_shift | 3u << unit_state::fire_order_shift);
}

void Ground::hide() {
  (*this)->world.sight_rules |= sight_flag::mapping;
  reset_sight_buffers(*(*this), true);
}

void Ground::play(u32 ticks) {
  for (u32 i = 0; i < ticks; ++i) {
    for (auto& player : (*this)->world.players) player.energy = player.metal = 10000;
    tick();
  }
}

// done is asked before each tick and once more after the last, up to limit + 1 times. If it holds
// at once, no tick is played. Trials rely on this to restore a target's health inside done.
bool Ground::play_until(const std::function<bool()>& done, u32 limit) {
  for (u32 i = 0; i < limit; ++i) {
    if (done()) return true;
    play(1);
  }
  return done();
}

// Finished units are found too, and the minimum keeps their 0, so they don't become unfinished
// again.
void Ground::hurry(u8 player, const char* kind) {
  for (const u16 frame : all_of(player, kind, false))
    unit(frame).build_remaining = std::min(unit(frame).build_remaining, 0.01f);
}

// Positions are 16.16 fixed point. Dividing keeps the fraction that spot drops, and height doesn't
// count.
f64 Ground::distance(u16 unit, Spot to) {
  const zq::Unit& at = this->unit(unit);
  return std::hypot(at.x / 65536.0 - to.x, at.z / 65536.0 - to.z);
}

bool Ground::at_rest(u16 unit) {
  const auto* const order = runtime_order(*(*this), (*this)->unit_views[unit].queue.primary);
  return !order || (order->order_flags & sim::simulation_state::order_flag::transient);
}

bool Ground::alive(u16 unit) { return this->unit(unit).type_index != 0; }
bool Ground::whole(u16 unit) {
  const Unit& one = this->unit(unit);
  return one.health == static_cast<i32>(definition_of((*this)->world, one)->max_damage);  // the percentage comes later
}
u32 Ground::layer(u16 unit) { return this->unit(unit).state_flags & unit_state::layer_mask; }

// With finished set to false, both finished and unfinished units are returned, in the order of the
// match's unit list.
std::vector<u16> Ground::all_of(u8 player, const char* kind, bool finished) {
  std::vector<u16> found;
  for (const zq::Unit& unit : (*this)->state.units) {
    const bool stands = unit.type_index == type(kind) && (unit.state_flags & unit_state::in_play);
    if (stands && unit.player_id == player && (!finished || unit.build_remaining == 0)) found.push_back(unit.index);
  }
  return found;
}

u16 Ground::first_of(u8 player, const char* kind) {
  const std::vector<u16> all = all_of(player, kind);
  return all.empty() ? 0 : all.front();
}

// A reload counter that rises within a tick means a shot: 2, 1, 0, 30 fires at the last step.
// Comparing with the tick before, rather than with zero, leaves out a weapon that was already
// reloading at the call.
bool Ground::fires_within(u16 unit, u32 ticks) {
  const auto reloads = [&] {
    std::array<u16, 3> left{};
    std::ranges::transform(this->unit(unit).weapons, left.begin(), &UnitWeapon::reload_left);
    return left;
  };
  std::array<u16, 3> before = reloads();
  for (u32 i = 0; i < ticks; ++i) {
    play(1);
    const std::array<u16, 3> now = reloads();
    for (std::size_t weapon = 0; weapon < now.size(); ++weapon) {
      if (now[weapon] > before[weapon]) return true;
    }
    before = now;
  }
  return false;
}

}  // namespace zq::test
