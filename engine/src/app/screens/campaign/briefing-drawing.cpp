// The text of a briefing over its panel, with words that blink.
#include <SDL3/SDL.h>

#include "app/core/runtime/runtime.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "base/enum-rows.h"
#include "ui/campaign/lettering.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"

namespace zq::app {
namespace {

using ui::campaign::BriefingLine;
using ui::campaign::SpanColour;
using ui::frontend_renderer::PaletteBytes;

// Of the two sides.
constexpr base::EnumRow<SpanColour, u8[2]> text_colours[] = {{SpanColour::body, {53, 117}},
                                                             {SpanColour::green, {51, 86}},
                                                             {SpanColour::yellow, {64, 82}},
                                                             {SpanColour::other, {208, 212}}};
// A new colour needs its row in the enum's order, or the build stops here.
static_assert(base::rows_in_order(text_colours));
// The side picks the column, false the first: yellow is 64 for one side and 82 for the other.
u8 text_colour(SpanColour colour, bool side) { return base::said_of(text_colours, colour)[side]; }
constexpr u8 blink_colour = 94;
struct Pen {
  present::world_renderer::Surface& frame;
  const formats::fnt::Font& font;
  const PaletteBytes& palette;
  bool own_colours;  // fonts of all screens keep theirs

  // With own_colours the given colour is not passed on, so neither span colours nor blinking show
  // in such a font.
  void write(std::string_view text, i32 x, i32 y, const Rect32& clip, u8 colour) const {
    const auto colours = ui::frontend_renderer::one_colour(colour);
    ui::frontend_renderer::draw_clipped_text(frame, font, text, x, y, clip, palette,
                                             own_colours ? ui::frontend_renderer::ColourRow{} : colours);
  }
};

// Right and bottom are the last pixels inside: a gadget at 100 that is 80 wide ends at 179.
Rect32 area_of(const ui::gui_layout::Gadget& gadget) {
  const auto& c = gadget.common;
  return {c.xpos, c.ypos, c.xpos + c.width - 1, c.ypos + c.height - 1};
}

// Writes the whole line once for each piece and lets the clip show only that piece, so every
// letter keeps the place it has in the full line. Spans must come from left to right. Their
// offsets are applied to the converted text as well, so the conversion has to keep positions.
void write_line(const Pen& pen, const BriefingLine& line, i32 x, i32 y, const Rect32& clip, bool side, bool blinks) {
  const std::string text =
      present::game_text_settings().modern_interface ? ui::campaign::briefing_display_row(line.text) : line.text;
  Rect32 rest = clip;
  // The right edge is exclusive, and the next piece starts on it. With x 10 and a span from pixel
  // 40 to 70 of the text, the pieces are: up to 49 in the body colour, 50 to 79 in the span's, and
  // the rest from 80.
  const auto write_up_to = [&](i32 right, SpanColour colour, bool blinking) {
    Rect32 piece = rest;
    piece.right = std::min(right - 1, clip.right);
    pen.write(text, x, y, piece, blinking ? blink_colour : text_colour(colour, side));
    rest.left = right;
  };
  for (const auto& span : line.spans) {
    const auto first = ui::frontend_renderer::fnt_game_text_character_span({pen.font, text}, span.start);
    // A span without a character in this text is passed over, and its stretch falls to the next
    // piece.
    if (!first) continue;
    const std::string_view up_to_end = std::string_view{text}.substr(0, span.start + span.length);
    write_up_to(x + first->first, SpanColour::body, false);
    write_up_to(x + ui::frontend_renderer::measure_fnt_game_text({pen.font, up_to_end}), span.colour, blinks);
  }
  // What follows the last span, or the whole line when it has none.
  write_up_to(clip.right + 1, SpanColour::body, false);
}

// The width comes from the font in placed_by, even where the pen writes with another one, so the
// label's place does not depend on the pen's font.
void write_more_label(const Pen& pen, const ui::gui_layout::Gadget& bar, const std::string& text, u8 colour,
                      const formats::fnt::Font& placed_by) {
  const auto& c = bar.common;
  const i32 width = static_cast<i32>(formats::fnt::measure_text(placed_by, text));
  // Bit 4 sets the text to the right and wins over bit 2, which centres it. For a bar at 100, 80
  // wide, and a text of 30, x is 150, 125 or, with neither bit, 100.
  const i32 x = (c.attribs & 4)   ? c.xpos + c.width - width
                : (c.attribs & 2) ? c.xpos + c.width / 2 - width / 2
                                  : c.xpos;
  pen.write(text, x, c.ypos, area_of(bar), colour);
}

}  // namespace

// Time counts from the last touch, so a new page stands still for a second before its words blink
// for 250 milliseconds. At 1100 the answer is true, at 1300 it is false again, as 1300 % 1250 is
// 50.
bool briefing_words_blink(const BriefingState& briefing) {
  constexpr u64 period = 1250, from = 1000;  // milliseconds
  return (SDL_GetTicks() - briefing.touched) % period >= from;
}

// Blinking is decided once for the whole picture, so all lines change together. A panel without
// the text region or the bar just goes without that part.
void draw_briefing_text(Runtime& runtime) {
  FrontendView& view = frontend_view(runtime);
  const BriefingState& briefing = campaign_state(runtime).briefing;
  const auto& palette = screen_palette(view.resources);
  const bool side = frontend_session(runtime).preferences.side != 0;
  const bool blinks = briefing_words_blink(briefing);
  if (const auto* region = widget(runtime, "TextRegion")) {
    const Pen pen{view.frame, briefing.text_font ? *briefing.text_font : view.resources.font, palette,
                  !briefing.text_font};
    // The clip is the whole picture and not the region, so it is the layout that must keep lines
    // within the region's width.
    const Rect32 frame{0, 0, static_cast<i32>(view.frame.width) - 1, static_cast<i32>(view.frame.height) - 1};
    const i32 line = formats::fnt::line_height(pen.font), x = region->common.xpos + 5;
    i32 y = region->common.ypos + line / 2;
    for (const BriefingLine& shown : briefing.pager.shown()) {
      write_line(pen, shown, x, y, frame, side, blinks);
      y += line;
    }
  }
  if (const auto* bar = widget(runtime, "MOREBAR")) {
    const Pen pen{view.frame, briefing.more_font ? *briefing.more_font : view.resources.font, palette,
                  !briefing.more_font};
    const std::string text = translate_ui(more_label_text(briefing.pager.more()));
    write_more_label(pen, *bar, present::interface_caption(text), text_colour(SpanColour::green, side),
                     small_font(view.resources));
  }
}

}  // namespace zq::app
