/*
 * Checks how a menu made for 640 by 480 is cut into pieces and laid out anew on a phone's screen.
 * Each piece pairs a source rectangle of the menu with a window rectangle on the screen, and the
 * tests ask which piece holds a gadget and how large it became. The helpers build menus of
 * different shapes; the tests then state what must hold for any arrangement, such as no overlap,
 * and not exact places. The last test goes the other way, from a finger on the screen to a point
 * in the menu.
 */
#include "ui/display-layout/menu-pieces.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace zq::ui::display_layout;

namespace {

// Edges may coincide, so a rectangle holds itself.
bool holds(const Rect& outer, const Rect& inner) {
  return inner.x >= outer.x && inner.y >= outer.y && inner.x + inner.width <= outer.x + outer.width &&
         inner.y + inner.height <= outer.y + outer.height;
}

// Rectangles that only share an edge count as apart, so pieces may lie directly against each
// other.
bool apart(const Rect& a, const Rect& b) {
  return a.x + a.width <= b.x || b.x + b.width <= a.x || a.y + a.height <= b.y || b.y + b.height <= a.y;
}

// Where a gadget ends up on the screen if its piece is shown. It multiplies before dividing, since
// in whole numbers the scale itself would lose its fraction.
Rect on_window(const Rect& gadget, const MenuPiece& piece) {
  const auto& [source, window] = piece;
  return {window.x + (gadget.x - source.x) * window.width / source.width,
          window.y + (gadget.y - source.y) * window.height / source.height, gadget.width * window.width / source.width,
          gadget.height * window.height / source.height};
}

PhoneMenu main_menu() {
  return {{{24, 340, 284, 44}, {332, 340, 284, 44}, {24, 398, 284, 44}, {332, 398, 284, 44}, {500, 456, 116, 18}},
          Rect{0, 0, 640, 340}};
}

// Four players in rows of six, a column of choices, and two buttons below.
PhoneMenu skirmish() {
  PhoneMenu menu{{}, Rect{0, 0, 400, 60}};
  // The rows begin at 93, 143, 193 and 243, each with six gadgets side by side that reach from
  // column 45 to 382.
  for (int row = 0; row < 4; ++row) {
    const int y = 93 + 50 * row;
    menu.gadgets.insert(
        menu.gadgets.end(),
        {{45, y, 112, 20}, {163, y, 45, 20}, {214, y, 21, 20}, {241, y, 39, 20}, {286, y, 45, 20}, {337, y, 45, 20}});
  }
  for (int row = 0; row < 5; ++row) menu.gadgets.push_back({450, 90 + 40 * row, 120, 20});
  menu.gadgets.push_back({45, 430, 120, 20});
  menu.gadgets.push_back({500, 430, 90, 20});
  return menu;
}

// A list of pages, a page, and three buttons at the foot.
PhoneMenu options() {
  return {{{0, 52, 176, 342}, {203, 52, 432, 348}, {16, 410, 146, 22}, {477, 410, 70, 22}, {553, 410, 70, 22}},
          Rect{9, 12, 620, 38}};
}

// A table of ten columns, wider than a phone held upright, a name and five buttons.
PhoneMenu games() {
  PhoneMenu menu{{}, Rect{0, 0, 400, 44}};
  // The columns touch: each begins where the last ended, from 18 to 606. That is 588 wide, so at a
  // scale above 1 the table can't fit in 390 and has to be divided.
  for (int x = 18; const int width : {124, 50, 96, 46, 54, 54, 36, 40, 48, 40}) {
    menu.gadgets.push_back({x, 80, width, 224});
    x += width;
  }
  menu.gadgets.push_back({24, 343, 80, 16});
  menu.gadgets.push_back({108, 340, 180, 20});
  for (const int x : {24, 208, 312, 416, 520}) menu.gadgets.push_back({x, 431, 96, 20});
  return menu;
}

}  // namespace

TEST(MenuPieces, AllOfAMenuIsOnAPhoneAndLargeEnoughForAFinger) {
  const struct {
    const char* what;
    PhoneMenu menu;
    int width, height;
    double least_scale;
  } cases[] = {{"main menu", main_menu(), 390, 844, 1.25},
               {"skirmish", skirmish(), 390, 844, 1.1},
               {"skirmish on a small phone", skirmish(), 320, 568, 0.8},
               {"games of others", games(), 390, 844, 1.05},
               {"options held sideways", options(), 844, 390, 1.05}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto pieces = arrange_phone_menu(c.menu, c.width, c.height);
    for (const Rect& gadget : c.menu.gadgets) {
      // A gadget must lie wholly in one piece; one cut in two would be found in none. The check
      // that follows has to stop the test, because the piece is used right after it.
      const auto piece = std::ranges::find_if(pieces, [&](const MenuPiece& p) { return holds(p.source, gadget); });
      ASSERT_NE(piece, pieces.end()) << gadget.x << " " << gadget.y;
      EXPECT_GE(double(piece->window.width) / piece->source.width, c.least_scale) << gadget.x << " " << gadget.y;
    }
    for (std::size_t i = 0; i < pieces.size(); ++i) {
      EXPECT_TRUE(holds({0, 0, c.width, c.height}, pieces[i].window)) << i;
      // Looks at each pair once, as j stays below i.
      for (std::size_t j = 0; j < i; ++j) EXPECT_TRUE(apart(pieces[i].window, pieces[j].window)) << i << " " << j;
    }
  }
}

TEST(MenuPieces, ButtonsAreHighEnoughForAFingerBesideLargePictures) {
  const Rect buttons[] = {{36, 284, 276, 22}, {328, 284, 276, 22}, {472, 334, 132, 22}};
  PhoneMenu menu{{{36, 80, 276, 196}, {328, 80, 276, 196}, {36, 334, 404, 70}, {36, 420, 120, 28}, {484, 420, 120, 28}},
                 Rect{0, 0, 400, 64}};
  menu.gadgets.insert(menu.gadgets.end(), std::begin(buttons), std::end(buttons));
  const auto pieces = arrange_phone_menu(menu, 390, 844);
  for (const Rect& button : buttons) {
    const auto piece = std::ranges::find_if(pieces, [&](const MenuPiece& p) { return holds(p.source, button); });
    ASSERT_NE(piece, pieces.end());
    EXPECT_GE(piece->window.height, 32);
    // The height of the button itself and not of its piece, which may include space around it: 22
    // rows must grow to 28 or more, a scale of about 1.27.
    EXPECT_GE(button.height * piece->window.height / piece->source.height, 28) << button.x;
  }
}

TEST(MenuPieces, AllPartsOfATableHaveTheNamesOfItsRows) {
  // The names are also the first gadget, so the loop below checks them like a column; there the
  // piece with the names may be the very piece that was found.
  PhoneMenu menu{.gadgets = {{16, 75, 89, 57}}, .names = Rect{16, 75, 89, 57}};
  for (int column = 0; column < 7; ++column) menu.gadgets.push_back({112 + 74 * column, 75, 67, 56});
  for (const auto& [width, height] : {std::pair{390, 844}, {844, 390}}) {
    const auto pieces = arrange_phone_menu(menu, width, height);
    for (const Rect& column : menu.gadgets) {
      const auto shows = [](const Rect& gadget) { return [=](const MenuPiece& p) { return holds(p.source, gadget); }; };
      const auto piece = std::ranges::find_if(pieces, shows(column));
      ASSERT_NE(piece, pieces.end()) << column.x;
      // A part of the table can only be read with the names beside it. So some piece with the
      // names must have the same top and height, which keeps the rows level, and must not begin
      // further right.
      EXPECT_TRUE(std::ranges::any_of(pieces, [&](const MenuPiece& p) {
        return shows(*menu.names)(p) && p.window.y == piece->window.y && p.window.height == piece->window.height &&
               p.window.x <= piece->window.x;
      })) << column.x;
      // Leaves at least 4 pixels free at the right edge.
      EXPECT_LE(piece->window.x + piece->window.width, width - 4);
    }
    // One below the other, with letters of one size.
    std::vector<Rect> names;
    for (const MenuPiece& piece : pieces)
      if (holds(piece.source, *menu.names)) names.push_back(on_window(*menu.names, piece));
    // The table is to be divided in both positions of the phone, so the names appear at least
    // twice. The next checks allow a pixel or two for rounding.
    ASSERT_GE(names.size(), 2u);
    for (const Rect& other : names) {
      EXPECT_NEAR(other.x, names[0].x, 1);
      EXPECT_NEAR(other.width, names[0].width, 2);
    }
  }
}

TEST(MenuPieces, HeldSidewaysADialogKeepsItsOrderWhereThatIsAsLarge) {
  // Saved games, their names, a map and what is told of one; two buttons.
  const PhoneMenu menu{{{104, 104, 198, 200},
                        {104, 316, 198, 18},
                        {408, 104, 128, 128},
                        {324, 242, 212, 106},
                        {102, 382, 96, 20},
                        {442, 382, 96, 20}},
                       Rect{80, 60, 480, 40}};
  const auto pieces = arrange_phone_menu(menu, 844, 390);
  const auto whole = std::ranges::find_if(pieces, [&](const MenuPiece& p) {
    // The first four gadgets are the dialog's contents; the two buttons may go elsewhere. One
    // piece holding all four proves that they kept their places to each other.
    return std::all_of(menu.gadgets.begin(), menu.gadgets.begin() + 4,
                       [&](const Rect& gadget) { return holds(p.source, gadget); });
  });
  ASSERT_NE(whole, pieces.end());
  EXPECT_GE(double(whole->window.width) / whole->source.width, 1.2);
  for (const MenuPiece& piece : pieces) EXPECT_TRUE(holds({0, 0, 844, 390}, piece.window));
}

// What lies below a dialog would show as a strip along its edge.
TEST(MenuPieces, NothingFromOutsideADialogIsShown) {
  const PhoneMenu menu{.gadgets = {{104, 78, 430, 16}, {104, 104, 198, 200}, {442, 382, 96, 20}},
                       .panel = {80, 60, 480, 360}};
  // The source of each piece is checked and not its window: a cut that reached past the panel
  // would bring in the picture around it.
  for (const auto& [width, height] : {std::pair{844, 390}, {390, 844}})
    for (const MenuPiece& piece : arrange_phone_menu(menu, width, height))
      EXPECT_TRUE(holds(menu.panel, piece.source)) << width << ": " << piece.source.y;
}

// One turns the pages of a help with the same button again and again.
TEST(MenuPieces, ButtonsAtTheFootStayThereWhateverStandsAbove) {
  const auto foot = [](int lines) {
    PhoneMenu menu{{{40, 366, 120, 20}, {304, 366, 96, 20}}, Rect{0, 0, 440, 40}};
    // The lines are 18 apart. Eleven end at row 245 and seventeen at 353, just above the buttons
    // at 366, so both lengths leave the buttons where they are in the source.
    for (int line = 0; line < lines; ++line) menu.gadgets.push_back({40, 50 + 18 * line, 280, 15});
    const auto pieces = arrange_phone_menu(menu, 390, 844);
    // The top of the lowest piece, which is where the buttons at the foot are.
    return std::ranges::max(pieces, {}, [](const MenuPiece& p) { return p.window.y; }).window.y;
  };
  // Near the lower edge of 844 even when the text is short, so the buttons don't move up to follow
  // it.
  EXPECT_GT(foot(11), 780);
  EXPECT_NEAR(foot(11), foot(17), 2);
}

// The middle one isn't always offered.
TEST(MenuPieces, ButtonsThatNeedTwoRowsHaveThoseThatLeadBackAndOnSideBySide) {
  const Rect cancel{102, 382, 96, 20}, remove{272, 382, 96, 20}, ok{442, 382, 96, 20}, games{104, 104, 198, 200};
  const auto pieces = arrange_phone_menu({.gadgets = {games, cancel, remove, ok}}, 390, 844);
  const auto window_of = [&](const Rect& gadget) {
    return std::ranges::find_if(pieces, [&](const MenuPiece& p) { return holds(p.source, gadget); })->window;
  };
  // Cancel and ok share the last row with equal widths, and remove stands in the row above, in
  // line with cancel. Without remove the other two can thus stay where they are.
  EXPECT_EQ(window_of(cancel).y, window_of(ok).y);
  EXPECT_EQ(window_of(cancel).width, window_of(ok).width);
  EXPECT_EQ(window_of(cancel).x, window_of(remove).x);
  EXPECT_LT(window_of(remove).y, window_of(cancel).y);
}

// Its frame would be open, and the missing edge lie beside something else.
TEST(MenuPieces, AListKeepsTheLightAroundIt) {
  constexpr int light = 5;
  // The light reaches 5 beyond the list on each side, to row 309, and the name begins at 316. A
  // cut between the two has only these seven rows to fall in.
  const Rect games{104, 104, 198, 200}, name{104, 316, 198, 18},
      lit{104 - light, 104 - light, 198 + 2 * light, 200 + 2 * light};
  const PhoneMenu menu{.gadgets = {games, name, {102, 382, 96, 20}, {442, 382, 96, 20}}, .panel = {80, 60, 480, 360}};
  // Each piece shows the light whole or not at all; a piece that holds only a part of it would
  // fail both conditions.
  for (const MenuPiece& piece : arrange_phone_menu(menu, 390, 844))
    EXPECT_TRUE(holds(piece.source, lit) || apart(piece.source, lit)) << piece.source.y;
}

TEST(MenuPieces, AFingerOnAPieceIsWhereThatIsInTheMenu) {
  for (const MenuPiece& piece : arrange_phone_menu(main_menu(), 390, 844)) {
    const MenuPoint middle{piece.window.x + piece.window.width / 2.0f, piece.window.y + piece.window.height / 2.0f};
    // The list has just this one piece, so no neighbour can be nearer. It lives until the end of
    // the statement, which is as long as the piece found in it is used.
    const MenuPoint found = on_menu(*nearest_piece(std::vector{piece}, middle), middle);
    // The middle of the window must lead to the middle of the source, within one pixel for
    // rounding.
    EXPECT_NEAR(found.x, piece.source.x + piece.source.width / 2.0f, 1);
    EXPECT_NEAR(found.y, piece.source.y + piece.source.height / 2.0f, 1);
  }
}
