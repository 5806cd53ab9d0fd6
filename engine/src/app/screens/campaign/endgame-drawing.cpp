// The picture of a match's end: the campaign's glamour picture, then the score.
#include <algorithm>

#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "base/measures.h"
#include "present/text/game-text.h"
#include "ui/campaign/lettering.h"
#include "ui/campaign/score-drawing.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using ui::frontend_renderer::draw_clipped_text;
using ui::frontend_renderer::Surface;

// The title's own origin lands on this point, as `draw_title` takes the picture's origin off it
// before the blit.
constexpr i32 title_x = 320, title_y = 28;

// Neither scales nor centres: the picture starts at the top left, is cut to the frame, and leaves
// the rest black. `brightness` runs from 0 to `glamour_fade`, so at 3 of 5 a byte of 200 becomes
// 200 * 3 / 5 = 120. More than `glamour_fade` could overflow the byte, so the caller has to cap
// it.
void draw_glamour(Surface& frame, const Image& picture, u32 brightness) {
  const u32 picture_width = static_cast<u32>(picture.width);
  const u32 width = std::min(frame.width, picture_width);
  const u32 height = std::min(frame.height, static_cast<u32>(picture.height));
  std::ranges::fill(frame.pixels, u8{0});
  for (u32 y = 0; y < height; ++y) {
    // Rows are stepped by the picture's full width, even where only part of each row is copied.
    const u8* from = &picture.rgb[std::size_t{y} * picture_width * 3];
    u8* to = &frame.pixels[std::size_t{y} * frame.width * 3];
    for (u32 x = 0; x < width * 3; ++x) to[x] = static_cast<u8>(from[x] * brightness / glamour_fade);
  }
}

// In the colours of the picture, with an outline.
void draw_continue_label(Surface& frame, const formats::fnt::Font& font, const EndgameState& endgame) {
  // These index the match's interface colours, which in turn give the entry of the picture's
  // palette.
  constexpr u8 outline = 0, ink = 15;
  if (!endgame.glamour.palette) return;
  const std::string text = present::interface_caption(translate_ui("Click to continue."));
  const i32 width = static_cast<i32>(frame.width), height = static_cast<i32>(frame.height);
  const i32 x = (width - ui::frontend_renderer::measure_fnt_game_text({font, text})) >> 1;
  const i32 line = formats::fnt::line_height(font);
  // In a frame 480 high, a line of 8 gives min(468, 472) = 468, and a line of 14 gives min(474,
  // 466) = 466.
  const i32 y = std::min(height - 20 + line, height - line);  // no lower than shows it whole
  const auto write = [&](i32 right, i32 down, u8 colour) {
    draw_clipped_text(frame, font, text, x + right, y + down, {0, 0, width - 1, height - 1}, *endgame.glamour.palette,
                      ui::frontend_renderer::one_colour(endgame.match->interface_colours[colour]));
  };
  // The outline is the same text written four times, one pixel off to each side. Text that needs
  // text runs goes without it.
  if (!ui::frontend_renderer::needs_text_runs(text, false)) {
    for (const auto& [right, down] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) write(right, down, outline);
  }
  write(0, 0, ink);
}

ui::campaign::ScoreArt score_art(const FrontendView& view, const FinishedMatch& match) {
  // Row 15 of the light table begins at byte 3840, so the table must hold 4096 bytes. A shorter
  // one gives an empty span instead of a read past its end.
  constexpr std::size_t row = 256, lit_names = 15 * row;
  const std::span<const u8> light = view.resources.light;
  return {.font = small_font(view.resources),
          .palette = screen_palette(view.resources),
          .interface_colours = match.interface_colours,
          .name_colours = light.size() < lit_names + row ? light.first(0) : light.subspan(lit_names, row),
          .logos = gaf_sequence(view.logos, "32xlogos")};
}

void draw_title(Runtime& runtime, Surface& frame, const ui::frontend_renderer::PaletteBytes& palette) {
  const FinishedMatch& match = *runtime.endgame.get()->match;
  // Who only watched has neither won nor lost, so he gets no title.
  if (match.watched) return;
  const auto* title = gaf_sequence(match_titles(runtime), match.won() ? "igvictory" : "igdefeat");
  if (!title || title->frames.empty()) return;
  const auto& picture = title->frames.front();
  const auto rendered = formats::gaf::render_normal(picture);
  if (rendered)
    ui::frontend_renderer::blit(frame, *rendered.value, title_x - picture.origin_x, title_y - picture.origin_y,
                                palette);
}

}  // namespace

void draw_endgame(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  const EndgameState* endgame = runtime.endgame.get();
  if (!endgame || !endgame->match || !context.frame || context.frame->pixels.empty()) return;
  // Relies on the order of the steps: before `glamour` there is nothing to draw here, since the
  // battlefield is still the background.
  if (endgame->step < EndgameStep::glamour || end_presentation_shown(runtime)) return;
  Surface& frame = *context.frame;
  const FrontendView& view = frontend_view(runtime);
  if (endgame->step == EndgameStep::glamour) {
    const u32 shown_for = endgame_now(endgame) - endgame->glamour_since;
    draw_glamour(frame, endgame->glamour, std::min(shown_for, glamour_fade));
    // The label waits for the fade and six seconds more, 5 + 6 * 30 = 185 ticks.
    if (shown_for > glamour_fade + 6 * ticks_a_second) draw_continue_label(frame, view.resources.font, *endgame);
  } else {
    draw_title(runtime, frame, screen_palette(view.resources));
    draw_score_rows(frame, endgame->scores, score_art(view, *endgame->match));
  }
}

}  // namespace zq::app
