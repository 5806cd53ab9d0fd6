// Front-end session: what the menus know beyond the open screen: settings, the chosen map, lists of maps.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "ui/frontend-state/map-selection.h"
#include "ui/frontend-state/player-storage.h"
#include "ui/frontend-state/skirmish-ui.h"
#include "ui/frontend/resource-cache.h"
#include "ui/screens/screen.h"

namespace zq::app {

class MovieWatcher;
class Runtime;

struct SkirmishSetUp {
  ui::frontend_state::game_entry::SkirmishSettings settings;
  ui::frontend_state::initialization::Rules rules;
  i32 location = 1;  // as in the preferences
};

struct FrontendSession {
  ui::frontend_state::State state;
  ui::frontend_state::StateHandler handler;

  ui::frontend_state::initialization::Preferences preferences;
  ui::frontend_state::game_entry::SkirmishSettings skirmish;
  std::optional<SkirmishSetUp> kept_skirmish;  // the player's own, while another game has put its own in their place
  ui::frontend_state::skirmish_ui::UiState skirmish_ui;
  ui::frontend_state::map_selection::ModalState map_modal;
  ui::frontend_state::initialization::PlayerStorage players;

  // Maps that several players can play. The selected one's description is in `SelectedMap`.
  std::vector<std::string> skirmish_maps;
  i32 map_index = 0;
  ui::frontend_state::initialization::MapListState map_list;
  std::map<ui::frontend_state::initialization::MapListHandle, i32> map_list_selectors;
  u64 last_map_list = 0;

  // The map selection's list, and as it is shown.
  std::vector<std::string> modal_maps, modal_rows;
  i16 modal_row = 0;
  std::string parent_map_name;

  i32 new_game_kind = 0;
  u64 last_document = 0;

  ui::frontend::ResourceCache background_cache;
  ui::frontend::CurrentBackground background;

  // Values that preferences hand over and ask back.
  bool placed_sounds = false;  // sounds of a match come from where they happen
  u32 mixing_buffers = 0, cd_volume = 0;
  std::string nickname_override, game_name_override;

  MovieWatcher* movie_watcher = nullptr;
  bool novelty_voice = false;  // units sing, until the program ends
};

FrontendSession& frontend_session(Runtime&);

// Once, before another game's set-up takes the place of the player's own.
void keep_player_skirmish_settings(FrontendSession&);
// Puts what was kept in its place, and what was there aside. Twice to save the one while the other is played.
void swap_kept_skirmish(FrontendSession& session);

}  // namespace zq::app
