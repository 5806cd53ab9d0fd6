/*
 * Decides how the window is split between battlefield and panels, and on a phone cuts pieces out
 * of the game's HUD picture and places them among the touch controls. make_window_match_layout()
 * chooses the kind of layout; refresh_placed_hud_regions() then fills its list of regions, each a
 * source rectangle in the picture and a target on the canvas. Drawing and hit tests read that
 * list, so it must be refreshed before them when the controls or the sheet change. Composing
 * writes into a Surface, while presenting draws the HUD layer's texture through SDL.
 */
#include "app/controls/touch/placed-hud.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/touch/sheet-gadgets.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/settings/apply-settings.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;
using touch_hud::empty;
using namespace ui::display_layout;

constexpr f64 largest_panel = 1.5;  // points to a pixel of it
constexpr Rect minimap_source{0, 0, 128, 128}, resources_source{128, 0, 512, 32};

// Halves round away from zero, so 2.5 becomes 3 and -2.5 becomes -3.
i32 nearest(f64 value) { return static_cast<i32>(std::lround(value)); }
Rect whole(const Surface& picture) { return {0, 0, static_cast<i32>(picture.width), static_cast<i32>(picture.height)}; }
std::span<const PlacedRegion> regions_of(const MatchLayout& layout) {
  return {layout.regions.data(), layout.region_count};
}

// In its own proportions, in the middle of `room`.
Rect fitted(i32 width, i32 height, const Rect& room, f64 greatest_scale = 1e9) {
  // An empty result is the sign for "no place", and add_region() drops it.
  if (width <= 0 || height <= 0 || empty(room)) return {};
  // The tighter side decides: 128 by 128 in a room of 200 by 100 gets min(1.5625, 0.78125),
  // becomes 100 by 100 and starts 50 in from the left.
  const f64 scale =
      std::min({greatest_scale, static_cast<f64>(room.width) / width, static_cast<f64>(room.height) / height});
  // Rounding may neither make a very flat picture vanish nor push it beyond the room.
  width = std::clamp(nearest(width * scale), 1, room.width);
  height = std::clamp(nearest(height * scale), 1, room.height);
  return {room.x + (room.width - width) / 2, room.y + (room.height - height) / 2, width, height};
}

// Where the gadget lies in the HUD picture. The index is not checked here, so callers must pass a
// valid one.
Rect gadget_rect(Runtime& runtime, std::size_t gadget) {
  const auto& common = hud_gadgets(runtime)[gadget].common;
  return {common.xpos, common.ypos, common.width, common.height};
}

PlacedRegion gadget_region(Runtime& runtime, u16 gadget, const Rect& cell) {
  const Rect source = gadget_rect(runtime, gadget);
  return {source, fitted(source.width, source.height, cell), static_cast<i16>(gadget), RegionKind::gadget};
}

void add_region(MatchLayout& layout, const PlacedRegion& region) {
  // Regions without a source or a place are skipped, and so are those that come after the list is
  // full.
  if (empty(region.source) || empty(region.canvas) || layout.region_count == layout.regions.size()) return;
  layout.regions[layout.region_count++] = region;
  // Keeps the greatest enlargement of any region along either axis. A source 128 wide on a canvas
  // width of 256 raises it to at least 2.
  layout.region_scale = std::max({layout.region_scale, static_cast<f64>(region.canvas.width) / region.source.width,
                                  static_cast<f64>(region.canvas.height) / region.source.height});
}

void add_pictures(Runtime& runtime, std::span<const u16> gadgets, std::span<const Rect> cells) {
  // Pairs them in order up to the shorter list; gadgets without a cell are not shown.
  for (std::size_t i = 0; i < std::min(gadgets.size(), cells.size()); ++i) {
    add_region(runtime.layout, gadget_region(runtime, gadgets[i], cells[i]));
  }
}

bool has_picture(Runtime& runtime, const PlacedRegion& region) {
  // Regions are placed without asking whether the picture reaches that far, so each drawing has to
  // check before it reads from it.
  return touch_hud::holds(whole(match_pictures(runtime).hud), region.source);
}

Rect sheet_area(Runtime& runtime, i32 width, i32 height) {
  const touch_hud::Viewport view = touch_viewport(runtime);
  // Keeps 8 points free on each side of the safe area. The limit is in points, so at a density of
  // 3 a pixel of the panel grows to at most 4.5 pixels of the canvas.
  return fitted(width, height, touch_hud::grown(view.safe_area(), -view.pt(8)), largest_panel * runtime.layout.density);
}

void add_panel(Runtime& runtime) {
  const HudPage& page = hud_page(runtime);
  if (page.kind != SidePage::panel || page.resources.layout.empty()) return;
  const Surface& picture = match_pictures(runtime).hud;
  // Gadget 0 is the panel itself. While the picture has no pixels yet, 640 by 480 stands in for
  // its size.
  const Rect panel = gadget_rect(runtime, 0), limit = picture.pixels.empty() ? Rect{0, 0, 640, 480} : whole(picture);
  const i32 x = std::max(panel.x, 0), y = std::max(panel.y, 0);
  // Cuts the panel to the picture. One at x = -4 with a width of 200 ends at 196, so the source
  // starts at 0 and is 196 wide. A panel wholly outside gets no positive size and is dropped
  // later.
  const Rect source{x, y, std::min(touch_hud::right(panel), limit.width) - x,
                    std::min(touch_hud::bottom(panel), limit.height) - y};
  add_region(runtime.layout, {source, sheet_area(runtime, source.width, source.height), -1, RegionKind::sheet});
}

// The layout may have changed since the controls were laid out.
touch_hud::Frame touch_frame(Runtime& runtime) {
  const TouchState& touch = touch_state(runtime);
  const touch_hud::Viewport view = touch_viewport(runtime);
  // The stored frame serves only while it was laid out for this very viewport.
  if (touch.frame_valid && touch.viewport == view) return touch.frame;
  // Works on a copy, so that asking for a frame leaves the touch state as it is. The copy is made
  // active, which gives places even while no controls show.
  touch_hud::HudState hud = touch.hud;
  hud.active = true;
  hud.pad.hud = false;
  return lay_out(view, hud);
}

const touch_hud::Frame* shown_frame(const Runtime& runtime) {
  // The result points into the touch state and must not outlive it. A gamepad's HUD counts as
  // shown, even without touch controls.
  const TouchState* touch = runtime.touch.get();
  return touch && touch->frame_valid && (touch_controls_active(runtime) || touch->hud.pad.hud) ? &touch->frame
                                                                                               : nullptr;
}

}  // namespace

MatchLayout make_window_match_layout(Runtime& runtime, i32 canvas_width, i32 canvas_height, i32 window_width,
                                     i32 window_height, const Insets& safe) {
  constexpr f64 largest_interface = 2.0;
  // Pixels of the canvas to a point of the window: 2532 over 844 gives 3. Without a usable width
  // it is 1.
  const f64 density = window_width > 0 && canvas_width > 0 ? static_cast<f64>(canvas_width) / window_width : 1;
  const bool fingers = touch_controls_active(runtime);
  const auto points = [&](i32 window, i32 canvas) {
    // Larger controls leave less room, so the window counts as smaller: 1000 points at a control
    // scale of 1.25 are classed as 800.
    return trunc_i32(static_cast<f32>(window > 0 ? window : canvas) / touch_control_scale(engine_settings(runtime)), 0);
  };
  MatchLayout layout;
  if (fingers && touch_hud::classify_device(points(window_width, canvas_width), points(window_height, canvas_height)) ==
                     touch_hud::DeviceClass::phone) {
    layout.canvas_width = std::max(1, canvas_width);
    layout.canvas_height = std::max(1, canvas_height);
    // The panels take no space of their own here, as their pieces lie over the battlefield as
    // regions.
    layout.side_width = layout.top_bar_height = layout.bottom_bar_height = layout.frame_width = layout.frame_height = 0;
    layout.placed = true;
  } else {
    // With fingers the limit grows with the density, to 6 at a density of 3; otherwise it stays at
    // 2.
    layout = make_match_layout(canvas_width, canvas_height, largest_interface * (fingers ? std::max(density, 1.0) : 1));
  }
  // The insets arrive in points and are kept in pixels of the canvas: 47 points at a density of 3
  // become 141.
  layout.insets = {nearest(safe.left * density), nearest(safe.top * density), nearest(safe.right * density),
                   nearest(safe.bottom * density)};
  layout.density = density;
  return layout;
}

Insets window_safe_insets(const TouchState* touch, SDL_Window* window) {
  // An override wins even when there is no window.
  if (touch && touch->safe_area_override) {
    return *touch->safe_area_override;
  }
  SDL_Rect safe{};
  int width = 0, height = 0;
  // Whatever fails, the answer is no insets, which leaves the whole window usable.
  if (!window || !SDL_GetWindowSafeArea(window, &safe) || !SDL_GetWindowSize(window, &width, &height)) return {};
  if (safe.w <= 0 || safe.h <= 0) return {};
  // The right and bottom insets are what remains past the safe area: 844 - 47 - 750 = 47.
  return {std::max(safe.x, 0), std::max(safe.y, 0), std::max(width - safe.x - safe.w, 0),
          std::max(height - safe.y - safe.h, 0)};
}

std::optional<Rect> area_between_controls(const Runtime& runtime) {
  const auto* frame = shown_frame(runtime);
  return frame && !empty(frame->overlay) ? std::optional{frame->overlay} : std::nullopt;
}

bool placed_hud_covers(const Runtime& runtime, f32 x, f32 y) {
  const Point point = floored({x, y});
  const auto* frame = shown_frame(runtime);
  return region_at(runtime.layout, point) || (frame && covers(*frame, point));
}

Rect place_between_controls(Runtime& runtime, i32 width, i32 height) {
  // Asks touch_frame() and not shown_frame(), so it has a place to give even while the controls
  // are hidden.
  return fitted(width, height, touch_frame(runtime).overlay, largest_panel * runtime.layout.density);
}

bool ring_or_sheet_open(const Runtime& runtime) {
  if (!shown_frame(runtime)) return false;
  // The touch state is there, since shown_frame() has just found a frame in it.
  const touch_hud::HudState& hud = runtime.touch.get()->hud;
  return hud.radial_open || hud.build_ring_open || hud.sheet != touch_hud::Sheet::none;
}

void refresh_placed_hud_regions(Runtime& runtime) {
  MatchLayout& layout = runtime.layout;
  if (!layout.placed) return;
  // Both start afresh, because add_region() only appends and only raises the scale.
  layout.region_count = 0;
  layout.region_scale = 0;
  // The frame is held here while the cells below are taken from it.
  const touch_hud::Frame frame = touch_frame(runtime);
  const touch_hud::HudState& hud = touch_state(runtime).hud;
  add_region(layout, {minimap_source, frame.minimap, -1, RegionKind::radar});
  add_region(layout, {resources_source, frame.top_bar, -1, RegionKind::top_bar});
  if (hud.sheet == touch_hud::Sheet::more) {
    const SheetGadgets gadgets = more_sheet_gadgets(runtime);
    const auto cells = frame.more_cells.all();
    // The first cells belong to the toggles and the rest to the orders: of 12 cells with 3
    // toggles, orders start at the fourth. The minimum keeps both cuts within the cells.
    const std::size_t toggles = std::min<std::size_t>(cells.size(), hud.more_toggles);
    add_pictures(runtime, gadgets.toggles, cells.first(toggles));
    add_pictures(runtime, gadgets.orders, cells.subspan(toggles));
  } else if (hud.sheet == touch_hud::Sheet::drawer) {
    add_pictures(runtime, drawer_sheet_gadgets(runtime), frame.drawer_cells.all());
  }
  // Goes last, and since regions are drawn in the order of the list, the panel lies over the
  // others.
  add_panel(runtime);
}

void compose_placed_hud_regions(Runtime& runtime, Surface& frame) {
  if (regions_of(runtime.layout).empty()) return;
  // Converted once for all regions, and not at all when there are none.
  const Surface picture = as_displayed(runtime, match_pictures(runtime).hud);
  for (const PlacedRegion& region : regions_of(runtime.layout)) {
    if (!has_picture(runtime, region)) continue;
    ui::frontend_renderer::stretch(frame, region.canvas, picture, region.source);
  }
}

void present_placed_hud_regions(Runtime& runtime) {
  const auto floats = [](const Rect& rect) {
    const FramePoint at = frame_point({rect.x, rect.y}), size = frame_point({rect.width, rect.height});
    return SDL_FRect{at.x, at.y, size.x, size.y};
  };
  for (const PlacedRegion& region : regions_of(runtime.layout)) {
    if (!has_picture(runtime, region)) continue;
    const SDL_FRect source = floats(region.source), canvas = floats(region.canvas);
    output_layers(runtime).hud.draw(runtime.sdl.renderer, &source, &canvas);
  }
}

BuildRingPictures build_ring_pictures(Runtime& runtime, const touch_hud::BuildRing& ring) {
  BuildRingPictures pictures{};
  for (std::size_t i = 0; i < pictures.size(); ++i) {
    const touch_hud::BuildSlot& slot = ring.slots[i];
    // A wedge that is passed over keeps its empty entry, so that index i stays that of the wedge.
    if (slot.gadget < 0 || slot.gadget >= std::ssize(hud_gadgets(runtime))) continue;
    const PlacedRegion picture = gadget_region(runtime, static_cast<u16>(slot.gadget), slot.rect);
    if (touch_hud::holds(whole(match_pictures(runtime).hud), picture.source)) pictures[i] = picture;
  }
  return pictures;
}

u64 build_ring_picture_signature(Runtime& runtime, const touch_hud::BuildRing& ring) {
  const Surface& hud = match_pictures(runtime).hud;
  u64 signature = 0;
  for (const PlacedRegion& picture : build_ring_pictures(runtime, ring)) {
    const Rect& source = picture.source;
    for (i32 y = source.y; !empty(source) && y < touch_hud::bottom(source); ++y) {
      // Three bytes to a pixel: x = 10, y = 2 in a picture 640 wide starts at byte 3870. Reading
      // is within bounds because build_ring_pictures() leaves out any source that the picture
      // doesn't hold.
      const u8* row = &hud.pixels[(static_cast<std::size_t>(y) * hud.width + static_cast<u32>(source.x)) * 3];
      const std::string_view bytes{reinterpret_cast<const char*>(row), static_cast<std::size_t>(source.width) * 3};
      // The factor makes the order of the rows count. Where the pictures lie on the canvas does
      // not enter.
      signature = signature * 31 + std::hash<std::string_view>{}(bytes);
    }
  }
  return signature;
}

}  // namespace zq::app
