// Panels over the card's battlefield: the card shades what lies under them, and the canvas has the rest.
#include <sstream>

#include "app/core/runtime/runtime.h"
#include "app/drawing/pacing/frame-stats-panel.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/battle-panels/board-paint.h"
#include "app/match/view/match-pictures.h"
#include "checks/full-tier/full-check.h"
#include "checks/synthetic-clicks.h"
#include "ui/battle-panels/kill-board.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// Frames with a panel hidden and shown are compared pixel by pixel: what lies under the panel must
// be the earlier picture darkened by the card, or a foreground that the overlay shows, and nothing
// outside may change. The canvas must also agree with the overlay, a pixel differing from the key
// colour exactly where the overlay is opaque; both are read as the last frame left them, so the
// frame comes first. The kill board is pinned by a key press, slid out over several frames,
// measured and slid away again. Each panel is put away after its case, because the next case takes
// its own frame without panels to compare with.
void check_overlay_canvas(const FullCheck& check, const std::string& name, bool must_paint) {
  const FramePicture& canvas = match_pictures(check.runtime).battlefield;
  const Area field = check.field();
  u64 painted = 0, opaque = 0, disagreeing = 0;
  each_place(field, [&](i32 x, i32 y) {
    const bool on_canvas = pixel_of(canvas, x - field.x, y - field.y) != check.full().canvas.key,
               shows = check.overlay_shows(x, y);
    painted += on_canvas;
    opaque += shows;
    disagreeing += on_canvas != shows;
  });
  tell_render_tiers("full tier canvas ", name, ": ", painted, " painted pixels, ", opaque, " opaque in the overlay, ",
                    disagreeing, " disagreeing");
  if (disagreeing || (must_paint && !painted))
    fail_full_tier("the overlay canvas " + name + " does not match the overlay");
}

// Callers demand 0, so both frames must show the same view, and the pixels that each_judged passes
// over are not counted.
u64 changed_outside(const FullCheck& check, const FramePicture& before, const FramePicture& after, const Area& panel) {
  u64 changed = 0;
  check.each_judged(check.field(), [&](i32 x, i32 y) {
    changed += !panel.contains(x, y) && pixel_of(before, x, y) != pixel_of(after, x, y);
  });
  return changed;
}

// --- The kill board ---

i32 board_slide(const FullCheck& check) { return check.runtime.kill_board.make().slide; }

// The slide advances as frames are drawn, so frames are taken until it arrives, 64 at most, and
// one more is returned that shows it there. Running out of frames is not an error here: the caller
// has to ask board_slide. A board already in place costs one frame.
FramePicture slide_board_to(const FullCheck& check, i32 slide) {
  for (u32 frame = 0; frame < 64 && board_slide(check) != slide; ++frame) check.take_card_frame();
  return check.take_card_frame();
}

// Released at once, so that a later call is a new press: the first pins the board, the second lets
// it go.
void press_pin_key(Runtime& runtime) {
  press_check_key(runtime, SDLK_F4);
  release_check_key(runtime, SDLK_F4);
}

// Turns corners in the board's own coordinates into a window area. The canvas layer is chosen
// first, before the board's coordinates are mapped. The right and bottom edges are left out, as
// the size is the plain difference of the corners.
Area board_area(const FullCheck& check, i32 left, i32 top, i32 right, i32 bottom) {
  paint_on(check.runtime, PaintLayer::canvas);
  const CanvasPoint from = board_canvas(check.runtime, left, top), to = board_canvas(check.runtime, right, bottom);
  const Area field = check.field();
  return {field.x + from.x, field.y + from.y, to.x - from.x, to.y - from.y};
}

// Shaded, shadowed, asked, painted and neither exclude one another, and a judged pixel adds to
// exactly one. Margin and unshaded are a second count over the left edge and overlap with them.
struct BoardTally {
  u64 shaded = 0, shadowed = 0, asked = 0, painted = 0, neither = 0, margin = 0, unshaded = 0;
  FramePicture strays;
  std::vector<std::string> samples;
};

// The unary plus makes numbers of the channels, which a stream would otherwise print as
// characters.
std::string sample_text(i32 x, i32 y, Pixel was, Pixel is) {
  std::ostringstream text;
  text << "(" << x << ", " << y << ") was " << +was[0] << " " << +was[1] << " " << +was[2] << ", is " << +is[0] << " "
       << +is[1] << " " << +is[2];
  return text.str();
}

// Sorts each judged pixel of the board by how the shown frame came from the hidden one. Both
// frames have to be of the same view, and the card's quads must still be those of the shown frame,
// as they are replayed here.
BoardTally judge_board(const FullCheck& check, const FramePicture& hidden, const FramePicture& shown, const Area& board,
                       const Area& own_row) {
  // Shade is the share of light the panel's quad lets through, and shadow what is left under the
  // text's shadow as well. Were the alpha 0.5, a channel of 200 would become 100 in the shade and
  // about 50 in the shadow.
  const f64 shade = 1.0 - full_fog::level_quad(-24).colour.a, shadow = shade * 127 / 255;
  const FullPresentationState& full = check.full();
  const Area field = check.field();
  // The quads are drawn over a copy of the hidden frame, and the answer tells for each pixel of
  // the window how many fell on it. That count widens the tolerance further down, since each blend
  // may round: three quads allow 6 where one allows 2.
  FramePicture replayed = hidden;
  const std::vector<u8> quads =
      replay_world_quads(full.world_quads, full.executor.capabilities().has_minimum_blend, replayed, field.x, field.y);
  const i32 margin_end = board.x + 2 * hud_text_scale(check.runtime);

  BoardTally tally;
  tally.strays = shown;
  // Halved so that no channel is above 127 and the strays, marked in full white, stand out.
  for (u8& channel : tally.strays.pixels) channel >>= 1;
  check.each_judged(board, [&](i32 x, i32 y) {
    // The local player's row is neither counted nor able to stray.
    if (own_row.contains(x, y)) return;
    const Pixel was = pixel_of(hidden, x, y), is = pixel_of(shown, x, y);
    const u8 count = quads[static_cast<std::size_t>(y * i64{hidden.width} + x)];
    const bool shaded = near(is, was, shade, 2);
    tally.margin += x < margin_end;
    tally.unshaded += x < margin_end && !shaded;
    // The first kind that fits wins, so the order matters: a pixel that the shade explains is
    // never put down to the text. The reference makes it possible to tell by address whether the
    // last resort was reached.
    u64& kind = shaded                                                        ? tally.shaded
                : near(is, was, shadow, 2)                                    ? tally.shadowed
                : check.overlay_shows(x, y)                                   ? tally.painted
                : count && near(is, pixel_of(replayed, x, y), 1, 2.0 * count) ? tally.asked
                                                                              : tally.neither;
    ++kind;
    if (&kind != &tally.neither) return;
    std::fill_n(pixel_at(tally.strays, x, y), 3, u8{255});
    if (tally.samples.size() < 12) tally.samples.push_back(sample_text(x, y, was, is));
  });
  return tally;
}

void expect_board_shown(const FullCheck& check, const FramePicture& hidden, const FramePicture& shown) {
  const auto rows = ui::hud::kill_board_rows(check.world());
  // Without the local player in the list this is the number of rows, and the area left out falls
  // at the lower end of the board instead of on a player's row.
  const auto own = std::ranges::find(rows, check.world().local_player, &ui::hud::KillBoardRow::player) - rows.begin();
  const i32 row_top = ui::hud::kill_board_row * static_cast<i32>(own);
  const Area board = board_area(check, 515, 32, 640, ui::hud::kill_board_row * static_cast<i32>(rows.size()) + 47);
  const BoardTally tally =
      judge_board(check, hidden, shown, board, board_area(check, 519, row_top + 46, 637, row_top + 86));
  const u64 changed = changed_outside(check, hidden, shown, board);
  tell_render_tiers("full tier kill board ", board.width, "x", board.height, ": ", tally.shaded,
                    " pixels shaded by the card, ", tally.shadowed, " shadowed by its text, ", tally.asked,
                    " drawn as its text's other quads ask, ", tally.painted, " painted, ", tally.neither,
                    " neither; margin ", tally.margin, " with ", tally.unshaded, " unshaded; ", changed,
                    " changed outside");
  // Shaded, painted and margin pixels must exist, so a board that was not drawn cannot pass. The
  // margin has to be shaded throughout, as no text belongs there.
  if (tally.shaded && tally.painted && !tally.neither && tally.margin && !tally.unshaded && !changed) return;
  check.write("kill-board-hidden", hidden);
  check.write("kill-board-stray", tally.strays);
  for (const std::string& sample : tally.samples) tell_render_tiers("full tier kill board: ", sample);
  fail_full_tier("the kill board's shading or foreground is not the card's and the overlay's");
}

// The hidden frame is taken before the key is pressed and serves twice: to judge the shown board,
// and at the end to show that the battlefield came back without a single different pixel.
void check_kill_board(const FullCheck& check) {
  const FramePicture hidden = check.take_card_frame();
  check_overlay_canvas(check, "with the board hidden", false);
  press_pin_key(check.runtime);
  if (!(check.view().display_flags & display_option::kill_board_pinned))
    fail_full_tier("F4 did not pin the kill board");
  const FramePicture shown = slide_board_to(check, ui::hud::kill_board_width);
  // A slide still at 0 after all those frames means that there is no board to test, so the case is
  // skipped. A board stuck halfway is a failure.
  if (!board_slide(check))
    return tell_render_tiers("full tier: the game's interface has no kills board; the kill board cases are skipped");
  if (board_slide(check) != ui::hud::kill_board_width) fail_full_tier("the kill board did not slide out");
  check_overlay_canvas(check, "with the board shown", true);
  check.write("kill-board", shown);
  expect_board_shown(check, hidden, shown);

  press_pin_key(check.runtime);
  const FramePicture after = slide_board_to(check, 0);
  if (board_slide(check)) fail_full_tier("the kill board did not slide away");
  if (check.compare_battlefield(after, hidden).most) fail_full_tier("the kill board left pixels behind");
}

// --- The panel of statistics ---

void check_stats_panel(const FullCheck& check) {
  Runtime& runtime = check.runtime;
  const FramePicture hidden = check.take_card_frame();
  show_frame_stats(runtime, true);
  const FramePicture shown = check.take_card_frame();
  check.write("frame-stats", shown);
  const Area panel = area_of_stats_panel(check, "");
  // Taken without asking whether there is a placement, so the panel has to be switched on by now.
  // The layout is in the panel's own pixels and is multiplied by the scale to reach the window's.
  const frame_stats_panel::PlacedPanel placed = *place_frame_stats(runtime);
  const i32 scale = placed.placement.scale;

  const auto darkened = [&](i32 x, i32 y, f64 share) {
    return near(pixel_of(shown, x, y), pixel_of(hidden, x, y), share, 2);
  };
  // Taken two of the panel's pixels in from its left edge at half height. Padding keeps 3/32 of
  // the light and the graph's well half of that: a channel of 200 becomes about 19 and 9, give or
  // take 2.
  const bool padding = darkened(panel.x + 2 * scale, panel.y + panel.height / 2, 3.0 / 32);
  const bool well =
      darkened(panel.x + placed.layout.graph.x * scale, panel.y + placed.layout.graph.y * scale, 3.0 / 64);
  const i32 middle = panel.x + panel.width / 2;
  // The top edge is tested at its middle, in two steps down: interface colour 0 on the first row,
  // colour 17 one panel pixel below it.
  const bool outline = pixel_of(shown, middle, panel.y) == ui_colour_rgb(runtime, 0) &&
                       pixel_of(shown, middle, panel.y + scale) == ui_colour_rgb(runtime, 17);
  const u64 changed = changed_outside(check, hidden, shown, panel);
  tell_render_tiers("full tier +stats panel ", panel.width, "x", panel.height, ": padding darkened ", padding,
                    ", graph well darkened ", well, ", outline ", outline, ", ", changed, " changed outside");
  if (!padding || !well || !outline || changed) {
    check.write("frame-stats-hidden", hidden);
    fail_full_tier("the +stats panel's darkening or foreground is not the card's and the overlay's");
  }
  // Compares the canvas while the panel is still on, so this has to come before it is switched
  // off.
  check_overlay_canvas(check, "with +stats shown", true);
  show_frame_stats(runtime, false);
}

}  // namespace

// Zoom 1 holds for both cases, neither of which sets a zoom itself.
void check_full_overlays(const FullCheck& check) {
  check.set_zoom(1);
  check_kill_board(check);
  check_stats_panel(check);
  tell_render_tiers(
      "the full tier's fog, overlay canvas, kill board and +stats panel are the card's and the overlay's");
}

}  // namespace zq::app
