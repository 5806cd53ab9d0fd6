/*
 * Lays out the settings of the open page and works out how far it is scrolled. open_rows first
 * places everything as if unscrolled, derives the scroll limit from where the content ends, and
 * then moves the rectangles up by the clamped scroll. The result is a snapshot that the lookups
 * below take as input: a control's row, the scroll that reveals a row, and the open list of
 * choices.
 */
#include "ui/engine-settings/dialog/rows.h"

#include <algorithm>

#include "ui/engine-settings/dialog/hints.h"
#include "ui/engine-settings/dialog/mods-page.h"

namespace zq::ui::engine_settings {
namespace {

constexpr i32 line_height = 16;
constexpr i32 switch_width = 52, button_width = 76, folder_buttons_width = 180;

// Of a control that stands beside the label; 0 for those below it.
i32 width_beside_label(Setting setting) {
  switch (setting_row(setting).control) {
    case Control::strip: {
      // The cells side by side and 2 pixels more: 4 levels of 20 give 82.
      const Strip strip = strip_of(setting);
      return static_cast<i32>(strip.levels.size()) * strip.cell_width + 2;
    }
    case Control::toggle:
      return switch_width;
    case Control::button:
      return button_width;
    case Control::folder_buttons:
      return folder_buttons_width;
    default:
      return 0;
  }
}

// Fills the line from the right: control, lock text, then the label with what is left, 8 pixels
// apart. A locked switch takes the last 52 pixels, the lock text ends 60 before the right edge,
// and the label 216 before it.
void place_label_line(Row& row, i32 y) {
  constexpr i32 left = geometry::view.x, right = left + geometry::view.width, lock_width = 148;
  const i32 beside = width_beside_label(row.setting);
  const bool locked = row.lock != Lock::none;
  i32 label_end = right;
  // A locked row whose hints already tell the state drops its control, and the lock text moves to
  // the right edge.
  if (beside && !(locked && row.status_hint)) {
    row.control_rect = {right - beside, y, beside, line_height};
    label_end = right - beside - 8;
  }
  if (locked) {
    const i32 lock_end = row.control_rect.width ? label_end : right;
    row.lock_rect = {lock_end - lock_width, y, lock_width, line_height};
    label_end = lock_end - lock_width - 8;
  }
  row.label_rect = {left, y, label_end - left, line_height};
}

// Answers where the row's content ends.
i32 place_below_hints(Row& row, i32 last_hint) {
  const i32 left = geometry::view.x, y = last_hint + 16;
  switch (setting_row(row.setting).control) {
    case Control::slider:
      row.control_rect = {left, y, 189, 14};
      row.value_rect = {left + 199, y, 110, 14};
      return y + 14;
    case Control::choice:
      row.control_rect = {left, y, choice_field_width(row.setting), line_height};
      return y + line_height;
    default:
      return last_hint + geometry::small_line;
  }
}

void place_rows(const Dialog& dialog, ScrolledRows& placed) {
  // Hooks are optional, and so is each function in them. The lock hook receives the lock found so
  // far and its answer replaces it.
  const SectionHooks* hooks = dialog.hooks;
  const Locks locks = shown_locks(dialog);
  const i32 gap = developer_page(dialog) ? 4 : 8;
  const auto settings = section_settings(dialog);
  placed.rows.reserve(settings.size());
  i32 top = geometry::view.y;
  for (const Setting setting : settings) {
    Row row;
    row.setting = setting;
    row.control = control::first_row + static_cast<i32>(placed.rows.size());
    row.lock = lock_of(locks, setting);
    if (hooks && hooks->lock) row.lock = hooks->lock(hooks->user_data, setting, row.lock);
    row.status_hint = hooks && hooks->status_hint ? hooks->status_hint(hooks->user_data, setting)
                                                  : setting == Setting::hardware_acceleration;
    row.top = top;

    const i32 label_line = top + gap + 1;
    place_label_line(row, label_line);
    row.hint_lines = hint_line_count(dialog, setting);
    // Starts one line too high because the loop steps down before it places; the first hint thus
    // lies 18 below the label line. There may be no more than 4 lines, the size of hint_rects.
    i32 hint = label_line + line_height + 2 - geometry::small_line;
    for (std::size_t i = 0; i < row.hint_lines; ++i) {
      hint += geometry::small_line;
      row.hint_rects[i] = {geometry::view.x, hint, geometry::view.width, geometry::small_line};
    }
    top = place_below_hints(row, hint) + gap;
    // Includes the gap above and below, so rows join without holes.
    row.height = top - row.top;
    placed.rows.push_back(row);
  }
  placed.bottom = top;
}

void scroll_rows(ScrolledRows& placed, i32 amount) {
  for (Row& row : placed.rows) {
    row.top -= amount;
    for (SourceRect* rect : {&row.label_rect, &row.lock_rect, &row.control_rect, &row.value_rect})
      *rect = raised(*rect, amount);
    for (SourceRect& rect : row.hint_rects) rect = raised(rect, amount);
  }
  placed.bottom -= amount;
}

void set_scrolling(const Dialog& dialog, ScrolledRows& placed, i32 content, i32 visible) {
  placed.scrolling.content = content;
  // Content of 250 in a view of 181 gives a limit of 69, and a stored scroll of 100 is then used
  // as 69. The dialog keeps its stored value.
  placed.scrolling.limit = std::max(0, content - visible);
  const i32 wanted = dialog.page_scroll[std::min<std::size_t>(static_cast<u8>(dialog.page), page_count - 1)];
  placed.scrolling.scroll = std::clamp(wanted, 0, placed.scrolling.limit);
}

}  // namespace

SourceRect raised(SourceRect rect, i32 amount) {
  // A rectangle of no size marks something absent and stays untouched.
  if (!rect.empty()) rect.y -= amount;
  return rect;
}

ScrolledRows open_rows(const Dialog& dialog) {
  ScrolledRows placed;
  if (mods_page(dialog)) {
    place_mod_rows(dialog, placed);
    // The extent must be taken before scroll_rows, which moves bottom as well.
    set_scrolling(dialog, placed, placed.bottom - placed.area.view.y, placed.area.view.height);
    scroll_rows(placed, placed.scrolling.scroll);
    return placed;
  }
  place_rows(dialog, placed);
  constexpr i32 air_below_rows = 9, air_below_list = 8;
  if (developer_page(dialog)) {
    placed.area = geometry::developer_scroll;
    placed.list = place_developer_rows(dialog);
    set_scrolling(dialog, placed, placed.list.bottom - placed.area.view.y + air_below_list, placed.area.view.height);
    // On this page the list scrolls and sets the limit, while the rows above it stay in place.
    scroll_developer_rows(placed.list, placed.scrolling.scroll);
  } else {
    placed.area = geometry::section_scroll;
    set_scrolling(dialog, placed, placed.bottom - placed.area.view.y + air_below_rows, placed.area.view.height);
    scroll_rows(placed, placed.scrolling.scroll);
  }
  return placed;
}

const Row* row_of(const ScrolledRows& rows, i32 control) {
  // The result points into rows and is valid as long as they are. Numbers beyond the rows, such as
  // the mods page's folder control, give null.
  const i64 index = i64{control} - control::first_row;
  return index >= 0 && index < static_cast<i64>(rows.rows.size()) ? &rows.rows[static_cast<std::size_t>(index)]
                                                                  : nullptr;
}

i32 scroll_showing(const ScrolledRows& rows, std::size_t index) {
  const Scrolling& scrolling = rows.scrolling;
  if (index >= rows.rows.size()) return scrolling.scroll;
  const Row& row = rows.rows[index];
  // The rows are already moved up, so adding the scroll gives the position in the content.
  const i32 top = scrolling.scroll + row.top - rows.area.view.y;
  const i32 end = index + 1 == rows.rows.size() ? scrolling.limit : top + row.height - rows.area.view.height + 1;
  // Moves no further than needed. In a view 181 high at scroll 0, a row 170 down and 40 high has
  // end 30 and top 170, so the answer is 30. For a row taller than the view, top wins and its
  // beginning is shown.
  return std::clamp(std::min(std::max(scrolling.scroll, end), top), 0, scrolling.limit);
}

std::optional<OpenList> open_list(const Dialog& dialog, const ScrolledRows& rows) {
  const Row* row = row_of(rows, dialog.open_choice_row);
  if (!row || row->lock != Lock::none || setting_row(row->setting).control != Control::choice) return {};
  const i32 count = choice_count(row->setting);
  // Holds a reference to the row, so the list must not outlive the rows passed in.
  return OpenList{*row, choice_list(row->control_rect, count), count, shown_choices(count)};
}

}  // namespace zq::ui::engine_settings
