// Layout input: what the pointer hits on a layout, and where the keys lead.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "base/geometry.h"
#include "formats/gui-layout.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::ui::gui_input {

// The panel itself begins at (0, 0). Nothing for an index outside the layout.
std::optional<Rect32> gadget_geometry(const gui_layout::Layout& layout, std::size_t index);

// The last active gadget that lies there; the panel itself is none. While one is selected only the first is tested.
std::optional<std::size_t> hit_test(const gui_layout::Layout& layout, i32 selected, i32 x, i32 y);

bool button_result(const gui_layout::Layout& layout, i32 selected, std::string_view name);

// What a button with stages shows once it was pressed; others keep their stage.
i32 released_button_stage(const gui_layout::Gadget& gadget, i32 stage);

bool takes_focus(const gui_layout::Gadget& gadget);  // keys can operate it

// Previous and next go line by line, up and down column by column.
enum class FocusDirection : u8 { previous, next, up, down };
// The next gadget that keys can operate, from `start` on; 0 starts at the panel. Answers `start` when there is none.
i32 nearest_focus(const gui_layout::Layout& layout, i32 start, FocusDirection direction);

struct FocusStop {
  Rect32 place;
  bool takes_focus = false;
};
i32 nearest_focus(std::span<const FocusStop> stops, i32 start, FocusDirection direction);

}  // namespace zq::ui::gui_input
