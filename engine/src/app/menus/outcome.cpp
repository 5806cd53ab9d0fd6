#include "app/menus/outcome.h"

#include <algorithm>

#include "app/campaign/endgame.h"
#include "app/frontend/frontend-view.h"
#include "app/frontend/match-dialogs.h"
#include "app/menus/match-menus.h"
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

u32 darkness(Runtime& runtime) {
  return std::min((endgame_now(runtime) - runtime.endgame.make().title_since) / step_ticks, dark_steps);
}

}  // namespace

bool outcome_title_shown(const Runtime& runtime) {
  const EndgameState* endgame = runtime.endgame.get();
  return runtime.match && endgame && endgame->outcome != 0;
}

void present_match_outcome(Runtime& runtime) {
  if (!runtime.match || outcome_title_shown(runtime) || runtime.match->outcome == 0) return;
  close_match_menu_panels(runtime);
  reset_match_command(runtime);
  EndgameState& endgame = runtime.endgame.make();
  endgame.title_since = endgame_now(runtime);
  endgame.outcome = runtime.match->outcome;
  endgame.victory_told = 0;
  if (endgame.titles.sequences.empty()) append_gaf_file(runtime, endgame.titles, "anims/igtitles.gaf");
  runtime.state.status_text = endgame.outcome == victory ? "Victory" : "Defeat";
}

void finish_match_outcome(Runtime& runtime) {
  if (!outcome_title_shown(runtime) || darkness(runtime) < dark_steps) return;
  keep_finished_match(runtime);
}

void draw_outcome_title(Runtime& runtime, i32 width, i32 height, std::vector<u8>& pixels) {
  const u32 dark = darkness(runtime), light = dark_steps - dark;
  const auto w = static_cast<std::size_t>(width), h = static_cast<std::size_t>(height);
  pixels.assign(w * h * 4, 0);
  for (std::size_t i = 3; i < pixels.size(); i += 4) pixels[i] = static_cast<u8>(dark * 255 / dark_steps);
  if (current_extension_state(runtime) & watching_only) return;

  const EndgameState& endgame = runtime.endgame.make();
  if (endgame.outcome == victory) announce_victory(runtime);
  const auto* title = gaf_sequence(endgame.titles, endgame.outcome == victory ? "igvictory" : "igdefeat");
  if (!title || title->frames.empty()) return;
  const auto& frame = title->frames.front();
  const auto picture = formats::gaf::render_normal(frame);
  if (!picture) return;
  const f64 scale = match_dialog_scale(runtime);
  const i32 left = (runtime.layout.side_width + width) / 2 - trunc_i32(frame.origin_x * scale);
  const i32 top = height / 2 - trunc_i32(frame.origin_y * scale);
  const auto& palette = frontend_view(runtime).resources.palette;
  for (i32 y = std::max(top, 0); y < height; ++y) {
    const i32 row = trunc_i32((y - top) / scale);
    if (row >= static_cast<i32>(picture.value->height)) break;
    for (i32 x = std::max(left, 0); x < width; ++x) {
      const i32 column = trunc_i32((x - left) / scale);
      if (column >= static_cast<i32>(picture.value->width)) break;
      const std::size_t from = static_cast<std::size_t>(row) * picture.value->width + static_cast<std::size_t>(column);
      if (!picture.value->mask[from]) continue;
      u8* to = &pixels[(static_cast<std::size_t>(y) * w + static_cast<std::size_t>(x)) * 4];
      const u8* colour = &palette[picture.value->pixels[from] * std::size_t{4}];
      for (i32 c = 0; c < 3; ++c) to[c] = static_cast<u8>(colour[c] * light / dark_steps);
      to[3] = 255;
    }
  }
}

}  // namespace zq::app
