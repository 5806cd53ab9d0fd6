// Effect debris: pieces of models that fly off, and pieces that break into their polygons.
#include "sim/rules/effects/debris.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/look-up.h"
#include "base/measures.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/rules/scenario/player-setups.h"

namespace zq::sim::effect_particles {

namespace {

// Moves flying pieces and polygon fragments from tick to tick, and breaks pieces into such
// fragments. A piece enters the debris table through add_debris, and settle_all_debris then flies
// it, bounces it or frees its slot. Shattering takes another path: a polygon gets an explosion
// record tied to a claimed fragment slot, and fly_fragment moves that record until it comes down
// and gives the slot back. In both tables in_use alone marks a slot as taken. Shattering draws
// from host.synced_rand, so changing the number or order of its draws changes what later draws
// receive.
constexpr u32 no_flash = flash_tier_count;

// The level is read as an unsigned byte, 0 to 255, and then scaled to the units of positions.
i32 sea_surface(const Game& game) { return static_cast<u8>(game.sea_level) * whole; }

// The result is in whole units, not position units. Without a callback it is -1, just under the
// lowest possible sea level of 0.
i32 ground_under(const EffectHost& host, const FixedVec3& position) {
  return host.ground_height ? host.ground_height(host.user, position) : -1;
}

// The sums are made in 32 bits and cut back to 16, so angles wrap around: 32767 turned by 1
// becomes -32768.
void turn(i16& a, i16& b, u16& c, i32 by_a, i32 by_b, i32 by_c) {
  a = static_cast<i16>(a + by_a);
  b = static_cast<i16>(b + by_b);
  c = static_cast<u16>(c + by_c);
}

void splash(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position) {
  // This suppresses the effect alone; the callers still end the piece or fragment that fell in.
  if (effects.no_sea_level_trigger) return;
  const Fx art = effects.lava ? Fx::lava_splash : Fx::h2o_boom_2;
  log_explosion(effects, game, host, position, effects.fx[static_cast<u32>(art)], no_flash, true);
}

void burst(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position) {
  log_explosion(effects, game, host, position, effects.fx[static_cast<u32>(Fx::explosion)], 0, false);
}

// The piece moves by its present velocity before gravity is taken off, so a tick's gravity is
// first felt in the next move.
void fly(DebrisPiece& piece, const Game& game) {
  piece.position += piece.velocity;
  turn(piece.angle_a, piece.angle_b, piece.angle_c, piece.spin_a, piece.spin_b, piece.spin_c);
  if (piece.flags & debris_falls) piece.velocity.y -= game.gravity;
}

// --- Shattering ---

using Vector = std::array<f32, 3>;

Vector difference(const FixedVec3& a, const FixedVec3& b) {
  // The factor is a little more than 1/65536, so 65536 becomes about 1.000015. The common scale
  // drops out when normal_of divides by the length.
  const auto real = [](i32 value) { return static_cast<f32>(value * 65537.0 / 4294967296.0); };
  return {real(a.x) - real(b.x), real(a.y) - real(b.y), real(a.z) - real(b.z)};
}

// Cross product of the edges from p3 to p2 and from p1 to p2, so the order of the corners decides
// the side it points to. With p1 on +x, p2 at the origin and p3 on +y it is (0, 0, -1).
Vector normal_of(const FixedVec3& p1, const FixedVec3& p2, const FixedVec3& p3) {
  const Vector a = difference(p2, p3), b = difference(p2, p1);
  Vector normal{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
  const f32 length = std::sqrt(normal[0] * normal[0] + normal[1] * normal[1] + normal[2] * normal[2]);
  // Corners on one line give a zero vector, which stays zero instead of being divided by zero.
  if (length > 0) {
    for (f32& part : normal) part /= length;
  }
  return normal;
}

u8 owner_colour(const World& world, const Unit& unit) {
  // owner_ref counts from 1, so it must not be 0 here.
  const PlayerSetupInfo* const setup = scenario::setup_of(world, world.players[unit.owner_ref - 1]);
  return setup ? setup->colour : u8{0};
}

// Front and back of the polygon, around the middle of both.
void shape_fragment(ShatterFragment& fragment, const std::array<FixedVec3, 4>& corners, const Vector& normal,
                    i32 thickness) {
  // Moves a coordinate against the normal by the thickness. Unsigned arithmetic lets a large
  // product wrap where signed overflow would be undefined. A thickness of 1 and a normal part of
  // 1.0 move it by 65535.
  const auto back = [&](i32 value, f32 part) {
    return static_cast<i32>(static_cast<u32>(value) -
                            static_cast<u32>(thickness) * static_cast<u32>(static_cast<i32>(part * 65535)));
  };
  std::copy(corners.begin(), corners.end(), fragment.vertices);
  // The back takes the corners in reverse, so vertices 4 to 7 come from corners 3 to 0 and the
  // back face winds the opposite way.
  for (u32 i = 0; i < 4; ++i) {
    const FixedVec3& front = corners[3 - i];
    fragment.vertices[4 + i] = {back(front.x, normal[0]), back(front.y, normal[1]), back(front.z, normal[2])};
  }
  // Eight 32-bit coordinates can exceed 32 bits in sum, hence i64. With front x at 0 and back x at
  // -65535 the sum is -262140, the middle is -32767, and the two sides end at 32767 and -32768.
  i64 x = 0, y = 0, z = 0;
  for (const FixedVec3& vertex : fragment.vertices) {
    x += vertex.x;
    y += vertex.y;
    z += vertex.z;
  }
  for (FixedVec3& vertex : fragment.vertices) {
    vertex.x -= static_cast<i32>(x / 8);
    vertex.y -= static_cast<i32>(y / 8);
    vertex.z -= static_cast<i32>(z / 8);
  }
}

// Holds references to the arguments of one shatter call, so it must not outlive that call.
struct Shattering {
  EffectWorld& effects;
  const World& world;
  const EffectHost& host;
  const DebrisPiece& debris;
  const Unit& unit;
  const unit_movement::Movement* movement;
  const ShatterPiece& piece;

  i32 draw(u32 bound) const { return static_cast<i32>(host.synced_rand(host.user, bound)); }

  template <typename Qualifies>
  void run(Qualifies qualifies) const {
    // The excluded index is compared as signed, so a negative one leaves no polygon out. The first
    // polygon that finds no room ends the loop, as the later ones would need the same tables.
    for (std::size_t i = 0; i < piece.primitives.size(); ++i) {
      if (static_cast<i32>(i) != piece.excluded && qualifies(piece.primitives[i]) && !break_off(i)) return;
    }
  }

  bool break_off(std::size_t index) const {
    const PiecePrimitive& primitive = piece.primitives[index];
    // The fragment is claimed after the record was appended, so a full explosion table cannot
    // leave a fragment slot taken with no record to free it.
    Explosion* const record = append_explosion(effects, piece.origin + unit.place());
    const u16 place = record ? claim_fragment(effects) : u16{0xFFFF};
    if (place == 0xFFFF) return false;
    record->fragment = static_cast<i16>(place);
    record->explodes = (debris.flags & debris_fragments_explode) != 0;
    if (movement) record->carried = {movement->velocity.x >> 1, movement->velocity.y >> 1, movement->velocity.z >> 1};
    // A draw of 80 gives 0 and a smaller one gives a positive speed. The draws run x, z, y, and
    // that order has to stay.
    record->ejection.x = 40960 - 512 * draw(160);
    record->ejection.z = 40960 - 512 * draw(160);
    // The extra lift equals the gravity of ticks_a_second ticks. fly_fragment takes gravity off
    // once a tick, so with a middle draw the upward speed is used up after that many ticks.
    record->ejection.y = ticks_a_second * world.gravity + 40960 - 512 * draw(160);
    for (i32& spin : record->spins) spin = 800 - draw(1600);

    std::array<FixedVec3, 4> corners;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      // A triangle uses its third vertex twice, so that it fills the same four corners as a quad.
      const u32 vertex = primitive.vertices[primitive.kind == triangle && i == 3 ? 2 : i];
      corners[i] = base::at_or(piece.vertices, vertex, {});
    }
    const Vector normal = normal_of(corners[0], corners[1], corners[2]);
    // Adds a sideways push along the normal: with a normal x of 1.0 and a draw of 100, x gains 100
    // * 512 = 51200. The z part is subtracted, and y gets none.
    const auto push = [](f32 part) { return i32{static_cast<i16>(part * 512)}; };
    record->ejection.x += draw(200) * push(normal[0]);
    record->ejection.z -= draw(200) * push(normal[2]);

    ShatterFragment& fragment = effects.fragments[place];
    // A thickness of 0 is raised to 1, since otherwise front and back would coincide.
    shape_fragment(fragment, corners, normal, debris.thickness != 0 ? debris.thickness : 1);
    fragment.colour = primitive.colour;
    // When the low three bits are 6, bit 1 is cleared and they become 4; other combinations pass
    // unchanged.
    fragment.flags = (primitive.flags & 7) == 6 ? primitive.flags & ~2 : primitive.flags;
    fragment.owner_colour = owner_colour(world, unit);
    fragment.model = piece.model;
    fragment.piece = piece.piece;
    fragment.primitive = static_cast<i32>(index);
    return true;
  }
};

bool on_surface(const PiecePrimitive& primitive) { return primitive.flags & 1; }

}  // namespace

// --- Debris ---

i32 find_free_debris_slot(const EffectWorld& effects) {
  const auto free = std::find_if(std::begin(effects.debris), std::end(effects.debris),
                                 [](const DebrisPiece& piece) { return !piece.in_use; });
  return free != std::end(effects.debris) ? static_cast<i32>(free - effects.debris) : -1;
}

bool add_debris(EffectWorld& effects, const DebrisPiece& piece) {
  // Pieces with the shatter flag are refused without a search, so they take no slot in this table.
  const i32 slot = piece.flags & debris_shatter ? -1 : find_free_debris_slot(effects);
  if (slot < 0) return false;
  effects.debris[slot] = piece;
  // Set after the copy, which overwrites the whole slot including this mark.
  effects.debris[slot].in_use = 1;
  return true;
}

// True keeps the piece and false tells settle_all_debris to free its slot. Lifetime is tested
// first, then sea, then ground, so a piece whose time is up vanishes without a splash or burst.
bool settle_debris(DebrisPiece& piece, EffectWorld& effects, const Game& game, const EffectHost& host) {
  constexpr i32 hard_impact = -2 * whole;  // of half the speed
  if (piece.lifetime == 0) return false;
  --piece.lifetime;
  if (piece.position.y <= sea_surface(game)) {
    if (piece.flags & debris_explodes) splash(effects, game, host, piece.position);
    return false;
  }
  const i32 ground = ground_under(host, piece.position) * whole;
  // Tests the height that the piece would reach this tick against the ground under its present
  // place, so it is turned back before it sinks in.
  if (ground < piece.position.y + piece.velocity.y) {
    fly(piece, game);
    return true;
  }
  // Halves the speed and turns the vertical part around. Falling at 6 whole units gives a fall of
  // -3, so the piece rises at 3 and flies on. Falling at 3 gives -1.5, which is too slow to
  // bounce, and the piece ends here.
  const i32 fall = piece.velocity.y >> 1;
  piece.velocity = {piece.velocity.x >> 1, -fall, piece.velocity.z >> 1};
  if (fall <= hard_impact) {
    fly(piece, game);
    return true;
  }
  if (piece.flags & debris_explodes) burst(effects, game, host, piece.position);
  return false;
}

void settle_all_debris(EffectWorld& effects, const Game& game, const EffectHost& host) {
  for (DebrisPiece& piece : effects.debris) {
    if (piece.in_use && !settle_debris(piece, effects, game, host)) piece.in_use = 0;
  }
}

void start_debris_particles(EffectWorld& effects, const Game& game, const EffectHost& host) {
  for (const DebrisPiece& piece : effects.debris) {
    if (piece.in_use) start_debris_piece_particles(effects, game, host, piece);
  }
}

void start_debris_piece_particles(EffectWorld& effects, const Game& game, const EffectHost& host,
                                  const DebrisPiece& piece) {
  constexpr u32 layer = 9;
  if (piece.flags & debris_smoke) spawn_white_smoke(effects, game, host, piece.position, layer);
  if (piece.flags & debris_sparks) spawn_spark(effects, game, host, piece.position, layer);
}

// --- Fragments ---

u16 claim_fragment(EffectWorld& effects) {
  // Takes the first free slot. The 0xFFFF for a full table reads as -1 in the signed fragment
  // field of a record, the value that fly_fragment stores for no fragment.
  ShatterFragment* const free = std::ranges::find(effects.fragments, 0, &ShatterFragment::in_use);
  if (free == std::end(effects.fragments)) return 0xFFFF;
  free->in_use = 1;
  return static_cast<u16>(free - effects.fragments);
}

void shatter_piece(EffectWorld& effects, const World& world, const EffectHost& host, const DebrisPiece& debris,
                   const Unit& unit, const unit_movement::Movement* movement, const ShatterPiece& piece) {
  Shattering{effects, world, host, debris, unit, movement, piece}.run(
      [](const PiecePrimitive& primitive) { return primitive.kind == quad && !on_surface(primitive); });
}

// Takes the triangles and the surface quads, which are the ones that shatter_piece passes over, so
// no polygon qualifies for both.
void shatter_surface_piece(EffectWorld& effects, const World& world, const EffectHost& host, const DebrisPiece& debris,
                           const Unit& unit, const unit_movement::Movement* movement, const ShatterPiece& piece) {
  Shattering{effects, world, host, debris, unit, movement, piece}.run([](const PiecePrimitive& primitive) {
    return primitive.kind == triangle || (primitive.kind == quad && on_surface(primitive));
  });
}

// The record must hold a fragment, because its index is used unchecked when the flight ends.
// Gravity comes off after the move but before the impact test, so the fall speed below includes
// this tick's share.
void fly_fragment(EffectWorld& effects, const Game& game, const EffectHost& host, u32 index) {
  constexpr i32 slow_impact = -2 * whole + 1;
  Explosion& record = effects.explosions[index];
  const FixedVec3 before = record.position;
  record.position += record.carried;
  record.position += record.ejection;
  record.ejection.y -= game.gravity;
  turn(record.angle_a, record.angle_b, record.angle_c, record.spins[0], record.spins[1], record.spins[2]);

  // The slot and the record's index are cleared together, or the record would go on pointing at a
  // slot that another fragment may claim.
  const auto end = [&] {
    effects.fragments[record.fragment].in_use = 0;
    record.fragment = -1;
  };
  const i32 ground = ground_under(host, record.position);
  // Ground is in whole units here, unlike in settle_debris. Water counts only where the ground
  // lies below sea level; elsewhere a low fragment is treated as landing.
  if (record.position.y <= sea_surface(game) && ground < static_cast<u8>(game.sea_level)) {
    if (record.explodes) splash(effects, game, host, record.position);
    end();
  } else if (record.position.y >> 16 <= ground) {
    const i32 fall = record.ejection.y;
    // Going back to the place before the move keeps the fragment out of the ground. A fall of -4
    // whole units then becomes a rise of 2, while one slower than 2 ends the flight.
    record.position = before;
    record.ejection.y = -(fall / 2);
    if (fall < slow_impact) return;
    if (record.explodes) burst(effects, game, host, record.position);
    end();
  }
}

}  // namespace zq::sim::effect_particles
