// Visual rules check: what a mod adds to the view of a match is drawn in its place, whichever tier shows the match.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "app/drawing/full-tier/world-quads.h"
#include "app/match/view/camera/match-camera.h"
#include "checks/render-tiers/tier-check.h"
#include "checks/reports.h"

namespace zq::app {

using Tier = render_policy::HardwareAcceleration;

// In a running skirmish; the last of the tiers stays on. Throws std::runtime_error with the first thing that is wrong.
void check_visual_rule_overlays(const TierCheck&, std::span<const Tier> tiers);

// What one frame leaves.
struct Drawn {
  FramePicture presented;
  FramePicture battlefield;  // as the processor drew it; in the full tier, the canvas over the card's
  FramePicture scene;        // the world at the scale that it was drawn at
  std::vector<FullWorldQuad> quads;
};

// Where two pictures differ. Nowhere, for pictures of different sizes.
struct Change {
  u64 pixels = 0;
  Rect32 bounds;
};
Change change_between(const FramePicture& before, const FramePicture& after);

// Who made the pixels of a frame of the full tier.
struct CanvasAccount {
  u64 painted = 0;    // the processor
  u64 drew = 0;       // the card, as its quads ask
  u64 otherwise = 0;  // changed, and nobody asked for it
};

// What the cases share.
struct RuleCheck {
  const TierCheck& run;
  Runtime& runtime = run.runtime;
  std::span<const Tier> tiers;
  std::vector<Tier> card_tiers;  // those of them in which the graphics card has a part
  MapPoint point;                // of the map, where the view's unit stands

  template <class... Parts>
  [[noreturn]] static void fail(const Parts&... parts) {
    fail_render_tiers(joined("visual rules: ", parts...));
  }
  template <class... Parts>
  static void tell(const Parts&... parts) {
    tell_render_tiers("visual rules: ", parts...);
  }

  bool has(Tier tier) const { return std::ranges::find(tiers, tier) != tiers.end(); }
  void switch_to(Tier tier) const;
  Drawn capture() const;
  CanvasAccount account(const Drawn& before, const Drawn& after) const;
  FramePicture battlefield_of(const FramePicture& frame) const;
};

constexpr f32 full_tier_least_zoom = 1.0f / 6;
std::vector<f32> zooms_of(Tier tier, std::vector<f32> zooms = {0.5f, 1, 2.5f});  // the full tier has one more
std::string tier_name(Tier tier);                                                // "in the full tier"
std::string tier_at_zoom(Tier tier, f32 zoom);
std::string tiers_phrase(std::span<const Tier> tiers);

// The cases.
void check_whiteboard(const RuleCheck&);
void check_line_of_sites(const RuleCheck&);
void check_build_preview(const RuleCheck&);
void check_megamap(const RuleCheck&);
void check_modern_chat_line(const RuleCheck&);
void check_named_screenshot(const RuleCheck&);

}  // namespace zq::app
