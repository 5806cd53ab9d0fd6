// Scroll bars: a knob on a track, two arrows, and the pointer that holds one of them.
#pragma once

#include <vector>

#include "base/geometry.h"
#include "formats/gui-layout.h"

namespace zq::ui::gui_input {

struct ScrollArea {
  i16 x = 0, y = 0, width = 0, height = 0;
};

// Of which pictures the bar is drawn, if it is.
enum class ScrollArt : u8 { unbound, none, own, shared };

struct ScrollBar {
  ScrollArea track, back, forward;
  u32 attribs = 0;
  u8 group = 0;
  i16 range = 0;    // positions of the knob, in pixels
  u32 maximum = 0;  // the value of the last one
  i16 knob_pos = 0;
  i16 knob_size = 0;
  ScrollArt art = ScrollArt::unbound;
  u8 frame_base = 0;  // the bar's first frame in the shared pictures
  bool active = false, disabled = false;

  bool horizontal() const { return attribs & 1; }
};

struct ScrollFrame {
  u16 width = 0, height = 0;
};
struct ScrollArtFrames {
  std::vector<ScrollFrame> own, shared;
};

enum class ScrollPart : u8 { none, track, back, forward };

struct ScrollHold {
  i32 holder = -1;  // whose bar is held, or -1
  ScrollPart part = ScrollPart::none;
  bool dragging = false;
  i32 drag_start = 0;
  i16 drag_knob = 0;
  i32 pointer_x = 0, pointer_y = 0;
  i32 repeat_delay = 0;  // ticks before a held arrow goes on
  u32 arrow_tick = 0, track_tick = 0;
};

ScrollBar scroll_bar_from_gadget(const gui_layout::Gadget& gadget);
void bind_scroll_bar(ScrollBar& bar, const ScrollArtFrames& frames);  // makes room for the arrows

ScrollPart scroll_bar_part(const ScrollBar& bar, i32 x, i32 y);
Rect32 scroll_knob_rect(const ScrollBar& bar);
bool scroll_takes_input(const ScrollBar& bar);
void scroll_set_value(ScrollBar& bar, u32 value);
u32 scroll_value(const ScrollBar& bar);

// Each answers whether the knob has moved. Ticks are thirtieths of a second.
bool scroll_step(ScrollBar& bar, bool forward);
bool scroll_press(ScrollBar& bar, ScrollHold& hold, i32 holder, i32 x, i32 y, u32 tick);
bool scroll_release(ScrollBar& bar, ScrollHold& hold, i32 x, i32 y);
bool scroll_hold_tick(ScrollBar& bar, ScrollHold& hold, u32 tick);
void scroll_move(ScrollHold& hold, i32 x, i32 y);
void scroll_let_go(ScrollHold& hold);

}  // namespace zq::ui::gui_input
