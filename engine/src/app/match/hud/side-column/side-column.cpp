/*
 * Works out how many rows the side column needs by measuring the pages that a match can open: the
 * build pages of each unit type and the two pages named after each side. The plain column's height
 * is the least it answers, and the whole answer when there is no match. The result is kept with
 * the match's pictures together with the world it was measured for, so the pages are read again
 * only for another world.
 */
#include "app/match/hud/side-column/side-column.h"

#include <algorithm>
#include <string>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/match-pictures.h"
#include "assets/store/asset-store.h"
#include "data/asset-files.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/orders/build-menu.h"
#include "ui/hud/orders/side-pages.h"

namespace zq::app {
namespace {

// A page that can't be read needs no room.
i32 rows_of_page(Runtime& runtime, const std::string& page) {
  const auto file = data::defs::try_read_or_warn(runtime.assets, gui_panel_path(page));
  if (!file) return 0;
  auto layout = ui::gui_layout::parse(file->bytes, {});
  if (!layout || layout.value->empty()) return 0;
  const auto& panel = layout.value->front().common;
  ui::hud::place_in_side_panel(*layout.value);
  return std::max(panel.ypos + panel.height, ui::hud::page_bottom_row(*layout.value, true));
}

i32 longest_page(Runtime& runtime) {
  const World& world = runtime.match->world;
  i32 rows = ui::hud::plain_column_rows;
  // Type 0 stands for no unit, so the count starts at 1; definitions without a name are passed
  // over, too.
  for (u32 type = 1; type < world.unit_def_count; ++type) {
    const UnitDef& unit = world.unit_defs[type];
    for (u32 page = 0; unit.unit_name[0] && page < unit.gui_page_count; ++page)
      rows = std::max(rows, rows_of_page(runtime, ui::hud::format_build_page_name(unit, page)));
  }
  const auto& sides = side_table(runtime);
  for (u32 side = 0; side < sides.count; ++side) {
    const auto& prefix = sides.sides[side].name_prefix;
    // The prefix may fill its array without a closing zero, so the search ends with the array.
    // "ARM" leads to the pages "ARMGEN" and "ARMDL".
    const std::string name{prefix, std::find(std::begin(prefix), std::end(prefix), '\0')};
    for (const char* page : {"GEN", "DL"}) rows = std::max(rows, rows_of_page(runtime, name + page));
  }
  return rows;
}

}  // namespace

i32 side_column_page_rows(Runtime& runtime) {
  if (!runtime.match) return ui::hud::plain_column_rows;
  LongestPage& longest = match_pictures(runtime).longest_page;
  if (longest.world != &runtime.match->world) longest = {&runtime.match->world, longest_page(runtime)};
  return longest.rows;
}

}  // namespace zq::app
