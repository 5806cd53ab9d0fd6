/*
 * Keeps the last frame of a match as palette indices, so that it can be darkened and drawn after
 * the match has been left. `keep_battlefield_frame` must run while the match is on screen, as it
 * also copies the palette and the shade table. `shade_battlefield` then changes the kept pixels in
 * place, and `draw_end_screen_battlefield` turns them into colours for the front end's frame.
 * `sets_size` holds the output at the match's size until `finish_battlefield_shade` clears it.
 */
#include "app/screens/campaign/kept-battlefield.h"

#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/match-scene.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/match/menus/outcome.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/frontend-view.h"

namespace zq::app {
namespace {

constexpr MapSize menu_size{640, 480};
// Level -32 is row 0 and level -1 is row 31, so -19 reads row 13. One row has an entry for each of
// the 256 colours.
constexpr i32 shade_rows = 32;
constexpr std::size_t colours = 256;

bool on_end_screen(const EndgameState* endgame, const RunState& state) {
  return state.screen == Screen::campaign_end && endgame && endgame->match;
}

void make_black(present::world_renderer::Surface& frame, MapSize size) {
  frame.width = static_cast<u32>(size.width);
  frame.height = static_cast<u32>(size.height);
  frame.pixels.assign(std::size_t{frame.width} * frame.height * 3, 0);
}

}  // namespace

void keep_battlefield_frame(Runtime& runtime) {
  KeptBattlefield& kept = runtime.endgame.make().battlefield;
  kept = {};
  if (!runtime.match || runtime.state.screen != Screen::match) return;
  render_match_surface(runtime);
  ensure_screen_world(runtime);
  present::world_renderer::Surface frame;
  compose_match_layers(runtime, frame);
  if (frame.pixels.empty()) return;
  kept.size = {static_cast<i32>(frame.width), static_cast<i32>(frame.height)};
  std::vector<u8> title;
  if (outcome_title_shown(runtime)) draw_outcome_title(runtime, kept.size.width, kept.size.height, title);

  MatchModels& models = match_models(runtime);
  kept.pixels.resize(frame.pixels.size() / 3);
  for (std::size_t i = 0; i < kept.pixels.size(); ++i) {
    // The title has four bytes a pixel and the frame three. Where the title's fourth byte isn't 0,
    // its colour replaces the battlefield's.
    const u8* colour = !title.empty() && title[i * 4 + 3] ? &title[i * 4] : &frame.pixels[i * 3];
    kept.pixels[i] = bridge_index(models.bridge, colour[0], colour[1], colour[2]);
  }
  kept.palette = models.palette;
  if (const u8* shades = models.display.context.shade_table) kept.shades.assign(shades, shades + shade_rows * colours);
  // Set last, so a frame that couldn't be kept leaves the output size alone.
  kept.sets_size = true;
}

void shade_battlefield(EndgameState& endgame, i32 level) {
  KeptBattlefield& kept = endgame.battlefield;
  // Without a shade table the picture stays as bright as it was, while the steps go on as usual.
  if (kept.shades.empty()) return;
  const u8* row = &kept.shades[static_cast<std::size_t>(level + shade_rows) * colours];
  for (u8& pixel : kept.pixels) pixel = row[pixel];
}

void finish_battlefield_shade(Runtime& runtime) {
  // Clearing the flag in the same step makes repeated calls do nothing, so the output is switched
  // once for each kept frame.
  if (std::exchange(runtime.endgame.make().battlefield.sets_size, false)) switch_output_mode(runtime);
}

std::optional<MapSize> end_screen_battlefield_size(const EndgameState* endgame, const RunState& state) {
  if (!on_end_screen(endgame, state)) return {};
  const KeptBattlefield& kept = endgame->battlefield;
  return kept.sets_size ? std::optional{kept.size} : std::nullopt;
}

bool draw_end_screen_battlefield(Runtime& runtime) {
  if (!on_end_screen(runtime.endgame.get(), runtime.state)) return false;
  const EndgameState& endgame = *runtime.endgame.get();
  const bool glamour = endgame.step == EndgameStep::glamour;
  if (endgame.step > EndgameStep::glamour || (glamour && end_presentation_enabled(runtime))) return false;

  const KeptBattlefield& kept = endgame.battlefield;
  // Once the output is back at 640 by 480, only a picture of just that size can still be shown.
  // Any other gives way to black.
  const bool fits = kept.sets_size || (kept.size.width == menu_size.width && kept.size.height == menu_size.height);
  const bool shown = fits && !glamour;
  auto& frame = frontend_view(runtime).frame;
  make_black(frame, shown ? kept.size : menu_size);
  if (!shown) return true;
  u8* to = frame.pixels.data();
  for (const u8 pixel : kept.pixels) {
    const PaletteEntry& colour = kept.palette[pixel];
    *to++ = colour.red;
    *to++ = colour.green;
    *to++ = colour.blue;
  }
  return true;
}

}  // namespace zq::app
