// Kickout: a builder orders the player's units off the site that it wants to build on, be it his own or a friend's.
#include "sim/match-runtime/orders/kickout.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <span>
#include <vector>

#include "base/game-math.h"
#include "base/look-up.h"
#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/rule-memory.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/orders/map/plots.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/selection/command-summary.h"

namespace zq::sim::match_runtime {

namespace {

namespace kinds = data::mission_types;
using simulation_state::Order;

// Angles have 65536 steps to a full turn, which is this many to a radian. So 8192 is 45 degrees
// and 0x4000 is 90.
constexpr f64 words_per_radian = 10430.378350470453;
constexpr std::size_t most_occupants = 256;
// Energy already put into a frame. From this much on, must_leave sends a builder away from it.
constexpr f32 energy_worth_staying = 600;

struct Spot {  // whole world units
  i32 x = 0, z = 0;
};

// Where (0, 1) lies after a turn by this angle.
std::pair<f64, f64> way_of(i32 angle) { return base::game_math::rotate_pair(0, 1, static_cast<i16>(angle)); }

simulation_state::Unit* subject_of(const RuntimeOrder& order) {
  return order.target ? order.target : order.second_target;
}

// Handles one occupant of a site: must_leave judges its first order, find_spot seeks a place,
// send_off rewrites the queue and goes tells whether it is moving. head_ is the first order as of
// construction and is read anew in issue() alone, so after send_off it may no longer be the first
// one.
class Kickout {
 public:
  Kickout(TickHost& tick_host, unit_spawn::Slot& unit_slot)
      : host_(tick_host),
        match_(tick_host.match),
        slot_(unit_slot),
        head_(runtime_order(match_, slot_.unit.queue.primary)) {}

  bool must_leave(const Spot& centre, i16 width, i16 depth);
  bool goes() const;
  // He has been sent off before, and rests here all the same.
  bool sent_in_vain() { return record() && record()->active && (!head_ || head_->kind == kinds::standby); }
  std::optional<Spot> find_spot(const Spot& centre, i32 radius, std::span<const Spot> taken);
  void send_off(const FixedVec3& point);

 private:
  using Record = RuleMemory::KickoutRecord;

  // Null when there is no record for the slot. keep_build_site_kickout makes the records when the
  // rule is on, so callers have to check.
  Record* record() { return base::find_at(match_.rule_memory->kickout_records, slot_.index); }
  u8 mobile_build_kind() {
    const bool flies = match_unit_def(match_, slot_.legacy).unit_flags & unit_flag_can_fly;
    return flies ? kinds::vtol_mobile_build : kinds::mobile_build;
  }
  // Positions are fixed point with 16 bits of fraction; the shift leaves whole world units.
  Spot here() const { return {slot_.legacy.x >> 16, slot_.legacy.z >> 16}; }
  bool on_kickout_move();
  bool others_build(const simulation_state::Unit& frame);
  i32 way_past_target(const simulation_state::Unit& target, const Spot& centre, i32 radius);
  bool free(const Spot& spot, std::span<const Spot> taken);
  void link_behind(Order* rest);
  RuntimeOrder& issue(u8 kind, u16 target, const FixedVec3& point) {
    issue_or_cancel_order(match_, slot_.index, kind, false, target, &point, 0, 0);
    // Issuing changes the queue, so the old head_ must not be used any longer. An empty queue
    // gives the refused order instead.
    head_ = runtime_order(match_, slot_.unit.queue.primary);
    return head_ ? *head_ : refused_order(match_);
  }

  TickHost& host_;
  Match& match_;
  unit_spawn::Slot& slot_;
  RuntimeOrder* head_;
};

// Is the unit already on the way that it was sent? A record of another way is forgotten.
bool Kickout::on_kickout_move() {
  // Asking has a side effect: when the first order is not the recorded move, the record is wiped,
  // and sent_in_vain is false from then on.
  Record* const sent = record();
  if (!sent || !sent->active || !head_) return false;
  const FixedVec3& point = head_->position;
  // The record holds whole units, so fractions of the order's position are left out of the
  // comparison.
  const bool same = head_->kind == move_command_kind(match_, slot_) && point.x >> 16 == sent->x &&
                    point.z >> 16 == sent->z && point.y >> 16 == sent->y;
  if (!same) *sent = {};
  return same;
}

// True when another unit of the same owner, with a ground runtime, has this frame as the subject
// of its first order and is past the way there. Orders further back in a queue don't count.
bool Kickout::others_build(const simulation_state::Unit& frame) {
  const simulation_state::Player* const owner = slot_.unit.owner;
  return owner && std::ranges::any_of(owner->units, [&](const simulation_state::Unit& unit) {
           if (&unit == &slot_.unit || !match_.movement->ground_runtimes.at(unit.legacy.index)) return false;
           const RuntimeOrder* const work = runtime_order(match_, unit.queue.primary);
           // In their first two phases, all who build are still on their way.
           return work && subject_of(*work) == &frame && work->phase > 1;
         });
}

bool Kickout::must_leave(const Spot& centre, i16 width, i16 depth) {
  // An idle unit has nothing to lose by leaving.
  if (!head_) return true;
  if (head_->kind == kinds::paralyze) return false;  // it can't yet
  if (head_->kind == move_command_kind(match_, slot_)) {
    // Plots counted from the first one of the site, by the same sum as in clear_build_site. With a
    // width of 3 and the centre in plot 10 the site starts at 9, so goals in plots 9 to 11 lie on
    // it. A move that ends elsewhere needs no new order.
    const i32 x = plot_of(head_->position.x) - (centre.x / plot_size - width / 2);
    const i32 z = plot_of(head_->position.z) - (centre.z / plot_size - depth / 2);
    return x >= 0 && x < width && z >= 0 && z < depth;
  }
  const simulation_state::Unit* const frame = subject_of(*head_);
  if (!frame || frame->legacy.build_remaining <= 0) return true;
  // With a cost of 1000 and 0.25 remaining, 750 is spent and the unit leaves. With 0.5 remaining
  // it is 500, and the unit stays unless others build the frame too.
  const f32 spent = (1 - frame->legacy.build_remaining) * match_unit_def(match_, frame->legacy).build_cost_energy;
  return spent >= energy_worth_staying || others_build(*frame);
}

bool Kickout::goes() const {
  // Reads the queue and not head_, because send_off can put a move in front without renewing
  // head_. A move of the unit's own counts as well.
  const Order* const first = slot_.unit.queue.primary;
  return first && first->kind == move_command_kind(match_, slot_);
}

// --- Where to ---

// Keeps the unit on its side of the site while it goes round it to what it works on.
i32 Kickout::way_past_target(const simulation_state::Unit& target, const Spot& centre, i32 radius) {
  const auto [unit_x, unit_z] = here();
  const i32 ahead = base::game_math::direction((target.legacy.x >> 16) - unit_x, (target.legacy.z >> 16) - unit_z);
  // The two headings 45 degrees to either side of the straight way to the target. The one that
  // points more towards the centre of the site is avoided.
  const auto [p0, p1] = way_of(8192 - ahead);
  const auto [q0, q1] = way_of(-ahead - 8192);
  const f64 to_x = centre.x - unit_x, to_z = centre.z - unit_z;
  // The heading used below is side - 8192, so this gives 45 degrees more or less than ahead. With
  // ahead 0 and the centre towards -8192, side is 16384 and the heading 8192.
  const i32 side = p1 * to_z + p0 * to_x > q1 * to_z + q0 * to_x ? ahead + 0x4000 : ahead;

  // Where the line along that side meets the circle round the site.
  const auto [v, w] = way_of(8192 - side);
  const f64 along = w * -to_z + v * -to_x;
  // A point at distance s along the heading is on the circle when s is -along plus or minus the
  // root of this. Below zero, the line misses the circle and the heading itself is the answer. The
  // leading f64 keeps the product of the radii out of integer arithmetic.
  const f64 square = along * along + f64{1} * radius * radius - (to_z * to_z + to_x * to_x);
  const i32 otherwise = side - 8192;
  if (square < 0) return otherwise;
  const f64 half = base::game_math::square_root(square);
  const f64 larger = std::fabs(w) > std::fabs(v) ? w : v;
  // The crossing with the greater coordinate on the line's main axis comes first, the other when
  // that one lies behind the unit. With along -100 and half 40 they are 140 and 60 away: a
  // positive main component takes 140, a negative one 60.
  const f64 first = larger > 0 ? half - along : -along - half, second = larger > 0 ? -along - half : half - along;
  const f64 step = first >= 0 ? first : second;
  if (step < 0) return otherwise;
  const f64 x = v * step + unit_x, z = w * step + unit_z;
  // A crossing off the map, or within 16 units of its low edges, is no use.
  if (!(x > 16 && x < match_.world.map_width && z > 16 && z < match_.world.map_height)) return otherwise;
  // Seen from the centre now, as find_spot needs it. The factor 256 saves the fractions from being
  // cut off: 0.5 becomes 128.
  return base::game_math::direction(trunc_i32((x - centre.x) * 256), trunc_i32((z - centre.z) * 256));
}

// For the whole unit, beside those who were sent off with it, and not so near that it counts as there already.
bool Kickout::free(const Spot& spot, std::span<const Spot> taken) {
  // One plot more than the footprint's width. Two spots are far enough apart when they differ by
  // this much on one axis: for a width of 2, three plots.
  const i32 side = (slot_.legacy.footprint_width + 1) * plot_size;
  const auto too_near = [&](const Spot& other) {
    return std::abs(spot.x - other.x) < side && std::abs(spot.z - other.z) < side;
  };
  const spatial_state::World& map = match_.land->spatial_world;
  const i32 column = plot_of_world_units(spot.x), row = plot_of_world_units(spot.z);
  const spatial_state::Plot* const plot = spatial_state::find_plot(map, column, row);
  // The first column and row are refused, and so is a plot without a neighbour further along both
  // axes.
  const bool at_the_edge = column == 0 || row == 0 || !spatial_state::find_plot(map, column + 1, row + 1);
  const FixedVec3 there{spot.x * 65536, 0, spot.z * 65536};
  // The plot must be tested for null before its fields are read. These fields tell of the middle
  // plot alone; room_at and place_taken get the whole unit.
  return plot && !at_the_edge && !plot->ground_occupant && plot->feature_height == 0 &&
         plot->height_high - plot->height_low < match_unit_def(match_, slot_.legacy).max_slope &&
         std::ranges::none_of(taken, too_near) && host_.room_at(slot_.legacy, there) &&
         !host_.place_taken(slot_.legacy, there);
}

std::optional<Spot> Kickout::find_spot(const Spot& centre, i32 radius, std::span<const Spot> taken) {
  const auto [unit_x, unit_z] = here();
  // A random way, kept when the unit is already on its kickout move, or stands right on the centre
  // without a target. The number is drawn even if the way is replaced below, so each call draws
  // one. A draw of 90 gives 16469, about a quarter turn.
  i32 way = static_cast<i32>(host_.random_bounded(360) / 57.0 * words_per_radian);
  const simulation_state::Unit* const target = head_ ? subject_of(*head_) : nullptr;
  if (!on_kickout_move()) {
    if (target) {
      way = way_past_target(*target, centre, radius);
    } else if (unit_x != centre.x || unit_z != centre.z) {
      way = base::game_math::direction(unit_x - centre.x, unit_z - centre.z);
    }
  }
  // Rings 16 units apart, from the radius to just under twice that: 48 gives 48, 64 and 80. A
  // radius of 0 gives no ring, so the division by r below is never by zero.
  for (i32 r = radius; r < 2 * radius; r += 16) {
    // Half a turn is enough, since both sides of the way are tried at each angle, nearest to it
    // first. The step is about 16 units along the ring: a third of a radian at 48.
    for (f64 angle = 0; angle < 3.141592654; angle += 16.0 / r) {
      const auto turn = static_cast<i32>(angle * words_per_radian);
      for (const i32 direction : {turn - way, -way - turn}) {
        const auto [x, z] = way_of(direction);
        const Spot spot{centre.x + trunc_i32(x * r), centre.z + trunc_i32(z * r)};
        if (free(spot, taken)) return spot;
      }
    }
  }
  return std::nullopt;
}

// --- Away ---

// What comes later still is to be done after the rest.
void Kickout::link_behind(Order* rest) {
  // The rest must be unhooked from this queue beforehand, or the chain would close on itself. If
  // the queue is empty, the rest becomes its start.
  Order** end = &slot_.unit.queue.primary;
  for (; *end; end = &(*end)->next) {
    RuntimeOrder* const before = runtime_order(match_, *end);
    if (before && rest) before->order_flags &= ~simulation_state::order_flag::latest;
  }
  *end = rest;
}

void Kickout::send_off(const FixedVec3& point) {
  const u8 move = move_command_kind(match_, slot_);
  // Without a move command for this unit, neither its queue nor its record is touched.
  if (move == 0) return;
  const auto move_first = [&] {
    link_first(match_, tick_detail::make_order(host_, slot_, move, nullptr, &point, 0, 0, 0));
  };
  const auto has_point = [](const FixedVec3& p) {
    // True when a coordinate is at least one whole unit. Negative ones count too, as they become
    // large when unsigned: half a unit is 0x8000 and doesn't count, -1 is 0xFFFFFFFF and does.
    return static_cast<u32>(p.x) > 0xFFFF || static_cast<u32>(p.z) > 0xFFFF || static_cast<u32>(p.y) > 0xFFFF;
  };

  if (!head_) {
    issue(move, 0, point);
  } else if (const auto* const frame = subject_of(*head_);
             head_->kind == mobile_build_kind() && (!frame || frame->legacy.build_remaining == 1)) {
    head_->phase = 0;  // nothing is lost yet: it builds when it is back
    move_first();
  } else if (!has_point(head_->position) || on_kickout_move()) {
    // Later orders are unhooked first, so that issue can't reach them through the old order, and
    // are hung on behind the new move.
    Order* const rest = std::exchange(head_->next, nullptr);
    issue(move, 0, point);
    link_behind(rest);
  } else {
    // An order under way is stopped and issued afresh, to be taken up after the move. Its place,
    // kind and target are read before that, while head_ is still the old order.
    const FixedVec3 place{head_->position.x & ~0xFFFF, head_->position.y & ~0xFFFF, head_->position.z & ~0xFFFF};
    const simulation_state::Unit* const target = subject_of(*head_);
    u8 kind = head_->kind;
    // The frame stands already, so the unit comes back to repair it and not to place it again.
    if (kind == mobile_build_kind() && target) kind = repair_command_kind(match_, slot_, *target);
    const u16 target_index = target ? target->legacy.index : u16{0};
    TickHost::GroundMissions(host_, slot_, *head_, 0).stop();
    Order* const rest = std::exchange(head_->next, nullptr);
    if (kind != 0) issue(kind, target_index, place);
    link_behind(rest);
    move_first();
  }

  Record* const sent = record();
  if (!sent) return;
  // Taken from the order that is now first and not from the argument, because on_kickout_move
  // compares the record with that order's position.
  const FixedVec3& goal = runtime_order(match_, slot_.unit.queue.primary)->position;
  *sent = {1, static_cast<i16>(goal.x >> 16), static_cast<i16>(goal.z >> 16), static_cast<i16>(goal.y >> 16)};
}

}  // namespace

// Lists the units on the site, sends off those that obey, and returns true when all of them are
// leaving or still have time and at least one has moved within the last second. An empty site
// therefore gives false.
bool TickHost::GroundMissions::clear_build_site(i16 width, i16 depth, const FixedVec3& site) {
  const spatial_state::World& map = host.match.land->spatial_world;
  const i32 first_x = plot_of(site.x) - width / 2, first_z = plot_of(site.z) - depth / 2;
  std::vector<u16> occupants;
  bool all_leave = true, somebody_moves = false;
  for (i32 z = first_z; z < first_z + depth; ++z) {
    for (i32 x = first_x; x < first_x + width; ++x) {
      const spatial_state::Plot* const plot = spatial_state::find_plot(map, x, z);
      // The result is now settled as false, but the units found are still sent off.
      if (plot && plot->blocking) all_leave = false;  // a rock or a wreck
      const u16 unit = plot ? plot->ground_occupant.index : u16{0};
      // A unit covers several plots, so the list is kept sorted and without doubles. Plots off the
      // map and empty ones give 0 and are passed over.
      const auto place = std::lower_bound(occupants.begin(), occupants.end(), unit);
      if (unit == 0 || (place != occupants.end() && *place == unit)) continue;
      if (occupants.size() < most_occupants) occupants.insert(place, unit);
    }
  }
  // Whom the player has told to hold his position, only he himself sends away.
  const auto obeys = [&](const zq::Unit& unit) {
    const u8 player = unit.player_id, builder = slot.legacy.player_id;
    // Units that aren't the local player's get no orders here. Of his own, those that hold
    // position still make way when he is the builder, but not for an ally.
    if (player != host.match.world.local_player) return false;
    const bool stays = unit.move_order() == standing_order::hold_position;
    return player == builder || (!stays && match_runtime::allied(host.match, player, builder));
  };
  // Whom nobody sends away gets five times as long, and no more: he may as well go to and fro there. So does who is
  // sent away again and again, and still rests there.
  const bool has_time = now() % (5 * ticks_a_second) >= ticks_a_second;
  const Spot centre{site.x >> 16, site.z >> 16};
  std::vector<Spot> taken;
  for (const u16 index : occupants) {
    Slot& unit = host.match.slots[index];
    const auto& ground = host.match.movement->ground_runtimes.at(index);
    // Who has to squeeze out between others stands still now and then.
    somebody_moves |= ground && now() - ground->motion.last_move_tick <= ticks_a_second;
    // A unit without a ground runtime can't leave, so it makes the result false at once; one that
    // doesn't obey does so when time is up.
    if (!ground || !obeys(unit.legacy)) {
      all_leave &= ground && has_time;
      continue;
    }
    Kickout kickout(host, unit);
    // sent_in_vain must be asked before find_spot, which may wipe the record through
    // on_kickout_move.
    const bool asked = kickout.must_leave(centre, width, depth), in_vain = kickout.sent_in_vain();
    if (const auto spot = asked ? kickout.find_spot(centre, width * 24, taken) : std::nullopt) {
      // Remembered so that the next unit gets a spot clear of this one.
      taken.push_back(*spot);
      all_leave &= has_time || !in_vain;
      kickout.send_off({spot->x * 65536, unit.legacy.y & ~0xFFFF, spot->z * 65536});
    }
    // Asked after send_off, and also of units that were not sent: one that stays at its work makes
    // the result false.
    all_leave &= kickout.goes();
  }
  return all_leave && somebody_moves;
}

// Sends the unit straight to the given point, without must_leave or find_spot. The fractions are
// dropped, as the record has no room for them.
void TickHost::send_ahead(Slot& slot, const FixedVec3& point) {
  Kickout(*this, slot).send_off({point.x & ~0xFFFF, point.y & ~0xFFFF, point.z & ~0xFFFF});
}

bool send_ahead_of_orders(Match& match, u16 unit, const FixedVec3& point) {
  unit_spawn::Slot& slot = base::at_or_first(match.slots, unit);
  if (!match.movement->ground_runtimes[slot.index]) return false;
  // owner_ref is one more than the player's number: player 0 has 1.
  if (slot.legacy.owner_ref != match.world.local_player + 1u) return false;
  TickHost(match).send_ahead(slot, point);
  return true;
}

void keep_build_site_kickout(Match& match) {
  // The records are saved and restored as raw bytes, so their size is part of the saved form.
  static_assert(sizeof(RuleMemory::KickoutRecord) == 8);
  const auto& rule = match.rules_view()->orders_build_site_kickout;
  if (!rule.kickout) return;
  match.rule_memory->kickout_records.assign(match.slots.size(), {});
  // Neither function captures anything; both reach the match through the user pointer, so it must
  // stay where it is as long as the state is registered. The span points into the live records and
  // copies nothing.
  const auto bytes = [](void* user) {
    const auto& records = static_cast<Match*>(user)->rule_memory->kickout_records;
    return std::span(reinterpret_cast<const u8*>(records.data()), records.size() * sizeof(RuleMemory::KickoutRecord));
  };
  const auto restore = [](void* user, std::span<const u8> saved) {
    auto& records = static_cast<Match*>(user)->rule_memory->kickout_records;
    // Bytes for another number of slots are refused and the records stay as they are: 1000 slots
    // need exactly 8000 bytes.
    if (saved.size() != records.size() * sizeof(RuleMemory::KickoutRecord)) return false;
    std::memcpy(records.data(), saved.data(), saved.size());
    return true;
  };
  add_rule_state(match.rule_memory->rule_state, {"build-site-kickout", &match, bytes, restore});
}

}  // namespace zq::sim::match_runtime
