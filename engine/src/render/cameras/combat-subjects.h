// What the combat cameras know of a battle: the things they may frame, and the hits that the view player sees.
#pragma once

#include <cstdint>
#include <optional>

#include "render/scene/math.h"

namespace zq {
struct Unit;
struct World;
}  // namespace zq

namespace kry::render {

struct Scene;

inline constexpr float usual_subject_radius = 12;

struct CombatSubject {
  std::uint32_t id = 0;  // of the unit; 0 for scenery
  Vec3 centre{};
  float radius = usual_subject_radius;
  float detail_weight = 0;  // 1 when it was measured from a replacement model
  bool coframed = false;    // it takes part in an exchange of fire that can be seen
  Vec3 half_extents{};      // of a box along the axes; zero when none is known
  bool scenery = false;     // never filmed, but in the way
};

bool has_box(const CombatSubject& subject);
float clamped_radius(float radius);  // one that a camera can work with

struct CombatImpact {
  std::uint64_t tick = 0;
  std::uint32_t id = 0;  // of the unit that was hit
  std::uint8_t source_player = 0, target_player = 0;
  Vec3 point{};
  std::uint32_t damage = 0;  // at most the health that was left
  bool in_sight = false, hit = false;
  Vec3 source_point{};
  float radius = usual_subject_radius;
  bool has_source = false;  // the attacker was seen
  bool lethal = false;
  std::uint32_t source_id = 0;
};

// From the unit's type alone. The box is not turned with the unit.
CombatSubject combat_subject(const zq::World& world, const zq::Unit& unit);

// By the visibility grid of `fog`.
bool seen(Vec3 point, const Scene& fog);
bool cloaked(const zq::Unit& unit);
// One of the two is the view player, and neither calls the other an ally.
bool fight_of_view_player(const zq::World& world, std::uint8_t a, std::uint8_t b, std::uint8_t view_player);

bool is_weapon_damage(std::int16_t amount, std::uint8_t kind);
// Ask before the damage is taken. Nothing unless the view player sees a hit of his own fight.
std::optional<CombatImpact> combat_impact(const zq::World& world, std::uint16_t target, std::uint16_t source,
                                          std::int16_t amount, std::uint8_t kind, std::uint8_t view_player,
                                          const Scene& fog);

}  // namespace kry::render
