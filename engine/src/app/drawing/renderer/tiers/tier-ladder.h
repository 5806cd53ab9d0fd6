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
  bool blend = false;  // the card blends the zoomed-out view
  u8 smoothing = 0;    // of the zoomed-out view, 0 to 2
  bool blend_allowed = false;
  bool reach = false;      // the card magnifies the battlefield
  bool interface = false;  // the card smooths the interface
  CardFilter card_filter = CardFilter::linear;
  bool processor_only = false;  // for the rest of the run

  bool operator==(const LadderState&) const = default;
};

// What is known of the machine and its renderer.
struct StartInputs {
  u32 processors = 1;
  u64 memory = 0;  // bytes
  bool light_machine = false, raspberry_pi = false, untried_arm = false, before_vista = false;
  bool direct3d11 = false;     // or a counterpart of it, on a real card
  bool pixelart = false;       // the renderer scales pixel art itself
  bool blend_capable = false;  // not in this program
};
u32 start_budget(const StartInputs& inputs);  // 0 to 2
LadderState start_rung(const StartInputs& inputs);
LadderState start_ceiling(const StartInputs& inputs);
LadderState step_up(LadderState rung, const LadderState& ceiling);
// A rung of an earlier time, as far as the machine bears it; the first 60 times a step higher.
LadderState resume_rung(const StartInputs& inputs, LadderState rung, u32 times_before);

// What may be refused for want of memory.
enum class AcceleratedBuffer : u8 { magnified_world, prescale };
LadderState rung_without(LadderState rung, AcceleratedBuffer buffer);
std::string_view describe_step(const LadderState& before, const LadderState& after);

// Pictures enlarged by whole numbers before they are smoothed take pixels of this budget.
u64 prescale_budget(CardFilter filter);
u32 prescale_factor(u64 free_pixels, u32 width, u32 height, f64 scale);  // 1 when nothing fits

}  // namespace zq::app::render_policy
