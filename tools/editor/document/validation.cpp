// Validation: what would make a document unplayable, or doubtful.
#include <set>
#include <stdexcept>

#include "base/ascii.h"
#include "editor/document/document.h"
#include "present/text/game-text.h"
#include "sim/rules/scenario/scenario.h"

namespace kry::editor {
namespace {

namespace scenario = zq::sim::scenario;
namespace tnt = zq::formats::tnt;

constexpr int max_step_height = 16, least_start_cells = 9;

struct Definition final : scenario::DefinitionHost {
  const Node& header;
  explicit Definition(const Node& section) : header(section) {}
  zq::i32 integer(std::string_view key, zq::i32 fallback) override { return header.number(key, fallback); }
  std::optional<std::string> text(std::string_view key) override {
    const std::string* value = header.value(key);
    return value ? std::optional{*value} : std::nullopt;
  }
};

// Stretches of land, or of sea, without a cliff in between.
struct Regions {
  std::vector<int> of_cell;
  std::vector<int> sizes;

  explicit Regions(const tnt::Map& map) : of_cell(map.attributes.size(), -1) {
    std::vector<unsigned> queue;
    for (unsigned first = 0; first < of_cell.size(); ++first) {
      if (of_cell[first] >= 0) continue;
      const int region = of_cell[first] = static_cast<int>(sizes.size());
      queue = {first};
      for (std::size_t next = 0; next < queue.size(); ++next) {
        const unsigned cell = queue[next], x = cell % map.width, z = cell / map.width;
        const auto visit = [&](unsigned other) {
          if (of_cell[other] < 0 && joined(map, cell, other)) of_cell[other] = region, queue.push_back(other);
        };
        if (x + 1 < map.width) visit(cell + 1);
        if (x > 0) visit(cell - 1);
        if (z + 1 < map.height) visit(cell + map.width);
        if (z > 0) visit(cell - map.width);
      }
      sizes.push_back(static_cast<int>(queue.size()));
    }
  }

  static bool joined(const tnt::Map& map, unsigned a, unsigned b) {
    const zq::u8 one = map.attributes[a].height, other = map.attributes[b].height;
    return std::abs(one - other) <= max_step_height && (one < map.sea_level) == (other < map.sea_level);
  }
};

std::string name_of(const scenario::Condition& condition) {
  return std::string{scenario::descriptor(static_cast<zq::u32>(condition.kind))->name};
}

struct Validation {
  const Document& document;
  const Lookup& lookup;
  std::vector<Issue> issues = {};
  scenario::Controller conditions = {};

  // Of one schema.
  struct Seen {
    std::set<Place> taken;
    std::set<int> start_regions;
    std::set<int> players;               // who has units
    std::set<std::string> own, enemies;  // the first and the second player's units, in small letters
    int starts = 0;
  };

  void error(std::string message) { issues.push_back({Issue::error, std::move(message)}); }
  void warn(std::string message) { issues.push_back({Issue::warning, std::move(message)}); }

  void run() {
    if (!valid_identifier(document.map_id)) error("Map identifier is invalid");
    try {
      document.terrain_bytes();
      document.mission.serialize();
    } catch (const std::exception& failure) {
      return error(failure.what());
    }
    const Node* header = document.find_header();
    if (!header) return error("GlobalHeader is missing");

    scenario::construct(conditions);
    Definition definition{*header};
    const auto refusal = scenario::register_conditions(conditions, definition);
    if (refusal != scenario::DefinitionError::none) error(scenario::definition_error_text(refusal));
    if (document.map.sea_level > 255) error("Sea level must be between 0 and 255");
    check_names();
    check_places();
    check_letters("Mission name", header->get("MissionName"));
    check_letters("Description", header->get("MissionDescription"));
    check_letters("Briefing", document.briefing);

    const Regions regions{document.map};
    for (const Node& section : header->children) {
      if (begins_with(section.name, "schema ")) check_schema(section, regions);
    }
  }

  void check_names() {
    if (!lookup)
      return warn("Asset references require validation against the installed content catalog before playtesting");
    for (const auto& feature : document.map.features) {
      if (!lookup("feature", feature.name)) error("Missing terrain feature: " + feature.name);
    }
    for (const std::string& id : document.following) {
      if (!lookup("map", id)) warn("Missing linked mission: " + id);
    }
    for (const auto list : {std::span{conditions.victory}, std::span{conditions.defeat}}) {
      for (const auto& condition : list) {
        const std::string type = condition ? condition->unit_type : "";
        if (!type.empty() && !lookup("unit", type)) error("Missing objective unit: " + type);
      }
    }
  }

  void check_places() {
    const int width = document.map.width, height = document.map.height;
    const auto off = [](int place, int size) { return place < 0 || place >= size; };
    const auto off_map = [&](const scenario::Condition& condition) {
      switch (condition.kind) {
        using enum scenario::Kind;
        case move_unit_to_radius:
          return off(condition.point_x, width * cell_size) || off(condition.point_z, height * cell_size);
        case unit_type_passes_x:
        case any_unit_passes_x:
          return off(condition.line, width);
        case unit_type_passes_z:
        case any_unit_passes_z:
          return off(condition.line, height);
        default:
          return false;
      }
    };
    for (const auto list : {std::span{conditions.victory}, std::span{conditions.defeat}}) {
      for (const auto& condition : list) {
        if (condition && off_map(*condition)) warn(name_of(*condition) + ": the place is off the map");
      }
    }
  }

  // What is still UTF-8 has no place in the game's code page.
  void check_letters(const std::string& field, std::string_view text) {
    std::string strange;
    while (!text.empty()) {
      const auto letter = zq::present::utf8_sequence(text);
      const std::string_view bytes = text.substr(0, letter ? letter->length : 1);
      if (letter && strange.find(bytes) == strange.npos) strange += ' ' + std::string{bytes};
      text.remove_prefix(bytes.size());
    }
    if (!strange.empty()) warn(field + ": the game cannot show" + strange);
  }

  void check_players(const Node& schema, const std::set<int>& players) {
    if (for_skirmishes(schema)) {
      if (!players.empty()) {
        warn(
            schema.name +
            ": units of a skirmish map appear only with a mod that places them. In a playtest they all appear, and the "
            "computer has those of other players and of nobody");
      }
      for (const int player : players) {
        if (player <= last_player && !start_of(schema, player)) leave_out(schema, player, "who has no start");
      }
      return;
    }
    for (const int player : players) {
      if (player > mission_players) leave_out(schema, player, "since a mission has players 1 and 2 only");
    }
  }

  void leave_out(const Node& schema, int player, const std::string& why) {
    warn(schema.name + ": the game leaves out the units of player " + std::to_string(player) +
         (player == neutral_player ? " (neutral), " : ", ") + why);
  }

  // Each difficulty has units of its own.
  void check_objectives(const Node& schema, const Seen& seen) {
    const auto lacks = [&](int player, const std::string& what) {
      warn(schema.name + " (" + schema.get("Type") + "): player " + std::to_string(player) + " has no " + what);
    };
    const auto some_are = [&](const std::set<std::string>& units, std::string_view ability) {
      return !lookup || std::ranges::any_of(units, [&](const std::string& unit) { return lookup(ability, unit); });
    };
    // Who builds may have him later.
    const auto has_able = [&](const std::set<std::string>& units, std::string_view ability) {
      return some_are(units, "Builder") || some_are(units, ability);
    };
    if (!seen.players.contains(1)) lacks(1, "units");
    for (const auto& condition : conditions.victory) {
      if (!condition) continue;
      const std::string objective = " for " + name_of(*condition), type = condition->unit_type;
      switch (condition->kind) {
        using enum scenario::Kind;
        case kill_enemy_commander:
          if (document.faction != "CORE" && !seen.enemies.contains("corcom"))
            lacks(2, "CORCOM" + objective + " when player 1 is ARM");
          if (document.faction != "ARM" && !seen.enemies.contains("armcom"))
            lacks(2, "ARMCOM" + objective + " when player 1 is CORE");
          break;
        case destroy_all_units:
          if (seen.enemies.empty()) lacks(2, "units" + objective);
          break;
        case kill_all_mobile_units:
          if (seen.enemies.empty() || !has_able(seen.enemies, "CanMove")) lacks(2, "mobile units" + objective);
          break;
        case capture_unit_type:
          if (!has_able(seen.own, "CanCapture")) lacks(1, "unit that captures" + objective);
          [[fallthrough]];
        case kill_all_of_type:
        case kill_unit_type:
          if (!seen.enemies.contains(zq::base::lower(type))) lacks(2, type + objective);
          break;
        case build_unit_type:
          if (!seen.own.contains(zq::base::lower(type)) && !some_are(seen.own, std::string{builder_of} + type))
            lacks(1, std::string{builder_of} + type + objective);
          break;
        case move_unit_to_radius:
        case unit_type_passes_x:
        case unit_type_passes_z:
          if (type.empty() && !has_able(seen.own, "CanMove")) lacks(1, "mobile units" + objective);
          if (!type.empty() && !seen.own.contains(zq::base::lower(type)) && !has_able(seen.own, "Builder"))
            lacks(1, type + objective);
          break;
        default:
          break;
      }
    }
  }

  void check_schema(const Node& schema, const Regions& regions) {
    Seen seen;
    for (const std::string_view kind : placement_kinds) {
      const Node* group = schema.find(kind);
      if (!group) continue;
      for (const Node& entry : group->children) check_placement(schema.name, kind, entry, regions, seen);
    }
    check_players(schema, seen.players);
    if (!for_skirmishes(schema)) check_objectives(schema, seen);
    if (for_skirmishes(schema) && seen.starts < 2) {
      error(schema.name + ": multiplayer needs at least two start positions");
    }
    if (seen.start_regions.size() > 1) {
      warn(schema.name +
           ": starts lie in separate ground regions; verify access with the intended land, air or naval movement "
           "classes");
    }
  }

  void check_placement(const std::string& schema, std::string_view kind, const Node& entry, const Regions& regions,
                       Seen& seen) {
    const tnt::Map& map = document.map;
    const auto [x, z] = place_of(kind, entry, -1);
    if (x < 0 || z < 0 || x >= map.width * cell_size || z >= map.height * cell_size) {
      return error(schema + ": placement outside map in " + entry.name);
    }
    if (kind != "specials" && !seen.taken.insert({x, z}).second) {
      warn(schema + ": overlapping placement at " + std::to_string(x) + ", " + std::to_string(z));
    }
    const bool unit = kind == "units";
    const std::string name = entry.get(unit ? "UnitName" : "FeatureName");
    if (lookup && !name.empty() && !lookup(unit ? "unit" : "feature", name)) error("Missing reference: " + name);
    if (const int player = player_of(entry); unit && (player < 1 || player > neutral_player)) {
      error("Unit player must be from 0 through 11 (0 aliases player 1, 11 is neutral)");
    } else if (unit) {
      seen.players.insert(player);
      if (player <= 1) seen.own.insert(zq::base::lower(name));
      if (player == mission_players) seen.enemies.insert(zq::base::lower(name));
    }
    if (!begins_with(entry.get("SpecialWhat"), "StartPos")) return;

    const int region = regions.of_cell[z / cell_size * map.width + x / cell_size];
    seen.start_regions.insert(region);
    ++seen.starts;
    if (regions.sizes[region] < least_start_cells)
      warn(schema + ": start has fewer than nine approximately traversable cells");
    if (regions.sizes[region] == 1) {
      warn(schema + ": start may be isolated by terrain; verify with the intended movement class");
    }
  }
};

const char* first_value(scenario::Kind kind) {
  using enum scenario::Kind;
  switch (kind) {
    case build_unit_type:
    case capture_unit_type:
    case kill_all_of_type:
    case all_units_killed_of_type:
      return "ARMCOM";
    case kill_unit_type:
    case unit_type_killed:
      return "ARMCOM,1";
    case move_unit_to_radius:
      return "ANYTYPE,256,256,64";
    case unit_type_passes_x:
    case unit_type_passes_z:
      return "ANYTYPE,256";
    case victory_timer_runs_out:
    case death_timer_runs_out:
      return "300";
    case any_unit_passes_x:
    case any_unit_passes_z:
      return "256";
    default:
      return "1";
  }
}

}  // namespace

std::vector<Issue> Document::validate(const Lookup& lookup) const {
  Validation validation{*this, lookup};
  validation.run();
  return std::move(validation.issues);
}

void refuse_errors(const std::vector<Issue>& issues) {
  for (const Issue& issue : issues) {
    if (issue.severity == Issue::error) throw std::runtime_error(issue.message);
  }
}

bool defeats(std::string_view key) {
  for (zq::u32 kind = 0; kind < scenario::kind_count; ++kind) {
    if (key == scenario::descriptor(kind)->name) return scenario::descriptor(kind)->defeat;
  }
  return false;
}

std::vector<std::pair<std::string, std::string>> objective_templates() {
  std::vector<std::pair<std::string, std::string>> templates;
  for (zq::u32 kind = 0; kind < scenario::kind_count; ++kind) {
    const scenario::Descriptor& descriptor = *scenario::descriptor(kind);
    templates.emplace_back(descriptor.name, first_value(descriptor.kind));
  }
  return templates;
}

}  // namespace kry::editor
