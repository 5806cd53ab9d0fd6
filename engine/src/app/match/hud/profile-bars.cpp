#include "app/match/hud/profile-bars.h"

#include <array>

#include "app/core/runtime/runtime.h"
#include "app/match/console/match-console.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/overlay-raster.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

void draw_profile_bars(Runtime& runtime) {
  static constexpr std::array labels{"Sync",       "Units", "Logic",  "Render Static", "Render Stuff",
                                     "Render Fog", "SFX",   "Weapon", "Misc"};
  if (!runtime.match || !console_displays(runtime).profile_bars) return;
  const formats::fnt::Font* font = match_label_font(runtime);
  if (!font) return;
  constexpr i32 right = 640;
  const auto raster = source_overlay_raster(runtime);
  for (std::size_t i = 0; i < labels.size(); ++i) {
    present::world_renderer::overlay_profile_bar(*runtime.view, raster, nullptr, right, font->height, labels[i],
                                                 static_cast<i32>(i));
  }
}

}  // namespace zq::app
