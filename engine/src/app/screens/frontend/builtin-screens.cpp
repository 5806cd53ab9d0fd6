/*
 * Fills the screen registry with the game's own screens and binds the steps of the front end's
 * state machine to callbacks. A screen is a descriptor that names its art and the functions run on
 * entering and leaving it. A step is a single action, such as setting up a skirmish or showing
 * another screen. Callbacks reach the runtime through the screen context and ignore their second
 * argument, which is why steps are bound with a null pointer. Idle steps are filled in separately,
 * without replacing a binding that exists.
 */
#include "app/screens/frontend/builtin-screens.h"

#include "app/core/runtime/runtime.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-panels.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/main-menu-screen.h"
#include "app/screens/frontend/options-screens.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/saves/load-screen.h"
#include "ui/frontend/options-panels.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using front::Step;

constexpr const char* interface_palette = "palettes/guipal.pal";
constexpr const char* common_sprites = "anims/commongui.gaf";

FrontendSession& session_of(const ScreenContext& context) { return frontend_session(*context.runtime); }

// The state is a template argument, so each state gets a plain function that fits a ScreenCallback
// and needs no extra data.
template <u8 state>
void enter_state(const ScreenContext& context, void*) {
  session_of(context).state.state = state;
}

void enter_single_player(const ScreenContext& context, void*) {
  session_of(context).state.state = front::at::single_player;
  enter_single_player_panel(*context.runtime);
}

// Shared by the new_campaign and any_mission screens; the screen in the context tells the panel
// which of them is opening.
void enter_new_game(const ScreenContext& context, void*) {
  enter_new_game_panel(*context.runtime, context.screen == Screen::any_mission);
}

template <Screen screen>
void show_screen(const ScreenContext& context, void*) {
  load(*context.runtime, screen);
}

// Binds a step that has nothing to do here, so that it still has a callback.
void ignore(const ScreenContext&, void*) {}

void set_up_skirmish(const ScreenContext& context, void*) {
  FrontendSession& session = session_of(context);
  setup(session.state, session.skirmish, session.preferences, session.skirmish_ui, frontend_hosts(*context.runtime));
}

void reset_slots(const ScreenContext& context, void*) {
  FrontendSession& session = session_of(context);
  front::initialization::reset_player_slots(session.state, session.players, false);
}

// The swap must come before the reset, which discards whatever kept_skirmish holds by then. The
// saved preferences are loaded last, over the settings that the swap leaves.
void load_saved_preferences(const ScreenContext& context, void*) {
  FrontendSession& session = session_of(context);
  swap_kept_skirmish(session);
  session.kept_skirmish.reset();
  load_frontend_preferences(*context.runtime);
}

void save_all_preferences(const ScreenContext& context, void*) { frontend_hosts(*context.runtime).save_preferences(); }

void clear_selection(const ScreenContext& context, void*) {
  frontend_view(*context.runtime).selected_gadget = FrontendView::none;
}

// Passes no picture name, which asks the background loader for its default.
void load_default_palette(const ScreenContext& context, void*) { load_named_background(*context.runtime, nullptr); }

// A new step with work to do needs a row here; register_builtin_screens binds them all in one
// loop.
constexpr struct {
  Step step;
  ScreenCallback callback;
} steps[] = {{Step::set_up_main_menu, show_screen<Screen::main_menu>},
             {Step::set_up_single_player, show_screen<Screen::single_player>},
             {Step::set_up_skirmish, set_up_skirmish},
             {Step::reset_player_slots, reset_slots},
             {Step::load_preferences, load_saved_preferences},
             {Step::save_preferences, save_all_preferences},
             {Step::clear_selection, clear_selection},
             {Step::load_default_palette, load_default_palette},
             {Step::state_changes, ignore},
             {Step::idle, ignore},
             {Step::start_up, ignore},
             {Step::menu, ignore},
             {Step::enter_end_mission, show_screen<Screen::campaign_end>}};

// The file names in which the screens differ. A null background means that no fixed picture is
// named here.
struct Art {
  const char* layout;
  const char* background;
  const char* sprites;
};

// Adds the palette and common sprites that these screens share. It doesn't set leave or
// background_of, so a screen that needs them gets them after this call.
ScreenDesc describe(Screen id, const char* name, const Art& art, ScreenCallback enter) {
  return {.id = id,
          .name = name,
          .layout = art.layout,
          .background = art.background,
          .palette = interface_palette,
          .sprites = art.sprites,
          .shared_sprites = common_sprites,
          .enter = enter};
}

}  // namespace

void register_builtin_screens(ScreenRegistry& registry) {
  // Describes and registers in one go, for screens that need nothing beyond the common fields.
  // Without an enter argument the callback is null.
  const auto add = [&](Screen id, const char* name, const Art& art, ScreenCallback enter = nullptr) {
    screen_register(registry, describe(id, name, art, enter));
  };
  // Registered without describe because it names no art, and describe would also give it the
  // shared palette and sprites. The loading screen below is handled the same way.
  screen_register(registry, {.id = Screen::main_menu, .name = "main_menu", .enter = enter_main_menu});
  add(Screen::single_player, "single_player", {"single.gui", "singlebg", "anims/single.gaf"}, enter_single_player);
  ScreenDesc skirmish = describe(Screen::skirmish, "skirmish", {"skirmish.gui", nullptr, "anims/skirmish.gaf"},
                                 enter_state<front::at::skirmish>);
  screen_register(registry, skirmish);
  screen_register(registry, {.id = Screen::loading, .name = "loading"});
  using ui::frontend::OptionsPanel;
  const auto add_options = [&](Screen id, const char* name, OptionsPanel page) {
    // Art keeps bare pointers, so the panel's names must end in a null character and outlive the
    // temporary Art.
    add(id, name, {options_panel_file(page).data(), options_panel_background(page).data(), common_sprites},
        enter_options_screen);
  };
  add_options(Screen::options, "options", OptionsPanel::tabs);
  add_options(Screen::sound, "sound", OptionsPanel::sound);
  add_options(Screen::visuals, "visuals", OptionsPanel::visuals);
  add_options(Screen::speeds, "speeds", OptionsPanel::speeds);
  add_options(Screen::music, "music", OptionsPanel::music);
  add(Screen::new_campaign, "new_campaign", {"newgame.gui", nullptr, "anims/newgame.gaf"}, enter_new_game);
  add(Screen::any_mission, "any_mission", {"newgame.gui", nullptr, "anims/newgame.gaf"}, enter_new_game);
  ScreenDesc load_game =
      describe(Screen::load_game, "load_game", {"loadgame.gui", "dloadgame2", common_sprites}, enter_load_game);
  // Set before the registration, so that the descriptor handed over is complete.
  load_game.leave = leave_load_game;
  screen_register(registry, load_game);
  ScreenDesc campaign_end =
      describe(Screen::campaign_end, "campaign_end", {"endmsn.gui", nullptr, "anims/endmsn.gaf"}, enter_campaign_end);
  // The descriptor names no fixed background, and this callback supplies one instead. The briefing
  // below does the same.
  campaign_end.background_of = campaign_end_background;
  campaign_end.leave = leave_campaign_end;
  screen_register(registry, campaign_end);
  // Has no callback on entry and borrows the sprites of the skirmish screen.
  add(Screen::map_selection, "map_selection", {"selmap.gui", nullptr, "anims/skirmish.gaf"});
  ScreenDesc briefing =
      describe(Screen::briefing, "briefing", {"msnbrief.gui", nullptr, common_sprites}, enter_briefing);
  briefing.background_of = briefing_background;
  screen_register(registry, briefing);
  for (const auto& [step, callback] : steps) step_register(registry, step, callback, nullptr);
}

// Call this after other code has bound its steps: a step that is already bound keeps its callback,
// and only the free ones get the empty one. None of these three is in the table above.
void register_idle_steps(ScreenRegistry& registry) {
  for (const Step step : {Step::before_dispatch, Step::leave_menu, Step::main_menu_shown}) {
    if (!step_find(registry, step)) step_register(registry, step, ignore, nullptr);
  }
}

}  // namespace zq::app
