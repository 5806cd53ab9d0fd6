// The classes of movement.
#include <algorithm>

#include "base/ascii.h"
#include "data/data-layout.h"
#include "data/definitions/files.h"
#include "data/definitions/units.h"
#include "data/text-keys.h"

namespace zq::data::defs {

// Not called by the engine.
void move_class_table_init(MoveClassTable& table) { table = {}; }

// Empties the table first, so a failed load leaves no classes. The order of the file is kept,
// because a class is known by its position plus 1.
bool load_move_classes(const Files& files, MoveClassTable& table) {
  table = {};
  formats::tdf::OwnedDocument document;
  if (!load_tdf_file(files, data_path(DataDirectory::gamedata, "moveinfo.tdf").c_str(), document)) return false;
  for (u32 i = 0; i < document.root.child_count; ++i) {
    const formats::tdf::Block* section = document.root.children[i];
    const TextKeys keys{section};
    MoveClass limits;
    // A missing key means a footprint of 1, and anything outside 0 to `max_footprint` is brought
    // to the nearer end.
    limits.footprint_x = std::clamp<i16>(keys.whole<i16>("FootPrintX", 1), 0, max_footprint);
    limits.footprint_z = std::clamp<i16>(keys.whole<i16>("FootPrintZ", 1), 0, max_footprint);
    limits.max_water_depth = keys.whole<i16>("maxwaterdepth", limits.max_water_depth);
    limits.min_water_depth = keys.whole<i16>("minwaterdepth", limits.min_water_depth);
    limits.max_water_slope = keys.whole<u8>("maxwaterslope", limits.max_water_slope);
    // The order of these lines matters, since each limit is capped by one read before it. With a
    // maxwaterslope of 20 and a maxslope of 30, the slope becomes 20, and a missing badslope then
    // becomes 20 / 2 = 10.
    limits.max_slope = std::min(keys.whole<u8>("maxslope", limits.max_slope), limits.max_water_slope);
    limits.bad_slope = std::min(keys.whole<u8>("badslope", limits.max_slope / 2), limits.max_slope);
    limits.bad_water_slope =
        std::min(keys.whole<u8>("badwaterslope", limits.max_water_slope / 2), limits.max_water_slope);
    // Files call their sections CLASS0, CLASS1 … and name the class inside, or name the section itself.
    const std::string_view name = keys.text("name");
    table.classes.push_back({std::string(name.empty() ? section->name : name), limits});
  }
  return true;
}

// Counts from 1, so that 0 can mean no class. The first of several equal names wins, and an empty
// name matches nothing.
u32 move_class_find(const MoveClassTable& table, std::string_view name) {
  for (std::size_t i = 0; !name.empty() && i < table.classes.size(); ++i) {
    if (base::same_letters(table.classes[i].name, name)) return static_cast<u32>(i + 1);
  }
  return 0;
}

}  // namespace zq::data::defs
