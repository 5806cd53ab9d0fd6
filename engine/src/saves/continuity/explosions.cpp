// Continuity of explosions: pieces that shatter ask for chance only as long as there is room for their fragments.
#include <algorithm>
#include <cstddef>

#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "formats/objects3d.h"
#include "formats/pictures/gaf.h"
#include "saves/continuity/blocks.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/effects/particles.h"

namespace zq::data::persist::continuity {
namespace {

using namespace sim::effect_particles;

constexpr const char* invalid_explosions = "the saved explosions are invalid";

// --- What they show: the effects of the game, the flashes, and two explosions of each weapon ---

constexpr u16 no_art = 0, first_flash = 1 + fx_count, first_of_weapons = first_flash + flash_tier_count;
// The places follow each other without gaps: 0 for nothing, then the effects, the flashes, and a
// pair for each weapon, the ordinary explosion before the one in water. Weapon 5 has
// first_of_weapons + 10 and + 11. Saved games hold these numbers, so a change in any of the counts
// shifts the places after it.
constexpr u16 art_count = first_of_weapons + 2 * weapon_type_count;

// Turns a saved place back into art of the running game. A place out of range gives null just as
// no_art does, which is why read_explosions does not check the places it reads.
const Sequence* art_at(const Match& match, u16 place) {
  using namespace sim::combat_state;
  if (place == no_art || place >= art_count) return nullptr;
  if (place < first_flash) return match.scenery->effects->fx[place - 1];
  if (place < first_of_weapons) return match.scenery->effects->flash_tiers[place - first_flash];
  // Half the offset is the weapon and the remainder tells water from land: offset 11 is weapon 5
  // in water.
  const auto& names = match.inputs.weapons->definition(static_cast<u8>((place - first_of_weapons) / 2)).assets;
  const bool in_water = (place - first_of_weapons) % 2 != 0;
  const std::string& sheet = names[in_water ? water_explosion_sheet : explosion_sheet];
  const std::string& name = names[in_water ? water_explosion_art : explosion_art];
  // A weapon without a sheet or a name, or a match without a lookup, shows nothing.
  return sheet.empty() || name.empty() || !match.inputs.sequence_lookup ? nullptr
                                                                        : match.inputs.sequence_lookup(sheet, name);
}

// Weapons whose explosions have other names are not asked, for their art may have to be loaded first.
bool may_show(const Match& match, u16 place, const Sequence& art) {
  using namespace sim::combat_state;
  // Effects and flashes are already at hand in the effect world, so comparing them costs no
  // lookup.
  if (place < first_of_weapons) return true;
  const auto& names = match.inputs.weapons->definition(static_cast<u8>((place - first_of_weapons) / 2)).assets;
  return base::same_letters(names[(place - first_of_weapons) % 2 ? water_explosion_art : explosion_art], art.name);
}

// The inverse of art_at, by trying the places in order and comparing pointers. If several places
// share one sequence, the lowest is saved, and it leads back to the same art. Art that is found
// nowhere is saved as no_art and comes back as null.
u16 place_of(const Match& match, const Sequence* art) {
  for (u16 place = 1; art && place < art_count; ++place) {
    if (may_show(match, place, *art) && art_at(match, place) == art) return place;
  }
  return no_art;
}

// The type of unit of whose model they are parts.
u16 type_of(const Match& match, const formats::objects3d::Model* model) {
  // Pointers mean nothing in a saved game, so a model is saved as the position of the first loaded
  // type that has it.
  const auto& types = match.inputs.loaded_types;
  const auto found = std::ranges::find(types, model, [](const auto& type) { return type.model.get(); });
  // The test for null is needed because the search would otherwise stop at the first type without
  // a model.
  return model && found != types.end() ? static_cast<u16>(found - types.begin()) : u16{0};
}
const formats::objects3d::Model* model_of(const Match& match, u16 type) {
  // A type past the end gives no model and no complaint.
  return type < match.inputs.loaded_types.size() ? match.inputs.loaded_types[type].model.get() : nullptr;
}

// --- The records ---

void visit_point(auto& point, auto value) { value(point.x, point.y, point.z); }

// The sequences of the two cursors are pointers and are left out. The writer adds them as places
// right after these values.
void visit_explosion(auto& e, auto value) {
  for (auto* cursor : {&e.sprite, &e.flash}) value(cursor->frame, cursor->time_left, cursor->loops);
  for (auto* point : {&e.position, &e.carried, &e.ejection}) visit_point(*point, value);
  value(e.fragment, e.spins[0], e.spins[1], e.spins[2], e.angle_a, e.angle_b, e.angle_c, e.explodes);
}

// Leaves out the model, which is saved as a type, and in_use, which restore sets again.
void visit_debris(auto& d, auto value) {
  for (auto* point : {&d.position, &d.velocity}) visit_point(*point, value);
  value(d.unit.index, d.piece, d.spin_a, d.spin_b, d.spin_c, d.lifetime, d.thickness, d.flags);
  value(d.angle_a, d.angle_b, d.angle_c, d.object);
}

void visit_fragment(auto& f, auto value) {
  for (auto& vertex : f.vertices) visit_point(vertex, value);
  value(f.colour, f.flags, f.owner_colour, f.piece, f.primitive);
}

// The explosions as decoded, still with places and types instead of pointers, since those can be
// looked up only once there is a match.
struct Saved {
  struct Shown {
    Explosion explosion;
    u16 sprite = no_art, flash = no_art;
    ShatterFragment fragment;
    u16 type = 0;
  };
  struct Flying {
    u16 slot = 0, type = 0;
    DebrisPiece piece;
  };
  std::vector<Shown> explosions;
  std::vector<Flying> debris;
};

// First come the counted explosions, each followed by its fragment if it has one, then the debris
// up to the end of the bytes.
void write_explosions(const Match& match, RuntimeBytesWriter& out) {
  const EffectWorld& effects = *match.scenery->effects;
  out.add(effects.explosion_count);
  for (const Explosion& explosion : std::span(effects.explosions, effects.explosion_count)) {
    visit_explosion(explosion, adding_to(out));
    out.add(place_of(match, explosion.sprite.sequence), place_of(match, explosion.flash.sequence));
    // A negative index means no fragment, and nothing more is written. The reader decides by the
    // same index, which it has just read, so both must test it alike.
    if (explosion.fragment < 0) continue;
    const ShatterFragment& fragment = effects.fragments[explosion.fragment];
    visit_fragment(fragment, adding_to(out));
    out.add(type_of(match, fragment.model));
  }
  // Debris in use may have gaps between its slots, so each piece carries its slot: with only 0 and
  // 3 in use, two records are written, numbered 0 and 3.
  for (u16 slot = 0; slot < EffectWorld::debris_capacity; ++slot) {
    const DebrisPiece& piece = effects.debris[slot];
    if (!piece.in_use) continue;
    out.add(slot, type_of(match, piece.model));
    visit_debris(piece, adding_to(out));
  }
}

void restore(Match& match, const Saved& saved) {
  EffectWorld& effects = *match.scenery->effects;
  // What the match already shows is dropped first. Otherwise old fragments and debris would still
  // count as in use and take up room that was free when the game was saved.
  effects.explosion_count = 0;
  for (ShatterFragment& fragment : effects.fragments) fragment.in_use = 0;
  for (DebrisPiece& piece : effects.debris) piece.in_use = 0;
  for (const Saved::Shown& shown : saved.explosions) {
    // The count cannot run past the array, because read_explosions has held it to the capacity.
    Explosion& explosion = effects.explosions[effects.explosion_count++];
    explosion = shown.explosion;
    explosion.sprite.sequence = art_at(match, shown.sprite);
    explosion.flash.sequence = art_at(match, shown.flash);
    if (explosion.fragment < 0) continue;
    ShatterFragment& fragment = effects.fragments[explosion.fragment];
    fragment = shown.fragment;
    // Set after the whole fragment is copied, since the copy overwrites both the mark and the
    // model.
    fragment.in_use = 1;
    fragment.model = model_of(match, shown.type);
  }
  for (const Saved::Flying& flying : saved.debris) {
    effects.debris[flying.slot] = flying.piece;
    effects.debris[flying.slot].in_use = 1;
    effects.debris[flying.slot].model = model_of(match, flying.type);
  }
}

Restoration read_explosions(Bytes bytes, const MatchOutline& outline) {
  RuntimeBytesReader in{bytes, invalid_explosions};
  Saved saved;
  const u32 count = in.get<u32>();
  need(count <= EffectWorld::explosion_capacity, invalid_explosions);
  // Marks the fragments already claimed, so that no two explosions can share one.
  std::vector<bool> taken(EffectWorld::fragment_capacity);
  for (u32 i = 0; i < count; ++i) {
    Saved::Shown& shown = saved.explosions.emplace_back();
    visit_explosion(shown.explosion, reading_from(in));
    in.read(shown.sprite, shown.flash);
    const i16 place = shown.explosion.fragment;
    if (place < 0) continue;
    need(static_cast<u32>(place) < EffectWorld::fragment_capacity && !taken[place], invalid_explosions);
    taken[place] = true;
    visit_fragment(shown.fragment, reading_from(in));
    in.read(shown.type);
  }
  while (in.left()) {
    Saved::Flying& flying = saved.debris.emplace_back();
    in.read(flying.slot, flying.type);
    visit_debris(flying.piece, reading_from(in));
    // The slot is used as an index when restoring, and the unit must be one the outline allows.
    // Where the outline does not tell the units per player, it allows up to 0xFFFF.
    need(flying.slot < EffectWorld::debris_capacity && outline.holds(flying.piece.unit.index), invalid_explosions);
  }
  return [saved = std::move(saved)](Match& match) { restore(match, saved); };
}

}  // namespace

const Block explosions{"Explosions", write_explosions, read_explosions};

}  // namespace zq::data::persist::continuity
