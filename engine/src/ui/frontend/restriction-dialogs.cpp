/*
 * Runs the panel of saved restriction lists in two modes, saving and loading. An enter function
 * reads the lists from disk into dialog.lists, switches off the controls its mode doesn't use and
 * picks the first row; the click functions then turn the panel's selection into a RestrictAction.
 * The row number in "GAMES" is an index into dialog.lists, so the name box is filled anew whenever
 * either changes. Lists are deleted here, but reading or writing one is left to the caller, who
 * gets the path.
 */
#include "ui/frontend/restriction-dialogs.h"

#include "ui/frontend/restriction-lists.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::ui::frontend {
namespace {

using Kind = RestrictAction::Kind;

constexpr char list[] = "GAMES", name_box[] = "GAMENAME";
constexpr std::size_t longest_description = 63;
using gui_layout::attrib::plain_letters;

// The row number may be -1 or lie past the end of a list that has become shorter, so it is checked
// against the list first; null means that no row is chosen.
const NamedFile* chosen(const Panel& panel, const RestrictDialog& dialog) {
  const Control* rows = panel_control(panel, list);
  const bool listed = rows && rows->item >= 0 && rows->item < std::ssize(dialog.lists);
  return listed ? &dialog.lists[static_cast<std::size_t>(rows->item)] : nullptr;
}

void choose_first(Panel& panel, const RestrictDialog& dialog) {
  if (Control* rows = panel_control(panel, list)) rows->item = dialog.lists.empty() ? -1 : 0;
  restrict_on_games_selected(panel, dialog);
}

RestrictAction with_sound(const RestrictDialog& dialog, const char* sound, RestrictAction action) {
  if (dialog.play_sound) dialog.play_sound(sound);
  return action;
}

void delete_chosen(Panel& panel, RestrictDialog& dialog) {
  std::error_code ignored;  // what cannot be removed stays in the list
  if (const NamedFile* file = chosen(panel, dialog)) std::filesystem::remove(file->path, ignored);
  dialog.lists = list_named_files(dialog.roots, restriction_list_ending);
  // When the last row was deleted, its number may now lie past the end. Then chosen gives null and
  // the name box is emptied.
  panel_clear_selection(panel);
  restrict_on_games_selected(panel, dialog);
}

}  // namespace

void restrict_on_games_selected(Panel& panel, const RestrictDialog& dialog) {
  const NamedFile* file = chosen(panel, dialog);
  if (Control* box = panel_control(panel, name_box)) {
    set_control_text(*box, file ? file->name.substr(0, longest_description) : "");
  }
  panel.dirty = 1;
}

void restrict_enter_save(Panel& panel, RestrictDialog& dialog) {
  std::error_code ignored;  // a folder that can't be made shows when a list is written
  std::filesystem::create_directories(dialog.roots.saves, ignored);
  dialog.lists = list_named_files(dialog.roots, restriction_list_ending);
  panel_set_text(panel, "TITLE", "Save Game");
  if (dialog.lists.empty()) panel_set_active(panel, "DELETE", false);
  if (Control* box = panel_control(panel, name_box)) box->attribs |= plain_letters;
  panel_set_active(panel, "LoadGame", false);
  choose_first(panel, dialog);
}

bool restrict_enter_load(Panel& panel, RestrictDialog& dialog) {
  dialog.lists = list_named_files(dialog.roots, restriction_list_ending);
  // With no lists it returns before any control of the panel is changed.
  if (dialog.lists.empty()) {
    if (dialog.show_message) dialog.show_message("There are no saved lists to choose from");
    return false;
  }
  for (const char* name : {"DELETE", name_box, "SaveGame"}) panel_set_active(panel, name, false);
  choose_first(panel, dialog);
  return true;
}

RestrictAction restrict_on_save_click(Panel& panel, RestrictDialog& dialog) {
  if (panel.selected == Panel::nothing) dialog.lists.clear();  // it closes
  if (panel_selected_is(panel, "CANCEL")) return with_sound(dialog, "Previous", {Kind::cancelled});
  if (panel_selected_is(panel, "DELETE")) {
    delete_chosen(panel, dialog);
    return with_sound(dialog, "SMLBUTTON", {Kind::deleted});
  }
  // A row, the button and the name box all save under the name in the box, which choosing a row
  // has filled.
  if (panel_selected_is(panel, list) || panel_selected_is(panel, "LOAD") || panel_selected_is(panel, name_box)) {
    const Control* box = panel_control(panel, name_box);
    const auto path = named_file_path(dialog.roots, box ? control_text(*box) : "", restriction_list_ending);
    // A name that gives no path turns into Kind::none, though the sound is still played.
    return with_sound(dialog, "Options", {path.empty() ? Kind::none : Kind::save, path});
  }
  panel_clear_selection(panel);
  return {};
}

RestrictAction restrict_on_load_click(Panel& panel, RestrictDialog& dialog) {
  if (panel_selected_is(panel, "CANCEL")) return with_sound(dialog, "Previous", {Kind::cancelled});
  if (!panel_selected_is(panel, list) && !panel_selected_is(panel, "LOAD")) {
    panel_clear_selection(panel);
    return {};
  }
  const NamedFile* file = chosen(panel, dialog);
  // The path is copied before the lists are cleared, because `file` points into them. Without a
  // chosen row the kind is still `load`, with an empty path, so the caller has to check it.
  const RestrictAction action{Kind::load, file ? file->path : std::filesystem::path{}};
  dialog.lists.clear();
  return with_sound(dialog, "Options", action);
}

}  // namespace zq::ui::frontend
