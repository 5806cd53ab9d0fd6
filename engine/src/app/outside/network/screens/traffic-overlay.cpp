/*
 * Draws two meters, for sending and receiving, and a debug line over the battlefield. Positions
 * are kept in unscaled units and multiplied by the overlay's scale only when they are handed to
 * its drawing callbacks. The bars go through a raster whose callbacks, fill and outline, lead back
 * to the same overlay.
 */
#include "app/outside/network/screens/traffic-overlay.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "app/match/hud/extension-overlay.h"
#include "netgame/session/traffic-stats.h"
#include "present/world/overlay-raster.h"
#include "ui/console/console.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

constexpr u32 full_rate = 5600;  // bytes a second fill a bar
constexpr u8 white = 255;

// A scale of 0 or less counts as 1, so that nothing shrinks to no size.
i32 scale_of(const MatchOverlay& overlay) { return std::max(overlay.scale, 1); }

// In units of the overlay, from the lower left corner of the battlefield.
void fill(void* user, const Surface*, const Rect32& rect, u8 colour) {
  // Right and bottom belong to the rectangle, hence the 1 added to each extent: from 1 to 65 is 65
  // units, or 130 pixels at scale 2. A negative top lies above the battlefield's lower edge.
  const auto& overlay = *static_cast<const MatchOverlay*>(user);
  const i32 s = scale_of(overlay);
  overlay.fill_rect(overlay.context, rect.left * s + overlay.left, rect.top * s + overlay.bottom,
                    (rect.right - rect.left + 1) * s, (rect.bottom - rect.top + 1) * s, colour);
}

void outline(void* user, const Surface* surface, const Rect32& r, u8 colour) {
  // Four edges, each one unit thick; the corners are filled twice.
  for (const Rect32& edge : {Rect32{r.left, r.top, r.right, r.top}, Rect32{r.right, r.top, r.right, r.bottom},
                             Rect32{r.left, r.bottom, r.right, r.bottom}, Rect32{r.left, r.top, r.left, r.bottom}}) {
    fill(user, surface, edge, colour);
  }
}

// A line of text with its bar below it. Answers where the next one begins.
i32 draw_meter(const MatchOverlay& overlay, OverlayFont font, const char* name, u32 rate, i32 top) {
  constexpr i32 bar_right = 65, bar_height = 8;
  const i32 s = scale_of(overlay), bar_top = top + overlay.font_height(overlay.context, font);
  char text[64];
  std::snprintf(text, sizeof text, "%s - %1.1f K/s", name, rate * 0.001);
  overlay.draw_text(overlay.context, font, overlay.left + s, overlay.bottom + top * s, text, white);
  // The cast only fits the untyped user pointer; fill turns it back into a const overlay.
  const present::world_renderer::OverlayRaster raster{
      .user = const_cast<MatchOverlay*>(&overlay), .rect_outline = outline, .fill_rect = fill};
  // The bar takes a percentage: 2800 bytes a second give 50. The product is taken in 64 bits, so a
  // high rate can't overflow it. Above the full rate it exceeds 100, as 8400 gives 150.
  overlay_traffic_bar(*overlay.view, raster, nullptr, {1, bar_top, bar_right, bar_top + bar_height},
                      static_cast<i32>(u64{rate} * 100 / full_rate));
  // One unit is left free below the bar. With a top of -63 and a font height of 10 the bar begins
  // at -53 and the next line at -44.
  return bar_top + bar_height + 1;
}

void draw_debug_line(const MatchOverlay& overlay, const zq::netgame::TrafficStats& stats, u32 now_ms) {
  char line[80];
  traffic_stats_debug_line(stats, now_ms, line, sizeof line);
  // Cuts the line at its first newline. Without one this only writes the terminator over itself.
  line[std::strcspn(line, "\n")] = '\0';
  const i32 s = scale_of(overlay), height = overlay.font_height(overlay.context, OverlayFont::message);
  overlay.draw_text(overlay.context, OverlayFont::message, overlay.left + 60 * s, overlay.top + (4 * height - 42) * s,
                    line, white);
}

}  // namespace

void draw_traffic_overlay(const MatchOverlay& overlay, const zq::netgame::TrafficStats* stats, u32 now_ms,
                          bool shows_rates) {
  using ui::console::debug_keys_on, ui::console::info_words;
  constexpr i32 meters_top = -63;
  if (!overlay.view || !overlay.font_height || !overlay.draw_text || !overlay.fill_rect) return;
  const u16 flags = overlay.view->match_flags;
  if (shows_rates) {
    // Without statistics the meters are still drawn, at zero.
    u32 send = 0, receive = 0;
    if (stats) traffic_stats_rates(*stats, now_ms, &send, &receive);
    const OverlayFont font =
        (flags & info_words) && (flags & debug_keys_on) ? OverlayFont::message : OverlayFont::label;
    // The inner call runs first: it draws the sending meter and answers the top for the receiving
    // one below.
    draw_meter(overlay, font, "Receive", receive, draw_meter(overlay, font, "Send", send, meters_top));
  }
  // Doesn't depend on shows_rates, but needs the debug keys, statistics and a network game.
  if ((flags & debug_keys_on) && stats && (overlay.view->world.tick_flags & game_flag::network))
    draw_debug_line(overlay, *stats, now_ms);
}

}  // namespace zq::app
