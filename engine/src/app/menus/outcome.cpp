/*
 * Shows the end of a match as a title over a darkening battlefield, and the paused title over a
 * held one. present_match_outcome copies the match's result into the endgame state and starts the
 * clock of the darkness. draw_outcome_title derives both the fading title and the shade from that
 * clock, and finish_match_outcome waits until it has run out. The copied outcome is what marks the
 * title as shown, so presenting comes first and acts once.
 */
#include "app/menus/outcome.h"

#include <algorithm>

#include "app/campaign/endgame.h"
#include "app/frontend/frontend-view.h"
#include "app/frontend/match-dialogs.h"
#include "app/menus/match-menus.h"
#include "app/menus/pause-menu.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/scene/effect-sprites.h"
#include "app/sound/music-host.h"
#include "app/view/armed-commands.h"
#include "formats/gaf.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

constexpr i32 victory = 1;
constexpr u32 dark_steps = 10, step_ticks = 2;
constexpr u8 opaque = 255;

// Steps of darkness since the title came up, 0 to dark_steps: 7 ticks give 3, and from 20 ticks on
// it stays 10.
u32 darkness(Runtime& runtime) {
  return std::min((endgame_now(runtime) - runtime.endgame.make().title_since) / step_ticks, dark_steps);
}

struct Canvas {
  std::vector<u8>& pixels;
  i32 width, height;
};

// In the middle of the battlefield, with so many tenths of its light. What is opaque already stays.
void draw_title(Runtime& runtime, const Canvas& canvas, const char* name, u32 light) {
  const auto* title = gaf_sequence(match_titles(runtime), name);
  if (!title || title->frames.empty()) return;
  const auto& frame = title->frames.front();
  const auto picture = formats::gaf::render_normal(frame);
  if (!picture) return;
  const f64 scale = match_dialog_scale(runtime);
  // The middle of what lies right of the side panel: with a panel of 128 and a canvas of 640 it is
  // 384. The frame's origin, scaled, lands there.
  const i32 left = (runtime.layout.side_width + canvas.width) / 2 - trunc_i32(frame.origin_x * scale);
  const i32 top = canvas.height / 2 - trunc_i32(frame.origin_y * scale);
  const auto& palette = frontend_view(runtime).resources.palette;
  for (i32 y = std::max(top, 0); y < canvas.height; ++y) {
    // Nearest source row, so at scale 2 the title's rows 0 and 1 both read row 0. Starting y at
    // max(top, 0) keeps the difference from going negative.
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
      const u8* colour = &palette[picture.value->pixels[from] * std::size_t{4}];
      for (i32 c = 0; c < 3; ++c) to[c] = static_cast<u8>(colour[c] * light / dark_steps);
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
  // A result of 0 means undecided. A title already up returns here too, as a second pass would
  // restart the darkness.
  if (!runtime.match || outcome_title_shown(runtime) || runtime.match->outcome == 0) return;
  close_match_menu_panels(runtime);
  reset_match_command(runtime);
  EndgameState& endgame = runtime.endgame.make();
  endgame.title_since = endgame_now(runtime);
  endgame.outcome = runtime.match->outcome;
  endgame.victory_told = 0;
  runtime.state.status_text = endgame.outcome == victory ? "Victory" : "Defeat";
}

void finish_match_outcome(Runtime& runtime) {
  if (!outcome_title_shown(runtime) || darkness(runtime) < dark_steps) return;
  // Without a hook the match is ready at once; with one, it is asked again on each call until it
  // agrees.
  const bool ready =
      !runtime.extension.outcome_ready || call_hook_or_raise(runtime.extension, &Extension::outcome_ready, runtime);
  if (ready) keep_finished_match(runtime);
}

void draw_outcome_title(Runtime& runtime, i32 width, i32 height, std::vector<u8>& pixels) {
  const u32 dark = darkness(runtime);
  // Transparent first, since draw_title leaves alone whatever is already opaque.
  pixels.assign(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * 4, 0);
  if (!(current_extension_state(runtime) & watching_only)) {
    const bool won = runtime.endgame.make().outcome == victory;
    draw_title(runtime, {pixels, width, height}, won ? "igvictory" : "igdefeat", dark_steps - dark);
    if (won) announce_victory(runtime);
  }
  // 5 of 10 steps give 127. The larger value wins below, so the title's pixels stay opaque and dim
  // only through their colours.
  const u8 shade = static_cast<u8>(dark * opaque / dark_steps);
  for (std::size_t i = 3; i < pixels.size(); i += 4) pixels[i] = std::max(pixels[i], shade);
}

bool pause_title_shown(Runtime& runtime) {
  if (!runtime.match || outcome_title_shown(runtime)) return false;
  // In a network match the open menu alone shows no title; a paused clock still does.
  const bool networked = current_extension_state(runtime) & network_match;
  return match_clock(runtime).paused || (match_menu_shown(runtime) && !networked);
}

void draw_pause_title(Runtime& runtime, i32 width, i32 height, std::vector<u8>& pixels) {
  draw_title(runtime, {pixels, width, height}, "igpaused", dark_steps);
}

}  // namespace zq::app
