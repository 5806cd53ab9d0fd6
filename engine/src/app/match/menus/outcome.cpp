/*
 * Notices that a match has been decided, records the result as endgame state, and paints the large
 * title over the battlefield of a finished or held match. `present_match_outcome` fills
 * `runtime.endgame`; from then on `outcome_title_shown` is true, which prevents a second
 * presentation and suppresses the pause title. `finish_match_outcome` goes on from there once the
 * extension agrees. Both kinds of title pass through `draw_title`, which tries outline letters
 * first and falls back to a picture. Pixels have four bytes, and a fourth byte of 255 marks a
 * place as taken.
 */
#include "app/match/menus/outcome.h"

#include <algorithm>

#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/modern-fonts.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/match-clock.h"
#include "app/match/menus/match-menus.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/text/game-text.h"
#include "app/sound/music-host.h"
#include "formats/pictures/gaf.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/scenario/player-setups.h"
#include "ui/console/console.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// Zero stands for undecided, so these have to stay nonzero: `outcome_title_shown` compares the
// stored value with 0.
constexpr i32 victory = 1, defeat = 2, looked_on = 4;
constexpr u8 opaque = 255;

// Borrows the caller's buffer, which must hold width * height * 4 bytes in rows from the top. The
// painters index it without asking for its size.
struct Canvas {
  std::vector<u8>& pixels;
  i32 width, height;
};

struct Title {
  const char *sprite, *text;
};
constexpr Title victory_title{"igvictory", "Victory"}, defeat_title{"igdefeat", "Defeat"},
    paused_title{"igpaused", "Paused"};

// They are as large as the interface, whatever dialog is open.
f64 title_scale(const Runtime& runtime) {
  return runtime.layout.placed ? match_dialog_scale(runtime) : runtime.layout.scale;
}

// The largest letters that leave some room beside them.
std::shared_ptr<const present::TextMask> title_letters(std::string_view text, i32 size, i32 room) {
  // The size shrinks in proportion to the excess: at 72 with an advance of 600 and a room of 400,
  // the next try is 72 * 400 / 600 = 48. Taking at most size - 1 makes each round smaller even
  // where rounding would not, so the loop ends. At 12 the letters are returned even if they are
  // too wide.
  constexpr i32 least = 12;
  for (;;) {
    auto letters = modern_text_mask(text, present::TextFace::large_bold, size, true);
    if (!letters || letters->advance <= room || size <= least) return letters;
    size = std::max(least, std::min(size - 1, size * room / letters->advance));
  }
}

// Below an open unit information, or above it where the battlefield ends: its texts would show through the title.
i32 clear_of_unit_info(Runtime& runtime, i32 top, i32 height) {
  if (!unit_info_open(runtime)) return top;
  const auto panel = unit_info_place(runtime);
  const i32 below = panel.y + panel.height, end = runtime.layout.canvas_height - runtime.layout.bottom_bar_height;
  if (top >= below || top + height <= panel.y) return top;
  // With a panel from 300 to 500 and the battlefield ending at 700, a title 150 high moves to 500.
  // One 250 high would reach 750, so it goes above, to 300 - 250 = 50, but not into the top bar.
  return below + height <= end ? below : std::max(panel.y - height, runtime.layout.top_bar_height);
}

// In outline fonts with a dark edge. False without them.
bool write_title(Runtime& runtime, const Canvas& canvas, const Title& shown) {
  constexpr u8 ink[] = {232, 238, 240};
  const auto& layout = runtime.layout;
  const i32 width = canvas.width - layout.side_width;
  const i32 height = canvas.height - layout.top_bar_height - layout.bottom_bar_height;
  const std::string caption = present::interface_caption(translate_ui(shown.text));
  constexpr i32 largest = 72, usual = 24;
  // A scale of 1.5 gives 36, while 4 would give 96 and is held at 72. Scales below 1 still give
  // 24.
  const i32 size = std::clamp(trunc_i32(usual * title_scale(runtime) + 0.5), usual, largest);
  // The room is kept at 1 or more because the width is tested only after the letters are made.
  const auto letters = title_letters(present::decode_game_text(caption, game_text_settings(runtime).utf8), size,
                                     std::max(width - 32, 1));
  if (!letters || width <= 0 || height <= 0) return false;
  const present::TextLayers layers = build_text_layers(*letters, {.shadow = false}, 1 + letters->height / 24);
  const i32 left = layout.side_width + (width - layers.width) / 2,
            top = clear_of_unit_info(runtime, layout.top_bar_height + (height - layers.height) / 2, layers.height);
  // Both loops start inside the title when it begins outside the canvas: with a top of -10 the
  // first row read is 10, so no index into the pixels falls below zero.
  for (i32 y = std::max(-top, 0); y < std::min(layers.height, canvas.height - top); ++y) {
    for (i32 x = std::max(-left, 0); x < std::min(layers.width, canvas.width - left); ++x) {
      const auto from = static_cast<std::size_t>(y * layers.width + x);
      u8* to = &canvas.pixels[static_cast<std::size_t>((top + y) * canvas.width + left + x) * 4];
      if ((!layers.glyph[from] && !layers.outline[from]) || to[3] == opaque) continue;
      // The glyph's coverage dims the ink: 255 keeps 232, 128 gives 116, and 0, where there is
      // only outline, gives black. The pixel becomes fully opaque in each case.
      for (i32 c = 0; c < 3; ++c) to[c] = static_cast<u8>(ink[c] * layers.glyph[from] / opaque);
      to[3] = opaque;
    }
  }
  return true;
}

// In the middle of the battlefield. What is opaque already stays.
void draw_title(Runtime& runtime, const Canvas& canvas, const Title& shown) {
  // `write_title` returns false before it touches a pixel, so the picture below starts on an
  // unchanged canvas.
  if (modern_interface_typography(runtime) && write_title(runtime, canvas, shown)) return;
  const auto* title = gaf_sequence(match_titles(runtime), shown.sprite);
  if (!title || title->frames.empty()) return;
  const auto& frame = title->frames.front();
  const auto picture = formats::gaf::render_normal(frame);
  if (!picture) return;
  const f64 scale = title_scale(runtime);
  // The frame's origin lands on the middle of what the side column leaves free. With a column of
  // 128 and a canvas of 1024 the middle is 576; an origin of 100 at scale 1.5 puts the left edge
  // at 426.
  const i32 left = (runtime.layout.side_width + canvas.width) / 2 - trunc_i32(frame.origin_x * scale);
  const i32 top = clear_of_unit_info(runtime, canvas.height / 2 - trunc_i32(frame.origin_y * scale),
                                     trunc_i32(picture.value->height * scale));
  const auto& palette = hud_look(runtime).palette;
  for (i32 y = std::max(top, 0); y < canvas.height; ++y) {
    // Goes back from the canvas row to the picture row, so at scale 2 two canvas rows read the
    // same one. The loop ends at the first row past the picture.
    const i32 row = trunc_i32((y - top) / scale);
    if (row >= static_cast<i32>(picture.value->height)) break;
    for (i32 x = std::max(left, 0); x < canvas.width; ++x) {
      const i32 column = trunc_i32((x - left) / scale);
      if (column >= static_cast<i32>(picture.value->width)) break;
      const std::size_t from = static_cast<std::size_t>(row) * picture.value->width + static_cast<std::size_t>(column);
      u8* to = &canvas.pixels[(static_cast<std::size_t>(y) * static_cast<std::size_t>(canvas.width) +
                               static_cast<std::size_t>(x)) *
                              4];
      if (!picture.value->mask[from] || to[3] == opaque) continue;
      // Palette entries are four bytes apart, but only three are copied; the fourth byte of the
      // pixel is set by hand.
      const u8* colour = &palette[picture.value->pixels[from] * std::size_t{4}];
      std::copy_n(colour, 3, to);
      to[3] = opaque;
    }
  }
}

}  // namespace

bool outcome_title_shown(const Runtime& runtime) {
  const EndgameState* endgame = runtime.endgame.get();
  return runtime.match && endgame && endgame->outcome != 0;
}

void present_match_outcome(Runtime& runtime) {
  if (!runtime.match || outcome_title_shown(runtime)) return;
  if (const u16 flags = runtime.view->match_flags; flags & ui::console::match_over) {  // the console says so
    // The console's verdict replaces whatever the contest held, so the code below has a single
    // value to go by.
    runtime.match->contest->outcome = flags & ui::console::match_won ? victory : defeat;
  }
  if (runtime.match->contest->outcome == 0) return;
  // Done before the endgame state exists: after that, `show_match_pause_menu` and
  // `resume_match_pause` return without doing anything.
  close_match_menu_panels(runtime);
  reset_match_command(runtime);
  const World& world = runtime.match->world;
  const bool watched = sim::scenario::came_to_watch(world, world.players[world.local_player % player_count]);
  EndgameState& endgame = runtime.endgame.make();
  // A watcher gets a value of their own here, while the contest keeps the real result.
  endgame.outcome = watched ? looked_on : runtime.match->contest->outcome;
  endgame.victory_told = 0;
  runtime.state.status_text = watched ? "The match is over" : endgame.outcome == victory ? "Victory" : "Defeat";
}

void finish_match_outcome(Runtime& runtime) {
  if (!outcome_title_shown(runtime)) return;
  // Without the hook the match is ready at once. If the hook says no, nothing changes, and a later
  // call asks again.
  const bool ready =
      !runtime.extension.outcome_ready || call_hook_or_raise(runtime.extension, &Extension::outcome_ready, runtime);
  if (ready) keep_finished_match(runtime);
}

void draw_outcome_title(Runtime& runtime, i32 width, i32 height, std::vector<u8>& pixels) {
  // Cleared before the early return below, so a mere watcher gets an empty layer and not the
  // caller's old pixels.
  pixels.assign(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * 4, 0);
  if (current_extension_state(runtime) & watching_only) return;
  const bool won = runtime.endgame.make().outcome == victory;
  draw_title(runtime, {pixels, width, height}, won ? victory_title : defeat_title);
  if (won) announce_victory(runtime);
}

bool pause_title_shown(Runtime& runtime) {
  if (!runtime.match || outcome_title_shown(runtime)) return false;
  // In a network match an open menu doesn't count as a pause, but a paused clock still does.
  const bool networked = current_extension_state(runtime) & network_match;
  return match_clock(runtime).paused || (match_menu_shown(runtime) && !networked);
}

// Unlike `draw_outcome_title` this neither sizes nor clears the buffer: it must arrive with its
// full size, and its opaque pixels are kept.
void draw_pause_title(Runtime& runtime, i32 width, i32 height, std::vector<u8>& pixels) {
  draw_title(runtime, {pixels, width, height}, paused_title);
}

}  // namespace zq::app
