// Finishes: which material of a unit's replacement a shard of its original model takes.
#pragma once

#include "app/drawing/metal/wreckage/fragment-cells.h"

namespace zq::app {

struct FragmentFinish {
  SharedMaterial material;  // null: there is none, see `reason`
  bool owner = false;       // takes the team's colour
  bool fallback = false;    // the piece has only surfaces of the other kind
  std::string owner_name, piece_name, surface_name;
  std::string_view reason = "invalid-source";
};

// The largest solid surface of the piece: one in team colour for an emblem, another for any other face.
// Throws `UnitVisualFailure` when the replacement is refused.
FragmentFinish fragment_finish(MetalState& state, const formats::objects3d::Object& object,
                               const present::model::PreparedPrimitive& primitive);

}  // namespace zq::app
