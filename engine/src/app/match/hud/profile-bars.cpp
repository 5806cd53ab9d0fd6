/*
 * Draws a labelled bar for each listed profiling category, through the raster that paints with the
 * HUD's functions. Nothing is drawn without a match, with the console's switch off or without a
 * label font.
 */
#include "app/match/hud/profile-bars.h"

#include "app/core/runtime/runtime.h"
#include "app/match/console/match-console.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/overlay-raster.h"
#include "base/enum-rows.h"
#include "view/speed.h"

namespace zq::app {

void draw_profile_bars(Runtime& runtime) {
  using sim::profile::Category;
  // Only categories with a row here get a bar, and rows that fail the order check below stop the
  // build.
  static constexpr base::EnumRow<Category, const char*> labels[] = {{Category::sync, "Sync"},
                                                                    {Category::units, "Units"},
                                                                    {Category::logic, "Logic"},
                                                                    {Category::render_static, "Render Static"},
                                                                    {Category::render_stuff, "Render Stuff"},
                                                                    {Category::render_fog, "Render Fog"},
                                                                    {Category::sfx, "SFX"},
                                                                    {Category::weapon, "Weapon"},
                                                                    {Category::misc, "Misc"}};
  static_assert(base::rows_in_order(labels));
  if (!runtime.match || !console_displays(runtime).profile_bars) return;
  const formats::fnt::Font* font = match_label_font(runtime);
  // The drawer needs the font's height, so there is nothing to lay the bars out by without one.
  if (!font) return;
  constexpr i32 right = 640;
  const auto raster = source_overlay_raster(runtime);
  for (const auto& [category, label] : labels) {
    // No surface is passed, because the raster's callbacks reach their target through the Runtime.
    present::world_renderer::overlay_profile_bar(*runtime.view, raster, nullptr, right, font->height, label,
                                                 static_cast<i32>(category));
  }
}

}  // namespace zq::app
