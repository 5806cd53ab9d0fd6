/*
 * Reads where a side's interface puts its bars, numbers and texts, and computes what the bars
 * show. parse_side_layout finds the side's block and fills the layout through two tables that pair
 * a key with a member. What the data doesn't mention keeps the value the caller put there, so the
 * layout should come with its defaults. trough_columns and ease_toward are separate sums for
 * drawing bars and gliding numbers.
 */
#include "ui/hud/side-layout.h"

#include <string>

#include "base/ascii.h"
#include "formats/tdf.h"

namespace zq::ui::hud {
namespace {

using formats::tdf::Block;
using formats::tdf::find_child;
using formats::tdf::get_int;

using Place = HudRect SideLayout::*;
// A pointer to a member lets one loop fill many fields: a new place needs just a row in the right
// table.
struct Entry {
  const char* key;
  Place place;
};

// These take a size from the data as well as a position.
constexpr Entry bars[] = {{"METALBAR", &SideLayout::metal_bar},
                          {"ENERGYBAR", &SideLayout::energy_bar},
                          {"DAMAGEBAR", &SideLayout::damage_bar},
                          {"LOGO2", &SideLayout::logo},
                          {"DAMAGEBAR2", &SideLayout::second_damage_bar}};

// For these x1 and y1 alone are read; width and height stay as they were.
constexpr Entry points[] = {{"METALNUM", &SideLayout::metal_number},
                            {"METALMAX", &SideLayout::metal_maximum},
                            {"METAL0", &SideLayout::metal_zero},
                            {"METALPRODUCED", &SideLayout::metal_produced},
                            {"METALCONSUMED", &SideLayout::metal_consumed},
                            {"ENERGYNUM", &SideLayout::energy_number},
                            {"ENERGYMAX", &SideLayout::energy_maximum},
                            {"ENERGY0", &SideLayout::energy_zero},
                            {"ENERGYPRODUCED", &SideLayout::energy_produced},
                            {"ENERGYCONSUMED", &SideLayout::energy_consumed},
                            {"UNITMETALMAKE", &SideLayout::unit_metal_make},
                            {"UNITMETALUSE", &SideLayout::unit_metal_use},
                            {"UNITENERGYMAKE", &SideLayout::unit_energy_make},
                            {"UNITENERGYUSE", &SideLayout::unit_energy_use},
                            {"MISSIONTEXT", &SideLayout::mission_text},
                            {"UNITNAME2", &SideLayout::second_unit_name},
                            {"NAME", &SideLayout::name},
                            {"DESCRIPTION", &SideLayout::description}};

const Block* side_block(const Block& root, u32 side) {
  const std::string name = "side" + std::to_string(side);
  // Names match whatever their case, and children without a name are skipped.
  for (u32 i = 0; i < root.child_count; ++i) {
    if (root.children[i]->name && base::same_letters(root.children[i]->name, name)) return root.children[i];
  }
  return nullptr;
}

void read_rectangle(const Block* block, HudRect& rect) {
  if (!block) return;
  const i32 x1 = get_int(block, "x1", 0), y1 = get_int(block, "y1", 0);
  // 64 bits, because the difference of two 32-bit numbers may not fit into 32.
  const i64 width = i64{get_int(block, "x2", 0)} - x1, height = i64{get_int(block, "y2", 0)} - y1;
  if (width < 0 || width >= INT32_MAX) return;
  // Both corners belong to the rectangle, hence the 1: x1 = 10 and x2 = 19 make a width of 10.
  rect = {x1, y1, static_cast<i32>(width + 1), static_cast<i32>(height + 1)};
}

// Amount 50 of 200 between columns 100 and 300 lands on 100 + 50 * 200 / 200 = 150. Nothing holds
// the result between `first` and `last`: 400 of 200 gives 500. NaN and results too large for 32
// bits give 0.
i32 column_at(f64 amount, f64 maximum, i32 first, i32 last) {
  const f64 column = first + amount * (last - first) / maximum;
  return column > -2e9 && column < 2e9 ? static_cast<i32>(column) : 0;
}

}  // namespace

bool parse_side_layout(std::string_view side_data, u32 side, SideLayout& layout) {
  formats::tdf::OwnedDocument document;
  // The order matters: `document.root` is looked at only after parsing has succeeded. On failure
  // the layout stays untouched.
  const Block* block = document.parse(side_data) && side < 10 ? side_block(document.root, side) : nullptr;
  if (!block) return false;
  layout.metal_colour = static_cast<u8>(get_int(block, "metalcolor", 0));
  layout.energy_colour = static_cast<u8>(get_int(block, "energycolor", 0));
  for (const Entry& bar : bars) read_rectangle(find_child(block, bar.key), layout.*bar.place);
  const Block* unit_name = find_child(block, "UNITNAME");
  // Taken only with a y1 above 0; otherwise the unit's name keeps its present place.
  if (unit_name && get_int(unit_name, "y1", 0) > 0) read_rectangle(unit_name, layout.unit_name);
  for (const Entry& point : points) {
    const Block* found = find_child(block, point.key);
    HudRect& rect = layout.*point.place;
    // The present value serves as default, so a block that gives one coordinate leaves the other
    // alone.
    if (found) rect.x = get_int(found, "x1", rect.x), rect.y = get_int(found, "y1", rect.y);
  }
  return true;
}

TroughColumns trough_columns(f64 amount, f64 maximum, f64 marker, f64 marker_limit, i32 first, i32 last) {
  TroughColumns columns;
  // Also catches NaN, and spares column_at a division by zero.
  if (!(maximum > 0)) return columns;
  columns.filled = true;
  columns.fill_end = column_at(amount, maximum, first, last);
  // The marker has to lie strictly between 0 and its limit; at either end it isn't shown.
  if (marker > 0 && marker < marker_limit) {
    columns.marked = true;
    columns.marker = column_at(marker, maximum, first, last);
  }
  return columns;
}

// Goes an eighth of the way and at least 1, so it arrives without overshooting: from 0 towards 100
// it passes 12, then 12 + 88 / 8 = 23. Within 7 of the target the division gives 0, and the
// comparison supplies the step of 1.
i64 ease_toward(i64 target, i64 current) {
  const i64 distance = target - current;
  if (distance > 0) return current + distance / 8 + (distance < 8);
  if (distance > -8) return current - (distance < 0);
  return current + distance / 8;
}

}  // namespace zq::ui::hud
