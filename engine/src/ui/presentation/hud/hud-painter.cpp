/*
 * Paints one part of the HUD, or one panel of the menu, onto a surface of the size of the part's
 * target. Layout rectangles are in source coordinates; place and place_whole turn them into
 * surface pixels, and the drawing calls after that work in those pixels. Later steps cover earlier
 * ones, so draw goes from the background through copies and gadgets to the paints. Text is
 * measured and drawn through the shared lines, whose results hold only until the next line is
 * asked for. The callers check bounds and that source and target aren't empty before a painter is
 * made, as the scaling divides by their sizes.
 */
#include "ui/presentation/hud/hud-painter.h"

#include <algorithm>
#include <cmath>

#include "base/ascii.h"
#include "present/text/game-text.h"
#include "ui/presentation/presentation-buttons.h"

namespace zq::ui::frontend_renderer {
namespace {

constexpr Colour slate{15, 24, 31}, edge{72, 85, 91}, bronze{171, 143, 94}, focus{224, 187, 120}, notch{14, 18, 20};
constexpr Colour label_ink{204, 187, 151}, ink{229, 230, 220}, disabled_ink{101, 110, 112};
constexpr i32 usual_text = 11, largest_text = 256, most_text = 4096, farthest = 4096;

// Rounds down for negative values too, where plain division would round towards zero: -1 by 4
// gives -1, not 0. So the pixels left of or above the source don't fall together with its first
// ones. The divisor must be positive.
i32 floored(i64 value, i64 by) { return static_cast<i32>(value >= 0 ? value / by : -((by - 1 - value) / by)); }

SourceRect area_of(const gui_layout::CommonFields& gadget) {
  return {gadget.xpos, gadget.ypos, gadget.width, gadget.height};
}
SourceRect whole(const Surface& surface) {
  return {0, 0, static_cast<i32>(surface.width), static_cast<i32>(surface.height)};
}

// Disabled is asked first, so a greyed button shows neither pressing nor hovering in its fill.
Colour button_fill(ButtonCondition condition, bool disabled) {
  if (disabled) return {22, 29, 33};
  if (condition == ButtonCondition::pressed) return {61, 53, 40};
  return condition == ButtonCondition::hovered ? Colour{42, 52, 57} : Colour{27, 37, 43};
}

}  // namespace

bool gadget_shown(const gui_layout::Gadget& gadget, std::span<const ButtonPresentation> buttons) {
  // A gadget without a presentation of its own is shown by its active flag alone; a presentation
  // can hide an active gadget, but not bring back an inactive one.
  const ButtonPresentation* shown = presentation_of(buttons, gadget.common.name);
  return gadget.common.active && !(shown && shown->condition == ButtonCondition::hidden);
}

bool drawn_on_panels(const gui_layout::Gadget& gadget) {
  return std::holds_alternative<gui_layout::ButtonFields>(gadget.fields) ||
         std::holds_alternative<gui_layout::LabelFields>(gadget.fields) ||
         std::holds_alternative<gui_layout::HotSurfaceFields>(gadget.fields);
}

// Doesn't cut at the part's edges, so the result may lie partly outside of the surface. The
// target's x and y aren't added, because the surface begins at the target's corner.
SourceRect HudPainter::place_whole(const SourceRect& rect) const {
  if (rect.empty()) return {};
  const SourceRect &from = part.source, &to = part.target;
  const auto across = [&](i32 x) { return floored(i64{x - from.x} * to.width, from.width); };
  const auto down = [&](i32 y) { return floored(i64{y - from.y} * to.height, from.height); };
  const i32 x = across(rect.x), y = down(rect.y);
  // The size is the difference of two scaled edges, not a scaled width, so neighbours meet without
  // gap or overlap. Three columns of 1 on a target of 10 begin at 0, 3 and 6 and are 3, 3 and 4
  // wide.
  return {x, y, across(rect.x + rect.width) - x, down(rect.y + rect.height) - y};
}

SourceRect HudPainter::place(const SourceRect& rect) const { return place_whole(intersection(rect, part.source)); }

// Takes the smaller of the two scales, so that text doesn't outgrow a part stretched one way. Size
// 11 at scales 2 and 1.5 gives 16.5, rounded to 17. The size is capped before scaling and again
// after it.
i32 HudPainter::text_size(i32 size) const {
  const f64 scale =
      std::min(f64{1.0 * part.target.width} / part.source.width, f64{1.0 * part.target.height} / part.source.height);
  return std::clamp(static_cast<i32>(std::lround(scale * std::min(size, largest_text))), 1, largest_text);
}

// Goes over the pixels of the target and looks up the nearest source pixel for each, so that
// enlarging leaves no holes. Both rectangles are cut first, to the picture and to the surface,
// which keeps the unchecked indexing below within their pixels.
void HudPainter::copy(const SourceRect& rect) const {
  const SourceRect from = intersection(rect, whole(view.picture));
  const SourceRect to = intersection(place(from), whole(surface));
  // The source column for each x is the same in every row, so it is worked out once. The vector
  // keeps its memory for the next call on this thread.
  thread_local std::vector<i32> columns;
  columns.clear();
  for (i32 x = to.x; x < to.x + to.width; ++x) {
    columns.push_back(part.source.x + static_cast<i32>(i64{x} * part.source.width / part.target.width));
  }
  for (i32 y = to.y; y < to.y + to.height; ++y) {
    const i32 from_y = part.source.y + static_cast<i32>(i64{y} * part.source.height / part.target.height);
    for (i32 x = to.x; x < to.x + to.width; ++x) {
      const i32 from_x = columns[static_cast<std::size_t>(x - to.x)];
      // Rounding can lead back to a pixel just before the rectangle. With 3 columns on 10 pixels,
      // column 1 begins at pixel 3, but 3 * 3 / 10 is column 0, which isn't part of this copy.
      if (!from.contains(from_x, from_y)) continue;
      const auto at = static_cast<std::size_t>(from_y) * view.picture.width + static_cast<std::size_t>(from_x);
      const auto out = static_cast<std::size_t>(y) * surface.width + static_cast<std::size_t>(x);
      std::copy_n(&view.picture.pixels[at * 3], 3, &surface.pixels[out * 3]);
    }
  }
}

void HudPainter::draw_chrome(const SourceRect& rect, const ButtonPresentation* shown, bool disabled,
                             bool filled) const {
  const ButtonCondition condition = shown ? shown->condition : ButtonCondition::normal;
  const bool pressed = condition == ButtonCondition::pressed;
  // Left out over a unit picture, which is already on the surface and would be covered.
  if (filled) fill_source_rect(surface, as_it_is, rect, button_fill(condition, disabled));
  const bool marked = pressed || condition == ButtonCondition::hovered;
  draw_outline(surface, as_it_is, rect, disabled ? Colour{46, 55, 59} : marked ? bronze : edge);
  // The second outline lies 2 pixels further in and takes 4 from each dimension, so smaller
  // buttons go without it.
  if (shown && shown->focused && rect.width > 4 && rect.height > 4) {
    draw_outline(surface, as_it_is, {rect.x + 2, rect.y + 2, rect.width - 4, rect.height - 4}, focus);
  }
  if (pressed && !disabled && rect.height >= 3) {
    fill_source_rect(surface, as_it_is, {rect.x + 1, rect.y + 1, rect.width - 2, 1}, notch);
  }
}

void HudPainter::draw_caption(const SourceRect& rect, const gui_layout::ButtonFields& button,
                              const ButtonPresentation* shown, bool disabled) const {
  // The stage picks the caption out of the button's text. The presentation's stage goes before the
  // gadget's status, and a negative status counts as 0, since it would become a huge number as
  // u64.
  const u64 stage = shown && shown->stage ? *shown->stage : static_cast<u64>(std::max<i16>(button.status, 0));
  std::string text = shown && shown->text ? *shown->text
                                          : present::decode_game_text(staged_caption(button.text, stage),
                                                                      present::game_text_settings().utf8);
  text = presentation_translation(present::sentence_case_caption(text));
  if (text.empty() || rect.width <= 4 || rect.height <= 2) return;
  const i32 room = rect.width - 4;
  const i32 size = lines.fitted_size(text, text_size(usual_text), Weight::bold, room, rect.height - 4);
  // A presentation replaces the gadget's key even if its own is 0, which shows no key. Only
  // printable ASCII is shown.
  const u8 key = shown ? shown->quick_key : button.quickkey;
  if (key >= 32 && key <= 126) {
    const std::string with_key = text + " [" + base::lower(static_cast<char>(key)) + "]";
    // The key is added if the longer text still fits at the size found without it, so the hint
    // doesn't make the caption smaller.
    if (lines.fitted_size(with_key, size, Weight::bold, room, rect.height - 4) == size) text = with_key;
  }
  // Asked for again because fitted_size has asked for other lines since, and the text may have
  // changed.
  const auto* drawn = lines.line(text, size, Weight::bold);
  if (!drawn) return;
  const i32 sunk = shown && shown->condition == ButtonCondition::pressed && !disabled;
  lines.draw(surface, {.text = text,
                       .x = rect.x + std::max(2, (rect.width - drawn->advance) / 2) + sunk,
                       .baseline = rect.y + drawn->ascent + (rect.height - drawn->height) / 2 + sunk,
                       .size = size,
                       .colour = disabled ? disabled_ink : ink,
                       .weight = Weight::bold,
                       .clip = {rect.x + 2, rect.y + 1, room, std::max(rect.height - 2, 1)}});
}

void HudPainter::draw_gadget(std::size_t index) const {
  const gui_layout::Gadget& gadget = view.screen.layout[index];
  const ButtonPresentation* shown = presentation_of(view.buttons, gadget.common.name);
  const SourceRect area = area_of(gadget.common), rect = place(area);
  // What lies wholly outside of this part is left to the parts that show it.
  if (!gadget_shown(gadget, view.buttons) || rect.empty()) return;
  if (const auto* label = std::get_if<gui_layout::LabelFields>(&gadget.fields)) {
    const std::string text = presentation_translation(present::sentence_case_caption(presentation_words(label->text)));
    const i32 size = text_size(usual_text);
    return lines.draw(surface, {.text = text,
                                .x = rect.x + 2,
                                .baseline = rect.y + size,
                                .size = size,
                                .colour = label_ink,
                                .weight = Weight::regular,
                                .clip = rect});
  }
  const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields);
  // Hot surfaces end here: in the column they take up room but draw nothing, unlike on panels.
  if (!button) return;
  const bool disabled = button->grayedout || (shown && shown->condition == ButtonCondition::greyed);
  const bool picture = shows_unit_picture(gadget);
  // The override gets the uncut area, so that a picture reaching over the part's edge keeps its
  // scale instead of being squeezed into the visible rest.
  if (picture) overrides[index] ? thumbnails.draw(surface, place_whole(area), *overrides[index]) : copy(area);
  draw_chrome(rect, shown, disabled, !picture);
  if (!picture) draw_caption(rect, *button, shown, disabled);
}

void HudPainter::draw_paint(const HudPaint& paint) const {
  if (paint.kind == HudPaint::Kind::fill) return fill_source_rect(surface, as_it_is, place(paint.rect), paint.colour);
  const bool bounded = std::abs(paint.x) <= farthest && std::abs(paint.baseline) <= farthest;
  if (paint.size <= 0 || paint.text.size() > most_text || !bounded) return;
  // An empty rect in the paint means no clipping, but one that becomes empty by placing lies
  // outside of the part, and its text is dropped.
  const SourceRect clip = paint.rect.empty() ? whole(surface) : place(paint.rect);
  if (clip.empty()) return;
  // Only the corner is used. The size of 1 by 1 is there because place_whole returns zeros for an
  // empty rect, and place would lose a pen that starts outside of the part while its text reaches
  // in.
  const SourceRect pen = place_whole({paint.x, paint.baseline, 1, 1});
  lines.draw(surface, {.text = paint.text,
                       .x = pen.x,
                       .baseline = pen.y,
                       .size = text_size(paint.size),
                       .colour = paint.colour,
                       .weight = Weight::regular,
                       .clip = clip});
}

void HudPainter::draw() const {
  const SourceRect all = whole(surface);
  fill_source_rect(surface, as_it_is, all, slate);
  fill_source_rect(surface, as_it_is, {0, 0, all.width, 1}, edge);
  fill_source_rect(surface, as_it_is, {all.width - 1, 0, 1, all.height}, edge);
  for (const SourceRect& rect : view.copies) copy(rect);
  // Starts at 1, because entry 0 is the panel's header and not something to draw.
  for (std::size_t i = 1; i < view.screen.layout.size(); ++i) draw_gadget(i);
  for (const HudPaint& paint : view.paints) draw_paint(paint);
}

// --- A panel ---

void HudPainter::draw_panel_label(const SourceRect& rect, const std::string& words, const Colour& colour,
                                  bool title) const {
  const std::string text = presentation_translation(words);
  if (text.empty() || rect.empty()) return;
  const Weight weight = title ? Weight::bold : Weight::regular;
  const i32 size = lines.fitted_size(text, text_size(usual_text), weight, rect.width - 4, rect.height - 2);
  const auto* drawn = lines.line(text, size, weight);
  if (!drawn) return;
  lines.draw(surface, {.text = text,
                       .x = rect.x + (title ? std::max(2, (rect.width - drawn->advance) / 2) : 2),
                       .baseline = rect.y + drawn->ascent + (rect.height - drawn->height) / 2,
                       .size = size,
                       .colour = colour,
                       .weight = weight,
                       .clip = rect});
}

// Differs from draw_gadget in that labels can take their words from the presentation, hot surfaces
// are drawn like buttons, and unit pictures aren't shown.
void HudPainter::draw_panel_gadget(const gui_layout::Gadget& gadget) const {
  const ButtonPresentation* shown = presentation_of(view.buttons, gadget.common.name);
  const SourceRect rect = place(area_of(gadget.common));
  if (!gadget_shown(gadget, view.buttons) || !drawn_on_panels(gadget) || rect.empty()) return;
  const bool greyed = shown && shown->condition == ButtonCondition::greyed;
  if (const auto* label = std::get_if<gui_layout::LabelFields>(&gadget.fields)) {
    const std::string text = shown && shown->text
                                 ? *shown->text
                                 : present::decode_game_text(label->text, present::game_text_settings().utf8);
    return draw_panel_label(rect, present::sentence_case_caption(text), greyed ? disabled_ink : label_ink, false);
  }
  // Stands in for the fields that a hot surface lacks, so that draw_caption can still show the
  // text and key of its presentation.
  const gui_layout::ButtonFields none, *button = std::get_if<gui_layout::ButtonFields>(&gadget.fields);
  const bool disabled = greyed || (button && button->grayedout);
  draw_chrome(rect, shown, disabled, true);
  draw_caption(rect, button ? *button : none, shown, disabled);
}

// What the highest gadget leaves free.
i32 HudPainter::title_rows() const {
  constexpr i32 most_rows = 18;
  i32 rows = std::min(most_rows, part.source.height - 2);
  for (const gui_layout::Gadget& gadget : view.screen.layout) {
    if (!gadget_shown(gadget, view.buttons) || !drawn_on_panels(gadget)) continue;
    if (intersection(area_of(gadget.common), part.source).empty()) continue;
    // The title begins 2 rows below the part's top, hence the 2: with the source at 0 and a gadget
    // at 14, 12 rows are left, and the title ends where the gadget begins.
    rows = std::min(rows, gadget.common.ypos - part.source.y - 2);
  }
  return rows;
}

void HudPainter::draw_panel(const std::string& title) const {
  const SourceRect all = whole(surface), &source = part.source;
  fill_source_rect(surface, as_it_is, all, slate);
  draw_outline(surface, as_it_is, all, edge);
  fill_source_rect(surface, as_it_is, {1, 1, all.width - 2, 1}, bronze);
  draw_panel_label(place({source.x + 6, source.y + 2, source.width - 12, title_rows()}), title, bronze, true);
  // Needs a layout with at least the header, which panel_drawable makes sure of before this is
  // called.
  for (const gui_layout::Gadget& gadget : std::span{view.screen.layout}.subspan(1)) draw_panel_gadget(gadget);
}

}  // namespace zq::ui::frontend_renderer
