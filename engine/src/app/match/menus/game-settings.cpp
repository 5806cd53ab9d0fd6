// The sheet that tells how the running match is played.
#include "app/core/runtime/runtime.h"
#include "app/match/menus/match-menus.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "present/text/game-text.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/scenario/player-setups.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/frontend/game-settings-sheet.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::app {

namespace dialogs = ui::frontend_dialogs;

// Builds what the sheet shows from the running world, so it needs a match: runtime.match is
// dereferenced at once. The rules come from the world, while start locations are first taken from
// the player's skirmish preference and replaced below for network matches and replays. Metal and
// energy depend on the kind of match and are filled in afterwards.
ui::frontend::GameSettingsView game_settings_view(Runtime& runtime) {
  const World& world = runtime.match->world;
  const FrontendSession& session = frontend_session(runtime);
  ui::frontend::GameSettingsView view{
      .network = multiplayer_session(runtime) || match_is_replay(runtime),
      .commander_death = world.commander_rule,
      .start_locations = session.preferences.skirmish_location,
      .unmapped = (world.sight_rules & sight_flag::mapping) != 0,
      .line_of_sight = (world.sight_rules & sight_flag::line_of_sight) != 0,
      .true_line_of_sight = (world.sight_rules & sight_flag::altitude) != 0,
      .difficulty = world.ai_difficulty,
      .difficulty_names = frontend_hosts(runtime).difficulty_names(),
      .map_name = present::file_name_text(selected_map(runtime).name),
      .max_units = world.units_per_player,
  };
  if (!view.network) {
    // A local player without a seat in the skirmish leaves metal and energy as the view starts
    // them.
    if (world.local_player < session.skirmish.slots.size()) {
      const auto& seat = session.skirmish.slots[world.local_player];
      view.metal = seat.metal;
      view.energy = seat.energy;
    }
    return view;
  }
  // The player's own skirmish preference says nothing about a match set up by a host, so it is
  // cleared, and stays 0 when no player's setup carries the host flag.
  view.start_locations = 0;
  for (const Player& player : world.players) {
    const PlayerSetupInfo* setup = sim::scenario::setup_of(world, player);
    if (!setup || !(setup->flags & setup_flag::host)) continue;
    view.start_locations = (setup->options & setup_option::fixed_starts) != 0;
    view.cheats_allowed = (setup->options & setup_option::cheats) != 0;
    view.watching_allowed = (setup->options & setup_option::watchers_allowed) != 0;
    // The setup counts in hundreds: 10 becomes 1000.
    view.metal = setup->metal * 100;
    view.energy = setup->energy * 100;
    // The first host found decides.
    break;
  }
  return view;
}

void open_game_settings_sheet(Runtime& runtime) {
  // Guards game_settings_view, which reads the match without checking.
  if (!runtime.match) return;
  dialogs::Dialog* sheet =
      open_menu_level(runtime, MatchMenuLevel::game_settings, "GAMEOPTIONS.GUI", true, "bitmaps/gamesettings.pcx");
  // open_menu_level keeps the earlier panel when this one fails, so nothing needs undoing here.
  if (!sheet) return;
  const auto view = game_settings_view(runtime);
  for (const auto& line : ui::frontend::ingame_build_game_settings(view)) {
    dialog_add_label(*sheet, dialogs::dialog_translate(line.text), line.x, line.y, line.width,
                     ui::gui_layout::attrib::centre);
  }
}

void ingame_on_game_settings_click(Runtime& runtime, std::string_view button) {
  if (button != "OK") return;
  dialogs::dialog_play_sound("Options");
  show_match_pause_menu(runtime);
}

}  // namespace zq::app
