// Validation: what would make a document unplayable, or doubtful.
#include <set>
#include <stdexcept>

#include "editor/document/document.h"
#include "sim/rules/scenario/scenario.h"

namespace kry::editor {
namespace {

namespace scenario = zq::sim::scenario;
namespace tnt = zq::formats::tnt;

constexpr int max_step_height = 16, least_start_cells = 9;

// Lets the scenario code read its conditions from a section of the tree. It keeps a reference, so
// the section must outlive it. A missing text is nullopt, while an empty one is passed on as an
// empty string.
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
  // The region number of each cell, or -1 until the fill reaches it.
  std::vector<int> of_cell;
  // Cell counts, indexed by region number.
  std::vector<int> sizes;

  // Starts a breadth-first fill at each cell that has no region yet. A cell is marked when it is
  // queued, so it enters once and the final queue length is the size of the region.
  explicit Regions(const tnt::Map& map) : of_cell(map.attributes.size(), -1) {
    std::vector<unsigned> queue;
    for (unsigned first = 0; first < of_cell.size(); ++first) {
      if (of_cell[first] >= 0) continue;
      const int region = of_cell[first] = static_cast<int>(sizes.size());
      queue = {first};
      // Goes by index because visit appends to the queue, which may move its storage.
      for (std::size_t next = 0; next < queue.size(); ++next) {
        const unsigned cell = queue[next], x = cell % map.width, z = cell / map.width;
        const auto visit = [&](unsigned other) {
          if (of_cell[other] < 0 && joined(map, cell, other)) of_cell[other] = region, queue.push_back(other);
        };
        // The side checks keep the last cell of a row from joining the first of the next.
        if (x + 1 < map.width) visit(cell + 1);
        if (x > 0) visit(cell - 1);
        if (z + 1 < map.height) visit(cell + map.width);
        if (z > 0) visit(cell - map.width);
      }
      sizes.push_back(static_cast<int>(queue.size()));
    }
  }

  // With a sea level of 20, heights 20 and 36 are joined, 20 and 37 are too far apart, and 19 and
  // 20 are split by the shoreline.
  static bool joined(const tnt::Map& map, unsigned a, unsigned b) {
    const zq::u8 one = map.attributes[a].height, other = map.attributes[b].height;
    return std::abs(one - other) <= max_step_height && (one < map.sea_level) == (other < map.sea_level);
  }
};

// Collects the issues of one pass over a document. It borrows the document and the lookup, so both
// must live until run is done.
struct Validation {
  const Document& document;
  const Lookup& lookup;
  std::vector<Issue> issues = {};

  // Of one schema.
  struct Seen {
    // Places of units and features together, so a unit on top of a feature counts as an overlap.
    std::set<Place> taken;
    std::set<int> start_regions;
    int starts = 0;
  };

  void error(std::string message) { issues.push_back({Issue::error, std::move(message)}); }
  void warn(std::string message) { issues.push_back({Issue::warning, std::move(message)}); }

  // Stops early where later checks would have nothing sound to work on; otherwise it goes on, so
  // that one pass reports as many issues as it can.
  void run() {
    if (!valid_identifier(document.map_id)) error("Map identifier is invalid");
    try {
      // Both are called only for what they throw. They must come before Regions, which indexes the
      // attributes by width and height and needs the shape check in terrain_bytes.
      document.terrain_bytes();
      document.mission.serialize();
    } catch (const std::exception& failure) {
      return error(failure.what());
    }
    const Node* header = document.find_header();
    if (!header) return error("GlobalHeader is missing");

    scenario::Controller conditions;
    scenario::construct(conditions);
    Definition definition{*header};
    const auto refusal = scenario::register_conditions(conditions, definition);
    if (refusal != scenario::DefinitionError::none) error(scenario::definition_error_text(refusal));
    if (document.map.sea_level > 255) error("Sea level must be between 0 and 255");
    check_names(conditions);

    const Regions regions{document.map};
    for (const Node& section : header->children) {
      if (begins_with(section.name, "schema ")) check_schema(section, regions);
    }
  }

  void check_names(const scenario::Controller& conditions) {
    // Without a lookup no name can be checked, so a single warning stands for all of them.
    if (!lookup)
      return warn("Asset references require validation against the installed content catalog before playtesting");
    for (const auto& feature : document.map.features) {
      if (!lookup("feature", feature.name)) error("Missing terrain feature: " + feature.name);
    }
    for (const std::string& id : document.following) {
      if (!lookup("map", id)) error("Missing linked mission: " + id);
    }
    for (const auto list : {std::span{conditions.victory}, std::span{conditions.defeat}}) {
      for (const auto& condition : list) {
        const std::string type = condition ? condition->unit_type : "";
        if (!type.empty() && !lookup("unit", type)) error("Missing objective unit: " + type);
      }
    }
  }

  // Goes through the placements first, because the two checks at the end need the starts that
  // check_placement has gathered in seen.
  void check_schema(const Node& schema, const Regions& regions) {
    Seen seen;
    for (const std::string_view kind : placement_kinds) {
      const Node* group = schema.find(kind);
      if (!group) continue;
      for (const Node& entry : group->children) check_placement(schema.name, kind, entry, regions, seen);
    }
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
    // This must come before the region lookup below, which uses the position as an index.
    if (x < 0 || z < 0 || x >= map.width * cell_size || z >= map.height * cell_size) {
      return error(schema + ": placement outside map in " + entry.name);
    }
    // Specials are left out, since a commander may stand right on a start, as place_commanders
    // puts it.
    if (kind != "specials" && !seen.taken.insert({x, z}).second) {
      warn(schema + ": overlapping placement at " + std::to_string(x) + ", " + std::to_string(z));
    }
    const bool unit = kind == "units";
    const std::string name = entry.get(unit ? "UnitName" : "FeatureName");
    if (lookup && !name.empty() && !lookup(unit ? "unit" : "feature", name)) error("Missing reference: " + name);
    if (const int player = player_of(entry); unit && (player < 1 || player > neutral_player))
      error("Unit player must be from 0 through 11 (0 aliases player 1, 11 is neutral)");
    // From here on only start positions matter.
    if (!begins_with(entry.get("SpecialWhat"), "StartPos")) return;

    // Turns the position into a cell, row by row as in the attributes.
    const int region = regions.of_cell[z / cell_size * map.width + x / cell_size];
    seen.start_regions.insert(region);
    ++seen.starts;
    if (regions.sizes[region] < least_start_cells)
      warn(schema + ": start has fewer than nine approximately traversable cells");
    // A region of one cell gets this warning on top of the one above.
    if (regions.sizes[region] == 1) {
      warn(schema + ": start may be isolated by terrain; verify with the intended movement class");
    }
  }
};

// Gives a new objective sample arguments with the number of comma-separated fields its kind is
// given here, such as four for a radius and two for a line. A kind without a case of its own gets
// "1".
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
  // A member of a local is not moved by itself on return; without std::move the list would be
  // copied.
  return std::move(validation.issues);
}

// Throws the first error in the order of the checks; warnings never stop the caller.
void refuse_errors(const std::vector<Issue>& issues) {
  for (const Issue& issue : issues) {
    if (issue.severity == Issue::error) throw std::runtime_error(issue.message);
  }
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
