/*
 * Turns pointer, finger and wheel events into changes of the dialog and returns what the caller
 * has to do next. A handler looks for an open question first, then an open choice list, then the
 * page, so that whatever is on top gets the event alone. A press is remembered in the dialog,
 * moves then drag or hover, and a release acts only if it ends on what was pressed. Fingers share
 * the pointer's path after their point is shifted to a nearby target, and the shift is kept until
 * the release. Rows are laid out anew for an event, because earlier ones may have scrolled or
 * changed them.
 */
#include "ui/engine-settings/dialog/dialog-input.h"

#include <algorithm>
#include <cmath>

#include "ui/engine-settings/developer/developer-edits.h"
#include "ui/engine-settings/dialog/dialog-steps.h"
#include "ui/engine-settings/dialog/mods-page.h"

namespace zq::ui::engine_settings {
namespace {

struct Point {
  i32 x = 0, y = 0;
};

DialogAction redraw_if(bool changed) { return changed ? DialogAction::redraw : DialogAction::none; }

bool question_open(const Dialog& dialog) { return dialog.question_row != no_question; }

i32 question_button_at(const Dialog& dialog, Point at) {
  if (question_yes_rect(dialog).contains(at.x, at.y)) return control::question_yes;
  return question_no_rect(dialog).contains(at.x, at.y) ? control::question_no : control::none;
}

void note_pointer(Dialog& dialog, Point at) {
  dialog.pointer_seen = true;
  dialog.pointer_x = at.x;
  dialog.pointer_y = at.y;
}

// While a finger presses, it stands for the point that it was taken to.
Point meant_point(const Dialog& dialog, Point at) {
  // With nothing pressed the offset has no meaning. A finger at 100 that was taken to 106 counts
  // as 116 once it has moved to 110.
  if (dialog.pressed == control::none && dialog.choice_pressed < 0) return at;
  return {at.x + dialog.finger_offset_x, at.y + dialog.finger_offset_y};
}

i32 choice_at(const Dialog& dialog, const OpenList& list, Point at) {
  for (i32 place = 0; place < list.shown; ++place) {
    // Places count from the top of the visible part, items from the start of the list: with
    // choice_first at 3, the second place holds item 4.
    const i32 item = dialog.choice_first + place;
    if (item < list.count && choice_item(list.rect, place).contains(at.x, at.y)) return item;
  }
  return -1;
}

PlayerFolder folder_under(const ScrolledRows& rows, i32 control, Point at) {
  const Row* row = row_of(rows, control);
  return row && row->setting == Setting::your_files ? folder_button_at(row->control_rect, at.x, at.y)
                                                    : PlayerFolder::none;
}

// Sliders take the stop below the pointer.
DialogAction follow(Dialog& dialog, const ScrolledRows& rows, Point at) {
  // The scroll bar comes first because it belongs to no row. Subtracting the grab distance keeps
  // the thumb under the pointer at the point where it was taken, instead of jumping to its top
  // edge.
  if (dialog.pressed == control::scroll_bar)
    return scroll_to(dialog, scroll_at(rows.area, at.y - dialog.thumb_grab, rows.scrolling));
  if (const DeveloperRow* row = developer_page(dialog) ? developer_row(rows.list, dialog.pressed) : nullptr)
    return developer::drag_to(dialog, *row, at.x);
  const Row* row = row_of(rows, dialog.pressed);
  if (!row) return DialogAction::none;
  // Has to be copied before set_stop changes the draft, as changed_or_redraw is given the earlier
  // state.
  const EngineSettings before = dialog.draft;
  const i32 stops = stops_of(before, row->setting, dialog.ceilings);
  set_stop(dialog.draft, row->setting, stop_at(row->control_rect, at.x, stops), dialog.ceilings);
  return changed_or_redraw(dialog, before);
}

DialogAction take_scroll_bar(Dialog& dialog, const ScrolledRows& rows, Point at) {
  const SourceRect thumb = scroll_thumb(rows.area, rows.scrolling);
  dialog.dragging = true;
  dialog.thumb_grab = at.y - thumb.y;
  // A press beside the thumb brings its middle to the pointer: with a thumb 40 high, a press at
  // 150 aims its top at 130. The action from follow can be dropped, since taking the bar redraws
  // anyway.
  if (dialog.thumb_grab < 0 || dialog.thumb_grab >= thumb.height) {
    dialog.thumb_grab = thumb.height / 2;
    follow(dialog, rows, at);
  }
  return DialogAction::redraw;
}

bool is_slider(const Dialog& dialog, const ScrolledRows& rows, i32 control) {
  if (const DeveloperRow* row = developer_page(dialog) ? developer_row(rows.list, control) : nullptr)
    return row->kind == DeveloperRowKind::slider;
  const Row* row = row_of(rows, control);
  return row && setting_row(row->setting).control == Control::slider;
}

// A click on a row of an ordinary page, which may mean a part of its control.
DialogAction click_row(Dialog& dialog, const ScrolledRows& rows, const Row& row, Point at) {
  const SourceRect& rect = row.control_rect;
  const EngineSettings before = dialog.draft;
  switch (setting_row(row.setting).control) {
    case Control::strip:
      set_strip_level(dialog.draft, row.setting, level_at(rect, strip_of(row.setting), at.x));
      return changed_or_redraw(dialog, before);
    case Control::toggle:
      // The half that is hit decides the state, rather than each click flipping it, so a click on
      // the half already chosen leaves the setting alone.
      set_switch(dialog.draft, row.setting, at.x >= rect.x + rect.width / 2);
      return changed_or_redraw(dialog, before);
    case Control::folder_buttons: {
      const PlayerFolder folder = folder_button_at(rect, at.x, at.y);
      // Both the press and later moves note the folder button under the pointer, and the release
      // has to match that note. A gap between the buttons means no folder.
      if (folder == PlayerFolder::none || folder != dialog.hovered_folder_button) return DialogAction::redraw;
      // Must be set before press_row_button, which is handed only the setting and not the folder.
      dialog.chosen_folder_button = folder;
      return press_row_button(dialog, row.setting);
    }
    default:
      return activate_control(dialog, rows, row.control);
  }
}

DialogAction click(Dialog& dialog, const ScrolledRows& rows, i32 control, Point at) {
  if (developer_page(dialog)) {
    if (control == control::active_only) {
      const SourceRect& rect = geometry::active_only_switch;
      return developer::set_active_only(dialog, at.x >= rect.x + rect.width / 2);
    }
    if (const DeveloperRow* row = developer_row(rows.list, control)) return developer::release_on(dialog, *row, at.x);
  }
  // Rows of the mods page are not divided by position here; their control goes to activate_control
  // as a whole.
  const Row* row = mods_page(dialog) ? nullptr : row_of(rows, control);
  return row ? click_row(dialog, rows, *row, at) : activate_control(dialog, rows, control);
}

// --- Fingers ---

// The point that a finger means: the nearest within reach, the first of equals.
struct Nearest {
  Point finger, meant;
  i64 least;  // squared distance, not included

  // offer wants a distance strictly below least, so the extra 1 lets a target at exactly the reach
  // count: for a reach of 10 the limit is 101, and 100 passes. The strict test also makes the
  // first of two equals win, so the order of the offers matters.
  Nearest(Point at, i32 reach) : finger(at), meant(at), least(i64{reach} * reach + 1) {}

  static Point in(const SourceRect& rect, Point at) {
    // The last pixel inside is one short of x plus width: for a rectangle at 10 that is 20 wide, a
    // finger at 35 is taken to 29.
    return {std::clamp(at.x, rect.x, rect.x + rect.width - 1), std::clamp(at.y, rect.y, rect.y + rect.height - 1)};
  }
  // `counts(point)` may refuse a target that something else covers.
  template <class Counts>
  void offer(const SourceRect& rect, Counts&& counts) {
    // An empty rectangle would give std::clamp an upper bound below its lower one, which is
    // undefined.
    if (rect.empty()) return;
    const Point point = in(rect, finger);
    const i64 dx = point.x - finger.x, dy = point.y - finger.y, distance = dx * dx + dy * dy;
    // The distance is tested first, so the hit test behind counts runs only for targets that could
    // win.
    if (distance >= least || !counts(point)) return;
    least = distance;
    meant = point;
  }
  void offer(const SourceRect& rect) {
    offer(rect, [](Point) { return true; });
  }
};

void offer_controls(const Dialog& dialog, const ScrolledRows& rows, Nearest& nearest) {
  const auto offer = [&](i32 control, const SourceRect& rect) {
    // The candidate point must really hit the control it is offered for. A target that is covered
    // there is refused, and a farther one may still win.
    nearest.offer(rect, [&](Point at) { return control_at(dialog, rows, at.x, at.y) == control; });
  };
  if (developer_page(dialog)) {
    for (const DeveloperRow& row : rows.list.rows)
      if (takes_input(row)) offer(row.focus, intersection(row.control_rect, rows.area.view));
    offer(control::active_only, geometry::active_only_switch);
    offer(control::restore_profile, geometry::restore_profile_button);
  }
  const SourceRect& view = mods_page(dialog) ? rows.area.view : geometry::view;
  if (mods_page(dialog)) {
    for (std::size_t i = 0; i < rows.rows.size(); ++i)
      offer(roll_back_control(rows, i), intersection(roll_back_button(rows.rows[i]), view));
  }
  // Only the part of a control inside the view is offered; for a row scrolled out of sight it is
  // empty and offer skips it.
  for (const Row& row : rows.rows) offer(row.control, intersection(row.control_rect, view));
  if (mods_page(dialog)) offer(mods_folder_control(rows), geometry::mods_folder_button);
  if (rows.scrolling.limit > 0) offer(control::scroll_bar, rows.area.bar_hit);
  for (const i32 button : {control::restore, control::cancel, control::ok}) offer(button, footer_button(button));
  for (const Page page : dialog_pages(dialog)) offer(page_control(page), dialog_list_item(dialog, page));
}

Point point_for_finger(const Dialog& dialog, Point at, i32 reach) {
  Nearest nearest{at, reach};
  if (question_open(dialog)) {
    nearest.offer(question_yes_rect(dialog));
    nearest.offer(question_no_rect(dialog));
    return nearest.meant;
  }
  const ScrolledRows rows = open_rows(dialog);
  if (const auto list = open_list(dialog, rows)) {
    if (list->row.control_rect.contains(at.x, at.y)) return at;  // closes the list
    for (i32 place = 0; place < list->shown; ++place) nearest.offer(choice_item(list->rect, place));
    return nearest.meant;
  }
  // A finger that already hits a control keeps its exact point, which matters for sliders and for
  // controls with several parts.
  if (control_at(dialog, rows, at.x, at.y) == control::none) offer_controls(dialog, rows, nearest);
  return nearest.meant;
}

}  // namespace

DialogAction dialog_pointer_move(Dialog& dialog, i32 x, i32 y) {
  const Point at = meant_point(dialog, {x, y});
  note_pointer(dialog, at);
  if (question_open(dialog)) {
    const i32 before = std::exchange(dialog.hovered, question_button_at(dialog, at));
    return redraw_if(dialog.hovered != before);
  }

  const ScrolledRows rows = open_rows(dialog);
  if (const auto list = open_list(dialog, rows)) {
    const i32 item = choice_at(dialog, *list, at);
    // Moving off the items keeps the last highlight, so the keyboard can go on from there.
    if (item < 0 || item == dialog.choice_highlight) return DialogAction::none;
    dialog.choice_highlight = item;
    return DialogAction::redraw;
  }
  if (dialog.dragging) return follow(dialog, rows, at);

  const i32 hovered = control_at(dialog, rows, at.x, at.y);
  const PlayerFolder folder = folder_under(rows, hovered, at);
  const bool changed = hovered != dialog.hovered || folder != dialog.hovered_folder_button;
  dialog.hovered = hovered;
  dialog.hovered_folder_button = folder;
  return redraw_if(changed);
}

DialogAction dialog_pointer_down(Dialog& dialog, i32 x, i32 y) {
  const Point at{x, y};
  // An offset left from an earlier finger would shift the moves that follow this press.
  dialog.finger_offset_x = dialog.finger_offset_y = 0;
  note_pointer(dialog, at);
  dialog.dragging = false;
  if (question_open(dialog)) {
    dialog.hovered = dialog.pressed = question_button_at(dialog, at);
    return redraw_if(dialog.pressed != control::none);
  }
  const ScrolledRows rows = open_rows(dialog);
  if (const auto list = open_list(dialog, rows)) {
    dialog.pressed = control::none;
    const i32 item = choice_at(dialog, *list, at);
    if (item < 0) {
      close_choices(dialog);
    } else {
      // Only noted here; the item is chosen on release, and only if the pointer is still on it.
      dialog.choice_pressed = dialog.choice_highlight = item;
    }
    return DialogAction::redraw;
  }

  dialog.hovered = dialog.pressed = control_at(dialog, rows, x, y);
  if (dialog.pressed == control::none) return DialogAction::none;
  if (dialog.pressed == control::scroll_bar) return take_scroll_bar(dialog, rows, at);
  // Focus moves to the pressed control only if something already had it, so a press alone does not
  // bring up a focus.
  if (dialog.focused != control::none) dialog.focused = dialog.pressed;
  dialog.hovered_folder_button = folder_under(rows, dialog.pressed, at);
  if (!is_slider(dialog, rows, dialog.pressed)) return DialogAction::redraw;
  // Sliders answer to the press itself: the value jumps to the pointer at once and follows it from
  // then on.
  dialog.dragging = true;
  return follow(dialog, rows, at);
}

DialogAction dialog_finger_down(Dialog& dialog, i32 x, i32 y, i32 reach) {
  const Point meant = reach > 0 ? point_for_finger(dialog, {x, y}, reach) : Point{x, y};
  const DialogAction action = dialog_pointer_down(dialog, meant.x, meant.y);
  // Comes after dialog_pointer_down, which clears the offsets. They are set only if the press took
  // hold of something, as a touch on empty ground has nothing to stay aligned with.
  if (dialog.pressed != control::none || dialog.choice_pressed >= 0) {
    dialog.finger_offset_x = meant.x - x;
    dialog.finger_offset_y = meant.y - y;
  }
  return action;
}

DialogAction dialog_pointer_up(Dialog& dialog, i32 x, i32 y) {
  // Needs the offsets and the pressed state, so it must run before either is reset below.
  const Point at = meant_point(dialog, {x, y});
  dialog.finger_offset_x = dialog.finger_offset_y = 0;
  note_pointer(dialog, at);
  if (question_open(dialog)) {
    const i32 pressed = std::exchange(dialog.pressed, control::none);
    dialog.hovered = question_button_at(dialog, at);
    if (pressed == control::none) return DialogAction::none;
    return dialog.hovered == pressed ? answer_question(dialog, pressed == control::question_yes) : DialogAction::redraw;
  }
  const ScrolledRows rows = open_rows(dialog);
  if (const auto list = open_list(dialog, rows)) {
    const i32 pressed = std::exchange(dialog.choice_pressed, -1);
    if (pressed < 0) return DialogAction::none;
    return choice_at(dialog, *list, at) == pressed ? choose(dialog, list->row.setting, pressed) : DialogAction::redraw;
  }

  const i32 pressed = std::exchange(dialog.pressed, control::none);
  const bool dragged = std::exchange(dialog.dragging, false);
  dialog.thumb_grab = 0;
  if (pressed == control::none) return DialogAction::none;
  dialog.hovered = control_at(dialog, rows, at.x, at.y);
  // A drag has already applied its values while moving, so its release must not count as a click
  // as well.
  const DialogAction action =
      dialog.hovered == pressed && !dragged ? click(dialog, rows, pressed, at) : DialogAction::none;
  // Even a press that ends elsewhere asks for a redraw, because the pressed state has changed.
  return action == DialogAction::none ? DialogAction::redraw : action;
}

DialogAction dialog_wheel(Dialog& dialog, i32 x, i32 y, f32 amount) {
  constexpr f32 pixels_a_notch = 24;
  // NaN or infinity could not be converted to whole pixels below. The wheel also rests during a
  // press, so that the rows do not move under a held control.
  if (!std::isfinite(amount) || !geometry::whole.contains(x, y) || dialog.pressed != control::none ||
      question_open(dialog))
    return DialogAction::none;
  note_pointer(dialog, {x, y});
  const ScrolledRows rows = open_rows(dialog);
  if (const auto list = open_list(dialog, rows)) {
    if (!list->rect.contains(x, y)) return DialogAction::none;
    const i32 before = dialog.choice_first;
    // Limited before the conversion, as a float outside the range of i32 makes the cast undefined.
    // A positive amount goes towards the start: 2 notches take choice_first from 5 to 3.
    const f32 items = std::clamp(std::round(amount), -1000.0f, 1000.0f);
    scroll_choices_to(dialog, *list, before - static_cast<i32>(items));
    return redraw_if(dialog.choice_first != before);
  }

  const i32 limit = rows.scrolling.limit;
  if (limit < 1) {
    dialog.wheel_rest = 0;
    return DialogAction::none;
  }
  const f32 most = static_cast<f32>(limit + 1);
  // Fractions are carried over so that fine wheels are not lost: an amount of 0.1 is 2.4 pixels,
  // so two steps move 2 pixels each and the third, with 0.8 carried, moves 3. One more than the
  // limit is enough to reach either end from anywhere.
  const f32 way = std::clamp(-pixels_a_notch * amount + dialog.wheel_rest, -most, most);
  const i32 target = rows.scrolling.scroll + static_cast<i32>(way);
  dialog.wheel_rest = way - std::trunc(way);
  // A remainder that points past an end is dropped, or it would eat into the first movement back.
  if ((target <= 0 && dialog.wheel_rest < 0) || (target >= limit && dialog.wheel_rest > 0)) dialog.wheel_rest = 0;
  return scroll_to(dialog, target);
}

}  // namespace zq::ui::engine_settings
