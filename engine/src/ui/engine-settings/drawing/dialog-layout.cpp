/*
 * Turns the state of the dialog into a flat list of rectangles, each with its text, font, letter
 * spacing and the id of its control. Rows are worked out once, for the current scroll position,
 * and then listed from back to front: header and pages, the rows of the page, the footer, an open
 * choice list and last a question. Scrolled rows are dropped unless they are seen whole, and what
 * lies on top first removes the parts that it touches. A control that is locked is still listed
 * but carries control::none as its id.
 */
#include "ui/engine-settings/drawing/dialog-layout.h"

#include <algorithm>

#include "ui/engine-settings/developer/developer-edits.h"
#include "ui/engine-settings/dialog/mods-page.h"
#include "ui/engine-settings/drawing/draw-dialog.h"

namespace zq::ui::engine_settings {
namespace {

// Wholly inside, where touching edges count as inside: in a view from y 0 with height 100, a
// rectangle at y 90 fits with height 10 but not with 11.
bool holds(const SourceRect& view, const SourceRect& rect) {
  return rect.x >= view.x && rect.y >= view.y && rect.x + rect.width <= view.x + view.width &&
         rect.y + rect.height <= view.y + view.height;
}

// Collects the parts while the list methods run in turn. It refers to the dialog, so it must not
// outlive it. dialog_layout fills the fields by position, so their order matters.
struct Lister {
  const Dialog& dialog;
  const ScrolledRows rows;
  const TextWidth regular, small;
  std::vector<LayoutPart> parts{};

  // Takes the text as it is; add_small translates it first. Names, values and composed lines that
  // are already in their final form go through here.
  void add(const SourceRect& rect, std::string text, DialogFont font, i32 id = control::none, i32 spacing = 0) {
    parts.push_back({rect, std::move(text), font, spacing, id});
  }
  void add_small(const SourceRect& rect, std::string_view text, i32 id = control::none, i32 spacing = 0) {
    add(rect, translated(text), DialogFont::small, id, spacing);
  }
  // Both halves carry the id of the whole switch, so the id alone does not tell which half a part
  // is.
  void add_switch(const SourceRect& rect, i32 id) {
    const SwitchHalves halves = switch_halves(rect);
    add_small(halves.off, "OFF", id);
    add_small(halves.on, "ON", id);
  }

  void list_header();
  void list_pages();
  void list_mods();
  void list_row(const Row& row);
  void list_control(const Row& row, i32 id);
  void list_developer_row(const DeveloperRow& row);
  void list_developer_page();
  void list_footer();
  void list_choices();
  void list_question();

  // What follows lies over the others.
  void cover(const SourceRect& rect) {
    // A part that is covered only in a corner goes as well, whole. Call this before adding the
    // parts on top, or they would be removed too.
    std::erase_if(parts, [&rect](const LayoutPart& part) { return !intersection(part.rect, rect).empty(); });
  }
  // Only what is seen whole of what was listed since then.
  void keep_visible(std::size_t first, const SourceRect& view) {
    // Starts at first, so parts listed earlier, such as the header, stay even though they lie
    // outside the view. The order of the remaining parts does not change.
    const auto hidden = std::remove_if(parts.begin() + static_cast<std::ptrdiff_t>(first), parts.end(),
                                       [&view](const LayoutPart& part) { return !holds(view, part.rect); });
    parts.erase(hidden, parts.end());
  }
};

void Lister::list_header() {
  add(geometry::header_mark, "", DialogFont::regular);
  add(geometry::title, translated("OPTIONS"), DialogFont::regular, control::none, 1);
  add_small(geometry::version, dialog.version);
  // Other kinds of lock show no line here; rows and the mods page tell of theirs themselves.
  if (dialog.locks.shared_game_lock == Lock::during_a_game)
    add_small(geometry::shared_game, "Shared game - still running");
}

void Lister::list_pages() {
  for (const Page page : dialog_pages(dialog)) {
    const SourceRect item = dialog_list_item(dialog, page);
    // The text starts 12 pixels inside the item and ends 4 pixels before its right edge, since 16
    // - 12 = 4.
    add({item.x + 12, item.y, item.width - 16, item.height}, translated(page_name(page)), DialogFont::regular,
        page_control(page));
  }
  if (dialog.kind == DialogKind::engine) add(geometry::list_divider, "", DialogFont::regular);
  add_small(geometry::heading, page_heading(dialog.page), control::none, 1);
}

// While mods are locked, the rows, their buttons and the folder button remain listed but lose
// their ids.
void Lister::list_mods() {
  const bool locked = dialog.locks.mod_lock != Lock::none;
  SourceRect line = geometry::mods_lock_text;
  for (const std::string& text : mods_lock_lines(dialog, small)) {
    add(line, text, DialogFont::small);
    line.y += geometry::small_line;
  }
  const std::vector<ModRow> mods = mod_rows(dialog);
  // Mod and row belong together by index, so both lists must have the same order. The smaller size
  // bounds the loop, because either may be shorter.
  for (std::size_t i = 0; i < std::min(mods.size(), rows.rows.size()); ++i) {
    const Row& row = rows.rows[i];
    // Tested row by row instead of with keep_visible, because this method also lists the lock
    // text, folder button and notes, which must not be filtered by the scrolled view.
    if (!holds(rows.area.view, row.control_rect)) continue;
    add(row.control_rect, "", DialogFont::regular, locked ? control::none : row.control);
    if (offers_roll_back(dialog, mods[i].mod))
      add_small(roll_back_button(row), "ROLL BACK", locked ? control::none : roll_back_control(rows, i));
  }
  add_small(geometry::mods_folder_button, "OPEN MODS FOLDER", locked ? control::none : mods_folder_control(rows));
  add_small(geometry::mods_note_first, mods_folders_text);
  add_small(geometry::mods_note_second, mods_folder_line(dialog));
}

// The id comes from the caller, who passes control::none for a locked row; the control is listed
// either way.
void Lister::list_control(const Row& row, i32 id) {
  const SourceRect& rect = row.control_rect;
  if (rect.empty()) return;
  const Setting setting = row.setting;
  switch (setting_row(setting).control) {
    // One part for each level, all with the id of the strip, so the level must be told by the
    // rectangle.
    case Control::strip: {
      const Strip strip = strip_of(setting);
      for (std::size_t level = 0; level < strip.levels.size(); ++level)
        add_small(strip_cell(rect, strip, level), strip.levels[level].caption, id);
      return;
    }
    case Control::slider:
      // The empty text marks the track, which carries the id; the value beside it is a part of its
      // own without one. The value is read from the draft, so it shows changes not yet confirmed.
      add(rect, "", DialogFont::regular, id);
      return add(row.value_rect, value_text(dialog.draft, setting), DialogFont::regular);
    case Control::choice:
      return add(rect, choice_text(setting, choice_index(dialog.draft, setting), dialog.system_language),
                 DialogFont::regular, id);
    case Control::toggle:
      return add_switch(rect, id);
    case Control::button:
      return add_small(rect, button_text(setting), id);
    case Control::folder_buttons:
      for (const auto folder : {PlayerFolder::saves, PlayerFolder::screenshots, PlayerFolder::mods})
        add_small(folder_button(rect, folder), folder_button_text(folder), id);
      return;
    case Control::text:
      return;
  }
}

void Lister::list_row(const Row& row) {
  add(row.label_rect, translated(label_of(row.setting)), DialogFont::regular);
  if (row.lock != Lock::none) {
    const SourceRect& rect = row.lock_rect;
    // The mark is 5 pixels wide and the text starts at 8, which leaves a gap of 3.
    add({rect.x, rect.y, 5, rect.height}, "", DialogFont::regular);
    add_small({rect.x + 8, rect.y, rect.width - 8, rect.height}, lock_text(row.lock));
  }
  for (std::size_t line = 0; line < row.hint_lines; ++line) {
    const SourceRect& rect = row.hint_rects[line];
    // The text is asked for line by line with the width of that line. An empty one is skipped,
    // though its rectangle keeps its room in the row.
    Hint hint = shown_hint(dialog, row.setting, line, rect.width, small);
    if (!hint.text.empty()) add(rect, std::move(hint.text), DialogFont::small);
  }
  list_control(row, row.lock == Lock::none ? row.control : control::none);
}

void Lister::list_developer_row(const DeveloperRow& row) {
  // Depends on the order of DeveloperRowKind: kinds up to and including hack are headings, which
  // get a marker and carry the id on their label. In other rows only the control carries it.
  const bool heading = row.kind <= DeveloperRowKind::hack;
  const i32 id = takes_input(row) ? row.focus : control::none;
  if (heading) add(row.marker_rect, "", DialogFont::regular);
  add(row.label_rect, row.label, row.kind == DeveloperRowKind::area_header ? DialogFont::regular : DialogFont::small,
      heading ? id : control::none);
  if (!row.value_rect.empty()) add(row.value_rect, row.value_text, DialogFont::small);
  // A locked hack loses the id on its switch but may keep it on its label, when the row takes
  // input.
  if (row.kind == DeveloperRowKind::hack) add_switch(row.switch_rect, row.locked ? control::none : id);
  if (row.kind == DeveloperRowKind::switch_item) add_switch(row.control_rect, id);
  if (row.kind == DeveloperRowKind::slider) add(row.control_rect, "", DialogFont::regular, id);
}

void Lister::list_developer_page() {
  const std::size_t first = parts.size();
  for (const DeveloperRow& row : rows.list.rows) list_developer_row(row);
  // The rows scroll but the label, switch and button below do not, so these are added after the
  // filter.
  keep_visible(first, rows.area.view);
  add(geometry::active_only_label, active_only_text(dialog), DialogFont::regular);
  add_switch(geometry::active_only_switch, control::active_only);
  add(geometry::restore_profile_button, "RESTORE PROFILE VALUES", DialogFont::small,
      developer::restore_profile_enabled(dialog) ? control::restore_profile : control::none);
}

void Lister::list_footer() {
  // With nothing to scroll the limit is 0 and no bar is listed, so there is no part with its id.
  if (rows.scrolling.limit > 0) add(rows.area.bar, "", DialogFont::regular, control::scroll_bar);
  add_small(geometry::restore_button, "RESTORE DEFAULTS", control::restore);
  add_small(footer_button(control::cancel), "CANCEL", control::cancel);
  add_small(geometry::ok_button, "OK", control::ok);
}

void Lister::list_choices() {
  const auto list = open_list(dialog, rows);
  if (!list) return;
  cover(list->rect);
  for (i32 place = 0; place < list->shown; ++place) {
    // The list may itself be scrolled: with choice_first 3, place 0 shows choice 3.
    add(choice_item(list->rect, place),
        choice_text(list->row.setting, dialog.choice_first + place, dialog.system_language), DialogFont::regular);
  }
}

void Lister::list_question() {
  if (dialog.question_row == no_question) return;
  const bool roll_back = dialog.question_kind == QuestionKind::roll_back;
  const ModRowText row = mod_row_text(dialog, dialog.question_row);
  // Comes before the question's own parts, and also clears what an open choice list has put under
  // the box.
  cover(geometry::question_box);
  add_small(geometry::question_heading, roll_back ? "ROLL BACK MOD" : "SWITCH MOD");
  add(geometry::question_badge, "", DialogFont::regular);
  // Names come from mods and can have any length, so they are cut to the width of their rectangle.
  add(geometry::question_title, cut_text(row.name, geometry::question_title.width, regular), DialogFont::regular);
  add(geometry::question_version, cut_text(question_version_text(dialog, row), geometry::question_version.width, small),
      DialogFont::small);
  SourceRect line = geometry::question_first_line;
  for (std::string& text : question_text_lines(dialog, small).lines) {
    add(line, std::move(text), DialogFont::small);
    line.y += geometry::small_line;
  }
  add_small(question_no_rect(dialog), "CANCEL", control::question_no);
  add_small(question_yes_rect(dialog), roll_back ? "ROLL BACK" : "SWITCH", control::question_yes);
}

}  // namespace

// The fonts may be null; widths are then estimated at 7 pixels a character, so a layout can be had
// without loading fonts.
std::vector<LayoutPart> dialog_layout(const Dialog& dialog, const DialogFonts* fonts) {
  Lister lister{dialog, open_rows(dialog), width_in(fonts, DialogFont::regular), width_in(fonts, DialogFont::small)};
  lister.list_header();
  lister.list_pages();
  if (mods_page(dialog)) {
    lister.list_mods();
  } else {
    // Taken after header and pages, so that the filter below touches only the rows.
    const std::size_t first = lister.parts.size();
    for (const Row& row : lister.rows.rows) lister.list_row(row);
    lister.keep_visible(first, geometry::view);
  }
  if (developer_page(dialog)) lister.list_developer_page();
  // The order from here on matters: the footer must be listed before the choices and the question,
  // whose cover calls can remove only what is already in the list.
  lister.list_footer();
  lister.list_choices();
  lister.list_question();
  // A member of a local object is not moved by itself on return; without std::move the whole list
  // would be copied.
  return std::move(lister.parts);
}

}  // namespace zq::ui::engine_settings
