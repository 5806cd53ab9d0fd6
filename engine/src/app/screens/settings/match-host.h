// The settings dialog over a match, and the button in the match's menu that opens it.
#pragma once

#include "base/numbers.h"
#include "ui/display-layout/match-layout.h"

namespace zq::data::mod_profile {
struct UiRules;
}
namespace zq::present::world_renderer {
struct Surface;
}
namespace zq::ui::engine_settings {
enum class DialogKind : u8;
}

namespace zq::app {

class Runtime;
struct ScreenRegistry;

void register_engine_settings_match_overlay(ScreenRegistry& registry);
// Ctrl+F2, where a mod has them.
bool opens_mod_options(const data::mod_profile::UiRules& rules, i32 key, u16 modifiers);
// Opens the match's menu first. Nothing where that can't be.
void open_engine_settings_in_match(Runtime&, ui::engine_settings::DialogKind kind);
void close_engine_settings_in_match(Runtime&);  // whoever leaves the menu, or the match, keeps the settings

ui::display_layout::Rect engine_settings_match_rect(const Runtime&);  // of the dialog, on the canvas

// Over the finished match: into a picture of the canvas, or with the renderer.
void compose_engine_settings_layer(Runtime&, present::world_renderer::Surface& frame);
void present_engine_settings_layer(Runtime&);
// The button below another dialog, where it is a part of the menu's picture. That has its corner there on the canvas.
void draw_settings_button_below(Runtime&, present::world_renderer::Surface& menu, i32 left, i32 top);

}  // namespace zq::app
