/*
 * Reads one unit's header into its record, and warns and leaves the unit out when the header can't
 * be loaded or names a model that can't be used.
 */
#include "app/files/game-folder/mods/unit-files.h"

#include "data/data-layout.h"
#include "data/data-warnings.h"
#include "data/definitions/files.h"
#include "data/definitions/units.h"
#include "sim/orders/units/unit-model.h"

namespace zq::app {

using namespace data::defs;

void read_unit_header(const Files& files, std::string_view name, const UnitHeaderSources& sources, UnitDef& record) {
  char path[256];
  build_variant_path(files, path, sizeof path, directory_name(DataDirectory::units), name, unit_extension(), nullptr);
  // The model is only looked for when the header loaded and the unit isn't unavailable already; a
  // unit that is gets no warning here.
  if (!load_unit_header(files, path, record, sources)) {
    data::warn_of_data(path, {}, "the unit is left out");
  } else if (!unit_def_is_unavailable(record) && !sim::unit_spawn::has_model(files, record)) {
    data::warn_of_data(
        path, "Objectname",
        "there is no model '" + std::string(record.object_name) + "' that can be used; the unit is left out");
    record = {};  // a mission that names the unit can't bring it back
  }
}

}  // namespace zq::app
