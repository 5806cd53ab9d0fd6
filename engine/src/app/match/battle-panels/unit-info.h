// Unit information: a panel with the picture, the costs and the speed of a kind of unit.
#pragma once

#include "app/screens/text/interface-texts.h"
#include "present/world/viewport.h"
#include "ui/display-layout/match-layout.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/hud/side-layout.h"

namespace zq::app {

class Runtime;

struct UnitInfoPanel {
  ui::frontend_renderer::ScreenResources resources;
  ui::hud::HudRect place;  // in the picture of column and bars
  present::world_renderer::Surface picture;
  InterfaceTexts texts;                       // on that picture
  present::world_renderer::Surface enlarged;  // as the battlefield shows it
};

// Of the building under the pointer in the side column, else of the unit under it. False when there is neither.
bool open_unit_info(Runtime&);
void close_unit_info(Runtime&);
void press_unit_info_done(Runtime&);
bool unit_info_open(const Runtime&);

ui::display_layout::Rect unit_info_place(Runtime&);  // on the canvas, while it is open
bool unit_info_covers(Runtime&, f32 x, f32 y);
bool unit_info_done_at(Runtime&, f32 x, f32 y);  // the panel's button lies there
// Takes a click that falls on the panel.
bool click_unit_info(Runtime&, f32 x, f32 y);
void draw_unit_info_panel(Runtime&);

}  // namespace zq::app
