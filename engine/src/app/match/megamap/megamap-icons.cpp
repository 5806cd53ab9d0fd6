#include "app/match/megamap/megamap-icons.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/setup/match-content.h"
#include "app/screens/settings/profile-layers.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "data/definitions/units.h"
#include "data/mods/mod-profile.h"
#include "formats/pictures/pcx.h"
#include "sim/match-runtime/match.h"
#include "view/selection.h"

namespace zq::app {
namespace {

using data::defs::category_mask_set;

MegamapIcon load_icon(Runtime& runtime, const std::string& name) {
  constexpr i32 longest_side = 22;
  const auto file = name.empty() ? std::nullopt : runtime.assets.try_read("Icon/" + name);
  const auto picture = file ? decode_pcx(file->bytes) : base::bytes::Decoded<Image>{Image{}};
  if (!picture || picture.value->indices.empty()) return {};
  const Image& image = *picture.value;
  MegamapIcon icon{std::min(image.width, longest_side), std::min(image.height, longest_side), {}};
  for (i32 row = 0; row < icon.height; ++row) {
    const auto from = image.indices.begin() + std::ptrdiff_t{row} * image.width;
    icon.pixels.insert(icon.pixels.end(), from, from + icon.width);
  }
  return icon;
}

void make_masks(MegamapIcons& icons, std::size_t count, u32 types) {
  for (std::size_t i = 0; i < count; ++i) {
    icons.own_storage.push_back(std::make_unique<data::defs::CategoryMaskStorage>());
    icons.own_masks.push_back(data::defs::category_mask_over(*icons.own_storage.back(), types));
  }
}

void add(Runtime& runtime, MegamapIcons& icons, const std::string& file, const data::defs::CategoryMask* mask) {
  icons.icons.push_back(load_icon(runtime, file));
  icons.masks.push_back(mask);
}

void use_default_icons(Runtime& runtime, MegamapIcons& icons) {
  constexpr const char* files[] = {"COMMANDER.PCX",    "AIRCRAFTCOMBAT.PCX", "AIRCONS.PCX", "CONS.PCX",
                                   "MOBILECOMBAT.PCX", "FACTORY.PCX",        "BUILDING.PCX"};
  const World& world = runtime.match->world;
  const MatchContent& content = match_content(runtime);
  const auto sets = std::make_unique<sim::selection::ShortcutSets>();
  sim::selection::build_shortcut_sets(world, content.categories, world.unit_def_count, *sets);
  const auto in_set = [](const sim::selection::TypeBits& bits, u32 type) { return bits[type / 32] >> type % 32 & 1; };

  make_masks(icons, std::size(files), world.unit_def_count);
  for (u32 type = 1; type < world.unit_def_count; ++type) {
    const UnitDef& unit = world.unit_defs[type];
    const bool flies = unit.unit_flags & unit_flag_can_fly, builds = unit.unit_flags & unit_flag_builder;
    const bool stands = type < content.metadata.size() && !content.metadata[type].yard_map.empty();
    const bool in_class[] = {data::defs::unit_def_stands_for_player(unit),
                             flies && !builds && (unit.unit_flags & unit_flag_has_weapons),
                             flies && builds,
                             in_set(sets->constructors, type) != 0,
                             in_set(sets->mobile_combat, type) != 0,
                             in_set(sets->factories, type) != 0,
                             stands && !data::defs::unit_def_stands_for_player(unit)};
    for (std::size_t i = 0; i < std::size(in_class); ++i)
      if (in_class[i]) category_mask_set(icons.own_masks[i], type);
  }
  for (std::size_t i = 0; i < std::size(files); ++i) add(runtime, icons, files[i], &icons.own_masks[i]);
  icons.unknown = load_icon(runtime, "UNKNOWN.PCX");
  icons.nothing = load_icon(runtime, "NONE.PCX");
}

// Commanders by their sides, then what the file lists.
void use_listed_icons(Runtime& runtime, MegamapIcons& icons) {
  constexpr std::size_t compared = 8;
  const World& world = runtime.match->world;
  const std::size_t sides = std::min<std::size_t>(world.side_count, std::size(world.sides));
  make_masks(icons, sides, world.unit_def_count);
  for (std::size_t side = 0; side < sides; ++side) {
    const std::string name = world.sides[side].name;
    for (u32 type = 1; type < world.unit_def_count; ++type) {
      const UnitDef& unit = world.unit_defs[type];
      const std::string_view own{unit.side};
      if (data::defs::unit_def_stands_for_player(unit) &&
          base::same_letters(own.substr(0, compared), std::string_view{name}.substr(0, compared)))
        category_mask_set(icons.own_masks[side], type);
    }
    add(runtime, icons, name + ".PCX", &icons.own_masks[side]);
  }
  for (const ui::hud::IconLine& line : icons.config.lines)
    add(runtime, icons, line.file,
        data::defs::category_registry_find_or_add(match_content(runtime).categories, line.category));
  icons.unknown = load_icon(runtime, icons.config.unknown);
  icons.nothing = load_icon(runtime, icons.config.nothing);
}

}  // namespace

void prepare_megamap_icons(Runtime& runtime, MegamapIcons& icons) {
  if (icons.prepared) return;
  icons = {};
  icons.prepared = true;
  const auto file = runtime.assets.try_read("Icon/iconcfg.ini");
  const std::string text = file ? std::string{file->bytes.begin(), file->bytes.end()} : std::string{};
  const i32 most = std::max(0, ui_rules(runtime).megamap.icon_categories);
  icons.config = ui::hud::parse_icon_config(text, static_cast<std::size_t>(most));
  icons.config.default_icons ? use_default_icons(runtime, icons) : use_listed_icons(runtime, icons);
}

}  // namespace zq::app
