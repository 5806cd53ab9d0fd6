/*
 * Matches the gadgets of a 640 by 480 layout to named slots and moves them to the slots'
 * rectangles. A first pass checks the whole layout and a second one writes, so a refusal leaves it
 * as it came. Both passes look up names with find_slot, where the number of slots stands for no
 * match.
 */
#include "ui/presentation/panels/layout-slots.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/ascii.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::ui::frontend_renderer {
namespace {

namespace kinds = gui_layout::kinds;

// Without a slot a label passes, or a kind above hot_surface, and keeps its place. With one, the
// kind's bit must be in the mask; kind < 32 comes first because a longer shift is undefined.
bool fits(const gui_layout::Gadget& gadget, std::span<const LayoutSlot> slots, std::size_t slot) {
  const u8 kind = gadget.common.id;
  if (slot == slots.size()) return kind == kinds::label || kind > kinds::hot_surface;
  return kind < 32 && (slots[slot].kinds & kind_bit(kind)) && !(slots[slot].stays && gadget.common.active);
}

}  // namespace

std::size_t find_slot(std::span<const LayoutSlot> slots, std::string_view name) {
  const auto slot = std::ranges::find_if(slots, [&](const LayoutSlot& s) {
    return base::same_letters(name, s.name) || (s.other_name && base::same_letters(name, s.other_name));
  });
  return static_cast<std::size_t>(slot - slots.begin());
}

bool place_in_slots(gui_layout::Layout& layout, std::span<const LayoutSlot> slots) {
  if (layout.size() < 2) return false;
  const auto& panel = layout.front().common;
  if (panel.xpos || panel.ypos || panel.width != 640 || panel.height != 480) return false;
  std::vector<u8> taken(slots.size());
  for (std::size_t i = 1; i < layout.size(); ++i) {
    const std::size_t slot = find_slot(slots, layout[i].common.name);
    // The exchange marks the slot and gives its former mark, so a second gadget for the same slot
    // refuses the layout.
    if (!fits(layout[i], slots, slot) || (slot < slots.size() && std::exchange(taken[slot], u8{1}))) return false;
  }
  for (std::size_t slot = 0; slot < slots.size(); ++slot) {
    if (slots[slot].needed && !taken[slot]) return false;
  }
  for (std::size_t i = 1; i < layout.size(); ++i) {
    const std::size_t slot = find_slot(slots, layout[i].common.name);
    if (slot == slots.size() || slots[slot].stays) continue;
    auto& c = layout[i].common;
    const SourceRect& rect = slots[slot].rect;
    c.xpos = static_cast<i16>(rect.x);
    c.ypos = static_cast<i16>(rect.y);
    c.width = static_cast<i16>(rect.width);
    c.height = static_cast<i16>(rect.height);
  }
  return true;
}

}  // namespace zq::ui::frontend_renderer
