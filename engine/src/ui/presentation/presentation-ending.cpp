/*
 * Paints the whole screen shown after a match into a new surface of the output's size. The entry
 * point checks the sizes, lays down the ground and the verdict, then draws either the mission's
 * summary or the table of scores, and last the layout's gadgets and scroll bars. The helpers share
 * one Painter, which takes places in 640 x 480 units and scales them to pixels. Later steps cover
 * earlier ones, so their order matters.
 */
#include "ui/presentation/presentation-ending.h"

#include <algorithm>
#include <stdexcept>

#include "base/ascii.h"
#include "present/text/game-text.h"
#include "ui/gadgets/layout-input.h"
#include "ui/presentation/player-marks.h"
#include "ui/presentation/presentation-buttons.h"

namespace zq::ui::frontend_renderer {
namespace {

using gui_layout::Gadget;

constexpr std::size_t most_scores = 10;
constexpr Colour quiet_gold{203, 183, 144};
constexpr i32 title_x = 70, title_size = 26;
// Stands in the order of EndingScore::cells, since draw_scores uses the cell's index here; a new
// score column needs a caption in the same place.
constexpr const char* columns[] = {"Kills", "Losses", "Energy", "Metal", "Energy wasted", "Metal wasted", "Score"};

// Draws in the 640 x 480 screen's own coordinates.
struct Painter {
  // Only refers to the surface and the fonts, which must outlive the painter.
  Surface& surface;
  FontStack& fonts;
  const OutputSize output;

  SourceRect place(const SourceRect& rect) const { return presentation_rectangle(rect, output); }
  i32 size(i32 length) const { return presentation_pixel_size(length, output); }
  void fill(const SourceRect& rect, const Colour& colour) { fill_source_rect(surface, {}, place(rect), colour); }
  void outline(const SourceRect& rect, const Colour& colour) { draw_outline(surface, as_it_is, place(rect), colour); }
  // Takes raw game text and converts it. Text that is already converted, such as names and
  // prefixed list rows, goes to write_words, so that it isn't converted twice.
  void write(std::string_view game_text, const SourceRect& rect, i32 type, const Colour& colour, Weight weight) {
    write_words(presentation_words(game_text), rect, type, colour, weight);
  }
  void write_words(const std::string& words, const SourceRect& rect, i32 type, const Colour& colour, Weight weight,
                   bool is_name = false) {
    const SourceRect area = place(rect);
    // The baseline lies one type size below the top of the rectangle, which also clips the text:
    // what is too long is cut off, not wrapped.
    draw_presentation_line(surface, fonts,
                           {words, area.x, area.y + size(type), size(type), colour, weight, area, is_name});
  }
};

// --- Verdict, summary and score ---

std::string_view title_of(const EndingPresentation& ending) {
  // The order decides: a completed campaign comes before the rest, and a watched match must be
  // caught before `victory` is asked, as it was neither won nor lost.
  if (ending.campaign_complete) return "Campaign complete";
  if (ending.watched) return "The match is over";
  return ending.victory ? "Victory" : "Defeat";
}

void draw_summary(Painter& painter, const EndingPresentation& ending, const Colour& verdict) {
  draw_faction_mark(painter.surface, painter.place({248, 112, 144, 144}), ending.side, verdict);
  painter.write(ending.campaign_complete ? "The campaign is complete. Your record is preserved."
                                         : "The mission is complete. Review the record and continue.",
                {82, 282, 490, 24}, 12, {223, 230, 228}, Weight::regular);
  painter.write_words(presentation_words(ending.mission_name), {82, 316, 490, 26}, 14, {191, 207, 217}, Weight::bold,
                      true);
  painter.write("Press a key or click to continue", {180, 418, 340, 24}, 11, quiet_gold, Weight::regular);
}

// Draws a bar as long as the value's share of the maximum, with the number over it.
void draw_cell(Painter& painter, const EndingScoreCell& cell, const Colour& colour) {
  constexpr Colour ground{17, 34, 45};
  const SourceRect box = painter.place(cell.rect);
  fill_source_rect(painter.surface, {}, box, ground);
  // A maximum below 1 gives an empty bar instead of a division by zero, and the clamp holds
  // negative or too large values within the box. For 30 of 120 in a box 102 pixels wide, the bar
  // gets 25 of the inner 100.
  const f64 part = cell.maximum < 1 ? 0 : std::clamp(static_cast<f64>(cell.value) / cell.maximum, 0.0, 1.0);
  const SourceRect bar{box.x + 1, box.y + 1, trunc_i32((box.width - 2) * part), box.height - 2};
  fill_source_rect(painter.surface, {}, bar, colour);
  draw_outline(painter.surface, as_it_is, box, {69, 95, 110});
  const std::string value = std::to_string(cell.value);
  const SourceRect inner = painter.place({cell.rect.x + 3, cell.rect.y, cell.rect.width - 6, cell.rect.height});
  const i32 size = painter.size(9);
  PresentationText text{value, inner.x, inner.y + size, size, {242, 241, 226}, Weight::regular, inner};
  draw_presentation_line(painter.surface, painter.fonts, text);

  constexpr u8 light = 220;  // of green, which makes most of what is bright
  // From here on `text` is used a second time, limited to the part that lies over the bar.
  text.clip = intersection(inner, bar);
  // Pale digits are hard to read on a bright bar, so only bars with much green go on to the second
  // pass; an empty bar has nothing to redraw.
  if (colour[1] < light || text.clip.empty()) return;
  // Filling the bar again wipes the pale digits off it before the dark ones are drawn. A number
  // that reaches past the bar's end thus changes colour right there.
  fill_source_rect(painter.surface, {}, bar, colour);
  text.colour = ground;
  draw_presentation_line(painter.surface, painter.fonts, text);
}

void draw_scores(Painter& painter, std::span<const EndingScore> scores) {
  for (const EndingScore& score : scores) {
    const SourceRect row = painter.place(score.rect);
    // The mark is limited to the row's height, so that it doesn't run into the next row when rows
    // are low.
    draw_player_mark(painter.surface, {row.x, row.y, painter.size(16), std::min(painter.size(16), row.height)},
                     score.mark);
    const i32 left = row.x + painter.size(19);
    draw_presentation_line(painter.surface, painter.fonts,
                           {presentation_words(score.name),
                            left,
                            row.y + painter.size(11),
                            painter.size(9),
                            {223, 231, 232},
                            Weight::bold,
                            {left, row.y, std::max(row.width - painter.size(19), 0), row.height},
                            true});
    for (std::size_t i = 0; i < score.cells.size(); ++i) {
      const EndingScoreCell& cell = score.cells[i];
      if (!cell.shown) continue;
      draw_cell(painter, cell, presentation_player_color(score.mark));
      // Headings are written with the first row only, 18 units above its cells. A cell that isn't
      // shown in that row therefore leaves its column without a heading, even if later rows show
      // theirs.
      if (&score != scores.data()) continue;
      painter.write(columns[i], {cell.rect.x, cell.rect.y - 18, cell.rect.width, 16}, 7, {188, 207, 216},
                    Weight::regular);
    }
  }
}

// --- The panel's own gadgets ---

void draw_button(Painter& painter, const Gadget& gadget, const std::string& text, const ButtonPresentation* shown,
                 bool greyed) {
  const auto& c = gadget.common;
  const SourceRect rect{c.xpos, c.ypos, c.width, c.height};
  // What is told of the button overrules the layout's own flag, which counts only when nothing is
  // told.
  const bool disabled = shown ? shown->condition == ButtonCondition::greyed : greyed;
  // Focus lights a button whatever its condition, so a greyed one with focus gets the lit ground
  // but keeps its dim edge and caption.
  const bool lit = shown && (shown->condition == ButtonCondition::hovered ||
                             shown->condition == ButtonCondition::pressed || shown->focused);
  painter.fill(rect, lit ? Colour{52, 54, 43} : Colour{18, 33, 44});
  painter.outline(rect, disabled ? Colour{59, 74, 82} : lit ? Colour{217, 186, 128} : Colour{95, 122, 134});

  // Centres a line of about 11 units: in a button 20 high the text's rectangle starts 4 below the
  // top, as 9 / 2 is cut to 4.
  painter.write(text, {c.xpos + 5, c.ypos + (c.height - 11) / 2, c.width - 10, 14}, 9,
                disabled ? Colour{115, 130, 138} : Colour{231, 235, 229}, Weight::bold);
  const u8 key = presentation_key(gadget, shown);
  // Only printable ASCII can be written as a single letter, which also rules out 0 for no key.
  // Narrow buttons leave the key out, because it would crowd the caption.
  if (key >= 32 && key <= 126 && c.width > 74) {
    const char letter = static_cast<char>(key);
    painter.write({&letter, 1}, {c.xpos + c.width - 13, c.ypos + 3, 11, 13}, 7, quiet_gold, Weight::regular);
  }
  // Drawn last and 2 units inside the edge, so that focus can be told from mere hovering, which
  // lights the button in the same colours.
  if (shown && shown->focused) painter.outline({c.xpos + 2, c.ypos + 2, c.width - 4, c.height - 4}, {235, 217, 167});
}

std::string button_text(const gui_layout::ButtonFields& button, const ButtonPresentation* shown) {
  // A stage that is told wins over the gadget's status. A negative status counts as 0, since the
  // cast to unsigned would make it a huge stage.
  const u64 stage = shown && shown->stage ? *shown->stage : static_cast<u64>(std::max<i16>(button.status, 0));
  return present::sentence_case_caption(staged_caption(button.text, stage));
}

// Small pictures of the game's font stand before missions that are over.
std::string row_text(std::string_view row) {
  // Must come before `front`, which may not be called on an empty view.
  if (row.empty()) return {};
  const char* prefix = "";
  // The cast matters where char is signed: byte 254 would read as -2 there and match no case.
  switch (static_cast<u8>(row.front())) {
    case 254:
      prefix = "Won:";
      break;
    case 255:
      prefix = "Lost:";
      break;
    case 253:
      prefix = "Pending:";
      break;
    default:
      // A leading control byte is dropped and not shown; any other first byte belongs to the text.
      return presentation_words(static_cast<u8>(row.front()) < 32 ? row.substr(1) : row);
  }
  row.remove_prefix(1);
  // The blank after the mark is dropped because one is added below. Byte 254 followed by " Ridge"
  // gives "Won:" in translation, one blank and the words of "Ridge".
  if (row.starts_with(' ')) row.remove_prefix(1);
  return presentation_translation(prefix) + " " + presentation_words(row);
}

// Starts from the pitch that the gadget and the screen's font give, then takes that of the
// scrolling list bound to the same gadget, if there is one, so that rows stand where that list has
// them. `index` must be the gadget's place in the layout; with several matches the last one
// counts.
i32 row_pitch(const Gadget& gadget, std::size_t index, i32 font_line, const LayoutScrolls* scrolls) {
  i32 pitch = scroll_list_pitch(gui_input::scroll_list_from_gadget(gadget), font_line);
  if (!scrolls) return pitch;
  for (const auto& list : scrolls->lists) {
    if (list.gadget == index) pitch = scroll_list_pitch(list.list, scrolls->line);
  }
  return pitch;
}

void draw_list(Painter& painter, const Gadget& gadget, i32 pitch, const ListPresentation* shown) {
  const auto& c = gadget.common;
  painter.fill({c.xpos, c.ypos, c.width, c.height}, {12, 27, 37});
  painter.outline({c.xpos, c.ypos, c.width, c.height}, {75, 100, 114});
  if (!shown) return;
  // The edge takes one unit above and below, and `pitch` must not be 0. A list 102 high with pitch
  // 10 shows 10 rows in type 8; the type stays between 6 and 10.
  const i32 visible = std::max((c.height - 2) / pitch, 0), type = pitch <= 8 ? 6 : pitch >= 12 ? 10 : pitch - 2;
  // Stops at the last row, so a list scrolled near its end leaves the rest of its box empty.
  for (i32 i = 0; i < visible && shown->first + static_cast<u64>(i) < shown->rows.size(); ++i) {
    const u64 row = shown->first + static_cast<u64>(i);
    const i32 top = c.ypos + i * pitch + 2;
    // Compares the row's number in the whole list, not its place on the screen, so the highlight
    // scrolls along with its row.
    if (shown->selected == row) painter.fill({c.xpos + 2, top, c.width - 4, pitch}, {54, 66, 56});
    painter.write_words(row_text(shown->rows[row]), {c.xpos + 4, top, c.width - 8, pitch}, type, {211, 225, 229},
                        Weight::regular, true);
  }
}

void draw_gadgets(Painter& painter, const ScreenResources& screen, std::span<const ButtonPresentation> buttons,
                  std::span<const ListPresentation> lists, const LayoutScrolls* scrolls) {
  // Entry 0 is passed over. `i` stays the index in the layout, by which row_pitch finds the list's
  // scrolling state.
  for (std::size_t i = 1; i < screen.layout.size(); ++i) {
    const Gadget& gadget = screen.layout[i];
    const auto& c = gadget.common;
    const ButtonPresentation* shown = presentation_of(buttons, c.name);
    if (!c.active || c.width <= 0 || c.height <= 0) continue;
    if (shown && shown->condition == ButtonCondition::hidden) continue;
    // The kind of gadget decides what is drawn: buttons, lists and labels are handled, and other
    // kinds leave no trace.
    if (const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields)) {
      draw_button(painter, gadget, button_text(*button, shown), shown, button->grayedout);
    } else if (c.id == gui_layout::kinds::list_box) {
      const auto list =
          std::ranges::find_if(lists, [&](const auto& rows) { return base::same_letters(rows.gadget, c.name); });
      // A list for which no rows were given still gets its ground and edge.
      draw_list(painter, gadget, row_pitch(gadget, i, formats::fnt::line_height(screen.font), scrolls),
                list == lists.end() ? nullptr : &*list);
    } else if (const auto* label = std::get_if<gui_layout::LabelFields>(&gadget.fields)) {
      painter.write(present::sentence_case_caption(label->text), {c.xpos, c.ypos, c.width, c.height}, 8,
                    {170, 194, 206}, Weight::regular);
    }
  }
}

void draw_scroll_bar(Painter& painter, const gui_input::ScrollBar& bar) {
  const auto rect_of = [](const gui_input::ScrollArea& area) {
    return SourceRect{area.x, area.y, area.width, area.height};
  };
  painter.fill(rect_of(bar.track), {15, 29, 39});
  // The knob is filled before the track's outline is drawn, so the edge stays whole where the knob
  // touches it.
  painter.fill(source_rect(scroll_knob_rect(bar)), bar.disabled ? Colour{65, 81, 87} : Colour{151, 169, 169});
  painter.outline(rect_of(bar.track), {76, 103, 114});
  // The shape of the track tells the direction: wider than high means a lying bar, and a square
  // one counts as upright.
  const bool lies = bar.track.height < bar.track.width;
  const std::pair<SourceRect, const char*> arrows[] = {{rect_of(bar.back), lies ? "<" : "^"},
                                                       {rect_of(bar.forward), lies ? ">" : "v"}};
  for (const auto& [rect, sign] : arrows) {
    painter.fill(rect, {24, 43, 53});
    painter.outline(rect, {83, 109, 121});
    const SourceRect box = painter.place(rect);
    draw_presentation_line(painter.surface, painter.fonts,
                           {sign,
                            box.x + painter.size(3),
                            box.y + box.height - painter.size(3),
                            painter.size(8),
                            {214, 219, 207},
                            Weight::bold,
                            box});
  }
}

}  // namespace

// The caller gets a surface of its own, three bytes a pixel. Checks come before the allocation, so
// a refused call has drawn nothing.
Surface render_presentation_end(const ScreenResources& screen, FontStack& fonts, const EndingPresentation& ending,
                                OutputSize output, std::span<const ButtonPresentation> buttons,
                                std::span<const ListPresentation> lists, const LayoutScrolls* scrolls) {
  const bool allowed = output.width >= 640 && output.height >= 480 && output.width <= 4096 && output.height <= 4096;
  if (!allowed || ending.scores.size() > most_scores) {
    throw std::runtime_error("ending presentation dimensions or score count are invalid");
  }
  // The limits above hold this to 4096 x 4096 x 3 = 50'331'648 bytes.
  Surface picture{output.width, output.height, std::vector<u8>(std::size_t{output.width} * output.height * 3)};
  Painter painter{picture, fonts, output};
  painter.fill({0, 0, 640, 480}, {8, 17, 25});
  // A watched match shares the colours of a victory; only its title differs.
  painter.fill({0, 0, 640, 5}, ending.victory || ending.watched ? Colour{137, 188, 162} : Colour{194, 118, 104});
  const Colour verdict = ending.victory || ending.watched ? Colour{162, 211, 182} : Colour{234, 155, 132};
  draw_faction_mark(picture, painter.place({22, 16, 38, 38}), ending.side, verdict);
  painter.write(title_of(ending), {title_x, 17, 550, 36}, title_size, verdict, Weight::bold);
  ending.mission_summary ? draw_summary(painter, ending, verdict) : draw_scores(painter, ending.scores);
  draw_gadgets(painter, screen, buttons, lists, scrolls);
  if (!scrolls) return picture;
  for (const auto& bar : scrolls->bars) {
    // Bars that are inactive, or whose art is neither their own nor shared, are left out.
    const bool has_art = bar.bar.art == gui_input::ScrollArt::own || bar.bar.art == gui_input::ScrollArt::shared;
    if (bar.bar.active && has_art) draw_scroll_bar(painter, bar.bar);
  }
  return picture;
}

}  // namespace zq::ui::frontend_renderer
