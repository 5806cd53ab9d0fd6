// HUD texts: what the touch controls are called, and the help and hints that go with them. All in English.
#pragma once

#include <string>
#include <vector>

#include "ui/touch/hud-state.h"

namespace zq::ui::touch_hud {

using pad_controls::Chord;
using pad_controls::GlyphStyle;
using pad_controls::MapContext;

// What has no text gives an empty one.
std::string_view radial_label(RadialItem item);
i32 menu_item_count(Sheet sheet);
std::string_view menu_item_label(Sheet sheet, u8 item);
MenuAction menu_item_action(Sheet sheet, u8 item);  // none for those of SELECT, which go by their places
std::string_view control_label(Control control, u8 item, const HudState& hud);
std::string_view control_help(Control control, u8 item);
std::string_view gadget_help(std::string_view gadget_name);  // for the game's own buttons
std::string status_hint(TapAction tap, TapAction enemy);

// --- With a gamepad ---

struct HintPart {
  std::optional<Chord> chord;
  std::string words;
};
using PadHint = std::vector<HintPart>;
PadHint pad_status_hint(const HudState& hud);
PadHint ring_hint(bool build_ring, const PadLook& pad);

std::optional<Chord> control_badge(Control control, u8 item, const MapContext& map);
std::string control_help_with_pad(Control control, u8 item, const MapContext& map, GlyphStyle style);
std::string chord_words(const Chord& chord, GlyphStyle style);
std::string hint_words(const PadHint& hint, GlyphStyle style);

}  // namespace zq::ui::touch_hud
