// Fragment cells: the chunk of a detailed piece that lies nearer to one face of the original piece than to any other.
#pragma once

#include <atomic>
#include <string_view>

#include "app/drawing/metal/scene/models.h"
#include "render/scene/fragment-surfaces.h"

namespace zq::app {

struct FragmentSurface {
  SharedMesh mesh;  // counts against the budget for as long as anybody holds it
  SharedMaterial material;
  bool owner = false;  // takes the team's colour
};

struct FragmentCell {
  static constexpr std::string_view pending = "pending", built = "replacement-cell";

  std::weak_ptr<const kry::render::UnitVisualModel> model;
  kry::render::Quad corners{};  // of the face, in the space of its piece
  std::vector<FragmentSurface> surfaces;
  u64 last_used = 0;                  // frame
  std::string_view status = pending;  // or why it cannot be built
};

// Atomic, because the last holder of a mesh may be the thread of the combat cameras.
using FragmentGeometryBudget = std::atomic<u64>;

struct FragmentCells {
  static constexpr std::size_t most_cells = 512;
  static constexpr u64 most_bytes = 64 << 20;
  using Key = std::tuple<const kry::render::UnitVisualModel*, u32, u32, unsigned>;  // piece, primitive, level

  struct WorkWindow {
    u64 frame = 0, cells = 0, work = 0;
  };

  std::map<Key, std::shared_ptr<FragmentCell>> cache;
  std::shared_ptr<FragmentGeometryBudget> live_bytes = std::make_shared<FragmentGeometryBudget>(0);
  WorkWindow window;
  u64 cells_built = 0;
};

// Lit and painted: no lamp, glow or volume.
bool solid_surface(const kry::render::UnitVisualSurface& surface);

// Null when the cache is full of this frame's cells. A cell stays pending while the frame has had its share of work.
std::shared_ptr<const FragmentCell> fragment_cell(FragmentCells& cells, u64 frame, const VisualBinding& binding,
                                                  u32 piece, const present::model::PreparedObject& prepared,
                                                  u32 primitive, unsigned level);

void prune_fragment_cells(FragmentCells& cells, u64 frame);

}  // namespace zq::app
