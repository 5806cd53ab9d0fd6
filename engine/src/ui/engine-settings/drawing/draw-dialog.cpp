/*
 * Paints the whole dialog from its current state, from back to front: panel, header, page list,
 * open section and footer, then the raised edge, an open choice list and a question. Nothing is
 * kept between calls; the rows and the open list are worked out again from the Dialog. Hovered,
 * pressed and focused control ids are compared with the id of what is being drawn to choose its
 * look. The badge is drawn here for the question and is also used by the rows of the mods page.
 */
#include "ui/engine-settings/drawing/draw-dialog.h"

#include <algorithm>

#include "ui/engine-settings/dialog/mods-page.h"

namespace zq::ui::engine_settings {
namespace {

void draw_header(const TextBrush& brush, const Dialog& dialog, const RgbaPicture& icon) {
  fill(brush, {1, 1, 478, 26}, colour::band);
  fill(brush, {1, 27, 478, 1}, colour::rule);
  if (picture_drawable(icon)) {
    draw_picture(brush.surface, brush.placement, geometry::header_mark, icon);
  } else {
    // The 9 x 7 mark is centred in the 13 x 13 box: 15 + 2 = 17 and 7 + 3 = 10.
    outline(brush, {15, 7, 13, 13}, colour::accent);
    mark(brush, marks::options, 17, 10, colour::accent);
  }
  const BoxedText title{.font = DialogFont::regular, .letter_spacing = 1};
  draw_boxed_text(brush, "OPTIONS", geometry::title, colour::text, title);
  draw_boxed_text(brush, dialog.version, geometry::version, colour::quiet, {.align = Align::right});
  if (dialog.locks.shared_game_lock != Lock::during_a_game) return;

  // Between the title, which can be long in other languages, and the version.
  const i32 title_end = geometry::title.x + boxed_text_width(brush, "OPTIONS", title) + 6;
  SourceRect box = geometry::shared_game;
  const i32 left = std::max(box.x, title_end);
  // Makes the box end at 459 less the version's width, however far the title pushes its left side:
  // with left at 200 and a version 60 wide, the width is 199 and the end is 399.
  box.width = 459 - left - boxed_text_width(brush, dialog.version, {});
  box.x = left;
  draw_boxed_text(brush, "Shared game - still running", box, colour::lock, {.align = Align::right});
}

void draw_page_list(const TextBrush& brush, const Dialog& dialog) {
  fill(brush, {1, 28, 144, 262}, colour::list);
  fill(brush, {145, 28, 1, 262}, colour::rule);
  if (dialog.kind == DialogKind::engine) fill(brush, geometry::list_divider, colour::rule);
  for (const Page page : dialog_pages(dialog)) {
    const SourceRect rect = dialog_list_item(dialog, page);
    const i32 id = page_control(page);
    // A pressed entry stays lit when the pointer slides off it during the press.
    const bool hovered = dialog.hovered == id || dialog.pressed == id;
    if (page == dialog.page) {
      draw_selected_item(brush, rect);
    } else if (hovered) {
      fill(brush, rect, colour::hover);
    }
    // The text starts 12 in, clear of the accent bar that draw_selected_item puts at 5, and stops
    // 4 before the right side.
    draw_boxed_text(brush, page_name(page), {rect.x + 12, rect.y, rect.width - 16, rect.height},
                    page == dialog.page || hovered ? colour::text : colour::list_text, {.font = DialogFont::regular});
    if (dialog.focused == id) outline(brush, rect, colour::accent);
  }
}

void draw_footer(const TextBrush& brush, const Dialog& dialog) {
  fill(brush, {1, 290, 478, 1}, colour::rule);
  fill(brush, {1, 291, 478, 32}, colour::band);
  constexpr std::pair<i32, std::string_view> buttons[] = {
      {control::restore, "RESTORE DEFAULTS"}, {control::cancel, "CANCEL"}, {control::ok, "OK"}};
  for (const auto& [id, text] : buttons) {
    const bool hovered = dialog.hovered == id;
    // Held needs the pointer over the button as well as the press, so sliding off lets it rise and
    // sliding back sinks it again.
    draw_button(brush, footer_button(id), text, id == control::ok ? ButtonKind::primary : ButtonKind::secondary,
                {hovered, hovered && dialog.pressed == id, dialog.focused == id});
  }
}

void draw_choices(const TextBrush& brush, const Dialog& dialog) {
  if (dialog.open_choice_row == control::none) return;
  const ScrolledRows rows = open_rows(dialog);
  // The list hangs on a row of the open page, so its place is found from the rows as they are now
  // scrolled; without a result there is nothing to draw.
  const auto list = open_list(dialog, rows);
  if (!list) return;
  const SourceRect& box = list->rect;
  const Setting setting = list->row.setting;
  fill(brush, box, colour::list);
  outline(brush, box, colour::control_hover);
  for (i32 place = 0; place < list->shown; ++place) {
    const i32 item = dialog.choice_first + place;
    // Places past the last item stay empty: with 10 items and choice_first at 8, only places 0 and
    // 1 are filled.
    if (item >= list->count) break;
    const SourceRect rect = choice_item(box, place);
    // The current item is the draft's value, the highlighted one is where the selection is moving.
    // They can be the same item; then the current look decides the fill, and the highlight can
    // still add its outline.
    const bool current = item == choice_index(dialog.draft, setting), highlighted = item == dialog.choice_highlight;
    if (current) {
      draw_selected_item(brush, rect);
    } else if (highlighted) {
      fill(brush, rect, colour::hover);
    }
    if (highlighted && dialog.focused != control::none) outline(brush, rect, colour::focus);
    const SourceRect room{rect.x + 12, rect.y, rect.width - 16, rect.height};
    // Long texts are cut at the room's sides. The empty clip must be skipped, because it would
    // lift the limit.
    const auto clipped = clipped_to(brush.placement, room);
    if (!clipped.clip.empty()) {
      draw_boxed_text({brush.surface, clipped, brush.fonts}, choice_text(setting, item, dialog.system_language), room,
                      current || highlighted ? colour::text : colour::list_text,
                      {.font = DialogFont::regular, .wording = Wording::caption});
    }
  }
  // More items than places also keeps the divisor below above zero. With a track of 100, 20 items
  // and 5 shown, the thumb is 25 long; choice_first goes up to 15, where it sits at 75 and ends
  // exactly at the track's end.
  if (list->count > list->shown) {
    const i32 track = box.height - 2, length = std::max(4, list->shown * track / list->count);
    const i32 at = (track - length) * dialog.choice_first / (list->count - list->shown);
    fill(brush, {box.x + box.width - 3, box.y + 1 + at, 2, length}, colour::control_hover);
  }
}

void draw_question(const TextBrush& brush, const Dialog& dialog) {
  const TextWidth regular = width_in(&brush.fonts, DialogFont::regular),
                  small = width_in(&brush.fonts, DialogFont::small);
  const bool roll_back = dialog.question_kind == QuestionKind::roll_back;
  // The row can also be question_without_mod, for which the badge shows letters instead of a
  // picture.
  const ModRowText row = mod_row_text(dialog, dialog.question_row);
  fill(brush, geometry::question_box, colour::band);
  outline(brush, geometry::question_box, colour::accent);
  draw_boxed_text(brush, roll_back ? "ROLL BACK MOD" : "SWITCH MOD", geometry::question_heading, colour::quiet,
                  {.letter_spacing = 1});
  draw_badge(brush, geometry::question_badge, row, dialog.question_row == question_without_mod);
  draw_boxed_text(brush, cut_text(row.name, geometry::question_title.width, regular), geometry::question_title,
                  colour::text, {.font = DialogFont::regular});
  draw_boxed_text(brush, cut_text(question_version_text(dialog, row), geometry::question_version.width, small),
                  geometry::question_version, colour::hint);

  const QuestionLines text = question_text_lines(dialog, small);
  SourceRect line = geometry::question_first_line;
  // The last text.warnings lines take the lock colour: of 5 lines with 2 warnings, those at 3 and
  // 4. Adding on the left avoids an unsigned subtraction that could wrap.
  for (std::size_t i = 0; i < text.lines.size(); ++i, line.y += geometry::small_line)
    draw_boxed_text(brush, text.lines[i], line, i + text.warnings < text.lines.size() ? colour::text : colour::lock);

  // Focus is passed in because the question keeps its own in question_no_focused, apart from
  // dialog.focused; so exactly one of the two buttons has the ring.
  const auto state = [&dialog](i32 id, bool focused) {
    return ButtonState{dialog.hovered == id, dialog.hovered == id && dialog.pressed == id, focused};
  };
  draw_button(brush, question_no_rect(dialog), "CANCEL", ButtonKind::secondary,
              state(control::question_no, dialog.question_no_focused));
  draw_button(brush, question_yes_rect(dialog), roll_back ? "ROLL BACK" : "SWITCH", ButtonKind::primary,
              state(control::question_yes, !dialog.question_no_focused));
}

}  // namespace

void draw_dialog(frontend_renderer::Surface& surface, const frontend_renderer::Placement& placement,
                 const Dialog& dialog, const DialogFonts& fonts, const RgbaPicture& icon) {
  const TextBrush brush{surface, placement, fonts};
  fill(brush, geometry::whole, colour::panel);
  draw_header(brush, dialog, icon);
  draw_page_list(brush, dialog);
  draw_section(brush, dialog);
  draw_footer(brush, dialog);
  // Comes after the bands and lists, so that they can't paint over the edge.
  raise_edge(brush, geometry::whole);
  // An open list may reach over other rows and the footer, so it follows them; the question covers
  // even that.
  draw_choices(brush, dialog);
  if (dialog.question_row != no_question) draw_question(brush, dialog);
}

void draw_badge(const TextBrush& brush, const SourceRect& rect, const ModRowText& mod, bool without_mod) {
  if (without_mod) {
    outline(brush, rect, colour::accent);
    mark(brush, marks::small_letters, rect.x + (rect.width - 9) / 2, rect.y + (rect.height - 6) / 2, colour::accent);
    return;
  }
  // Without details a default picture goes through the same test, so the pointer is followed only
  // when it is set. What can't be drawn ends in the dashed frame below.
  const RgbaPicture badge =
      mod.details ? RgbaPicture{mod.details->badge_width, mod.details->badge_height, mod.details->badge_pixels}
                  : RgbaPicture{};
  if (picture_drawable(badge)) {
    draw_picture(brush.surface, brush.placement, rect, badge);
    outline(brush, rect, colour::edge);
    return;
  }
  constexpr i32 dash = 2, spacing = 3;
  // Dashes of 2 with gaps of 1. The last one is shortened to stay inside: at width 19 the dash at
  // 18 is 1 wide.
  for (i32 x = 0; x < rect.width; x += spacing) {
    for (const i32 y : {rect.y, rect.y + rect.height - 1})
      fill(brush, {rect.x + x, y, std::min(dash, rect.width - x), 1}, colour::edge);
  }
  for (i32 y = 0; y < rect.height; y += spacing) {
    for (const i32 x : {rect.x, rect.x + rect.width - 1})
      fill(brush, {x, rect.y + y, 1, std::min(dash, rect.height - y)}, colour::edge);
  }
}

}  // namespace zq::ui::engine_settings
