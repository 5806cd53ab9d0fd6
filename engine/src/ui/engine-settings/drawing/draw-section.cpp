// The open page of the settings dialog.
#include <algorithm>

#include "ui/engine-settings/developer/developer-edits.h"
#include "ui/engine-settings/dialog/hints.h"
#include "ui/engine-settings/dialog/mods-page.h"
#include "ui/engine-settings/drawing/draw-dialog.h"

namespace zq::ui::engine_settings {
namespace {

// Counts a pressed control as pointed at, so it keeps its bright look when the pointer leaves it
// during a drag.
bool points_at(const Dialog& dialog, i32 control) { return dialog.hovered == control || dialog.pressed == control; }

ButtonState button_state(const Dialog& dialog, i32 control) {
  // Held also needs the pointer over the control, unlike the hovered look, which lasts as long as
  // the press.
  return {points_at(dialog, control), dialog.hovered == control && dialog.pressed == control,
          dialog.focused == control};
}

// Of a button that stays dark until the press is over, wherever the pointer is.
ButtonState mods_button_state(const Dialog& dialog, i32 control) {
  return {points_at(dialog, control), dialog.pressed == control, dialog.focused == control};
}

// Widened, so that the rings around focused controls are whole.
SourceRect widened(const SourceRect& view) { return {view.x - 2, view.y, view.width + 4, view.height}; }

// --- Rows of settings ---

void draw_strip(const TextBrush& brush, const Dialog& dialog, const Row& row, const ControlState& state) {
  const SourceRect& rect = row.control_rect;
  const Strip strip = strip_of(row.setting);
  // An index into strip.levels; the cell with this index alone is filled, in the duller colour
  // when the row is locked.
  const std::size_t current = strip_level(dialog.draft, row.setting);
  fill(brush, rect, colour::well);
  outline(brush, rect, state.hovered ? colour::control_hover : colour::edge);
  for (std::size_t level = 0; level < strip.levels.size(); ++level) {
    const SourceRect cell = strip_cell(rect, strip, level);
    if (level == current) fill(brush, cell, state.locked ? colour::control_hover : colour::accent);
    draw_boxed_text(brush, strip.levels[level].caption, cell,
                    level == current ? colour::on_accent : colour::button_text, {.align = Align::centre});
  }
}

void draw_choice(const TextBrush& brush, const Dialog& dialog, const Row& row, const ControlState& state) {
  const SourceRect& rect = row.control_rect;
  // Only marks the control as open; the list itself is drawn by draw_choices after the section, so
  // that it lies above the other rows.
  const bool open = dialog.open_choice_row == row.control;
  fill(brush, rect, colour::well);
  outline(brush, rect, open ? colour::accent : state.hovered ? colour::control_hover : colour::edge);
  // Leaves 6 on the left and 16 on the right for the arrow: in a control 100 wide, the text has 6
  // to 83 and the 7 wide arrow starts at 88. The clip keeps long texts from running beneath it.
  const SourceRect room{rect.x + 6, rect.y, rect.width - 22, rect.height};
  const auto clipped = clipped_to(brush.placement, room);
  if (!clipped.clip.empty()) {
    draw_boxed_text({brush.surface, clipped, brush.fonts},
                    choice_text(row.setting, choice_index(dialog.draft, row.setting), dialog.system_language), room,
                    colour::text, {.font = DialogFont::regular, .wording = Wording::caption});
  }
  mark(brush, marks::choice_arrow, rect.x + rect.width - 12, rect.y + (rect.height - 4) / 2,
       open ? colour::accent : colour::button_text);
}

void draw_folder_buttons(const TextBrush& brush, const Dialog& dialog, const Row& row) {
  for (const auto folder : {PlayerFolder::saves, PlayerFolder::screenshots, PlayerFolder::mods}) {
    // The three buttons share the row's control id, so the id alone would light them together;
    // hovered_folder_button tells which one is meant. Focus is passed as false because draw_row
    // puts the ring around the chosen button.
    const bool hovered = points_at(dialog, row.control) && dialog.hovered_folder_button == folder;
    draw_button(brush, folder_button(row.control_rect, folder), folder_button_text(folder), ButtonKind::sinking,
                {hovered, hovered && dialog.pressed == row.control, false});
  }
}

void draw_control(const TextBrush& brush, const Dialog& dialog, const Row& row) {
  const bool locked = row.lock != Lock::none;
  // A locked control doesn't react to the pointer, whatever the dialog says is hovered.
  const ControlState state{!locked && points_at(dialog, row.control), locked};
  const SourceRect& rect = row.control_rect;
  if (rect.empty()) return;
  switch (setting_row(row.setting).control) {
    case Control::slider:
      // The stop and the number of stops are taken from the same draft and ceilings, so that the
      // knob's place fits the scale it is drawn on.
      draw_slider(brush, rect, stop_of(dialog.draft, row.setting, dialog.ceilings),
                  stops_of(dialog.draft, row.setting, dialog.ceilings), state);
      return draw_boxed_text(brush, value_text(dialog.draft, row.setting), row.value_rect, colour::text,
                             {.font = DialogFont::regular, .align = Align::right, .wording = Wording::caption});
    case Control::strip:
      return draw_strip(brush, dialog, row, state);
    case Control::choice:
      return draw_choice(brush, dialog, row, state);
    case Control::toggle:
      return draw_switch(brush, rect, switch_on(dialog.draft, row.setting), state);
    case Control::button: {
      ButtonState button = button_state(dialog, row.control);
      button.focused = false;  // drawn with the row
      return draw_button(brush, rect, button_text(row.setting), ButtonKind::primary, button);
    }
    case Control::folder_buttons:
      return draw_folder_buttons(brush, dialog, row);
    // The row consists of its label and hints, which draw_row has already drawn.
    case Control::text:
      return;
  }
}

// Holds the 5 wide padlock and a gap of 3. The label is cut with the same number, so it can't run
// into the padlock.
constexpr i32 padlock_room = 8;

// Where the reason of a lock begins; it ends beside the control.
i32 lock_left(const TextBrush& brush, const Row& row) {
  const SourceRect& rect = row.lock_rect;
  // Aligns the reason to the right by measuring it in translation: in a rectangle from 200 with
  // width 150, a text 90 wide starts at 260.
  return rect.x + rect.width - dialog_text_width(brush.fonts, DialogFont::small, translated(lock_text(row.lock)));
}

void draw_lock(const TextBrush& brush, const Row& row) {
  constexpr i32 status_height = 26;  // the hints of a status stay bright
  const SourceRect& view = geometry::view;
  // Dims before the reason and the padlock are drawn, so that these two stay bright. Starting one
  // below row.top spares the rule between the rows, and the height is one less so that the next
  // row isn't touched.
  dim(brush, {view.x, row.top + 1, view.width, row.status_hint ? status_height : row.height - 1});
  const SourceRect& rect = row.lock_rect;
  const i32 left = lock_left(brush, row);
  draw_boxed_text(brush, lock_text(row.lock), {left, rect.y, rect.x + rect.width - left, rect.height}, colour::lock);
  mark(brush, marks::padlock, left - padlock_room, rect.y + (rect.height - 7) / 2, colour::lock);
}

// Cut where a lock begins.
std::string label_text(const TextBrush& brush, const Row& row) {
  // Translated here because cutting needs the final words; draw_row then passes the result on as a
  // caption.
  std::string label = translated(label_of(row.setting));
  if (row.lock == Lock::none) return label;
  // The room ends where the padlock begins: with the reason at 260 and the label at 160, it is 260
  // - 8 - 160 = 92.
  return cut_text(label, lock_left(brush, row) - padlock_room - row.label_rect.x,
                  width_in(&brush.fonts, DialogFont::regular));
}

void draw_hints(const TextBrush& brush, const Dialog& dialog, const Row& row) {
  const TextWidth small = width_in(&brush.fonts, DialogFont::small);
  for (std::size_t line = 0; line < row.hint_lines; ++line) {
    const SourceRect& rect = row.hint_rects[line];
    // Asked again for each line with that line's own width, since the lines of a hint needn't be
    // equally wide.
    const Hint hint = shown_hint(dialog, row.setting, line, rect.width, small);
    if (hint.text.empty()) continue;
    // The sides come from the line but the top and bottom from the whole view, so the text is cut
    // at its width and not at the line's height.
    const auto clipped = clipped_to(brush.placement, {rect.x, geometry::view.y, rect.width, geometry::view.height});
    if (clipped.clip.empty()) continue;
    draw_boxed_text({brush.surface, clipped, brush.fonts}, hint.text, rect,
                    hint.emphasised ? colour::lock : colour::hint, {.wording = Wording::caption});
  }
}

void draw_row(const TextBrush& brush, const Dialog& dialog, const Row& row) {
  fill(brush, {geometry::view.x, row.top, geometry::view.width, 1}, colour::rule);
  draw_boxed_text(brush, label_text(brush, row), row.label_rect, colour::text,
                  {.font = DialogFont::regular, .wording = Wording::caption});
  draw_hints(brush, dialog, row);
  draw_control(brush, dialog, row);
  // The lock comes last because it dims what the row has drawn so far. A locked row gets no ring
  // even while it has the focus.
  if (row.lock != Lock::none) {
    draw_lock(brush, row);
  } else if (dialog.focused == row.control) {
    // This row holds several buttons under one id, so the ring goes around the chosen button
    // instead of the whole control.
    const bool folders = row.setting == Setting::your_files;
    focus_ring(brush, folders ? folder_button(row.control_rect, dialog.chosen_folder_button) : row.control_rect);
  }
}

// --- The developer page's list ---

void draw_developer_row(const TextBrush& brush, const Dialog& dialog, const DeveloperRow& row) {
  // Relies on the order of DeveloperRowKind: what comes up to hack counts as a heading, so a new
  // kind placed before it would become one. Headings stay usable when locked, so that they can
  // still be opened and closed.
  const bool heading = row.kind <= DeveloperRowKind::hack, usable = heading || !row.locked;
  // The test for control::none matters: when nothing is hovered or pressed, the dialog's ids can
  // equal the none of a row that can't be focused, and such rows would light up.
  const bool hovered = usable && row.focus != control::none && points_at(dialog, row.focus);
  // Kept apart from the row's own hover: a locked heading still lights its background, but its
  // switch doesn't respond.
  const ControlState state{hovered && !row.locked, row.locked};
  const SourceRect& rect = row.control_rect;
  if (heading) {
    // Starts one lower to spare the rule that draw_developer_list has put at the top of an area.
    if (hovered) fill(brush, {rect.x, rect.y + 1, rect.width, rect.height - 1}, colour::hover);
    mark(brush, row.open ? marks::open_arrow : marks::closed_arrow, row.marker_rect.x, row.marker_rect.y,
         hovered ? colour::text : colour::hint);
  }

  BoxedText how;
  // Rows that the switch below doesn't name keep the bright colour and the default style.
  const Colour* ink = &colour::text;
  switch (row.kind) {
    case DeveloperRowKind::area_header:
      how.font = DialogFont::regular;
      break;
    case DeveloperRowKind::hack:
      if (!row.on) ink = &colour::hint;
      break;
    case DeveloperRowKind::hack_name:
      ink = &colour::quiet;
      how.wording = Wording::as_it_is;
      break;
    case DeveloperRowKind::text_line:
      ink = &colour::hint;
      break;
    case DeveloperRowKind::next_match_note:
      ink = &colour::lock;
      break;
    default:
      break;
  }
  draw_boxed_text(brush, row.label, row.label_rect, *ink, how);
  draw_boxed_text(brush, row.value_text, row.value_rect,
                  row.kind == DeveloperRowKind::area_header ? colour::hint : colour::text, {.align = Align::right});

  // A hack's switch takes up only part of its row, while other kinds use the whole control
  // rectangle. Dimming goes by the same choice, so the name of a locked hack stays bright.
  const SourceRect& toggle = row.kind == DeveloperRowKind::hack ? row.switch_rect : rect;
  if (row.kind == DeveloperRowKind::hack || row.kind == DeveloperRowKind::switch_item) {
    draw_switch(brush, toggle, row.on, state);
  } else if (row.kind == DeveloperRowKind::slider) {
    draw_slider(brush, rect, row.stop, row.stop_count, state);
  }
  if (row.locked) dim(brush, toggle);
  if (!usable || row.focus == control::none || dialog.focused != row.focus) return;
  // A heading is outlined within its own rectangle; a slider or switch gets the ring around it.
  heading ? outline(brush, rect, colour::accent) : focus_ring(brush, rect);
}

void draw_developer_list(const TextBrush& brush, const Dialog& dialog, const ScrolledRows& rows) {
  const SourceRect& view = rows.area.view;
  // Wider than the view by 2 on both sides, for the rings, but not higher, so that scrolled rows
  // end at its top and bottom.
  const auto clipped = clipped_to(brush.placement, widened(view));
  if (!clipped.clip.empty()) {
    const TextBrush inside{brush.surface, clipped, brush.fonts};
    for (const DeveloperRow& row : rows.list.rows) {
      // Leaves out rows wholly outside and lets the clip cut the others: in a view from 100, a row
      // at 92 with height 12 still shows its lower 4.
      if (row.y + row.height <= view.y || row.y >= view.y + view.height) continue;
      // Compares addresses to find the first row, which has no area above it to be parted from.
      // This works because row is a reference into the list and not a copy.
      if (row.kind == DeveloperRowKind::area_header && &row != &rows.list.rows.front())
        fill(inside, {view.x, row.y, view.width, 1}, colour::rule);
      draw_developer_row(inside, dialog, row);
    }
  }
  // From here on the unclipped brush is used, as these controls stand outside the scrolled view
  // and don't move with it.
  fill(brush, {view.x, view.y + view.height, view.width, 1}, colour::rule);
  draw_boxed_text(brush, active_only_text(dialog), geometry::active_only_label, colour::text,
                  {.font = DialogFont::regular});
  draw_switch(brush, geometry::active_only_switch, dialog.developer.active_only,
              {points_at(dialog, control::active_only), false});
  if (dialog.focused == control::active_only) focus_ring(brush, geometry::active_only_switch);

  constexpr std::string_view restore = "RESTORE PROFILE VALUES";
  if (developer::restore_profile_enabled(dialog)) {
    draw_button(brush, geometry::restore_profile_button, restore, ButtonKind::secondary,
                button_state(dialog, control::restore_profile));
  } else {
    // Drawn by hand without asking for the button's state, so a disabled button shows neither
    // hover, press nor focus.
    outline(brush, geometry::restore_profile_button, colour::edge);
    draw_boxed_text(brush, restore, geometry::restore_profile_button, colour::dim, {.align = Align::centre});
  }
}

// --- The mods page ---

void draw_mod_row(const TextBrush& brush, const Dialog& dialog, const ScrolledRows& rows, std::size_t index,
                  const ModRow& mod) {
  // The index must belong to the same mod in both lists: it picks the row's rectangles here and
  // the roll back control further down.
  const Row& row = rows.rows[index];
  const ModRowText text = mod_row_text(dialog, mod.mod);
  const TextWidth regular = width_in(&brush.fonts, DialogFont::regular),
                  small = width_in(&brush.fonts, DialogFont::small);
  const bool locked = row.lock != Lock::none, hovered = !locked && points_at(dialog, row.control);
  const SourceRect& box = row.control_rect;
  // Playing outranks hovering for both the fill and the outline.
  fill(brush, box, mod.playing ? colour::list_selected : hovered ? colour::hover : colour::list);
  outline(brush, box, mod.playing ? colour::accent : hovered ? colour::control_hover : colour::edge);
  draw_badge(brush, {box.x + 4, box.y + (box.height - 20) / 2, 20, 20}, text, mod.mod == question_without_mod);

  const bool roll_back = offers_roll_back(dialog, mod.mod);
  const SourceRect& value = row.value_rect;
  // The version gets at most a third of the room and is cut beyond that: of 240, a text 100 wide
  // gets 80, and one 50 wide keeps 50. Its left side then limits the name.
  const i32 version_width = std::min(small(text.version), value.width / 3),
            version_x = value.x + value.width - version_width;
  draw_boxed_text(brush, cut_text(text.version, version_width, small),
                  {version_x, value.y, version_width, value.height}, colour::hint,
                  {.align = Align::right, .wording = Wording::caption});

  const std::string playing = translated("PLAYING");
  // Includes the gap of 6 before the word, and is zero for other mods, so their names can use that
  // room.
  const i32 playing_width = mod.playing ? small(playing) + 6 : 0;
  const SourceRect& label = row.label_rect;
  // Reserves the playing mark before the name is cut. With the label at 180, the mark at 46 and
  // the version at 400, the name has 400 - 226 - 6 = 168.
  const i32 room = version_x - (label.x + playing_width) - 6;
  const std::string name = cut_text(text.name, room, regular);
  draw_boxed_text(brush, name, {label.x, label.y, room, label.height}, colour::text,
                  {.font = DialogFont::regular, .wording = Wording::caption});
  if (mod.playing) {
    // Follows the name as it was cut, not the end of its room, so the mark stays close to a short
    // name.
    draw_boxed_text(brush, playing, {label.x + regular(name) + 6, value.y, playing_width, value.height},
                    colour::accent);
  }

  SourceRect description = row.hint_rects[0];
  // Stops 4 before the button. It works on a copy, so the row keeps its full rectangle.
  if (roll_back) description.width = roll_back_button(row).x - 4 - description.x;
  draw_boxed_text(brush, cut_text(text.description, description.width, small), description,
                  text.has_profile ? colour::hint : colour::lock, {.wording = Wording::caption});
  if (roll_back) {
    const SourceRect button = roll_back_button(row);
    // A sinking button has no fill at rest, so without this the row's own colour would show
    // through it.
    fill(brush, button, colour::list);
    draw_button(brush, button, "ROLL BACK", ButtonKind::sinking,
                locked ? ButtonState{} : mods_button_state(dialog, roll_back_control(rows, index)));
    if (locked) dim(brush, button);
  }
  // The playing mod stays bright under a lock, with only its roll back button dimmed above. This
  // follows the texts and the badge, because it has to cover them.
  if (locked && !mod.playing) dim(brush, box);
  if (!locked && dialog.focused == row.control) focus_ring(brush, box);
}

void draw_mods_page(const TextBrush& brush, const Dialog& dialog, const ScrolledRows& rows) {
  const bool locked = dialog.locks.mod_lock != Lock::none;
  if (locked) {
    mark(brush, marks::padlock, 158, 56, colour::lock);
    SourceRect line = geometry::mods_lock_text;
    // The reason can take several lines; the rectangle moves down by one small line after each.
    for (const std::string& text : mods_lock_lines(dialog, width_in(&brush.fonts, DialogFont::small))) {
      draw_boxed_text(brush, text, line, colour::lock, {.wording = Wording::caption});
      line.y += geometry::small_line;
    }
  }
  const auto clipped = clipped_to(brush.placement, widened(rows.area.view));
  if (!clipped.clip.empty()) {
    const std::vector<ModRow> mods = mod_rows(dialog);
    // Takes the shorter of the two lengths, so that neither list is read past its end if they
    // differ.
    for (std::size_t i = 0; i < std::min(mods.size(), rows.rows.size()); ++i)
      draw_mod_row({brush.surface, clipped, brush.fonts}, dialog, rows, i, mods[i]);
  }
  if (rows.scrolling.limit > 0)
    draw_scroll_bar(brush, rows.area, rows.scrolling, points_at(dialog, control::scroll_bar));

  draw_button(brush, geometry::mods_folder_button, "OPEN MODS FOLDER", ButtonKind::sinking,
              locked ? ButtonState{} : mods_button_state(dialog, mods_folder_control(rows)));
  if (locked) dim(brush, geometry::mods_folder_button);
  draw_boxed_text(brush, mods_folders_text, geometry::mods_note_first, colour::quiet);
  // A notice about the folder turns the line to the lock colour so that it stands out.
  draw_boxed_text(brush, mods_folder_line(dialog), geometry::mods_note_second,
                  dialog.folder_notice.empty() ? colour::quiet : colour::lock);
}

}  // namespace

void draw_section(const TextBrush& brush, const Dialog& dialog) {
  draw_boxed_text(brush, page_heading(dialog.page), geometry::heading, colour::quiet, {.letter_spacing = 1});
  const ScrolledRows rows = open_rows(dialog);
  // The mods page has its own rows, scroll bar and fixed controls below them, so nothing after
  // this applies to it. The developer page does go on: its ordinary rows are drawn first and its
  // list afterwards.
  if (mods_page(dialog)) return draw_mods_page(brush, dialog, rows);

  const SourceRect& view = geometry::view;
  const auto clipped = clipped_to(brush.placement, widened(view));
  if (!clipped.clip.empty()) {
    const TextBrush inside{brush.surface, clipped, brush.fonts};
    for (const Row& row : rows.rows)
      if (row.top + row.height > view.y && row.top < view.y + view.height) draw_row(inside, dialog, row);
    // Closes the last row, since draw_row draws a rule only above its own. It is clipped too, and
    // so vanishes when the end is scrolled out of view.
    fill(inside, {view.x, rows.bottom, view.width, 1}, colour::rule);
  }
  if (developer_page(dialog)) draw_developer_list(brush, dialog, rows);
  // Shows that something lies above once the page is scrolled. The place comes from rows.area,
  // because the part that scrolls can be smaller than the whole view.
  if (rows.scrolling.scroll > 0) fill(brush, {rows.area.view.x, rows.area.view.y, view.width, 1}, colour::rule);
  if (rows.scrolling.limit > 0)
    draw_scroll_bar(brush, rows.area, rows.scrolling, points_at(dialog, control::scroll_bar));
}

}  // namespace zq::ui::engine_settings
