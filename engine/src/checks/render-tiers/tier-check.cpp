/*
 * Gives the cases their common tools: switching the tier, setting zoom and window size, comparing
 * pictures and reporting failures. The methods are const but change the runtime they refer to, so
 * one case's tier, zoom and size carry over to the next unless it sets its own. Failures, those of
 * writing a picture included, end in fail_render_tiers, which throws.
 */
#include "checks/render-tiers/tier-check.h"

#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/output/frame-painter.h"

namespace zq::app {

using render_policy::HardwareAcceleration;

void fail_render_tiers(const std::string& text) { throw std::runtime_error("render tiers check: " + text); }

// The filter is printed as its number, so a filter of value 1 at a factor of 2 reads "1 x2".
std::ostream& operator<<(std::ostream& out, const CardScale& scale) {
  return out << static_cast<int>(scale.filter) << " x" << scale.factor;
}

// The option is written first, because the update is what puts it into effect.
void TierCheck::set_acceleration(HardwareAcceleration tier) const {
  runtime.options.hardware_acceleration = tier;
  update_render_tier(runtime);
}

void TierCheck::set_accelerated(bool on) const {
  set_acceleration(on ? HardwareAcceleration::basic : HardwareAcceleration::off);
  // The painter has to be other than the processor exactly when the tier is on. That alone would
  // accept the full tier too, hence the second test below.
  if ((flat_painter(runtime) != FramePainter::processor) != on) {
    fail_render_tiers(on ? "--hardware-acceleration=basic did not switch the accelerated tier on"
                         : "--no-hardware-acceleration did not switch the accelerated tier off");
  }
  if (on && accelerated_output(runtime).tier == render_policy::RenderTier::full)
    fail_render_tiers("--hardware-acceleration=basic drew in the full tier");
}

// This moves the camera as well, so a case must read the camera's place after it and not before.
void TierCheck::set_zoom(f32 zoom) const {
  set_check_zoom(runtime, zoom);
  center_camera_on_unit(runtime, unit);
}

void TierCheck::resize_window(i32 width, i32 height) const {
  if (!resize_check_window(runtime, width, height))
    fail_render_tiers(std::string{"SDL_SetWindowSize: "} + SDL_GetError());
  // Only a match has its pointer parked; the main menu is resized before there is one.
  if (runtime.match) park_pointer(runtime);
}

FrameComparison TierCheck::compare_battlefield(const FramePicture& a, const FramePicture& b) const {
  return compare(a, b, battlefield_area(runtime), pointer_square(runtime));
}

FrameComparison TierCheck::compare_canvas(const FramePicture& a, const FramePicture& b) const {
  return compare(a, b, whole_area(b), pointer_square(runtime));
}

// A running total, so cases compare its values before and after a frame.
u64 TierCheck::prescale_draws() const { return accelerated_output(runtime).counts.fills; }

void TierCheck::write_picture(const std::string& name, const FramePicture& picture) const {
  try {
    write_png(folder / ("native-render-tiers-" + name + ".png"), picture);
  } catch (const std::runtime_error& error) {
    fail_render_tiers(error.what());
  }
}

void TierCheck::fail_with(const std::string& name, const FramePicture& presented, const char* other,
                          const FramePicture& reference, const std::string& text) const {
  // Both pictures are written before the throw, under names such as "menu-presented" and
  // "menu-reference". If writing fails, that error is reported in place of the text.
  write_picture(name + "-presented", presented);
  write_picture(name + "-" + other, reference);
  fail_render_tiers(text);
}

}  // namespace zq::app
