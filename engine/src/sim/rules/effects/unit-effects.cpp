// Unit effects: the events that a unit's script raises.
#include "sim/rules/effects/unit-effects.h"

#include <utility>

#include "sim/orders/units/legacy-views.h"
#include "sim/rules/effects/particles.h"

namespace zq::sim::unit_effects {

namespace {

// Bit 0x100 marks the types that start at a single point; the other types use the start and end of
// the piece.
enum ScriptEffect : i32 { at_point = 0x100, white_smoke = 257, black_smoke = 258, bubbles = 259 };
enum ExplodeFlag : i32 { shatters = 1, explodes = 2, falls = 4, smokes = 8, sparks = 16, no_piece = 32 };

// The piece's z axis runs against the world's, so z is subtracted where x and y are added.
FixedVec3 from_unit(const Slot& slot, const FixedVec3& point) {
  return {slot.legacy.x + point.x, slot.legacy.y + point.y, slot.legacy.z - point.z};
}

u8 debris_flags(i32 flags) {
  using namespace effect_particles;
  u32 result = 0;
  if (flags & sparks) result |= debris_sparks;
  if (flags & smokes) result |= debris_smoke;
  if (flags & shatters) result |= debris_shatter;
  if (flags & falls) result |= debris_falls;
  // The explosion goes to the fragments if the piece shatters, otherwise to the piece itself.
  // Script flags 3 give 4 + 32 = 36.
  if (flags & explodes) result |= flags & shatters ? debris_fragments_explode : debris_explodes;
  return static_cast<u8>(result);
}

}  // namespace

void Runtime::emit_sfx(Slot& slot, u32 piece, i32 type) {
  if (slot.index == 0 || !host_.visible(slot)) return;
  // Comes before the piece positions are read, so that they are taken from the unit's current
  // pose.
  host_.refresh_transform(slot);
  Event event;
  event.unit = {slot.index};
  event.piece = piece;
  event.type = type;
  if (type & at_point) {
    event.a = from_unit(slot, host_.piece_origin(slot, piece));
  } else {
    event.a = from_unit(slot, host_.piece_start(slot, piece));
    event.b = from_unit(slot, host_.piece_end(slot, piece));
  }
  switch (type) {
    case 0:
    case 1:
      event.kind = EventKind::flame;
      event.value = 6 + type;
      break;
    case 2:
    case 3:
    case 4:
    case 5:
      event.kind = EventKind::lit_wake;
      // Types 2 and 4 give 16, 3 and 5 give 8.
      event.value = type % 2 == 0 ? 16 : 8;
      if (type >= 4) std::swap(event.a, event.b);  // behind a ship that goes astern
      break;
    case white_smoke:
      event.kind = EventKind::white_smoke;
      break;
    case black_smoke:
      event.kind = EventKind::black_smoke;
      break;
    case bubbles:
      event.kind = EventKind::unlit_wake;
      // Ends straight above the start at sea level, so the bubbles rise to the surface.
      event.b = {event.a.x, host_.sea_level_fixed(), event.a.z};
      break;
    default:
      // An unknown type raises no event.
      return;
  }
  sink_.effect(event);
}

// Can raise one debris event and up to six sprite events; `no_piece` suppresses only the debris.
void Runtime::explode_piece(Slot& slot, u32 piece, i32 flags) {
  constexpr i32 most_aside = 0x50000;
  constexpr i32 debris_ticks = 900;
  constexpr i32 first_sprite = 8, sprites = 6;
  if (slot.index == 0) return;
  Event event;
  event.unit = {slot.index};
  event.piece = piece;
  if (!(flags & no_piece)) {
    const auto draw = [&](u32 bound) { return static_cast<i32>(host_.random_bounded(bound)); };
    event.kind = EventKind::debris;
    event.value = flags;
    // Every draw advances the random source, so changing the order or number of draws changes the
    // results that follow.
    event.a.x = draw(3000);
    event.a.y = draw(3000);
    event.a.z = draw(3000);
    // In 16.16 this runs from 5 for a draw of 0 down to 5 - 39 / 4 = -4.75 for a draw of 39.
    event.velocity.x = most_aside - draw(40) * 0x4000;
    event.velocity.y = draw(10) * 0x10000;
    event.velocity.z = most_aside - draw(40) * 0x4000;
    event.lifetime = debris_ticks;
    event.debris_flags = debris_flags(flags);
    // Hides the piece on the unit, since the debris now stands for it.
    host_.set_piece_visible(slot, piece, false);
    sink_.effect(event);
  }
  // Looks at bits 8 to 13 together and skips working out the position when none is set.
  if (!(flags >> first_sprite & ((1 << sprites) - 1))) return;
  const FixedVec3 place = host_.piece_world(slot, piece);
  for (i32 i = 0; i < sprites; ++i) {
    const i32 bit = 1 << (first_sprite + i);
    if (!(flags & bit)) continue;
    // Clears what the debris event or the previous sprite left behind.
    event = {};
    event.kind = EventKind::explosion_sprites;
    event.unit = {slot.index};
    event.piece = piece;
    event.type = i;
    // Passes the bit in its original place, which is the layout that log_cob_explosions tests.
    event.value = bit;
    event.a = place;
    sink_.effect(event);
  }
}

}  // namespace zq::sim::unit_effects
