/*
 * Turns a point into a control number, and a control number into a change of the dialog plus a
 * DialogAction for the program to carry out. control_at does the first half and activate_control
 * the second; both need rows laid out for the page that is open. Edits go straight into the draft,
 * and a copy taken beforehand tells a change from a redraw. A list takes two steps, open_choices
 * and choose, and a question ends in answer_question.
 */
#include "ui/engine-settings/dialog/dialog-steps.h"

#include <algorithm>

#include "ui/engine-settings/developer/developer-edits.h"
#include "ui/engine-settings/dialog/mods-page.h"

namespace zq::ui::engine_settings {
namespace {

// Rows count only while the point is inside the scrolled view, so one that is scrolled out can't
// be hit through what lies around it.
i32 developer_control_at(const Dialog& dialog, const ScrolledRows& rows, i32 x, i32 y) {
  if (rows.area.view.contains(x, y)) {
    for (const DeveloperRow& row : rows.list.rows)
      if (takes_input(row) && row.control_rect.contains(x, y)) return row.focus;
  }
  if (geometry::active_only_switch.contains(x, y)) return control::active_only;
  if (developer::restore_profile_enabled(dialog) && geometry::restore_profile_button.contains(x, y))
    return control::restore_profile;
  return control::none;
}

// Asked before the rows are, so a roll-back button wins over its row where the two overlap.
i32 mods_control_at(const Dialog& dialog, const ScrolledRows& rows, i32 x, i32 y) {
  if (dialog.locks.mod_lock != Lock::none) return control::none;
  if (rows.area.view.contains(x, y)) {
    const std::vector<ModRow> mods = mod_rows(dialog);
    // Rows and mods are matched by index; with 3 rows and 5 mods the smaller count ends the loop
    // after 3.
    for (std::size_t i = 0; i < std::min(rows.rows.size(), mods.size()); ++i)
      if (offers_roll_back(dialog, mods[i].mod) && roll_back_button(rows.rows[i]).contains(x, y))
        return roll_back_control(rows, i);
  }
  return geometry::mods_folder_button.contains(x, y) ? mods_folder_control(rows) : control::none;
}

i32 row_control_at(const Dialog& dialog, const ScrolledRows& rows, i32 x, i32 y) {
  const SourceRect& view = mods_page(dialog) ? rows.area.view : geometry::view;
  if (!view.contains(x, y)) return control::none;
  for (const Row& row : rows.rows)
    if (row.lock == Lock::none && row.control_rect.contains(x, y)) return row.control;
  return control::none;
}

// Settings that are locked stay as they are.
void restore_defaults(Dialog& dialog) {
  // The hook has the last word: it can lift the lock that was found or set one.
  const auto locked = [&dialog](Setting setting) {
    Lock lock = lock_of(dialog.locks, setting);
    if (dialog.hooks && dialog.hooks->lock) lock = dialog.hooks->lock(dialog.hooks->user_data, setting, lock);
    return lock != Lock::none;
  };
  if (dialog.kind != DialogKind::engine) {
    for (const Page page : dialog_pages(dialog)) {
      for (const Setting setting : section_settings(dialog, page))
        if (!locked(setting)) copy_setting(dialog.draft, dialog.defaults, setting);
    }
    // The copied default may lie above the limit in the draft: a radius of 5 under a limit of 3
    // becomes 3.
    ModOptions& options = dialog.draft.mod_options;
    if (!locked(Setting::mex_snap_radius))
      options.mex_snap_radius = std::min(options.mex_snap_radius, options.mex_snap_limit);
    if (!locked(Setting::wreck_snap_radius))
      options.wreck_snap_radius = std::min(options.wreck_snap_radius, options.wreck_snap_limit);
    return;
  }
  // The engine dialog goes the other way round: it starts from all defaults and puts back what has
  // to survive. The draft is read until the last of these copies, so it is replaced at the end.
  EngineSettings restored = dialog.defaults;
  restored.mod_options = dialog.draft.mod_options;
  restored.hack_overrides = dialog.draft.hack_overrides;
  copy_setting(restored, dialog.draft, Setting::mod);
  if (!dialog.offered.game_files) restored.game_files_backed_up = dialog.draft.game_files_backed_up;
  for (const Page page : dialog_pages(dialog)) {
    for (const Setting setting : section_settings(dialog, page))
      if (locked(setting)) copy_setting(restored, dialog.draft, setting);
  }
  dialog.draft = std::move(restored);
  // Counted here because this path doesn't pass through changed_or_redraw; it rises even when the
  // level stays the same.
  ++dialog.acceleration_retries;
}

void end_press(Dialog& dialog) {
  close_choices(dialog);
  dialog.pressed = control::none;
  dialog.dragging = false;
}

DialogAction activate_page_entry(Dialog& dialog, i32 entry) {
  for (const Page page : dialog_pages(dialog)) {
    // Compared within this dialog's pages, since page_control can give an engine page and a mod
    // page the same number.
    if (page_control(page) != entry) continue;
    show_page(dialog, page);
    // A row number means another row on the new page: focus on 17 moves to the entry, while 12,
    // the cancel button, stays.
    if (dialog.focused >= control::first_row) dialog.focused = entry;
    return DialogAction::redraw;
  }
  return DialogAction::none;
}

DialogAction activate_mods_control(Dialog& dialog, const ScrolledRows& rows, i32 control) {
  if (control == mods_folder_control(rows)) {
    if (dialog.locks.mod_lock != Lock::none) return DialogAction::none;
    dialog.chosen_folder_button = dialog.folder_to_open = PlayerFolder::mods;
    return DialogAction::open_folder;
  }
  // What is neither the folder button nor a roll-back button is taken as a wish to switch. Either
  // way this only asks; the action itself comes from answer_question.
  const auto roll_back = roll_back_row(rows, control);
  const bool asked = roll_back ? ask_to_roll_back(dialog, rows, *roll_back) : ask_to_switch(dialog, rows, control);
  return asked ? DialogAction::redraw : DialogAction::none;
}

}  // namespace

// The first match wins: the page's special controls, its rows, the scroll bar, the footer, and
// last the list of pages.
i32 control_at(const Dialog& dialog, const ScrolledRows& rows, i32 x, i32 y) {
  i32 found = developer_page(dialog) ? developer_control_at(dialog, rows, x, y)
              : mods_page(dialog)    ? mods_control_at(dialog, rows, x, y)
                                     : control::none;
  if (found == control::none) found = row_control_at(dialog, rows, x, y);
  if (found != control::none) return found;
  if (rows.scrolling.limit > 0 && rows.area.bar_hit.contains(x, y)) return control::scroll_bar;
  for (const i32 button : {control::restore, control::cancel, control::ok})
    if (footer_button(button).contains(x, y)) return button;
  for (const Page page : dialog_pages(dialog))
    if (dialog_list_item(dialog, page).contains(x, y)) return page_control(page);
  return control::none;
}

// The second argument must be a copy made ahead of the edit. Levels are compared by their order,
// so going down isn't counted.
DialogAction changed_or_redraw(Dialog& dialog, const EngineSettings& before) {
  if (dialog.draft.hardware_acceleration > before.hardware_acceleration) ++dialog.acceleration_retries;
  return dialog.draft == before ? DialogAction::redraw : DialogAction::changed;
}

DialogAction cancel_dialog(Dialog& dialog) {
  end_press(dialog);
  dialog.draft = dialog.initial;
  return DialogAction::cancel;
}

DialogAction press_row_button(Dialog& dialog, Setting setting) {
  switch (setting) {
    case Setting::game_files_installed:
      return DialogAction::manage_game_files;
    case Setting::test_effects_volume:
      return DialogAction::test_volume;
    case Setting::previous_track:
      return DialogAction::previous_track;
    case Setting::play_track:
      return DialogAction::play_track;
    case Setting::stop_music:
      return DialogAction::stop_music;
    case Setting::next_track:
      return DialogAction::next_track;
    case Setting::your_files:
      dialog.folder_to_open = dialog.chosen_folder_button;
      return DialogAction::open_folder;
    default:
      return DialogAction::none;
  }
}

DialogAction activate_control(Dialog& dialog, const ScrolledRows& rows, i32 control) {
  if (control == control::ok) {
    end_press(dialog);
    return DialogAction::ok;
  }
  if (control == control::cancel) return cancel_dialog(dialog);
  if (control == control::restore) {
    restore_defaults(dialog);
    dialog.defaults_restored = true;
    return DialogAction::changed;
  }
  if (control >= 0 && control < control::restore) return activate_page_entry(dialog, control);
  // Has to come before the row lookup: 17 and 18 are fixed controls on this page, but on pages of
  // plain rows, which count from 15, they are rows.
  if (developer_page(dialog) && control >= control::active_only) {
    if (control == control::active_only) return developer::set_active_only(dialog, !dialog.developer.active_only);
    if (control == control::restore_profile) return developer::restore_profile_values(dialog);
    const DeveloperRow* row = developer_row(rows.list, control);
    return row ? developer::activate(dialog, *row) : DialogAction::none;
  }
  if (mods_page(dialog)) return activate_mods_control(dialog, rows, control);

  const Row* row = row_of(rows, control);
  // Tested again, since a control number can arrive without passing through control_at.
  if (!row || row->lock != Lock::none) return DialogAction::none;
  switch (setting_row(row->setting).control) {
    case Control::choice:
      open_choices(dialog, *row);
      return DialogAction::redraw;
    case Control::toggle: {
      const EngineSettings before = dialog.draft;
      set_switch(dialog.draft, row->setting, !switch_on(before, row->setting));
      return changed_or_redraw(dialog, before);
    }
    default:
      return press_row_button(dialog, row->setting);
  }
}

void open_choices(Dialog& dialog, const Row& row) {
  const i32 count = choice_count(row.setting), shown = shown_choices(count);
  dialog.open_choice_row = row.control;
  dialog.choice_pressed = -1;
  dialog.choice_highlight = choice_index(dialog.draft, row.setting);
  // Shows the highlighted item at the bottom unless the list's start is nearer: with 20 items and
  // 8 shown, item 12 gives 5, so 5 to 12 are seen; item 3 gives -4, held at 0.
  dialog.choice_first = std::clamp(dialog.choice_highlight - shown + 1, 0, count - shown);
}

DialogAction choose(Dialog& dialog, Setting setting, i32 item) {
  close_choices(dialog);
  const EngineSettings before = dialog.draft;
  set_choice(dialog.draft, setting, item);
  return changed_or_redraw(dialog, before);
}

void scroll_choices_to(Dialog& dialog, const OpenList& list, i32 first) {
  dialog.choice_first = std::clamp(first, 0, list.count - list.shown);
}

DialogAction answer_question(Dialog& dialog, bool yes) {
  const i32 mod = dialog.question_row;
  dialog.question_row = no_question;
  dialog.question_no_focused = false;
  dialog.hovered = dialog.pressed = control::none;
  if (!yes) return DialogAction::redraw;
  const auto& folders = dialog.mods.folders;
  // False for question_without_mod, which is -1. A switch then goes on with an empty folder, for
  // no mod; a roll-back has nothing to act on.
  const bool known = mod >= 0 && static_cast<std::size_t>(mod) < folders.size();
  const std::string folder = known ? folders[static_cast<std::size_t>(mod)] : "";
  if (dialog.question_kind == QuestionKind::roll_back) {
    if (!known) return DialogAction::redraw;
    dialog.roll_back_folder = folder;
    return DialogAction::roll_back_mod;
  }
  dialog.draft.mod_directory = folder;
  return DialogAction::switch_mod;
}

DialogAction scroll_to(Dialog& dialog, i32 scroll) {
  const Scrolling scrolling = open_rows(dialog).scrolling;
  scroll = std::clamp(scroll, 0, scrolling.limit);
  dialog.page_scroll[std::min<std::size_t>(static_cast<u8>(dialog.page), page_count - 1)] = scroll;
  if (scroll == scrolling.scroll) return DialogAction::none;
  // The rows moved under a pointer that stood still, so they are laid out again and searched. A
  // held press leaves the hovered control alone.
  if (dialog.pointer_seen && dialog.pressed == control::none)
    dialog.hovered = control_at(dialog, open_rows(dialog), dialog.pointer_x, dialog.pointer_y);
  return DialogAction::redraw;
}

}  // namespace zq::ui::engine_settings
