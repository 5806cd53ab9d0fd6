/*
 * Fills a table whose places are weapon IDs from sections of text files. Both load functions parse
 * a text and pass its root to read_weapons, which settles claims to an ID or a name and then has
 * one helper each read the numbers, asset names, damages and bound rules into the slot.
 * weapon_table_init has to run first, because IDs are checked against the table's size and an
 * empty table takes none. Loads add to what is there, so their order decides conflicts: the
 * earlier weapon keeps a name, the later one gets the ID it asks for, unless that is 0 or the
 * table is full.
 */
#include "data/definitions/weapons.h"

#include <algorithm>
#include <utility>

#include "base/ascii.h"
#include "base/measures.h"
#include "data/data-layout.h"
#include "data/data-warnings.h"
#include "data/definitions/files.h"
#include "data/text-keys.h"

namespace zq::data::defs {
namespace {

namespace tdf = formats::tdf;

// Turns world units a second into 16.16 units a tick. At 30 ticks a second, a speed of 300 becomes
// 300 * 65,536 / 30 = 655,360, which is 10 world units a tick.
constexpr f64 speed_per_tick = 65536.0 / ticks_a_second;
// Divided by the ticks twice, once for the speed gained and once for the time in which it is
// gained.
constexpr f64 acceleration_per_tick = speed_per_tick / ticks_a_second;
constexpr f64 degree = 3.14159265358979323846 / 180;
constexpr i32 longest_way = 32'767;  // on any map, in world units
constexpr std::size_t longest_asset_name = 63;
constexpr i32 no_weapon = 0;  // the ID that stands for none

// Each row names its own bit, so rows may change places without changing what a key sets.
constexpr FlagKey flag_keys[] = {
    {"lineofsight", weapon_flag_line_of_sight}, {"ballistic", weapon_flag_ballistic},
    {"shellweapon", weapon_flag_shell_weapon},  {"beamweapon", weapon_flag_beam_weapon},
    {"vlaunch", weapon_flag_vlaunch},           {"meteor", weapon_flag_meteor},
    {"noradar", weapon_flag_no_radar},          {"paralyzer", weapon_flag_paralyzer},
    {"dropped", weapon_flag_dropped},           {"startsmoke", weapon_flag_start_smoke},
    {"endsmoke", weapon_flag_end_smoke},        {"soundtrigger", weapon_flag_sound_trigger},
    {"guidance", weapon_flag_guidance},         {"tracks", weapon_flag_tracks},
    {"unitsonly", weapon_flag_units_only},      {"groundbounce", weapon_flag_ground_bounce},
    {"waterweapon", weapon_flag_water_weapon},  {"toairweapon", weapon_flag_to_air_weapon},
    {"smoketrail", weapon_flag_smoke_trail},    {"turret", weapon_flag_turret},
    {"selfprop", weapon_flag_self_prop},        {"propeller", weapon_flag_propeller},
    {"noexplode", weapon_flag_no_explode},      {"burnblow", weapon_flag_burn_blow},
    {"twophase", weapon_flag_two_phase},        {"cruise", weapon_flag_cruise},
    {"commandfire", weapon_flag_command_fire},  {"noautorange", weapon_flag_no_auto_range},
    {"stockpile", weapon_flag_stockpile},       {"targetable", weapon_flag_targetable},
    {"interceptor", weapon_flag_interceptor},
};

WeaponDef read_weapon(const tdf::Block* section, u8 id) {
  const TextKeys keys{section};
  WeaponDef def;
  set_text(def.name, section->name);
  def.weapon_id = id;
  def.velocity = keys.scaled<i32>("weaponvelocity", speed_per_tick);
  def.start_velocity = keys.scaled<i32>("startvelocity", speed_per_tick);
  def.acceleration = keys.scaled<i32>("weaponacceleration", acceleration_per_tick);
  // A weapon without this key gets the longest way, not 0, and a larger value is cut to it: 40,000
  // becomes 32,767.
  def.range = std::min(keys.whole<i32>("range", longest_way), longest_way);
  def.coverage = std::min(keys.whole<i32>("coverage"), longest_way);
  def.area_of_effect = keys.whole<u16>("areaofeffect");
  // Times are given in seconds: at 30 ticks a second, 1.5 becomes 45. A u16 holds up to 65,535
  // ticks, about 36 minutes at that rate.
  def.reload_ticks = keys.scaled<u16>("reloadtime", ticks_a_second);
  def.burst_rate_ticks = keys.scaled<u16>("burstrate", ticks_a_second);
  def.weapon_timer_ticks = keys.scaled<u16>("weapontimer", ticks_a_second);
  def.flight_time_ticks = keys.scaled<u16>("flighttime", ticks_a_second);
  def.hold_time_ticks = keys.scaled<u16>("holdtime", ticks_a_second);
  def.duration_ticks = keys.scaled<u16>("duration", ticks_a_second);
  def.random_decay_ticks = keys.scaled<u16>("randomdecay", ticks_a_second);
  def.smoke_delay_ticks = keys.scaled<u16>("smokedelay", ticks_a_second);
  def.shake_duration_ticks = keys.scaled<i32>("shakeduration", ticks_a_second);
  def.shake_magnitude = keys.whole<i32>("shakemagnitude");
  def.energy_per_shot = keys.real("energypershot");
  def.metal_per_shot = keys.real("metalpershot");
  def.edge_effectiveness = keys.real("edgeeffectiveness");
  // A rate per second is divided by the ticks, where the times above are multiplied: at 30 ticks a
  // second, 18,000 becomes 600 a tick.
  def.turn_rate = keys.scaled<u16>("turnrate", 1.0 / ticks_a_second);
  def.burst = keys.whole<u16>("burst");
  def.spray_angle = keys.whole<u16>("sprayangle");
  def.accuracy = keys.whole<u16>("accuracy");
  def.tolerance = keys.whole<u16>("tolerance");
  def.pitch_tolerance = keys.whole<u16>("pitchtolerance");
  // The default is in degrees like the value in the file, so that both pass through the same
  // conversion; -11.25 gives about -0.19635, the default in WeaponDef.
  def.min_barrel_angle = static_cast<f32>(tdf::get_double(section, "minbarrelangle", -11.25) * degree);
  def.fire_starter = keys.whole<u8>("firestarter");
  def.render_type = keys.whole<u8>("rendertype");
  def.color = keys.whole<u8>("color");
  def.color2 = keys.whole<u8>("color2");
  // This key stands in the child block, not in the section itself. read_damages goes through the
  // same block and leaves it out.
  def.default_damage = TextKeys{tdf::find_child(section, "DAMAGE")}.whole<u16>("default");
  def.flags = keys.flags(flag_keys);
  return def;
}

WeaponAssetNames read_assets(const TextKeys& keys, bool lava_world) {
  const auto name = [&](const char* key) { return keys.text(key, longest_asset_name); };
  WeaponAssetNames assets;
  assets.model = name("model");
  assets.explosion_gaf = name("explosiongaf");
  assets.explosion_art = name("explosionart");
  // On a lava world the lava keys are read instead of the water keys, not before them: there is no
  // falling back from one to the other.
  assets.water_explosion_gaf = name(lava_world ? "lavaexplosiongaf" : "waterexplosiongaf");
  assets.water_explosion_art = name(lava_world ? "lavaexplosionart" : "waterexplosionart");
  assets.sound_start = name("soundstart");
  assets.sound_hit = name("soundhit");
  assets.sound_water = name("soundwater");
  return assets;
}

// A weapon without the block passes null here and gets an empty list.
std::vector<WeaponDamage> read_damages(const tdf::Block* damage) {
  std::vector<WeaponDamage> damages;
  for (u32 i = 0; damage && i < damage->property_count; ++i) {  // keys are sorted
    const std::string_view key = damage->properties[i].key;
    if (base::same_letters(key, "default")) continue;
    // Sorting puts spellings that differ only in case side by side, so comparing with the last one
    // kept is enough: of "abc" and "ABC" the first stays.
    if (!damages.empty() && base::same_letters(damages.back().unit_name, key)) continue;
    // UnitDef::unit_name holds 31 characters and an end mark, so a longer key is cut to the same
    // length.
    damages.push_back({std::string(key.substr(0, 31)), tdf::parse_int(damage->properties[i].value)});
  }
  return damages;
}

match_rules::WeaponTypeRules read_rules(const tdf::Block* section, const WeaponDataKeys& bound) {
  const auto value = [&](const std::string& key) -> u8 {
    // A rule bound to no key is 0 without a look into the section. Otherwise a missing key counts
    // as 0, and a number other than 0 as 1.
    return !key.empty() && tdf::get_int(section, key.c_str(), 0) != 0;
  };
  return {value(bound.not_to_air), value(bound.surface_fire), value(bound.not_to_underwater),
          value(bound.no_map_alert)};
}

// Units name their weapons, so an ID is only a place here, and who holds one that another asks for moves to a free one.
// Files come in order of precedence: the game's own weapons come last, so they have the same numbers in all saved games
// and on all machines, whatever is added.
bool make_room(WeaponTable& table, WeaponSlot& slot) {
  // Goes down from the highest ID and stops before 0, which is never handed out. With 255 taken
  // and 254 free, the weapon moves to 254.
  for (std::size_t id = table.slots.size() - 1; id > no_weapon; --id) {
    WeaponSlot& other = table.slots[id];
    if (other.valid) continue;
    // The caller passes a slot in use, so it can't be the free one found here. The exchange moves
    // the whole content and leaves the slot in its default state, ready for the newcomer.
    other = std::exchange(slot, {});
    // The definition carries its own ID, which has to follow it to the new place.
    other.def.weapon_id = static_cast<u8>(id);
    return true;
  }
  return false;
}

// Of two weapons with one name the first holds, as among features and textures.
void read_weapons(std::string_view file, const tdf::Block& root, WeaponTable& table, const WeaponLoadOptions& options) {
  for (u32 i = 0; i < root.child_count; ++i) {
    const tdf::Block* section = root.children[i];
    // -1 stands for a missing ID, so that it fails the range test below instead of claiming place
    // 0.
    const i32 id = tdf::get_int(section, "ID", -1);
    if (id < 0 || id >= static_cast<i32>(table.slots.size())) {
      warn_of_data(file, section->name, "its ID is not from 0 to 255; the weapon is left out");
      // Counts IDs out of range only; weapons refused below, for their name or for want of a
      // place, are not added.
      ++table.skipped;
      continue;
    }
    // The name field holds 31 characters and an end mark, so the new name is cut alike before
    // comparing. Longer names that differ only after the 31st character count as one.
    const std::string_view kept_name = std::string_view{section->name}.substr(0, sizeof WeaponDef::name - 1);
    // The name is settled before the place, so that a weapon refused for its name never pushes
    // another out of its ID.
    const auto twin = std::ranges::find_if(table.slots, [&](const WeaponSlot& other) {
      return other.valid && base::same_letters(text_of(other.def.name), kept_name);
    });
    if (twin != table.slots.end()) {
      warn_of_data(
          file, section->name,
          "a weapon of this name already has ID " + std::to_string(twin->def.weapon_id) + "; this one is left out");
      continue;
    }
    WeaponSlot& slot = table.slots[static_cast<std::size_t>(id)];
    // ID 0 is tested first, so its holder is never moved. Elsewhere the holder gives way: if A has
    // 5 and B asks for 5, A goes to the highest free ID and B gets 5. When make_room fails it has
    // changed nothing, so the warning can still name the holder.
    if (slot.valid && (id == no_weapon || !make_room(table, slot))) {
      warn_of_data(file, section->name,
                   "ID " + std::to_string(id) + " already belongs to " + slot.def.name +
                       (id == no_weapon ? "" : ", and no other is free") + "; this one is left out");
      continue;
    }
    slot.valid = true;
    slot.def = read_weapon(section, static_cast<u8>(id));
    slot.assets = read_assets(TextKeys{section}, options.lava_world);
    slot.damages = read_damages(tdf::find_child(section, "DAMAGE"));
    slot.rules = read_rules(section, options.keys);
  }
}

}  // namespace

bool WeaponDataKeys::any() const {
  return !(not_to_air.empty() && surface_fire.empty() && not_to_underwater.empty() && no_map_alert.empty());
}

// Drops whatever the table held, so it also serves to start over.
void weapon_table_init(WeaponTable& table) {
  table.slots.assign(weapon_type_count, {});
  table.skipped = 0;
}

// Not called by the engine.
void weapon_table_free(WeaponTable& table) { table = {}; }

bool load_weapon_defs(const Files& files, WeaponTable& table, const WeaponLoadOptions& options) {
  bool any = false;
  // One document serves all files and ends with this function, so the table must keep copies of
  // names, not views into it.
  tdf::OwnedDocument document;
  for (const std::string& name : list_files(files, directory_name(DataDirectory::weapons), "TDF")) {
    const std::string path = data_path(DataDirectory::weapons, name);
    if (!load_tdf_file(files, path.c_str(), document)) continue;
    read_weapons(path, document.root, table, options);
    // Set for a file that was read, even if none of its weapons was taken.
    any = true;
  }
  return any;
}

// If the text can't be parsed, the table stays as it was. Warnings give "weapons" in place of a
// file name.
bool load_weapon_text(WeaponTable& table, std::string_view text, const WeaponLoadOptions& options) {
  tdf::OwnedDocument document;
  if (!document.parse(text)) return false;
  read_weapons("weapons", document.root, table, options);
  return true;
}

bool load_weapon_tdf_set(const Files& files, WeaponTdfSet& set) {
  set.names = list_files(files, directory_name(DataDirectory::weapons), "TDF");
  // Tells whether there is a way to list files, not whether a name was found: true can come with
  // an empty set.
  return files.list != nullptr;
}

// Not called by the engine.
void weapon_tdf_set_free(WeaponTdfSet& set) { set = {}; }

}  // namespace zq::data::defs
