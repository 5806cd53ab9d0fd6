/*
 * Keeps the list of saved games, describes one of them for the labels, and carries out the clicks
 * of both the load screen and the load dialog. find_saved_games replaces the list in the save_load
 * state, and offered_game gives pointers into it, which hold only until the list changes. A click
 * to load goes through load_game_or_tell, which shows the reason when it fails.
 */
#include "app/screens/saves/offered-games.h"

#include "app/core/runtime/runtime.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/setup/seats/side-table.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/mods/start-gaps.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-load-state.h"
#include "app/sound/sounds.h"
#include "present/text/game-text.h"

namespace zq::app {

using ui::frontend::SavedGame;

constexpr i32 notice_width = 320;

const std::vector<SavedGame>& find_saved_games(Runtime& runtime) {
  return runtime.save_load.make().games = ui::frontend::savegame_build_list(save_roots(runtime));
}

const SavedGame* offered_game(Runtime& runtime, i64 row) {
  const auto& games = runtime.save_load.make().games;
  // The row is signed because callers pass -1 when nothing is selected.
  return row >= 0 && row < std::ssize(games) ? &games[static_cast<std::size_t>(row)] : nullptr;
}

std::vector<std::pair<const char*, std::string>> saved_game_texts(Runtime& runtime, const SavedGame* game) {
  // Without a game an empty one stands in, so the same labels are returned either way and old
  // texts get overwritten.
  const SavedGame none, &shown = game ? *game : none;
  const std::vector<std::string> sides = saved_game_side_names(runtime);
  // The cast turns a negative side into a huge number, so the one comparison below covers both
  // ends of the table.
  const auto side = static_cast<std::size_t>(shown.side);
  std::vector<std::pair<const char*, std::string>> texts{
      {"GAMETYPE", translate_ui(saved_game_kind_text(shown))},
      {"CAMPAIGN", translate_ui(shown.campaign)},
      {"MISSION", present::file_name_text(shown.mission)},
      {"TIME", ui::frontend::savegame_format_time(shown.time)},
      {"SIDE", side < sides.size() ? sides[side] : ""},
      {"DIFF", translate_ui(saved_game_difficulty_text(shown, frontend_hosts(runtime).difficulty_names()))}};
  if (game) return texts;
  for (auto& [label, text] : texts) text.clear();
  return texts;
}

std::vector<std::pair<const char*, bool>> saved_game_gadgets(const SavedGame* game) {
  const bool campaign = game && !game->campaign.empty();
  const bool map = game && !game->radar.pixels.empty();
  return {{"CAMPTEXT", campaign}, {"CAMPAIGN", campaign}, {"RADAR", map}};
}

static void load_offered_game(Runtime& runtime, const SavedGame* game) {
  if (!game) return show_frontend_message(runtime, "Invalid savegame file", notice_width);
  play_interface_sound(runtime, "SMLBUTTON");
  load_game_or_tell(runtime, game->file.path);
}

void load_game_or_tell(Runtime& runtime, const std::filesystem::path& file) {
  if (refuse_incomplete_mod_start(runtime, false) || load_saved_game(runtime, file)) return;
  // Copied, because loading a screen may set another status text before the message is shown.
  const std::string why = runtime.state.status_text;
  // Loading can fail after the running match was given up. The match screen then has nothing to
  // show, so the player goes to the single player screen first.
  if (!runtime.match && runtime.state.screen == Screen::match) load(runtime, Screen::single_player);
  show_frontend_message(runtime, why, notice_width);
}

bool tell_nothing_listed(Runtime& runtime, const std::string& gadget) {
  const bool loads = gadget == "LOAD" || gadget == "LOADGAME";
  // CANCEL is let through, so the panel can be left even when listing failed.
  if (runtime.save_load.make().listed || (!loads && gadget != "DELETE")) return false;
  runtime.state.status_text = loads ? "No saved games in the preferences directory yet." : "No saved games to delete.";
  show_frontend_message(runtime, runtime.state.status_text, notice_width);
  return true;
}

bool savegame_on_load_click(Runtime& runtime, const std::string& gadget, i64 row) {
  if (tell_nothing_listed(runtime, gadget)) return false;
  const bool loads = gadget == "LOAD" || gadget == "GAMES";  // a double click on the list
  if (loads) load_offered_game(runtime, offered_game(runtime, row));
  // A load returns false too, whether it worked or not: true is kept for leaving the panel by
  // CANCEL.
  if (gadget != "CANCEL") return false;
  play_interface_sound(runtime, "Previous");
  return true;
}

}  // namespace zq::app
