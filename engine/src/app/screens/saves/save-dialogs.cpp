/*
 * Runs the dialogs for loading and for saving, both made by `open` from one panel and told apart
 * by `saving`. Opening fills the list, and each selection fills the preview from the chosen game.
 * Rows are positions in the shared `games`, so the list must be filled again whenever those
 * change. A save goes from the typed name to a path, asks if a file is there already, and closes
 * the dialog only when it worked.
 */
#include "app/screens/saves/save-dialogs.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <ctime>
#include <exception>
#include <filesystem>
#include <string>

#include "app/controls/game-code-services.h"
#include "app/core/runtime/runtime.h"
#include "app/core/window/text-input.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/key-bindings.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/saves/load-screen.h"
#include "app/screens/saves/offered-games.h"
#include "app/screens/saves/save-load-state.h"
#include "app/screens/saves/save-match.h"
#include "app/screens/text/game-text.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "base/measures.h"
#include "data/data-layout.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/lists/panel-scrolling.h"
#include "ui/gadgets/panel-focus.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using ui::frontend::SavedGame;
using ui::frontend_dialogs::Dialog;
using ui::frontend_dialogs::dialog_play_sound;
using ui::frontend_dialogs::dialog_pop;
using ui::frontend_dialogs::open_question;
using ui::frontend_dialogs::own_text;
using ui::gui_input::GadgetPanel;
namespace flag = ui::frontend_dialogs::flag;

constexpr char list[] = "GAMES", name_box[] = "GAMENAME";
constexpr i32 message_width = 320;
constexpr i16 longest_name = 127;

// False while a message or a question lies over the dialog.
bool panel_is_on_top() {
  const Dialog* dialog = ui::frontend_dialogs::dialog_top();
  return dialog && base::same_letters(dialog->name, "loadgame");
}

// Null without a dialog, or while the top one is not live yet, so each caller has to check.
GadgetPanel* live_panel() {
  const Dialog* dialog = ui::frontend_dialogs::dialog_top();
  return dialog && dialog->live ? &dialog->live->panel : nullptr;
}

// Gives -1 when the panel has no such list, which offered_game turns into no game.
i32 chosen_row(GadgetPanel& panel) {
  const auto* record = ui::gui_layout::find_gadget_record(panel.owner->records, list);
  return record ? record->list.selected : -1;
}

const SavedGame* chosen_game(Runtime& runtime, GadgetPanel& panel) { return offered_game(runtime, chosen_row(panel)); }

// `open` has already brought the limit of a text box into the range from 1 to 127.
i32 longest_written(GadgetPanel& panel) {
  const auto* record = ui::gui_layout::find_gadget_record(panel.owner->records, name_box);
  return record && record->kind == ui::gui_layout::kinds::text_box ? record->text_box.max_chars : longest_name;
}

// Not saved yet.
bool is_new(const SavedGame& game) { return game.file.path.empty(); }

// The gadget gets a pointer to a sprite in the save_load state, and the sprite borrows its pixels
// from the game in the list. After the list is rebuilt the map must therefore be shown again, as
// fill_list does at its end.
void show_radar(Runtime& runtime, GadgetPanel& panel, const SavedGame* game) {
  auto* record = ui::gui_layout::find_gadget_record(panel.owner->records, "RADAR");
  if (!record) return;
  Sprite& picture = runtime.save_load.make().radar;
  // Emptied first, so that no pixels of an earlier game stay referenced when this one has no map.
  picture = {};
  const bool kept = game && !game->radar.pixels.empty();
  if (kept) {
    picture.width = game->radar.width;
    picture.height = game->radar.height;
    picture.pixels = const_cast<u8*>(game->radar.pixels.data());  // which is only drawn
  }
  record->hot_surface.sprite = kept ? &picture : nullptr;
}

// Brings everything beside the list in line with the chosen row: labels, map, name box and DELETE.
// Without a chosen game they are emptied or switched off.
void savegame_fill_preview(Runtime& runtime, GadgetPanel& panel) {
  SaveLoadState& saves = runtime.save_load.make();
  const SavedGame* game = chosen_game(runtime, panel);
  for (const auto& [label, text] : saved_game_texts(runtime, game)) set_gadget_text_by_name(panel, label, text, 0);
  for (const auto& [label, shown] : saved_game_gadgets(game)) set_gadget_active_by_name(panel, label, shown);
  show_radar(runtime, panel, game);
  const i32 box = ui::gui_layout::find_gadget(panel.owner->records, name_box);
  // A title that may not be used for saving is not offered in the box either.
  const bool names_file = game && ui::frontend::savegame_title_allowed(game->title);
  if (box >= 0) set_text_box_text(panel, box, names_file ? game->title : "");
  // A new game has no file that could be deleted. When listing failed the button is left alone, so
  // that pressing it can still tell why nothing happens.
  if (saves.saving && saves.listed) set_gadget_active_by_name(panel, "DELETE", game && !is_new(*game));
}

// The name must not be empty, or its size less one would wrap around; both callers check that. In
// UTF-8 a character can take several bytes, and cutting at its start leaves no part of it behind.
void drop_last_character(Runtime& runtime, std::string& name) {
  name.resize(game_text_utf8(runtime) ? present::last_character_start(name) : name.size() - 1);
}

// What is saved and how long it was played, so that one press saves. No other game has this name.
std::string free_name(Runtime& runtime, const SavedGame& game, i32 limit) {
  std::string about = translate_ui(title_without_number(present::file_name_text(game.mission)));
  std::erase_if(about, [](char letter) { return letter == '/' || letter == '\\' || letter == ':'; });  // not for files
  // Played time counts in ticks and is rounded down: 12 minutes and 50 seconds become 12.
  const u32 minutes = game.time / (60 * ticks_a_second);
  const std::string played = game.between_missions ? "" : ", " + std::to_string(minutes) + " min";
  const auto& games = runtime.save_load.make().games;
  // Only the mission's part is shortened, never the time or number. With a limit of 15, "Ambush,
  // 12 min" fits with 14; if it is taken, " (2)" makes 18, and three letters go: "Amb, 12 min
  // (2)". The loop ends because each number gives another name and the list is finite.
  for (int number = 1;; ++number) {
    const std::string ending = played + (number == 1 ? "" : " (" + std::to_string(number) + ")");
    while (!about.empty() && std::ssize(about + ending) > limit) drop_last_character(runtime, about);
    const std::string name = about + ending;
    const auto has_name = [&](const SavedGame& other) { return base::same_letters(other.title, name); };
    if (std::ranges::none_of(games, has_name)) return name;
  }
}

// Who has no keys can't write a name, and could save only once. The row comes first.
void offer_new_game(Runtime& runtime, GadgetPanel& panel) {
  SavedGame game = game_to_save(runtime);
  // Named before it joins the list, so it is not compared with itself.
  game.title = free_name(runtime, game, longest_written(panel));
  auto& games = runtime.save_load.make().games;
  // Row 0 is now the new game and each saved one moves down by one. Pointers into the list from
  // before no longer hold.
  games.insert(games.begin(), std::move(game));
}

// Reads the games anew and shows them with `row` selected. The new game has to be added before the
// names are joined, so that rows and games agree.
void fill_list(Runtime& runtime, GadgetPanel& panel, i32 row) {
  SaveLoadState& saves = runtime.save_load.make();
  find_saved_games(runtime);
  if (saves.saving && plays_without_keys(runtime)) offer_new_game(runtime, panel);
  saves.game_names.clear();
  for (const SavedGame& game : saves.games) {
    // One line for each game, in the order of `games`: the number of a line is the position of its
    // game.
    saves.game_names += (is_new(game) ? own_text("New saved game") : game.title) + "\n";
  }
  const i32 count = static_cast<i32>(saves.games.size());
  init_text_list(panel, list, saves.game_names, count);
  // When the last of three games was deleted, row 2 becomes 1. An empty list gives -1, and so no
  // chosen game.
  set_list_selection(panel, list, std::min(row, count - 1));
  if (auto* record = ui::gui_layout::find_gadget_record(panel.owner->records, list)) {
    // The handler captures nothing and gets the runtime from the dialog host instead.
    record->list.on_select = [](GadgetPanel& changed, i32) {
      savegame_fill_preview(*static_cast<Runtime*>(ui::frontend_dialogs::dialog_host().user), changed);
    };
  }
  // Set only after the steps above went through, and before the preview, which reads it for
  // DELETE.
  saves.listed = ui::gui_layout::find_gadget(panel.owner->records, list) >= 0;
  savegame_fill_preview(runtime, panel);
}

// Whatever goes wrong, the dialog can still be left.
void show_games(Runtime& runtime, GadgetPanel& panel) {
  // Cleared first, so an exception halfway leaves it false and tell_nothing_listed can answer for
  // the buttons.
  runtime.save_load.make().listed = false;
  try {
    fill_list(runtime, panel, 0);
  } catch (const std::exception& error) {
    runtime.state.status_text = error.what();
  }
}

// Changes the layout of the dialog itself, so it needs no live panel. A gadget that the panel
// lacks is passed over.
void hide(Dialog& dialog, const char* gadget) {
  const i32 index = dialog_find(dialog, gadget);
  if (index >= 0) dialog.resources.layout[static_cast<std::size_t>(index)].common.active = 0;
}

// Declared ahead because `open` compares its handler with this one to learn whether the dialog is
// for saving.
void savegame_on_save_click(Runtime& runtime, const std::string& gadget);

Dialog* open(Runtime& runtime, const char* picture, void (*press)(Runtime&, const std::string&)) {
  const bool saves = press == savegame_on_save_click;
  // At the end of a campaign the dialog for saving is not centred but stays where its panel file
  // puts it.
  const bool has_own_place = saves && runtime.state.screen == Screen::campaign_end;
  Dialog* dialog = nullptr;
  try {
    // The background picture is passed only if it exists; otherwise the dialog opens without one.
    dialog = ui::frontend_dialogs::open_panel(
        screen_context(runtime), "loadgame.gui", flag::shades_below | (has_own_place ? 0 : flag::centred),
        [&runtime, press](const std::string& gadget) { press(runtime, gadget); },
        runtime.assets.file_size(picture) ? picture : nullptr);
    if (!dialog) runtime.state.status_text = "Saved games unavailable";
  } catch (const std::exception& error) {
    runtime.state.status_text = error.what();
  }
  // Both ways to fail end here, with the reason in the status text. Callers get null after the
  // player has been told, and need no message of their own.
  if (!dialog) {
    show_frontend_message(runtime, runtime.state.status_text, message_width);
    return nullptr;
  }
  if (auto* keys = std::get_if<ui::gui_layout::PanelFields>(&dialog->root().fields)) {  // whatever its file says
    // The same name serves both dialogs: in the one for saving, savegame_on_save_click takes LOAD
    // as the button that saves.
    keys->crdefault = "LOAD";
    keys->escdefault = "CANCEL";
  }
  for (ui::gui_layout::Gadget& gadget : dialog->resources.layout) {
    auto* box = std::get_if<ui::gui_layout::TextBoxFields>(&gadget.fields);
    // A saved map is stretched up to its gadget's last pixel, other pictures to the one after it.
    if (gadget.common.name == "RADAR") --gadget.common.width, --gadget.common.height;
    // A limit of 0 or of 200 becomes 127, while one of 30 stays.
    if (box && (box->maxchars < 1 || box->maxchars > longest_name)) box->maxchars = longest_name;
  }
  // Has to be set before on_open runs, since filling the list depends on it.
  runtime.save_load.make().saving = saves;
  return dialog;
}

// The menu of a match is afterwards as it was when it opened.
void close_dialog(Runtime& runtime) {
  dialog_pop();
  if (ingame_menu_column_shown(runtime)) show_match_pause_menu(runtime);
}

// --- Loading ---

void press_load_dialog(Runtime& runtime, const std::string& gadget) {
  // Without a live panel the row is -1, so a press on LOAD ends in a message instead of a load.
  GadgetPanel* panel = live_panel();
  if (savegame_on_load_click(runtime, gadget, panel ? chosen_row(*panel) : -1)) close_dialog(runtime);
}

// --- Saving ---

void close_save_dialog(Runtime& runtime) {
  // Ends the text input that open_save_dialog began, except while the player is writing in the
  // match, which still needs it.
  if (!writes_in_match(runtime)) stop_text_input(runtime);
  close_dialog(runtime);
}

// Puts the title where the text has its mark, so the wording may place it anywhere: "Replace
// {name}?" with Ambush gives "Replace Ambush?".
std::string named(const char* what, const std::string& title) {
  constexpr std::string_view name = "{name}";
  std::string text = own_text(what);
  if (const std::size_t at = text.find(name); at != text.npos) text.replace(at, name.size(), title);
  return text;
}

void save(Runtime& runtime, const std::filesystem::path& path, const std::string& title) {
  const i32 now = static_cast<i32>(std::time(nullptr));
  // With a match running that match is saved, without one the state between two missions.
  const bool saved =
      runtime.match ? save_match_game(runtime, path, title, now) : save_between_missions(runtime, path, title, now);
  if (!saved) {
    const std::string why = own_text(runtime.state.status_text);
    // The dialog stays open after a failure, so the player can try another name.
    return show_frontend_message(runtime, named("{name} is not saved", title) + "\n" + why, message_width);
  }
  close_save_dialog(runtime);
}

// Several games may have one title, as after a file was copied: then the chosen one is replaced.
std::filesystem::path place_for(Runtime& runtime, GadgetPanel& panel, const std::string& title) {
  const ui::frontend::SaveRoots roots = save_roots(runtime);
  const SavedGame* chosen = chosen_game(runtime, panel);
  // The chosen file is reused only if it lies directly in the folder for saves. A game listed from
  // elsewhere is left as it is, and the path is made from the title.
  if (chosen && base::same_letters(chosen->title, title) && chosen->file.path.parent_path() == roots.saves)
    return chosen->file.path;
  return saved_game_path(roots, title, present::decode_game_text(title, game_text_utf8(runtime)));
}

void save_typed(Runtime& runtime, GadgetPanel& panel) {
  dialog_play_sound("SMLBUTTON");
  const std::string title{gadget_text_by_name(panel, name_box).value_or("")};
  if (!ui::frontend::savegame_title_allowed(title)) return;
  const auto path = place_for(runtime, panel, title);
  // Path and title are captured as copies, because the answer comes when this function has long
  // returned.
  const auto answer = [&runtime, path, title](bool yes) {
    if (yes) save(runtime, path, title);
  };
  std::error_code unknown;  // then saving fails, and says why
  const bool asked = std::filesystem::exists(path, unknown) &&
                     open_question(screen_context(runtime), named("Replace {name}?", title), answer, false);
  // A free path is saved to at once; with a question open, saving is left to its answer.
  if (!asked) save(runtime, path, title);
}

void delete_chosen(Runtime& runtime, GadgetPanel& panel) {
  if (ui::frontend_dialogs::dialog_top()->clicks > 1) return;  // a double click would take the next game, too
  dialog_play_sound("SmallButton");
  // Kept because fill_list replaces the list and `game` with it. The game that followed the
  // deleted one then has this row and becomes the selected one.
  const i32 row = chosen_row(panel);
  const SavedGame* game = chosen_game(runtime, panel);
  if (!game || is_new(*game)) return;
  std::error_code ignored;  // what cannot be removed stays in the list
  std::filesystem::remove(game->file.path, ignored);
  fill_list(runtime, panel, row);
}

void savegame_on_save_click(Runtime& runtime, const std::string& gadget) {
  // Handled before the panel is looked up, so the dialog can be left without one.
  if (gadget == "CANCEL") {
    dialog_play_sound("Previous");
    return close_save_dialog(runtime);
  }
  GadgetPanel* panel = live_panel();
  if (!panel) return;
  if (gadget == "DELETE") {
    if (!tell_nothing_listed(runtime, gadget)) delete_chosen(runtime, *panel);
  } else if (gadget == "LOAD") {
    save_typed(runtime, *panel);
  }
}

// Wherever the player has clicked, what is typed goes to the end of the name.
bool type_name(Runtime& runtime, const ScreenInput& input) {
  const auto key = input.kind == ScreenInputKind::key_down ? static_cast<SDL_Keycode>(input.key) : SDLK_UNKNOWN;
  if (key == SDLK_ESCAPE) savegame_on_save_click(runtime, "CANCEL");
  if (key == SDLK_RETURN || key == SDLK_KP_ENTER) savegame_on_save_click(runtime, "LOAD");
  // Looked up only after Escape and Enter were handled, since these may close the dialog or lay
  // another over it.
  GadgetPanel* panel = live_panel();
  const i32 box = panel ? ui::gui_layout::find_gadget(panel->owner->records, name_box) : -1;
  const bool typed = input.kind == ScreenInputKind::text && input.text;
  // True here as well as at the end, so keys that do nothing in this dialog are taken by it too.
  if (box < 0 || (!typed && key != SDLK_BACKSPACE)) return true;
  std::string name{ui::gui_input::gadget_text(gadget_at(*panel, box))};
  if (key == SDLK_BACKSPACE && !name.empty()) drop_last_character(runtime, name);
  for (const char letter : std::string_view{typed ? input.text : ""}) {
    // Takes only printable ASCII, from space to tilde, which leaves out each byte of a longer
    // UTF-8 character. What goes beyond the limit is dropped.
    if (letter >= ' ' && letter <= '~' && std::ssize(name) < longest_written(*panel)) name += letter;
  }
  set_text_box_text(*panel, box, name);
  set_focus(*panel, box);
  return true;
}

}  // namespace

bool offers_saved_games(const AssetStore& assets) {
  return assets.file_size(data::defs::gui_path("loadgame.gui")) != 0;
}

bool save_dialog_open(const Runtime& runtime) { return panel_is_on_top() && runtime.save_load.get()->saving; }

// Loading has two forms, a dialog or a screen of its own. The screen counts only while no dialog,
// such as a message, lies over it.
bool load_dialog_open(const Runtime& runtime) {
  if (panel_is_on_top()) return !runtime.save_load.get()->saving;
  return runtime.state.screen == Screen::load_game && !ui::frontend_dialogs::dialog_top();
}

void open_load_dialog(Runtime& runtime) {
  // The list must be there before the screen opens, because entering it reads `games`. Only the
  // answer is kept, as the dialog lists the games anew.
  const bool none = find_saved_games(runtime).empty();
  if (!open_load_screen(runtime)) {
    Dialog* dialog = open(runtime, "bitmaps/dloadgame2.pcx", press_load_dialog);
    if (!dialog) return;
    for (const char* gadget : hidden_while_loading) hide(*dialog, gadget);
    // The list is filled when the panel opens, because before that there are no live gadgets to
    // fill.
    dialog->on_open = [&runtime](GadgetPanel& panel) { show_games(runtime, panel); };
  }
  // Comes last, so that the message lies over the screen or dialog just opened.
  if (none) show_frontend_message(runtime, "There are no saved games to choose from", message_width);
}

void open_save_dialog(Runtime& runtime) {
  Dialog* dialog = open(runtime, "bitmaps/dsavegame2.pcx", savegame_on_save_click);
  if (!dialog) return;
  hide(*dialog, "LoadGame");
  set_dialog_text(*dialog, "TITLE", "Save Game");
  dialog->on_open = [&runtime](GadgetPanel& panel) {
    show_games(runtime, panel);
    // The focus goes to the name box even if listing failed, because show_games catches the
    // exception.
    focus_gadget_by_name(panel, name_box);
  };
  dialog->on_typing = [&runtime](const ScreenInput& input) { return type_name(runtime, input); };
  // Begun only once the dialog is there, since close_save_dialog is what ends it.
  start_text_input(runtime, {});
}

}  // namespace zq::app
