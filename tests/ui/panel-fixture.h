// A gadget panel without pictures: letters are 6 wide, lines 9 high, and a test holds the keys, the pointer and the
// clock.
#pragma once

#include <deque>

#include "ui/gadgets/gadget-panel.h"

namespace zq::test {

// The kind becomes common.id, and the gadget starts active. The six kinds below get their own
// fields struct; another kind, such as hot_surface, keeps the fields of a fresh Gadget.
inline ui::gui_layout::Gadget gadget(u8 kind, const char* name, i16 x, i16 y, i16 width = 20, i16 height = 10,
                                     u32 attribs = 0) {
  using namespace ui::gui_layout;
  Gadget made;
  CommonFields& c = made.common;
  c.id = kind, c.name = name, c.xpos = x, c.ypos = y, c.width = width, c.height = height, c.attribs = attribs;
  c.active = 1;
  if (kind == kinds::panel_header) made.fields = PanelFields{};
  if (kind == kinds::button) made.fields = ButtonFields{};
  if (kind == kinds::list_box) made.fields = ListBoxFields{};
  if (kind == kinds::text_box) made.fields = TextBoxFields{.maxchars = 20, .raw_text = {}, .text = {}};
  if (kind == kinds::scroll_bar) made.fields = ScrollBarFields{};
  if (kind == kinds::label) made.fields = LabelFields{};
  return made;
}

struct PanelFixture {
  ui::gui_input::GadgetPanel panel;
  std::deque<i32> keys;
  std::deque<ui::gui_input::PointerEvent> pointer;
  i32 clock = 1;
  bool shift = false, alt = false;

  PanelFixture() {
    auto& hooks = panel.hooks;
    // The hooks get this address back as their host, so the fixture must stay where it is for as
    // long as the panel is used.
    hooks.host = this;
    hooks.clock = [](void* host) { return self(host).clock; };
    // Taking a key removes it from the queue, while peek_key leaves it there. Both give 0 for an
    // empty queue.
    hooks.take_key = [](void* host) {
      if (self(host).keys.empty()) return 0;
      const i32 key = self(host).keys.front();
      self(host).keys.pop_front();
      return key;
    };
    hooks.peek_key = [](void* host) { return self(host).keys.empty() ? 0 : self(host).keys.front(); };
    hooks.key_down = [](void* host, ui::gui_input::ControlKey key) {
      // Whatever isn't shift is answered with alt.
      return key == ui::gui_input::ControlKey::shift ? self(host).shift : self(host).alt;
    };
    hooks.text_width = [](void*, const present::GafSprites*, const char* text) {
      return static_cast<i32>(std::string_view{text}.size() * 6);
    };
    hooks.line_height = [](void*, const present::GafSprites*) { return 9; };
    // One call hands over one event. With an empty queue it returns false and leaves the event as
    // it was.
    hooks.poll_pointer = [](void* host, ui::gui_input::PointerEvent& event) {
      if (self(host).pointer.empty()) return false;
      event = self(host).pointer.front();
      self(host).pointer.pop_front();
      return true;
    };
    ui::gui_input::init_gadget_panel(panel);
  }
  // A copied panel would still have the first fixture as its host and read that one's keys and
  // clock.
  PanelFixture(const PanelFixture&) = delete;
  static PanelFixture& self(void* host) { return *static_cast<PanelFixture*>(host); }

  // The result of the search is dereferenced as it is, so the gadget must be in the loaded panel.
  ui::gui_input::GadgetRecord& operator[](const char* name) {
    return *ui::gui_layout::find_gadget_record(panel.owner->records, name);
  }
};

}  // namespace zq::test
