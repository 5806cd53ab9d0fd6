/*
 * Maps a layer and a button to an action by constant tables, and maps an action back to the
 * buttons that prompts should name. The way back asks the same lookup functions for each layer and
 * button in turn, so prompts follow the rules for missing grips, sticks and left-handed play
 * without tables of their own. Tables are written for the right hand; buttons are mirrored on
 * their way in and out. The rest chooses names and shapes for drawing a button in the style of a
 * pad. Nothing here keeps state, so each answer depends on its arguments alone.
 */
#include "ui/pad/pad-controls.h"

#include <span>
#include <utility>

#include "base/enum-rows.h"

namespace zq::ui::pad_controls {
namespace {

using enum PadButton;
using A = Action;

// `button` is meant for a right-handed player; a lookup must pass its button through `handed`
// first.
struct Row {
  PadButton button;
  Binding binding;
};

// For a right-handed player whose pad has grips and two trackpads.
// clang-format off
constexpr Row base_rows[] = {
    {south, {A::click}}, {east, {A::clear}}, {west, {A::stop}}, {north, {A::same_type}},
    {back, {A::game_layer, 0, true}}, {start, {A::game_menu}}, {l1, {A::build_ring}}, {r1, {A::order_ring}},
    {l2, {A::order_click}}, {r2, {A::click}}, {l3, {A::centre}}, {r3, {A::follow}},
    {dpad_up, {A::commander}}, {dpad_right, {A::next_unit}}, {dpad_down, {A::reported_unit}},
    {dpad_left, {A::select_sheet}}, {left_trackpad, {A::minimap}}, {right_trackpad, {A::click}}};
// Groups run clockwise from the top: 1 to 4 on the d-pad, then 5 to 8 on the face buttons.
constexpr Row groups_rows[] = {
    {dpad_up, {A::group, 1}}, {dpad_right, {A::group, 2}}, {dpad_down, {A::group, 3}}, {dpad_left, {A::group, 4}},
    {north, {A::group, 5}}, {east, {A::group, 6}}, {south, {A::group, 7}}, {west, {A::group, 8}},
    {left_trackpad, {A::group, 0}}};
constexpr Row game_rows[] = {
    {south, {A::chat}}, {east, {A::resources}}, {west, {A::pause}}, {north, {A::console_key}},
    {l1, {A::h_or_back_tab}}, {r2, {A::screenshot}}, {dpad_up, {A::faster}}, {dpad_right, {A::tab_key}},
    {dpad_down, {A::slower}}, {dpad_left, {A::clear_messages}}};
constexpr Row force_rows[] = {
    {south, {A::click}}, {east, {A::move_orders}}, {west, {A::self_destruct, 0, true}}, {north, {A::fire_orders}},
    {l2, {A::order_click}}, {r2, {A::click}}, {dpad_up, {A::cloak}}, {dpad_down, {A::on_off}},
    {right_trackpad, {A::click}}};
constexpr Row order_ring_rows[] = {
    {south, {A::ring_arm}}, {east, {A::ring_close}}, {r2, {A::ring_give}}, {right_trackpad, {A::ring_give}}};
constexpr Row build_ring_rows[] = {
    {south, {A::ring_arm}}, {east, {A::ring_close}}, {l2, {A::ring_reduce}}, {r2, {A::ring_give}},
    {right_trackpad, {A::ring_give}}};
constexpr Row sheet_rows[] = {
    {south, {A::sheet_choose}}, {east, {A::sheet_close}}, {dpad_up, {A::sheet_previous}},
    {dpad_down, {A::sheet_next}}, {dpad_left, {A::sheet_close}}};
constexpr Row menu_rows[] = {
    {south, {A::menu_confirm}}, {east, {A::menu_back}}, {start, {A::menu_enter}},
    {l1, {A::menu_previous_field}}, {r1, {A::menu_next_field}}, {l2, {A::order_click}}, {r2, {A::click}},
    {dpad_up, {A::menu_up}}, {dpad_right, {A::menu_right}}, {dpad_down, {A::menu_down}}, {dpad_left, {A::menu_left}},
    {right_trackpad, {A::click}}};
// Rows stand in the order of `Layer` and must stay so. A layer's table is complete in itself: what
// it leaves out does nothing there.
constexpr base::EnumRow<Layer, std::span<const Row>> layer_rows[] = {
{Layer::base, base_rows},
{Layer::groups, groups_rows},
{Layer::game, game_rows},
{Layer::force, force_rows},
{Layer::order_ring, order_ring_rows},
{Layer::build_ring, build_ring_rows},
{Layer::sheet, sheet_rows},
{Layer::menus, menu_rows}};
static_assert(base::rows_in_order(layer_rows));

// `binding_for` looks here before it looks at the layer, so a grip does the same in every layer
// but the menus, and a row for a grip in a layer's own table would have no effect.
constexpr Row grip_rows[] = {
    {l4, {A::add_latch}}, {l5, {A::groups_layer}}, {r4, {A::queue_latch}}, {r5, {A::force_layer}}};
// Other buttons do the work of missing grips: one thing when they are held, another when they are tapped.
constexpr Row gripless_rows[] = {
    {back, {A::groups_layer, 0, true}}, {start, {A::game_layer, 0, true}}, {l1, {A::build_ring, 0, true}},
    {r1, {A::order_ring, 0, true}}};
// These are the short presses of the buttons in `gripless_rows`. `back` is absent because its tap
// is `info` with or without grips, which `tap_binding_for` settles first.
constexpr Row gripless_taps[] = {{start, {A::game_menu}}, {l1, {A::add_toggle}}, {r1, {A::queue_toggle}}};
// With the sticks scheme these replace the d-pad rows of the base layer. `dpad_left` has no row
// here, so it still opens the select sheet.
constexpr Row stick_rows[] = {{dpad_up, {A::zoom_in}}, {dpad_right, {A::reported_unit}}, {dpad_down, {A::zoom_out}}};

// Of several buttons that do the same, prompts name the first.
constexpr PadButton prompt_order[] = {
    r2, south, right_trackpad, l2, east, west, north, r1, l1, r4, l4, r5, l5, l3, r3, dpad_up, dpad_right, dpad_down,
    dpad_left, back, start, left_trackpad};
// The order is a preference: the base layer comes first, so an action that needs no modifier is
// shown without one. `click`, for example, is found there and not in the force layer.
constexpr Layer chord_layers[] = {
    Layer::base, Layer::groups, Layer::game, Layer::force, Layer::order_ring, Layer::build_ring, Layer::sheet,
    Layer::menus};

// Names go by position: the south button is "A" in the Xbox column and "B" in the Nintendo one.
struct ButtonNames { std::string_view steam_deck, xbox, playstation, nintendo; };
constexpr ButtonNames in_all_styles(std::string_view name) { return {name, name, name, name}; }
constexpr base::EnumRow<PadButton, ButtonNames> button_names[] = {
    {none, {}},
    {south, {"A", "A", "Cross", "B"}}, {east, {"B", "B", "Circle", "A"}}, {west, {"X", "X", "Square", "Y"}},
    {north, {"Y", "Y", "Triangle", "X"}}, {back, {"View", "View", "Create", "Minus"}},
    {start, {"Menu", "Menu", "Options", "Plus"}},
    {l1, {"L1", "LB", "L1", "L"}}, {r1, {"R1", "RB", "R1", "R"}}, {l2, {"L2", "LT", "L2", "ZL"}},
    {r2, {"R2", "RT", "R2", "ZR"}}, {l3, {"L3", "LS", "L3", "LS"}}, {r3, {"R3", "RS", "R3", "RS"}},
    {l4, {"L4", "P3", "L4", "L4"}}, {l5, {"L5", "P4", "L5", "L5"}}, {r4, {"R4", "P1", "R4", "R4"}},
    {r5, {"R5", "P2", "R5", "R5"}},
    {dpad_up, in_all_styles("D-pad up")}, {dpad_right, in_all_styles("D-pad right")},
    {dpad_down, in_all_styles("D-pad down")}, {dpad_left, in_all_styles("D-pad left")},
    {left_trackpad, in_all_styles("left trackpad")}, {right_trackpad, in_all_styles("right trackpad")},
    {left_stick_touch, in_all_styles("left stick touch")}, {right_stick_touch, in_all_styles("right stick touch")}};
// Every button needs a row, in the order of the enum; a button added to `PadButton` must be added
// here and to `button_count`.
static_assert(std::size(button_names) == button_count && base::rows_in_order(button_names));
// A style picks its column of `ButtonNames` through a pointer to member.
constexpr base::EnumRow<GlyphStyle, std::string_view ButtonNames::*> styles[] = {
    {GlyphStyle::steam_deck, &ButtonNames::steam_deck}, {GlyphStyle::xbox, &ButtonNames::xbox},
    {GlyphStyle::playstation, &ButtonNames::playstation}, {GlyphStyle::nintendo, &ButtonNames::nintendo}};
static_assert(base::rows_in_order(styles));
// clang-format on

std::optional<Binding> find(std::span<const Row> rows, PadButton button) {
  for (const Row& row : rows) {
    if (row.button == button) return row.binding;
  }
  // Empty, rather than a Binding without an action, so that `binding_for` can tell a missing row
  // and go on to the next table.
  return {};
}

// Mirroring twice gives the same button again, so this turns a player's button into the one of the
// tables and also the other way round.
PadButton handed(const MapContext& map, PadButton button) { return map.left_handed ? mirrored(button) : button; }

// These must agree with the rows that bind `groups_layer`, `game_layer` and `force_layer`, or
// prompts would name the wrong button to hold. Rings, sheets and menus are open rather than held,
// so they have no modifier.
PadButton modifier_of(const MapContext& map, Layer layer) {
  if (layer == Layer::groups) return map.no_grips ? back : l5;
  if (layer == Layer::game) return map.no_grips ? start : back;
  return layer == Layer::force ? r5 : none;
}

// Tries every layer and button until one is bound to the action. Each button is mirrored for the
// player, and `binding_for` mirrors it back: for a left-handed player `r2` becomes `l2`, which
// finds the row of `r2`, so the chord for `click` names `l2`.
std::optional<Chord> find_chord(const MapContext& map, Action action, u8 arg) {
  for (const Layer layer : chord_layers) {
    // This layer is held by a grip, which such a pad lacks.
    if (layer == Layer::force && map.no_grips) continue;
    const PadButton modifier = handed(map, modifier_of(map, layer));
    for (const PadButton usual : prompt_order) {
      const PadButton button = handed(map, usual);
      const bool trackpad = button == left_trackpad || button == right_trackpad;
      // The modifier is already held down, so it can't be the second button of its own chord.
      if (button == modifier || (trackpad && !map.two_trackpads)) continue;
      const Binding binding = binding_for(map, layer, button);
      // `arg` matters for groups alone; for other actions a caller's value is ignored.
      if (binding.action == action && (action != A::group || binding.arg == arg)) {
        return Chord{modifier, button, false, binding.on_hold};
      }
      // A tap is tried after the button's main binding, and its chord has no modifier, as taps
      // exist in the base layer only.
      if (tap_binding_for(map, layer, button).action == action) return Chord{none, button, true, false};
    }
  }
  return {};
}

}  // namespace

// Vendor and product must both match to override the reported type.
PadType pad_type_of(u16 vendor, u16 product, PadType reported) {
  return vendor == 0x28de && product == 0x1205 ? PadType::steam_deck : reported;
}

Scheme effective_scheme(Scheme wanted, const PadTraits& traits) {
  // Steam Input hides the trackpads, and hands them on as a mouse.
  const bool trackpads = traits.touchpads >= 2 || (traits.type == PadType::steam_deck && traits.steam_input);
  // This only ever takes trackpads away: a player who wants sticks keeps them on a pad that has
  // trackpads.
  return trackpads ? wanted : Scheme::sticks;
}

// The order of the tests is the priority when several are true. An open ring or sheet wins over a
// held modifier, and with both `groups` and `force` held the groups layer answers.
Layer layer_for(const Held& held) {
  if (!held.in_match) return Layer::menus;
  if (held.order_ring) return Layer::order_ring;
  if (held.build_ring) return Layer::build_ring;
  if (held.sheet) return Layer::sheet;
  if (held.groups) return Layer::groups;
  if (held.game) return Layer::game;
  return held.force ? Layer::force : Layer::base;
}

// Face buttons, the d-pad, `back` and `start` aren't in a pair and come back unchanged.
PadButton mirrored(PadButton button) {
  constexpr std::pair<PadButton, PadButton> pairs[] = {{l1, r1},
                                                       {l2, r2},
                                                       {l3, r3},
                                                       {l4, r4},
                                                       {l5, r5},
                                                       {left_trackpad, right_trackpad},
                                                       {left_stick_touch, right_stick_touch}};
  for (const auto& [left, right] : pairs) {
    if (button == left) return right;
    if (button == right) return left;
  }
  return button;
}

// Takes the button that the player presses. Grips are settled first, then the base layer's
// replacements for missing grips and for sticks, and last the layer's own table.
Binding binding_for(const MapContext& map, Layer layer, PadButton button) {
  button = handed(map, button);
  if (const auto grip = find(grip_rows, button)) return map.no_grips || layer == Layer::menus ? Binding{} : *grip;
  if (layer == Layer::base) {
    // The replacements for grips and for sticks share no button, so a pad that needs both gets
    // both.
    if (const auto other = find(gripless_rows, button); other && map.no_grips) return *other;
    if (const auto other = find(stick_rows, button); other && map.scheme == Scheme::sticks) return *other;
  }
  // Without two trackpads there is no pad to aim the group ring with.
  if (layer == Layer::groups && button == left_trackpad && !map.two_trackpads) return {};
  // There is no fallback to the base layer: `l3` centres there, but in the game layer it gives an
  // empty Binding.
  return find(base::said_of(layer_rows, layer), button).value_or(Binding{});
}

// The tap is what a button does when it is let go before its `on_hold` binding acts; in other
// layers there is none.
Binding tap_binding_for(const MapContext& map, Layer layer, PadButton button) {
  if (layer != Layer::base) return {};
  if (button == back) return {A::info};
  return map.no_grips ? find(gripless_taps, handed(map, button)).value_or(Binding{}) : Binding{};
}

std::optional<Chord> chord_for(const MapContext& map, Action action, u8 arg) {
  // `none` must stop here, since unbound buttons also answer `none` and the search would return
  // the first of them.
  if (action == A::none || (action == A::force && map.no_grips)) return {};
  // No table binds `force` itself, so its chord is made here from the grip that holds the force
  // layer.
  if (action == A::force) return Chord{none, handed(map, r5)};
  if (const auto chord = find_chord(map, action, arg)) return chord;
  // Grips latch and gripless pads toggle. Whichever of the two is asked for, the one that this pad
  // has is shown: without grips, `add_latch` gives a tap of `l1`.
  constexpr std::pair<Action, Action> alike[] = {{A::queue_latch, A::queue_toggle}, {A::add_latch, A::add_toggle}};
  for (const auto& [latch, toggle] : alike) {
    if (action == latch || action == toggle) return find_chord(map, action == latch ? toggle : latch, 0);
  }
  // Group 9 has no button of its own, so its prompt is that of the group ring, or nothing without
  // two trackpads.
  return action == A::group && arg == 9 ? find_chord(map, A::group, 0) : std::nullopt;
}

bool prompts_shown(Prompts prompts) { return prompts != Prompts::off; }

GlyphStyle glyph_style_for(Prompts prompts, PadType type) {
  // With prompts off the style still follows the pad, as in automatic.
  const bool by_pad = prompts == Prompts::automatic || prompts == Prompts::off;
  if (by_pad ? type == PadType::steam_deck : prompts == Prompts::steam_deck) return GlyphStyle::steam_deck;
  if (by_pad ? type == PadType::playstation : prompts == Prompts::playstation) return GlyphStyle::playstation;
  if (by_pad ? type == PadType::nintendo : prompts == Prompts::nintendo) return GlyphStyle::nintendo;
  // Pads of type `xbox`, `standard` and `unknown` end here too.
  return GlyphStyle::xbox;
}

std::string_view button_name(PadButton button, GlyphStyle style) {
  const auto name = base::said_of(styles, style);
  // The names view string literals, so a result stays valid for the whole run. `none` has an empty
  // name.
  return name ? base::said_of(button_names, button).*name : std::string_view{};
}

// Takes the button that is to be drawn, already mirrored if need be. The range tests rely on the
// order of `PadButton`: the face buttons and the d-pad directions must each stay next to one
// another.
GlyphSpec glyph_spec(PadButton button, GlyphStyle style) {
  constexpr base::EnumRow<PadButton, GlyphKind> shapes[] = {{none, GlyphKind::letter},
                                                            {south, GlyphKind::cross},
                                                            {east, GlyphKind::circle},
                                                            {west, GlyphKind::square},
                                                            {north, GlyphKind::triangle}};
  static_assert(base::rows_in_order(shapes));
  const bool signs = style == GlyphStyle::nintendo;
  if (button >= south && button <= north) {
    if (style == GlyphStyle::playstation) return {base::said_of(shapes, button)};
    return {GlyphKind::letter, button_name(button, style)};
  }
  if (button == back) return {GlyphKind::view, signs ? "-" : ""};
  if (button == start) return {GlyphKind::menu, signs ? "+" : ""};
  if (button == l3 || button == r3) return {GlyphKind::stick, {}, 0, button == r3, true};
  if (button >= dpad_up && button <= dpad_left) {
    // The d-pad values run clockwise from `dpad_up`, so the difference is the arm: `dpad_down`
    // gives 2.
    return {GlyphKind::dpad, {}, static_cast<u8>(static_cast<u8>(button) - static_cast<u8>(dpad_up))};
  }
  if (button == left_trackpad || button == right_trackpad) {
    return {GlyphKind::trackpad, {}, 0, button == right_trackpad, true};
  }
  if (button == left_stick_touch || button == right_stick_touch) {
    // A touch has the same shape as the press of that stick, but with `click` unset.
    return {GlyphKind::stick, {}, 0, button == right_stick_touch, false};
  }
  // Shoulders, triggers and grips are left, and also `none`, which gives a pill without text.
  return {GlyphKind::pill, button_name(button, style)};
}

}  // namespace zq::ui::pad_controls
