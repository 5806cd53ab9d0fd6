/*
 * Turns layout in the 640 x 480 grid into pixels of the output and draws the flat parts of a
 * screen: the backdrop picture, panels, controls, focus rings and arrows. Callers scale rectangles
 * and lengths first; panels and controls then take pixels and need the output's size only for the
 * thickness of lines. A control's look and the ink for its label are both chosen from role and
 * state, and drawing the control joins the two. Nothing is kept between calls.
 */
#include "ui/presentation/presentation-style.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "ui/presentation/presentation-pack.h"

namespace zq::ui::frontend_renderer {
namespace {

namespace style = presentation_style;

constexpr i32 logical_width = 640, logical_height = 480;

// The smaller ratio wins, so that a scaled length fits both ways: 1920 x 1080 gives min(3, 2.25) =
// 2.25.
f64 scale_of(OutputSize output) {
  return std::min(output.width / f64{logical_width}, output.height / f64{logical_height});
}

void fill(Surface& surface, const SourceRect& rect, const Colour& colour) {
  fill_source_rect(surface, as_it_is, rect, colour);
}

// A null outline or bar is not drawn. Both pointers are borrowed, so they have to point at
// constants that outlive the call that chose them.
struct ControlLook {
  Colour fill;
  u32 alpha;
  const Colour* outline = nullptr;
  const Colour* bar = nullptr;
};

// Disabled wins over active, and active over hovered, whatever the role. Focus plays no part here,
// because it is drawn as a ring on top.
ControlLook look_of(PresentationRole role, const PresentationControlState& state) {
  // Static, because the returned look may still point at an edge colour after this call has ended.
  static constexpr Colour dull{12, 18, 23}, primary_edge{168, 135, 79}, back_edge{66, 79, 87};
  // Alpha 0 also drops the outline when the control is drawn, so a disabled minor control keeps no
  // box at all.
  if (state.disabled) return {dull, role == PresentationRole::minor ? 0u : 128u, &style::edge_quiet, nullptr};
  switch (role) {
    case PresentationRole::primary:
      if (state.active) return {{34, 27, 16}, 246, &style::accent, &style::accent};
      if (state.hovered) return {{72, 57, 32}, 242, &style::accent_light, &style::accent_light};
      return {{50, 40, 24}, 236, &primary_edge, &style::accent};
    case PresentationRole::back:
      if (state.active) return {{6, 10, 14}, 238, &style::edge_light, nullptr};
      if (state.hovered) return {{21, 31, 39}, 216, &style::edge_light, nullptr};
      return {style::surface, 150, &back_edge, nullptr};
    case PresentationRole::minor:
      if (state.active) return {style::surface, 206, &style::edge, nullptr};
      if (state.hovered) return {style::surface, 176, &style::edge_light, nullptr};
      return {style::surface, 110, nullptr, nullptr};
    default:
      if (state.active) return {{7, 11, 15}, 246, &style::accent, &style::accent};
      if (state.hovered) return {{27, 39, 49}, 238, &style::edge_light, &style::edge_light};
      return {style::surface, 222, &style::edge, nullptr};
  }
}

}  // namespace

// Scales the edges, not the size, so that rectangles which touch in the grid still touch in
// pixels. At a width of 1000, x = 1, 2, 3 become 1, 3, 4: one column is 2 pixels wide and the next
// 1, with no gap. The axes stretch independently, unlike lengths, which share one scale. The
// products are 64 bits wide to keep them from overflowing.
SourceRect presentation_rectangle(const SourceRect& rect, OutputSize output) {
  const auto across = [&](i32 x) { return static_cast<i32>(i64{x} * output.width / logical_width); };
  const auto down = [&](i32 y) { return static_cast<i32>(i64{y} * output.height / logical_height); };
  const i32 x = across(rect.x), y = down(rect.y);
  return {x, y, across(rect.x + rect.width) - x, down(rect.y + rect.height) - y};
}

i32 presentation_pixel_size(i32 length, OutputSize output) {
  return static_cast<i32>(std::lround(length * scale_of(output)));
}
i32 presentation_unit(OutputSize output) { return std::max(1, static_cast<i32>(std::lround(scale_of(output)))); }
// Takes capitals to be 7/10 of the size high. For y = 100, height 40 and size 20 they are 14 high,
// the baseline is 100 + (40 + 14) / 2 = 127, and 13 pixels stay free above and below.
i32 presentation_centred_baseline(const SourceRect& rect, i32 size) {
  return rect.y + (rect.height + 7 * size / 10) / 2;
}

Surface presentation_plate(const PresentationPicture& picture, OutputSize output) {
  // The default limits. The sides and the product are checked before anything is allocated or
  // divided, and the product is taken in 64 bits so that it can't wrap.
  const PresentationPictureLimits limits;
  const bool bounded = output.width >= 640 && output.width <= 4096 && output.height >= 480 && output.height <= 4096 &&
                       picture.width <= limits.max_side && picture.height <= limits.max_side &&
                       u64{picture.width} * picture.height <= limits.max_pixels;
  if (!bounded || !picture_drawable(picture.view())) {
    throw std::runtime_error("invalid presentation dimensions or picture");
  }
  Surface plate{output.width, output.height, std::vector<u8>(std::size_t{output.width} * output.height * 3)};
  // The larger ratio covers the whole output, and what is too long hangs over equally on both
  // sides. A picture of 1024 x 768 on 1920 x 1080 is scaled by max(1.875, 1.406), becomes 1920 x
  // 1440 and starts at y = -180. Rounding up keeps a fraction from leaving an uncovered line at
  // the edge.
  const f64 scale = std::max(output.width / f64{1.0 * picture.width}, output.height / f64{1.0 * picture.height});
  const i32 width = trunc_i32(std::ceil(scale * picture.width)), height = trunc_i32(std::ceil(scale * picture.height));
  const SourceRect over{(static_cast<i32>(output.width) - width) / 2, (static_cast<i32>(output.height) - height) / 2,
                        width, height};
  draw_picture(plate, as_it_is, over, picture.view());
  return plate;
}

void draw_presentation_surface(Surface& surface, const SourceRect& rect, u32 alpha, OutputSize output) {
  if (rect.empty()) return;
  blend_source_rect(surface, as_it_is, rect, style::surface, alpha);
  draw_outline(surface, as_it_is, rect, style::edge);
  // A highlight just inside the top edge, half a unit thick but at least one pixel; it stops short
  // of the side edges.
  blend_source_rect(surface, as_it_is,
                    {rect.x + 1, rect.y + 1, rect.width - 2, std::max(1, presentation_unit(output) / 2)},
                    style::edge_light, 120);
}

// Back and minor controls are written in the weaker ink until they are hovered, active or focused.
Colour presentation_control_ink(PresentationRole role, const PresentationControlState& state) {
  if (state.disabled) return style::ink_disabled;
  const bool quiet = role == PresentationRole::back || role == PresentationRole::minor;
  return quiet && !state.hovered && !state.active && !state.focused ? style::ink_secondary : style::ink;
}

Colour draw_presentation_control(Surface& surface, const SourceRect& rect, PresentationRole role,
                                 const PresentationControlState& state, OutputSize output) {
  const Colour ink = presentation_control_ink(role, state);
  // The ink is answered even when there is nothing to draw, so callers can use it without a check.
  if (rect.empty()) return ink;
  const ControlLook look = look_of(role, state);
  const i32 unit = presentation_unit(output);
  if (look.alpha) {
    blend_source_rect(surface, as_it_is, rect, look.fill, look.alpha);
    if (look.outline) draw_outline(surface, as_it_is, rect, *look.outline);
  }
  if (look.bar) {
    // At most a sixth of the control, so that a narrow one isn't swallowed. With unit 2, a width
    // of 120 gives min(20, 4) = 4, and a width of 18 gives min(3, 4) = 3.
    const i32 width = rect.width < 12 ? 1 : std::min(rect.width / 6, unit >= 2 ? 2 * unit : 3);
    fill(surface, {rect.x + 1, rect.y + 1, width, rect.height - 2}, *look.bar);
  }
  if (state.focused) draw_presentation_focus_ring(surface, rect, unit);
  return ink;
}

// Nested outlines make up the ring, which keeps clear of the control's own edge. Unit 2 gives
// insets 3 and 4; unit 4 gives 5 to 8. Rings less than 3 pixels wide or high are left out, so a
// tiny control may show none.
void draw_presentation_focus_ring(Surface& surface, const SourceRect& rect, i32 unit) {
  const i32 thickness = unit >= 3 ? unit : 2;
  for (i32 inset = thickness + 1; inset <= 2 * thickness; ++inset) {
    const SourceRect ring{rect.x + inset, rect.y + inset, rect.width - 2 * inset, rect.height - 2 * inset};
    if (ring.width >= 3 && ring.height >= 3) draw_outline(surface, as_it_is, ring, style::focus);
  }
}

void draw_presentation_arrow(Surface& surface, const SourceRect& rect, PresentationArrow arrow, const Colour& colour) {
  // The arrow spans about two fifths of the shorter side. For 20 x 20 that is 8, so `size` is 4
  // and `half` 2: five lines of 1, 3, 5, 7 and 9 pixels, centred on the middle. The minimum of 3
  // still leaves a tip and one line behind it.
  const i32 size = std::max(2 * std::min(rect.width, rect.height) / 5, 3) / 2, half = (size + 1) / 2;
  const i32 x = rect.x + rect.width / 2, y = rect.y + rect.height / 2;
  for (i32 i = 0; i <= size; ++i) {
    // Each line away from the tip gains a pixel on both sides; odd lengths keep the arrow
    // symmetrical.
    const i32 length = 1 + 2 * i;
    switch (arrow) {
      case PresentationArrow::up:
        fill(surface, {x - i, y - half + i, length, 1}, colour);
        break;
      case PresentationArrow::down:
        fill(surface, {x - i, y + half - i, length, 1}, colour);
        break;
      case PresentationArrow::left:
        fill(surface, {x - half + i, y - i, 1, length}, colour);
        break;
      case PresentationArrow::right:
        fill(surface, {x + half - i, y - i, 1, length}, colour);
        break;
    }
  }
}

}  // namespace zq::ui::frontend_renderer
