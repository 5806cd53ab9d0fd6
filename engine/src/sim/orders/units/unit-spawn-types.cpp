// Kinds of unit: from a definition to what the match runs.
#include <algorithm>

#include "base/ascii.h"
#include "data/data-layout.h"
#include "data/definitions/unit-definitions.h"
#include "formats/cob.h"
#include "formats/objects3d.h"
#include "formats/tdf.h"
#include "sim/orders/units/unit-spawn.h"

namespace zq::sim::unit_spawn {

namespace {

constexpr u32 last_gui_page = 4096;

// Empties the type, so a refused result never carries a half-filled one, and hands back the same
// object so that callers can return it directly.
LoadedType& refuse(LoadedType& loaded, std::string message, std::string_view detail = {}) {
  loaded.refusal = std::move(message);
  if (!detail.empty()) loaded.refusal.append(": ").append(detail);
  loaded.type = {};
  return loaded;
}

bool load_model(LoadedType& loaded, AssetReader& reader) {
  const auto bytes = reader.read(loaded.model_path);
  if (!bytes) {
    refuse(loaded, "required unit model not found", loaded.model_path);
    return false;
  }
  auto model = formats::objects3d::load_3do(*bytes);
  if (!model) {
    refuse(loaded, model.error.message ? model.error.message : "unit model is invalid", loaded.model_path);
    return false;
  }
  loaded.model = std::make_shared<const formats::objects3d::Model>(std::move(*model.value));
  // A bare pointer into the model that loaded.model shares, so somebody has to hold that share for
  // as long as the type is in use.
  loaded.type.model = loaded.model.get();
  return true;
}

// An empty file counts as no page.
bool has_gui_page(AssetReader& reader, const std::string& unit, u32 page) {
  const auto bytes = reader.read(data::defs::gui_path(unit + std::to_string(page) + ".GUI"));
  return bytes && !bytes->empty();
}

// Pages are tried from 1 upwards until one is missing, so a gap hides those after it. Finding page
// 4096 refuses the type, which keeps the search from running on without end.
bool count_gui_pages(LoadedType& loaded, AssetReader& reader, const std::string& unit) {
  const bool page_0 = has_gui_page(reader, unit, 0);
  if (page_0) loaded.type.unit_flags |= unit_flag_build_page_0;
  u32 page = 1;
  while (has_gui_page(reader, unit, page)) {
    if (page++ == last_gui_page) {
      refuse(loaded, "unit GUI page search limit exceeded");
      return false;
    }
  }
  // The count is the first missing number: with pages 1 and 2 present it is 3. Without a page 1 it
  // is 1 if page 0 exists, else 0. It has to fit a u8, hence the cap at 255.
  loaded.type.gui_page_count = page >= 2 ? static_cast<u8>(std::min(page, 255u)) : page_0;
  return true;
}

}  // namespace

// A missing script is no refusal, and a broken one is only noted in script_failure; the type stays
// usable without it. Old results are cleared first, so a second call leaves nothing stale.
void load_script(LoadedType& loaded, AssetReader& reader) {
  loaded.script = nullptr;
  loaded.type.script = nullptr;
  loaded.script_failure.reset();
  const auto bytes = reader.read(loaded.script_path);
  if (!bytes) return;
  auto script = formats::cob::parse_cob(*bytes);
  if (!script) {
    loaded.script_failure = script.error;
    return;
  }
  // Hashed from the raw bytes, and set before the program becomes const below.
  script.value->identity = formats::tdf::buffer_hash(bytes->data(), static_cast<i32>(bytes->size()));
  loaded.script = std::make_shared<const formats::cob::CobProgram>(std::move(*script.value));
  loaded.type.script = loaded.script.get();
}

// Drops the last extension: "tank.3do" gives "tank", "a.b.c" gives "a.b", and a name without a dot
// stays whole. Separators and "..", which could lead out of the asset folder, give nothing, as
// does ".3do", of which nothing would remain.
std::optional<std::string> base_name(std::string_view name) {
  if (name.empty() || name.size() > 31) return {};
  // The length is given because the fourth character is a null, at which a plain literal would
  // end.
  if (name.find_first_of(std::string_view("/:\\\0", 4)) != name.npos) return {};
  if (name == "." || name == "..") return {};
  const std::string_view base = name.substr(0, name.rfind('.'));
  if (base.empty()) return {};
  return std::string(base);
}

LoadedType load_runtime_type(const data::unit_definitions::UnitDefinition& definition, const RuntimeBindings& bindings,
                             AssetReader& reader) {
  LoadedType loaded;
  loaded.name = definition.unit_name;
  if (!bindings.weapons_resolved) return refuse(loaded, "unit runtime requires resolved weapon presence");

  const auto projection = data::unit_definitions::project_for_spawn(definition);
  Type& type = loaded.type;
  type.max_damage = definition.max_damage;
  type.heal_time = definition.heal_time;
  type.waterline = definition.waterline;
  type.default_mission = bindings.default_mission;
  // Weapon bits go in from bit 16 and spawnable at bit 23, so weapon_bits of 5 adds 0x50000.
  type.unit_flags = projection.unit_flags | u32{bindings.weapon_bits} << 16 | u32{bindings.spawnable} << 23;
  type.ability_flags = data::unit_definitions::pack_unit_abilities(definition);
  // Width in the low half, depth in the high one: 2 by 3 gives 0x30002. The casts to u16 keep a
  // negative width from spilling into the depth.
  type.footprint = static_cast<u16>(definition.footprint_x) | u32{static_cast<u16>(definition.footprint_z)} << 16;
  if (!definition.movement_class_name.empty()) {
    if (!bindings.footprint_resolved) {
      return refuse(loaded, "unit runtime requires resolved movement-class footprint");
    }
    // The movement class overrides the footprint in the definition.
    type.footprint = bindings.footprint;
  }
  type.unit_limit = bindings.unit_limit;
  type.build_angle = projection.build_angle;
  type.bmcode = projection.bmcode;

  const auto model_base = base_name(definition.object_name);
  const auto unit_base = base_name(definition.unit_name);
  if (!model_base || !unit_base) return refuse(loaded, "unit asset name is not a bounded basename");
  loaded.model_path = "objects3d/" + *model_base + ".3DO";
  // Whichever step failed has already written its refusal into loaded.
  if (!load_model(loaded, reader) || !count_gui_pages(loaded, reader, *unit_base)) return loaded;
  loaded.script_path = "scripts/" + *unit_base + ".COB";
  load_script(loaded, reader);
  return loaded;
}

// Index 0 is the answer for not found, so the search starts at 1 and a name at 0 is never matched.
// It ends at 65536 entries, the last index a u16 can hold being 65535.
u16 find_type_index(std::span<const std::string> names, std::string_view name) {
  const std::size_t end = std::min<std::size_t>(names.size(), 65536);
  for (std::size_t i = 1; i < end; ++i) {
    if (base::same_letters(names[i], name)) return static_cast<u16>(i);
  }
  return 0;
}

// Overwrites only the fields listed. The packed footprint is split again into width and depth, and
// the model and script pointers stay behind in the type.
void load_unit_def(const Type& type, zq::UnitDef& definition) {
  definition.max_damage = type.max_damage;
  definition.heal_time = type.heal_time;
  definition.waterline = type.waterline;
  definition.default_mission = type.default_mission;
  definition.unit_flags = type.unit_flags;
  definition.ability_flags = type.ability_flags;
  definition.footprint_x = type.footprint_width();
  definition.footprint_z = type.footprint_depth();
  definition.unit_limit = type.unit_limit;
  definition.build_angle = type.build_angle;
  definition.gui_page_count = type.gui_page_count;
  definition.bmcode = type.bmcode;
}

}  // namespace zq::sim::unit_spawn
