// High-resolution screens, where the player has them: the main menu and some panels, drawn from a pack of pictures.
#pragma once

#include <memory>
#include <span>

#include "ui/campaign/presentation-briefing.h"
#include "ui/campaign/presentation-campaign.h"
#include "ui/presentation/panels/presentation-menu.h"
#include "ui/presentation/panels/presentation-panel.h"
#include "ui/presentation/presentation-loading.h"

namespace zq::app {

class Runtime;
struct Options;

struct PresentationScreens {
  std::unique_ptr<ui::frontend_renderer::PresentationMenu> menu;
  bool menu_placed = false;  // on the layout that is open
  std::unique_ptr<ui::frontend_renderer::PresentationPanel> panel;
  std::unique_ptr<ui::frontend_renderer::PresentationLoading> loading;
  std::unique_ptr<ui::campaign::PresentationCampaign> campaign;
  std::unique_ptr<ui::campaign::PresentationBriefing> briefing;
  present::world_renderer::Surface composed;  // kept for its memory
};

// What can't be used is told once on the error output, and the game's own screens show.
void start_presentation_pack(Runtime&);
void prepare_presentation_menu(Runtime&);   // after a screen was loaded
void prepare_presentation_panel(Runtime&);  // before its lists are bound to the gadgets that it moves

// Packs show the game itself. What a mod adds to its panels they don't know.
bool plays_plain_game(const Options&);
bool shows_presentations(Runtime&);  // of panels and campaigns, as far as the pack has them
void tell_presentation_skipped(const char* what, const std::string& why);

ui::frontend_renderer::PresentationFrame* shown_presentation(Runtime&);  // null on the game's own screens
bool presentation_menu_shown(Runtime&);
bool presentation_panel_shown(Runtime&);
bool native_frontend_shown(Runtime&);
void present_native_frontends_cursor(Runtime&);
ui::frontend_renderer::OutputSize presentation_output_size(Runtime&);

// Draws the open screen small, as the front end goes on with it. False when it's one of the game's own.
bool draw_presentation(Runtime&, std::span<const ui::frontend_renderer::ButtonPresentation> buttons,
                       std::span<const ui::frontend_renderer::ListPresentation> lists);
// The front end's picture at the size it has on the window, with sharp texts; null when it has nothing that would need
// this.
const present::world_renderer::Surface* composed_frontend_picture(Runtime&);

}  // namespace zq::app
