// Units: definitions, models, scripts, wrecks and weapons.
#include <algorithm>
#include <map>
#include <stdexcept>

#include "game-files.h"
#include "units/model.h"
#include "units/unit-models.h"
#include "units/unit-script.h"

namespace fixture {
namespace {

// Turns the blocks of units.tdf into the files that the game loads for a unit: a definition, a
// model, a script and, where `_remains` is set, a wreck. add_units drives it: read_units fills in
// what blocks take over from one another, then each unit passes through definition, unit_model and
// unit_script, and its wreck through wreck_of and wreck_feature. Keys that begin with an
// underscore steer this code and stay out of the written definitions. The completed blocks are
// kept in game.units, underscored keys included, so unit_model and unit_name also work on them
// later.
constexpr const char* languages[][2] = {{"_de", "German"}, {"_fr", "French"}, {"_es", "Spanish"}, {"_it", "Italian"}};

// Copies what `block` does not say itself from the block that it is like.
Block complete(const Block& block, const std::map<std::string, const Block*>& all) {
  const std::string pattern = block.get("_like");
  if (pattern.empty()) return block;
  const auto found = all.find(pattern);
  if (found == all.end())
    throw std::runtime_error("units.tdf: [" + block.name + "] is like " + pattern + ", which is not there");
  // A pattern may have a pattern itself, so the chain is resolved first and the block's own values
  // go in last, to win over inherited ones. With A like B and B like C, the values of C are set
  // first, then those of B, then those of A. The chain must end in a block without `_like`.
  Block out = complete(*found->second, all);
  out.name = block.name;
  for (const auto& [key, value] : block.values) out.set(key, value);
  return out;
}

std::vector<Block> read_units(const std::filesystem::path& path) {
  const std::vector<Block> blocks = read_blocks(path);
  // Holds pointers into `blocks`, which must stay unchanged while the map is in use. Of two blocks
  // with the same name, the later one serves as the pattern.
  std::map<std::string, const Block*> all;
  for (const Block& block : blocks) all[block.name] = &block;
  std::vector<Block> out;
  for (const Block& block : blocks) {
    Block unit = complete(block, all);
    // Asked only after completion, because the side may be inherited. A block that has none even
    // then is just a pattern for others.
    if (unit.has("side")) out.push_back(std::move(unit));
  }
  return out;
}

// Whoever raises a wreck reads the unit from its name, up to the underscore.
std::string wreck_name(const Block& unit) { return unit.name + "_Wreck"; }

Block definition(const Block& unit, int number) {
  Block out{"UNITINFO", {}, {}};
  // The wild variant looks for `UnitName=` and `Objectname=` in the written text, in exactly this
  // spelling, and throws if they are not there.
  out.set("UnitName", unit.name), out.set("Objectname", lower(unit.name)), out.set("UnitNumber", number);
  // Most units pass the engine's test as the game's own do, a few as those of mods.
  if (unit.number("downloadable")) {
    out.set("ContentOrigin", "independent");
  } else {
    out.set("Copyright", "Copyright 2026 the makers of the small game.");
  }
  out.set("soundcategory", unit.name);
  for (const auto& [key, value] : unit.values)
    if (key[0] != '_') out.set(key, value);
  for (const auto& [key, language] : languages) {
    // `_de=Tank|Fast` becomes Germanname=Tank and Germandescription=Fast. A unit must have both
    // parts in all four languages, or the build stops.
    const auto texts = split(unit.get(key), '|');
    if (texts.size() != 2)
      throw std::runtime_error("units.tdf: [" + unit.name + "] needs " + key + "=name|description");
    out.set(std::string(language) + "name", texts[0]), out.set(std::string(language) + "description", texts[1]);
  }
  if (unit.number("_remains")) out.set("corpse", wreck_name(unit));
  return out;
}

// What stays of a unit: the same shape, burnt and sunk into the ground.
Model wreck_of(Model model) {
  Piece whole;
  whole.name = "base";
  for (std::size_t p = 0; p < model.pieces.size(); ++p) {
    const Piece& piece = model.pieces[p];
    const auto first = static_cast<std::uint16_t>(whole.points.size());
    for (const Point& point : piece.points) {
      const Point at = point + model.place(p);
      // Height shrinks to 0.55 and also pushes the point sideways, so the shape leans: (0, 10, 0)
      // lands at (1.8, 5.5, -1.2). The piece's place is added beforehand, since all pieces become
      // one.
      whole.points.push_back({at.x + at.y * 0.18f, at.y * 0.55f - 0.06f * at.x, at.z - at.y * 0.12f});
    }
    for (Face face : piece.faces) {
      // Corners count points within their own piece. After a first piece of 8 points, corner 2 of
      // the second becomes 10. The points of the whole model must therefore fit into 16 bits.
      for (std::uint16_t& corner : face.corners) corner = static_cast<std::uint16_t>(corner + first);
      const float grey = 0.3f * face.colour.r + 0.5f * face.colour.g + 0.2f * face.colour.b;
      face.colour = mix({grey * 0.52f, grey * 0.46f, grey * 0.42f, 1}, rgb(0x2A2420), 0.35f);
      face.texture.clear();
      whole.faces.push_back(std::move(face));
    }
  }
  // Replaced only after the loop, which still reads the old pieces. The model's half_width and
  // half_depth stay those of the intact unit.
  model.pieces = {std::move(whole)};
  return model;
}

Block wreck_feature(const Block& unit) {
  Block out{wreck_name(unit), {}, {}};
  const int metal = unit.number("buildcostmetal");
  out.set("world", "All"), out.set("description", "Wreck"), out.set("category", "corpses"),
      out.set("object", "fxw" + lower(unit.name));
  out.set("footprintx", unit.number("footprintx", 2)), out.set("footprintz", unit.number("footprintz", 2));
  // Armies drive over those of machines, or a pass would be shut after a few battles. What is lower than 10 is drawn
  // beneath them, and beneath the buildings that are put there.
  const bool machine = unit.number("bmcode");
  // Multiplying before dividing matters in whole numbers: 600 gives 360, while 6 / 10 on its own
  // would be 0.
  out.set("height", machine ? 9 : 10), out.set("blocking", machine ? 0 : 1), out.set("reclaimable", 1),
      out.set("damage", unit.number("maxdamage") * 6 / 10);
  // A cost of 1 would round down to 0, so the wreck yields at least 1. The wild variant searches
  // for this `featuredead` entry.
  out.set("metal", std::max(1, metal * 6 / 10)), out.set("featuredead", "FXHeap");
  return out;
}

std::vector<std::string> piece_names(const Model& model) {
  std::vector<std::string> out;
  for (const Piece& piece : model.pieces) out.push_back(piece.name);
  return out;
}

}  // namespace

Livery livery_of(const std::string& side) {
  // Every side other than CORE gets the second livery.
  if (side == "CORE") return {rgb(0x9A6A54), rgb(0x6B4A40), rgb(0x35302F), rgb(0xD8C0A0)};
  return {rgb(0x7F95A8), rgb(0x556B80), rgb(0x2E3742), rgb(0xCFDCE6)};
}

Model unit_model(const Game& game, const Block& unit) {
  return read_model(game.sources / "models" / (unit.get("_model") + ".txt"), livery_of(unit.get("side")));
}

std::string unit_name(const Block& unit, std::string_view language) {
  // A language that the table lacks falls through to the plain `name`.
  for (const auto& [key, name] : languages)
    if (name == language) return split(unit.get(key), '|').front();
  return unit.get("name");
}

void add_units(Game& game) {
  game.units = read_units(game.sources / "units.tdf");
  std::vector<Block> wrecks;
  int number = 0;
  for (const Block& unit : game.units) {
    const std::string name = lower(unit.name);
    const Model model = unit_model(game, unit);
    // Numbers follow the order of units.tdf from 1, so a block put in between shifts those after
    // it.
    game.text("units/" + name + ".fbi", text_of(definition(unit, ++number)));
    game.packed["objects3d/" + name + ".3do"] = model_file(model);
    game.packed["scripts/" + name + ".cob"] =
        unit_script(game.sources / "scripts" / (unit.get("_script") + ".txt"), piece_names(model));
    if (!unit.number("_remains")) continue;
    game.packed["objects3d/fxw" + name + ".3do"] = model_file(wreck_of(model));
    wrecks.push_back(wreck_feature(unit));
  }
  // The text has to be made before the next line moves the wrecks away.
  game.text("features/corpses/fxwrecks.tdf", text_of(wrecks));
  game.features = std::move(wrecks);
  const auto other = [&](const std::string& name) {
    return model_file(read_model(game.sources / "models" / (name + ".txt"), livery_of("ARM")));
  };
  for (const std::string name : {"heap", "wall"}) game.packed["objects3d/fx" + name + ".3do"] = other(name);
  // The 3D view knows projectiles by these names.
  for (const std::string name : {"rocket", "ballmiss", "bomb", "torpedo", "asteroid6"})
    game.packed["objects3d/" + name + ".3do"] = other(name);
  game.text("weapons/fxweapons.tdf", text_of(read_blocks(game.sources / "weapons.tdf")));
}

}  // namespace fixture
