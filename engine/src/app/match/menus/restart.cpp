// Restart: the same mission or skirmish once more, perhaps at another difficulty.
#include <cstdio>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/match/menus/match-menus.h"
#include "app/match/view/match-entry.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/settings/next-game.h"
#include "present/text/game-text.h"
#include "sim/match-runtime/match.h"
#include "ui/campaign/campaign-setup.h"
#include "ui/dialogs/dialog-kinds.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
using dialogs::Dialog;

// On two lines at most.
void show_mission_name(Dialog& dialog, const std::string& name) {
  const i32 field = dialog_find(dialog, "MISSIONNAME");
  if (field < 0) return;
  // Wrapped to the width of the first field, which thus decides for both lines.
  auto lines = dialog_wrap(dialog, name, dialog.resources.layout[static_cast<std::size_t>(field)].common.width);
  std::erase(lines, "");
  // Empty lines are gone by now, so they take neither place. A longer name loses its third line
  // and beyond; a short one is filled up with an empty second line, which clears that field.
  lines.resize(2);
  const char* const fields[] = {"MISSIONNAME", "MISSIONNAME1"};
  for (std::size_t i = 0; i < lines.size(); ++i) {
    if (dialog_find(dialog, fields[i]) >= 0) set_dialog_text(dialog, fields[i], lines[i]);
  }
}

// Points into the dialog's own `stages`, so it is good only until that vector changes. Null when
// the dialog has no such button.
u8* difficulty_stage(Dialog& dialog) {
  const i32 button = dialog_find(dialog, "Difficulty");
  return button < 0 ? nullptr : &dialog.stages[static_cast<std::size_t>(button)];
}

// The callbacks capture nothing and reach the dialog through `user`, so the host must not be used
// after the dialog is gone.
ui::campaign::FrontendHost difficulty_host(Dialog& dialog) {
  ui::campaign::FrontendHost host;
  host.user = &dialog;
  host.stage = [](void* user, const char*, u8 stage) {
    if (u8* shown = difficulty_stage(*static_cast<Dialog*>(user))) *shown = stage;
  };
  host.select_group = [](void* user, const char* button) { choose_dialog_button(*static_cast<Dialog*>(user), button); };
  return host;
}

void restart_campaign_mission(Runtime& runtime, i32 mission) {
  // The mission is bound only if the file could be read again. After a failure of either step the
  // status text becomes the exception's message, which `restart_match` shows.
  if (!reload_campaign_file(runtime) || !bind_campaign_mission(runtime, mission)) {
    throw std::runtime_error(runtime.state.status_text);
  }
  resume_campaign_mission(runtime, {});
}

void restart_skirmish(Runtime& runtime, const std::string& map, u16 unit_limit) {
  if (!select_map(runtime, map)) throw std::runtime_error("the skirmish map '" + map + "' is not available");
  start_skirmish(runtime, unit_limit);
  enter_match_view(runtime);
}

}  // namespace

void open_restart_dialog(Runtime& runtime) {
  Dialog* dialog = open_menu_level(runtime, MatchMenuLevel::restart, "RESTART.GUI", false, "bitmaps/drestart.pcx");
  if (!dialog) return;
  const bool mission = campaign_state(runtime).session_active;
  show_mission_name(*dialog,
                    mission ? bound_mission_title(runtime) : present::file_name_text(selected_map(runtime).name));
  // The same list of names goes to the buttons and to `show_difficulty`, which sets the dialog to
  // the stored preference through the host.
  ui::campaign::name_difficulties(dialog->resources.layout, frontend_hosts(runtime).difficulty_names());
  const auto host = difficulty_host(*dialog);
  show_difficulty(frontend_session(runtime).preferences.difficulty, &host, frontend_hosts(runtime).difficulty_names());
}

void ingame_on_restart_click(Runtime& runtime, std::string_view button) {
  dialogs::dialog_play_sound("Options");
  // Showing the pause menu anew also closes this panel.
  if (button == "CANCEL") return show_match_pause_menu(runtime);
  if (button != "RESTART" || multiplayer_session(runtime)) return;
  // Stored before `restart_match`, so that the new match starts with the difficulty chosen here.
  // Without the button the old preference stays.
  if (const u8* stage = difficulty_stage(*dialogs::dialog_top())) {
    frontend_session(runtime).preferences.difficulty = *stage;
  }
  restart_match(runtime);
}

void restart_match(Runtime& runtime) {
  const CampaignState& campaign = campaign_state(runtime);
  const bool on_mission = campaign.session_active;
  // What the new match needs is copied out before `leave_match`. `campaign` is only a reference,
  // so reading it afterwards would give whatever leaving has made of it.
  const i32 mission = campaign.campaign.mission_index;
  const std::string map = selected_map(runtime).name;
  const u16 unit_limit = restart_unit_limit(runtime);
  close_match_menu_panels(runtime);
  leave_match(runtime);
  try {
    // Both ways report failure by throwing. By then the old match has been left, so there is
    // nothing to return to and the handler goes to the main menu.
    on_mission ? restart_campaign_mission(runtime, mission) : restart_skirmish(runtime, map, unit_limit);
  } catch (const std::exception& error) {
    const std::string text = std::string{"Restart failed: "} + error.what();
    std::fprintf(stderr, "%s\n", text.c_str());
    // The failure may have come after a new match was made, and it must not live on behind the
    // main menu.
    if (runtime.match) teardown_match(runtime);
    load(runtime, Screen::main_menu);
    constexpr i32 message_width = 320;
    // Shown after the main menu is loaded, so that the message belongs to the new screen.
    show_frontend_message(runtime, text, message_width);
    runtime.state.status_text = text;
  }
}

}  // namespace zq::app
