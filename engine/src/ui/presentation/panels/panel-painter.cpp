/*
 * Paints the gadgets and scroll bars of a panel onto the painter's surface. draw_gadgets joins
 * each visible gadget with its presentation, state and scaled rectangle in a GadgetView and hands
 * it to the function for its kind. Positions in the layout become pixels of the surface through
 * PanelPainter::place, and lengths through size(). Scroll bars are drawn by a call of their own,
 * from the scrolling state instead of the layout.
 */
#include "ui/presentation/panels/panel-painter.h"

#include <algorithm>
#include <cmath>

#include "base/ascii.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/presentation/player-marks.h"
#include "ui/presentation/presentation-buttons.h"

namespace zq::ui::frontend_renderer {
namespace {

namespace kinds = gui_layout::kinds;
namespace style = presentation_style;
using base::same_letters;
using gui_input::ScrollPart;

constexpr Colour field{6, 11, 16};
// Turns into -1 when cast to i64, which draw_hot_surface takes as having no frame.
constexpr u64 no_frame = UINT64_MAX;

// Lives for the drawing of one gadget and refers to the layout, which must outlive it. Sizes in
// gadget.common are pixels of the layout, while rect is in pixels of the surface; the thresholds
// for text sizes below use the former.
struct GadgetView {
  const gui_layout::Gadget& gadget;
  const ButtonPresentation* shown;
  PresentationControlState state;
  SourceRect rect;

  const std::string& name() const { return gadget.common.name; }
  // The first state that applies wins: a disabled gadget stays quiet even when it is active or
  // hovered.
  const Colour& outline() const {
    return state.disabled  ? style::edge_quiet
           : state.active  ? style::accent
           : state.hovered ? style::edge_light
                           : style::edge;
  }
};

// Null when nothing is bound to the gadget; draw_list then leaves its frame empty.
const ListPresentation* find(std::span<const ListPresentation> lists, const std::string& gadget) {
  const auto found =
      std::ranges::find_if(lists, [&](const ListPresentation& list) { return same_letters(list.gadget, gadget); });
  return found == lists.end() ? nullptr : &*found;
}

// Sets the text at the top of the rectangle, with the baseline one text size below the edge, and
// not in the middle as on buttons.
void write(const PanelPainter& painter, const SourceRect& rect, std::string_view text, i32 size, const Colour& colour,
           bool is_name = false) {
  draw_presentation_line(
      painter.surface, painter.fonts,
      {presentation_words(text), rect.x, rect.y + size, size, colour, Weight::regular, rect, is_name});
}

// --- Buttons ---

i32 card_index(const PanelPainter& painter, const std::string& name) {
  // Answers 0 or 1 for the two side cards of the any mission panel and -1 for other buttons. The
  // number is also the index into side_cards and the emblems, so it must be tested before use.
  if (painter.kind != PresentationPanelKind::any_mission) return -1;
  return same_letters(name, "Side0") ? 0 : same_letters(name, "Side1") ? 1 : -1;
}

void draw_card_picture(const PanelPainter& painter, const GadgetView& view, i32 card,
                       const PresentationPicture& picture, bool selected) {
  const SourceRect& g = view.rect;
  Surface& surface = painter.surface;
  blend_source_rect(surface, as_it_is, g, style::surface, 230);
  // The larger ratio makes the picture cover the card. One of 200 by 100 on a card of 300 by 300
  // gets scale 3 and becomes 600 by 300, with 150 cut off on the left and on the right. Rounding
  // up keeps a gap from showing at the edge.
  const f64 scale = std::max(g.width / f64{1.0 * picture.width}, g.height / f64{1.0 * picture.height});
  const i32 width = trunc_i32(std::ceil(scale * picture.width)), height = trunc_i32(std::ceil(scale * picture.height));
  // The first card keeps the top of its picture and loses the bottom; the second is cut equally
  // above and below.
  const i32 y = card == 0 ? g.y : g.y + (g.height - height) / 2;
  draw_picture(surface, {0, 0, 1, g}, {g.x + (g.width - width) / 2, y, width, height}, picture.view());
  // Comes before the band and the outline, so that only the picture is dimmed.
  if (view.state.disabled) blend_source_rect(surface, as_it_is, g, {10, 18, 25}, 178);
  // Ground for the caption, which draw_button sets 7 above the lower edge of a card with a
  // picture.
  const i32 band = painter.size(25);
  blend_source_rect(surface, as_it_is, {g.x, g.y + g.height - band, g.width, band}, style::shade, 226);
  draw_outline(surface, as_it_is, g, selected ? style::accent : view.outline());
  // A second outline one pixel further in makes the frame of the selected card two pixels thick.
  if (selected) draw_outline(surface, as_it_is, {g.x + 1, g.y + 1, g.width - 2, g.height - 2}, style::accent);
  if (view.state.focused) draw_presentation_focus_ring(surface, g, painter.unit());
}

// Of a side's card, with its emblem. Answers the colour of its caption.
Colour draw_card(const PanelPainter& painter, const GadgetView& view, i32 card, bool selected) {
  static constexpr Colour emblems[] = {{170, 223, 198}, {235, 193, 135}}, dull{107, 124, 129};
  const auto& picture = painter.side_cards[static_cast<std::size_t>(card)];
  // With a picture no control is drawn that could answer an ink, so it is worked out from the
  // state alone.
  Colour ink = presentation_control_ink(PresentationRole::secondary, view.state);
  if (picture) {
    draw_card_picture(painter, view, card, *picture, selected);
  } else {
    PresentationControlState state = view.state;
    // Without a picture the card is an ordinary control, and the active look shows that it is
    // selected.
    state.active |= selected;
    ink = draw_presentation_control(painter.surface, view.rect, PresentationRole::secondary, state, painter.output);
  }
  const i32 inset = painter.size(8), size = painter.size(28);
  // Drawn last, because the picture or the control fills the whole card and would cover it.
  draw_faction_mark(painter.surface, {view.rect.x + inset, view.rect.y + inset, size, size}, static_cast<u32>(card),
                    view.state.disabled ? dull : emblems[card]);
  return ink;
}

void draw_selected_badge(const PanelPainter& painter, const SourceRect& card) {
  // The badge is 45 wide and starts 53 before the right edge of the card, which leaves the same 8
  // beside it as above it.
  const SourceRect badge{card.x + card.width - painter.size(53), card.y + painter.size(8), painter.size(45),
                         painter.size(16)};
  blend_source_rect(painter.surface, as_it_is, badge, style::shade, 228);
  draw_outline(painter.surface, as_it_is, badge, style::accent);
  const i32 size = painter.size(7);
  draw_presentation_line(painter.surface, painter.fonts,
                         {"Selected", badge.x + painter.size(6), presentation_centred_baseline(badge, size), size,
                          style::accent_light, Weight::bold, badge});
}

// Follows the height in the layout: 12 gives 7, 15 gives 8, and 17 or more gives 10. Cards and the
// buttons of the single player panel have fixed sizes.
i32 caption_size(const PanelPainter& painter, const GadgetView& view, bool card) {
  const i32 height = view.gadget.common.height;
  if (card) return painter.size(20);
  if (painter.kind == PresentationPanelKind::single_player) return painter.size(13);
  return painter.size(height < 15 ? 7 : std::min(height, 17) - 7);
}

// The names of sides are long for their buttons.
i32 fitted_size(const PanelPainter& painter, std::string_view text, i32 size, i32 room, Weight weight) {
  // Draws the line to measure it and goes down a pixel at a time until the part after the origin
  // fits the room. It stops at 1 even if the text is still too wide, and a size that can't be
  // drawn is passed over.
  for (; size > 1; --size) {
    const auto line = painter.fonts.draw(text, {.pixel_size = std::min(size, 256), .weight = weight});
    if (line && line->width - line->origin <= room) break;
  }
  return size;
}

// The ground comes first and answers the ink, then the keycap takes its room at the right, and the
// caption gets what is left. Needs ButtonFields, as std::get throws on other fields.
void draw_button(const PanelPainter& painter, const GadgetView& view) {
  const auto& button = std::get<gui_layout::ButtonFields>(view.gadget.fields);
  const SourceRect& g = view.rect;
  const i32 card = card_index(painter, view.name()), width = view.gadget.common.width;
  const bool selected = card >= 0 && button.status && !view.state.disabled;
  const Colour ink =
      card >= 0 ? draw_card(painter, view, card, selected)
                : draw_presentation_control(painter.surface, g, presentation_button_role(view.name(), painter.kind),
                                            view.state, painter.output);
  const i32 margin = painter.size(width < 55 ? 3 : 10);
  i32 right = g.x + g.width - margin;
  const u8 key = presentation_key(view.gadget, view.shown);
  // Only keys with a printable ASCII character get a keycap, and only on buttons at least 95 wide
  // in the layout. The caption then ends 4 before the position that the keycap answers.
  if (card < 0 && width >= 95 && key >= 32 && key <= 126) {
    right = draw_presentation_keycap(painter.surface, painter.fonts, key, g.x + g.width - painter.size(7),
                                     g.y + g.height / 2, std::min(g.height - painter.size(6), painter.size(12)),
                                     view.state.disabled, g) -
            painter.size(4);
  }
  // Translation comes last, so it looks up the caption as presentation_words leaves it.
  const std::string text =
      presentation_translation(presentation_words(presentation_caption(view.gadget, view.shown, painter.kind)));
  // A keycap or the margins can take more than a narrow button has; the room is then 0 and not
  // negative.
  const i32 room = std::max(0, right - (g.x + margin));
  i32 size = caption_size(painter, view, card >= 0);
  const bool skirmish = painter.kind == PresentationPanelKind::skirmish;
  if (skirmish && row_binding(view.name()).binding == SkirmishBinding::side)
    size = fitted_size(painter, text, size, room, Weight::bold);
  const bool pictured = card >= 0 && painter.side_cards[static_cast<std::size_t>(card)];
  // Over a picture the caption belongs on the dark band at the bottom; otherwise it is centred in
  // the height.
  const i32 baseline = pictured ? g.y + g.height - painter.size(7) : presentation_centred_baseline(g, size);
  draw_presentation_line(painter.surface, painter.fonts,
                         {text, g.x + margin, baseline, size, ink, Weight::bold, {g.x + margin, g.y, room, g.height}});
  if (selected) draw_selected_badge(painter, g);
}

// --- Lists, texts and swatches ---

i32 list_pitch(const PanelPainter& painter, std::size_t index) {
  // The gadget's own fields and the screen's font give the pitch, unless the scrolling state has a
  // list bound to this index. Its list and line then replace both, so the rows drawn keep to the
  // pitch used for scrolling.
  const auto& screen = painter.view.screen;
  gui_input::ScrollList list = gui_input::scroll_list_from_gadget(screen.layout[index]);
  i32 line = formats::fnt::line_height(screen.font);
  for (const auto& bound : painter.view.scrolls ? painter.view.scrolls->lists : std::vector<LayoutScrolls::List>{}) {
    if (bound.gadget == index) list = bound.list, line = painter.view.scrolls->line;
  }
  return scroll_list_pitch(list, line);
}

void draw_rows(const PanelPainter& painter, const gui_layout::CommonFields& c, std::size_t index,
               const ListPresentation& list) {
  Surface& surface = painter.surface;
  // At least 1, because the number of rows is divided by it.
  const i32 pitch = std::max(1, list_pitch(painter, index)), bottom = c.ypos + c.height;
  // Only whole rows count: a height of 102 at a pitch of 10 gives 10. The lower limit of 0 matters
  // for the cast to u64 below, where a negative number would become huge.
  const i32 rows = std::max(0, (c.height - 2) / pitch);
  // Text size by pitch: 8 gives 6, 12 gives 10, and 13 or more gives 11.
  const i32 size = painter.size(pitch < 9 ? 6 : pitch < 13 ? pitch - 2 : 11);
  const SourceRect inside = painter.place({c.xpos + 2, c.ypos + 2, c.width - 3, c.height - 3});
  // Starts at the first row scrolled into view; when that lies past the end, nothing is drawn.
  for (u64 i = list.first; i < list.rows.size() && i - list.first < static_cast<u64>(rows); ++i) {
    const i32 top = c.ypos + 2 + static_cast<i32>(i - list.first) * pitch;
    // The height is cut so that the last row stays clear of the lower line of the frame.
    const SourceRect row = painter.place({c.xpos + 2, top, c.width - 3, std::min(pitch, bottom - top - 1)});
    const bool selected = list.selected == i;
    const i32 baseline = row.y + std::min(size + painter.size(1), row.height);
    if (selected) {
      blend_source_rect(surface, {0, 0, 1, inside}, row, {86, 67, 38}, 236);
      // The bar at the left is two pixels wide until the unit reaches 3, and then as wide as the
      // unit.
      fill_source_rect(surface, {0, 0, 1, inside}, {row.x, row.y, painter.unit() >= 3 ? painter.unit() : 2, row.height},
                       style::accent);
    }
    // On the load game panel the rows are written as names, like the text box and the label
    // "MapName".
    draw_presentation_line(surface, painter.fonts,
                           {presentation_words(list.rows[i]), row.x + painter.size(4), baseline, size,
                            selected ? style::ink : Colour{222, 229, 231}, Weight::regular, row,
                            painter.kind == PresentationPanelKind::load_game});
  }
}

void draw_list(const PanelPainter& painter, const GadgetView& view, std::size_t index) {
  Surface& surface = painter.surface;
  const SourceRect& frame = view.rect;
  blend_source_rect(surface, as_it_is, frame, field, 240);
  draw_outline(surface, as_it_is, frame, style::edge);
  if (view.state.focused) draw_presentation_focus_ring(surface, frame, painter.unit());
  if (const ListPresentation* list = find(painter.view.lists, view.name()))
    draw_rows(painter, view.gadget.common, index, *list);
}

void draw_text_box(const PanelPainter& painter, const GadgetView& view) {
  blend_source_rect(painter.surface, as_it_is, view.rect, field, 239);
  draw_outline(painter.surface, as_it_is, view.rect, view.outline());
  if (view.state.focused) draw_presentation_focus_ring(painter.surface, view.rect, painter.unit());
  const auto& c = view.gadget.common;
  write(painter, painter.place({c.xpos + 3, c.ypos, c.width - 6, c.height}),
        presentation_caption(view.gadget, view.shown, painter.kind), painter.size(10), style::ink, true);
}

void draw_label(const PanelPainter& painter, const GadgetView& view) {
  const i32 height = view.gadget.common.height;
  // Text size by height in the layout: 10 gives 7, 11 gives 8, and 13 or more gives 10.
  write(painter, view.rect, presentation_caption(view.gadget, view.shown, painter.kind),
        painter.size(height < 11 ? 7 : std::min(height, 13) - 3), {226, 232, 234},
        same_letters(view.name(), "MapName"));
}

void draw_hot_surface(const PanelPainter& painter, const GadgetView& view) {
  const SourceRect& g = view.rect;
  blend_source_rect(painter.surface, as_it_is, g, field, 236);
  // Other names, such as "RADAR" on the load game panel, give none and get only the ground, the
  // outline and the focus ring.
  const SkirmishBinding binding = row_binding(view.name()).binding;
  draw_outline(painter.surface, as_it_is, g, view.outline());
  // Both a missing presentation and one without a frame end up as -1.
  const i64 frame = view.shown ? static_cast<i64>(view.shown->frame.value_or(no_frame)) : -1;
  if (binding == SkirmishBinding::colour) {
    const i32 inset = painter.size(3);
    fill_source_rect(painter.surface, as_it_is, {g.x + inset, g.y + inset, g.width - 2 * inset, g.height - 2 * inset},
                     frame >= 0 ? presentation_player_color(static_cast<u32>(frame)) : Colour{174, 193, 204});
  } else if (binding == SkirmishBinding::allies && frame >= 0) {
    // Frames go in pairs, a team and then the same number alone: 0 is "1 team", 1 is "1 solo", 9
    // is "5 solo". From 10 on there is only a dash.
    const std::string team = frame >= 10 ? "-" : std::to_string(frame / 2 + 1) + (frame % 2 ? " solo" : " team");
    const auto& c = view.gadget.common;
    write(painter, painter.place({c.xpos + 3, c.ypos + 1, c.width - 6, c.height - 2}), team, painter.size(7),
          style::ink_field);
  }
  if (view.state.focused) draw_presentation_focus_ring(painter.surface, g, painter.unit());
}

// --- Scroll bars ---

SourceRect rect_of(const gui_input::ScrollArea& area) { return {area.x, area.y, area.width, area.height}; }

void draw_knob(const PanelPainter& painter, const gui_input::ScrollBar& bar, const Colour& colour) {
  const SourceRect k = painter.place(source_rect(scroll_knob_rect(bar)));
  const bool lies = bar.track.width > bar.track.height;
  // A quarter of the thickness goes off each side, so 16 leaves 8, but never less than one unit.
  // When nothing would be left, as with 2 at a unit of 1, the knob is filled whole.
  const i32 inset = std::max(painter.unit(), (lies ? k.height : k.width) / 4);
  const SourceRect narrow = lies ? SourceRect{k.x, k.y + inset, k.width, k.height - 2 * inset}
                                 : SourceRect{k.x + inset, k.y, k.width - 2 * inset, k.height};
  fill_source_rect(painter.surface, as_it_is, narrow.empty() ? k : narrow, colour);
}

// Pressed decides the ground and the outline, but the arrow itself looks disabled first. An area
// without size draws nothing.
void draw_arrow_button(const PanelPainter& painter, const gui_input::ScrollArea& area, PresentationArrow arrow,
                       bool pressed, bool disabled) {
  const SourceRect rect = painter.place(rect_of(area));
  if (rect.empty()) return;
  fill_source_rect(painter.surface, as_it_is, rect, pressed ? Colour{58, 46, 27} : Colour{14, 24, 32});
  draw_outline(painter.surface, as_it_is, rect, pressed ? style::accent : style::edge);
  draw_presentation_arrow(painter.surface, rect, arrow,
                          disabled  ? style::ink_disabled
                          : pressed ? style::accent_light
                                    : style::ink_secondary);
}

}  // namespace

// The origin is added before scaling, so it is in pixels of the layout like the rectangle.
SourceRect PanelPainter::place(const SourceRect& rect) const {
  return presentation_rectangle({rect.x + origin_x, rect.y + origin_y, rect.width, rect.height}, output);
}
SourceRect PanelPainter::place_gadget(const gui_layout::CommonFields& gadget) const {
  return place({gadget.xpos, gadget.ypos, gadget.width, gadget.height});
}

void PanelPainter::draw_gadgets() const {
  const auto& layout = view.screen.layout;
  // Starts at 1 because the first gadget is the panel. Gadgets are drawn in the order of the
  // layout, so a later one lies over an earlier one.
  for (std::size_t i = 1; i < layout.size(); ++i) {
    const gui_layout::CommonFields& common = layout[i].common;
    const ButtonPresentation* shown = presentation_of(view.buttons, common.name);
    if (!common.active || common.width <= 0 || common.height <= 0) continue;
    // The presentation can hide a gadget that is active in the layout; without a presentation the
    // layout alone decides.
    if (shown && shown->condition == ButtonCondition::hidden) continue;
    const GadgetView gadget{layout[i], shown, presentation_state(layout[i], shown), place_gadget(common)};
    switch (common.id) {
      case kinds::button:
        draw_button(*this, gadget);
        break;
      case kinds::list_box:
        draw_list(*this, gadget, i);
        break;
      case kinds::text_box:
        draw_text_box(*this, gadget);
        break;
      case kinds::label:
        draw_label(*this, gadget);
        break;
      case kinds::hot_surface:
        draw_hot_surface(*this, gadget);
        break;
      // Kinds without a case are left out on purpose of this loop; scroll bars come from
      // draw_scroll_bars.
      default:
        break;
    }
  }
}

// Does nothing without a scrolling state. Track, knob and arrows are drawn in that order, so the
// knob lies on its track.
void PanelPainter::draw_scroll_bars() const {
  if (!view.scrolls) return;
  const gui_input::ScrollHold& hold = view.scrolls->hold;
  for (const auto& [gadget, bar] : view.scrolls->bars) {
    if (!bar.active || bar.art < gui_input::ScrollArt::own) continue;
    // The holder is the index of a gadget, so only the bar that is being held shows as pressed or
    // dragged. A track wider than it is high lies, and gets arrows to the left and right.
    const bool held = hold.holder == static_cast<i32>(gadget), lies = bar.track.width > bar.track.height;
    const SourceRect track = place(rect_of(bar.track));
    fill_source_rect(surface, as_it_is, track, field);
    draw_outline(surface, as_it_is, track, style::edge_quiet);
    // Disabled goes before dragging, so a disabled bar keeps its dull knob even while it is held.
    draw_knob(*this, bar,
              bar.disabled            ? Colour{48, 59, 65}
              : held && hold.dragging ? style::accent
                                      : Colour{112, 128, 136});
    draw_arrow_button(*this, bar.back, lies ? PresentationArrow::left : PresentationArrow::up,
                      held && hold.part == ScrollPart::back, bar.disabled);
    draw_arrow_button(*this, bar.forward, lies ? PresentationArrow::right : PresentationArrow::down,
                      held && hold.part == ScrollPart::forward, bar.disabled);
  }
}

}  // namespace zq::ui::frontend_renderer
