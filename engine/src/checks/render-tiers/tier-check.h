// Tier check: the running program as the cases of the render tiers check steer it and look at it.
#pragma once

#include <iostream>
#include <string>

#include "app/drawing/output/pixels/prescale-target.h"
#include "app/drawing/renderer/tiers/tier-policy.h"
#include "checks/frames/presented-frames.h"
#include "present/world/scaling-filters.h"

namespace zq::app {

[[noreturn]] void fail_render_tiers(const std::string& text);

// One line of the check's report.
template <class... Parts>
void tell_render_tiers(const Parts&... parts) {
  ((std::cout << "render tiers check: ") << ... << parts) << std::endl;
}
std::ostream& operator<<(std::ostream& out, const CardScale& scale);

struct TierCheck {
  Runtime& runtime;
  std::filesystem::path folder;  // of the pictures
  bool software = false;         // SDL's own renderer stands in for the card
  bool pixel_art = false;        // the renderer scales pixel art itself, and needs no prescale target
  bool full_run = false;
  u16 unit = 0;  // that the view looks at

  void set_acceleration(render_policy::HardwareAcceleration tier) const;
  void set_accelerated(bool on) const;              // fails when the tier doesn't follow
  void set_zoom(f32 zoom) const;                    // and centres the view
  void resize_window(i32 width, i32 height) const;  // and parks the pointer of a match
  FramePicture card_frame() const { return presented_frame(runtime); }
  FramePicture standard_frame() const { return composed_frame(runtime); }
  FrameComparison compare_battlefield(const FramePicture& a, const FramePicture& b) const;
  FrameComparison compare_canvas(const FramePicture& a, const FramePicture& b) const;
  u64 prescale_draws() const;

  void write_picture(const std::string& name, const FramePicture& picture) const;
  // Leaves the two pictures, as `name`-presented and `name`-`other`, and fails.
  [[noreturn]] void fail_with(const std::string& name, const FramePicture& presented, const char* other,
                              const FramePicture& reference, const std::string& text) const;

  // What the card's filter should make of a picture, see card-references.cpp.
  void draw_card_reference(const present::world_renderer::RgbSource& source, const CardScale& scale, const Area& place,
                           FramePicture& target) const;
  bool within_tolerance(const FrameComparison& found, f64 scale) const;
  FramePicture through_gamma(FramePicture picture) const;
  void check_magnified(f32 zoom, const FramePicture& presented, const std::string& what) const;
  void check_hud_strips(const FramePicture& presented, const std::string& what) const;
};

}  // namespace zq::app
