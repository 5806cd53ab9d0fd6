// Orders of computer players: squads, and the tasks that lead them.
#include <algorithm>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/rules/computer-players/ai.h"

namespace zq::sim::ai {

namespace {

// What the numbers of squads stand for. Squads 2 and 6 attack, 3 and 7 follow them.
enum Squad : u32 { factories = 1, builders = 4, buildings = 5, sea_followers = 7, aircraft = 8, bombers = 9 };
constexpr u32 land_attack = 2, land_followers = 3, sea_attack = 6;

// Limits how many waiting units gather_stragglers looks at in one round; those beyond it wait for
// a later one.
constexpr u32 most_members = 5000;

// --- Setting up ---

ComputerTask task(TaskKind kind, u32 squad) {
  ComputerTask made;
  made.kind = kind;
  made.squad = squad;
  return made;
}

// The wave size starts an attack and the minimum group ends it, so a group that has set out
// doesn't turn back at its first loss. The spread is a squared distance allowed per member, so
// larger groups may stand wider apart.
ComputerTask attack_task(u32 squad, i32 wave, i32 spread, u32 followers) {
  ComputerTask attack = task(TaskKind::attack_group, squad);
  attack.minimum_group = 3;
  attack.wave_size = wave;
  attack.spread = spread;
  attack.other_squad = static_cast<i32>(followers);
  return attack;
}

ComputerTask follow_task(u32 squad, u32 leaders) {
  ComputerTask follow = task(TaskKind::follow, squad);
  follow.other_squad = static_cast<i32>(leaders);
  return follow;
}

}  // namespace

// Replaces the whole record, dropping any earlier tasks, knowledge and holds of this player.
void computer_player_create(ComputerPlayer& player, u8 index, const World& world,
                            const data::match_rules::MatchRulesView& rules) {
  player = {};
  player.active = true;
  player.player = index;
  // The countdown is lowered before it is tested, so the first sorting falls on the 30th tick.
  player.sort_countdown = 30;
  const i32 wave = rules->ai_attack_wave_size.units;
  ComputerTask bombardment = task(TaskKind::bombardment, bombers);
  bombardment.best_point = bombardment.probe_point =
      bombardment.step = {world.map_width / 2 * whole, 0, world.map_height / 2 * whole};
  // The place in this table is the number of the squad the task leads, which is why entry 0 stays
  // blank: squad 0 holds the unassigned. Squad 5 runs the factory task only if the rule asks for
  // it, and otherwise idles.
  const ComputerTask tasks[] = {
      {},
      task(TaskKind::factories, factories),
      attack_task(land_attack, wave, 20000, land_followers),
      follow_task(land_followers, land_attack),
      task(TaskKind::builders, builders),
      task(rules->ai_squad5_factory_tick.on ? TaskKind::factories : TaskKind::idle, buildings),
      attack_task(sea_attack, wave, 50000, sea_followers),
      follow_task(sea_followers, sea_attack),
      task(TaskKind::patrol, aircraft),
      bombardment,
  };
  // The copy checks no bounds, so player.tasks must have room for each entry above.
  std::copy(std::begin(tasks), std::end(tasks), player.tasks);
}

// Chooses a squad under one of two schemes, set by squad_assignment. A result of 0 leaves the unit
// unassigned. Squads 2 and 6 are never chosen here: fighting units start among the followers, and
// gather_stragglers moves them up.
u32 computer_sort_squad(const Unit& unit, const ComputerType& type, bool squad_assignment) {
  const bool armed = unit.state_flags & unit_state::armed;
  const bool flies = type.unit_flags & unit_flag_can_fly;
  if (unit.state_flags & unit_state::structure) {
    if (!squad_assignment) return armed ? buildings : factories;
    // Heavy users of energy join the factories even if they build nothing, because run_factories
    // also switches such units on and off.
    return type.energy_use >= 58.5f || type.builder ? factories : buildings;
  }
  // Asked before flight, so a flying builder goes to the builders and not to the aircraft.
  if (type.builder) return builders;
  if (flies) return aircraft;
  // Depth is asked before weapons: a unit that needs water joins the sea followers even unarmed,
  // while an unarmed one on land gets no squad.
  if (!squad_assignment) return type.min_water_depth >= 1 ? sea_followers : armed ? land_followers : 0;
  // A unit must be bound to land to count here. One with a minimum depth of 0 but a maximum of 200
  // goes with the sea followers, as does an amphibious one.
  const bool on_land =
      type.min_water_depth < 1 && type.max_water_depth < 128 && !(type.unit_flags & unit_flag_amphibious);
  return on_land ? land_followers : sea_followers;
}

// --- Orders to a whole squad ---

void order_squad(const ComputerHost& host, const ComputerPlayer& player, u32 squad, SquadOrder order, bool queue,
                 u16 target, const FixedVec3& point) {
  // Walks all the player's units and compares squad numbers, so no member list can shift while
  // orders go out. Attacks use only the target; moves and patrols use the point and the queue
  // flag. Refusals are ignored.
  for (const Unit& unit : player_units(*host.world, host.world->players[player.player])) {
    if (unit.type_index == 0 || static_cast<u32>(unit.squad) != squad) continue;
    if (order == SquadOrder::move) {
      host.host_order_move(host.user, unit.index, point, queue);
    } else if (order == SquadOrder::attack) {
      host.host_order_attack(host.user, unit.index, target);
    } else {
      host.host_order_patrol(host.user, unit.index, point, queue);
    }
  }
}

bool squad_centroid(const ComputerHost& host, const ComputerPlayer& player, u32 squad, FixedVec3& point) {
  const u32 count = host.host_squad_size(host.user, player.player, squad);
  // For an empty squad the point stays untouched and there is no division by zero. Callers must
  // test the result or give the point a value first.
  if (count == 0) return false;
  i64 x = 0, y = 0, z = 0;
  for (u32 i = 0; i < count; ++i) {
    const Unit& unit = host.world->units[host.host_squad_member(host.user, player.player, squad, i)];
    // Positions are 16.16 fixed point. Fractions are dropped before summing and the average is
    // rounded to whole units: 10.5 and 13.25 give 10 + 13 = 23, and half of that is 11.
    x += unit.x >> 16;
    y += unit.y >> 16;
    z += unit.z >> 16;
  }
  const auto average = [count](i64 sum) { return static_cast<i32>(sum / count) * whole; };
  point = {average(x), average(y), average(z)};
  return true;
}

Unit* nearest_enemy(const ComputerPlayers& players, const ComputerHost& host, const ComputerPlayer& player,
                    const ComputerTask& task, const FixedVec3& point) {
  std::array<u8, player_count> allied{};
  for (u8 other = 0; other < player_count; ++other) allied[other] = host.host_allied(host.user, player.player, other);
  const bool filtered = players.rules->ai_nearest_enemy_filter.rules != 0;
  const bool at_sea = task.other_squad == static_cast<i32>(sea_followers);
  // Submerged units are passed over only if the rule filters at all and the task is not the sea
  // attack, known by having the sea followers as its other squad.
  simulation_state::CandidateFilter filter{.ground_targets = filtered, .skip_submerged = filtered && !at_sea};
  // The filter is captured by reference, so the same search gives a narrower answer once
  // filter.wanted is set below.
  const auto nearest = [&] { return nearest_candidate_unit(*host.world, allied, point.x, point.z, filter); };
  Unit* const enemy = nearest();
  if (!enemy || task.kind != TaskKind::attack_group) return enemy;
  // The first member speaks for the whole group. run_attack_group has already returned if the
  // squad is empty, so there is one to ask.
  const u16 leader = host.host_squad_member(host.user, player.player, task.squad, 0);
  filter.wanted = host.host_whom_it_reaches(host.user, leader);
  if (filter.wanted(*enemy)) return enemy;
  // Nobody waits on the shore for those on an island while there are others.
  Unit* const other = nearest();
  // If the leader can reach nobody, the nearest enemy is still returned, and the group goes for it
  // anyway.
  return other ? other : enemy;
}

// --- One tick of one player ---

namespace {

// Lives for one tick of one player and holds only references. Squad sizes and members are asked
// from the host each time, so a move between squads shows at once in the loops below.
class Turn {
 public:
  Turn(ComputerPlayers& players, const ComputerHost& host, ComputerPlayer& player)
      : players_(players), rules_(players.rules.rules()), host_(host), player_(player), world_(*host.world) {}

  void sort_units();
  void run(ComputerTask& task);

 private:
  void run_factories(const ComputerTask& task);
  void run_attack_group(ComputerTask& task);
  void run_follow(const ComputerTask& task);
  void run_builders(const ComputerTask& task);
  void run_patrol(const ComputerTask& task);
  void run_bombardment(ComputerTask& task);

  void gather_stragglers(const ComputerTask& task);
  bool give_build_job(const Unit& builder, const ComputerType& type);
  void send_home(const Unit& builder);
  void assist_near_base(const Unit& builder);
  FixedVec3 map_edge();

  // The bound is passed on as unsigned, so it must not be negative: -1 would become 4294967295.
  // The result lies below the bound.
  u32 draw(i32 bound) { return host_.host_random(host_.user, static_cast<u32>(bound)); }
  u32 now() const { return static_cast<u32>(world_.game_tick); }
  u32 size(u32 squad) const { return host_.host_squad_size(host_.user, player_.player, squad); }
  Unit& member(u32 squad, u32 i) const {
    return world_.units[host_.host_squad_member(host_.user, player_.player, squad, i)];
  }
  void move_to_squad(const Unit& unit, u32 squad) { host_.host_set_squad(host_.user, unit.index, squad); }
  void order(u32 squad, SquadOrder what, bool queue, const FixedVec3& point, u16 target = 0) {
    order_squad(host_, player_, squad, what, queue, target, point);
  }
  bool captures(const ComputerType& type) const { return type.ability_flags & unit_ability_capture; }
  // A way of `distance` world units in a drawn direction.
  FixedVec3 drawn_way(i32 distance) {
    // The bound of 65536 covers each value a 16-bit angle can take, and thus the full circle.
    const u16 angle = static_cast<u16>(draw(65536));
    return {-unit_movement::sine_scaled(angle, distance * whole), 0,
            -unit_movement::cosine_scaled(angle, distance * whole)};
  }

  ComputerPlayers& players_;
  const data::match_rules::MatchRules& rules_;
  const ComputerHost& host_;
  ComputerPlayer& player_;
  World& world_;
};

void Turn::sort_units() {
  using namespace standing_order;
  const bool assignment = rules_.ai_squad_assignment.rules != 0;
  for (Unit& unit : player_units(world_, world_.players[player_.player])) {
    const ComputerType* type = computer_type(players_, unit.type_index);
    if (!(unit.state_flags & unit_state::selectable) || !type) continue;
    // Which ability makes a unit careful depends on the rule: being a commander under squad
    // assignment, being able to capture without it.
    const bool careful = type->ability_flags & (assignment ? unit_ability_commander : unit_ability_capture);
    // Both standing orders are cleared before the new ones are put in, or old bits would mix with
    // them. This happens on each sorting, also for units already in a squad, so other settings
    // don't last.
    unit.state_flags = (unit.state_flags & ~unit_state::standing_orders) |
                       (careful ? maneuver : roam) << unit_state::move_order_shift |
                       fire_at_will << unit_state::fire_order_shift;
    // Only unassigned units are sorted. Without this test, members of the attack squads would be
    // thrown back among the followers on each pass.
    if (unit.squad != 0) continue;
    if (const u32 squad = computer_sort_squad(unit, *type, assignment)) move_to_squad(unit, squad);
  }
}

void Turn::run(ComputerTask& task) {
  // Each task keeps its own due time, which is set before the work is done. A round that returns
  // early therefore still waits its full interval.
  if (task.kind == TaskKind::none || now() < task.next_due) return;
  switch (task.kind) {
    case TaskKind::factories:
      task.next_due = now() + 30;
      return run_factories(task);
    case TaskKind::attack_group:
      task.next_due = now() + 300;
      return run_attack_group(task);
    case TaskKind::follow:
      task.next_due = now() + 150;
      return run_follow(task);
    case TaskKind::builders:
      task.next_due = now() + 90;
      return run_builders(task);
    case TaskKind::patrol:
      // Gives a wait of 30 to 929 ticks, so patrols don't change at a steady beat.
      task.next_due = now() + draw(900) + 30;
      return run_patrol(task);
    case TaskKind::bombardment:
      task.next_due = now() + draw(150) + 30;
      return run_bombardment(task);
    default:
      return;
  }
}

// --- Factories and what eats their energy ---

void Turn::run_factories(const ComputerTask& task) {
  constexpr u32 standing = unit_state::in_play | unit_state::structure;
  const auto& filter = rules_.ai_factory_tick_filter;
  const Player& owner = world_.players[player_.player];
  for (u32 i = 0; i < size(task.squad); ++i) {
    const Unit& unit = member(task.squad, i);
    const ComputerType* type = computer_type(players_, unit.type_index);
    // The mask includes the dying bit but the expected value doesn't, so one comparison asks for a
    // structure in play that is not dying.
    if (!type || (unit.state_flags & (standing | unit_state::dying)) != standing) continue;
    if (filter.skip_busy_background_queue && host_.host_secondary_order(host_.user, unit.index)) continue;

    const bool consumes = filter.power_toggle ? type->energy_use >= 32 : type->makes_metal != 0;
    if (consumes) {
      // With 400 metal the player is rich from just over 800 energy.
      const bool rich = owner.energy > 2 * owner.metal;
      if (!rich) {
        // Switching off is immediate when energy runs short. Switching on also needs production
        // above demand and succeeds four times in five, so not all consumers need start in the
        // same round. In between, the unit stays as it is.
        host_.host_set_active(host_.user, unit.index, false);
      } else if (owner.energy_produced > owner.energy_requested && draw(5) != 0) {
        host_.host_set_active(host_.user, unit.index, true);
      }
      continue;
    }
    u8 queue_flags = 0, order_flags = 0;
    // A factory gets one unit at a time: while it has a primary order, nothing is picked for it.
    if (type->can_build.empty() || host_.host_primary_order(host_.user, unit.index, queue_flags, order_flags)) continue;
    if (const u16 built = computer_pick_build(players_, host_, player_.player, unit)) {
      host_.host_order_factory(host_.user, unit.index, built, 1);
    }
  }
}

// --- Groups that attack ---

// Sends back who is far from the middle of the group, and takes in who waits near it.
void Turn::gather_stragglers(const ComputerTask& task) {
  const u32 group = task.squad, waiting = static_cast<u32>(task.other_squad);
  if (size(group) == 0) {
    if (size(waiting) == 0) return;
    // An empty group starts with the first waiting unit, so the average below has at least one
    // position to divide by.
    move_to_squad(member(waiting, 0), group);
  }
  i64 x = 0, z = 0;
  for (u32 i = 0; i < size(group); ++i) {
    x += member(group, i).x >> 16;
    z += member(group, i).z >> 16;
  }
  i64 middle_x = 0, middle_z = 0;
  // Reads the middle by reference, so the distances follow it as it moves with each unit dropped.
  const auto distance = [&](const Unit& unit) {
    const i64 dx = (unit.x >> 16) - middle_x, dz = (unit.z >> 16) - middle_z;
    return dx * dx + dz * dz;
  };
  for (;;) {
    const u32 count = size(group);
    middle_x = x / count;
    middle_z = z / count;
    // The last unit stays, so the group can't be emptied here.
    if (count == 1) break;
    const Unit* farthest = &member(group, 0);
    for (u32 i = 1; i < count; ++i) {
      if (distance(member(group, i)) > distance(*farthest)) farthest = &member(group, i);
    }
    // Both sides are squared distances. Five members with a spread of 20000 allow 100000, or about
    // 316 world units from the middle. Each unit dropped shifts the middle and lowers the limit,
    // hence the loop.
    if (distance(*farthest) < i64{count} * task.spread) break;
    x -= farthest->x >> 16;
    z -= farthest->z >> 16;
    move_to_squad(*farthest, waiting);
  }
  // Joiners are collected first and moved afterwards, because moving one would shift the indices
  // of the waiting squad in the middle of the walk.
  std::vector<const Unit*> joining;
  // Uses the size left after the drops and stays fixed while units join, so newcomers don't widen
  // the circle for each other.
  const i64 near = i64{size(group)} * task.spread;
  for (u32 i = 0; i < std::min(size(waiting), most_members); ++i) {
    if (distance(member(waiting, i)) < near) joining.push_back(&member(waiting, i));
  }
  for (const Unit* unit : joining) move_to_squad(*unit, group);
}

void Turn::run_attack_group(ComputerTask& task) {
  if (static_cast<u32>(task.other_squad) != task.squad) gather_stragglers(task);
  const i32 count = static_cast<i32>(size(task.squad));
  if (count == 0) return;
  // With a wave size of 10, nine units wait and ten set out; once attacking, they go on until
  // three or fewer are left.
  if (count <= task.minimum_group || (!task.attacking && count < task.wave_size)) {
    // The group falls back on the first of these squads that has members. If all three are empty
    // there is no home to go to, and it attacks whatever its size.
    for (const u32 home : {+buildings, +factories, +builders}) {
      FixedVec3 point;
      if (!squad_centroid(host_, player_, home, point)) continue;
      task.attacking = false;
      return order(task.squad, SquadOrder::move, false, point);
    }
  }
  task.attacking = true;
  FixedVec3 point;
  squad_centroid(host_, player_, task.squad, point);
  if (const Unit* enemy = nearest_enemy(players_, host_, player_, task, point)) {
    order(task.squad, SquadOrder::attack, false, {}, enemy->index);
  }
}

void Turn::run_follow(const ComputerTask& task) {
  FixedVec3 point;
  // Without leaders the followers keep the orders they have.
  if (size(task.squad) == 0 || !squad_centroid(host_, player_, static_cast<u32>(task.other_squad), point)) return;
  order(task.squad, SquadOrder::move, false, point);
}

// --- Builders ---

bool Turn::give_build_job(const Unit& builder, const ComputerType& type) {
  const u16 built = computer_pick_build(players_, host_, player_.player, builder);
  FixedVec3 site;
  if (built == 0 || !computer_place_build(players_, host_, player_, builder.place(), built, site)) {
    return false;
  }
  const FixedVec3& base = player_.knowledge.base;
  // A third of the map's width and height together, less a margin: if they add up to 4000 world
  // units, this gives (4000 - 160) / 3 = 1280.
  const i32 reach = ((host_.map_width + host_.map_height) * plot_size - 160) / 3;
  const i32 away = base::game_math::truncated_length(site.x - base.x, 0, site.z - base.z);
  // Units that can capture don't take sites this far from the base. The product is 64 bits wide
  // because a large reach in fixed point could overflow 32.
  if (captures(type) && away >= i64{reach} * whole) return false;
  return host_.host_order_build(host_.user, builder.index, built, site);
}

// A commander keeps to the far side of the base.
void Turn::send_home(const Unit& builder) {
  constexpr i32 farthest = 640;
  const FixedVec3& base = player_.knowledge.base;
  // Adding the way from unit to base once more beyond the base mirrors the unit's place. With the
  // base at x 1000 and the unit at 900, it goes to 1100. From over 640 units away, a drawn
  // direction at that distance is used instead.
  FixedVec3 way{base.x - builder.x, 0, base.z - builder.z};
  if (base::game_math::truncated_length(way.x, 0, way.z) > farthest * whole) way = drawn_way(farthest);
  host_.host_order_move(host_.user, builder.index, {base.x + way.x, builder.y, base.z + way.z}, false);
  // Queued behind the move, which replaced the earlier orders; the other way round, the move would
  // wipe out the patrol.
  host_.host_order_patrol(host_.user, builder.index, {base.x, builder.y, base.z}, true);
}

// Repairs and reclaims on the way through the base.
void Turn::assist_near_base(const Unit& builder) {
  constexpr i32 stroll = 320;
  const FixedVec3 position = builder.place();
  const FixedVec3& base = player_.knowledge.base;
  const i32 way[3] = {base.x - position.x, base.y - position.y, base.z - position.z};
  const i32 length = base::game_math::truncated_length(way[0], way[1], way[2]);
  FixedVec3 target = base;
  // This near, the direction to the base means little, and the division in the next branch could
  // overflow or divide by zero.
  if (length < 16 * whole) {
    target = position + drawn_way(stroll);
  } else if (length < stroll * whole) {
    i32 step[3];
    // Stretches the way to 320 units, so the patrol passes through the base and out the other
    // side. From 80 units away the factor is 4 in 16.16 fixed point.
    base::game_math::scale_vector_fixed(step, way, static_cast<i32>((i64{stroll} << 32) / length));
    target = position + FixedVec3{step[0], step[1], step[2]};
  }
  host_.host_order_patrol(host_.user, builder.index, target, false);
}

void Turn::run_builders(const ComputerTask& task) {
  constexpr i32 enough_builders = 4;
  // Units that can capture build only while other hands are few and no hold set by
  // hold_capturer_builds is running.
  const bool spared =
      player_.knowledge.builders < rules_.ai_builder_withhold_threshold.builders && now() >= player_.hold_builds_until;
  for (u32 i = 0; i < size(task.squad); ++i) {
    const Unit& unit = member(task.squad, i);
    const ComputerType* type = computer_type(players_, unit.type_index);
    if (!type || type->can_build.empty() || (captures(*type) && !spared)) continue;
    u8 queue_flags = 0, order_flags = 0;
    const bool busy = host_.host_primary_order(host_.user, unit.index, queue_flags, order_flags);
    // Only a build order protects a unit from a new job; one that is moving or patrolling may be
    // called away.
    if (!busy || !(queue_flags & simulation_state::queue_flag::builds)) give_build_job(unit, *type);
  }
  // A second pass, after all jobs are given, asks for the orders again. Units that just got a job
  // now show as busy, and the rest are sent strolling. Transient orders may be replaced.
  for (u32 i = 0; i < size(task.squad); ++i) {
    const Unit& unit = member(task.squad, i);
    const ComputerType* type = computer_type(players_, unit.type_index);
    u8 queue_flags = 0, order_flags = 0;
    const bool busy = host_.host_primary_order(host_.user, unit.index, queue_flags, order_flags);
    if (!type || (busy && !(order_flags & simulation_state::order_flag::transient))) continue;
    if (!captures(*type)) {
      assist_near_base(unit);
    } else if (player_.knowledge.builders > enough_builders) {
      send_home(unit);
    }
  }
}

// --- Aircraft and guns ---

FixedVec3 Turn::map_edge() {
  const i32 width = host_.map_width * plot_size, height = host_.map_height * plot_size;
  // Gives either the near edge at 0 or the last whole unit inside the far one: for a length of
  // 2048, that is 2047.
  const auto side = [&](i32 length) { return draw(2) != 0 ? 0 : length * whole - whole; };
  FixedVec3 point{};
  if (draw(2) != 0) {
    point.x = static_cast<i32>(draw(width)) * whole;
    point.z = side(height);
  } else {
    point.x = side(width);
    point.z = static_cast<i32>(draw(height)) * whole;
  }
  return point;
}

void Turn::run_patrol(const ComputerTask& task) {
  const FixedVec3& base = player_.knowledge.base;
  const i32 count = static_cast<i32>(size(task.squad));
  if (count < rules_.ai_patrol_group_size.units) {
    // A base less than one whole unit from the origin on both axes counts as not known yet. The
    // cast makes negative coordinates pass as large ones.
    if (static_cast<u32>(base.x | base.z) > 65535) {
      // One move at once, then one or two queued patrol points, each drawn around the base.
      const u32 last = draw(2) + 1;
      for (u32 i = 0; i <= last; ++i) {
        const i32 dx = static_cast<i32>(draw(2 * host_.map_width)) - host_.map_width;
        const i32 dz = static_cast<i32>(draw(2 * host_.map_height)) - host_.map_height;
        order(task.squad, i == 0 ? SquadOrder::move : SquadOrder::patrol, i != 0,
              base + FixedVec3{dx * whole, 0, dz * whole});
      }
      return;
    }
    // Without a known base, a small squad patrols towards the nearest enemy, or gets no order if
    // there is none. With the rule on, it goes to the map edge like a full squad.
    if (!rules_.ai_patrol_null_enemy_skip.on) {
      FixedVec3 point{};
      squad_centroid(host_, player_, task.squad, point);
      if (const Unit* enemy = nearest_enemy(players_, host_, player_, task, point)) {
        order(task.squad, SquadOrder::patrol, true, enemy->place());
      }
      return;
    }
  }
  order(task.squad, SquadOrder::patrol, false, map_edge());
}

void Turn::run_bombardment(ComputerTask& task) {
  constexpr i32 stride = 320, seen_around = 160;
  if (size(task.squad) == 0) return;
  // One round in ten, the search returns to the best point and sets off in a new direction. In the
  // others it goes on along the same line.
  if (draw(10) == 0) {
    task.probe_point = task.best_point;
    task.step = drawn_way(stride);
  }
  task.probe_point += task.step;
  // Points out of sight are not weighed, but the probe still moves across them.
  if (host_.host_point_visible(host_.user, player_.player, task.probe_point)) {
    const i32 weight =
        computer_sighted_weight(players_, player_.knowledge, host_.host_sightings(host_.user, player_.player), world_,
                                task.probe_point, seen_around);
    // Two draws are compared, so a heavier point usually wins but a lighter one still can. A
    // weight of 30 replaces a best of 10 about 82 times in 100, and 10 replaces 30 about 15 times.
    // The best weight may therefore go down.
    const u32 chance = draw(weight);
    if (draw(task.best_weight) < chance) {
      task.best_point = task.probe_point;
      task.best_weight = weight;
    }
  }
  for (u32 i = 0; i < size(task.squad); ++i) {
    const Unit& unit = member(task.squad, i);
    const ComputerType* type = computer_type(players_, unit.type_index);
    if (!type || !(type->ability_flags & unit_ability_attack)) continue;
    // Only units that can't move must have the point in reach already; the others can travel to
    // it.
    if (!unit.has_movement && !host_.host_weapon_reaches(host_.user, unit.index, task.best_point)) continue;
    host_.host_order_attack_point(host_.user, unit.index, task.best_point);
  }
}

}  // namespace

void computer_player_tick_orders(ComputerPlayers& players, const ComputerHost& host, u8 p) {
  ComputerPlayer& player = players.players[p];
  Turn turn(players, host, player);
  // Sorting comes before the tasks, so new units can take part in the same tick. The tasks then
  // run in squad order: attack groups have regrouped before their followers ask where they are.
  if (--player.sort_countdown <= 0) {
    player.sort_countdown = 30;
    turn.sort_units();
  }
  for (ComputerTask& task : player.tasks) turn.run(task);
}

}  // namespace zq::sim::ai
