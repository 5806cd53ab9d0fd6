/*
 * Decides when pictures from a pack take the place of the game's own screens, and draws them.
 * start_presentation_pack opens the main menu's and the loading picture once, while a panel is
 * opened anew for its screen by prepare_presentation_panel. Preparing also moves the gadgets of
 * the open layout, so it has to come before drawing. Whether something shows is worked out from
 * the state each time, and draw_presentation returns false where the caller has to draw the screen
 * itself. What is open lies in runtime.presentations, which may still be empty.
 */
#include "app/screens/frontend/pictures/presentation-screens.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>

#include "app/core/clocks/loading-phase.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/pixels/software-cursor.h"
#include "app/screens/campaign/end-presentation.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-campaigns.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"

namespace zq::app {
namespace {

namespace renderer = ui::frontend_renderer;
using renderer::PresentationPanelKind;

std::optional<PresentationPanelKind> panel_kind(Runtime& runtime) {
  switch (runtime.state.screen) {
    case Screen::single_player:
      return PresentationPanelKind::single_player;
    case Screen::skirmish:
      return PresentationPanelKind::skirmish;
    case Screen::any_mission:
      return PresentationPanelKind::any_mission;
    case Screen::load_game:
      return PresentationPanelKind::load_game;
    default:
      return std::nullopt;
  }
}

// A layout that has changed since into one that the pack has no picture for is shown as the game has it.
void drop_outgrown_panel(Runtime& runtime) {
  // Placing the gadgets once more has to change nothing if the layout is still the one that was
  // placed. A difference, or a layout that can't be placed, closes the panel. This works only as
  // long as placing twice gives the same as placing once.
  if (!presentation_panel_shown(runtime)) return;
  auto& panel = runtime.presentations.get()->panel;
  const auto& layout = frontend_view(runtime).resources.layout;
  ui::gui_layout::Layout placed = layout;
  if (!renderer::place_presentation_panel(placed, panel->kind()) || placed != layout) panel.reset();
}

// The choice of a map lies over the skirmish's panel, which stays what it is.
bool parent_shown(Runtime& runtime) {
  const PresentationScreens* screens = runtime.presentations.get();
  return screens && screens->panel && runtime.state.screen == Screen::map_selection &&
         screens->panel->kind() == PresentationPanelKind::skirmish;
}

}  // namespace

// menu_placed is needed beside the open menu: the picture may be there while the gadgets of this
// layout didn't fit it.
bool presentation_menu_shown(Runtime& runtime) {
  const PresentationScreens* screens = runtime.presentations.get();
  return screens && screens->menu && screens->menu_placed && runtime.state.screen == Screen::main_menu &&
         !runtime.state.main_menu_overlay && !frame_owned_by_package(runtime);
}

bool presentation_panel_shown(Runtime& runtime) {
  const PresentationScreens* screens = runtime.presentations.get();
  // On screens that have no panel, panel_kind is empty and equals no kind, so the answer is false
  // there.
  return screens && screens->panel && panel_kind(runtime) == screens->panel->kind() && !frame_owned_by_package(runtime);
}

// One archive and one content root still count as the plain game; a second of either doesn't.
bool plays_plain_game(const Options& options) {
  return !options.mod_profile && options.mod_file.empty() && options.mod_dir.empty() && options.archives.size() <= 1 &&
         options.content_roots.size() <= 1;
}

bool shows_presentations(Runtime& runtime) {
  const Options& options = runtime.options;
  return !options.windowless_control && !options.visuals_dir.empty() && plays_plain_game(options) &&
         !frame_owned_by_package(runtime);
}

// An empty reason prints nothing, so callers can hand over whatever the opening left behind.
void tell_presentation_skipped(const char* what, const std::string& why) {
  if (!why.empty()) std::fprintf(stderr, "presentation %s skipped: %s\n", what, why.c_str());
}

void start_presentation_pack(Runtime& runtime) {
  const Options& options = runtime.options;
  // Mods aren't asked about here, unlike in shows_presentations, so the menu's and the loading
  // picture are opened with them too.
  if (options.windowless_control || options.visuals_dir.empty()) return;
  PresentationScreens& screens = runtime.presentations.make();
  const LoadingPhase whole{"presentation.pack.open"};
  // The inner braces keep each phase to the opening it names, while the outer one spans both. Menu
  // and loading picture can fail apart from each other, so the text is cleared between them, or
  // the second message could repeat the first reason.
  std::string problem;
  {
    const LoadingPhase phase{"presentation.menu.open"};
    screens.menu = renderer::PresentationMenu::open(options.visuals_dir, problem);
  }
  if (!screens.menu) tell_presentation_skipped("pack", problem);
  problem.clear();
  {
    const LoadingPhase phase{"presentation.loading.open"};
    screens.loading = renderer::PresentationLoading::open(options.visuals_dir, problem);
  }
  if (!screens.loading) tell_presentation_skipped("loading", problem);
}

void prepare_presentation_menu(Runtime& runtime) {
  PresentationScreens* screens = runtime.presentations.get();
  if (!screens || !screens->menu) return;
  const bool own_menu = runtime.state.screen == Screen::main_menu && !runtime.state.main_menu_overlay;
  // Set on every call, so it turns false as soon as another screen or an overlay is open. The
  // layout is placed directly, without a copy.
  screens->menu_placed = own_menu && renderer::place_presentation_menu(frontend_view(runtime).resources.layout);
  if (own_menu && !screens->menu_placed) tell_presentation_skipped("menu", "unsupported menu controls or layout");
}

void prepare_presentation_panel(Runtime& runtime) {
  PresentationScreens* screens = runtime.presentations.get();
  // Has to come before the reset: while a map is chosen, the skirmish's panel lies below and must
  // stay open.
  if (!screens || parent_shown(runtime)) return;
  screens->panel.reset();
  const auto kind = panel_kind(runtime);
  if (!kind || !shows_presentations(runtime)) return;
  auto& layout = frontend_view(runtime).resources.layout;
  // Tried on a copy, because the real layout may only move once the picture is open too. A layout
  // that doesn't fit is passed over without a message.
  ui::gui_layout::Layout placed = layout;
  if (!renderer::place_presentation_panel(placed, *kind)) return;
  std::string problem;
  screens->panel = renderer::PresentationPanel::open(runtime.options.visuals_dir, *kind, problem);
  if (screens->panel) {
    layout = std::move(placed);
  } else {
    tell_presentation_skipped("panel", problem);
  }
}

// Unlike draw_presentation, this counts the skirmish's panel below the choice of a map. The frame
// belongs to what is open, so ask again after a screen was prepared and don't keep the pointer.
renderer::PresentationFrame* shown_presentation(Runtime& runtime) {
  if (presentation_menu_shown(runtime)) return &runtime.presentations.get()->menu->frame();
  if (presentation_panel_shown(runtime) || parent_shown(runtime)) return &runtime.presentations.get()->panel->frame();
  if (end_presentation_shown(runtime)) return &runtime.endgame.get()->presentation.frame;
  return presentation_campaign_frame(runtime);
}

bool native_frontend_shown(Runtime& runtime) { return shown_presentation(runtime) != nullptr; }

void present_native_frontends_cursor(Runtime& runtime) {
  if (!end_screen_hides_cursor(runtime.endgame.get(), runtime.state)) present_software_cursor(runtime);
}

renderer::OutputSize presentation_output_size(Runtime& runtime) {
  constexpr f64 longest_side = 4096;
  int width = 0, height = 0;
  const bool known = runtime.sdl.renderer && SDL_GetRenderOutputSize(runtime.sdl.renderer, &width, &height);
  // Without a renderer or a usable size, a fixed size stands in, so that drawing can go on.
  if (!known || width <= 0 || height <= 0) width = 1672, height = 941;
  // Only ever makes smaller: 5120 by 2880 gives a scale of 0.8 and so 4096 by 2304. The least
  // sizes below are applied to each side alone, so 500 by 900 becomes 640 by 900 and changes its
  // shape.
  const f64 scale = std::min(1.0, longest_side / std::max(width, height));
  return {static_cast<u32>(std::max(640, trunc_i32(width * scale))),
          static_cast<u32>(std::max(480, trunc_i32(height * scale)))};
}

bool draw_presentation(Runtime& runtime, std::span<const renderer::ButtonPresentation> buttons,
                       std::span<const renderer::ListPresentation> lists) {
  // First of all, since it may close the panel that the next tests ask for.
  drop_outgrown_panel(runtime);
  const bool menu = presentation_menu_shown(runtime);
  if (!menu && !presentation_panel_shown(runtime)) {
    // The end of a campaign is tried before the campaign's other screens, and the first that draws
    // ends the search.
    return draw_end_presentation(runtime, buttons, lists) || draw_presentation_campaign(runtime, buttons);
  }
  FrontendView& view = frontend_view(runtime);
  PresentationScreens& screens = *runtime.presentations.get();
  const renderer::OutputSize output = presentation_output_size(runtime);
  // Only the panel for loading gets a backdrop, as it opens over another screen. It is passed as a
  // pointer to the view's own picture.
  const bool over_another = screens.panel && screens.panel->kind() == PresentationPanelKind::load_game;
  view.frame = menu ? screens.menu->draw(view.resources, buttons, output)
                    : screens.panel->draw({.screen = view.resources,
                                           .buttons = buttons,
                                           .lists = lists,
                                           .scrolls = frontend_scrolls(runtime),
                                           .backdrop = over_another ? &view.backdrop : nullptr},
                                          output);
  return true;
}

}  // namespace zq::app
