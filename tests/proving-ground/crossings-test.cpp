// Mixed groups that are sent across the small game's own maps, wherever their player clicks. They know nothing of the
// map, and meet each other.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <map>
#include <utility>

#include "proving-ground/ground.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/movement-maps.h"
#include "sim/match-runtime/match-inputs.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/orders/selection/group-shape.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

// A template can't take a string literal as its argument, but it can take a reference to a
// constant object that holds one.
struct Country {
  const char* map;
};
constexpr Country mesa{"mesa"}, narrows{"narrows"}, sickle_bay{"sickle bay"};

// The country is a template parameter because Ground is given a plain function, which can't carry
// a map's name along. Each country so gets a function of its own, with its own static setup.
template <const Country& country>
void in_its_country(MatchSetup& setup) {
  // Loaded once for each country. Every trial then gets a copy of it, so what one match changes
  // does not reach the next.
  static const MatchSetup whole = small_game().whole_setup(country.map);
  // The ground's own setup has to be put aside before it is overwritten, since its rules and
  // limits are put back afterwards. All the rest comes from the country.
  const MatchSetup before = std::move(setup);
  setup = whole;
  setup.rules = before.rules;
  setup.limits = before.limits;
}

// The lands that a kind of unit can cross, as if it were alone: between two of them there is no way.
class Lands {
 public:
  // Works in two passes: first each plot is marked as passable or not, then every passable plot
  // that no land has claimed yet starts a new one. After that no plot is left unknown.
  Lands(Ground& ground, u16 type) {
    const auto& classes = *movement_class_map(*ground, ground->inputs.type_fields[type].movement_class);
    width_ = static_cast<i32>(classes.map->width);
    height_ = static_cast<i32>(classes.map->height);
    footprint_ = classes.map->footprint_width;
    for (i32 z = 0; z < height_; ++z) {
      for (i32 x = 0; x < width_; ++x) lands_.push_back(classes.classify_cell(x, z) != 0 ? unknown : none);
    }
    for (std::size_t first = 0; first < lands_.size(); ++first) {
      // The fill runs before the push, so a land's number is the place where its size will be
      // stored.
      if (lands_[first] == unknown) sizes_.push_back(fill(first, static_cast<i32>(sizes_.size())));
    }
  }

  static constexpr i32 none = -1;
  // Whatever lies off the map belongs to no land, so callers and the fill need no checks of their
  // own at the edges.
  i32 at(i32 column, i32 row) const {
    return column < 0 || row < 0 || column >= width_ || row >= height_ ? none : lands_[place(column, row)];
  }
  i32 at(Spot spot) const { return at(plot(spot.x), plot(spot.z)); }
  // The test for none comes first, because -1 must not be used as an index.
  bool is_large(i32 land) const { return land != none && sizes_[static_cast<std::size_t>(land)] > 2000; }

  // How near to a spot one can come on that land.
  f64 nearest(i32 land, Spot to) const {
    i64 least = INT64_MAX;
    for (std::size_t i = 0; i < lands_.size(); ++i) {
      if (lands_[i] != land) continue;
      // The plot's number is taken apart again into column and row, and the distance is measured
      // to the middle of a unit standing there. Squares are compared and only the least gets its
      // root taken.
      const i64 dx = middle(static_cast<i32>(i) % width_) - to.x, dz = middle(static_cast<i32>(i) / width_) - to.z;
      least = std::min(least, dx * dx + dz * dz);
    }
    return std::sqrt(static_cast<f64>(least));
  }

 private:
  static constexpr i32 unknown = -2;
  std::size_t place(i32 column, i32 row) const { return static_cast<std::size_t>(row * width_ + column); }
  // The nearest plot for a unit whose middle is at this position, the reverse of middle. With a
  // footprint of 2, plot 10 has its middle at 176, and all positions from 168 to 183 lead back to
  // 10. The shift rounds down, so a position too far left gives a negative column and not column
  // 0.
  i32 plot(i32 position) const { return (position - footprint_ * 8 + 8) >> 4; }
  i32 middle(i32 plot) const { return plot * 16 + footprint_ * 8; }

  std::size_t fill(std::size_t first, i32 land) {
    std::vector<std::size_t> plots{first};
    lands_[first] = land;
    // The list grows while it is walked through, so it is read by index: a push may move its
    // contents.
    for (std::size_t i = 0; i < plots.size(); ++i) {
      // All nine plots of a square of three, so lands that touch only at a corner are one. The
      // plot itself is among them but is already marked.
      for (i32 side = 0; side < 9; ++side) {
        const i32 column = static_cast<i32>(plots[i]) % width_ + side % 3 - 1;
        const i32 row = static_cast<i32>(plots[i]) / width_ + side / 3 - 1;
        if (at(column, row) != unknown) continue;
        // Marked when it is put on the list and not when its turn comes, or several neighbours
        // would add it and the size would be too large.
        lands_[place(column, row)] = land;
        plots.push_back(place(column, row));
      }
    }
    return plots.size();
  }

  i32 width_ = 0, height_ = 0, footprint_ = 1;
  std::vector<i32> lands_;
  std::vector<std::size_t> sizes_;
};

template <const Country& country>
const Lands& lands_of(Ground& ground, u16 type) {
  // Each country has its own map, kept between trials, as finding the lands goes over every plot.
  // References to its entries stay valid when others are added, which settle_a_group needs: it
  // holds one while it asks for more.
  static std::map<u64, Lands> known;  // by movement class
  const u64 key = ground->inputs.type_fields[type].movement_class;
  const auto found = known.find(key);
  return found != known.end() ? found->second : known.emplace(key, Lands(ground, type)).first->second;
}

constexpr const char* army[] = {"ARMFLASH", "ARMPW", "FXAHOVR", "ARMWAR",  "ARMFAV",  "ARMFLASH",
                                "ARMSAM",   "ARMPW", "ARMFLEA", "FXAWRIT", "ARMFLASH"};

// The land is the one the unit stood on when it was sent. is_done judges it by what could be
// reached from there, not by the whole map.
struct Task {
  u16 unit;
  i32 land;
  Spot from, to;
};

template <const Country& country>
struct Campaign {
  explicit Campaign(Place& given) : place(given) { ground.hide(); }

  Spot anywhere() {
    // In braces x is drawn before z on every compiler, so the same draws give the same spot.
    return {place.between(40, ground->world.width_cells * 16 - 40),
            place.between(40, ground->world.height_cells * 16 - 40)};
  }

  std::vector<u16> settle_a_group() {
    const Lands& walkable = lands_of<country>(ground, type("FXAHOVR"));
    std::vector<u16> group;
    while (group.empty()) {  // nobody but a Skimmer camps on water
      Spot camp = anywhere();
      while (!walkable.is_large(walkable.at(camp))) camp = anywhere();
      // Up to 25 places in a square, 52 units apart, for the 11 of the army. Where the next kind
      // can't stand, the place stays empty and the same kind is tried on the following one.
      for (i32 i = 0; i < 25 && group.size() < std::size(army); ++i) {
        const char* const kind = army[group.size()];
        const Spot at{camp.x + (i % 5 - 2) * 52, camp.z + (i / 5 - 2) * 52};
        const Lands& lands = lands_of<country>(ground, type(kind));
        if (lands.is_large(lands.at(at))) group.push_back(ground.add(0, kind, at));
      }
    }
    return group;
  }

  void send(const std::vector<u16>& group) {
    const Spot click = anywhere();
    sim::gameplay_input::GroupCentre centre;
    // The centre must know the whole group before the first point is asked for, hence two loops.
    for (const u16 unit : group) add_to_group_centre(centre, ground.unit(unit));
    for (const u16 unit : group) {
      const zq::Unit& record = ground.unit(unit);
      const FixedVec3 to = group_order_point(centre, record, Ground::fixed(click));
      const i32 land = lands_of<country>(ground, record.type_index).at(record.footprint_x, record.footprint_z);
      // Noted before the order and before any time passes, so the starting spot and the land are
      // those from which the unit sets out.
      tasks.push_back({unit, land, ground.spot(unit), {to.x >> 16, to.z >> 16}});
      issue_ground_move(*ground, unit, to, false);
    }
  }

  // As near as can be among others is there. Where nobody gets, a long way round for a little is not worth it.
  bool is_done(const Task& task) {
    // If its land comes within 40 units of the goal, a unit at rest 165 units away is done, and
    // one at 175 is not. The second way to be done is only for goals that the land itself does not
    // come near, and asks no more than to be no farther off than before.
    constexpr f64 crowd = 130;
    const f64 away = ground.distance(task.unit, task.to);
    const f64 least = lands_of<country>(ground, ground.unit(task.unit).type_index).nearest(task.land, task.to);
    const f64 before = std::hypot(task.from.x - task.to.x, task.from.z - task.to.z);
    return ground.at_rest(task.unit) && (away <= least + crowd || (least > 2 * near && away <= before));
  }

  Place& place;
  // The flat land is only a start: in_its_country replaces its map before the match begins.
  Ground ground{Land::flat, in_its_country<country>};
  std::vector<Task> tasks;
};

template <const Country& country>
f64 groups_go_where_they_are_sent(Place& place) {
  Campaign<country> campaign(place);
  const std::vector<u16> first = campaign.settle_a_group(), second_group = campaign.settle_a_group();
  campaign.ground.play(2 * second);
  campaign.send(first);
  campaign.send(second_group);
  const auto rests = [&](const Task& task) { return campaign.ground.at_rest(task.unit); };
  // Ends early when all are at rest, or else after 240 seconds. Whoever still drives then does not
  // count as done.
  for (i32 i = 0; i < 240 && !std::ranges::all_of(campaign.tasks, rests); ++i) campaign.ground.play(second);
  const auto done = std::ranges::count_if(campaign.tasks, [&](const Task& task) { return campaign.is_done(task); });
  return static_cast<f64>(done) / static_cast<f64>(campaign.tasks.size());
}

// Those who come first close the place, often between trees, and the way round the wood is long. The share of those who
// have come near and never went away again.
f64 who_is_near_stays_near(Place& place) {
  constexpr f64 close = 150, strayed = 400;
  Campaign<mesa> campaign(place);
  Ground& ground = campaign.ground;
  const Lands& lands = lands_of<mesa>(ground, type("ARMFLASH"));
  // Looks at 20 by 20 plots around the spot and counts those where something stands. The 25 asked
  // for below are one in sixteen.
  const auto trees_around = [&](Spot spot) {
    i32 trees = 0;
    for (i32 i = 0; i < 400; ++i)
      trees += ground.feature_at({spot.x + (i % 20 - 10) * 16, spot.z + (i / 20 - 10) * 16});
    return trees;
  };
  Spot rally = campaign.anywhere();
  while (!lands.is_large(lands.at(rally)) || trees_around(rally) < 25) rally = campaign.anywhere();
  std::vector<u16> tanks;
  // Free places may run out between the trees, so the search ends after 1000 tries, even with
  // fewer than 24 tanks.
  for (i32 i = 0; i < 1000 && tanks.size() < 24; ++i) {
    const Spot at = to_the_side(place, rally, 250, 450);
    const bool free = site_clear_for(*ground, type("ARMFLASH"), at.x / 16 - 1, at.z / 16 - 1, 0, 1, 0);
    // All start on the same land as the rally, so a tank that stays away does so because of the
    // crowd and not for want of a way.
    if (free && lands.at(at) == lands.at(rally)) tanks.push_back(ground.add(0, "ARMFLASH", at));
  }
  std::vector<bool> near_it(tanks.size()), away(tanks.size());
  const auto play = [&](u32 seconds) {
    for (u32 i = 0; i < seconds; ++i) {
      ground.play(second);
      for (std::size_t t = 0; t < tanks.size(); ++t) {
        const f64 distance = ground.distance(tanks[t], rally);
        // Both marks stay once they are set. A tank seen at 140 and later at 420 has gone away,
        // one that got no farther than 390 has not, and one that never came near is not held
        // against anybody.
        near_it[t] = near_it[t] || distance < close;
        away[t] = away[t] || (near_it[t] && distance > strayed);
      }
    }
  };
  for (const u16 tank : tanks) {
    issue_ground_move(*ground, tank, Ground::fixed(rally), false);
    // Sent two seconds apart, so the first have closed the place when the last arrive. This goes
    // through the local play, so the tanks are watched during the sending as well.
    play(2);
  }
  play(90);
  return 1 - static_cast<f64>(std::ranges::count(away, true)) / static_cast<f64>(tanks.size());
}

// A broad ridge with a gap. One can also drive round its ends, far away.
void ridge_with_a_gap(MatchSetup& setup) {
  // At 16 units to a plot the ridge covers x from 992 to 1056 and z from 512 to 1792, with the gap
  // from 960 to 1088. From the middle of the gap to the nearer end it is 512 units. The map must
  // have 128 plots to a side.
  constexpr i32 side = 128, first = 32, last = 112, gap = 60;  // plots, of which the gap takes eight
  auto& plots = setup.map.attributes;
  const u8 low = plots[0].height, high = low + 120;
  for (i32 i = 0; i < side * side; ++i) {
    const i32 x = i % side, z = i / side;
    const bool on_ridge = x >= 62 && x < 66 && z >= first && z < last && (z < gap || z >= gap + 8);
    plots[static_cast<std::size_t>(i)].height = on_ridge ? high : low;
  }
}

struct Kind {
  const char* name;
  i32 space;  // that one takes up in a crowd
  f64 close;  // to the middle of a large one
};
constexpr Kind tank{"ARMFLASH", 36, 300}, skimmer{"FXAHOVR", 52, 430};

// The share of those who come late to a crowded gap and stay on their side of it.
template <const Kind& kind>
f64 who_comes_late_to_a_gap_stays_near(Place& place) {
  constexpr f64 long_way = 1000;
  Ground ground(Land::ridge, ridge_with_a_gap);
  const Spot rally{1024 + place.between(-60, 10), 1024 + place.between(-20, 20)};
  const auto send = [&](Spot middle, i32 size) {
    std::vector<u16> sent;
    for (i32 i = 0; i < size; ++i) {
      const Spot at{middle.x + (i % 6 - 3) * kind.space, middle.z + (i / 6 - 2) * kind.space};
      sent.push_back(ground.add(0, kind.name, at));
      issue_ground_move(*ground, sent.back(), Ground::fixed(rally), false);
    }
    return sent;
  };
  // These come first and get 30 seconds to fill the gap. What becomes of them is not counted.
  send({rally.x - 200, rally.z}, 24);
  ground.play(30 * second);
  const std::vector<u16> late = send(Ground::away(rally, place.between(380, 560), place.between(240, 300)), 12);
  std::vector<f64> driven(late.size());
  for (i32 i = 0; i < 90; ++i) {
    std::vector<Spot> before;
    for (const u16 unit : late) before.push_back(ground.spot(unit));
    ground.play(second);
    // Adds up the straight distance of each second, since the place at the end would not show a
    // drive round the ridge and back.
    for (std::size_t t = 0; t < late.size(); ++t) driven[t] += ground.distance(late[t], before[t]);
  }
  i32 near_it = 0;
  for (std::size_t t = 0; t < late.size(); ++t)
    near_it += driven[t] < long_way && ground.distance(late[t], rally) < kind.close;
  return near_it / static_cast<f64>(late.size());
}

template <const Kind& kind>
f64 who_finds_a_gap_held_goes_round(Place& place) {
  Ground ground(Land::ridge, ridge_with_a_gap);
  // Three columns of four. At 36 units apart, four tanks span the 128 units of the gap from side
  // to side.
  for (i32 i = 0; i < 12; ++i) ground.calm(ground.add(0, "ARMFLASH", {1008 + i / 4 * 34, 960 + i % 4 * 36}));
  ground.play(2 * second);
  const i32 from = place.between(200, 400), to = place.between(200, 400);
  const u16 unit = ground.add(0, kind.name, {1024 - from, 1024 + place.between(-100, 100)});
  const Spot beyond{1024 + to, 1024 + place.between(-100, 100)};
  issue_ground_move(*ground, unit, Ground::fixed(beyond), false);
  return ground.play_until([&] { return ground.distance(unit, beyond) < 2 * near; }, 120 * second);
}

// The share of those sent at once who go through the gap and not round the ridge.
template <i32 tanks>
f64 who_is_sent_through_a_gap_goes_through(Place& place) {
  constexpr f64 way_round = 1000;
  Ground ground(Land::ridge, ridge_with_a_gap);
  for (i32 i = 0; i < 12; ++i) ground.add(0, "ARMFLASH", {1008 + i / 4 * 34, 968 + i % 4 * 36});
  ground.play(2 * second);
  struct Sent {
    u16 tank;
    Spot beyond;
    f64 driven = 0;
  };
  std::vector<Sent> sent;
  const i32 from = place.between(100, 400), to = place.between(100, 300), side = place.between(-60, 20);
  for (i32 i = 0; i < tanks; ++i) {
    // The goals mirror the starts: a pair 45 units farther behind is sent 45 units farther beyond,
    // so nobody has to cross another's way or share a goal.
    const i32 x = i / 2 * 45, z = 1024 + side + i % 2 * 45;
    sent.push_back({ground.add(0, "ARMFLASH", {1024 - from - x, z}), {1024 + to + x, z}});
    issue_ground_move(*ground, sent.back().tank, Ground::fixed(sent.back().beyond), false);
  }
  const auto arrived = [&](const Sent& s) { return ground.distance(s.tank, s.beyond) < 2 * near; };
  for (i32 i = 0; i < 60 && !std::ranges::all_of(sent, arrived); ++i) {
    std::vector<Spot> before;
    for (const Sent& s : sent) before.push_back(ground.spot(s.tank));
    ground.play(second);
    for (std::size_t t = 0; t < sent.size(); ++t) sent[t].driven += ground.distance(sent[t].tank, before[t]);
  }
  // Arriving is not enough, as the way round the ridge leads there too. Only the distance driven
  // tells the two apart.
  const auto through = std::ranges::count_if(sent, [&](const Sent& s) { return arrived(s) && s.driven < way_round; });
  return static_cast<f64>(through) / static_cast<f64>(sent.size());
}

// The share of many who come to a place behind the gap instead of resting before it.
f64 who_is_sent_behind_a_gap_gets_there(Place& place) {
  constexpr i32 tanks = 40;
  Ground ground(Land::ridge, ridge_with_a_gap);
  const Spot from{1024 - place.between(240, 400), 1024 + place.between(-150, 150)};
  const Spot to{1024 + place.between(110, 450), 1024 + place.between(-160, 160)};
  std::vector<u16> sent;
  for (i32 i = 0; i < tanks; ++i) {
    sent.push_back(ground.add(0, "ARMFLASH", {from.x - i / 7 * 36, from.z + (i % 7 - 3) * 36}));
    issue_ground_move(*ground, sent.back(), Ground::fixed(to), false);
  }
  ground.play(120 * second);
  // Counts who is past the middle line of the ridge, not who is close to the goal: 40 tanks can't
  // all stand at one point. 38 of them give 0.95.
  return static_cast<f64>(std::ranges::count_if(sent, [&](u16 unit) { return ground.spot(unit).x > 1024; })) / tanks;
}

const Row rows[] = {
    {"Groups go where they are sent on Mesa", 0.95, groups_go_where_they_are_sent<mesa>},
    {"Groups go where they are sent on Narrows", 0.95, groups_go_where_they_are_sent<narrows>},
    {"Groups go where they are sent on Sickle Bay", 0.95, groups_go_where_they_are_sent<sickle_bay>},
    {"Who is near a crowded place beside a wood stays near", 0.995, who_is_near_stays_near},
    {"Who comes late to a crowded gap stays near", 0.95, who_comes_late_to_a_gap_stays_near<tank>},
    {"Skimmers that come late to a crowded gap stay near", 0.9, who_comes_late_to_a_gap_stays_near<skimmer>},
    {"Who finds a gap held goes round", 0.95, who_finds_a_gap_held_goes_round<tank>},
    {"A Skimmer that finds a gap held goes round", 0.95, who_finds_a_gap_held_goes_round<skimmer>},
    {"Who is sent through a gap where others rest goes through", 0.95, who_is_sent_through_a_gap_goes_through<1>},
    {"Who is sent to a crowd behind a gap gets there", 0.96, who_is_sent_behind_a_gap_gets_there},
    {"Most of four who are sent there at once go through", 0.6, who_is_sent_through_a_gap_goes_through<4>},
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Crossings, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
