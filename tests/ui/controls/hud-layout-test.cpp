// The touch controls fit every screen, and fingers find them.
#include "ui/touch/hud-layout.h"

#include <gtest/gtest.h>

#include <vector>

#include "ui/touch/hud-texts.h"

using namespace zq;
using namespace zq::ui::touch_hud;

namespace {

// Phones upright and on their side, some with enlarged controls or insets, and two larger screens
// where the game's own side and top bars take up room. A layout change has to hold on all of them.
const Viewport screens[] = {{.width = 844, .height = 390, .phone = true},
                            {.width = 844, .height = 390, .scale = 1.5, .phone = true},
                            {.width = 390, .height = 844, .phone = true},
                            {.width = 390, .height = 844, .scale = 1.25, .phone = true},
                            {.width = 667, .height = 375, .phone = true},
                            {.width = 2556, .height = 1179, .scale = 3, .insets = {177, 0, 177, 63}, .phone = true},
                            {.width = 1180,
                             .height = 820,
                             .side_width = 218,
                             .top_bar_height = 55,
                             .bottom_bar_height = 55,
                             .picture_right = 1093},
                            {.width = 2048,
                             .height = 1536,
                             .scale = 2,
                             .insets = {0, 40, 0, 40},
                             .side_width = 410,
                             .top_bar_height = 102,
                             .bottom_bar_height = 102,
                             .picture_right = 2048}};

// Fills the controls as far as they go, because crowding is what makes them overlap. The sheet of
// further commands gets 4 toggles and most_cells - 4 orders, so its cells are exactly used up. The
// rail's count depends on the screen, which is why the view is needed.
HudState busy_hud(const Viewport& view) {
  HudState hud;
  hud.active = hud.has_selection = hud.builder_selected = hud.build_page_shown = true;
  hud.group_sizes.fill(3);
  hud.rail_count = rail_capacity(view);
  hud.build_pages = 2;
  hud.drawer_items = most_cells;
  hud.more_toggles = 4;
  hud.more_orders = most_cells - 4;
  return hud;
}

// Runs the check on each screen for both hands, with the width and the hand in the trace of a
// failure. A failed ASSERT leaves only the check for that screen; the loop goes on to the next.
template <typename Check>
void on_every_screen(const Check& check) {
  // Taken by value, so that left_handed can be set without touching the table.
  for (Viewport view : screens) {
    for (const bool left_handed : {false, true}) {
      view.left_handed = left_handed;
      SCOPED_TRACE(testing::Message() << view.width << (left_handed ? " left-handed" : ""));
      check(view);
    }
  }
}

}  // namespace

// Each control must be inside the safe area, at least 36 points in both directions, and clear of
// the overlay, the minimap and the others. The middle of a control must find that very control
// even with 22 points of slack for the finger, so a neighbour's slack may not win over a direct
// hit.
TEST(TouchLayout, ControlsLieApartInTheSafeAreaAndAreHitInTheirMiddle) {
  on_every_screen([](const Viewport& view) {
    const Frame frame = lay_out(view, busy_hud(view));
    ASSERT_GT(frame.count, 8);
    for (const ControlRect& one : frame.all()) {
      SCOPED_TRACE(testing::Message() << "control " << int(one.control) << "/" << int(one.item));
      EXPECT_TRUE(holds(view.safe_area(), one.rect));
      EXPECT_GE(std::min(one.rect.width, one.rect.height), view.pt(36));
      EXPECT_EQ(hit(frame, middle(one.rect), view.pt(22)), one);
      EXPECT_FALSE(overlap(one.rect, frame.overlay));
      EXPECT_FALSE(overlap(one.rect, frame.minimap));
      EXPECT_NE(control_help(one.control, one.item), "");
      // A control overlaps itself, so it is told apart by its address.
      for (const ControlRect& other : frame.all()) EXPECT_TRUE(&one == &other || !overlap(one.rect, other.rect));
    }
    for (const Control always : {Control::queue, Control::add, Control::clear, Control::select, Control::menu}) {
      EXPECT_TRUE(frame.find(always)) << "control " << int(always);
    }
    // The middle of the overlay has to stay free: no control covers it, and none may reach it with
    // its slack.
    EXPECT_FALSE(covers(frame, middle(frame.overlay)));
    EXPECT_FALSE(hit(frame, middle(frame.overlay), view.pt(22)));
  });
}

// Placing adds a cancel button and a banner to a display that is already full. The button must
// find room without lying on another control or on the overlay.
TEST(TouchLayout, AButtonThatStopsPlacingLiesBesideTheOthers) {
  on_every_screen([](const Viewport& view) {
    HudState hud = busy_hud(view);
    hud.placement.active = hud.banner.shown = true;
    const Frame frame = lay_out(view, hud);
    const ControlRect* cancel = frame.find(Control::cancel_placement);
    ASSERT_TRUE(cancel);
    for (const ControlRect& other : frame.all()) EXPECT_TRUE(&other == cancel || !overlap(other.rect, cancel->rect));
    EXPECT_FALSE(overlap(cancel->rect, frame.overlay));
  });
}

// For each sheet a screen can open, checks that the sheet and its entries fit, that its cells lie
// inside it, and that a touch beside it dismisses it.
TEST(TouchLayout, SheetsStayOnTheScreenAndWhatLiesOutsideDismissesThem) {
  on_every_screen([](const Viewport& view) {
    for (const Sheet sheet : {Sheet::select, Sheet::speed, Sheet::phone_menu, Sheet::more, Sheet::drawer}) {
      // Phones have every sheet here except speed, other screens only those up to speed. The
      // second half compares enum values, so it depends on the order in which Sheet is declared.
      if (view.phone ? sheet == Sheet::speed : sheet > Sheet::speed) continue;
      SCOPED_TRACE(testing::Message() << "sheet " << int(sheet));
      HudState hud = busy_hud(view);
      hud.sheet = sheet;
      const Frame frame = lay_out(view, hud);
      EXPECT_TRUE(!empty(frame.sheet) && holds({0, 0, view.width, view.height}, frame.sheet));
      for (u8 item = 0; item < menu_item_count(sheet); ++item) {
        const ControlRect* entry = frame.find(Control::menu_item, item);
        ASSERT_TRUE(entry);
        EXPECT_TRUE(holds(view.safe_area(), entry->rect));
        EXPECT_EQ(hit(frame, middle(entry->rect), 0), *entry);
      }
      // Cells belong to their own sheet: with another one open, their count must be 0.
      EXPECT_EQ(frame.drawer_cells.count, sheet == Sheet::drawer ? most_cells : 0);
      EXPECT_EQ(frame.more_cells.count, sheet == Sheet::more ? most_cells : 0);
      for (const Cells& cells : {frame.drawer_cells, frame.more_cells}) {
        for (const Rect& cell : cells.all()) EXPECT_TRUE(holds(frame.sheet, cell));
      }
      // Picks the top left corner, or the top right one if the sheet reaches into the left. With
      // nothing hit, value_or gives a default control, so the comparison fails instead of reading
      // an empty result.
      const Point outside{contains(frame.sheet, {1, 1}) ? view.width - 1 : 1, 1};
      EXPECT_EQ(hit(frame, outside, 0).value_or(ControlRect{}).control, Control::dismiss);
    }
  });
}

// However many pictures a works has.
TEST(TouchLayout, TheDrawersButtonsStayWhereTheyAre) {
  // The drawer with 1 to most_cells - 1 pictures is compared with the full one. Its buttons must
  // have the very same place in each, so that a finger finds them again when another works is
  // selected.
  on_every_screen([](const Viewport& view) {
    if (!view.phone) return;
    HudState hud = busy_hud(view);
    hud.sheet = Sheet::drawer;
    const Frame full = lay_out(view, hud);
    for (hud.drawer_items = 1; hud.drawer_items < most_cells; ++hud.drawer_items) {
      const Frame frame = lay_out(view, hud);
      for (const Control button : {Control::close_drawer, Control::build_tab, Control::orders_tab, Control::times_five})
        EXPECT_EQ(frame.find(button)->rect, full.find(button)->rect) << int{hud.drawer_items};
    }
  });
}

// Asks for a tip at the middle of each control's upper edge. The tip has to fit in the safe area
// and keep off the minimap and the top bar. The controls are those of the first layout; later
// layouts are used only for where the tip goes.
TEST(TouchLayout, NoPictureOfTheGameHidesAControlsHelp) {
  on_every_screen([](const Viewport& view) {
    HudState hud = busy_hud(view);
    const Frame frame = lay_out(view, hud);
    for (const ControlRect& held : frame.all()) {
      hud.tip = {"what it does", {middle(held.rect).x, held.rect.y}, 1};
      const Rect tip = lay_out(view, hud).tip;
      EXPECT_TRUE(holds(view.safe_area(), tip));
      for (const Rect& picture : {frame.minimap, frame.top_bar})
        EXPECT_FALSE(overlap(tip, picture)) << "of control " << int(held.control);
    }
  });
}

TEST(TouchLayout, NorDoTheDrawersPicturesHideWhatTheyAre) {
  on_every_screen([](const Viewport& view) {
    if (!view.phone) return;
    HudState hud = busy_hud(view);
    hud.sheet = Sheet::drawer;
    hud.drawer_items = 6;
    const Frame frame = lay_out(view, hud);
    // Tries points all over the drawer, 20 pixels apart, as a finger may rest anywhere on a
    // picture.
    for (i32 x = frame.drawer_area.x + 20; x < right(frame.drawer_area); x += 20) {
      for (i32 y = frame.drawer_area.y + 20; y < bottom(frame.drawer_area); y += 20) {
        hud.tip = {"what it builds", {x, y}, 1};
        const Rect tip = lay_out(view, hud).tip;
        EXPECT_TRUE(holds(view.safe_area(), tip));
        for (const Rect& picture : {frame.drawer_area, frame.top_bar, frame.minimap})
          ASSERT_FALSE(overlap(tip, picture)) << x << ", " << y << " of " << view.width << "x" << view.height;
        // A button that the layout leaves out, such as page_next, has no place to keep clear, so a
        // null result passes.
        for (const Control of_heading : {Control::close_drawer, Control::build_tab, Control::page_next}) {
          const ControlRect* control = frame.find(of_heading);
          ASSERT_FALSE(control && overlap(tip, control->rect)) << "on the drawer's heading";
        }
      }
    }
  });
}

// Tries the sheet with 0, 4 and 8 orders beside its 4 toggles. The tip for any button may not
// cover a cell, the top bar or the minimap.
TEST(TouchLayout, NorDoTheButtonsOfTheSheetMore) {
  on_every_screen([](const Viewport& view) {
    if (!view.phone) return;
    for (const u8 orders : {0, 4, 8}) {
      HudState hud = busy_hud(view);
      hud.sheet = Sheet::more;
      hud.more_orders = orders;
      const Frame frame = lay_out(view, hud);
      std::vector<Rect> held(frame.more_cells.all().begin(), frame.more_cells.all().end());
      // Added last, so that held.back() below is the action button.
      held.push_back(frame.find(Control::more_action)->rect);
      for (const Rect& button : held) {
        hud.tip = {"what it does", {middle(button).x, button.y}, 1};
        const Rect tip = lay_out(view, hud).tip;
        EXPECT_TRUE(holds(view.safe_area(), tip));
        for (const Rect& picture : frame.more_cells.all()) EXPECT_FALSE(overlap(tip, picture)) << orders << " orders";
        for (const Rect& picture : {frame.top_bar, frame.minimap}) EXPECT_FALSE(overlap(tip, picture));
        // Only at normal size and with fewer than 8 orders must the tip keep off the action button
        // too; otherwise it may lie on it, though still not on the cells.
        EXPECT_FALSE(view.scale == 1 && orders < 8 && overlap(tip, held.back())) << "there is room elsewhere";
      }
    }
  });
}

// The scale of 1 comes first in the list and sets the width that the larger scales have to exceed.
// Six pictures are few enough to leave room for growth, and the count is checked so that no scale
// wins by dropping some.
TEST(TouchLayout, LargerControlsMakeLargerPictures) {
  for (const Point size : {Point{844, 390}, {667, 375}, {390, 844}}) {
    i32 usual = 0;
    for (const f32 scale : {1.0f, 1.25f, 1.5f}) {
      SCOPED_TRACE(testing::Message() << size.x << "x" << size.y << " by " << scale);
      const Viewport view{.width = size.x, .height = size.y, .scale = scale, .phone = true};
      HudState hud = busy_hud(view);
      hud.sheet = Sheet::drawer;
      hud.drawer_items = 6;
      const Frame frame = lay_out(view, hud);
      ASSERT_EQ(frame.drawer_cells.count, 6);
      const i32 picture = frame.drawer_cells.rects[0].width;
      if (scale == 1) {
        usual = picture;
      } else {
        EXPECT_GT(picture, usual);
      }
    }
  }
}

// Asked for in a corner, the ring has to shift until its slots are in the safe area, yet origin
// keeps the corner that was touched. The centre belongs to the hub and to no slot, and each slot
// is found at its own point.
TEST(TouchLayout, ARingAskedForInACornerMovesInAndKeepsItsPoint) {
  on_every_screen([](const Viewport& view) {
    for (const Point corner : {Point{0, 0}, Point{view.width - 1, view.height - 1}}) {
      const Radial radial = make_radial(corner, {}, view);
      EXPECT_EQ(radial.origin, corner);
      EXPECT_TRUE(radial_hub_hit(radial, radial.centre));
      EXPECT_FALSE(radial_hit(radial, radial.centre, view));
      for (const RadialSlot& slot : radial.slots) {
        EXPECT_TRUE(contains(view.safe_area(), slot.at));
        EXPECT_EQ(radial_hit(radial, slot.at, view), slot.item);
      }
    }
  });
}

// Latches keep their state from one press to the next, so the order of these lines matters. With a
// limit of 350 ms, a press of 400 ms ends at its release, and so does one of 100 ms during which
// an order was given. A short press without use switches the latch on, and the next one switches
// it off.
TEST(TouchLatches, ATapSwitchesAndAHoldOrAUseCountsOnlyWhileItLasts) {
  Latches latches;
  // Presses at 1000, uses the latch in between if asked to, releases after ms, and tells whether
  // it is still on. While pressed it must be on in either case.
  const auto press = [&](u64 ms, bool serves) {
    latches.press(Latch::queue, 1000);
    EXPECT_TRUE(latches.active(Latch::queue));
    if (serves) latches.used(ActionClass::order, LatchMode::stay_on);
    latches.release(Latch::queue, 1000 + ms, 350);
    return latches.active(Latch::queue);
  };
  EXPECT_FALSE(press(400, false));
  EXPECT_FALSE(press(100, true));
  EXPECT_TRUE(press(100, false));
  EXPECT_FALSE(press(100, false));

  EXPECT_TRUE(press(100, false));
  // An order under stay_on leaves the latch on, and so does a selection under one_action, as queue
  // serves orders. Only an order under one_action uses it up.
  latches.used(ActionClass::order, LatchMode::stay_on);
  latches.used(ActionClass::selection, LatchMode::one_action);
  EXPECT_TRUE(latches.active(Latch::queue));
  latches.used(ActionClass::order, LatchMode::one_action);
  EXPECT_FALSE(latches.active(Latch::queue));
}
