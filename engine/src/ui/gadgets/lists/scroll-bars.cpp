/*
 * Turns presses, holds and releases on a scroll bar into knob positions, and those into values
 * from 0 to the bar's maximum. bind_scroll_bar first divides the gadget's area into two arrows and
 * a track; a bar whose art is unbound takes no input. A ScrollHold then carries the state of one
 * press from scroll_press through repeated scroll_hold_tick calls to scroll_release. Those three
 * answer whether the knob moved, and they move it through move_knob, which keeps it within its
 * range.
 */
#include "ui/gadgets/lists/scroll-bars.h"

#include <algorithm>
#include <cmath>

namespace zq::ui::gui_input {
namespace {

constexpr u32 takes_no_input = 0x10;
constexpr i32 repeat_delay = 15;
constexpr std::size_t knob_frame = 5, back_frame = 6, forward_frame = 8;  // of a bar

// Art may have too few frames; a missing one gives a default ScrollFrame instead of a read past
// the end.
ScrollFrame frame_at(const std::vector<ScrollFrame>& frames, std::size_t index) {
  return index < frames.size() ? frames[index] : ScrollFrame{};
}

// An edge of 1 takes in one more column and row: x 10 and width 20 reach to 29 without it and to
// 30 with it.
bool inside(const ScrollArea& area, i32 x, i32 y, i32 edge) {
  return x >= area.x && x < area.x + area.width + edge && y >= area.y && y < area.y + area.height + edge;
}

i32 along(const ScrollBar& bar, i32 x, i32 y) { return bar.horizontal() ? x : y; }
// Position 0 lies one pixel into a horizontal track and two into an upright one: with the track at
// 100, position 7 begins at 108 or 109.
i32 knob_start(const ScrollBar& bar) {
  return bar.horizontal() ? bar.track.x + bar.knob_pos + 1 : bar.track.y + bar.knob_pos + 2;
}

bool on_knob(const ScrollBar& bar, i32 x, i32 y) {
  const ScrollArea& track = bar.track;
  const i32 start = knob_start(bar), at = along(bar, x, y);
  const bool across = bar.horizontal() ? y >= track.y + 1 && y <= track.y + track.height - 1
                                       : x >= track.x + 1 && x <= track.x + track.width - 1;
  return across && at >= start && at <= start + bar.knob_size;
}

// A range of 0 or 1 leaves position 0 alone.
bool move_knob(ScrollBar& bar, i32 position) {
  const i16 held = static_cast<i16>(std::clamp(position, 0, std::max(bar.range - 1, 0)));
  return std::exchange(bar.knob_pos, held) != held;
}

bool step_towards(ScrollBar& bar, i32 x, i32 y) {
  const i32 at = along(bar, x, y), start = knob_start(bar);
  const i32 step = at < start ? -1 : at > start + bar.knob_size ? 1 : 0;
  return move_knob(bar, bar.knob_pos + step);
}

bool tick_arrow(ScrollBar& bar, ScrollHold& hold, u32 tick) {
  // Several calls within one tick count once.
  if (std::exchange(hold.arrow_tick, tick) == tick) return false;
  // The press has already made one step. After it fifteen ticks only count down, the sixteenth
  // steps, and so does each later one.
  if (hold.repeat_delay >= 1) {
    --hold.repeat_delay;
    return false;
  }
  scroll_step(bar, hold.part == ScrollPart::forward);
  return true;
}

}  // namespace

ScrollBar scroll_bar_from_gadget(const gui_layout::Gadget& gadget) {
  const gui_layout::CommonFields& common = gadget.common;
  ScrollBar bar;
  bar.track = {common.xpos, common.ypos, common.width, common.height};
  bar.attribs = common.attribs;
  bar.group = common.assoc;
  bar.active = common.active;
  if (const auto* fields = std::get_if<gui_layout::ScrollBarFields>(&gadget.fields)) {
    bar.range = fields->range;
    // The value range comes from the field thick.
    bar.maximum = static_cast<u32>(fields->thick);
    bar.knob_pos = fields->knobpos;
    bar.knob_size = fields->knobsize;
    bar.disabled = fields->grayed;
  }
  return bar;
}

// Expects the track to be the whole area of the gadget and cuts the arrows off it, so binding the
// same bar twice would shorten it twice. The knob returns to 0, and a starting value has to be set
// afterwards.
void bind_scroll_bar(ScrollBar& bar, const ScrollArtFrames& frames) {
  ScrollArea& track = bar.track;
  bar.knob_pos = 0;
  bar.back = bar.forward = {};
  if (frames.own.empty() && frames.shared.empty()) {
    bar.art = ScrollArt::none;
    bar.range = static_cast<i16>(std::max(track.width, track.height) - 6);
    return;
  }
  const bool own = !frames.own.empty();
  const std::vector<ScrollFrame>& art = own ? frames.own : frames.shared;
  bar.art = own ? ScrollArt::own : ScrollArt::shared;
  bar.frame_base = !own && track.width > track.height ? 10 : 0;
  // Shared art decides how thick the bar is, while its length stays that of the gadget.
  if (!own && bar.frame_base < art.size()) {
    const ScrollFrame& first = art[bar.frame_base];
    (track.width >= track.height ? track.height : track.width) =
        static_cast<i16>(track.width >= track.height ? first.height : first.width);
  }
  const auto arrow = [&](std::size_t index) {
    const ScrollFrame frame = frame_at(art, bar.frame_base + index);
    return ScrollArea{track.x, track.y, static_cast<i16>(frame.width), static_cast<i16>(frame.height)};
  };
  bar.back = arrow(back_frame);
  bar.forward = arrow(forward_frame);
  if (track.height < track.width) {
    // Placed before the track shrinks, because it needs the full width. From x 100 and width 120
    // with arrows of 16 and a knob of 12, forward begins at 204, the track at 116 with width 88,
    // and the range is 72.
    bar.forward.x = static_cast<i16>(track.x + track.width - bar.back.width);
    track.x = static_cast<i16>(track.x + bar.back.width);
    track.width = static_cast<i16>(track.width - 2 * bar.back.width);
    bar.knob_size = static_cast<i16>(frame_at(art, bar.frame_base + knob_frame).width);
    bar.range = static_cast<i16>(track.width - bar.knob_size - 4);
  } else {
    // Knob size and range aren't touched for an upright bar; they stay as the gadget gave them.
    bar.forward.y = static_cast<i16>(track.y + track.height - bar.back.height);
    track.y = static_cast<i16>(track.y + bar.back.height);
    track.height = static_cast<i16>(track.height - 2 * bar.back.height);
  }
}

ScrollPart scroll_bar_part(const ScrollBar& bar, i32 x, i32 y) {
  if (!bar.active || bar.art == ScrollArt::unbound) return ScrollPart::none;
  // The arrows go before the track, whose extra pixel overlaps the first one of the forward arrow.
  if (inside(bar.back, x, y, 0)) return ScrollPart::back;
  if (inside(bar.forward, x, y, 0)) return ScrollPart::forward;
  return inside(bar.track, x, y, 1) ? ScrollPart::track : ScrollPart::none;
}

Rect32 scroll_knob_rect(const ScrollBar& bar) {
  const ScrollArea& t = bar.track;
  const i32 start = knob_start(bar);
  return bar.horizontal() ? Rect32{start, t.y + 1, start + bar.knob_size, t.y + t.height - 1}
                          : Rect32{t.x + 1, start, t.x + t.width - 1, start + bar.knob_size};
}

bool scroll_takes_input(const ScrollBar& bar) {
  return !bar.disabled && bar.active && bar.art != ScrollArt::unbound && !(bar.attribs & takes_no_input);
}

void scroll_set_value(ScrollBar& bar, u32 value) {
  bar.knob_pos = 0;
  if (!bar.maximum || bar.range <= 1) return;
  // Rounded up because scroll_value rounds down. With range 11 and maximum 3, value 1 gives
  // position 4, which reads back as 1; position 3 would read back as 0. Values above the maximum
  // count as the maximum.
  bar.knob_pos = static_cast<i16>(std::ceil((bar.range - 1.0) * std::min(value, bar.maximum) / bar.maximum));
}

u32 scroll_value(const ScrollBar& bar) {
  // The product is formed in 64 bits, since a large maximum times the position could overflow 32.
  return bar.range < 2
             ? 0
             : static_cast<u32>(u64{bar.maximum} * static_cast<u16>(bar.knob_pos) / static_cast<u16>(bar.range - 1));
}

bool scroll_step(ScrollBar& bar, bool forward) { return move_knob(bar, bar.knob_pos + (forward ? 1 : -1)); }

bool scroll_press(ScrollBar& bar, ScrollHold& hold, i32 holder, i32 x, i32 y, u32 tick) {
  // Ends an earlier hold first, so a press that hits nothing leaves none behind.
  scroll_let_go(hold);
  scroll_move(hold, x, y);
  const ScrollPart part = scroll_bar_part(bar, x, y);
  if (part == ScrollPart::none || !scroll_takes_input(bar)) return false;
  hold.holder = holder;
  hold.part = part;
  if (part != ScrollPart::track) {
    hold.repeat_delay = repeat_delay;
    return scroll_step(bar, part == ScrollPart::forward);
  }
  // Keeps a hold in the same tick from stepping the knob at once.
  hold.track_tick = tick;
  if (on_knob(bar, x, y)) {
    hold.dragging = true;
    hold.drag_start = along(bar, x, y);
    hold.drag_knob = bar.knob_pos;
  }
  return false;
}

bool scroll_release(ScrollBar& bar, ScrollHold& hold, i32 x, i32 y) {
  // Read before scroll_let_go clears it. A release on the track makes one more step unless the
  // pointer is on the knob, so even a very short click beside it has an effect.
  const ScrollPart part = hold.part;
  scroll_let_go(hold);
  return part == ScrollPart::track && scroll_takes_input(bar) && step_towards(bar, x, y);
}

bool scroll_hold_tick(ScrollBar& bar, ScrollHold& hold, u32 tick) {
  if (hold.holder == -1) return false;
  // A bar that was disabled while held loses the hold.
  if (!scroll_takes_input(bar)) {
    scroll_let_go(hold);
    return false;
  }
  if (hold.part != ScrollPart::track) return tick_arrow(bar, hold, tick);
  if (hold.dragging) {
    // Follows the pointer on every call, not once a tick: pressed at 50 with knob 20, a pointer at
    // 65 gives 35.
    return move_knob(bar, along(bar, hold.pointer_x, hold.pointer_y) - hold.drag_start + hold.drag_knob);
  }
  return std::exchange(hold.track_tick, tick) != tick && step_towards(bar, hold.pointer_x, hold.pointer_y);
}

void scroll_move(ScrollHold& hold, i32 x, i32 y) {
  hold.pointer_x = x;
  hold.pointer_y = y;
}

void scroll_let_go(ScrollHold& hold) {
  // The arrow's tick outlives the hold, so that pressing again within one tick doesn't count that
  // tick twice.
  const u32 tick = hold.arrow_tick;
  hold = {};
  hold.arrow_tick = tick;
}

}  // namespace zq::ui::gui_input
