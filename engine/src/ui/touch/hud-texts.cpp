/*
 * Puts words to the touch HUD: labels, help sentences and the hints shown with a gamepad. Constant
 * tables hold the fixed English text, `text_of` picks the entry for a control and its item, and
 * the public lookups hand out its label, help or pad action. What depends on the match, such as
 * the open sheet or the armed order, is decided in `control_label` and the hint functions from the
 * `HudState` they are given. Pad hints are built as parts of chord and words, and `hint_words`
 * joins them into one string. The code keeps no state of its own between calls.
 */
#include "ui/touch/hud-texts.h"

#include <algorithm>
#include <span>

#include "base/ascii.h"
#include "base/enum-rows.h"
#include "data/languages.h"
#include "ui/hud/orders/order-commands.h"

namespace zq::ui::touch_hud {
namespace {

using pad_controls::Action;
using pad_controls::chord_for;
using pad_controls::PadButton;

// The views own nothing, so text put here must outlive them, as literals do. `badge` is the pad
// action whose chord `control_badge` looks up.
struct ControlText {
  std::string_view label = {}, help = {};
  Action badge = Action::none;
};
// Shared by the rows of `Control::info` and `Control::more_action`, so both buttons explain
// themselves alike.
constexpr std::string_view info_help = "INFO: shows the selected unit's information.";

// In the order of `Control`. Labels that depend on the item or the match are left out.
constexpr base::EnumRow<Control, ControlText> control_texts[] = {
    {Control::none, {}},
    {Control::queue,
     {"QUEUE", "QUEUE: Shift for orders, building and placement. Tap to latch, hold for one.", Action::queue_latch}},
    {Control::add,
     {"ADD", "ADD: Shift for selecting, so taps, boxes and groups add to the selection. Tap to latch, hold for one.",
      Action::add_latch}},
    {Control::times_five, {"x5", "x5: Shift for the build buttons, five at a time. Tap to latch, hold for one."}},
    {Control::clear,
     {"CLEAR", "CLEAR: takes back the armed order or the building being placed, else clears the selection.",
      Action::clear}},
    {Control::select,
     {"SELECT",
      "SELECT: selects all units, builders, factories, aircraft, the units on screen, the commander or the same type.",
      Action::select_sheet}},
    {Control::store, {"STORE", "STORE: stores the selection as the lowest free group."}},
    {Control::group,
     {"", "Group: tap to select it, tap again to centre on it, hold to store the selection in it.", Action::group}},
    {Control::pause, {"PAUSE", "PAUSE: pauses or resumes the game.", Action::pause}},
    {Control::speed, {"SPEED", "SPEED: makes the game slower or faster."}},
    {Control::chat, {"CHAT", "CHAT: writes a message to the other players.", Action::chat}},
    {Control::centre, {"CENTRE", "CENTRE: centres the view on the selected unit.", Action::centre}},
    {Control::follow,
     {"FOLLOW", "FOLLOW: the view follows the selected unit; tap again for the next one.", Action::follow}},
    {Control::next, {"NEXT", "NEXT: centres the view on the next unit not yet visited.", Action::next_unit}},
    {Control::info, {"INFO", info_help, Action::info}},
    {Control::menu, {"MENU", "MENU: opens the game menu."}},
    {Control::build, {"", "BUILD: opens the builder's build pages, or the orders page for other units."}},
    {Control::zoom_out, {"-", "Zoom out: shows more of the battlefield."}},
    {Control::zoom_in, {"+", "Zoom in: shows the battlefield closer."}},
    {Control::rail_order, {"", "Order: tap to arm it, then tap where it goes; tap again to take it back."}},
    {Control::more, {"MORE", "MORE: the other orders, fire and move orders, on and off, cloak and self-destruct."}},
    {Control::build_tab, {"BUILD", "BUILD: shows the builder's build pages."}},
    {Control::orders_tab, {"ORDERS", "ORDERS: shows the orders page."}},
    {Control::close_drawer, {"CLOSE", "Closes the build drawer."}},
    {Control::page_previous, {"PREV", "Shows the previous page."}},
    {Control::page_next, {"NEXT", "Shows the next page."}},
    {Control::cancel_placement, {"CANCEL", "CANCEL: stops placing the building."}},
    {Control::cancel_order, {"CANCEL", "Takes back the armed order."}},
    {Control::menu_item, {"", "Chooses this item."}},
    {Control::more_action, {"INFO", info_help}},
    {Control::radial_wedge, {"", "Gives this order at the held point."}},
    {Control::radial_hub, {"QUEUE", "QUEUE: the next order picked is queued after the selection's orders."}},
    {Control::dismiss, {"", "Closes the open menu."}},
    {Control::force,
     {"FORCE", "FORCE: Ctrl for orders and selecting while held, so a click forces fire on the ground or a friend.",
      Action::force}},
    {Control::build_wedge, {"", "Build ring: presses its build button or toggle, or turns the build page."}},
    {Control::group_wedge, {"", "Group: select it, again to centre on it, hold to store the selection in it."}}};
// Lookups go by the control's value, so a misplaced row stops the build. A control added after
// `group_wedge` needs a row here and its name in the second check; with neither changed, the build
// would still pass without its text.
static_assert(base::rows_in_order(control_texts));
static_assert(std::size(control_texts) == static_cast<std::size_t>(Control::group_wedge) + 1);

// `text_of` picks this ahead of the table, because the table has one row per control and cannot
// tell the items of a control apart.
constexpr ControlText self_destruct_text{
    "SELF-DESTRUCT · HOLD", "SELF-DESTRUCT: hold to start or stop the selection's self-destruct countdown."};

// The two entries of the order ring that carry no order; `ring_text` falls back on them when
// `radial_order` gives nothing.
constexpr ControlText ring_info_text{"INFO", "INFO: shows the information of the unit at the held point."};
constexpr ControlText ring_type_text{"TYPE", "TYPE: selects every unit of the held unit's type."};

// The first that is part of a name counts; the buttons of orders come after them.
constexpr ControlText gadget_texts[] = {
    {"FIREORD", "Fire orders: tap to step through Hold fire, Return fire and Fire at will."},
    {"MOVEORD", "Move orders: tap to step through Hold position, Maneuver and Roam."},
    {"ONOFF", "On/Off: tap to switch the selected units on or off."},
    {"CLOAK", "Cloak: tap to turn cloaking on or off; a cloaked unit uses energy."},
    {"ORDERS", "ORDERS: shows the orders page."},
    {"BUILD", "BUILD: shows the build pages."},
    {"PREV", "PREV: shows the build page before this one."},
    {"NEXT", "NEXT: shows the build page after this one."}};

struct MenuItem {
  std::string_view label = {};
  MenuAction action = MenuAction::none;
};
// These carry no action, so only the place tells them apart: 0 is ALL, 10 is NEXT REPORT.
// Inserting or moving an entry changes what the later indexes mean.
constexpr MenuItem select_items[] = {{"ALL"},       {"BUILDERS"},  {"FACTORIES"},  {"AIRCRAFT"},
                                     {"ON SCREEN"}, {"COMMANDER"}, {"SAME TYPE"},  {"CENTRE"},
                                     {"FOLLOW"},    {"NEXT UNIT"}, {"NEXT REPORT"}};
constexpr MenuItem speed_items[] = {{"SLOWER", MenuAction::slower}, {"FASTER", MenuAction::faster}};
// `arrange_phone` itself adds no speed or chat button, so this menu offers them, with the same
// speed actions as `speed_items`.
constexpr MenuItem phone_items[] = {{"GAME MENU", MenuAction::game_menu},
                                    {"SLOWER", MenuAction::slower},
                                    {"FASTER", MenuAction::faster},
                                    {"CHAT", MenuAction::chat}};
// `control_label` reads these for the slots of the open build ring; empty slots and units have no
// words here.
constexpr base::EnumRow<BuildWedgeKind, std::string_view> wedge_labels[] = {
    {BuildWedgeKind::empty, ""},
    {BuildWedgeKind::unit, ""},
    {BuildWedgeKind::page_previous, "PREV"},
    {BuildWedgeKind::page_next, "NEXT"},
    {BuildWedgeKind::fire_orders, "FIRE ORDERS"},
    {BuildWedgeKind::move_orders, "MOVE ORDERS"},
    {BuildWedgeKind::on_off, "ON/OFF"},
    {BuildWedgeKind::cloak, "CLOAK"},
    {BuildWedgeKind::info, "INFO"},
    {BuildWedgeKind::self_destruct, "SELF-DESTRUCT"}};
static_assert(base::rows_in_order(wedge_labels));

// The arrays are static constants, so the span stays valid after the return. A sheet without fixed
// items gives an empty span, which makes its item count 0.
std::span<const MenuItem> menu_items(Sheet sheet) {
  if (sheet == Sheet::select) return select_items;
  if (sheet == Sheet::speed) return speed_items;
  if (sheet == Sheet::phone_menu) return phone_items;
  return {};
}

// An index past the end gives a blank item with `MenuAction::none`, so the public lookups need no
// range check. On the speed sheet, item 2 is already past the end.
MenuItem menu_item(Sheet sheet, u8 item) {
  const auto items = menu_items(sheet);
  return item < items.size() ? items[item] : MenuItem{};
}

// Whatever has no order and is not INFO reads as TYPE, so another entry without an order would
// need its own case here.
ControlText ring_text(RadialItem item) {
  const auto order = radial_order(item);
  if (!order) return item == RadialItem::info ? ring_info_text : ring_type_text;
  return {order_label(*order), order_ring_help(*order)};
}

// The special cases must come before the table, whose row for a ring wedge has no label. The bound
// on `item` keeps numbers beyond `RadialItem::type` from being cast; they get the general row.
ControlText text_of(Control control, u8 item) {
  if (ControlRect{control, item}.self_destructs()) return self_destruct_text;
  if (control == Control::radial_wedge && item <= static_cast<u8>(RadialItem::type)) return ring_text(RadialItem{item});
  return base::said_of(control_texts, control);
}

std::string word_of(TapAction action) {
  switch (action) {
    case TapAction::select:
      return "SELECT";
    case TapAction::assist:
      return "ASSIST";
    case TapAction::build:
      return "BUILD";
    case TapAction::place:
      return "PLACE";
    default:
      break;
  }
  // The remaining actions are named after their order. One without an order gives an empty word.
  const auto order = order_of(action);
  return std::string{order ? order_label(*order) : ""};
}

// A hint says what a button does, whether it is tapped or held for it.
std::optional<Chord> bare_chord(const MapContext& map, Action action) {
  // `chord_words` writes "tap" or "hold" from these flags, so clearing both leaves the modifier
  // and the button. An action without a chord stays empty.
  auto chord = chord_for(map, action);
  if (chord) chord->tap = chord->hold = false;
  return chord;
}

// Looks the English text up for the interface and copies it into a string, so callers can join it
// with other words.
std::string own_words(std::string_view english) { return std::string{data::languages::interface_text(english)}; }

// The dot is a part of its own without a chord, added only when something stands before it, so a
// hint never begins with one.
void add_separated(PadHint& hint, const std::optional<Chord>& chord, std::string words) {
  if (!hint.empty()) hint.push_back({{}, "·"});
  hint.push_back({chord, std::move(words)});
}

}  // namespace

std::string_view radial_label(RadialItem item) { return ring_text(item).label; }
i32 menu_item_count(Sheet sheet) { return static_cast<i32>(menu_items(sheet).size()); }
std::string_view menu_item_label(Sheet sheet, u8 item) { return menu_item(sheet, item).label; }
MenuAction menu_item_action(Sheet sheet, u8 item) { return menu_item(sheet, item).action; }

std::string_view control_label(Control control, u8 item, const HudState& hud) {
  switch (control) {
    case Control::queue:
      return hud.pad.hud && hud.pad.over_build_button ? "x5" : "QUEUE";
    case Control::group:
    case Control::group_wedge:
      // The digits start at 0 so that the offset equals the group: item 3 takes one character at
      // offset 3, "3". The range check comes first because `substr` throws on an offset past the
      // end. With more than 9 groups, one digit would no longer do.
      return item >= 1 && item <= group_count ? std::string_view{"0123456789"}.substr(item, 1) : "";
    case Control::build:
      return hud.builder_selected ? "BUILD" : "ORDERS";
    case Control::rail_order:
      if (item >= hud.rail.size()) return {};
      return hud.rail[item].more ? "MORE" : order_label(hud.rail[item].order);
    case Control::menu_item:
      // The same index reads differently by sheet: item 1 is FASTER on the speed sheet but SLOWER
      // in the phone menu.
      return menu_item_label(hud.sheet, item);
    case Control::build_wedge:
      // The slots count only while the ring is open; a closed ring or an index past its slots
      // gives no label.
      if (!hud.build_ring_open || item >= hud.build_ring.slots.size()) return {};
      return base::said_of(wedge_labels, hud.build_ring.slots[item].kind);
    default:
      return text_of(control, item).label;
  }
}

std::string_view control_help(Control control, u8 item) { return text_of(control, item).help; }

// Matches part of the name without regard to case, and the first hit wins. A name containing
// "moveord" gets the move orders help from the table before an order button with a shorter name,
// such as "move", could claim it.
std::string_view gadget_help(std::string_view gadget_name) {
  const std::string name = base::lower(gadget_name);
  for (const ControlText& text : gadget_texts) {
    if (name.find(base::lower(text.label)) != std::string::npos) return text.help;
  }
  for (const hud::OrderButton& button : hud::order_buttons()) {
    if (name.find(base::lower(button.name)) != std::string::npos)
      return data::mission_types::order_kind_of(button.command).texts.help;
  }
  return {};
}

std::string status_hint(TapAction tap, TapAction enemy) {
  // Placement replaces the whole hint, so `enemy` is not looked at in that case.
  if (tap == TapAction::place) return "DRAG TO MOVE · DOUBLE-TAP OR HOLD TO PLACE";
  std::string text = tap == TapAction::none ? "" : "TAP: " + word_of(tap);
  // The dot is written only after a tap part. With no tap action the text begins with "ENEMY: ".
  if (enemy != TapAction::none) text += (text.empty() ? "ENEMY: " : " · ENEMY: ") + word_of(enemy);
  return text;
}

// Names what the two click buttons do. With an order armed, or without the right-click interface,
// the first button orders and the second cancels or clears; otherwise the first selects and the
// second orders. For a tap action of build and nothing armed, that reads "SELECT · BUILD" with the
// right-click interface and "BUILD · CLEAR" without it, each word after its button.
PadHint pad_status_hint(const HudState& hud) {
  const TapAction tap = hud.tap_action, enemy = hud.enemy_action;
  const auto first = bare_chord(hud.pad.map, Action::click), second = bare_chord(hud.pad.map, Action::order_click);
  const bool first_orders = hud.order_armed || !hud.right_click_interface;
  PadHint hint;
  if (!first_orders) add_separated(hint, first, "SELECT");
  // When the first button already reads SELECT, a tap action of select would only say it twice.
  if (tap != TapAction::none && (first_orders || tap != TapAction::select)) {
    add_separated(hint, first_orders ? first : second, word_of(tap));
  }
  // Carries no chord of its own, and is left out when enemies get the same action as the tap.
  if (enemy != TapAction::none && enemy != tap) add_separated(hint, {}, "ENEMY: " + word_of(enemy));
  if (first_orders) add_separated(hint, second, hud.order_armed ? "CANCEL" : "CLEAR");
  return hint;
}

PadHint ring_hint(bool build_ring, const PadLook& pad) {
  const MapContext& map = pad.map;
  if (pad.works_ring) {  // letting go builds nothing
    PadHint hint{{chord_for(map, Action::ring_give), "GIVE"}};
    add_separated(hint, chord_for(map, Action::ring_close), "CLOSE");
    return hint;
  }
  // The first part has no chord, so the two parts read as one phrase: RELEASE, the button, GIVE.
  PadHint hint{{{}, "RELEASE"}, {bare_chord(map, build_ring ? Action::build_ring : Action::order_ring), "GIVE"}};
  // By itself it is the name of a side.
  constexpr std::string_view arm = "ARM THE ORDER";
  // The longer phrase is looked up because the bare word would find the side's name. If it comes
  // back unchanged there is no other wording, and the short "ARM" is shown; otherwise the whole
  // translation is.
  const std::string own = own_words(arm);
  add_separated(hint, chord_for(map, Action::ring_arm), own == arm ? "ARM" : own);
  add_separated(hint, chord_for(map, Action::ring_close), "CLOSE");
  return hint;
}

// Groups outside 1 to 8 get no badge. `item` goes along to `chord_for`, since all groups share one
// action.
std::optional<Chord> control_badge(Control control, u8 item, const MapContext& map) {
  if (control == Control::group && (item < 1 || item > 8)) return {};
  return chord_for(map, text_of(control, item).badge, item);
}

std::string control_help_with_pad(Control control, u8 item, const MapContext& map, GlyphStyle style) {
  std::string help{control_help(control, item)};
  const auto chord = control_badge(control, item, map);
  if (!chord || help.empty()) return help;
  const bool latches = control == Control::queue || control == Control::add;
  // `chord_words` already says "tap" or "hold" when the chord has the flag, so a word is added
  // only for a bare chord. QUEUE and ADD then read "hold or tap", as they latch on a tap, and
  // FORCE reads "hold".
  const std::string how = chord->tap || chord->hold   ? ""
                          : latches                   ? own_words("hold or tap") + " "
                          : control == Control::force ? own_words("hold") + " "
                                                      : "";
  return help + " On the pad: " + how + chord_words(*chord, style) + ".";
}

std::string chord_words(const Chord& chord, GlyphStyle style) {
  // If both flags are set, "tap" wins.
  std::string words = chord.tap ? own_words("tap") + " " : chord.hold ? own_words("hold") + " " : "";
  if (chord.modifier != PadButton::none) words += own_words(button_name(chord.modifier, style)) + " + ";
  return words + own_words(button_name(chord.button, style));
}

std::string hint_words(const PadHint& hint, GlyphStyle style) {
  std::string text;
  // Adds a space only between two pieces that have text, so empty words leave no double or
  // trailing space.
  const auto append = [&text](const std::string& piece) {
    text += text.empty() || piece.empty() ? piece : " " + piece;
  };
  for (const HintPart& part : hint) {
    if (part.chord) append(chord_words(*part.chord, style));
    append(part.words);
  }
  return text;
}

}  // namespace zq::ui::touch_hud
