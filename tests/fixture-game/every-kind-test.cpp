// From each side a skirmish is won in which every kind of unit was built. ZQ_FULL_LENGTH=1 prints what each of them
// did.
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <set>

#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "skirmish.h"

namespace zq::test {
namespace {

namespace kinds = data::mission_types;

// Sums for one kind of unit of player 0, not for a single unit. carried grows once per look() for
// each unit then aboard, so one ride seen in four looks adds 4.
struct Deeds {
  u32 built = 0, shots = 0, carried = 0;
  i64 damage = 0;
};

// Plays the side of player 0. The hooks tally deeds while the match runs, and look() reads those
// tallies to choose what to build next and where to send idle units.
class Quartermaster {
 public:
  static constexpr u32 glance = 3 * second;

  // The build lists must be read before add_products() walks them from the commander down. The
  // hooks get this as a raw pointer, so the object must stay where it is until the destructor
  // clears them.
  explicit Quartermaster(Skirmish& skirmish) : skirmish_(skirmish), match_(*skirmish), base_(skirmish.starts[0]) {
    read_build_lists();
    add_products(skirmish.unit(skirmish.commanders[0]).type_index);
    auto& hooks = match_.listeners->event_hooks;
    hooks.user = this;
    hooks.unit_finished = [](void* user, zq::World& world, u16 unit, u16) {
      if (world.units[unit].player_id == 0) ++of(user, world, unit).built;
    };
    hooks.shot_placed = [](void* user, zq::World& world, Projectile& shot, sim::match_runtime::ShotSource,
                           const FixedVec3*, u16) {
      const auto unit = shot.source_unit.index;
      if (shot.source_unit && world.units[unit].player_id == 0) ++of(user, world, unit).shots;
    };
    // Only harm done by player 0 to player 1 counts; source 0 stands for no unit, so such damage
    // goes to nobody.
    hooks.unit_damaged = [](void* user, zq::World& world, u16 unit, u16 source, i16 amount, u8) {
      if (world.units[unit].player_id == 1 && source && world.units[source].player_id == 0)
        of(user, world, source).damage += amount;
    };
  }
  ~Quartermaster() { match_.listeners->event_hooks = {}; }

  void look() {
    zq::Player& stores = match_.world.players[0];
    stores.energy = stores.energy_storage, stores.metal = stores.metal_storage;
    attacking_ = match_.world.game_tick > static_cast<i32>(14 * minute);
    for (const zq::Unit& unit : match_.state.units) {
      if (unit.type_index == 0 || unit.player_id != 0 || unit.build_remaining != 0) continue;
      if (unit.carried_by != no_unit) ++deeds[unit.type_index].carried;
      // build() answers true for whatever has a build list, even when it ordered nothing, so
      // builders and works never reach fight().
      if (!build(unit)) fight(unit);
    }
  }

  std::set<u16> wanted;  // every kind that this side can build
  std::map<u16, Deeds> deeds;

 private:
  static Deeds& of(void* user, const zq::World& world, u16 unit) {
    return static_cast<Quartermaster*>(user)->deeds[world.units[unit].type_index];
  }
  // The lists keep the order of the files, and build() relies on it: it takes the first kind still
  // missing, and a works goes on with the front entry.
  void read_build_lists() {
    formats::tdf::OwnedDocument sides;
    if (!sides.parse(small_game().text("gamedata/sidedata.tdf"))) return;
    const auto* lists = formats::tdf::find_child(&sides.root, "CANBUILD");
    for (u32 i = 0; i < formats::tdf::child_count(lists); ++i) {
      const auto* list = formats::tdf::child_at(lists, i);
      for (u32 j = 0; j < list->property_count; ++j)
        products_[type(list->name)].push_back(type(formats::tdf::find_text(list, list->properties[j].key)));
    }
    formats::tdf::OwnedDocument more;  // what a later page of the works shows
    if (!more.parse(small_game().text("download/fxlab.tdf"))) return;
    for (u32 i = 0; i < formats::tdf::child_count(&more.root); ++i) {
      const auto* entry = formats::tdf::child_at(&more.root, i);
      products_[type(formats::tdf::find_text(entry, "UNITMENU"))].push_back(
          type(formats::tdf::find_text(entry, "UNITNAME")));
    }
  }
  // A kind is followed further only when first inserted, which ends the recursion where a builder
  // makes a works that makes the builder again. Deeper calls may add entries to products_ during
  // the loop; std::map keeps the reference to this list valid.
  void add_products(u16 builder) {
    for (const u16 product : products_[builder])
      if (wanted.insert(product).second) add_products(product);
  }
  const UnitDef& definition(u16 type) const { return match_.world.unit_defs[type]; }
  bool idle(u16 unit) {
    const auto* order = match_.unit_views[unit].queue.primary;
    return !order || order->kind == kinds::standby || order->kind == kinds::vtol_standby;
  }
  // Unfinished units count too, so a kind already under way is not ordered a second time.
  u32 standing(u16 type) {
    return static_cast<u32>(
        std::ranges::count_if(match_.state.units, [&](const zq::Unit& unit) { return unit.type_index == type; }));
  }
  // The nearest free ground with a lane around it; for ships and what floats, the nearest free water.
  std::optional<Spot> place_for(u16 type) {
    const UnitDef& unit = definition(type);
    const Spot foe = skirmish_.starts[1];
    const bool guards = (unit.ability_flags & unit_ability_attack) && unit.footprint_x == 2;
    // Towers stand where the enemy comes from.
    const f64 ahead = guards ? 260 / distance(base_, foe) : 0;
    const Spot middle{base_.x + static_cast<i32>(ahead * (foe.x - base_.x)),
                      base_.z + static_cast<i32>(ahead * (foe.z - base_.z))};
    const i32 side = static_cast<i32>(skirmish_.setup.map.width);
    std::optional<Spot> best;
    f64 least = 1e9;
    // Starting at 2 keeps the shift by -2 below from leaving the map.
    for (i32 row = 2; row < side - 10; ++row) {
      for (i32 column = 2; column < side - 10; ++column) {
        // A square measures 16, and the spot is the middle of the footprint: column 10 with 4
        // squares across gives 160 + 32 = 192.
        const Spot at{column * 16 + unit.footprint_x * 8, row * 16 + unit.footprint_z * 8};
        const f64 away = distance(at, middle);
        // The distance tests come first, so sites are examined only where they would beat the best
        // so far.
        if (distance(at, base_) < 110 || away >= least) continue;
        // The footprint must also fit when shifted two squares diagonally either way; that is what
        // leaves the lane.
        const auto clear = [&](i32 by) { return site_clear_for(match_, type, column + by, row + by, 0, 1, 0); };
        if (clear(0) && clear(-2) && clear(2)) least = away, best = at;
      }
    }
    return best;
  }

  // Whatever is still missing comes first; then the works go on with fighters.
  bool build(const zq::Unit& unit) {
    const auto& products = products_[unit.type_index];
    if (products.empty() || !idle(unit.index)) return !products.empty();
    const bool works = !unit.has_movement;
    for (const u16 product : products) {
      // A kind counts as done once one was finished, so a lost unit is not replaced here.
      if (standing(product) || deeds[product].built) continue;
      if (works) {
        queue_factory_build(match_, unit.index, product, 1);
        return true;
      }
      // Without a place the loop goes on, so one kind that fits nowhere does not block the next.
      if (const auto at = place_for(product)) {
        issue_mobile_build(match_, unit.index, product, at->point(), false, 0);
        return true;
      }
    }
    // Tested before ordering two: with 13 standing the order still goes out and can make 15.
    if (works && standing(products.front()) < 14) queue_factory_build(match_, unit.index, products.front(), 2);
    return true;
  }

  u16 nearest_enemy(const zq::Unit& unit) {
    u16 nearest = 0;
    f64 least = 1e9;
    for (const zq::Unit& other : match_.state.units) {
      if (other.type_index == 0 || other.player_id != 1) continue;
      const f64 away = distance(spot_of(other), spot_of(unit));
      if (away < least) least = away, nearest = other.index;
    }
    return nearest;
  }
  bool loads_rounds(const zq::Unit& unit) const {
    // weapon_type counts from 1, with 0 for none: 5 reads weapon_defs[4].
    const u32 weapon = unit.weapons[0].weapon_type;
    return weapon && (match_.world.weapon_defs[weapon - 1].flags & weapon_flag_stockpile);
  }
  void fight(const zq::Unit& unit) {
    const UnitDef& own = definition(unit.type_index);
    if (loads_rounds(unit)) {
      // Loading begins long before attacking_ turns true, one round at a time. The attack order
      // below does not ask for an idle unit, only for a round in store.
      if (idle(unit.index)) change_queued_count(match_, unit.index, kinds::build_weapon, 0, 1);
      if (attacking_ && unit.weapons[0].stockpile)
        issue_attack_ground(match_, unit.index, skirmish_.starts[1].point(), false);
      return;
    }
    if (!idle(unit.index)) return;
    if (own.transport_capacity > 0) return carry(unit);
    const bool armed = own.ability_flags & unit_ability_attack;
    if (unit.has_movement && armed && attacking_) issue_attack_command(match_, unit.index, nearest_enemy(unit), false);
  }
  void carry(const zq::Unit& unit) {
    for (const zq::Unit& other : match_.state.units) {
      const bool fits = other.type_index && other.player_id == 0 && other.has_movement && other.build_remaining == 0 &&
                        !(definition(other.type_index).unit_flags & unit_flag_can_fly) &&
                        other.index != skirmish_.commanders[0] && other.carried_by == no_unit && idle(other.index);
      if (!fits) continue;
      issue_load(match_, unit.index, other.index, false);
      issue_unload(match_, unit.index, base_.point(), true);
      return;
    }
  }

  Skirmish& skirmish_;
  sim::match_runtime::Match& match_;
  Spot base_;
  std::map<u16, std::vector<u16>> products_;
  bool attacking_ = false;  // not before the slowest had time to load
};

}  // namespace

TEST(EveryKind, IsBuiltInASkirmishThatIsWon) {
  for (const bool as_core : {false, true}) {
    Skirmish skirmish("fjord", 8, easy, false, as_core);
    Quartermaster master(skirmish);
    const auto all_built = [&] {
      return std::ranges::all_of(master.wanted, [&](u16 type) { return master.deeds[type].built > 0; });
    };
    skirmish.run_until(
        [&] {
          if (!skirmish.over() && skirmish->world.game_tick % Quartermaster::glance == 0) master.look();
          return skirmish.over();
        },
        60 * minute);
    std::vector<std::string> missing;
    for (const u16 type : master.wanted) {
      const UnitDef& unit = skirmish->world.unit_defs[type];
      // Indexing adds an entry of zeros for a kind that was never built, so it still gets its
      // line.
      const Deeds& deeds = master.deeds[type];
      if (!deeds.built) missing.push_back(unit.unit_name);
      if (std::getenv("ZQ_FULL_LENGTH"))
        std::printf("%-9s %-16s built %2u  shots %4u  damage %6lld  carried %u\n", unit.unit_name, unit.name,
                    deeds.built, deeds.shots, static_cast<long long>(deeds.damage), deeds.carried);
    }
    skirmish.tell("fjord", 8);
    EXPECT_TRUE(all_built());
    EXPECT_THAT(missing, testing::IsEmpty()) << (as_core ? "CORE" : "ARM");
    // Being over is not enough: player 0 must be the one left.
    EXPECT_TRUE(skirmish.alive(0) && !skirmish.alive(1)) << (as_core ? "CORE" : "ARM");
  }
}

}  // namespace zq::test
