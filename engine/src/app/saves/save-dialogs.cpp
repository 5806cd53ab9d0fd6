/*
 * Runs the dialogs that load, save and delete games. Both are built from the same loadgame.gui,
 * with the gadgets that don't apply hidden. fill_list reads the saved games into the runtime's
 * save_load state, where row n of the list stands for games[n], and choosing a row makes
 * describe_game refresh the labels, radar picture and name box. Presses arrive as gadget names at
 * the handler given to `open`. Pointers to a game hold only until the next fill_list, and a save
 * dialog must be closed through close_save_dialog so that text input stops with it.
 */
#include "app/saves/save-dialogs.h"

#include <ctime>
#include <string>

#include "app/frontend/frontend-hosts.h"
#include "app/frontend/frontend-services.h"
#include "app/frontend/screen-loading.h"
#include "app/frontend/screen-registry.h"
#include "app/input/text-input.h"
#include "app/runtime/runtime.h"
#include "app/saves/load-match.h"
#include "app/saves/save-load-state.h"
#include "app/saves/save-match.h"
#include "app/user-folder/player-folder.h"
#include "assets/store/asset-store.h"
#include "data/data-layout.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/panel-focus.h"
#include "ui/gadgets/panel-scrolling.h"

namespace zq::app {
namespace {

using ui::frontend::SavedGame;
using ui::frontend_dialogs::Dialog;
using ui::frontend_dialogs::dialog_play_sound;
using ui::frontend_dialogs::dialog_pop;
using ui::gui_input::GadgetPanel;
namespace flag = ui::frontend_dialogs::flag;

constexpr char list[] = "GAMES", name_box[] = "GAMENAME";
constexpr i32 message_width = 320;

// Null when no dialog is on top or the top one has no live panel yet, so handlers must test it.
GadgetPanel* live_panel() {
  const Dialog* dialog = ui::frontend_dialogs::dialog_top();
  return dialog && dialog->live ? &dialog->live->panel : nullptr;
}

// Points into save_load's list and is invalid once fill_list replaces that. Null when the list
// gadget is missing, nothing is selected (-1) or the row lies past the end.
const SavedGame* chosen_game(Runtime& runtime, GadgetPanel& panel) {
  const auto& games = runtime.save_load.make().games;
  const auto* record = ui::gui_layout::find_gadget_record(panel.owner->records, list);
  const i32 row = record ? record->list.selected : -1;
  return row >= 0 && row < static_cast<i32>(games.size()) ? &games[static_cast<std::size_t>(row)] : nullptr;
}

std::string side_text(const SavedGame& game) {
  // Only 0 and 1 have a name here; any other value gives an empty text instead of an index out of
  // range.
  return game.side == 0 || game.side == 1 ? std::string{data::defs::side_name(static_cast<std::size_t>(game.side))}
                                          : "";
}

void show_radar(Runtime& runtime, GadgetPanel& panel, const SavedGame* game) {
  auto* record = ui::gui_layout::find_gadget_record(panel.owner->records, "RADAR");
  if (!record) return;
  // Kept in the save_load state because the gadget record holds its address after this function
  // returns; a local sprite would leave that pointer dangling.
  Sprite& picture = runtime.save_load.make().radar;
  picture = {};
  const bool kept = game && !game->radar.pixels.empty();
  if (kept) {
    picture.width = game->radar.width;
    picture.height = game->radar.height;
    // Borrowed from the game and not copied, so the game must stay in the list for as long as the
    // gadget shows the picture.
    picture.pixels = const_cast<u8*>(game->radar.pixels.data());  // which is only drawn
  }
  record->hot_surface.sprite = kept ? &picture : nullptr;
  set_gadget_active_by_name(panel, "RADAR", kept);
}

void describe_game(Runtime& runtime, GadgetPanel& panel) {
  const SavedGame* game = chosen_game(runtime, panel);
  const bool campaign = game && !game->campaign.empty();
  const auto show = [&](const char* label, const std::string& text) {
    // Blanks the label when no game is chosen; the formatted texts of an empty game, such as its
    // time, need not be empty.
    set_gadget_text_by_name(panel, label, game ? text : "", 0);
  };
  // An empty game stands in when none is chosen, so the lines below can read its fields without
  // testing for null each time.
  const SavedGame none, &shown = game ? *game : none;
  show("GAMETYPE", saved_game_kind_text(shown));
  show("CAMPAIGN", shown.campaign);
  show("MISSION", shown.mission);
  show("TIME", ui::frontend::savegame_format_time(shown.time));
  show("SIDE", side_text(shown));
  show("DIFF", saved_game_difficulty_text(shown, frontend_hosts(runtime).difficulty_names()));
  for (const char* label : {"CAMPTEXT", "CAMPAIGN"}) set_gadget_active_by_name(panel, label, campaign);
  show_radar(runtime, panel, game);
  const i32 box = ui::gui_layout::find_gadget(panel.owner->records, name_box);
  // A title that wouldn't be allowed as a file name leaves the box empty, so the player isn't
  // offered a name that save_typed would refuse.
  if (box >= 0) set_text_box_text(panel, box, ui::frontend::file_title_allowed(shown.title) ? shown.title : "");
}

void fill_list(Runtime& runtime, GadgetPanel& panel, i32 row) {
  SaveLoadState& saves = runtime.save_load.make();
  // Invalidates all earlier pointers into the list, including the radar's pixels; describe_game
  // below has to run to point the picture at the new games.
  saves.games = ui::frontend::list_saved_games(save_roots(runtime));
  saves.game_names.clear();
  for (const SavedGame& game : saves.games) saves.game_names += game.title + "\n";
  const i32 count = static_cast<i32>(saves.games.size());
  init_text_list(panel, list, saves.game_names, count);
  // Keeps the selection near a deleted row: with row 4 of 5 gone, 4 games remain and min(4, 3)
  // selects row 3. An empty list gives -1, which chosen_game reads as no game.
  set_list_selection(panel, list, std::min(row, count - 1));
  if (auto* record = ui::gui_layout::find_gadget_record(panel.owner->records, list)) {
    record->list.on_select = [](GadgetPanel& changed, i32) {
      // The callback captures nothing and gets the runtime from the dialog host, whose `user` must
      // therefore point to a Runtime.
      describe_game(*static_cast<Runtime*>(ui::frontend_dialogs::dialog_host().user), changed);
    };
  }
  describe_game(runtime, panel);
  if (!count) set_gadget_active_by_name(panel, "DELETE", false);
}

// Switches gadgets off in the dialog's own layout; names that the layout lacks are passed over.
void hide(Dialog& dialog, std::initializer_list<const char*> gadgets) {
  for (const char* gadget : gadgets) {
    const i32 index = dialog_find(dialog, gadget);
    if (index >= 0) dialog.resources.layout[static_cast<std::size_t>(index)].common.active = 0;
  }
}

Dialog* open(Runtime& runtime, const char* picture, void (*press)(Runtime&, const std::string&)) {
  const bool at_end = runtime.state.screen == Screen::campaign_end;  // where it has its own place
  // The handler keeps a reference to the runtime, which must outlive the dialog. A picture that
  // the assets lack is passed as null.
  Dialog* dialog = ui::frontend_dialogs::open_panel(
      screen_context(runtime), "loadgame.gui", flag::shades_below | (at_end ? 0 : flag::centred),
      [&runtime, press](const std::string& gadget) { press(runtime, gadget); },
      runtime.assets.file_size(picture) ? picture : nullptr);
  if (!dialog) runtime.state.status_text = "Saved games unavailable";
  return dialog;
}

// --- Loading ---

void load_chosen(Runtime& runtime) {
  GadgetPanel* panel = live_panel();
  const SavedGame* game = panel ? chosen_game(runtime, *panel) : nullptr;
  if (!game) return show_frontend_message(runtime, "Invalid savegame file", message_width);
  dialog_play_sound("SMLBUTTON");
  // The path is a copy of its own, so the load doesn't depend on the list entry staying where it
  // is.
  if (load_saved_game(runtime, std::filesystem::path{game->file.path})) return;
  // Copied before the screen changes below, which may write another status text.
  const std::string why = runtime.state.status_text;
  // A failed load can leave the match screen without a match; the single player menu then takes
  // its place, and the message appears over that.
  if (!runtime.match && runtime.state.screen == Screen::match) load(runtime, Screen::single_player);
  show_frontend_message(runtime, why, message_width);
}

void press_load_button(Runtime& runtime, const std::string& gadget) {
  // A press reported by the list itself counts as the Load button.
  if (gadget == "LOAD" || gadget == list) return load_chosen(runtime);
  if (gadget != "CANCEL") return;
  dialog_play_sound("Previous");
  dialog_pop();
}

// --- Saving ---

void close_save_dialog(Runtime& runtime) {
  stop_text_input(runtime);
  dialog_pop();
}

void save_typed(Runtime& runtime, GadgetPanel& panel) {
  dialog_play_sound("SMLBUTTON");
  const std::string title{gadget_text_by_name(panel, name_box).value_or("")};
  // A title that isn't allowed does nothing more: no message comes, and the dialog stays open for
  // another try.
  if (!ui::frontend::file_title_allowed(title)) return;
  const auto path = named_file_path(save_roots(runtime), title, ui::frontend::saved_game_ending);
  const i32 now = static_cast<i32>(std::time(nullptr));
  // Without an open match, the campaign's state between two missions is what gets saved.
  const bool saved =
      runtime.match ? save_match_game(runtime, path, title, now) : save_between_missions(runtime, path, title, now);
  if (saved) return close_save_dialog(runtime);
  // The dialog stays open beneath the message, with the typed title still there.
  show_frontend_message(runtime, runtime.state.status_text, message_width);
}

void delete_chosen(Runtime& runtime, GadgetPanel& panel) {
  dialog_play_sound("SmallButton");
  const SavedGame* game = chosen_game(runtime, panel);
  if (!game) return;
  // Worked out from the pointer's place in the list before fill_list replaces the list and makes
  // `game` invalid.
  const i32 row = static_cast<i32>(game - runtime.save_load.make().games.data());
  std::error_code ignored;  // games in folders that are only read stay, and stay in the list
  // Built from the name and the save roots, not from the path at which the game was found.
  std::filesystem::remove(named_file_path(save_roots(runtime), game->file.name, ui::frontend::saved_game_ending),
                          ignored);
  fill_list(runtime, panel, row);
}

void press_save_button(Runtime& runtime, const std::string& gadget) {
  if (gadget == "CANCEL") {
    dialog_play_sound("Previous");
    return close_save_dialog(runtime);
  }
  GadgetPanel* panel = live_panel();
  if (!panel) return;
  if (gadget == "DELETE") {
    // Stays in the dialog: the list is read again from disk and the row that follows is selected.
    delete_chosen(runtime, *panel);
  } else if (gadget == "LOAD" || gadget == list || gadget == name_box) {
    // "LOAD" means saving here, since open_save_dialog changes only that button's caption; the
    // list and the name box lead to the same step.
    save_typed(runtime, *panel);
  }
}

}  // namespace

bool offers_saved_games(const Runtime& runtime) {
  // A size of 0 stands for a missing layout, without which neither dialog can open.
  return runtime.assets.file_size(data::defs::gui_path("loadgame.gui")) != 0;
}

void open_load_dialog(Runtime& runtime) {
  // Looked up before opening, so an empty list brings a message instead of a dialog with nothing
  // to choose.
  if (ui::frontend::list_saved_games(save_roots(runtime)).empty()) {
    return show_frontend_message(runtime, "There are no saved games to choose from", message_width);
  }
  Dialog* dialog = open(runtime, "bitmaps/dloadgame2.pcx", press_load_button);
  if (!dialog) return;
  hide(*dialog, {"DELETE", name_box, "SaveGame"});
  // Filled only when the dialog opens, because the list and labels need its live panel.
  dialog->on_open = [&runtime](GadgetPanel& panel) { fill_list(runtime, panel, 0); };
}

void open_save_dialog(Runtime& runtime) {
  Dialog* dialog = open(runtime, "bitmaps/dsavegame2.pcx", press_save_button);
  if (!dialog) return;
  hide(*dialog, {"LoadGame"});
  set_dialog_text(*dialog, "TITLE", "Save Game");
  set_dialog_text(*dialog, "LOAD", "Save");
  dialog->on_open = [&runtime](GadgetPanel& panel) {
    // Comes before the focus, since describing the first game also writes its title into the name
    // box.
    fill_list(runtime, panel, 0);
    const i32 box = ui::gui_layout::find_gadget(panel.owner->records, name_box);
    if (box >= 0) focus_text_box(panel, box);
  };
  // Reached only when the dialog has opened, so a failed open leaves no text input running.
  start_text_input(runtime, {});
}

}  // namespace zq::app
