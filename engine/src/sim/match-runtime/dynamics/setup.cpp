// Which kinds of unit move as bodies, and how heavy and strong they are.
#include <stdexcept>

#include "base/ascii.h"
#include "base/game-math.h"
#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "formats/tnt.h"
#include "sim/match-runtime/dynamics/match-dynamics.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/models/physics/wide-products.h"
#include "sim/models/physics/word-hash.h"
#include "sim/orders/units/unit-spawn.h"

namespace zq::sim::match_runtime {

using namespace rigid_dynamics;
using model_runtime::ArticulationProfile;
using model_runtime::derive_articulation_profile;
using model_runtime::derive_supported_articulation_profile;
using model_runtime::derive_vehicle_articulation_profile;
using unit_movement::DriveProfile;

namespace {

// Every mass, length and strength below is worked out at this scale, which is why configuration
// refuses a world with another one.
constexpr WorldScale authored_scale = 4;
constexpr i64 one_whole = 65536, heavy_mass = 50000;
constexpr u32 shared_group = 1;

struct AuthoredMass {
  std::string_view unit;
  i64 mass = 0;
  bool reference = false;  // its strength goes by this mass, whatever a match makes of it
  bool balanced = false;   // stands on its own legs
};
// The first matching row wins. A `reference` row counts as such only in supported mode, where the
// loaded type may replace its mass; the commanders and "armpw" keep the mass given here.
constexpr AuthoredMass authored_masses[] = {
    {"armcom", 100000, false, true},  {"corcom", 140000, false, true}, {"armpw", 12000, false, true},
    {"corak", 8000, true, true},      {"armfast", 14000, true, false}, {"armwar", 26000, true, false},
    {"armjeth", 12000, true, false},  {"armzeus", 32000, true, false}, {"corpyro", 24000, true, false},
    {"armham", 28000, true, false},   {"corthud", 32000, true, false}, {"armrock", 24000, true, false},
    {"corstorm", 28000, true, false}, {"corcan", 50000, true, false},
};

// What `authored_machine` found, with `reference` already narrowed by the mode: it is false
// throughout balanced mode.
struct Machine {
  i64 mass = 0;
  bool reference = false, vehicle = false;
};

// Needs a mobile type that can attack or build, does not fly, hover or float, and whose movement
// class begins with "tank". A type without a definition has an empty class name and so fails.
// Models with a walking structure are left out even when the class fits.
bool is_ground_vehicle(const Match& match, u32 type, const formats::objects3d::Model& model) {
  constexpr std::string_view tank = "tank";
  const UnitDef& def = match.state.unit_defs[type];
  const auto* const definition = match.inputs.type_fields[type].definition;
  const std::string_view movement = definition ? definition->movement_class_name : std::string_view{};
  const bool works = (def.ability_flags & unit_ability_attack) || (def.unit_flags & unit_flag_builder);
  return def.bmcode == 1 && (def.ability_flags & unit_ability_move) && works && def.max_velocity > 0 &&
         !(def.unit_flags & (unit_flag_can_fly | unit_flag_can_hover | unit_flag_floater)) &&
         movement.size() >= tank.size() && base::same_letters(movement.substr(0, tank.size()), tank) &&
         !model_runtime::has_source_walking_structure(model);
}

// The table goes before the vehicle test, so a listed unit never gets its mass from its model. An
// empty result means the type has no body in this mode.
std::optional<Machine> authored_machine(const Match& match, u32 type, const formats::objects3d::Model& model,
                                        ModernDynamicsMode mode) {
  const UnitDef& def = match.state.unit_defs[type];
  for (const AuthoredMass& row : authored_masses) {
    if (!base::same_letters(row.unit, def.unit_name)) continue;
    // Ends the search instead of going on: a listed unit that cannot balance must not fall through
    // to another rule.
    if (mode == ModernDynamicsMode::balanced && !row.balanced) return {};
    return Machine{row.mass, row.reference && mode == ModernDynamicsMode::supported, false};
  }
  // Vehicles exist only in supported mode, and their mass comes from the model and its hit points.
  if (mode == ModernDynamicsMode::balanced || !is_ground_vehicle(match, type, model)) return {};
  return Machine{model_runtime::ground_vehicle_mass(model, static_cast<i32>(def.max_damage), authored_scale), false,
                 true};
}

// --- Strength ---

DriveProfile authored_drive_profile(i64 mass, const ArticulationProfile& profile, ModernDynamicsMode mode) {
  const bool light = mass < heavy_mass, supported = mode == ModernDynamicsMode::supported;
  // Supported units draw on one of two fixed strengths, not on their own mass: 28000 gets 12000,
  // while 50000 is no longer light and gets 100000.
  const i64 strength = !supported ? mass : light ? 12000 : 100000;
  // Scales the root's inertia about axis 1 from the root's share of the mass up to the whole
  // machine. The product is taken in 128 bits and saturated, and the root's mass must not be zero.
  const i64 inertia = saturated(i128{mass} * profile.root.inertia[1] / profile.root.mass);
  DriveProfile drive;
  // Three tenths of the strength in 16.16, multiplied before dividing to keep the fraction: 12000
  // gives 235929600, which is 3600 whole.
  drive.drive_force = strength * 3 * one_whole / 10;
  drive.brake_force = strength * one_whole / 2;
  drive.max_torque = saturated(i128{strength} * (i128{inertia} * one_whole / 5) / mass);
  // At three times the maximum for each second, full force or torque builds up from nothing in a
  // third of a second.
  drive.force_rate = 3 * drive.drive_force;
  drive.torque_rate = 3 * drive.max_torque;
  drive.velocity_gain = !supported ? 6000 : light ? 48000 : 400000;
  drive.heading_gain = inertia / 2;
  drive.turn_damping = inertia;
  drive.mass = mass;
  return drive;
}

// A change of speed for each tick, as the definition has it, for each second instead.
i64 authored_rate(i32 per_tick, i64 least, i64 instead, i64 most) {
  // `least` is held against the change for one tick, but `instead` and `most` are already rates
  // for a second. A definition with no acceleration therefore gets `instead`, not a machine that
  // cannot move.
  const i64 rate = world_velocity_to_si(per_tick, authored_scale);
  if (rate < least) return instead;
  return std::min(rate * ticks_a_second / 4, most);
}

// Those machines speed up, brake and turn as their definitions say.
void follow_definition(DriveProfile& drive, const UnitDef& def, const formats::objects3d::Model& model,
                       const Machine& authored) {
  // Strength goes by the longer side of the footprint, not by mass: 2 by 2 gets 12000, 3 by 2 gets
  // 40000.
  const i64 strength = std::max(def.footprint_x, def.footprint_z) < 3 ? 12000 : 40000;
  const i64 speeding = authored_rate(def.acceleration, 1748, 13107, 117964);
  const i64 braking = authored_rate(def.brake_rate, 2913, 21845, 196608);
  // With an acceleration of 0 in the definition and a small footprint this is 13107 * 12000 =
  // 157284000, about 2400 whole.
  drive.drive_force = speeding * strength;
  drive.brake_force = braking * strength;
  drive.force_rate = 3 * speeding * strength;
  drive.velocity_gain = 4 * strength;

  // Derived afresh from the authored mass, because the profile the match uses may have been built
  // with a refined one. Turning strength thus stays the same when a match changes the mass.
  const BodyProfile root =
      authored.vehicle
          ? derive_vehicle_articulation_profile(model, authored.mass, authored_scale, shared_group, 0).root
          : derive_supported_articulation_profile(model, authored.mass, authored_scale, shared_group, authored.mass)
                .root;
  const i64 turning = saturated(i128{strength} * root.inertia[1] / root.mass);
  drive.max_torque = turning * one_whole / 2;
  drive.torque_rate = turning * one_whole * 3 / 2;
  // Vehicles keep this damping, equal to the gain. The others replace it below, once their whole
  // inertia is known.
  drive.heading_gain = drive.turn_damping = 2 * turning;
  if (authored.vehicle) return;
  const i64 inertia = saturated(i128{root.inertia[1]} * authored.mass / root.mass);
  // Twice the root of inertia times gain is the critical damping of a spring, which settles
  // without swinging past. For a mass of 28000 and a strength of 12000, with r the root's inertia
  // over its mass, the gain is 24000r and the damping about 51846r.
  const f64 square = static_cast<f64>(inertia) * static_cast<f64>(2 * turning);
  drive.turn_damping = static_cast<i64>(2 * base::game_math::square_root(square));
}

// --- The ground ---

Heightfield heightfield(const formats::tnt::Map& map) {
  Heightfield field;
  // The field is square, and its side is the next multiple of 4 above the longer side of the map:
  // both 128 and 130 give 132.
  field.size = std::max(map.width, map.height) / 4 * 4 + 4;
  field.spacing = world_to_metres(fixed_plot, authored_scale);
  field.friction = one_whole * 9 / 10;
  field.heights.reserve(std::size_t{field.size} * field.size);
  for (u32 row = 0; row < field.size; ++row) {
    for (u32 column = 0; column < field.size; ++column) {
      // Beyond the map the last row or column is repeated, so the ground runs on level with the
      // edge. On a map 128 wide and 64 high, row 100 reads row 63.
      const std::size_t cell = std::size_t{std::min(row, map.height - 1)} * map.width + std::min(column, map.width - 1);
      field.heights.push_back(world_to_metres(map.attributes[cell].height << 16, authored_scale));
    }
  }
  return field;
}

// Covers just the types that have a body, with their index, so equal profiles under different
// types still count as a difference. The drive's own mass is left out because it equals `t.mass`,
// and the offsets because nothing here sets them. A new field that affects movement must be added
// here too.
u64 hash_of(const std::vector<PhysicalTypeProfile>& types) {
  WordHash hash;
  const auto add_body = [&hash](const BodyProfile& body) {
    hash.add(body.mass);
    hash.add(body.collides);
    hash.add(body.inertia);
    hash.add(body.offset);
    hash.add(body.size);
  };
  for (std::size_t type = 1; type < types.size(); ++type) {
    const PhysicalTypeProfile& t = types[type];
    if (t.mass == 0) continue;
    const DriveProfile& d = t.drive;
    hash.add(std::array<i64, 11>{static_cast<i64>(type), t.mass, t.vehicle, d.drive_force, d.brake_force, d.max_torque,
                                 d.force_rate, d.torque_rate, d.velocity_gain, d.heading_gain, d.turn_damping});
    add_body(t.profile.root);
    for (const model_runtime::ArticulationPieceProfile& piece : t.profile.pieces) {
      hash.add(piece.physical);
      add_body(piece.body);
      for (const JointAxis& a : piece.axes) {
        hash.add(std::array{a.motor_stiffness, a.motor_damping, a.motor_limit, a.lower, a.upper});
      }
    }
  }
  return hash.value;
}

}  // namespace

bool has_remote_players(const Match& match) {
  return std::any_of(std::begin(match.world.players), std::end(match.world.players),
                     [](const Player& player) { return player.active && player.controller == controller::remote; });
}

// Not called by the engine.
bool configure_modern_dynamics(Match& match, const WorldConfig& given, ModernDynamicsMode mode) {
  // Raises the fault and gives false, so that each check below can refuse in one statement.
  const auto refuse = [&match](std::string_view text, std::string_view detail = {}) {
    match.fault.raise(text, detail);
    return false;
  };
  // Everything is built in `made` and handed to the match only near the end, so a refusal before
  // that leaves the match without bodies. Once handed over, the configuration cannot be changed by
  // a second call.
  if (match.dynamics) return refuse("physical world configuration is already fixed");
  if (mode > ModernDynamicsMode::supported) return refuse("physical unit mode is unknown");
  if (has_remote_players(match)) return refuse("physical unit mode has not been accepted for live multiplayer");
  if (given.scale != authored_scale || !match.land->terrain.map) {
    return refuse("physical unit mode requires its authored scale and valid terrain");
  }
  WorldConfig config = given;
  // These are floors: the caller may ask for more solver steps but not for fewer.
  config.collision_steps = std::max(config.collision_steps, 12u);
  config.velocity_steps = std::max(config.velocity_steps, 64u);
  config.position_steps = std::max(config.position_steps, 12u);
  auto made = std::make_unique<MatchDynamics>();
  // The world reports a bad configuration by throwing; it is turned into a fault here, like the
  // other refusals.
  try {
    made->world = std::make_unique<World>(config);
  } catch (const std::exception& error) {
    return refuse("physical world configuration refused", error.what());
  }
  if (made->world->add_heightfield(heightfield(*match.land->terrain.map)) == no_handle) {
    return refuse("physical terrain refused", made->world->last_error());
  }
  made->mode = mode;
  made->type_profiles.resize(match.state.unit_defs.size());

  // Type 0 is skipped. A type that is passed over keeps its default profile, whose mass of 0 marks
  // it as having no body.
  for (u32 type = 1; type < made->type_profiles.size(); ++type) {
    const unit_spawn::LoadedType& loaded = match.inputs.loaded_types[type];
    if (!loaded.model || !loaded.script) continue;
    const std::optional<Machine> authored = authored_machine(match, type, *loaded.model, mode);
    if (!authored) continue;
    PhysicalTypeProfile& profile = made->type_profiles[type];
    i64 mass = authored->mass;
    // In balanced mode this is never true, so neither a loaded mass nor the definition's rates
    // have any effect there.
    const bool refinable = authored->vehicle || authored->reference;
    if (refinable && loaded.authored_mass) {
      mass = *loaded.authored_mass;
      // Both ends are allowed. One mass outside the range refuses the whole configuration, not
      // only that type.
      if (mass < 2000 || mass > 150000) {
        return refuse("ground machinery mass refinement is outside the authored family");
      }
    }
    profile.mass = mass;
    profile.vehicle = authored->vehicle;
    if (authored->vehicle) {
      profile.profile =
          derive_vehicle_articulation_profile(*loaded.model, mass, authored_scale, shared_group, authored->mass);
    } else if (mode == ModernDynamicsMode::supported) {
      // The authored mass goes along as the reference for strength; 0 says there is none.
      profile.profile = derive_supported_articulation_profile(*loaded.model, mass, authored_scale, shared_group,
                                                              authored->reference ? authored->mass : 0);
    } else {
      profile.profile = derive_articulation_profile(*loaded.model, mass, authored_scale, shared_group, 1);
    }
    // For refinable machines `follow_definition` then replaces every force, rate and gain set
    // here; only the drive's mass remains.
    profile.drive = authored_drive_profile(mass, profile.profile, mode);
    if (refinable) follow_definition(profile.drive, match.state.unit_defs[type], *loaded.model, *authored);
  }
  made->configuration_hash = hash_of(made->type_profiles);
  made->bindings.resize(match.slots.size());
  // Must come before the loop, because `bind_modern_unit` is given only the match and finds the
  // world, profiles and bindings through it.
  match.dynamics = std::move(made);

  for (u32 unit = 1; unit < match.slots.size(); ++unit) {
    if (!bind_modern_unit(match, static_cast<u16>(unit))) return false;
  }
  return true;
}

// False before configuration. The type must be a valid index, as it is not checked.
bool supported_physical_type(const Match& match, u16 type) {
  return match.dynamics && match.dynamics->type_profiles[type].mass != 0;
}

bool physical_support_available(const Match& match, u16 unit) {
  const zq::Unit& record = match.slots[unit].legacy;
  if (!supported_physical_type(match, record.type_index)) return false;
  if (!match.dynamics->type_profiles[record.type_index].vehicle) return true;
  // Vehicles need ground strictly above the sea, so a shore exactly at sea level is refused. The
  // casts make the comparison signed.
  return static_cast<i32>(match.land->terrain.height(record.x, record.z)) > static_cast<i32>(match.world.sea_level);
}

// 0 stands for a match without bodies. Supported mode mixes in the hash of the type profiles, so a
// different mass or strength changes the result, and the mark sets it apart from balanced mode.
u64 modern_configuration_fingerprint(const Match& match) {
  constexpr u64 supported_mark = 0x737570706F727465;
  if (!match.dynamics) return 0;
  const u64 fingerprint = match.dynamics->world->base_configuration_fingerprint();
  if (match.dynamics->mode == ModernDynamicsMode::balanced) return fingerprint;
  return fingerprint ^ match.dynamics->configuration_hash ^ supported_mark;
}

}  // namespace zq::sim::match_runtime
