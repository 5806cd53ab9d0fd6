/*
 * Takes the program from one screen to the next and drives the passes of the front end's states.
 * load() lets the old screen leave, drops what was noted about its gadgets, loads the new art,
 * lets the new screen enter, then settles scroll bars, focus and output before the picture is
 * composed. The order matters because several steps read the current screen from the run state,
 * which changes midway: those for the old screen come before that, those for the new one after.
 */
#include "app/screens/frontend/screen-loading.h"

#include <string>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/render.h"
#include "app/match/console/match-options.h"
#include "app/match/match-clock.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "data/data-layout.h"
#include "ui/campaign/campaign-setup.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

std::string text(const char* value) { return value ? value : ""; }

std::string layout_path(const std::string& name) {
  // Any slash or backslash marks the name as a path already; only a bare name goes through
  // gui_path().
  return name.find_first_of("/\\") == name.npos ? data::defs::gui_path(name) : name;
}

// Their lists are filled while they are entered, so their scroll bars come later.
bool bound_after_set_up(Screen screen) { return screen == Screen::new_campaign || screen == Screen::any_mission; }

void leave_screen(Runtime& runtime) {
  // Looks the old screen up by the run state, so it must run before load() stores the new one.
  const ScreenDesc* old = screen_find(runtime.screens, runtime.state.screen);
  if (old && old->leave) old->leave(screen_context(runtime), old->user);
}

// Runs before the new art is loaded, so that nothing noted for the old layout is applied to
// gadgets of the new one.
void forget_gadgets(FrontendView& view) {
  view.frames_of.clear();
  view.stages_of.clear();
  view.images_of.clear();
  view.hovered_gadget.reset();
  view.selected_gadget = FrontendView::none;
  view.typed_keys = TypedKeys::ignored;
  view.bound_gadgets = 0;
  view.focused_list.clear();
}

void load_art(Runtime& runtime, const ScreenDesc& screen) {
  // A screen's own function takes precedence over its fixed name, and may return null for no
  // background. load_screen() gets an empty name because the background is loaded separately at
  // the end.
  const char* background =
      screen.background_of ? screen.background_of(screen_context(runtime), screen.user) : screen.background;
  const std::string layout = layout_path(screen.layout);
  frontend_view(runtime).resources =
      ui::frontend_renderer::load_screen(runtime.assets, {.layout = layout,
                                                          .background = "",
                                                          .palette = text(screen.palette),
                                                          .sprites = text(screen.sprites),
                                                          .shared_sprites = text(screen.shared_sprites)});
  // The run state already names the new screen here. For the two screens left out, load() does the
  // binding after they are entered.
  if (!bound_after_set_up(runtime.state.screen)) bind_frontend_scrolls(runtime, layout, text(screen.sprites));
  ui::campaign::name_difficulties(frontend_view(runtime).resources.layout, frontend_hosts(runtime).difficulty_names());
  if (background) load_named_background(runtime, background);
}

}  // namespace

void load(Runtime& runtime, Screen screen) {
  // Must come before the old screen leaves, while its picture is still there. Loading the same
  // panel again keeps nothing, or the panel would end up below itself.
  if (screen == Screen::load_game && runtime.state.screen != screen) keep_picture_below_panel(runtime);
  if (runtime.state.screen == Screen::match && runtime.match) take_match_options(runtime);
  leave_screen(runtime);
  runtime.state.screen = screen;
  FrontendView& view = frontend_view(runtime);
  forget_gadgets(view);

  const ScreenDesc* found = screen_find(runtime.screens, screen);
  // A screen that is not registered borrows the description of the map selection, which therefore
  // has to be registered. The run state still keeps the screen that was asked for.
  const ScreenDesc description = found ? *found : *screen_find(runtime.screens, Screen::map_selection);
  if (description.layout) load_art(runtime, description);
  if (description.enter) description.enter(screen_context(runtime), description.user);
  prepare_presentation_menu(runtime);
  prepare_presentation_panel(runtime);
  if (description.layout && bound_after_set_up(screen)) {
    bind_frontend_scrolls(runtime, layout_path(description.layout), text(description.sprites));
    fill_campaign_lists(runtime);
  }
  const auto first = ui::gui_input::FocusDirection::next;
  // A briefing outside a match starts without focus; elsewhere the search begins at none and goes
  // forward, which gives the first gadget that can take it.
  const bool reads_first = screen == Screen::briefing && !campaign_state(runtime).briefing.in_match;
  view.focus_index =
      reads_first ? FrontendView::none : frontend_panel_focus(view.resources.layout, FrontendView::none, first);
  switch_output_mode(runtime);
  // Last, since the layout, lists and focus it may show are settled only now.
  rebuild_surface(runtime);
}

void leave_battle_room(Runtime& runtime) {
  // Without a network session this does nothing, and the current screen stays.
  if (current_extension_state(runtime) & network_session) load(runtime, Screen::main_menu);
}

void run_frontend_states(Runtime& runtime) {
  FrontendSession& session = frontend_session(runtime);
  // Comes first, so that what this step changes in the session already counts in the dispatch
  // below.
  run_frontend_step(runtime, ui::frontend_state::Step::before_dispatch);
  dispatch(session.state, frontend_hosts(runtime), session.handler);
}

FrontendHosts& frontend_hosts(Runtime& runtime) { return runtime.frontend_hosts.make(runtime); }

}  // namespace zq::app
