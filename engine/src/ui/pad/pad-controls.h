// Gamepad controls: the buttons of a pad, and what each of them is bound to.
#pragma once

#include <cmath>
#include <optional>
#include <string_view>

#include "base/numbers.h"
#include "ui/engine-settings/choices.h"

namespace zq::ui::pad_controls {

struct Vec2 {
  f32 x = 0, y = 0;
  bool operator==(const Vec2&) const = default;
  Vec2 operator+(Vec2 other) const { return {x + other.x, y + other.y}; }
  Vec2 operator-(Vec2 other) const { return {x - other.x, y - other.y}; }
  Vec2 operator*(f32 factor) const { return {x * factor, y * factor}; }
  f32 length() const { return std::hypot(x, y); }
};
struct Area {
  f32 x = 0, y = 0, w = 0, h = 0;
  bool operator==(const Area&) const = default;
};

enum class Side : u8 { left, right };

// clang-format off
enum class PadButton : u8 {
  none, south, east, west, north, back, start, l1, r1, l2, r2, l3, r3,
  l4, l5, r4, r5,  // the grips on the back
  dpad_up, dpad_right, dpad_down, dpad_left,
  left_trackpad, right_trackpad, left_stick_touch, right_stick_touch
};
inline constexpr std::size_t button_count = 25;

enum class Action : u8 {
  none, click, order_click, queue_latch, add_latch, force, groups_layer, game_layer, force_layer, order_ring,
  build_ring, queue_toggle, add_toggle, centre, follow, clear, stop, same_type, commander, next_unit, reported_unit,
  select_sheet, info, game_menu, page_previous, page_next, zoom_in, zoom_out,
  group = 29, chat, resources, pause, console_key, faster, slower, clear_messages, tab_key, h_or_back_tab, screenshot,
  fire_orders, move_orders, cloak, on_off, self_destruct,
  ring_arm, ring_close, ring_give, ring_reduce, minimap,
  sheet_previous, sheet_next, sheet_choose, sheet_close,
  menu_up, menu_down, menu_left, menu_right, menu_next_field, menu_previous_field, menu_confirm, menu_back, menu_enter,
  scroll_up, scroll_down
};
// clang-format on

enum class PadType : u8 { unknown, standard, xbox, playstation, nintendo, steam_deck };
enum class GlyphStyle : u8 { steam_deck, xbox, playstation, nintendo };
enum class Layer : u8 { base, groups, game, force, order_ring, build_ring, sheet, menus };
using Scheme = engine_settings::PadScheme;
using Prompts = engine_settings::ButtonPrompts;
using Haptics = engine_settings::PadHaptics;

struct Binding {
  Action action = Action::none;
  u8 arg = 0;            // of `group`: 1 to 8, or 0 for the one that the group ring aims at
  bool on_hold = false;  // acts once it has been held; a shorter press is the button's tap
  bool operator==(const Binding&) const = default;
};

// What a player presses for an action.
struct Chord {
  PadButton modifier = PadButton::none, button = PadButton::none;
  bool tap = false, hold = false;
  bool operator==(const Chord&) const = default;
};

struct MapContext {
  Scheme scheme = Scheme::trackpads;  // the one that is played
  bool no_grips = false, two_trackpads = true, left_handed = false;
  bool operator==(const MapContext&) const = default;
};

struct Held {
  bool in_match = false;
  bool groups = false, game = false, force = false;            // buttons
  bool order_ring = false, build_ring = false, sheet = false;  // open
};

struct PadTraits {
  PadType type = PadType::unknown;
  u8 touchpads = 0;
  bool grips = false, gyro = false, steam_input = false;
  u16 vendor = 0, product = 0;
  bool effects_ok = true;  // it has not refused a trackpad pulse yet
  bool gyro_on = false;
};

inline constexpr u32 lowest_pointer_speed = 50, highest_pointer_speed = 300;
inline constexpr u32 lowest_gyro_speed = 50, highest_gyro_speed = 400;

struct PadSettings {
  Scheme scheme = Scheme::trackpads;
  engine_settings::RightTrackpad right_trackpad = engine_settings::RightTrackpad::relative;
  u32 pointer_speed = 100;  // percent
  engine_settings::PointerAcceleration acceleration = engine_settings::PointerAcceleration::low;
  bool glide = false;
  engine_settings::RightStick right_stick = engine_settings::RightStick::zoom;
  bool magnetism = true;
  engine_settings::GyroPointer gyro = engine_settings::GyroPointer::off;
  u32 gyro_speed = 100;  // percent
  Haptics haptics = Haptics::light;
  Prompts prompts = Prompts::automatic;
  bool left_handed = false;
  u32 hold_ms = 350;
  bool operator==(const PadSettings&) const = default;
};

PadType pad_type_of(u16 vendor, u16 product, PadType reported);
Scheme effective_scheme(Scheme wanted, const PadTraits& traits);  // a pad without trackpads plays with its sticks
Layer layer_for(const Held& held);
PadButton mirrored(PadButton button);
Binding binding_for(const MapContext& map, Layer layer, PadButton button);
Binding tap_binding_for(const MapContext& map, Layer layer, PadButton button);
std::optional<Chord> chord_for(const MapContext& map, Action action, u8 arg = 0);

bool prompts_shown(Prompts prompts);
GlyphStyle glyph_style_for(Prompts prompts, PadType type);

enum class GlyphKind : u8 { letter, pill, cross, circle, square, triangle, dpad, trackpad, stick, view, menu };
struct GlyphSpec {
  GlyphKind kind = GlyphKind::pill;
  std::string_view text = {};  // of `view` and `menu`: a minus or a plus is drawn instead
  u8 dpad_arm = 0;             // clockwise from the top
  bool right = false, click = false;
};
GlyphSpec glyph_spec(PadButton button, GlyphStyle style);
std::string_view button_name(PadButton button, GlyphStyle style);

}  // namespace zq::ui::pad_controls
