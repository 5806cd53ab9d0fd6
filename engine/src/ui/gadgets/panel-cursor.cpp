/*
 * Chooses the pointer's picture and takes in one pointer event per tick. A panel has one sequence
 * and one frame for inside and one of each for outside; a sequence goes before a frame. Each tick
 * first moves the running animation on and then reads the pointer, while the choice by hover is
 * made separately, once the caller knows where the pointer is.
 */
#include "ui/gadgets/panel-cursor.h"

#include <algorithm>

#include "ui/gadgets/gadget-panel.h"

namespace zq::ui::gui_input {
namespace {

namespace animation = sim::sprite_animation;

constexpr u64 most_steps = 65'536;

void show(GadgetPanel& panel, const formats::gaf::Frame* frame) {
  if (panel.hooks.set_cursor_frame) panel.hooks.set_cursor_frame(panel.hooks.host, frame);
}

void start(GadgetPanel& panel, const formats::gaf::Sequence* sequence) {
  animation::initialize(panel.cursor_animation, sequence, 0);
  panel.cursor_animated = sequence != nullptr;
  show(panel, animation::current_frame(panel.cursor_animation));
}

void animate(GadgetPanel& panel) {
  if (!panel.cursor_animated) return;
  // The animation takes an i16, so a clock that ran backwards counts as 0 and a long pause as at
  // most 32767.
  const auto elapsed = static_cast<i16>(std::clamp(panel.elapsed, 0, INT16_MAX));
  const auto change = animation::advance_elapsed_bounded(panel.cursor_animation, elapsed, most_steps);
  if (change != animation::Advance::same_frame) show(panel, animation::current_frame(panel.cursor_animation));
}

// A press beside a modal panel isn't meant for it, but what began inside may end outside.
bool meant_for_panel(const GadgetPanel& panel, const PointerEvent& event) {
  if (!panel.owner) return false;
  const Rect32 area = gui_layout::screen_rect(panel.owner->records, 0);
  // Events without buttons always pass, so that a release outside the panel is noticed and
  // buttons_held gets back to 0.
  return !event.buttons || panel.buttons_held || base::geometry::rect_contains_point(&area, event.x, event.y);
}

}  // namespace

// Not called by the engine.
void set_cursor_sequence(GadgetPanel& panel, const formats::gaf::Sequence* sequence) {
  panel.cursor_sequence = sequence;
  start(panel, sequence);
}

void reset_cursor(GadgetPanel& panel, const formats::gaf::Frame* frame) {
  panel.cursor_default = panel.cursor_outside = panel.cursor_inside = frame;
  show(panel, frame);
  panel.cursor_animated = false;
  panel.buttons_held = 0;
  // Sequences would win over the new frame at the next hover check, so they have to go.
  panel.cursor_sequence = panel.cursor_sequence_inside = nullptr;
}

void follow_hover_cursor(GadgetPanel& panel, bool inside) {
  const formats::gaf::Sequence* sequence = inside ? panel.cursor_sequence_inside : panel.cursor_sequence;
  if (sequence) {
    // This is asked again and again while the pointer stays, and restarting the same sequence each
    // time would hold it at its first frame.
    if (!panel.cursor_animated || panel.cursor_animation.sequence != sequence) start(panel, sequence);
    return;
  }
  const formats::gaf::Frame* frame = inside ? panel.cursor_inside : panel.cursor_outside;
  const formats::gaf::Frame* shown = panel.hooks.cursor_frame ? panel.hooks.cursor_frame(panel.hooks.host) : nullptr;
  if (frame != shown) show(panel, frame);
  panel.cursor_animated = false;
  panel.cursor_animation.sequence = nullptr;
}

void tick_cursor_and_read_pointer(GadgetPanel& panel) {
  animate(panel);
  PointerEvent event;
  if (!panel.hooks.poll_pointer || !panel.hooks.poll_pointer(panel.hooks.host, event)) {
    // Without an event only the position is refreshed; the buttons and the message stay as they
    // were.
    if (panel.hooks.read_pointer) panel.hooks.read_pointer(panel.hooks.host, panel.pointer_x, panel.pointer_y);
    return;
  }
  // The test uses the position as it came, before the hook may adjust it.
  if (!meant_for_panel(panel, event)) return;
  if (panel.hooks.adjust_pointer) panel.hooks.adjust_pointer(panel.hooks.host, event);
  panel.buttons_held = static_cast<u32>(event.buttons);
  panel.pointer_x = event.x;
  panel.pointer_y = event.y;
  panel.pointer_buttons = event.buttons;
  panel.message = event.message;
}

}  // namespace zq::ui::gui_input
