/*
 * Draws the shards of shattered models, each as a chunk of the detailed replacement if possible,
 * else as a slab. `add_fragment` keeps a record for each fragment, binds a material when its
 * source changes, reshapes the slab when its look changes, and then picks the way to draw.
 * `share_fragment_mesh` lets equal triangle slabs use one mesh. `release_unused_fragments` drops
 * whatever was not drawn in the current frame, so it has to run after that frame's fragments were
 * added.
 */
#include "app/drawing/metal/wreckage/fragments.h"

#include "app/drawing/metal/state.h"
#include "app/drawing/metal/wreckage/fragment-finishes.h"
#include "app/drawing/metal/wreckage/wreckage.h"
#include "app/match/setup/match-content.h"
#include "present/model/loose-models.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using formats::objects3d::Object;
using present::model::PreparedObject;
using present::model::PreparedPrimitive;
using sim::effect_particles::ShatterFragment;
using LoadedTypes = std::span<const sim::unit_spawn::LoadedType>;

constexpr std::string_view unbound_cell = "unbound-source-cell";

// One fragment on its way into the scene.
struct Shard {
  MetalState& state;
  Fragments& all;
  FragmentMesh& kept;
  const ShatterFragment& fragment;
  const PreparedPrimitive& primitive;
  const Object* object;  // that it broke from; null when its model has no such piece
  render::Mat4 orientation;

  bool triangle() const {
    return object && primitive.primitive < object->primitives.size() &&
           object->primitives[primitive.primitive].vertices.size() == 3;
  }
  render::Quad face(std::size_t side) const {  // of the slab; the first is the one that broke off
    const std::vector<u16>& corners = present::model::shatter_box().primitives[side].vertices;
    render::Quad quad;
    std::ranges::transform(corners, quad.begin(), [&](u16 corner) { return scene_point(fragment.vertices[corner]); });
    return quad;
  }
};

const Object* source_object(const ShatterFragment& fragment) {
  // A negative piece turns into a huge number here and fails the bounds test.
  const auto piece = static_cast<std::size_t>(fragment.piece);
  return fragment.model && piece < fragment.model->objects.size() ? &fragment.model->objects[piece] : nullptr;
}

// --- The finish ---

u64* receipt_for(const Shard& shard, const FragmentFinish& finish, LoadedTypes types) {
  // Without a bound replacement the finish has no owner name, so the loaded type with the same
  // model supplies it; if there is none either, the name stays empty.
  std::string name = finish.owner_name;
  const auto type = std::ranges::find(types, shard.fragment.model, [](const auto& one) { return one.model.get(); });
  if (name.empty() && type != types.end()) name = type->name;
  const Fragments::Route route{name,          finish.piece_name,  shard.primitive.primitive, shard.primitive.flags,
                               finish.reason, finish.surface_name};
  auto& receipts = shard.all.receipts;
  // When the table is full, routes already in it go on counting and new ones share a single
  // counter. The address is kept in the fragment's record, so an entry must stay where it is while
  // records point to it.
  return receipts.size() < Fragments::most_receipts || receipts.contains(route) ? &receipts[route]
                                                                                : &shard.all.unrecorded_receipts;
}

// Tries the replacement's finish first, then the material of the original primitive, then the
// default one. Only the first counts as finished.
FragmentMesh bind(const Shard& shard, const FragmentMesh::Source& source, LoadedTypes types) {
  MetalMaterials& materials = shard.state.materials;
  const FragmentFinish finish =
      shard.object ? fragment_finish(shard.state, *shard.object, shard.primitive) : FragmentFinish{};
  FragmentMesh bound;
  bound.source = source;
  bound.material = finish.material;
  bound.finished = finish.material != nullptr;
  bound.owner_finish = finish.owner;
  bound.fallback_finish = finish.fallback;
  if (!bound.finished && shard.object) {
    ++shard.all.unfinished_sources;
    bound.material = primitive_material(materials, *shard.object, shard.primitive);
  }
  if (!bound.material) bound.material = materials.default_object_material;
  // A finish of the right kind needs no receipt; only missing and fallback finishes are recorded.
  if (!bound.finished || finish.fallback) bound.receipt = receipt_for(shard, finish, types);
  return bound;
}

// --- The slab ---

render::Vec4 slab_colour(const Shard& shard) {
  // Comes first, because team colour applies to an owner finish whatever the original face looked
  // like.
  if (shard.kept.owner_finish) return team_tint(shard.state, shard.fragment.owner_colour);
  const SharedMaterial& material = shard.kept.material;
  const bool painted =
      material && material != shard.state.materials.default_object_material && material->base_color_map;
  // White leaves a painted material its own colours. Only a flat-coloured face without a picture
  // takes its colour from the palette.
  if (painted || !(shard.fragment.flags & present::model::primitive_flat)) return {1, 1, 1, 1};
  return render::palette_tint(shard.state.palette, static_cast<u8>(shard.fragment.colour));
}

// Null for a face without any area.
SharedMesh slab_mesh(const Shard& shard) {
  constexpr f32 finish_repeat = 8;  // world units
  std::array<render::Quad, 6> faces;
  for (std::size_t side = 0; side < faces.size(); ++side) faces[side] = shard.face(side);
  // Zero is passed for an unfinished slab, which does not take the repeating finish.
  auto mesh = render::fragment_surface_mesh(faces, slab_colour(shard), shard.kept.finished ? finish_repeat : 0);
  if (!mesh) return nullptr;
  render::fit_bounds(*mesh);
  SharedMesh made = std::make_shared<const render::Mesh>(std::move(*mesh));
  // Only finished triangles are shared, the same shards that `draw_shard` sends straight to the
  // slab.
  return shard.triangle() && shard.kept.finished ? share_fragment_mesh(shard.all.shared, std::move(made)) : made;
}

void shape_slab(const Shard& shard) {
  const ShatterFragment& fragment = shard.fragment;
  // Holds what `slab_mesh` reads from the fragment. The colours belong in it as well as the
  // corners, because they are built into the mesh.
  const FragmentMesh::SlabKey key{std::to_array(fragment.vertices), fragment.colour, fragment.flags,
                                  fragment.owner_colour};
  if (shard.kept.slab_key == key) return;
  shard.kept.mesh = slab_mesh(shard);
  // Stored even if no mesh came out, so a face without area is not tried again on each draw.
  shard.kept.slab_key = key;
  shard.kept.cell_frame.reset();  // the same face of another unit, which stood otherwise
}

void draw_slab(const Shard& shard) {
  const FragmentMesh& kept = shard.kept;
  if (!kept.mesh) return;
  // A finished slab is coloured by its material; only an unfinished one still needs the picture of
  // the original face.
  const Sprite* picture =
      kept.finished ? nullptr : present::model::primitive_texture(shard.primitive, false, shard.fragment.owner_colour);
  shard.state.scene.instances.push_back({.mesh = kept.mesh,
                                         .model = shard.orientation,
                                         .texture = sprite_image(shard.state, picture),
                                         .material = kept.material});
}

// --- The cell ---

// `FragmentCell::built` when cell and frame are ready, else why they are not.
std::string_view find_cell(const Shard& shard, const PreparedObject* prepared) {
  MetalState& state = shard.state;
  FragmentMesh& kept = shard.kept;
  if (!kept.finished || !prepared) return unbound_cell;
  const LooseVisual& loose = state.visuals.loose_visuals.at(shard.object);  // the finish came from it
  const VisualBinding& binding = *resolve_visual_binding(state, *loose.entry);
  // The level depends on the distance from the camera to the shard itself, so shards of one unit
  // can use different cells.
  const unsigned level =
      render::select_unit_visual_lod(*binding.visual, state.view.camera, render::column(shard.orientation, 3));
  // Asked for on every draw, even when the record already holds a cell: this marks the cell as
  // used and lets a pending one go on.
  auto cell = fragment_cell(state.wreckage.make().cells, state.frame_counter, binding, loose.piece, *prepared,
                            shard.primitive.primitive, level);
  if (!cell) return "cell-cache-budget";
  // Another cell, such as one of a different level, needs its own frame.
  if (cell != kept.cell) kept.cell_frame.reset();
  kept.cell = std::move(cell);
  if (kept.cell->status != FragmentCell::built) return kept.cell->status;
  // Fits the face's corners in the original piece to the slab's front face, and is kept until the
  // cell or the slab changes. Without a fit there is no frame, and the slab is drawn instead.
  if (!kept.cell_frame) kept.cell_frame = render::fragment_quad_frame(kept.cell->corners, shard.face(0));
  return kept.cell_frame ? FragmentCell::built : "nonrigid-source-frame";
}

void draw_cell(const Shard& shard) {
  // The cell frame applies first and takes the chunk from its piece to the slab; the orientation
  // then places it in the scene.
  const render::Mat4 matrix = render::multiply(shard.orientation, *shard.kept.cell_frame);
  const render::Vec4 team = team_tint(shard.state, shard.fragment.owner_colour), white{1, 1, 1, 1};
  for (const FragmentSurface& surface : shard.kept.cell->surfaces) {
    shard.state.scene.instances.push_back(
        {.mesh = surface.mesh, .model = matrix, .tint = surface.owner ? team : white, .material = surface.material});
    ++shard.all.cell_surface_instances;
    // Adds one for a surface in team colour, else nothing.
    shard.all.owner_surface_instances += surface.owner;
  }
}

void draw_shard(const Shard& shard, const PreparedObject* prepared) {
  // Cells are made only for faces with four corners, so a triangle with a finish goes directly to
  // its slab.
  if (shard.triangle() && shard.kept.finished) {
    ++shard.all.surface_fragment_draws;
    return draw_slab(shard);
  }
  const std::string_view status = find_cell(shard, prepared);
  if (status == FragmentCell::built) {
    ++shard.all.cell_fragment_draws;
    return draw_cell(shard);
  }
  // Pending cells come here too, so a shard appears as a slab until its cell is ready.
  ++shard.all.classic_fragment_draws;
  ++shard.all.statuses[status];
  draw_slab(shard);
}

// --- Sharing ---

template <class Element>
std::span<const u8> bytes_of(const Element* first, std::size_t count = 1) {
  return {reinterpret_cast<const u8*>(first), count * sizeof(Element)};
}

// All that tells one mesh from another.
std::vector<u8> mesh_content(const render::Mesh& mesh) {
  // The counts lead, so that bytes of vertices in one mesh cannot pass for bytes of indices in
  // another.
  const u64 head[] = {mesh.vertices.size(), mesh.indices.size(), mesh.revision};
  std::vector<u8> content;
  for (const std::span<const u8> part :
       {bytes_of(head, std::size(head)), bytes_of(&mesh.bounds_center), bytes_of(&mesh.bounds_radius),
        bytes_of(mesh.vertices.data(), mesh.vertices.size()), bytes_of(mesh.indices.data(), mesh.indices.size())})
    content.insert(content.end(), part.begin(), part.end());
  return content;
}

}  // namespace

void add_fragment(MetalState& state, const FragmentDraw& draw, render::Vec3 position, LoadedTypes types,
                  const PreparedObject* prepared) {
  if (!draw.fragment || !draw.primitive) return;
  Fragments& all = state.wreckage.make().fragments;
  const ShatterFragment& fragment = *draw.fragment;
  // Records are found by the fragment's address, which a later fragment may reuse; comparing the
  // source below catches a change of model, piece or primitive.
  FragmentMesh& kept = all.meshes[&fragment];
  const render::Mat4 orientation = render::placed_piece_matrix(render::piece_matrix(draw.rotation, {}), position);
  const Shard shard{state, all, kept, fragment, *draw.primitive, source_object(fragment), orientation};
  const FragmentMesh::Source source{fragment.model, fragment.piece, draw.primitive->primitive};
  if (kept.source != source) kept = bind(shard, source, types);
  kept.last_frame = state.frame_counter;
  shape_slab(shard);
  draw_shard(shard, prepared);

  ++all.fragment_draws;
  // Counts each draw, not each fragment: one shard seen for 50 frames adds 50.
  if (kept.receipt) ++*kept.receipt;
  all.fallback_finish_draws += kept.fallback_finish;
  all.finished_draws += kept.finished;
  all.owner_finish_draws += kept.owner_finish;
}

SharedMesh share_fragment_mesh(SharedFragmentMeshes& shared, SharedMesh mesh) {
  const std::vector<u8> content = mesh_content(*mesh);
  const base::sha256::Digest digest = base::sha256::digest_of(content);
  const auto entry = shared.digests.find(digest);
  const bool listed = entry != shared.digests.end();
  const SharedMesh known = listed ? entry->second.lock() : nullptr;
  // The digest only finds a candidate. The full bytes decide, so two meshes with the same digest
  // are never confused.
  if (known && mesh_content(*known) == content) {
    ++shared.hits;
    return known;
  }
  // A live mesh with other content keeps its entry. An expired entry is filled again even when the
  // table is full; a new digest needs room. A mesh that is not listed is still returned and simply
  // stays unshared.
  if (!known && (listed || shared.digests.size() < SharedFragmentMeshes::most_digests)) shared.digests[digest] = mesh;
  ++shared.misses;
  return mesh;
}

void release_unused_fragments(MetalState& state) {
  Wreckage& wreckage = state.wreckage.make();
  // Goes first, because these records hold shared meshes and cells. Once they are gone, the
  // digests can expire and the cells can fall back to the cache as their only holder within the
  // same pass.
  std::erase_if(wreckage.fragments.meshes,
                [&](const auto& entry) { return entry.second.last_frame != state.frame_counter; });
  std::erase_if(wreckage.fragments.shared.digests, [](const auto& entry) { return entry.second.expired(); });
  prune_fragment_cells(wreckage.cells, state.frame_counter);
}

}  // namespace zq::app
