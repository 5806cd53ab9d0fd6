// Field: the match that a battle is fought in, and all that it tells the program.
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <string_view>
#include <type_traits>

#include "base/measures.h"
#include "data/mission-types.h"
#include "sim/battles/battles.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/weapon-execution.h"
#include "sim/small-game.h"
#include "view/selection.h"

namespace zq::test {
namespace {

namespace environment = sim::world_environment;
using sim::match_runtime::Match;
using Slot = sim::unit_spawn::Slot;

// Each map is loaded once and kept for later battles; what is changed here is changed in a copy,
// so one battle's rules can't reach the next. The key is only a view, so the characters of the
// map's name must outlive the cache. The battle's own prepare comes last and may override the unit
// limit and the resuming flag.
MatchSetup setup_of(const Battle& battle, bool resuming) {
  static std::map<std::string_view, MatchSetup> maps;
  const auto known = maps.find(battle.map);
  MatchSetup setup = known != maps.end() ? known->second
                                         : maps.emplace(battle.map, small_game().whole_setup(battle.map)).first->second;
  setup.units_per_player = 60;
  setup.resuming = resuming;
  if (battle.prepare) battle.prepare(setup);
  return setup;
}

// Pieces fly apart by their polygons.
i32 polygons_of(const formats::objects3d::Model& model, u32 piece,
                std::vector<sim::effect_particles::PiecePrimitive>& out) {
  out.clear();
  for (const auto& polygon : model.objects[piece].primitives) {
    auto& one = out.emplace_back();
    one.colour = static_cast<i32>(polygon.colour);
    // The kind is the full number of corners, even where the array below has room for fewer; the
    // copy stops at whichever is smaller.
    one.kind = static_cast<u32>(polygon.vertices.size());
    std::copy_n(polygon.vertices.begin(), std::min<std::size_t>(one.kind, std::size(one.vertices)), one.vertices);
  }
  return -1;
}

}  // namespace

// As the program does: the last fighter of each side that must not fall.
void name_commanders(Match& match) {
  const char* const names[] = {"ARMCOM", "CORCOM"};
  match.world.side_count = 2;
  for (u8 player = 0; player < 2; ++player) {
    std::string_view(names[player]).copy(match.world.sides[player].commander, 31);
    match.world.setups[player].side = player;
    // Stored one higher than the place in setups: player 0 uses setups[0] and gets index 1.
    match.world.players[player].setup_index = player + 1u;
  }
}

// --- Who listens ---

struct Field::Listener final : sim::unit_effects::Sink {
  // Hooks itself into the match, so that whatever is reported there ends up in the field's running
  // hash through hear. The hooks and the services keep plain pointers to this object and to its
  // effects, so it must stay in place for as long as the match may call them. The first number
  // given to hear tells the kinds of event apart; changing one changes the hash of every battle in
  // which that event occurs.
  explicit Listener(Field& owner) : field(owner) {
    Match& match = field.match;
    effects.bind(match);
    field.fixture->services.effects = &effects;
    match.listeners->event_hooks = {
        this,
        [](void* user, World&, u16 unit) { hear(user, 1, unit); },
        [](void* user, World&, u16 unit, u16 builder) { hear(user, 2, unit, builder); },
        [](void* user, World&, Projectile& shot, auto source, const FixedVec3* aim, u16 target) {
          // A missing aim is heard as a zero vector, so a shot adds the same number of words with
          // or without one.
          hear(user, 3, shot.weapon, target, source, aim ? *aim : FixedVec3{}, shot.position, shot.velocity,
               shot.expiry_tick, shot.heading, shot.pitch);
        },
        [](void* user, World&, Projectile& shot, Slot* hit) {
          hear(user, 4, shot.weapon, hit ? hit->index : 0, shot.position, shot.state);
        },
        [](void* user, World&, u16 unit, u16 source, i16 amount, u8 kind) {
          hear(user, 5, unit, source, amount, kind);
        },
        [](void* user, World&, u16 unit, const sim::match_runtime::KillOutcome& kill, bool settled_elsewhere) {
          hear(user, 6, unit, kill.severity, kill.corpse_level, kill.kind, settled_elsewhere);
        }};
    match.listeners->statistics_hooks = {this, [](void* user, u8 source, u8 target) { hear(user, 7, source, target); },
                                         [](void* user, u8 attacker) { hear(user, 8, attacker); }};
    // The first answer depends on nothing but the length of the name: true for four letters, false
    // for five. It is the same on every machine and needs no sound files.
    match.listeners->sound_hook = {
        this, [](void*, const char* name) { return std::string_view(name).size() % 2 == 0; },
        [](void* user, const char* name, const sim::match_runtime::PointSound& sound, Match&) {
          hear(user, 9, std::string_view(name), sound.position, sound.volume, sound.positional, sound.dx, sound.dy,
               sound.view_size, sound.map_size);
        },
        [](void* user) {
          // The view is read at each call, so the area follows the camera when a battle moves it.
          const WorldView& view = static_cast<Listener*>(user)->field.view;
          return sim::match_runtime::HeardArea{view.camera_x, view.camera_z, 640 / plot_size, 480 / plot_size};
        }};
    match.listeners->selection_hook = sim::selection::selection_listener(field.view);
    // Texts are heard; the last hook hands the event's name back unchanged and adds nothing to the
    // hash.
    match.listeners->scenario_hooks = {this,
                                       [](void* user, const char* text) { hear(user, 10, std::string_view(text)); },
                                       [](void*, const char* event, const FixedVec3&) { return event; }};
    match.listeners->announcement_hook = {
        this, [](void* user, Slot& unit, data::UnitAnnouncementCategory event, const char* caption) {
          hear(user, 11, unit.index, number_of(event), std::string_view(caption ? caption : ""));
        }};
    match.listeners->kill_board_hooks = {this,
                                         [](void* user, u8 attacker, i32 score) { hear(user, 13, attacker, score); }};
    match.listeners->death_hook = {this, [](void* user, u8 player) { hear(user, 15, player); }};
    match.listeners->respawn_hooks = {this, [](void* user) { hear(user, 16); }, [](void* user) { hear(user, 17); }};
    match.listeners->replication_hooks = replication_hooks();
    // The meteors move only through this hook; without it no stone would be dropped, whatever the
    // map asks for.
    match.listeners->tick_hook = {this, [](void* user) { static_cast<Listener*>(user)->step_meteors(); }};
  }

  // What other machines would be told.
  sim::match_runtime::ReplicationHooks replication_hooks() {
    sim::match_runtime::ReplicationHooks hooks;
    hooks.user = this;
    hooks.unit_created = [](void* user, u16 unit) { hear(user, 20, unit); };
    hooks.unit_flags_changed = [](void* user, u16 unit, u8 flags) { hear(user, 21, unit, flags); };
    hooks.player_status_changed = [](void* user) { hear(user, 22); };
    hooks.script_started = [](void* user, u16 unit, i32 script, u8 count, const std::array<i32, 4>& arguments) {
      hear(user, 23, unit, script, count, arguments[0], arguments[1], arguments[2], arguments[3]);
    };
    hooks.shot_fired = [](void* user, const sim::match_runtime::ShotEvent& shot) {
      hear(user, 24, shot.weapon, shot.position, shot.target, shot.interceptor, shot.heading, shot.pitch,
           shot.target_unit.index, shot.unit.index, shot.slot);
    };
    hooks.unit_killed = [](void* user, u16 unit, const sim::match_runtime::KillOutcome& outcome) {
      hear(user, 25, unit, outcome.severity, outcome.corpse_level);
    };
    hooks.feature_changed = [](void* user, sim::feature_runtime::FeatureChange change, i32 column, i32 row, u16 unit) {
      hear(user, 26, static_cast<i32>(change), column, row, unit);
    };
    hooks.carry_link_changed = [](void* user, u16 unit, u16 carrier, i8 piece, u8 mode) {
      hear(user, 27, unit, carrier, piece, mode);
    };
    hooks.local_player_ticked = [](void* user, zq::Player& player) { hear(user, 28, player.player_id); };
    // One more than the unit's number, so a route is never 0: unit 5 gets route 6.
    hooks.health_route = [](void*, u16 unit) { return u64{1} + unit; };
    hooks.health_shared = [](void* user, u64 route, const sim::unit_health::HealthEvent& event) {
      hear(user, 29, route, event.target.index, event.source.index, event.amount, event.direction, event.kind);
    };
    hooks.shot_intercepted = [](void* user, Projectile& interceptor, Projectile& target) {
      hear(user, 30, interceptor.weapon, target.weapon, target.position.x);
    };
    hooks.unit_finished = [](void* user, u16 unit, u16 builder) { hear(user, 31, unit, builder); };
    hooks.unit_transferred = [](void* user, u16 unit, u8 owner) { hear(user, 32, unit, owner); };
    hooks.commander_placed = [](void* user) { hear(user, 33); };
    hooks.build_helped = [](void* user, u16 unit, u16 builder, f32 progress) {
      // Progress is heard in steps of a hundred-thousandth, cut toward zero: 0.25 becomes 25000.
      // Smaller differences don't show in the hash.
      hear(user, 34, unit, builder, static_cast<i32>(progress * 100'000));
    };
    return hooks;
  }

  void effect(const sim::unit_effects::Event& event) override {
    hear(this, 12, event.unit.index, event.kind, event.piece, event.type, event.value, event.debris_flags, event.a,
         event.b, event.velocity, event.lifetime);
  }

  // Folds the values into told one 32-bit word at a time, in the order of the arguments. Each step
  // can be undone (xor, an odd factor, a shifted xor), so two runs that have once come apart stay
  // apart while they hear the same words. The order of events therefore counts as much as what
  // they hold.
  template <class... Values>
  static void hear(void* user, const Values&... values) {
    u64& told = static_cast<Listener*>(user)->field.told;
    const auto word = [&told](u32 value) {
      told = (told ^ value) * 0x9E3779B97F4A7C15;
      told ^= told >> 31;
    };
    const auto each = [&word]<class Value>(const Value& value) {
      if constexpr (std::is_same_v<Value, FixedVec3>) {
        for (const i32 part : {value.x, value.y, value.z}) word(static_cast<u32>(part));
      } else if constexpr (std::is_same_v<Value, std::string_view>) {
        // Only the letters are heard, not their number, so an empty text adds nothing. The cast to
        // u8 gives the same word whether char is signed or not.
        for (const char letter : value) word(static_cast<u8>(letter));
      } else if constexpr (std::is_floating_point_v<Value>) {
        // Floating-point values are compared by their bits as f32, so even a difference in the
        // last place changes the hash.
        word(std::bit_cast<u32>(static_cast<f32>(value)));
      } else {
        // Keeps the low 32 bits only; whoever has a wider value must pass its upper half
        // separately, as note does.
        word(static_cast<u32>(value));
      }
    };
    (each(values), ...);
  }

  // The program drops the stones that a map asks for.
  void step_meteors() {
    const environment::MeteorHost host{
        &field.match,
        [](void* match) {
          // The stones draw from the match's own random numbers, so each draw here also shifts
          // what the match draws afterwards. The result lies between 0 and 32767: a seed of 1
          // becomes 2745024, and its upper bits give 41.
          u32& seed = static_cast<Match*>(match)->random_lcg;
          seed = seed * 214013 + 2531011;
          return static_cast<i32>(seed >> 16 & 0x7FFF);
        },
        [](void* match, const char* name) {
          const auto* weapon = static_cast<Match*>(match)->inputs.weapons->find(name);
          // Zero means that there is no such weapon, so ids are moved up by one: id 0 is given as
          // 1.
          return weapon ? weapon->id + 1 : 0;
        },
        [](void* match, i32 weapon, const FixedVec3& position, const FixedVec3& velocity) {
          launch_meteor(*static_cast<Match*>(match), weapon, position, velocity, true);
        }};
    // The reset must come before the first step. A match that goes on from a later tick never
    // passes here with 1 and keeps the meteors that the field already has.
    if (field.match.world.game_tick == 1) environment::reset_meteors(field.meteors, field.match.world, host);
    environment::step_meteors(field.meteors, field.match.world, host);
  }

  Field& field;
  sim::unit_effects::OfflineEffects effects{*this};
};

// The listener is made last because its constructor reaches into the fixture, the match and the
// view. What happens while the fixture is built is therefore not heard.
Field::Field(const Battle& battle, bool resuming)
    : fixture(std::make_unique<MatchFixture>(setup_of(battle, resuming))),
      match(**fixture),
      view(match.world),
      listener_(std::make_unique<Listener>(*this)) {
  match.world.game_options |= game_option::features_take_damage;
  for (u8 player = 0; player < player_count; ++player) match.world.players[player].board_rank = player;
  // Time is counted from the ticks, 33 for each, so tick 30 reads 990 however fast the test runs.
  // That keeps runs repeatable.
  match.inputs.clock = [this] { return 33 * static_cast<u32>(match.world.game_tick); };
  match.inputs.piece_primitives = polygons_of;
  // Both ends are included: 767 - 128 + 1 = 640 and 511 - 32 + 1 = 480, the same size that the
  // listener uses for the area that is heard.
  constexpr i32 screen[] = {128, 32, 767, 511};
  std::copy_n(screen, 4, view.view_rect);
  view.camera_x = view.camera_z = 500;
  pay();
  if (!battle.computers) return;
  // Controllers and difficulty are set before the computer players are configured. If that fails,
  // the test is marked as failed, but the battle still goes on.
  for (const u8 player : {0, 1}) match.world.players[player].controller = controller::computer;
  match.world.ai_difficulty = 2;
  EXPECT_TRUE(sim::ai::configure_match_computer_players(match, small_game().text("ai/default.txt"),
                                                        small_game().text("gamedata/sidedata.tdf"), false));
}

// Defined here because the listener is a complete type only in this file, and its owning pointer
// needs that to delete it.
Field::~Field() = default;

// A unit that finds no place comes back as 0 and fails the test without ending it, so the orders
// that follow may still be given to unit 0.
u16 Field::add(u8 player, std::string_view name, i32 x, i32 z, bool finished) {
  const u16 unit = fixture->add(player, type(name), x, z, finished);
  EXPECT_NE(unit, 0) << name << " cannot stand at " << x << ", " << z;
  return unit;
}

// Takes whole map units and gives fixed-point ones. The height is sampled at the scaled place but
// comes back in whole units, so it is scaled as well. Places off the map are not pulled back.
FixedVec3 Field::at(i32 x, i32 z) {
  return {x * whole, match.sample_terrain_height(x * whole, z * whole) * whole, z * whole};
}

u16 Field::type(std::string_view name) const { return small_game().type(name); }

// Sets the stores, adds nothing: 300 or 4900 both become 5000. Capacity is raised along with the
// amounts, so the full sum fits.
void Field::pay() {
  for (zq::Player& player : std::span(match.world.players).first(player_count)) {
    player.energy_storage = player.metal_storage = player.start_energy_storage = player.start_metal_storage = 5000;
    player.energy = player.metal = 5000;
    player.start_storage_granted = 1;
  }
}

void Field::tick() { fixture->tick(); }

void Field::note(std::initializer_list<i64> values) {
  // Each value is heard as two words, low half first: 5 gives 5 and 0, while -1 gives two words
  // with all bits set.
  for (const i64 value : values) Listener::hear(listener_.get(), value, value >> 32);
}

}  // namespace zq::test
