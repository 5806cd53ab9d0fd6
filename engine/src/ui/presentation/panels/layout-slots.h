// Layout slots: places that a screen of high resolution has for the gadgets of the game's own layout.
#pragma once

#include <span>
#include <string_view>

#include "formats/gui-layout.h"
#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::ui::frontend_renderer {

struct LayoutSlot {
  const char* name;
  const char* other_name;  // which the gadget may have instead; null for none
  u32 kinds;               // a bit for each that fits
  SourceRect rect;         // an empty one hides the gadget
  bool needed = true;
  bool stays = false;  // a gadget that is hidden anyway, and keeps its place
};
constexpr u32 kind_bit(u8 kind) { return 1u << kind; }

// The number of slots when none has that name.
std::size_t find_slot(std::span<const LayoutSlot> slots, std::string_view name);
// False, and nothing moved, when a gadget has no slot or isn't what the slot expects. Labels may be more.
bool place_in_slots(gui_layout::Layout& layout, std::span<const LayoutSlot> slots);

}  // namespace zq::ui::frontend_renderer
