/*
 * Turns the model into a flat list of placed items, plus the order in which keys visit them.
 * lay_out picks a set of sizes, adds the header, places the step's column and footer, and puts an
 * open sheet on top. Columns are first written as blocks whose heights start at 0, then moved into
 * place by put_column once those heights are known. The order of the list matters: a scrim goes in
 * just before the sheet, and open_items takes what follows it as the part that can be used. The
 * page and the sheet both set the scroll range, so the sheet must be placed last.
 */
#include "ui/game-files/screen-layout.h"

#include "ui/game-files/step-columns.h"

namespace zq::ui::game_files {
namespace {

constexpr f32 never = 100'000;  // wider than any card
// For windows whose shorter side is below small_window. A column_width of 0 sets no limit, so only
// the side margins narrow the column.
constexpr Metrics compact_sizes{
    .header = {48, 14, 22, 12.5f, 10, 11},
    .language_text = 10.5f,
    .language_glyph = 18,
    .column_width = 0,
    .side_margin = 20,
    .column_top = 10,
    .column_bottom = 6,
    .title = 19,
    .subtitle = 12,
    .intro = 12,
    .title_gap = 3,
    .block_gap = 8,
    .banner_text = 11,
    .banner_pad_x = 8,
    .banner_pad_y = 4,
    .banner_icon = 14,
    .card_pad = 14,
    .card_gap = 12,
    .card_icon = 40,
    .card_title = 14,
    .card_text = 11.5f,
    .card_height = 0,
    .card_width = never,
    .option_height = 52,
    .option_icon = 36,
    .option_title = 13.5f,
    .option_text = 11,
    .option_gap = 6,
    .footer_text = 10.5f,
    .footer_pad = 6,
    .button = {11, 12, 124},
    .button_gap = 8,
    .part_pad = 10,
    .part_icon = 20,
    .part_name = 12.5f,
    .part_detail = 10.5f,
    .part_hint = 10,
    .part_size = 11,
    .part_size_width = 48,
    .part_height = 34,
    .inline_gap = 8,
    .toggle_width = 72,
    .toggle_text = 9.5f,
    .row_button = {10, 8},
    .summary = 11.5f,
    .note = 10.5f,
    .bar = 7,
    .status_pad = 12,
    .status = 13,
    .sheet_width = 420,
    .sheet_pad = 16,
    .sheet_title = 16,
    .sheet_text = 11.5f,
    .sheet_gap = 8,
    .big_icon = 40,
    .problem_title = 19,
    .problem_text = 12.5f,
};
constexpr Metrics regular_sizes{
    .header = {56, 24, 26, 15, 12, 12},
    .language_text = 11,
    .language_glyph = 20,
    .column_width = 1030,
    .side_margin = 24,
    .column_top = 30,
    .column_bottom = 18,
    .title = 28,
    .subtitle = 14,
    .intro = 15,
    .title_gap = 8,
    .block_gap = 18,
    .banner_text = 13.5f,
    .banner_pad_x = 14,
    .banner_pad_y = 6,
    .banner_icon = 18,
    .card_pad = 18,
    .card_gap = 18,
    .card_icon = 44,
    .card_title = 16,
    .card_text = 13,
    .card_height = 226,
    .card_width = 220,
    .option_height = 60,
    .option_icon = 40,
    .option_title = 15,
    .option_text = 12.5f,
    .option_gap = 8,
    .footer_text = 12.5f,
    .footer_pad = 14,
    .button = {12.5f, 16, 150},
    .button_gap = 12,
    .part_pad = 14,
    .part_icon = 24,
    .part_name = 14.5f,
    .part_detail = 12.5f,
    .part_hint = 11.5f,
    .part_size = 13,
    .part_size_width = 62,
    .part_height = 46,
    .inline_gap = 10,
    .toggle_width = 84,
    .toggle_text = 10.5f,
    .row_button = {11, 10},
    .summary = 14,
    .note = 12.5f,
    .bar = 8,
    .status_pad = 18,
    .status = 15,
    .sheet_width = 460,
    .sheet_pad = 20,
    .sheet_title = 18,
    .sheet_text = 12.5f,
    .sheet_gap = 10,
    .big_icon = 44,
    .problem_title = 24,
    .problem_text = 14,
};
constexpr f32 small_window = 600, language_pad = 12, sheet_margin = 24, sheet_row_gap = 6;

// The button is measured and written before the header, because its left edge is where the
// header's own content has to end. An embedded screen has no such button, and the header gets the
// full width.
void add_screen_header(const ScreenWriter& writer, std::vector<Item>& items, const Rect& inner) {
  const Metrics& sizes = writer.sizes;
  const i32 pad = writer.pixels(sizes.header.pad), gap = writer.pixels(sizes.header.gap);
  i32 end = inner.x + inner.width - pad;
  Block button;
  if (!writer.model.embedded) {
    Action language = action("Aa", ControlKind::language, ItemRole::secondary_button, Glyph::mark);
    language.glyph_size = sizes.language_glyph;
    // The button may reach back as far as the mark but not over it. If no room is left, it is
    // dropped.
    const i32 room = end - (inner.x + pad + writer.pixels(sizes.header.mark) + gap);
    const i32 width = std::min(writer.width_of(language, {sizes.language_text, language_pad}), room);
    const i32 height = writer.pixels(control_height), middle = inner.y + writer.pixels(sizes.header.height) / 2;
    if (width > 0) {
      writer.add_button(button, {end - width, middle - height / 2, width, height}, language, sizes.language_text);
      end -= width + gap;
    }
  }
  add_header(writer.text, items, sizes.header, inner, end, writer.model.version_text, "GAME FILES");
  // The button was written in window coordinates already, so it is placed with no offset.
  place_items(button.items, items, 0, {});
}

// The size is drawn first, at the right and within a third of the width. The name then gets the
// rest, so the two cannot overlap. The reason goes below, one size smaller.
void add_sheet_row(const ScreenWriter& writer, Block& body, const SheetRow& row) {
  const f32 size = writer.sizes.sheet_text;
  const TextStyle name{size, false, colour::light}, muted{size, false, colour::muted};
  const i32 line = writer.text.line_height(writer.text.font_size(size), false), middle = body.height + line / 2;
  const i32 used =
      add_line(writer.text, body.items, {writer.right(), middle}, writer.width / 3, row.size, muted, Anchor::right);
  add_line(writer.text, body.items, {writer.left, middle}, writer.width - used - writer.pixels(writer.sizes.sheet_gap),
           row.name, name);
  body.height += line;
  writer.add_words(body, row.reason, {size - 1, false, colour::muted});
}

// Builds title, body and buttons as three blocks, so that the title and buttons can stay put while
// the body scrolls. A gap stands before each text of the body, which also parts the first one from
// the title.
Column sheet_column(const ScreenWriter& writer) {
  const Metrics& sizes = writer.sizes;
  const SheetContent content = sheet_content(writer.model);
  const i32 gap = writer.pixels(sizes.sheet_gap);
  Column column;
  writer.add_words(column.head, content.title, {sizes.sheet_title, true, colour::light}, 0, ItemRole::title);
  const auto add_all = [&](const std::vector<std::string>& texts, Colour shade) {
    for (const std::string& text : texts) {
      column.body.height += gap;
      writer.add_words(column.body, text, {sizes.sheet_text, false, shade});
    }
  };
  add_all(content.paragraphs, colour::muted);
  for (const SheetRow& row : content.rows) {
    // The first row keeps the full gap to the text above; later rows stand closer together as one
    // list.
    column.body.height += &row == content.rows.data() ? gap : writer.pixels(sheet_row_gap);
    add_sheet_row(writer, column.body, row);
  }
  add_all(content.details, colour::light);
  add_all(content.warnings, colour::amber);
  add_all(content.notes, colour::muted);
  for (const Action& action : content.actions) {
    // The gap goes only between buttons, so one button is just control_height high and two are
    // twice that plus one gap.
    if (column.foot.height > 0) column.foot.height += gap;
    const i32 height = writer.pixels(control_height);
    writer.add_button(column.foot, {writer.left, column.foot.height, writer.width, height}, action, sizes.button.text);
    column.foot.height += height;
  }
  return column;
}

// Scroll comes in points and is turned into pixels here, while max_scroll goes back to points. It
// is rounded up so that the last pixels can be reached: an overflow of 25 pixels at scale 2 gives
// 13.
void put_column(const ScreenWriter& writer, Layout& layout, Column& column, const Rect& room, i32 scroll) {
  const ColumnPlaces places =
      place_column(writer.text, {column.head.height, column.body.height, column.foot.height}, room,
                   writer.pixels(writer.sizes.block_gap), writer.pixels(static_cast<f32>(scroll)));
  place_items(column.head.items, layout.items, places.head, places.other_clip);
  place_items(column.body.items, layout.items, places.body, places.body_clip);
  place_items(column.foot.items, layout.items, places.foot, places.other_clip);
  layout.scroll_view = places.scroll_view;
  layout.max_scroll = static_cast<i32>(std::ceil(static_cast<f32>(places.overflow) / layout.scale));
}

// A sheet over everything, in the middle of the window.
void put_sheet(ScreenWriter writer, Layout& layout, const Rect& inner, const Viewport& viewport) {
  const i32 margin = writer.pixels(sheet_margin), pad = writer.pixels(writer.sizes.sheet_pad);
  // With compact sizes at scale 1 and 400 pixels to use, the sheet is min(420, 400 - 24) = 376
  // wide, starts 12 from the edge and leaves 376 - 2 * 16 = 344 for text.
  const i32 width = std::max(std::min(writer.pixels(writer.sizes.sheet_width), inner.width - margin), 0);
  const i32 left = inner.x + (inner.width - width) / 2;
  writer.left = left + pad;
  writer.width = std::max(width - 2 * pad, 0);
  Column column = sheet_column(writer);
  const i32 gap = column.body.height > 0 && column.foot.height > 0 ? writer.pixels(writer.sizes.block_gap) : 0;
  const i32 needed = column.head.height + column.body.height + gap + column.foot.height;
  // Content that is too tall does not make the sheet outgrow the window. In 500 pixels with margin
  // 24 and pad 16 it stops at 444, and put_column makes the rest scroll.
  const i32 height = std::max(std::min(needed, inner.height - margin - 2 * pad), 1);
  const i32 top = inner.y + (inner.height - height) / 2;
  // Covers the whole window, insets included, and must be added before the sheet's items:
  // open_items starts right behind it.
  add_box(layout.items, ItemRole::scrim, {0, 0, viewport.width, viewport.height}, {});
  add_box(layout.items, ItemRole::sheet, {left, top - pad, width, height + 2 * pad}, colour::line);
  put_column(writer, layout, column, {left, top, width, height}, writer.model.scroll);
}

}  // namespace

// Searching from the end finds the last scrim, and base() points just past it. With no scrim it
// points at the beginning, so all items are open. The span refers to the layout's own list and
// must not outlive it or a change to it.
std::span<const Item> open_items(const Layout& layout) {
  const auto scrim = std::find_if(layout.items.rbegin(), layout.items.rend(),
                                  [](const Item& item) { return item.role == ItemRole::scrim; });
  return {scrim.base(), layout.items.end()};
}

ScreenLayout lay_out(const Model& model, const Viewport& viewport, const TextMeasure& measure) {
  ScreenLayout screen;
  Layout& layout = screen.sheet;
  // Set before the early return below, because the input code divides by the scale even when the
  // layout is empty.
  layout.scale = viewport.scale > 0 ? viewport.scale : 1;
  const Rect inner{viewport.inset_left, viewport.inset_top, viewport.width - viewport.inset_left - viewport.inset_right,
                   viewport.height - viewport.inset_top - viewport.inset_bottom};
  if (inner.width <= 0 || inner.height <= 0) return screen;
  // Goes by the shorter side of the whole window in points, so turning a device keeps the same
  // sizes: 1200 by 1000 pixels at scale 2 gives 500, which is compact.
  const bool compact = static_cast<f32>(std::min(viewport.width, viewport.height)) / layout.scale < small_window;
  const Metrics& sizes = compact ? compact_sizes : regular_sizes;
  ScreenWriter writer{model, sizes, {measure, layout.scale}, compact};
  add_screen_header(writer, layout.items, inner);

  i32 margin = writer.pixels(sizes.side_margin);
  // Centres the column once the window is wider than it needs: 1600 pixels at scale 1 leave (1600
  // - 1030) / 2 = 285 on each side.
  if (sizes.column_width > 0) margin = std::max(margin, (inner.width - writer.pixels(sizes.column_width)) / 2);
  // In a very narrow window the margins shrink, so the column keeps at least half the width.
  margin = std::min(margin, inner.width / 4);
  writer.left = inner.x + margin;
  writer.width = inner.width - 2 * margin;
  Column column = step_column(writer);
  const i32 top = inner.y + writer.pixels(sizes.header.height) + writer.pixels(sizes.column_top);
  const i32 footer_top = inner.y + inner.height - column.footer.height;
  const i32 room = std::max(footer_top - writer.pixels(sizes.column_bottom) - top, 1);
  const bool has_sheet = model.sheet != Sheet::none;
  // While a sheet is open model.scroll belongs to it, so the page behind is drawn from its top.
  put_column(writer, layout, column, {inner.x, top, inner.width, room}, has_sheet ? 0 : model.scroll);
  place_items(column.footer.items, layout.items, footer_top, {});
  if (has_sheet) put_sheet(writer, layout, inner, viewport);

  // With a sheet open only its controls get a place, which keeps the focus inside it. Each control
  // is listed once even if several items carry it. Otherwise move_focus, which looks for the first
  // match, would step from one copy to the next and never get past them.
  for (const Item& item : open_items(layout)) {
    const bool listed =
        std::find(screen.focus_order.begin(), screen.focus_order.end(), item.control) != screen.focus_order.end();
    if (item.control && item.enabled && !listed) screen.focus_order.push_back(item.control);
  }
  return screen;
}

}  // namespace zq::ui::game_files
