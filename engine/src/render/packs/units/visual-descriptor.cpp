// "unit-visuals.uvp".
#include "render/packs/units/visual-descriptor.h"

#include <algorithm>
#include <set>

#include "base/ascii.h"
#include "render/packs/manifest-text.h"
#include "render/packs/pack-files.h"
#include "render/packs/units/visual-files.h"
#include "render/packs/units/visual-tokens.h"

namespace kry::render {
namespace {

using zq::base::lower;

// Reads the descriptor text in one pass, from units down to pieces, surfaces and mesh levels, and
// refuses it at the first broken rule. Each reader consumes its tokens in file order, so the order
// of the calls is the format. Totals for pieces and surfaces grow in the result as units are read,
// and distinct mesh paths gather in a set that is counted at the end. Meshes are not opened here;
// their paths are stored beside the surfaces.
constexpr std::uint32_t max_units = 256, max_unit_pieces = 256, max_piece_surfaces = 32, max_model_count = 1 << 24;
constexpr std::uint64_t max_pack_pieces = 4096, max_pack_surfaces = 16384;
constexpr std::size_t signature_digits = 64;
constexpr double greatest_number = 1e6;
constexpr std::string_view nothing = "-";

bool is_signature(std::string_view text) {
  return text.size() == signature_digits && text.find_first_not_of("0123456789abcdef") == text.npos;
}

// Follows each piece up to its root. Among n pieces a chain without a loop has at most n - 1
// parents, so taking n steps proves a cycle; a piece that is its own parent is caught as well. The
// parents must already be within range, since they are used as indices.
void check_hierarchy(const std::vector<UnitVisualPiece>& pieces) {
  for (const UnitVisualPiece& piece : pieces) {
    std::size_t steps = 0;
    for (std::int32_t above = piece.parent; above >= 0; above = pieces[above].parent)
      refuse_unless(++steps < pieces.size(), "unit visual piece hierarchy is cyclic or incomplete");
  }
}

class DescriptorReader {
 public:
  explicit DescriptorReader(std::string_view text) : tokens_(text) {}

  VisualDescriptor read() {
    tokens_.expect("unit-visuals");
    refuse_unless(tokens_.integer(1) == 1, "unit visual pack version is unsupported");
    tokens_.expect("units");
    const std::uint32_t units = tokens_.integer(max_units);
    refuse_unless(units > 0, "unit visual pack contains no units");
    for (std::uint32_t k = 0; k < units; ++k) read_unit();
    tokens_.finish();
    // Must come before the return, which moves the result out and leaves the reader fit for one
    // use only.
    result_.mesh_paths = mesh_paths_.size();
    return std::move(result_);
  }

 private:
  // What the pieces of one unit have used up.
  struct Taken {
    std::set<std::uint32_t> identities;
    std::set<std::string> names;
  };

  void read_unit() {
    tokens_.expect("unit");
    // Both are put in small letters before the checks, so a signature in capitals is accepted and
    // keys that differ only in case are duplicates.
    const std::string key = lower(tokens_.next()), signature = lower(tokens_.next());
    refuse_unless(plain_name(key) && is_signature(signature) && !result_.bindings.contains(key),
                  "unit visual model key or source signature is invalid or duplicated");
    const std::uint32_t count = tokens_.integer(max_unit_pieces);
    refuse_unless(count > 0, "unit visual model has no original piece identities");
    // Checked before the pieces are allocated. Sixteen units of 256 pieces reach the 4096 exactly;
    // one more piece is refused.
    refuse_unless((result_.pieces += count) <= max_pack_pieces, "unit visual catalog exceeds its piece budget");
    std::array<float, 3> distances;
    for (float& distance : distances) distance = tokens_.number(greatest_number);
    refuse_unless(distances[0] == 0 && distances[1] > 0 && distances[2] > distances[1],
                  "unit visual LOD thresholds must start at zero and strictly increase");

    // Creates the entry, as the key was found to be absent above. The pieces get their full number
    // at once because they may come in any order and are stored by identity.
    ModelBinding& unit = result_.bindings[key];
    unit.model = {key, signature, distances, std::vector<UnitVisualPiece>(count)};
    unit.paths.resize(count);
    Taken taken;
    for (std::uint32_t k = 0; k < count; ++k) read_piece(unit, taken);
    // Has to wait until the whole unit is read, since a piece may name a parent that comes later.
    check_hierarchy(unit.model.pieces);
  }

  void read_piece(ModelBinding& unit, Taken& taken) {
    const auto count = static_cast<std::int32_t>(unit.model.pieces.size());
    tokens_.expect("piece");
    // With `count` pieces to read, identities below `count` and no repeats, each slot is filled
    // exactly once.
    const std::uint32_t identity = tokens_.integer(count - 1);
    UnitVisualPiece& piece = unit.model.pieces[identity];
    piece.identity = identity;
    piece.name = tokens_.next();
    if (piece.name == nothing) piece.name.clear();
    refuse_unless(piece.name.size() <= max_name_bytes, "unit visual original piece name is invalid");
    // Names are compared without case. An unnamed piece enters as an empty name, so a unit can
    // have only one of them.
    refuse_unless(taken.identities.insert(identity).second && taken.names.insert(lower(piece.name)).second,
                  "unit visual original piece identity or name is ambiguous");
    // Text that is not a whole number becomes `count`, which the next check refuses. -1 marks a
    // piece without a parent.
    piece.parent = whole_number<std::int32_t>(tokens_.next()).value_or(count);
    refuse_unless(piece.parent >= -1 && piece.parent < count, "unit visual parent identity is invalid");
    piece.vertex_count = tokens_.integer(max_model_count);
    piece.primitive_count = tokens_.integer(max_model_count);
    const std::uint32_t surfaces = tokens_.integer(max_piece_surfaces);
    refuse_unless((result_.surfaces += surfaces) <= max_pack_surfaces, "unit visual pack exceeds its surface budget");
    for (std::uint32_t k = 0; k < surfaces; ++k) {
      // The surface is stored before its levels are read, so that omitted levels are marked on the
      // stored copy. Both lists grow together: `paths[identity][k]` belongs to `surfaces[k]`.
      piece.surfaces.push_back(read_surface(piece));
      unit.paths[identity].push_back(read_levels(piece.surfaces.back()));
    }
  }

  UnitVisualSurface read_surface(const UnitVisualPiece& piece) {
    UnitVisualSurface surface;
    tokens_.expect("surface");
    surface.name = tokens_.next();
    // The new surface is not in the piece yet, so this compares it with earlier ones only. Unlike
    // piece names, surface names are compared with case.
    refuse_unless(surface.name.size() <= max_name_bytes &&
                      std::ranges::count(piece.surfaces, surface.name, &UnitVisualSurface::name) == 0,
                  "unit visual surface name is invalid or duplicated");
    surface.tinted = tokens_.integer(1) == 1;
    surface.material_key = lower(tokens_.next());
    refuse_unless(surface.material_key == "default:object" || plain_texture_key(surface.material_key),
                  "unit visual material key is not an object material");
    tokens_.expect("rest");
    for (float& element : surface.rest) element = tokens_.number(greatest_number);
    refuse_unless(affine(surface.rest), "unit visual rest transform is not finite affine geometry");
    return surface;
  }

  LevelPaths read_levels(UnitVisualSurface& surface) {
    tokens_.expect("meshes");
    LevelPaths paths;
    for (std::size_t level = 0; level < paths.size(); ++level) {
      const std::string_view path = tokens_.next();
      if (path == nothing) {
        refuse_unless(level > 0, "unit visual near mesh cannot be omitted");
        surface.meshes[level].omitted = true;
        continue;
      }
      // Levels may only drop off at the far end: "a.uvm - -" passes, while "a.uvm - c.uvm" is
      // refused at level 2.
      refuse_unless(level == 0 || !surface.meshes[level - 1].omitted,
                    "unit visual surface reappears after an omitted LOD");
      // Slashes are unified first, so that "a\b.uvm" and "a/b.uvm" count as one mesh path.
      paths[level] = with_slashes(path);
      refuse_unless(visual_files::safe_relative(path) && has_extension(paths[level], ".uvm"),
                    "unit visual mesh path is invalid");
      mesh_paths_.insert(paths[level]);
    }
    return paths;
  }

  Tokens tokens_;
  VisualDescriptor result_;
  std::set<std::string> mesh_paths_;
};

}  // namespace

VisualDescriptor parse_visual_descriptor(std::string_view text) { return DescriptorReader{text}.read(); }

}  // namespace kry::render
