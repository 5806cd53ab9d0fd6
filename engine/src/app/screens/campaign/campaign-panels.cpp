/*
 * Leads the player from the single player menu to a mission's briefing. Entering a panel builds a
 * table of callbacks and a setup from the current preferences, and hands both to the panel code in
 * ui/campaign, which reaches the widgets through those callbacks. Side, difficulty and mission
 * flags live in the session's preferences, and a choice made here is put there first, then written
 * and flushed. A change of side also finds the campaigns anew, since the lists depend on it.
 * Starting clears the mission results before the briefing is shown.
 */
#include "app/screens/campaign/campaign-panels.h"

#include "app/core/runtime/runtime.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-campaigns.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/saves/save-dialogs.h"
#include "app/sound/sounds.h"
#include "assets/store/asset-store.h"
#include "data/data-layout.h"
#include "data/languages.h"
#include "ui/campaign/campaign-setup.h"

namespace zq::app {
namespace {

using ui::campaign::CampaignSetup;
using ui::campaign::FrontendHost;

// The cast holds because single_player_host puts the Runtime in host.user, which the callbacks get
// back as their first argument.
Runtime& of(void* user) { return *static_cast<Runtime*>(user); }

// The gadget, if it is of that kind.
ui::gui_layout::Gadget* widget_of_kind(void* user, const char* name, u8 kind) {
  auto* gadget = widget(of(user), name);
  return gadget && gadget->common.id == kind ? gadget : nullptr;
}

// A size of zero counts as absent, so an empty file hides the panel just as a missing one does.
bool offers(const Runtime& runtime, const char* panel) {
  return runtime.assets.file_size(data::defs::gui_path(panel)) != 0;
}

// The callbacks capture nothing and find the program through user, so the host mustn't outlive the
// Runtime. A gadget that the present layout lacks is skipped, which lets one table serve layouts
// with different widgets.
FrontendHost single_player_host(Runtime& runtime) {
  FrontendHost host;
  host.user = &runtime;
  host.translate = data::languages::installed_translation;
  host.cursor = [](void* user, i32 number) { select_game_cursor(of(user), number); };
  host.set_hotkey = [](void* user, const char* gadget, char key) {
    if (auto* button = button_widget(of(user), gadget)) button->quickkey = static_cast<u8>(key);
  };
  host.control_value = [](void* user, const char* gadget, i32 value) {
    if (auto* found = widget(of(user), gadget)) found->common.active = value != 0;
  };
  host.store_any_mission = [](void* user, bool unlocked) { store_all_missions(of(user), unlocked); };
  return host;
}

// Adds to the single player table what the campaign screens need besides: background, lists,
// stages and positions. Position and height are changed only when the gadget's kind matches as
// well as its name.
FrontendHost new_campaign_host(Runtime& runtime) {
  FrontendHost host = single_player_host(runtime);
  host.background = [](void* user, const char* picture) { load_named_background(of(user), picture); };
  host.select_group = [](void* user, const char* button) { set_button_status(of(user), button, 1); };
  host.stage = [](void* user, const char* gadget, u8 stage) { set_button_stage(of(user), gadget, stage); };
  host.focus_list = [](void* user, const char* gadget) { frontend_view(of(user)).focused_list = gadget; };
  host.control_y = [](void* user, const char* gadget, u8 kind, i16 y) {
    if (auto* found = widget_of_kind(user, gadget, kind)) found->common.ypos = y;
  };
  host.control_height = [](void* user, const char* gadget, u8 kind, i16 height) {
    if (auto* found = widget_of_kind(user, gadget, kind)) found->common.height = height;
  };
  return host;
}

// Side, difficulty and flags are copied, so a preference changed later isn't seen by a setup made
// before. The file is not copied: it points to the campaign in the shared state.
CampaignSetup make_setup(Runtime& runtime) {
  const auto& preferences = frontend_session(runtime).preferences;
  CampaignSetup setup;
  setup.side = preferences.side;
  setup.difficulty = static_cast<u32>(preferences.difficulty);
  setup.mission_flags = static_cast<u16>(preferences.mission_flags);
  setup.env = campaign_env(runtime);
  setup.file = &campaign_state(runtime).campaign;
  return setup;
}

// The side must be in the preferences before discover_campaigns runs, because that reads it from
// there to pick the names. Both spellings of the button are set, as activate_campaign_gadget
// accepts both too.
void choose_side(Runtime& runtime, i32 side) {
  set_button_status(runtime, data::defs::side_name(static_cast<std::size_t>(side)), 1);
  set_button_status(runtime, side ? "Side1" : "Side0", 1);
  frontend_session(runtime).preferences.side = side;
  write_preference_number(runtime, general_preferences, "side", static_cast<u32>(side));
  flush_preferences(runtime);
  discover_campaigns(runtime);
}

}  // namespace

bool offers_any_mission(const Runtime& runtime) {
  return offers(runtime, "newgame.gui") && runtime.assets.file_size("bitmaps/playanygame4.pcx") != 0;
}

void store_all_missions(Runtime& runtime, bool unlocked) {
  auto& preferences = frontend_session(runtime).preferences;
  // Replaces the lowest bit and keeps the others: flags of 6 become 7 when unlocked, and 7 goes
  // back to 6 when locked.
  preferences.mission_flags = (preferences.mission_flags & ~1u) | unlocked;
  write_all_missions(preferences, frontend_hosts(runtime));
  flush_preferences(runtime);
}

// The greying and the hiding come after single_player_enter, so that what it sets through the host
// can't undo them.
void enter_single_player_panel(Runtime& runtime) {
  const FrontendHost host = single_player_host(runtime);
  single_player_enter(make_setup(runtime), &host, data::languages::installed_word());
  frontend_view(runtime).typed_keys = TypedKeys::single_player_code;
  if (!offers_saved_games(runtime.assets)) grey_button(runtime, "LoadGame");
  auto* any_mission = widget(runtime, "AnyMsn");
  if (any_mission && !offers_any_mission(runtime)) any_mission->common.active = 0;
}

void check_single_player_code(Runtime& runtime) {
  if (!offers_any_mission(runtime)) return;
  const auto& typed = frontend_view(runtime).typed;
  const std::string_view all{reinterpret_cast<const char*>(typed.data()), typed.size()};
  const FrontendHost host = single_player_host(runtime);
  CampaignSetup setup = make_setup(runtime);
  // Passes the last seven characters, so earlier typing doesn't matter: of ten bytes, those from
  // index 3 on. The buffer has to hold at least seven, or the start would wrap below zero.
  check_cheat_code(setup, &host, all.substr(all.size() - 7));
}

void enter_new_game_panel(Runtime& runtime, bool any_mission) {
  i32& side = frontend_session(runtime).preferences.side;
  const bool arm = side_has_campaign(campaign_state(runtime), runtime.assets, 0),
             core = side_has_campaign(campaign_state(runtime), runtime.assets, 1);
  // Switches sides when the chosen one has no campaign and the other has. With side 1, no core
  // campaign and an arm campaign, side becomes 0; with neither it stays. It is a reference into
  // the preferences, so this must come before make_setup copies it. The switch isn't written to
  // the stored preferences here.
  if (!(side ? core : arm) && (side ? arm : core)) side = !side;

  const FrontendHost host = new_campaign_host(runtime);
  CampaignSetup setup = make_setup(runtime);
  new_game_enter(setup, &host, any_mission);
  // Read after new_game_enter, which is given the setup. With fixed campaigns the side's usual one
  // is selected, otherwise the first row.
  discover_campaigns(runtime, !setup.fixed_campaigns);
  // Greys the buttons of a side without campaigns, under both spellings, once the panel has been
  // set up.
  for (const std::size_t without : {0, 1}) {
    if (without ? core : arm) continue;
    grey_button(runtime, without ? "Side1" : "Side0");
    grey_button(runtime, data::defs::side_name(without));
  }
  if (!any_mission && setup.fixed_campaigns) prepare_presentation_campaign(runtime);
}

void show_chosen_difficulty(Runtime& runtime) {
  const FrontendHost host = new_campaign_host(runtime);
  show_difficulty(frontend_session(runtime).preferences.difficulty, &host, frontend_hosts(runtime).difficulty_names());
}

void step_difficulty(Runtime& runtime) {
  i32& difficulty = frontend_session(runtime).preferences.difficulty;
  // Goes round three levels: 0, 1, 2, then 0 again.
  difficulty = (difficulty + 1) % 3;
  write_preference_number(runtime, general_preferences, "Difficulty", static_cast<u32>(difficulty));
  flush_preferences(runtime);
  set_button_stage(runtime, "Difficulty", difficulty);
}

// A change of side or difficulty falls through to the redraw at the end, as does a name that isn't
// handled here. The way back and the start return at once instead.
void activate_campaign_gadget(Runtime& runtime) {
  const std::string name = frontend_hosts(runtime).selected_widget_name({});
  frontend_view(runtime).focused_list = name;  // the arrows leave the lists alone until one is pressed again
  if (name == "Side0" || name == data::defs::side_name(0)) {
    choose_side(runtime, 0);
  } else if (name == "Side1" || name == data::defs::side_name(1)) {
    choose_side(runtime, 1);
  } else if (name == "Difficulty") {
    step_difficulty(runtime);
  } else if (name == "PrevMenu" || name == "PREVMENU") {
    return load(runtime, Screen::single_player);
  } else if (name == "Start") {
    return start_campaign_setup(runtime);
  }
  rebuild_surface(runtime);
}

void start_campaign_setup(Runtime& runtime) {
  play_interface_sound(runtime, "BigButton");
  front::game_entry::reset_mission_results(frontend_session(runtime).state);
  // Loading the missions again sets the selected row to 0, so a new campaign starts with its first
  // listed mission. From another screen the player's row is kept.
  if (runtime.state.screen == Screen::new_campaign) {
    load_campaign_missions(runtime, campaign_state(runtime).selected_campaign);
  }
  show_mission_briefing(runtime);
}

}  // namespace zq::app
