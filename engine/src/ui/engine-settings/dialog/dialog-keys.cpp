// Keys in the settings dialog: the focus, the open list and the question.
#include <algorithm>

#include "ui/engine-settings/developer/developer-edits.h"
#include "ui/engine-settings/dialog/dialog-steps.h"
#include "ui/engine-settings/dialog/mods-page.h"

namespace zq::ui::engine_settings {
namespace {

// An open question gets every key before the page does. Keys without a meaning here do nothing, so
// they cannot move the focus or scroll behind it.
DialogAction question_key(Dialog& dialog, DialogKey key) {
  switch (key) {
    case DialogKey::accept:
    case DialogKey::activate:
      return answer_question(dialog, !dialog.question_no_focused);
    case DialogKey::yes:
      return answer_question(dialog, true);
    case DialogKey::back:
    case DialogKey::no:
      return answer_question(dialog, false);
    case DialogKey::left:
    case DialogKey::right: {
      // Left always means No and right Yes, without wrapping; next and previous swap the two
      // instead.
      const bool no = key == DialogKey::left;
      return std::exchange(dialog.question_no_focused, no) == no ? DialogAction::none : DialogAction::redraw;
    }
    case DialogKey::next:
    case DialogKey::previous:
      dialog.question_no_focused = !dialog.question_no_focused;
      return DialogAction::redraw;
    default:
      return DialogAction::none;
  }
}

// --- The focus ---

std::vector<i32> focus_order(const Dialog& dialog, const ScrolledRows& rows) {
  // The order of insertion is the order in which the focus travels. The footer and the pages are
  // added at the end on every page, so the result has entries even if no row can be used.
  std::vector<i32> order;
  const std::vector<ModRow> mods = mods_page(dialog) ? mod_rows(dialog) : std::vector<ModRow>{};
  for (std::size_t i = 0; i < rows.rows.size(); ++i) {
    const Row& row = rows.rows[i];
    // Locked rows and rows without a control are passed over.
    if (row.lock != Lock::none || row.control_rect.width <= 0) continue;
    order.push_back(row.control);
    // Rows and mods are matched by index, so both must list the mods in the same order. The bound
    // covers rows beyond the mods, and pages where the list of mods is empty.
    if (i < mods.size() && offers_roll_back(dialog, mods[i].mod)) order.push_back(roll_back_control(rows, i));
  }
  if (developer_page(dialog)) {
    for (const DeveloperRow& row : rows.list.rows)
      if (takes_input(row)) order.push_back(row.focus);
    order.push_back(control::active_only);
    if (developer::restore_profile_enabled(dialog)) order.push_back(control::restore_profile);
  }
  if (mods_page(dialog) && dialog.locks.mod_lock == Lock::none) order.push_back(mods_folder_control(rows));
  order.insert(order.end(), {control::restore, control::cancel, control::ok});
  for (const Page page : dialog_pages(dialog)) order.push_back(page_control(page));
  return order;
}

i32 scroll_showing_list_row(const ScrolledRows& rows, i32 control) {
  const Scrolling& scrolling = rows.scrolling;
  const DeveloperRow* row = developer_row(rows.list, control);
  if (!row) return scrolling.scroll;
  // The row's y already includes the scrolling, so this turns it back into a position within the
  // content. With scroll 50, a view of 114 at 133 and a row of 20 at 250, top is 167 and end is
  // 73, so the scroll moves just far enough, to 73.
  const i32 top = scrolling.scroll + row->y - rows.area.view.y;
  // The last row goes to the limit, which also brings what lies below it into view.
  const i32 end = row == &rows.list.rows.back() ? scrolling.limit : top + row->height - rows.area.view.height;
  // The top is applied after the end, so a row taller than the view shows its beginning. A row
  // already in full view leaves the scroll as it is, unless it is the last.
  return std::clamp(std::min(std::max(scrolling.scroll, end), top), 0, scrolling.limit);
}

DialogAction show_focused(Dialog& dialog) {
  const i32 control = dialog.focused;
  // Controls numbered below first_row have no row to bring into view. During a press nothing
  // scrolls, or the held control would slip from under the pointer.
  if (control < control::first_row || dialog.pressed != control::none) return DialogAction::none;
  const ScrolledRows rows = open_rows(dialog);
  if (developer_page(dialog)) return scroll_to(dialog, scroll_showing_list_row(rows, control));
  auto row = static_cast<std::size_t>(control - control::first_row);
  // A roll-back button has a control number of its own, which has to be led back to the row it
  // sits in.
  if (mods_page(dialog)) row = roll_back_row(rows, control).value_or(row);
  return scroll_to(dialog, scroll_showing(rows, row));
}

bool on_footer(const Dialog& dialog) { return dialog.focused >= control::restore && dialog.focused <= control::ok; }

DialogAction move_focus(Dialog& dialog, bool forward) {
  const std::vector<i32> order = focus_order(dialog, open_rows(dialog));
  const auto now = std::find(order.begin(), order.end(), dialog.focused);
  const std::size_t count = order.size();
  std::size_t place = forward ? 0 : count - 1;
  // Adding count - 1 steps back without going below zero in an unsigned type: from place 0 of 10
  // it gives 9. If the focus is nowhere in the order, forward starts at the first entry and
  // backward at the last.
  if (now != order.end()) place = (static_cast<std::size_t>(now - order.begin()) + (forward ? 1 : count - 1)) % count;
  dialog.focused = order[place];
  show_focused(dialog);
  return DialogAction::redraw;
}

// --- The open list of a choice ---

DialogAction list_key(Dialog& dialog, const OpenList& list, DialogKey key) {
  // The clamp needs a list with at least one item, since its upper bound is count - 1.
  i32 highlight = std::clamp(dialog.choice_highlight, 0, list.count - 1);
  switch (key) {
    case DialogKey::accept:
    case DialogKey::activate:
      return choose(dialog, list.row.setting, highlight);
    case DialogKey::back:
      close_choices(dialog);
      return DialogAction::redraw;
    case DialogKey::next:
    case DialogKey::previous:
      close_choices(dialog);
      // The list closes first, and the focus then moves on from the control that had it.
      return move_focus(dialog, key == DialogKey::next);
    case DialogKey::up:
      --highlight;
      break;
    case DialogKey::down:
      ++highlight;
      break;
    case DialogKey::page_up:
      highlight -= list.shown;
      break;
    case DialogKey::page_down:
      highlight += list.shown;
      break;
    case DialogKey::home:
      highlight = 0;
      break;
    case DialogKey::end:
      highlight = list.count - 1;
      break;
    default:
      return DialogAction::none;
  }
  highlight = std::clamp(highlight, 0, list.count - 1);
  if (highlight == dialog.choice_highlight) return DialogAction::none;
  dialog.choice_highlight = highlight;
  // Moves the visible part only as far as the highlight requires: with 8 shown from item 0,
  // highlighting item 10 makes item 3 the first.
  scroll_choices_to(dialog, list, std::clamp(dialog.choice_first, highlight - list.shown + 1, highlight));
  return DialogAction::redraw;
}

// --- Left and right ---

DialogAction step_footer(Dialog& dialog, bool forward) {
  // Counts on restore, cancel and ok having consecutive numbers in that order. The step stops at
  // either end instead of wrapping.
  const i32 target = dialog.focused + (forward ? 1 : -1);
  if (target < control::restore || target > control::ok) return DialogAction::none;
  dialog.focused = target;
  return DialogAction::redraw;
}

DialogAction step_row(Dialog& dialog, const Row& row, bool forward) {
  if (row.lock != Lock::none) return DialogAction::none;
  if (row.setting == Setting::your_files) {
    const i32 last = static_cast<i32>(PlayerFolder::mods), now = static_cast<i32>(dialog.chosen_folder_button);
    // The choice among the folder buttons stays at its ends too, and is kept in the dialog rather
    // than in the draft.
    const i32 target = std::clamp(now + (forward ? 1 : -1), 0, last);
    dialog.chosen_folder_button = static_cast<PlayerFolder>(target);
    return target == now ? DialogAction::none : DialogAction::redraw;
  }
  const Control control = setting_row(row.setting).control;
  // These have no value that could be stepped.
  if (control == Control::button || control == Control::text) return DialogAction::none;
  const EngineSettings before = dialog.draft;
  step(dialog.draft, row.setting, forward, dialog.ceilings);
  return changed_or_redraw(dialog, before);
}

DialogAction step_focused(Dialog& dialog, bool forward) {
  const i32 control = dialog.focused;
  if (on_footer(dialog)) return step_footer(dialog, forward);
  const ScrolledRows rows = open_rows(dialog);
  if (developer_page(dialog) && control >= control::active_only) {
    // Right switches it on and left off, whatever it was before.
    if (control == control::active_only) return developer::set_active_only(dialog, forward);
    const DeveloperRow* row = developer_row(rows.list, control);
    return row ? developer::step(dialog, *row, forward) : DialogAction::none;
  }
  const Row* row = mods_page(dialog) ? nullptr : row_of(rows, control);
  return row ? step_row(dialog, *row, forward) : DialogAction::none;
}

DialogAction use_focused(Dialog& dialog, DialogKey key) {
  // Without a focus, the first key only brings one up and changes no setting.
  if (dialog.focused == control::none) return move_focus(dialog, true);
  // Runs first, so that the player sees the control that is about to change. The rows are opened
  // again afterwards because scrolling may have moved them.
  const DialogAction scrolled = show_focused(dialog);
  const DialogAction action = key == DialogKey::activate ? activate_control(dialog, open_rows(dialog), dialog.focused)
                                                         : step_focused(dialog, key == DialogKey::right);
  // If the key itself had no effect, the scrolling may still need to be reported.
  return action == DialogAction::none ? scrolled : action;
}

DialogAction scroll_by_key(Dialog& dialog, DialogKey key) {
  if (dialog.pressed != control::none) return DialogAction::none;
  const ScrolledRows rows = open_rows(dialog);
  // The page step is smaller than the view, 200 of 236 pixels for ordinary sections, so some of
  // the old content stays visible for orientation.
  const i32 now = rows.scrolling.scroll, page = rows.area.page_step;
  return scroll_to(dialog, key == DialogKey::home      ? 0
                           : key == DialogKey::end     ? rows.scrolling.limit
                           : key == DialogKey::page_up ? now - page
                                                       : now + page);
}

}  // namespace

DialogAction dialog_key(Dialog& dialog, DialogKey key) {
  if (dialog.question_row != no_question) return question_key(dialog, key);
  {
    const ScrolledRows rows = open_rows(dialog);
    if (const auto list = open_list(dialog, rows)) return list_key(dialog, *list, key);
  }
  close_choices(dialog);  // the row of one that was open is gone
  switch (key) {
    case DialogKey::accept:
      // Ends a press that is still held, so that its release finds nothing to click.
      dialog.pressed = control::none;
      dialog.dragging = false;
      return DialogAction::ok;
    case DialogKey::back:
      return cancel_dialog(dialog);
    case DialogKey::up:
    case DialogKey::previous:
      return move_focus(dialog, false);
    case DialogKey::down:
    case DialogKey::next:
      return move_focus(dialog, true);
    case DialogKey::left:
    case DialogKey::right:
    case DialogKey::activate:
      return use_focused(dialog, key);
    case DialogKey::page_up:
    case DialogKey::page_down:
    case DialogKey::home:
    case DialogKey::end:
      return scroll_by_key(dialog, key);
    default:
      return DialogAction::none;
  }
}

}  // namespace zq::ui::engine_settings
