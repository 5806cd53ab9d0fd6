/*
 * Cuts the detailed surfaces of a replacement piece into cells, one for each four-cornered face of
 * the original piece, and caches them. `fragment_cell` finds or makes the entry and, while it is
 * pending, sends it through `build`: collect the faces, set planes between them, choose the
 * surfaces, clip. A step that fails returns a reason, which becomes the cell's lasting status. Two
 * limits are shared by all cells: the work done in one frame, and the bytes of all meshes that
 * somebody still holds.
 */
#include "app/drawing/metal/wreckage/fragment-cells.h"

#include "render/scene/mesh-measures.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using Failure = std::optional<std::string_view>;

// Work is planes times triangles.
constexpr u64 most_cells_a_frame = 8, most_work_a_frame = 262144, most_work_a_cell = 131072;
constexpr std::size_t most_faces = 64, most_surface_indices = 49154, most_triangles = 8192;
// How long a cell that only the cache holds outlives its last use.
constexpr u64 frames_kept = 120;

// Charges the bytes of its mesh for exactly as long as it lives. It shares ownership of the
// counter, so a mesh may outlive the `FragmentCells` that made it.
struct FragmentGeometryMesh {
  render::Mesh mesh;
  std::shared_ptr<FragmentGeometryBudget> budget;

  FragmentGeometryMesh(render::Mesh clipped, std::shared_ptr<FragmentGeometryBudget> charged)
      : mesh(std::move(clipped)), budget(std::move(charged)) {
    *budget += render::mesh_bytes(mesh);
  }
  // A copy would be charged once and refunded twice.
  FragmentGeometryMesh(const FragmentGeometryMesh&) = delete;
  ~FragmentGeometryMesh() { *budget -= render::mesh_bytes(mesh); }
};

struct SourceFace {
  u32 primitive = 0;
  render::Quad corners{};

  render::Vec3 centre() const { return (corners[0] + corners[1] + corners[2] + corners[3]) / 4; }
};

// One cell on its way from the faces of the original to the chunks of the replacement.
struct Cut {
  std::vector<SourceFace> faces;
  std::vector<render::MeshClipPlane> planes;
  std::vector<const render::UnitVisualSurface*> surfaces;
  u64 work = 0;
};

// Flat-coloured primitives and those without four corners are passed over and claim no space. A
// bad vertex index in a face that does count refuses the whole cell.
Failure find_faces(Cut& cut, const formats::objects3d::Object& object, const present::model::PreparedObject& prepared) {
  for (const present::model::PreparedPrimitive& face : prepared.faces()) {
    if ((face.flags & present::model::primitive_flat) || face.primitive >= object.primitives.size()) continue;
    const std::vector<u16>& vertices = object.primitives[face.primitive].vertices;
    if (vertices.size() != 4) continue;
    SourceFace& found = cut.faces.emplace_back(SourceFace{face.primitive});
    for (std::size_t k = 0; k < vertices.size(); ++k) {
      if (vertices[k] >= object.vertices.size()) return "invalid-source-cell";
      found.corners[k] = render::model_point(object.vertices[vertices[k]]);
    }
    // Tested after the face is added: 64 faces pass, the 65th refuses the cell.
    if (cut.faces.size() > most_faces) return "source-cell-budget";
  }
  return std::nullopt;
}

// Halfway to every other face. What lies on a plane goes to the face with the lower number, so never to both.
Failure find_planes(Cut& cut, u32 primitive, FragmentCell& cell) {
  const auto own = std::ranges::find(cut.faces, primitive, &SourceFace::primitive);
  // A face alone has no neighbour to be divided from, so there would be no planes to cut with.
  if (own == cut.faces.end() || cut.faces.size() < 2) return "unsupported-source-cell";
  cell.corners = own->corners;
  for (const SourceFace& other : cut.faces) {
    if (other.primitive == primitive) continue;
    const render::Vec3 way = other.centre() - own->centre();
    // Centres closer than about 0.0001 give no dependable direction for the normal.
    if (dot(way, way) < 1e-8f) return "ambiguous-source-cell";
    const render::Vec3 normal = normalize(way);
    // The normal points at the other face, so the cell lies on the lower side. With centres at x =
    // 0 and x = 4 the normal is +x and the offset 4 / 2 = 2. Between faces 3 and 5, the flag is
    // true for 3 and false for 5.
    cut.planes.push_back({normal, dot(normal, own->centre() + other.centre()) / 2, primitive < other.primitive});
  }
  return std::nullopt;
}

Failure find_surfaces(Cut& cut, const render::UnitVisualPiece& piece, unsigned level) {
  for (const render::UnitVisualSurface& surface : piece.surfaces) {
    const SharedMesh& mesh = surface.meshes[level].mesh;
    if (!mesh || !solid_surface(surface)) continue;
    // The cost is known before any clipping: six faces give five planes, and 3000 triangles then
    // cost 15000.
    cut.work += cut.planes.size() * (mesh->indices.size() / 3);
    if (mesh->indices.size() > most_surface_indices || cut.work > most_work_a_cell) return "source-work-budget";
    cut.surfaces.push_back(&surface);
  }
  return std::nullopt;
}

// Clips everything first and charges afterwards, so a cell refused midway has neither surfaces nor
// bytes on the budget.
std::string_view clip_surfaces(const Cut& cut, unsigned level, const FragmentCells& cells, FragmentCell& cell) {
  std::vector<std::pair<render::Mesh, const render::UnitVisualSurface*>> chunks;
  u64 triangles = 0, bytes = 0;
  for (const render::UnitVisualSurface* surface : cut.surfaces) {
    // Also keeps the allowance passed on below above zero.
    if (triangles >= most_triangles) return "output-cell-budget";
    auto chunk = render::clip_fragment_surface(*surface->meshes[level].mesh, surface->rest, cut.planes,
                                               most_triangles - triangles);
    // Null refuses the cell; an empty mesh only says that this surface has no part in it.
    if (!chunk) return "invalid-or-large-surface";
    if (chunk->indices.empty()) continue;
    triangles += chunk->indices.size() / 3;
    bytes += render::mesh_bytes(*chunk);
    chunks.emplace_back(std::move(*chunk), surface);
  }
  if (chunks.empty()) return "empty-replacement-cell";
  if (*cells.live_bytes + bytes > FragmentCells::most_bytes) return "live-geometry-budget";
  for (auto& [mesh, surface] : chunks) {
    const auto charged = std::make_shared<const FragmentGeometryMesh>(std::move(mesh), cells.live_bytes);
    // The pointer shows the mesh but owns the charged wrapper around it, so the bytes are returned
    // when the last holder lets go.
    cell.surfaces.push_back({SharedMesh{charged, &charged->mesh}, surface->material, surface->tinted});
  }
  return FragmentCell::built;
}

std::string_view build(FragmentCells& cells, const VisualBinding& binding, const FragmentCells::Key& key,
                       const present::model::PreparedObject& prepared, FragmentCell& cell) {
  const auto [visual, piece, primitive, level] = key;
  if (cells.window.cells >= most_cells_a_frame) return FragmentCell::pending;
  Cut cut;
  if (const Failure failure = find_faces(cut, binding.model->objects[piece], prepared)) return *failure;
  if (const Failure failure = find_planes(cut, primitive, cell)) return *failure;
  if (const Failure failure = find_surfaces(cut, visual->pieces[piece], level)) return *failure;
  // One cell may cost at most 131072, half of a frame's share, so a cell put off here always fits
  // into a frame that has done no work yet.
  if (cells.window.work + cut.work > most_work_a_frame) return FragmentCell::pending;
  // Counted before clipping, so a cell that clipping then refuses has used its share too.
  ++cells.window.cells;
  cells.window.work += cut.work;
  ++cells.cells_built;
  return clip_surfaces(cut, level, cells, cell);
}

bool make_room(FragmentCells& cells, u64 frame) {
  if (cells.cache.size() < FragmentCells::most_cells) return true;
  const auto oldest = std::ranges::min_element(cells.cache, {}, [](const auto& one) { return one.second->last_used; });
  // If even the oldest entry was used in this frame, all were, and none can be given up.
  if (oldest->second->last_used == frame) return false;
  cells.cache.erase(oldest);
  return true;
}

}  // namespace

bool solid_surface(const render::UnitVisualSurface& surface) {
  const render::Material* material = surface.material.get();
  return material && material->base_color_map && !material->unlit && !material->emissive_map &&
         material->volume_kind == render::EffectKind::none;
}

std::shared_ptr<const FragmentCell> fragment_cell(FragmentCells& cells, u64 frame, const VisualBinding& binding,
                                                  u32 piece, const present::model::PreparedObject& prepared,
                                                  u32 primitive, unsigned level) {
  const FragmentCells::Key key{binding.visual.get(), piece, primitive, level};
  auto entry = cells.cache.find(key);
  if (entry == cells.cache.end() && !make_room(cells, frame)) return nullptr;
  // Another model may have come to lie where a released one lay.
  if (entry == cells.cache.end() || entry->second->model.lock() != binding.visual) {
    entry = cells.cache.insert_or_assign(key, std::make_shared<FragmentCell>()).first;
    entry->second->model = binding.visual;
  }
  FragmentCell& cell = *entry->second;
  cell.last_used = frame;
  // The first request of a new frame also sets the counts of cells and work back to zero.
  if (cells.window.frame != frame) cells.window = {frame};
  // Only a pending cell is tried again. A built or refused one keeps its status until its entry is
  // dropped or replaced.
  if (cell.status == FragmentCell::pending) cell.status = build(cells, binding, key, prepared, cell);
  return entry->second;
}

void prune_fragment_cells(FragmentCells& cells, u64 frame) {
  std::erase_if(cells.cache, [&](const auto& entry) {
    const std::shared_ptr<FragmentCell>& cell = entry.second;
    // A count of one means that only the cache holds the cell. Last used in frame 100, it stays
    // through 220 and goes in 221. A cell whose model is gone leaves the cache even if held
    // elsewhere.
    return cell->model.expired() || (cell.use_count() == 1 && cell->last_used + frames_kept < frame);
  });
}

}  // namespace zq::app
