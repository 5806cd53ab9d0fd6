// The records that the machines of a match tell each other. Players are named by their seats, which all agree on.
#pragma once

#include <string_view>

#include "netgame/match/record-coding.h"
#include "sim/match-runtime/combat/death.h"

namespace zq::netgame::match {

// Those below 64 are the battle room's too, and name players by their network ids.
enum class Kind : u8 {
  chat = 5,
  launch = 8,
  setup = 32,
  alliance = 35,
  team = 36,
  player_state = 64,
  unit_states,
  unit_created,
  unit_finished,
  unit_flags,
  unit_killed,
  health,
  shot,
  interception,
  script,
  feature,
  carry_link,
  transfer,
  commander_placed,
  speed,
  pause,
  gift,
  sight,
  loading,
  vote,
  removal,
  settings,
  build_help,
  departure,
  base_building,
  sprays,
  recorder = 251,
};

// All others must arrive, and in their order.
constexpr bool travels_without_receipt(Kind kind) { return kind == Kind::unit_states || kind == Kind::sprays; }

inline constexpr i32 player_state_spacing = 15, unit_state_spacing = 6;  // ticks
inline constexpr std::size_t longest_record = 1000;                      // fits a datagram

// Kinds of unit, feature and weapon travel by this number, as the order of their tables may differ between machines.
u32 name_id(std::string_view name);

// Slots are used again at once. What is told of another life is late, and no fault of its sender.
struct UnitLife {
  u16 slot = 0;
  u8 life = 0;
  void fields(auto& code) { code(slot, life); }
  bool operator==(const UnitLife&) const = default;
};

struct Pose {
  FixedVec3 place;
  u16 heading = 0;
  i16 pitch = 0, roll = 0;
  void fields(auto& code) { code(place, heading, pitch, roll); }
};

// --- Players ---

struct Launch {
  static constexpr Kind kind = Kind::launch;
  u32 seed = 0;
  std::array<i8, player_count> start_positions{};  // by seat, -1 none
  // By seat, too, as the host has heard of them. Who was slow to hear may not know the last changes.
  std::array<u8, player_count> colours{}, teams{};
  std::array<u16, player_count> allies{};  // a bit for each
  void fields(auto& code) { code(seed, start_positions, colours, teams, allies); }
};

struct Loading {
  static constexpr Kind kind = Kind::loading;
  std::array<u8, 6> progress{};  // percent of each bar
  u8 ready = 0;
  void fields(auto& code) { code(progress, ready); }
};

struct Chat {
  static constexpr Kind kind = Kind::chat;
  std::array<u8, 64> text{};
  void fields(auto& code) { code(text); }
};

struct Setup {
  static constexpr Kind kind = Kind::setup;
  std::array<u8, sizeof(PlayerSetupInfo)> bytes{};
  void fields(auto& code) { code(bytes); }
};

struct Settings {
  static constexpr Kind kind = Kind::settings;
  u16 options = 0;  // of the host's setup
  void fields(auto& code) { code(options); }
};

struct Alliance {
  static constexpr Kind kind = Kind::alliance;
  u32 from_id = 0, to_id = 0;
  u8 allied = 0;
  u32 dealt = 0;  // not 0: the host has decided it
  void fields(auto& code) { code(from_id, to_id, allied, dealt); }
};

struct Team {
  static constexpr Kind kind = Kind::team;
  static constexpr u8 dealt = 0x80;
  u32 player_id = 0;
  u8 team = 0;
  void fields(auto& code) { code(player_id, team); }
};

// Every `player_state_spacing` ticks, and with the same tick again and again while the match stands still.
struct PlayerState {
  static constexpr Kind kind = Kind::player_state;
  u8 player = 0;
  i32 tick = 0;
  std::array<f32, 8> economy{};  // stores, storage, and what came and went in the last second
  std::array<f32, 6> totals{};
  u16 losses = 0, commander_losses = 0;
  u16 allies = 0;  // a bit for each seat
  void fields(auto& code) { code(player, tick, economy, totals, losses, commander_losses, allies); }
};

struct CommanderPlaced {
  static constexpr Kind kind = Kind::commander_placed;
  void fields(auto&) {}
};

// Wishes for a speed, and for a pause, may cross on their way. Each has the next number after the last that its player
// had heard of, so that all machines know the later one.
struct Speed {
  static constexpr Kind kind = Kind::speed;
  u16 speed = 0;
  u8 number = 0;
  void fields(auto& code) { code(speed, number); }
};

struct Pause {
  static constexpr Kind kind = Kind::pause;
  static constexpr u8 held_by_host = 2;  // nobody else may end it
  u8 paused = 0;
  u8 number = 0;
  void fields(auto& code) { code(paused, number); }
};

struct Gift {
  static constexpr Kind kind = Kind::gift;
  static constexpr u8 is_metal = 1, is_surplus = 2;
  u8 from = 0, to = 0, flags = 0;  // a surplus, which is shared by itself, comes back where there is no room for it
  f32 amount = 0;
  void fields(auto& code) { code(from, to, flags, amount); }
  bool metal() const { return flags & is_metal; }
};

struct Sight {
  static constexpr Kind kind = Kind::sight;
  u8 from = 0, to = 0;
  void fields(auto& code) { code(from, to); }
};

struct Vote {
  static constexpr Kind kind = Kind::vote;
  enum Word : u8 { no, yes, proposal, silence };  // the last two open a vote
  u32 id = 0;
  u8 player = 0;  // who is to go
  Word word = no;
  void fields(auto& code) { code(id, player, word); }
};

struct Removal {
  static constexpr Kind kind = Kind::removal;
  u8 player = 0, reason = 0;
  void fields(auto& code) { code(player, reason); }
};

// Never sent: it tells a recording when its machine saw a player go.
struct Departure {
  static constexpr Kind kind = Kind::departure;
  u8 player = 0, reason = 0;
  void fields(auto& code) { code(player, reason); }
};

// One building of the base that the host lets players begin with.
struct BaseBuilding {
  static constexpr Kind kind = Kind::base_building;
  u16 players = 0;  // a bit for each seat
  u32 type = 0;
  i16 x = 0, z = 0;  // world units from the commander
  void fields(auto& code) { code(players, type, x, z); }
};

// --- Units ---

struct UnitCreated {
  static constexpr Kind kind = Kind::unit_created;
  UnitLife unit;
  u32 type = 0;
  Pose pose;
  u8 layer = 0, quarter_turns = 0, finished = 0;
  void fields(auto& code) { code(unit, type, pose, layer, quarter_turns, finished); }
};

struct UnitFinished {
  static constexpr Kind kind = Kind::unit_finished;
  UnitLife unit;
  u16 builder = 0;
  void fields(auto& code) { code(unit, builder); }
};

struct UnitFlags {
  static constexpr Kind kind = Kind::unit_flags;
  UnitLife unit;
  u8 activation = 0;
  void fields(auto& code) { code(unit, activation); }
};

// With the last pose, so that the wreck lies on the same plots everywhere.
struct UnitKilled {
  static constexpr Kind kind = Kind::unit_killed;
  UnitLife unit;
  u8 cause = 0;
  i8 severity = 0;
  u8 corpse_level = 0;
  u16 attacker = 0;
  u8 attacker_player = 0;
  Pose pose;
  f32 build_remaining = 0;
  void fields(auto& code) {
    code(unit, cause, severity, corpse_level, attacker, attacker_player, pose, build_remaining);
  }
};

// To the machine of the target's owner alone.
struct Health {
  static constexpr Kind kind = Kind::health;
  UnitLife target;
  u16 source = 0, amount = 0;
  u8 direction = 0, cause = 0;
  void fields(auto& code) { code(target, source, amount, direction, cause); }
  // No damage: the source asks for the target, whose machine gives it to the first that does.
  bool captures() const {
    return source != 0 && sim::match_runtime::DeathKind{cause} == sim::match_runtime::DeathKind::capture;
  }
};

// The same way.
struct BuildHelp {
  static constexpr Kind kind = Kind::build_help;
  UnitLife frame;
  u16 builder = 0;
  f32 progress = 0;
  void fields(auto& code) { code(frame, builder, progress); }
};

struct Shot {
  static constexpr Kind kind = Kind::shot;
  UnitLife unit;               // slot 0: a meteor
  FixedVec3 position, target;  // a meteor has its velocity as target
  u32 weapon = 0;
  u8 weapon_slot = 0, interceptor = 0;
  u16 heading = 0, pitch = 0, target_unit = 0;
  void fields(auto& code) {
    code(unit, position, target, weapon, weapon_slot, interceptor, heading, pitch, target_unit);
  }
};

// Projectiles have no number that machines share: meant is the nearest of that shooter and weapon.
struct ProjectileRef {
  u16 shooter = 0;
  u32 weapon = 0;
  FixedVec3 position;
  void fields(auto& code) { code(shooter, weapon, position); }
};

struct Interception {
  static constexpr Kind kind = Kind::interception;
  ProjectileRef interceptor, target;
  void fields(auto& code) { code(interceptor, target); }
};

struct Script {
  static constexpr Kind kind = Kind::script;
  UnitLife unit;
  u16 script = 0;
  u8 count = 0;
  std::array<i32, 4> arguments{};
  void fields(auto& code) {
    code(unit, script, count);
    for (u32 i = 0; i < count && i < arguments.size(); ++i) code(arguments[i]);
  }
};

struct CarryLink {
  static constexpr Kind kind = Kind::carry_link;
  static constexpr u8 declined = 4;  // in `mode`: the unit does not ride there
  UnitLife unit, carrier;            // carrier 0 sets the unit down
  i8 piece = 0;
  u8 mode = 0;        // the layer it moves in
  FixedVec3 place{};  // where the unit is, and so where it is set down
  void fields(auto& code) { code(unit, carrier, piece, mode, place); }
};

struct Transfer {
  static constexpr Kind kind = Kind::transfer;
  UnitLife unit;
  u8 owner = 0;
  Pose pose;
  i16 health = 0;
  f32 build_remaining = 0;
  std::array<u8, 3> stockpiles{};
  void fields(auto& code) { code(unit, owner, pose, health, build_remaining, stockpiles); }
};

// Between a builder's nozzle and a box, in whole world units.
struct Spray {
  using Point = std::array<i16, 3>;
  enum Beat : u8 { on_even_ticks = 1, on_odd_ticks = 2 };
  Point nozzle{}, corner{};
  std::array<u8, 3> size{};
  u8 inward = 0, beats = 0;
  void fields(auto& code) {
    u8 manner = static_cast<u8>(beats << 1 | inward);
    code(nozzle, corner, size, manner);
    inward = manner & 1;
    beats = manner >> 1;
  }
};

// All of one machine. They take the place of those that it told before.
struct Sprays {
  static constexpr Kind kind = Kind::sprays;
  std::vector<Spray> all;
  void fields(auto& code) {
    auto count = static_cast<u8>(all.size());
    code(count);
    all.resize(count);
    for (Spray& spray : all) code(spray);
  }
};

// --- The map ---

enum class FeatureFate : u8 { none, burning, falling, reclaimed };  // what is just happening to it

struct Feature {
  static constexpr Kind kind = Kind::feature;
  enum Change : u8 { ignited, destroyed, reclaimed, resurrected, hit, settled, doubted, answered };
  Change change = ignited;
  u16 column = 0, row = 0;
  u32 what = 0;  // the weapon of a hit; else the feature that now has its first plot there, 0 none
  FeatureFate fate = FeatureFate::none;
  void fields(auto& code) { code(change, column, row, what, fate); }
};

}  // namespace zq::netgame::match
