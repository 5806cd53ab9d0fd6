/*
 * Turns the units of a game into meshes at three levels of detail and writes them with their
 * descriptor and materials. `prepare_units` reads all models first, since the sheet must know
 * every finish before a face is mapped onto it, and then walks each model's pieces from the root
 * down. `add_unit_pack` writes whatever the pack then holds, and paints the materials from the
 * very sheet that the meshes were mapped with. A piece's number is its place in
 * `PreparedUnit::pieces`, and `parent` refers to that number.
 */
#include "unit-pack.h"

#include "base/sha256.h"
#include "land/grounds.h"
#include "paint/noise.h"
#include "units/unit-models.h"

namespace fixture {
namespace {

// One number for each of the three levels in `Levels`.
constexpr const char* level_distances = "0 600 1400";
constexpr const char* at_rest = "1 0 0 0  0 1 0 0  0 0 1 0  0 0 0 1";

std::string signature_of(const Bytes& file) { return zq::base::sha256::digest_text(zq::base::sha256::digest_of(file)); }

// A walker's root has no shape but shatters, and what shatters needs a surface to paint its fragments with.
// This one lies deep inside the first piece that has a shape.
std::vector<PreparedSurface> hidden_core(const Model& model, const TrimSheet& sheet) {
  // Throws if no piece of the model has a solid.
  std::size_t body = 0;
  while (model.pieces.at(body).solids.empty()) ++body;
  const Solid& around = model.pieces[body].solids.front();
  const Point middle = model.place(body) + around.least() + around.size() * 0.5f;
  // A prism 0.4 wide and 0.3 high. It borrows the finish of the solid around it, because the sheet
  // holds strips just for finishes that it has met.
  Solid core{{}, {}, around.wall, around.wall};
  for (const Point corner : {Point{-0.2f, 0, -0.2f}, Point{0.2f, 0, -0.2f}, Point{0, 0, 0.2f}})
    core.low.push_back(middle + corner), core.high.push_back(middle + corner + Point{0, 0.3f, 0});
  // The core has a mesh at the first level alone; `add_surface` writes the two empty ones as "-".
  return {{"core", shell_material, false, {piece_meshes({core}, sheet, {}).shell, {}, {}}}};
}

// A piece, and then all that hangs on it: the order in which a model's file is read.
void prepare_piece(PreparedUnit& unit, const Model& model, int index, int parent, const TrimSheet& sheet,
                   const Levels& levels) {
  // `index` counts in the model and `own` in the prepared unit. They differ when a child does not
  // follow its parent directly: body, arm, leg and a barrel on the arm become body, arm, barrel,
  // leg.
  const Piece& piece = model.pieces[index];
  const bool root = parent < 0;  // its file also holds the ground that selects the unit
  // Taken before the piece is added, so it is the number that the piece is about to get.
  const int own = static_cast<int>(unit.pieces.size());
  // The ground adds four points and one face to the root. A piece without points counts as having
  // one.
  unit.pieces.push_back(
      {piece.name, parent, std::max<std::size_t>(piece.points.size() + (root ? 4 : 0), 1),
       piece.faces.size() + (root ? 1 : 0),
       root && piece.solids.empty() ? hidden_core(model, sheet) : surfaces_of(piece.solids, sheet, levels)});
  // Looks at later pieces alone, so a model must list a parent before its children.
  for (int child = index + 1; child < std::ssize(model.pieces); ++child)
    if (model.pieces[child].parent == index) prepare_piece(unit, model, child, own, sheet, levels);
}

// Returns the surface's lines for the descriptor and adds its mesh files, such as
// "units/armpw/body-shell-0.uvm". An empty level gets no file, but its "-" keeps the later levels
// in their places.
std::string add_surface(Files& files, const std::string& stem, const PreparedSurface& surface) {
  std::string text = "    surface " + surface.name + (surface.tinted ? " 1 " : " 0 ") + surface.material + " rest " +
                     at_rest + "\n      meshes";
  for (std::size_t level = 0; level < surface.levels.size(); ++level) {
    const std::string path = stem + "-" + surface.name + "-" + std::to_string(level) + ".uvm";
    text += surface.levels[level].empty() ? " -" : " " + path;
    if (!surface.levels[level].empty()) files[path] = bytes_of(mesh_text(surface.levels[level]));
  }
  return text + "\n";
}

std::string add_unit(Files& files, const PreparedUnit& unit) {
  using std::to_string;
  std::string text =
      "\nunit " + unit.key + " " + unit.signature + " " + to_string(unit.pieces.size()) + " " + level_distances + "\n";
  for (std::size_t index = 0; index < unit.pieces.size(); ++index) {
    const PreparedPiece& piece = unit.pieces[index];
    text += "  piece " + to_string(index) + " " + piece.name + " " + to_string(piece.parent) + " " +
            to_string(piece.points) + " " + to_string(piece.faces) + " " + to_string(piece.surfaces.size()) + "\n";
    // Paths are made from the names of unit, piece and surface, so the pieces of a unit need
    // different names, or one mesh would replace another.
    for (const PreparedSurface& surface : piece.surfaces)
      text += add_surface(files, "units/" + unit.key + "/" + piece.name, surface);
  }
  return text;
}

// One picture of the water is stretched over a whole map, whatever its size.
void bind_water(MaterialPack& pack) {
  const auto ripples = [](int x, int y) {
    const float u = static_cast<float>(x) / ground_side, v = static_cast<float>(y) / ground_side;
    // `v` runs twice as fast as `u`, which makes the ripples longer sideways than down.
    return Texel{rgb(0xFFFFFF), 3 * clouds(u * 12, v * 24, 3, 71, 12), 0, 0,
                 mix(rgb(0x0E4470), rgb(0x4F98BC), 0.6f * waves()[y * ground_side + x])};
  };
  Block& water = pack.bind("default:water", material_maps(ground_side, ground_side, ripples, {"emissive"}));
  water.set("roughness", "0.3"), water.set("alpha-mode", "blend"), water.set("uv-transform", "14,14,0,0");
  water.set("emissive-strength", "0.7");
}

}  // namespace

std::vector<PreparedSurface> surfaces_of(const std::vector<Solid>& solids, const TrimSheet& sheet,
                                         const Levels& levels) {
  PreparedSurface shell{"shell", shell_material, false, {}}, team{"team", team_material, true, {}},
      lamps{"lamps", lamp_material, false, {}};
  for (std::size_t level = 0; level < levels.size(); ++level) {
    PieceMeshes meshes = piece_meshes(solids, sheet, levels[level]);
    shell.levels[level] = std::move(meshes.shell);
    team.levels[level] = std::move(meshes.team);
    lamps.levels[level] = std::move(meshes.lamps);
  }
  std::vector<PreparedSurface> surfaces{shell, team, lamps};
  // The first level decides: a surface that is empty there goes with all its levels. This must
  // wait until the loop has filled them.
  std::erase_if(surfaces, [](const PreparedSurface& surface) { return surface.levels[0].empty(); });
  return surfaces;
}

UnitPack prepare_units(const Game& game, const Levels& levels) {
  std::vector<Model> models;
  for (const Block& unit : game.units) models.push_back(unit_model(game, unit));
  UnitPack pack{TrimSheet{models}, {}};
  for (std::size_t k = 0; k < models.size(); ++k) {
    const std::string key = lower(game.units[k].name);
    // The unit joins the pack before its pieces are prepared, as `prepare_piece` fills it in
    // place. `models` and `game.units` run in step, so `k` serves both.
    pack.units.push_back({key, signature_of(model_file(models[k])), {}});
    prepare_piece(pack.units.back(), models[k], 0, -1, pack.sheet, levels);
  }
  return pack;
}

void add_unit_pack(Files& files, const UnitPack& pack) {
  std::string descriptor = "unit-visuals 1\nunits " + std::to_string(pack.units.size()) + "\n";
  for (const PreparedUnit& unit : pack.units) descriptor += add_unit(files, unit);
  files["unit-visuals.uvp"] = bytes_of(descriptor);

  MaterialPack materials;
  pack.sheet.bind(materials);
  // Has no pictures, just plain values.
  Block& object = materials.bind("default:object");
  object.set("metallic", "0.25"), object.set("roughness", "0.7");
  bind_water(materials);
  materials.add_to(files, "");
}

}  // namespace fixture
