/*
 * Holds one map while it is built and writes it into a Game. The heights from raise and the land's
 * sea level must be set before anything is placed, since try_place tests the ground against both.
 * place and scatter go through try_place, which marks cells in `taken` so that features never
 * share one. Schemas go into the header, and add_to comes last: it turns land, features and header
 * into the files.
 */
#include "land/map-plan.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <stdexcept>

#include "paint/noise.h"

namespace fixture {
namespace {

// A linear search that ignores case. An unknown name throws, so even try_place, which answers
// false for bad ground, stops at a misspelt feature.
const Block& definition_of(const Game& game, const std::string& feature) {
  for (const Block& block : game.features)
    if (lower(block.name) == lower(feature)) return block;
  throw std::runtime_error("there is no feature " + feature);
}

}  // namespace

float distance(Spot a, Spot b) { return std::hypot(a.x - b.x, a.z - b.z); }

int facing(Spot from, Spot to) {
  // North is towards smaller z. For a target due east atan2 gives -90, and adding 360 before the
  // remainder makes it 270; two equal spots give 0.
  const double turn = std::atan2(from.x - to.x, from.z - to.z);
  return static_cast<int>(std::lround(turn * 180 / std::numbers::pi) + 360) % 360;
}

MapPlan::MapPlan(std::string map_name, std::string text, int cells)
    : name(std::move(map_name)), description(std::move(text)) {
  land.width = land.height = cells;
  land.heights.resize(static_cast<std::size_t>(cells * cells));
  taken.resize(land.heights.size());
  // placed refers to features by index; try_place appends new names behind this one.
  features = {"FXRock"};
  header.set("missionname", name), header.set("missiondescription", description), header.set("planet", "Green planet");
  header.set("missionhint", ""), header.set("brief", ""), header.set("narration", ""), header.set("glamour", "");
  header.set("lineofsight", 0), header.set("mapping", 0), header.set("tidalstrength", 18),
      header.set("solarstrength", 20);
  header.set("lavaworld", 0), header.set("killmul", 50), header.set("timemul", 0), header.set("minwindspeed", 500);
  header.set("maxwindspeed", 2500), header.set("gravity", 112), header.set("numplayers", 2);
  const std::string size = std::to_string(cells / 32) + " x " + std::to_string(cells / 32);
  header.set("size", size), header.set("memory", size);  // the latter is what players read beside the map
  header.set("KillEnemyCommander", 1), header.set("CommanderKilled", 1);
}

// Samples the function at each cell's north-west corner, row by row. The clamp comes before the
// cast, as a height of 300 would otherwise wrap round in the byte instead of staying at 255.
void MapPlan::raise(const std::function<float(float x, float z)>& height) {
  for (int j = 0, i = 0; j < land.height; ++j)
    for (int k = 0; k < land.width; ++k, ++i)
      land.heights[static_cast<std::size_t>(i)] = static_cast<std::uint8_t>(std::lround(
          std::clamp(height(static_cast<float>(k * cell_pixels), static_cast<float>(j * cell_pixels)), 0.0f, 255.0f)));
}

bool MapPlan::try_place(const Game& game, const std::string& feature, Spot middle) {
  const Block& block = definition_of(game, feature);
  const int width = block.number("footprintx", 1), depth = block.number("footprintz", 1);
  // The footprint is centred on the spot: a middle 10 cells in with a width of 2 starts at column
  // 9.
  const int column = static_cast<int>(std::lround(middle.x / cell_pixels - static_cast<float>(width) / 2));
  const int row = static_cast<int>(std::lround(middle.z / cell_pixels - static_cast<float>(depth) / 2));
  // This margin also keeps the loops below inside the arrays, as they read one row and one column
  // beyond the footprint.
  if (column < 1 || row < 1 || column + width >= land.width - 1 || row + depth >= land.height - 1) return false;
  int low = 255, high = 0;
  // A footprint of n cells has n + 1 heights along a side, hence the inclusive bounds. The extra
  // cells must be free too, but only the footprint itself is marked later.
  for (int j = row; j <= row + depth; ++j)
    for (int k = column; k <= column + width; ++k) {
      const auto cell = static_cast<std::size_t>(j * land.width + k);
      if (taken[cell]) return false;
      low = std::min<int>(low, land.heights[cell]), high = std::max<int>(high, land.heights[cell]);
    }
  // Ground exactly at sea level counts as wet; a difference of 14 still passes. Up to here nothing
  // has changed, so false leaves the plan as it was.
  if (low <= land.sea_level || high - low > 14) return false;
  for (int j = row; j < row + depth; ++j)
    for (int k = column; k < column + width; ++k) taken[static_cast<std::size_t>(j * land.width + k)] = 1;
  auto found = std::find(features.begin(), features.end(), feature);
  if (found == features.end()) found = features.insert(found, feature);
  placed.push_back({column, row, static_cast<int>(found - features.begin())});
  return true;
}

void MapPlan::place(const Game& game, const std::string& feature, Spot middle) {
  constexpr int furthest = 8;  // cells
  for (int reach = 0; reach <= furthest; ++reach)
    for (int down = -reach; down <= reach; ++down)
      for (int across = -reach; across <= reach; ++across) {
        // Skips the offsets that smaller squares have tried: at reach 2, 16 of 25 remain. The
        // search thus widens ring by ring.
        if (std::max(std::abs(across), std::abs(down)) != reach) continue;
        const Spot at{middle.x + static_cast<float>(across * cell_pixels),
                      middle.z + static_cast<float>(down * cell_pixels)};
        if (try_place(game, feature, at)) return;
      }
  throw std::runtime_error("the map " + name + " has no ground for " + feature + " near " +
                           std::to_string(std::lround(middle.x)) + ", " + std::to_string(std::lround(middle.z)));
}

void MapPlan::scatter(const Game& game, const std::vector<std::string>& kinds, float spacing, std::uint32_t seed,
                      const std::function<float(float x, float z)>& density) {
  Dice dice(seed);
  const auto side = static_cast<float>(land.width * cell_pixels);
  for (float z = spacing / 2; z < side; z += spacing)
    for (float x = spacing / 2; x < side; x += spacing) {
      const Spot at{x + dice.between(-0.5f, 0.5f) * spacing, z + dice.between(-0.5f, 0.5f) * spacing};
      // All dice are thrown before density is asked, so a change of density in one place does not
      // shift the throws for the rest.
      const float chance = dice.unit();
      // kinds must not be empty; a name listed twice is drawn twice as often.
      const std::string& kind = kinds[static_cast<std::size_t>(dice.below(static_cast<int>(kinds.size())))];
      if (chance < density(at.x, at.z)) try_place(game, kind, at);
    }
}

Block& MapPlan::add_schema(const std::string& type, const std::vector<Spot>& starts) {
  Block& schema = header.add("Schema " + std::to_string(header.blocks.size()));
  schema.set("Type", type), schema.set("aiprofile", "DEFAULT"), schema.set("SurfaceMetal", 3),
      schema.set("MohoMetal", 30);
  for (const char* key : {"HumanMetal", "ComputerMetal", "HumanEnergy", "ComputerEnergy"}) schema.set(key, 1000);
  for (const char* key : {"MeteorRadius", "MeteorDensity", "MeteorDuration", "MeteorInterval"}) schema.set(key, 0);
  schema.set("MeteorWeapon", "");
  schema.add("units"), schema.add("features");
  Block& specials = schema.add("specials");
  for (std::size_t i = 0; i < starts.size(); ++i) {
    Block& start = specials.add("special" + std::to_string(i));
    // Blocks count from 0 and start positions from 1: starts[0] becomes special0 with StartPos1.
    start.set("specialwhat", "StartPos" + std::to_string(i + 1));
    start.set("XPos", static_cast<int>(starts[i].x)), start.set("ZPos", static_cast<int>(starts[i].z));
  }
  return schema;
}

Block& add_unit(Block& schema, const std::string& name, int player, Spot at, int angle) {
  for (Block& group : schema.blocks) {
    if (group.name != "units") continue;
    Block& unit = group.add("unit" + std::to_string(group.blocks.size()));
    unit.set("Unitname", name), unit.set("Ident", ""), unit.set("XPos", static_cast<int>(at.x)), unit.set("YPos", 0);
    unit.set("ZPos", static_cast<int>(at.z)), unit.set("Player", player), unit.set("HealthPercentage", 100);
    unit.set("Angle", angle), unit.set("Kills", 0), unit.set("InitialMission", "");
    return unit;
  }
  throw std::logic_error("a schema without units");
}

// A snapshot that copies of the plan share. Later changes to the land do not reach it until paint
// runs again.
void MapPlan::paint() { painted = std::make_shared<const PaintedLand>(paint_land(land)); }

void MapPlan::add_to(Game& game) {
  if (!painted) paint();
  const std::string path = "maps/" + name;  // lists show it as the file is spelled
  // The header text and the planet are read now, so settings made after this call do not reach the
  // files.
  game.text(path + ".ota", text_of(header));
  game.planets[path + ".tnt"] = header.get("planet");
  game.packed[path + ".tnt"] = terrain_file(land, *painted, features, placed, metal);
}

}  // namespace fixture
