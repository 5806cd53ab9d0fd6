/*
 * Draws frames where buildings would be placed, either at the slots of a line or ring or at the
 * one site under the pointer. A site supplies cells, size and height, which are projected to the
 * screen and outlined in a colour that tells whether it can be built on. Only the single site also
 * gets the letter of its facing and, until the player has first turned a building, a hint about
 * the keys.
 */
#include "app/match/placing/build-outlines.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/placing/build-tool.h"
#include "app/match/placing/click-snap.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/view-settings.h"
#include "app/screens/settings/profile-layers.h"
#include "base/measures.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using present::world_renderer::BattlefieldViewport;
using present::world_renderer::Surface;

constexpr u8 refused = 4;  // a colour of the interface, as those of `hud_colour`

u8 site_colour(Runtime& runtime, const PendingBuildSite& site) {
  if (!site.buildable) return refused;
  // A site with `kickout` stands out only while the rule for build tools is on; otherwise it looks
  // like a good one.
  return site.kickout && ui_rules(runtime).build_tools.on ? hud_colour::middling : hud_colour::good;
}

void draw_site(Runtime& runtime, Surface& surface, const BattlefieldViewport& view, const PendingBuildSite& site) {
  const auto corner = [&](i32 column, i32 row) {
    // Each corner takes the height of the site's position, so the frame is flat even where the
    // ground is not.
    return project_match_point(runtime, view, {column * fixed_plot, site.position.y, row * fixed_plot});
  };
  const auto first = corner(site.cell_x, site.cell_z);
  const auto last = corner(site.cell_x + site.width, site.cell_z + site.depth);
  const RgbColour colour = ui_colour_rgb(runtime, site_colour(runtime, site));
  if (frame_painter(runtime) == FramePainter::metal_view) {  // which may look from any side
    // A rectangle along the screen's axes would not fit a turned site, so the four edges are drawn
    // one by one; the first corner is repeated to close the loop.
    const std::array corners{first, corner(site.cell_x + site.width, site.cell_z), last,
                             corner(site.cell_x, site.cell_z + site.depth), first};
    for (std::size_t k = 0; k + 1 < corners.size(); ++k)
      draw_match_line(surface, {corners[k].x, corners[k].y, corners[k + 1].x, corners[k + 1].y, colour, 0});
    return;
  }
  Rect32 frame{first.x, first.y, last.x, last.y};
  // Frames are nested, each one pixel further in. An outline width of 2 gives 4 of them, but a
  // frame with edges at 0 and 4 ends after 3, before its edges would cross.
  const i32 lines = 2 * build_site_outline_width(view.scale);
  for (i32 i = 0; i < lines && frame.left <= frame.right && frame.top <= frame.bottom; ++i) {
    draw_match_frame(surface, frame, colour);
    frame = {frame.left + 1, frame.top + 1, frame.right - 1, frame.bottom - 1};
  }
}

void draw_facing(Runtime& runtime, const BattlefieldViewport& view, const PendingBuildSite& site) {
  constexpr FacingMask south_only = 1;
  constexpr i32 next_line = 12;
  if (!ui_rules(runtime).build_preview.on ||
      pending_build_facings(runtime.match.get(), command_state(runtime)) == south_only)
    return;
  const auto at = project_match_point(runtime, view, site.position);
  const char letter = facing_letter(pending_build_facing(runtime));
  // A single char has no closing zero, so its length is passed along.
  draw_battlefield_label(runtime, at.x, at.y, {&letter, 1}, hud_colour::plain);
  const ViewSettings& settings = view_settings(runtime);
  if (settings.rotate_key_discovered) return;
  const std::string rotate = SDL_GetKeyName(settings.rotate_build_key);
  draw_battlefield_label(runtime, at.x, at.y + next_line,
                         rotate_hint(rotate, SDL_GetKeyName(settings.snap_override_key)), hud_colour::plain);
}

}  // namespace

// Between 1 and 4 the zoom is rounded, so 2.5 gives 3; below and above, the width stays at 1 and
// 4.
i32 build_site_outline_width(f32 zoom) { return zoom < 1 ? 1 : static_cast<i32>(std::lround(std::min(zoom, 4.0f))); }

void draw_build_outlines(Runtime& runtime, Surface& surface, const BattlefieldViewport& view) {
  if (!placing_building(runtime)) return;
  const BuildToolState& tool = command_state(runtime).tool;
  // An active tool that has no slots yet falls through to the site under the pointer.
  if ((tool.line_active || tool.ring_active) && !tool.line.slots.empty()) {
    for (const BuildSlot& slot : tool.line.slots) {
      // Slots are in whole world units, so they are scaled to 16 fractional bits. The height goes
      // in as 0, and drawing uses that of the returned site; a slot without a site is passed over.
      if (const auto site = pending_build_site(runtime, {slot.x * 65536, 0, slot.z * 65536})) {
        draw_site(runtime, surface, view, *site);
      }
    }
    return;
  }
  const auto site = build_site_shown(runtime, runtime.state.pointer_x, runtime.state.pointer_y);
  if (!site) return;
  draw_site(runtime, surface, view, *site);
  draw_facing(runtime, view, *site);
}

}  // namespace zq::app
