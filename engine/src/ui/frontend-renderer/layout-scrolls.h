// Layout scrolls: the scroll bars and lists of a layout, those of one group kept in step with each other.
#pragma once

#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/gadgets/lists/scroll-lists.h"

namespace zq::ui::frontend_renderer {

struct ScreenResources;

struct LayoutScrolls {
  struct Bar {
    std::size_t gadget = 0;
    gui_input::ScrollBar bar;
  };
  struct List {
    std::size_t gadget = 0;
    gui_input::ScrollList list;
  };
  std::vector<Bar> bars;
  std::vector<List> lists;
  gui_input::ScrollHold hold;  // held by the number of a gadget
  i32 line = 0;                // height of a line of the lists' font
};

struct ScrollAnswer {
  bool taken = false;
  i32 changed = -1;  // the gadget whose value is another now
};

// The pictures of scroll bars are the sequence "sliders". `own` may be null.
gui_input::ScrollArtFrames scroll_art(const formats::gaf::Archive* own, const formats::gaf::Archive& shared);
// Are the files named alike, but for folder, ending and case? Then the second has the first one's own pictures.
bool gaf_named_after(std::string_view file, std::string_view other);

// The gadgets take the size of the pictures, and lists that of whole rows.
LayoutScrolls bind_layout_scrolls(gui_layout::Layout& layout, const gui_input::ScrollArtFrames& art, i32 line,
                                  std::size_t first);
void refresh_layout_scrolls(LayoutScrolls& scrolls, const gui_layout::Layout& layout);  // after gadgets were changed

gui_input::ScrollList* find_layout_list(LayoutScrolls& scrolls, std::size_t gadget);
void fill_layout_list(LayoutScrolls& scrolls, gui_layout::Layout& layout, std::size_t gadget, std::size_t rows);
void select_layout_list_row(LayoutScrolls& scrolls, gui_layout::Layout& layout, std::size_t gadget, i32 row);
bool step_layout_list_row(LayoutScrolls& scrolls, gui_layout::Layout& layout, std::size_t gadget, bool forward);

// In the layout's own coordinates.
ScrollAnswer press_layout_scrolls(LayoutScrolls& scrolls, gui_layout::Layout& layout, i32 x, i32 y, u32 tick);
ScrollAnswer release_layout_scrolls(LayoutScrolls& scrolls, gui_layout::Layout& layout, i32 x, i32 y);
i32 tick_layout_scrolls(LayoutScrolls& scrolls, gui_layout::Layout& layout, u32 tick);  // what has changed, or -1

// `own`: the screen's sprites have the pictures.
void draw_layout_scrolls(Surface& surface, const ScreenResources& screen, bool own, const LayoutScrolls& scrolls);

}  // namespace zq::ui::frontend_renderer
