/*
 * Tells whether a unit's object name leads to a 3DO model that loads and has a height; a name
 * base_name refuses, a failed load or zero height gives false.
 */
#include "sim/orders/units/unit-model.h"

#include "data/definitions/files.h"
#include "data/legacy-defs.h"
#include "formats/objects3d.h"
#include "sim/orders/units/unit-spawn.h"

namespace zq::sim::unit_spawn {

bool has_model(const data::defs::Files& files, const UnitDef& unit) {
  const auto name = base_name(unit.object_name);
  if (!name) return false;
  const data::defs::FileBytes file{files, ("objects3d/" + *name + ".3DO").c_str()};
  const auto model = formats::objects3d::load_3do(file.bytes());
  return model && formats::objects3d::maximum_height_fixed(*model.value);
}

}  // namespace zq::sim::unit_spawn
