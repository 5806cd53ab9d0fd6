// The rules of the side column: pages, buttons, bars and numbers.
#include <gtest/gtest.h>

#include <vector>

#include "data/legacy-defs.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/orders/selection/gameplay-input.h"
#include "ui/display-layout/layout-mapping.h"
#include "ui/hud/health-bars.h"
#include "ui/hud/orders/build-menu.h"
#include "ui/hud/orders/order-commands.h"
#include "ui/hud/orders/order-panel.h"
#include "ui/hud/resource-readout.h"
#include "ui/hud/side-layout.h"
#include "view/pointer.h"

using namespace zq;
using namespace zq::ui::hud;

namespace {

// The page number keeps its bits while the orders are shown, so a state with shown false still
// tells which page was left.
u32 page_state(u32 page, bool shown) {
  return page << unit_state::build_page_shift | (shown ? unit_state::build_page_shown : 0);
}

}  // namespace

TEST(BuildMenu, GoesRound) {
  constexpr u8 pages = 4;  // the orders and three pages of buildings
  const struct {
    const char* what;
    // Both directions have the same signature, so one loop can run them all. The second argument
    // is the number of pages with the orders counted, the third whether the round passes through
    // the orders.
    u32 (*turn)(u32, u8, bool);
    bool through_orders;
    u32 from, to;
  } cases[] = {
      {"on", build_menu_forward, false, page_state(1, true), page_state(2, true)},
      {"on from the last", build_menu_forward, false, page_state(3, true), page_state(1, true)},
      {"on to the orders", build_menu_forward, true, page_state(3, true), page_state(3, false)},
      {"on from the orders", build_menu_forward, true, page_state(3, false), page_state(1, true)},
      {"back", build_menu_back, false, page_state(3, true), page_state(2, true)},
      {"back from the first", build_menu_back, false, page_state(1, true), page_state(3, true)},
      {"back to the orders", build_menu_back, true, page_state(1, true), page_state(1, false)},
      {"back from the orders", build_menu_back, true, page_state(1, false), page_state(3, true)},
  };
  for (const auto& c : cases) EXPECT_EQ(c.turn(c.from, pages, c.through_orders), c.to) << c.what;
  // With four pages the valid numbers are 0 to 3, so 4 leaves the state as it was. Page 0 means
  // the orders: it clears the shown bit and keeps page 2 in mind.
  EXPECT_EQ(build_menu_select(page_state(2, true), pages, 4), page_state(2, true)) << "there is no such page";
  EXPECT_EQ(build_menu_select(page_state(2, true), pages, 0), page_state(2, false));
}

TEST(OrderSummary, TellsWhatUnitsShare) {
  std::vector<UnitDef> definitions(3);
  definitions[1].ability_flags = unit_ability_move | unit_ability_move_orders | unit_ability_cloak;
  definitions[2].ability_flags = unit_ability_stop | unit_ability_move_orders | unit_ability_special_attack;
  std::vector<Unit> units(4);
  // Slot 0 stays empty. Units 1 and 3 are of kind 1, unit 2 is of kind 2, and unit 3 is never
  // selected, so it must not count in what follows.
  for (u16 i = 1; i < 4; ++i) units[i].index = i;
  units[1].type_index = units[3].type_index = 1;
  units[2].type_index = 2;
  const UnitTable table{units, definitions};
  // Runs the summary on a fresh state and copies the result into it, because move_order,
  // fire_order and cloak read their values out of the state's packed fields.
  const auto summary = [&] {
    OrderPanelState state;
    const SelectionSummary found = summarize_selection(state, table, 1, 9);
    state.flags = found.flags;
    state.orders = found.orders;
    state.extra = found.extra;
    return state;
  };
  EXPECT_EQ(summary().orders, 0x7C) << "nothing is selected";

  // Both units take standing move orders, but one has value 1 and the other 2, so the summary
  // can't give a single value and reports that they differ.
  units[1].state_flags = unit_state::selected | 1u << unit_state::move_order_shift;
  units[2].state_flags = unit_state::selected | 2u << unit_state::move_order_shift;
  const OrderPanelState both = summary();
  EXPECT_EQ(both.move_order(), standing::orders_differ);
  EXPECT_EQ(both.fire_order(), standing::no_orders);
  EXPECT_EQ(both.cloak(), 0) << "only one of them can cloak";
  // The mask drops the low seven bits, where the 0x7C of an empty selection lies. Move comes from
  // one kind and stop from the other: for these buttons one able unit is enough, while cloaking
  // above needs more than that.
  EXPECT_EQ(both.orders & 0xFF80, order_bit::move | order_bit::stop);
  EXPECT_EQ(both.extra, 1);
}

TEST(OrderCommands, UnloadIsNotLoad) {
  World world;
  WorldView view{world};
  // The name ends in LOAD too, so a match on the ending alone could choose the wrong order.
  // Passing false afterwards puts the pointer back to a plain click, and a name that is no order,
  // such as ARMNEXT, is refused.
  EXPECT_TRUE(order_panel_command(view, "ARMUNLOAD", true, {}));
  EXPECT_EQ(sim::gameplay_input::pointer_command(view), sim::gameplay_input::OrderCommand::unload);
  EXPECT_TRUE(order_panel_command(view, "ARMUNLOAD", false, {}));
  EXPECT_EQ(sim::gameplay_input::pointer_command(view), sim::gameplay_input::OrderCommand::click);
  EXPECT_FALSE(order_panel_command(view, "ARMNEXT", true, {}));
}

TEST(SideLayout, TakesWhatItsSideSays) {
  // The section side10 comes first in the text to show that side 1 is matched by its whole name
  // and not by how it begins.
  SideLayout layout;
  EXPECT_TRUE(
      parse_side_layout("[side10] { metalcolor=9; } [SIDE1] { metalcolor=7; [METALBAR] { x1=10; y1=2; x2=19; "
                        "y2=3; } [ENERGYBAR] { x1=9; x2=3; } [METALNUM] { x1=5; } [UNITNAME] { x1=1; x2=2; } }",
                        1, layout));
  EXPECT_EQ(layout.metal_colour, 7);
  EXPECT_EQ(layout.energy_colour, 0);
  // Corners are inclusive and become a size: 19 - 10 + 1 = 10 columns and 3 - 2 + 1 = 2 rows. The
  // energy bar runs from 9 back to 3, so it comes out empty.
  EXPECT_EQ(layout.metal_bar, (HudRect{10, 2, 10, 2}));
  EXPECT_EQ(layout.energy_bar, HudRect{});
  EXPECT_EQ(layout.metal_number, (HudRect{5, 18})) << "what isn't given stays";
  EXPECT_EQ(layout.unit_name, SideLayout{}.unit_name) << "a name at the top edge is none";
  // The text has no section for side 0, and the result says so.
  EXPECT_FALSE(parse_side_layout("[SIDE1] { }", 0, layout));
}

TEST(ResourceReadout, GlidesAndShortens) {
  const struct {
    // Each step covers an eighth of the gap, cut to a whole number but never less than one while a
    // gap is left: 16 gives 2, 10 gives 1, and 7, whose eighth would be 0, still gives 1. Without
    // that least step the number would stop short of its target.
    i64 target, current, next;
  } steps[] = {{10, 0, 1}, {16, 0, 2}, {7, 0, 1}, {0, 0, 0}, {-3, 0, -1}, {-9, 0, -1}, {-16, 0, -2}};
  for (const auto& c : steps) EXPECT_EQ(ease_toward(c.target, c.current), c.next) << c.target;

  // Long rates are cut to thousands, not rounded: 123456.7 gives 123K, while 99999 still fits in
  // full. Fractions of energy are dropped as well, so 250.9 reads 250.
  EXPECT_EQ(format_energy_rate(123'456.7f, true).text, "123K");
  EXPECT_EQ(format_energy_rate(99'999.0f, true).text, "99999");
  EXPECT_EQ(format_energy_rate(250.9f, false).text, "250");
  EXPECT_EQ(format_metal_rate(-2.5f, false).text, "2.5");
  EXPECT_EQ(format_unit_rate(-2, true, true).text, "+0.0");

  EXPECT_FALSE(trough_columns(5, 0, 1, 5, 0, 9).filled) << "there is no storage";
  // Half of the storage fills half of the columns from 10 to 110, which ends at 10 + 100 * 50 /
  // 100 = 60.
  EXPECT_EQ(trough_columns(50, 100, 0, 50, 10, 110).fill_end, 60);
}

TEST(ResourceReadout, AmountsGlideAndRatesStandForASecond) {
  Player player;
  player.energy = player.energy_storage = 1000;
  player.energy_produced = 20;
  ResourceReadout readout;
  update_resource_readout(readout, player, 1);
  player.energy_produced = 35;
  update_resource_readout(readout, player, 30);
  // Two updates from 0 toward 1000: 1000 / 8 = 125, then 875 / 8 = 109, together 234. The rate
  // read at tick 1 still stands at tick 30 and is replaced at tick 31.
  EXPECT_EQ(readout.energy, 234);
  EXPECT_EQ(readout.energy_produced, 20);

  player.energy_storage = 100;
  // Easing down from 234 would take many updates and show more than can be stored, so the amount
  // is cut to the new storage first.
  update_resource_readout(readout, player, 31);
  EXPECT_EQ(readout.energy, 100) << "what no longer fits is gone at once";
  EXPECT_EQ(readout.energy_produced, 35);
}

TEST(MatchLayout, ThePointerFindsWhatThePictureShows) {
  using namespace ui::display_layout;
  // A canvas of 1280 by 720 has a scale of 1.5, and this column is made narrower than that: 128 *
  // 1.2 = 153.6, rounded to 154. The column then has another scale than the rest, which both
  // directions of the mapping must respect.
  MatchLayout narrow = make_match_layout(1280, 720, 2);
  narrow.side_scale = 1.2;
  narrow.side_width = 154;
  for (const MatchLayout& layout : {MatchLayout{}, make_match_layout(1920, 1080, 2), narrow}) {
    // The points lie in the side column, the top bar and the bottom bar, some close to where these
    // meet. Going to the canvas and back may lose one pixel to rounding, hence the tolerance of 1.
    for (const auto& [x, y] : {std::pair{3, 3}, {100, 470}, {130, 1}, {500, 30}, {140, 460}, {630, 479}}) {
      const Point canvas = source_to_canvas(layout, x, y), back = canvas_to_source(layout, canvas.x, canvas.y);
      EXPECT_NEAR(back.x, x, 1) << layout.canvas_width << ' ' << x << ' ' << y;
      EXPECT_NEAR(back.y, y, 1) << layout.canvas_width << ' ' << x << ' ' << y;
    }
  }
}

TEST(HealthBars, NoBarIsLongerThanItsFrame) {
  UnitDef kind;
  kind.max_damage = 300;
  Unit unit;
  // Three times the full health of 300 would draw a bar three times too long if the share weren't
  // limited to the whole.
  unit.health = 900;  // as a mission may have it
  const auto bar = unit_health_bar(unit, &kind, 0, 0, health_bar_size(1));
  EXPECT_LT(bar->inner.right, bar->outer.right);
}
