/*
 * Prints the counters gathered while drawing as lines of text, without changing them. The scenery
 * and fragment reports stay silent when nothing of their kind was drawn; the sprite report prints
 * a line for each stored route. Routes come out in the sorted order of their maps, so lines of the
 * same unit or kind stand together.
 */
#include "app/drawing/metal/wreckage/wreckage.h"

#include <iomanip>
#include <iostream>

#include "app/drawing/metal/state.h"

namespace zq::app {

using std::cout, std::quoted;

// Joins two sources: the statistics that the scenery visuals keep themselves, and the levels that
// `append_scenery` counted for the main camera.
void report_scenery(const MetalState& state, const SceneryRecords& scenery) {
  if (!scenery.scenery_instances) return;
  const auto s = state.scenery.statistics();
  cout << "scenery geometry budget: " << s.meshes_built << " three-level meshes built, " << s.cache_hits
       << " cache hits, " << s.evictions << " evictions, " << s.retained_bytes << " retained bytes / "
       << kry::render::SceneryVisuals::max_bytes << " limit, peak " << s.peak_retained_bytes << ", "
       << s.construction_ms << " ms total construction; primary-camera LOD choices before frustum/shadows ";
  for (std::size_t level = 0; level < scenery.scenery_lod_instances.size(); ++level)
    cout << (level ? ", " : "") << scenery.scenery_lod_instances[level] << " instances / "
         << scenery.scenery_lod_triangles[level] << " triangles at level " << level;
  // Level 0 alone, to set against the mixed levels printed before it.
  cout << "; finest-only reference " << s.triangles[0] << " triangles\n";
}

void report_fragments(const Wreckage& wreckage) {
  const Fragments& f = wreckage.fragments;
  // The other counters hang on this one: while it is 0, not even the sharing and cell lines
  // appear.
  if (!f.fragment_draws) return;
  cout << "fragment surface routing: " << f.finished_draws << " modern finish submissions of " << f.fragment_draws
       << ", " << f.owner_finish_draws << " owner-marked submissions, " << f.fallback_finish_draws
       << " source ownership flags remapped; source fracture geometry retained\n";
  for (const auto& [route, count] : f.receipts) {
    const auto& [unit, piece, primitive, flags, reason, surface] = route;
    cout << "fragment route: " << quoted(unit) << ' ' << quoted(piece) << " primitive " << primitive << " flags "
         << flags << ", " << reason << ", finish " << quoted(surface) << ", " << count << " submissions\n";
  }
  // Counts draws, not routes, so it can far exceed the number of routes that found no room.
  if (f.unrecorded_receipts)
    cout << "fragment attribution budget: " << f.unrecorded_receipts << " submissions beyond "
         << Fragments::most_receipts << " distinct routes\n";
  // The digests map to weak pointers, so its size may include meshes that are already gone.
  cout << "fragment mesh sharing: " << f.shared.hits << " exact-content reuses, " << f.shared.misses
       << " independent mesh admissions, " << f.shared.digests.size() << " weak identities of "
       << SharedFragmentMeshes::most_digests << '\n';
  const FragmentCells& cells = wreckage.cells;
  // `live_bytes` is read through a pointer, which must not be null here.
  cout << "fragment geometry routing: " << f.cell_fragment_draws << " replacement-cell submissions, "
       << f.surface_fragment_draws << " replacement triangle surfaces, " << f.classic_fragment_draws
       << " source slabs, " << f.cell_surface_instances << " actual piece surfaces including "
       << f.owner_surface_instances << " owner-painted surfaces; " << cells.cells_built << " derived cells built, "
       << cells.cache.size() << " cached of " << FragmentCells::most_cells << ", " << *cells.live_bytes
       << " live derived bytes of " << FragmentCells::most_bytes << "; source trajectories retained\n";
  for (const auto& [status, count] : f.statuses)
    cout << "fragment geometry fallback: " << status << ", " << count << " submissions\n";
}

// `quoted` puts a backslash before quotes and backslashes inside a name, so the fields of a line
// can still be told apart.
void report_sprite_fallbacks(const SceneryRecords& scenery) {
  for (const auto& [route, count] : scenery.sprite_fallbacks) {
    const auto& [kind, name, detail, role] = route;
    cout << "sprite fallback: " << kind << ' ' << quoted(name) << ' ' << quoted(detail) << ", role " << role << ", "
         << count << " submissions\n";
  }
  // Once the table is full, a further route drawn five times adds 5 here, while routes already in
  // it go on counting in their own lines.
  if (scenery.sprite_fallback_overflow)
    cout << "sprite attribution budget: " << scenery.sprite_fallback_overflow << " submissions beyond "
         << SceneryRecords::most_sprite_fallbacks << " distinct routes\n";
}

}  // namespace zq::app
