/*
 * Keeps the limits of a RestrictPanel in named files and brings them back, both through one panel;
 * the `saving` flag decides which of the two a press on the list, "LOAD" or the name box starts. A
 * list row is an index into `saved.lists`, so the two are always filled together, and after each
 * refill the selected file's name goes into the name box. Saving goes by the text in that box,
 * loading and deleting by the selected row.
 */
#include "ui/multiplayer/panels/saved-restrictions.h"

#include "present/text/game-text.h"
#include "ui/frontend/restriction-lists.h"

namespace zq::ui::frontend_multiplayer {
namespace {

constexpr char list[] = "GAMES", name_box[] = "GAMENAME";
constexpr std::size_t longest_name = 63;

// As the files have them.
struct Table {
  std::vector<i32> unit_ids;
  std::vector<frontend::RestrictRow> rows;
};

// Makes one row per entry, in the order of the entries. load() counts on that order when it hands
// the limits back by index.
Table table_of(const Lobby& lobby, const RestrictPanel& restrictions) {
  Table table;
  for (const LobbyUnit& unit : lobby.units) table.unit_ids.push_back(static_cast<i32>(unit.id));
  for (const RestrictEntry& entry : restrictions.entries) {
    // An entry without a limit holds a negative number, while the table holds one more than the
    // greatest restriction. A limit of 0 is a real one and stays 0.
    const i32 limit = entry.limit < 0 ? frontend::greatest_restriction + 1 : entry.limit;
    table.rows.push_back({static_cast<i32>(entry.unit), limit});
  }
  return table;
}

const frontend::NamedFile* chosen(const SavedRestrictions& saved, const Panel& panel) {
  const Control* rows = panel_control(panel, list);
  // A selected row of -1 turns into a huge number here, fails the bounds test below and so gives
  // null, as does an empty list.
  const std::size_t row = rows ? static_cast<std::size_t>(rows->selected_row) : 0;
  return row < saved.lists.size() ? &saved.lists[row] : nullptr;
}

void show_lists(SavedRestrictions& saved, Panel& panel) {
  saved.lists = list_named_files(saved.roots, frontend::restriction_list_ending);
  std::vector<std::string> names;
  for (const frontend::NamedFile& file : saved.lists)
    names.push_back(present::encode_game_text(file.name, present::game_text_settings().utf8));
  Control* const rows = panel_control(panel, list);
  // Read before the refill, which writes the list's selection anew.
  const i16 row = rows ? rows->selected_row : i16{0};
  panel_fill_list(panel, list, std::move(names));
  // With three files and row 2 deleted, two are left and row 2 lies past the end: chosen() then
  // answers null and the name box is emptied.
  if (rows) rows->selected_row = row;  // also when the last one has been deleted
  if (saved.lists.empty()) panel_set_active(panel, "DELETE", false);
  saved_restrictions_follow_list(saved, panel);
}

bool save(Lobby& lobby, const SavedRestrictions& saved, const RestrictPanel& restrictions, const Panel& panel) {
  const std::string name = present::decode_game_text(panel_text(panel, name_box), present::game_text_settings().utf8);
  // Without a name nothing is written and the panel stays open, with no message.
  if (name.empty()) return false;
  const Table table = table_of(lobby, restrictions);
  if (save_restriction_list(saved.roots, name, table.unit_ids, table.rows)) return true;
  lobby_message(lobby, "The list could not be saved.");
  return false;
}

bool load(Lobby& lobby, const SavedRestrictions& saved, RestrictPanel& restrictions, const Panel& panel) {
  const frontend::NamedFile* file = chosen(saved, panel);
  Table table = table_of(lobby, restrictions);
  if (!file || !load_restriction_list(*file, table.unit_ids, table.rows)) {
    lobby_message(lobby, "The list could not be loaded.");
    return false;
  }
  // Row i belongs to entry i because table_of() built them side by side; rows that were added or
  // reordered in between would give limits to the wrong units.
  for (std::size_t i = 0; i < table.rows.size(); ++i)
    restrict_set_limit(lobby, restrictions.entries[i], table.rows[i].limit);
  return true;
}

}  // namespace

// Not called by the engine.
bool saved_restrictions_open(const Lobby& lobby, SavedRestrictions& saved, Panel& panel) {
  if (!saved.saving && list_named_files(saved.roots, frontend::restriction_list_ending).empty()) {
    lobby_message(lobby, "There are no saved lists to choose from");
    return false;
  }
  panel_set_active(panel, saved.saving ? "LoadGame" : "SaveGame", false);
  if (saved.saving) panel_set_text(panel, "TITLE", lobby_translate(lobby, "Save Game"));
  if (!saved.saving) panel_set_active(panel, "DELETE", false);
  panel_set_active(panel, name_box, saved.saving);
  if (Control* box = panel_control(panel, name_box)) box->value = longest_name;
  show_lists(saved, panel);
  panel_set_focus(panel, saved.saving ? name_box : list);
  return true;
}

void saved_restrictions_follow_list(const SavedRestrictions& saved, Panel& panel) {
  const frontend::NamedFile* file = chosen(saved, panel);
  panel_set_text(panel, name_box,
                 file ? present::encode_game_text(file->name, present::game_text_settings().utf8) : "");
}

// Not called by the engine.
bool saved_restrictions_handle_event(Lobby& lobby, SavedRestrictions& saved, RestrictPanel& restrictions,
                                     Panel& panel) {
  const Press press{panel};
  if (press.is("CANCEL")) {
    lobby_sound(lobby, "Previous");
    return true;
  }
  if (press.is("DELETE")) {
    lobby_sound(lobby, "SMLBUTTON");
    std::error_code ignored;  // what can't be removed stays in the list
    // With no row chosen nothing is removed, but the list is read again all the same.
    if (const frontend::NamedFile* file = chosen(saved, panel)) std::filesystem::remove(file->path, ignored);
    show_lists(saved, panel);
    return false;
  }
  if (!press.is(list) && !press.is("LOAD") && !press.is(name_box)) return false;
  lobby_sound(lobby, "Options");
  // A save or load that fails answers false, so the panel stays open for another try.
  return saved.saving ? save(lobby, saved, restrictions, panel) : load(lobby, saved, restrictions, panel);
}

}  // namespace zq::ui::frontend_multiplayer
