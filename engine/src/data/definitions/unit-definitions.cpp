/*
 * Turns the compact unit record into forms that other code can use. unit_definition_from replaces
 * numbers with names from whichever tables it is given, and leaves a field empty where a table is
 * absent or a number is out of range. resolve_runtime_metadata settles the limits of movement,
 * from the class or from the unit itself, and then lays out the yard map over the resulting
 * footprint. The target masks are looked up in the category registry by number.
 */
#include "data/definitions/unit-definitions.h"

#include <algorithm>

#include "data/data-layout.h"
#include "data/data-warnings.h"
#include "data/definitions/categories.h"
#include "data/definitions/sounds.h"
#include "data/definitions/units.h"
#include "data/text-keys.h"

namespace zq::data::unit_definitions {
namespace {

// Set by the match and by the unit's pages, not by its file.
constexpr u32 runtime_flags = unit_flag_has_weapons | unit_flag_available | unit_flag_build_page_0;

// Letters are told apart by case: 'c' is ground and 'C' is water. The first entry must stay solid
// ground, because yard_byte falls back on it for unknown letters.
constexpr struct {
  char letter;
  u8 flags;
} yard_letters[] = {
    {'o', yard_solid | yard_occupied_open | yard_occupied_closed | yard_counts_for_height | yard_no_feature},
    {'c', yard_solid | yard_occupied_closed | yard_counts_for_height | yard_no_feature},
    {'y', yard_solid | yard_counts_for_height | yard_no_feature},
    {'w', yard_solid | yard_occupied_open | yard_occupied_closed | yard_on_water | yard_no_feature},
    {'C', yard_solid | yard_occupied_closed | yard_on_water | yard_no_feature},
    {'Y', yard_solid | yard_on_water | yard_no_feature},
    {'f', yard_solid | yard_occupied_open | yard_occupied_closed | yard_counts_for_height | yard_no_feature |
              yard_no_second_feature},
    {'G', yard_solid | yard_occupied_open | yard_occupied_closed | yard_counts_for_height | yard_needs_vent},
    {'g', yard_solid | yard_occupied_open | yard_occupied_closed | yard_counts_for_height | yard_needs_vent},
    {'.', 0},
};

std::vector<std::string> split(std::string_view text) {
  std::vector<std::string> words;
  for (std::size_t start = 0; (start = text.find_first_not_of(" \t\r\n", start)) != text.npos;) {
    // The last word has no blank after it, so the search finds nothing and the end becomes the
    // size of the text. The next search then starts at the end and closes the loop.
    const std::size_t end = std::min(text.find_first_of(" \t\r\n", start), text.size());
    words.emplace_back(text.substr(start, end - start));
    start = end;
  }
  return words;
}

// Unknown letters, and what the text leaves out at the end, are solid ground.
std::vector<u8> read_yard_map(const UnitDef& record, std::string_view text, std::size_t plots) {
  std::vector<u8> yard;
  yard.reserve(plots);
  std::string unknown;
  for (const char c : text) {
    // Letters beyond the last plot are ignored, and unknown ones among them are not reported.
    if (yard.size() == plots) break;
    if (c == ' ' || (c >= '\t' && c <= '\r')) continue;
    const bool known = std::ranges::any_of(yard_letters, [c](const auto& entry) { return entry.letter == c; });
    // Each unknown letter is noted once, however often it occurs.
    if (!known && unknown.find(c) == unknown.npos) unknown += c;
    yard.push_back(yard_byte(c));
  }
  std::string problem = unknown.empty() ? "" : "the letters '" + unknown + "' are unknown; ";
  // An empty text is not reported as short; it simply gives a yard of solid ground.
  if (!yard.empty() && yard.size() < plots) {
    problem += "it names " + std::to_string(yard.size()) + " of " + std::to_string(plots) + " plots; ";
  }
  // One warning carries both problems. For 4 plots and the text "yx" it says that 'x' is unknown
  // and that 2 of 4 plots are named, and the yard becomes 'y' followed by three times 'o'.
  if (!problem.empty()) {
    const std::string file = std::string(defs::text_of(record.unit_name)) + "." + std::string(defs::unit_extension());
    warn_of_data(defs::data_path(defs::DataDirectory::units, file), "yardmap", problem + "solid land stands in");
  }
  yard.resize(plots, yard_byte('o'));
  return yard;
}

}  // namespace

UnitDefinition unit_definition_from(const UnitDef& record, const UnitDefinitionSources& sources) {
  UnitDefinition definition;
  // Copies all the shared base fields in one assignment, so only the texts and the numbers that
  // stand for names are left to do.
  static_cast<UnitStats&>(definition) = record;
  definition.unit_name = defs::text_of(record.unit_name);
  definition.object_name = defs::text_of(record.object_name);
  definition.name = defs::text_of(record.name);
  definition.description = defs::text_of(record.description);
  definition.side = defs::text_of(record.side);
  // Movement classes count from 1 in the record and 0 means none, hence the test against the size
  // and the step back by 1.
  if (sources.move_classes && record.movement_class && record.movement_class <= sources.move_classes->classes.size()) {
    definition.movement_class_name = sources.move_classes->classes[record.movement_class - 1].name;
  }
  for (std::size_t i = 0; i < 3 && sources.weapons && sources.weapons->name; ++i) {
    // Values 0 and 1 give no name. From 2 on, the callback is asked for the number less 1, so 2
    // asks for 1.
    if (record.weapon[i] > 1) {
      definition.weapons[i] = sources.weapons->name(sources.weapons->context, record.weapon[i] - 1);
    }
  }
  if (sources.sound_categories && record.sound_category < sources.sound_categories->names.size()) {
    definition.sound_category_name = sources.sound_categories->names[record.sound_category];
  }
  if (sources.tables) {
    const defs::UnitTexts& texts = defs::unit_def_texts(*sources.tables, record);
    definition.categories = split(texts.categories);
    definition.ai_weight = texts.ai_weight;
    definition.ai_limit = texts.ai_limit;
  }
  return definition;
}

// Masks out the flags that change at run time, so the result is the same whether or not they are
// set in the definition.
u32 pack_unit_flags(const UnitDefinition& definition) { return definition.unit_flags & ~runtime_flags; }
u32 pack_unit_abilities(const UnitDefinition& definition) { return definition.ability_flags; }

SpawnProjection project_for_spawn(const UnitDefinition& definition) {
  return {pack_unit_flags(definition), definition.build_angle, definition.bmcode};
}

// On failure the metadata is left at its defaults and the second member holds the reason; on
// success that text is empty.
MetadataResult resolve_runtime_metadata(const UnitDef& record, const defs::MoveClassTable& classes,
                                        const defs::UnitDefTables& tables, const defs::YardMapRules& yard_maps) {
  const defs::UnitTexts& texts = defs::unit_def_texts(tables, record);
  if (record.movement_class > classes.classes.size()) return {{}, "its movement class is beyond the table"};

  RuntimeDefinitionMetadata metadata;
  if (record.movement_class) {
    // The limits of a class replace the unit's own altogether, footprint included; the two are not
    // mixed.
    static_cast<MoveClass&>(metadata) = classes.classes[record.movement_class - 1].limits;
    // The record counts classes from 1, but here the number is an index from 0.
    metadata.movement_class = record.movement_class - 1;
  } else {
    metadata.footprint_x = record.footprint_x;
    metadata.footprint_z = record.footprint_z;
    metadata.max_water_depth = record.max_water_depth;
    metadata.min_water_depth = record.min_water_depth;
    metadata.max_slope = record.max_slope;
    // The halves are whole numbers: a max_slope of 15 gives a bad_slope of 7.
    metadata.bad_slope = record.max_slope / 2;
    metadata.max_water_slope = record.max_water_slope;
    metadata.bad_water_slope = record.max_water_slope / 2;
  }

  const bool structure = record.bmcode == 0;
  // A structure gets a yard even when its text is empty, unless `skip_empty` is set. A mobile unit
  // gets one only when the rules allow it and it has a text.
  const bool has_yard =
      structure ? !(yard_maps.skip_empty && texts.yard_map.empty()) : yard_maps.mobile_units && !texts.yard_map.empty();
  // The footprint must be settled by now, as it fixes the number of plots: 3 by 4 gives 12 bytes.
  // The test also keeps a negative side from turning into a huge size in the casts.
  if (has_yard && metadata.footprint_x > 0 && metadata.footprint_z > 0) {
    metadata.yard_map =
        read_yard_map(record, texts.yard_map,
                      static_cast<std::size_t>(metadata.footprint_x) * static_cast<std::size_t>(metadata.footprint_z));
  }
  return {std::move(metadata), {}};
}

u8 yard_byte(char letter) {
  for (const auto& entry : yard_letters) {
    if (entry.letter == letter) return entry.flags;
  }
  return yard_letters[0].flags;
}

// Without a mask, no type is contained.
bool UnitCategoryMask::contains(u16 type) const { return mask_ && defs::category_mask_contains(*mask_, type); }

UnitTargetCategoryMasks target_category_masks(const UnitDef& record, const defs::CategoryRegistry& categories) {
  const auto mask = [&](std::size_t i) {
    // Number 0 or one beyond the registry gives a null mask, which contains nothing. The pointers
    // lead into the registry, so it must outlive the result.
    return UnitCategoryMask(defs::category_registry_at(categories, record.target_categories[i]));
  };
  return {{mask(0), mask(1), mask(2)}, mask(3)};
}

}  // namespace zq::data::unit_definitions
