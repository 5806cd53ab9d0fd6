// The side column of a match: order pages, build pages and all art that they show.
#include <algorithm>

#include "data/mission-types.h"
#include "paint/kit.h"
#include "paint/letters.h"
#include "screens/panels.h"
#include "units/unit-pictures.h"

namespace fixture {
namespace {

// Pixels. Two halves of 62 behind a margin of 2 reach 126 of the page's 128. A page of 352 below
// the map's 128 ends at 480, the height of the column's picture.
constexpr int half_width = 62, row_height = 22, picture_side = 62, page_top = 128, page_height = 352;

struct Side {
  const char* word;    // of names in the game
  const char* prefix;  // of gadgets
  const char* art;     // file of its art
};
// The place in this list matters: themes are picked by asking whether a side's address is that of
// sides[1]. So CORE stays second, and a Side goes around by reference, since a copy would get the
// theme of ARM.
constexpr Side sides[] = {{"ARM", "ARM", "fxaint"}, {"CORE", "COR", "fxcint"}};

// Whatever isn't CORE counts as ARM. The result points into the list above, which the test by
// address needs.
const Side& side_of(const Block& unit) { return unit.get("side") == "CORE" ? sides[1] : sides[0]; }

// The buttons of the order page in the order that the engine looks them up: LOAD before UNLOAD, MOVE before MOVEORD.
struct Order {
  // Kept as a pointer, so its text must outlive the static list in orders(). Comparisons put a
  // string or string_view on one side, to compare letters and not addresses.
  const char* name;
  std::string key;
  std::vector<const char*> states;  // captions; one for plain orders
  const char* mixed = "";           // where the selected units differ
  // Two equal captions mark a tab, as with ORDERS and BUILD. It has two stages like a switch, but
  // keeps half the width and gets no caption for mixed units.
  bool tab() const { return states.size() == 2 && states[0] == std::string_view(states[1]); }
  bool cycles() const { return states.size() > 1 && !tab(); }
  // A wide order takes a whole row. SELFD has a single caption and is named here for that reason.
  bool wide() const { return cycles() || name == std::string_view("SELFD"); }
};
std::vector<Order> known_orders() {
  return {
      {"ORDERS", "0", {"Orders", "Orders"}},
      {"BUILD", "0", {"Build", "Build"}},
      {"MOVE", "M", {"Move"}},
      {"STOP", "S", {"Stop"}},
      {"ATTACK", "A", {"Attack"}},
      {"DEFEND", "G", {"Guard"}},
      {"PATROL", "P", {"Patrol"}},
      {"RECLAIM", "E", {"Reclaim"}},
      {"REPAIR", "R", {"Repair"}},
      {"CAPTURE", "C", {"Capture"}},
      {"LOAD", "L", {"Load"}},
      {"UNLOAD", "U", {"Unload"}},
      {"BLAST", "D", {"D-gun"}},
      {"ONOFF", "X", {"Offline", "Online"}, "Power: mixed"},
      {"CLOAK", "K", {"Visible", "Cloaked"}, "Cloak: mixed"},
      {"MOVEORD", "V", {"Hold position", "Maneuver", "Roam"}, "Move: mixed"},
      {"FIREORD", "F", {"Hold fire", "Return fire", "Fire at will"}, "Fire: mixed"},
      {"SELFD", "0", {"Self-destruct"}},
  };
}

// Orders that the program has learned since stand behind the other commands.
const std::vector<Order>& orders() {
  // Built at the first call and the same vector from then on, so iterators from different calls of
  // orders() may be compared with each other.
  static const std::vector<Order> all = [] {
    using namespace zq::data::mission_types;
    std::vector<Order> out = known_orders();
    for (const OrderButton& button : order_buttons()) {
      // Skips what known_orders() has, and a name that comes twice among the learned ones, as out
      // grows with the loop.
      if (std::ranges::find(out, button.name, &Order::name) != out.end()) continue;
      // Put in right before ONOFF, so the learned ones keep their own order behind BLAST and stay
      // ahead of the wide rows. A command without a key gets "0", as the tabs do.
      out.insert(std::ranges::find(out, std::string_view("ONOFF"), &Order::name),
                 {button.name.data(),
                  button.key ? std::string(1, button.key) : "0",
                  {order_kind_of(button.command).texts.label}});
    }
    return out;
  }();
  return all;
}

// Heads the gadget list of each panel. It lies at page_top, while the buttons that follow count
// their y from 0 at the top of the page.
Gadget page(const Side& side) {
  return gadget("gui", "HEADER", 0, page_top, 128, page_height).with("escape", std::string(side.prefix) + "ORDERS");
}

// As the menus of high resolution write them, which mods do without.
std::string caption_of(const std::string& name) {
  const auto order = std::ranges::find(orders(), name, &Order::name);
  // A name that is neither an order nor PREV ends up as "Next", so a misspelt order shows by that
  // caption.
  return order != orders().end() ? order->states.front() : name == "PREV" ? "Prev" : "Next";
}

// Column 0 begins at x = 2, column 1 at x = 64. The name must be that of a sequence in order_art()
// once the prefix is before it.
Gadget order_button(const Side& side, const std::string& name, int column, int y, const std::string& key = "0") {
  return gadget("button", side.prefix + name, 2 + column * half_width, y, half_width, row_height, caption_of(name))
      .with("key", key);
}

// Commands stay lit until they are carried out, one at a time; to stop is done at once.
Gadget& stay_down(Gadget& button, std::string_view name) {
  // STOP joins the group below but goes without the attribs that keep the others down.
  if (name != "STOP") button.with("attribs", "66");
  return button.with("group", "1");
}

// The commands stand below the pictures of each build page, so that nobody has to turn it to stop a builder.
void add_commands(std::vector<Gadget>& page, const Side& side) {
  // Just below PREV and NEXT, which end at 216 + 22 = 238. Nine commands make five rows, the last
  // from 328 to 350, and the page ends at 352: a sixth row has no room.
  constexpr int top = 240;
  int place = 0;
  for (const char* name : {"MOVE", "STOP", "ATTACK", "DEFEND", "PATROL", "REPAIR", "RECLAIM", "CAPTURE", "BLAST"}) {
    // The result is used without a look at end(), so the names in the loop have to be among the
    // known orders.
    const auto order = std::find_if(orders().begin(), orders().end(),
                                    [name](const Order& one) { return one.name == std::string_view(name); });
    Gadget button = order_button(side, name, place % 2, top + place / 2 * row_height, order->key);
    page.push_back(stay_down(button, name));
    ++place;
  }
}

// Lays the orders out in the sequence of orders(), two to a row. Places count half rows: an even
// one is on the left, an odd one on the right.
void add_order_page(Game& game, const Side& side) {
  std::vector<Gadget> out = {page(side)};
  int place = 0;
  for (const Order& order : orders()) {
    // A wide order can't begin on the right, so it moves to the next row. Without learned orders
    // BLAST takes place 12, and ONOFF goes from 13 to 14, at y = 2 + 7 * 24 = 170. SELFD then
    // stands at y = 266, and the page holds up to five learned orders before it runs over its
    // foot.
    if (order.wide()) place += place % 2;
    Gadget button = order_button(side, order.name, place % 2, 2 + place / 2 * 24, order.key);
    if (order.wide()) button.width = 2 * half_width;
    if (order.states.size() > 1) {
      // The caption for mixed units isn't counted as a stage: ONOFF has 2 stages and the text
      // "Offline|Online|Power: mixed". The first caption is there already, from caption_of(), so
      // the loop begins at 1.
      button.with("attribs", "258").with("stages", std::to_string(order.states.size()));
      for (std::size_t i = 1; i < order.states.size(); ++i) button.text += std::string("|") + order.states[i];
      if (order.cycles()) button.text += std::string("|") + order.mixed;
    } else if (!order.wide()) {
      // SELFD passes both branches by, and so gets neither the group nor the attribs of the
      // commands.
      stay_down(button, order.name);
    }
    out.push_back(std::move(button));
    place += order.wide() ? 2 : 1;
  }
  game.text("guis/" + lower(side.prefix) + "gen.gui", panel_text(out));
}

std::vector<Gadget> page_head(const Side& side) {
  // The third row of pictures ends at y = 214. The top right is left free for the BUILD tab, which
  // the callers add.
  constexpr int foot = 216;
  return {page(side), order_button(side, "ORDERS", 0, 0), order_button(side, "PREV", 0, foot),
          order_button(side, "NEXT", 1, foot)};
}

// Two to a row, 64 pixels from row to row, below the tabs. Picture 3 stands at x = 64 and y = 88.
// Six fit; a seventh would come to y = 216, upon PREV and NEXT.
std::pair<int, int> picture_place(std::size_t i) {
  return {2 + static_cast<int>(i % 2) * half_width, 24 + static_cast<int>(i / 2) * (picture_side + 2)};
}

constexpr std::string_view free_place = "IGPATCH";  // for a unit that came later

// The button bears the name of the unit, which is also that of its sequence in the page's art. A
// free place is switched off, yet keeps its spot, so the pictures behind it don't move up.
Gadget build_place(std::size_t place, const std::string& product) {
  const auto [x, y] = picture_place(place);
  Gadget button = gadget("button", product, x, y, picture_side, picture_side);
  if (product == free_place) button.with("off", "1");
  return button.with("common", "4").with("key", "0");
}

void add_download_page(Game& game, const Side& side) {
  std::vector<Gadget> out = page_head(side);
  for (std::size_t i = 0; i < 6; ++i) out.push_back(build_place(i, std::string{free_place}));
  out.push_back(order_button(side, "BUILD", 1, 0));
  add_commands(out, side);
  game.text("guis/" + lower(side.prefix) + "dl.gui", panel_text(out));
}

Canvas framed(const Canvas& picture, ButtonFace face, const Theme& theme) {
  // A copy, because faces() frames the same picture three times.
  Canvas out = picture;
  const int last = out.width - 1;
  if (face == ButtonFace::greyed)
    for (Colour& c : out.pixels) {
      // The weights add up to 1, so white stays 1 before the tint. The tint leaves more blue than
      // red, which makes the grey a cold one.
      const float grey = 0.3f * c.r + 0.5f * c.g + 0.2f * c.b;
      c = mix(Colour{grey * 0.55f, grey * 0.6f, grey * 0.66f, 1}, theme.deep, 0.35f);
    }
  const Colour line = face == ButtonFace::pressed ? theme.glow : face == ButtonFace::greyed ? theme.deep : theme.face;
  // One loop draws the four edges and takes the width for the height too, so the picture has to be
  // square.
  for (int i = 0; i <= last; ++i) out.at(i, 0) = out.at(0, i) = out.at(i, last) = out.at(last, i) = line;
  return out;
}

// The order of frames is normal, pressed, greyed, the same as for plain orders in order_art().
GafSequence faces(const std::string& name, const Canvas& picture, const Theme& theme) {
  return pictures(name, {framed(picture, ButtonFace::normal, theme), framed(picture, ButtonFace::pressed, theme),
                         framed(picture, ButtonFace::greyed, theme)});
}

GafSequence build_button(const Game& game, const Block& unit) {
  return faces(unit.name, unit_picture(game, unit, picture_side), theme_of(unit.get("side") == "CORE"));
}

// The reference points into game.units, so it holds as long as that list isn't changed. An unknown
// name ends the work with an exception instead of a page with a gap.
const Block& unit_named(const Game& game, const std::string& name) {
  const auto found =
      std::find_if(game.units.begin(), game.units.end(), [&](const Block& unit) { return unit.name == name; });
  if (found == game.units.end()) throw std::runtime_error("there is no unit " + name);
  return *found;
}

// The page's panel and its art share one name, the builder's with the number behind it.
void add_build_page(Game& game, const Block& builder, int number) {
  const Side& side = side_of(builder);
  const std::string name = builder.name + std::to_string(number);
  std::vector<Gadget> out = page_head(side);
  std::vector<GafSequence> art;
  std::size_t place = 0;
  for (const std::string& product : split(builder.get("_page" + std::to_string(number)))) {
    out.push_back(build_place(place++, product));
    // Free places get no picture here. Their empty one is in the art of the side, from
    // order_art().
    if (product != free_place) art.push_back(build_button(game, unit_named(game, product)));
  }
  out.push_back(order_button(side, "BUILD", 1, 0));
  add_commands(out, side);
  game.text("guis/" + lower(name) + ".gui", panel_text(out));
  game.sprites("anims/" + lower(name) + ".gaf", art);
}

// Takes the name that a first build page would have, so a unit must not have _rounds and _page1
// together: both would write the same two files.
void add_weapon_page(Game& game, const Block& silo) {
  const Side& side = side_of(silo);
  const std::string name = silo.name + "1", rounds = "FX" + silo.get("_rounds");
  // One product needs no PREV or NEXT, so this doesn't use page_head(). The name in rounds has to
  // match the sequence written at the end.
  std::vector<Gadget> out = {
      page(side), order_button(side, "ORDERS", 0, 0),
      gadget("button", rounds, 2, 24, picture_side, picture_side).with("common", "8").with("key", "0")};
  add_commands(out, side);
  Canvas picture = unit_picture(game, silo, picture_side);
  const Colour body = rgb(0xE9EDF0), nose = silo.get("_rounds") == "MAKENUKE" ? rgb(0xD9483B) : rgb(0x39D353);
  // A missile over the picture of the silo itself. Later shapes cover earlier ones: the body comes
  // first, then nose and fins, and the half clear shade on its right side last.
  paint(picture, Polygon{{{24, 50}, {24, 20}, {31, 8}, {38, 20}, {38, 50}}}, body);
  paint(picture, Polygon{{{24, 20}, {31, 8}, {38, 20}}}, nose);
  paint(picture, Polygon{{{24, 40}, {17, 54}, {24, 51}}}, nose),
      paint(picture, Polygon{{{38, 40}, {45, 54}, {38, 51}}}, nose);
  paint(picture, Box{34, 21, 38, 50}, rgb(0x8FA0AE, 0.7f));
  game.text("guis/" + lower(name) + ".gui", panel_text(out));
  game.sprites("anims/" + lower(name) + ".gaf", {faces(rounds, picture, theme_of(&side == &sides[1]))});
}

constexpr int no_lamp = 3;  // is lit

// A button, and a lamp for those that can be on. The engine writes the caption.
Canvas order_face(int width, ButtonFace face, int lamp, const Theme& theme) {
  Canvas out = button(width, row_height, face, theme);
  const float middle = 0.5f * static_cast<float>(width);
  // A lamp of -1 draws no row of lamps, while no_lamp draws three dark ones. There are three even
  // for an order with two states.
  for (int i = 0; i <= 2 && lamp >= 0; ++i) {
    // Lamps are 5 wide and 7 apart. On a wide button of 124 they begin at 53, 60 and 67.
    const float left = middle - 9 + 7 * static_cast<float>(i);
    paint(out, Box{left, 18, left + 5, 20}, i == lamp && face != ButtonFace::greyed ? theme.glow : theme.dark);
  }
  return out;
}

std::vector<GafSequence> order_art(const Side& side, const Theme& theme) {
  std::vector<GafSequence> out;
  // With lamps, one frame for each state comes first, then one with no lamp lit, then the greyed
  // one: five for MOVEORD, four for ONOFF. The unlit frame thus has the place that the caption for
  // mixed units has in the text. Without lamps there are normal, pressed and greyed.
  const auto add = [&](const std::string& name, int width, int lamps) {
    std::vector<Canvas> frames;
    for (int lamp = 0; lamp < lamps; ++lamp) frames.push_back(order_face(width, ButtonFace::normal, lamp, theme));
    if (lamps) frames.push_back(order_face(width, ButtonFace::normal, no_lamp, theme));
    if (!lamps)
      frames = {order_face(width, ButtonFace::normal, -1, theme), order_face(width, ButtonFace::pressed, -1, theme)};
    frames.push_back(order_face(width, ButtonFace::greyed, lamps ? 0 : -1, theme));
    out.push_back(pictures(side.prefix + name, frames));
  };
  // Widths must be those that add_order_page() gives the buttons. It asks cycles() and not the
  // number of states, so that tabs are drawn as plain buttons.
  for (const Order& order : orders())
    add(order.name, order.wide() ? 2 * half_width : half_width,
        order.cycles() ? static_cast<int>(order.states.size()) : 0);
  for (const char* name : {"PREV", "NEXT"}) add(name, half_width, 0);
  const Canvas empty(picture_side, picture_side);  // a place without a unit shows the column behind it
  out.push_back(pictures(std::string{free_place}, {empty, empty, empty}));
  return out;
}

// The column itself: a frame for the small map, then its pages.
Canvas column(const Theme& theme) {
  // One pixel wider than the panels, for the dark seam at x = 128 that the loop below draws.
  Canvas out = plain(129, 480, theme);
  const Canvas map = panel(128, 128, theme), page = panel(128, page_height, theme);
  out.lay(map, 0, 0), out.lay(page, 0, page_top);
  out.lay(trough(126, 126, theme), 0, 0);
  for (int y = 0; y < 480; ++y) out.at(128, y) = mix(theme.dark, theme.deep, 0.7f);
  return out;
}

// The top bar begins right of the column: 129 + 511 = 640.
constexpr int top_width = 511, bar_height = 32;

Canvas bar(int width, const Theme& theme) {
  Canvas out = plain(width, bar_height, theme);
  for (int x = 0; x < width; ++x) out.at(x, 0) = out.at(x, bar_height - 1) = theme.deep;
  return out;
}

// Troughs for metal and energy where the side data puts their levels.
Canvas top_bar(const Game& game, const Theme& theme) {
  Canvas out = bar(top_width, theme);
  const std::vector<Block> sources = read_blocks(game.sources / "sides.tdf");
  // Both sides take the places of the first block, so only theme and colours tell their bars
  // apart.
  const Block& panel = sources.at(0);
  // The numbers are places in the palette, and 224 also decides below which sign is drawn.
  for (const auto& [name, colour] : {std::pair{"METALBAR", 224}, std::pair{"ENERGYBAR", 208}}) {
    const Block* place = panel.find(name);
    // The side data counts from the left edge of the screen, the bar from the end of the column at
    // 129.
    const int left = place->number("x1") - 129, right = place->number("x2") - 129, top = place->number("y1"),
              bottom = place->number("y2");
    // Both ends belong to the level, which makes right - left + 1 pixels. Three more on either
    // side give the 7.
    out.lay(trough(right - left + 7, bottom - top + 7, theme), left - 3, top - 3);
    const Colour sign = palette_colour(static_cast<std::uint8_t>(colour));
    const auto x = static_cast<float>(left - 16);
    if (colour == 224) {
      paint(out, Polygon{{{x - 7, 19}, {x - 4, 8}, {x + 4, 8}, {x + 7, 19}}}, theme.dark);
      paint(out, Polygon{{{x - 5, 18}, {x - 3, 9}, {x + 3, 9}, {x + 5, 18}}}, sign);
    } else {
      const Polygon bolt{{{x + 2, 4}, {x - 5, 15}, {x - 1, 15}, {x - 3, 24}, {x + 5, 12}, {x + 1, 12}}};
      // Less 1.2, the bolt's shape grows a little. Painted first, it leaves a dark rim around the
      // bright sign.
      paint(
          out, [&](float px, float py) { return bolt(px, py) - 1.2f; }, theme.dark);
      paint(out, bolt, sign);
    }
  }
  return out;
}

}  // namespace

// Needs game.units complete, since pages and pictures are made from it. Art for the whole side
// goes into one file, art for a builder's page into a file of its own.
void add_side_column(Game& game) {
  for (const Side& side : sides) {
    const Theme& theme = theme_of(&side == &sides[1]);
    add_order_page(game, side);
    add_download_page(game, side);
    std::vector<GafSequence> art = {sequence("PANELSIDE", {to_palette(column(theme), 0.01f)}),
                                    sequence("PANELTOP", {to_palette(top_bar(game, theme), 0.01f)}),
                                    sequence("PANELBOT", {to_palette(bar(128, theme), 0.01f)})};
    for (GafSequence& one : order_art(side, theme)) art.push_back(std::move(one));
    game.sprites("anims/" + std::string(side.art) + ".gaf", art);
    game.picture("bitmaps/" + lower(side.prefix) + "guisidetile.pcx", plain(640, 480, theme));
  }
  for (const Block& unit : game.units) {
    // Counts up to the first gap: a unit with _page1 and _page3 gets one page.
    for (int number = 1; unit.has("_page" + std::to_string(number)); ++number) add_build_page(game, unit, number);
    if (unit.has("_rounds")) add_weapon_page(game, unit);
  }
  // No page here has to list these two, so each gets its build picture in a file of its own.
  for (const char* late : {"ARMWAR", "ARMFLEA"})
    game.sprites("anims/" + lower(late) + "_gadget.gaf", {build_button(game, unit_named(game, late))});
}

}  // namespace fixture
