// Tier ladder: how much of the drawing the graphics card does, from the rung that a machine starts on downwards.
#pragma once

#include <string_view>

#include "base/numbers.h"

namespace zq::app::render_policy {

enum class CardFilter : u8 {
  linear,          // plain smoothing
  quarter_budget,  // enlarged by whole numbers first, within a quarter of the pixels allowed for that
  full_budget,
  pixel_art  // the renderer knows how to scale pixel art
};

struct LadderState {
  bool full = false;   // the card draws the battlefield
  bool blend = false;  // the card blends the zoomed-out view
  u8 smoothing = 0;    // of the zoomed-out view, 0 to 2
  bool blend_allowed = false;
  bool reach = false;      // the card magnifies the battlefield
  bool interface = false;  // the card smooths the interface
  CardFilter card_filter = CardFilter::linear;
  bool processor_only = false;  // for the rest of the run

  bool operator==(const LadderState&) const = default;
};

}  // namespace zq::app::render_policy
