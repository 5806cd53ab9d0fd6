// Unit activation: switching a unit on, armoured, cloaked, building or paralysed, with all that must hear of it.
#pragma once

#include <span>
#include <string_view>

#include "base/numbers.h"
#include "data/unit-announcements.h"

namespace zq::sim::unit_activation {

using Sound = data::UnitAnnouncementCategory;

struct Host {
  virtual ~Host() = default;
  virtual void script(std::string_view name) = 0;
  virtual void sound(Sound event) = 0;
  virtual void notify_attachments(u32 bits) = 0;
  virtual void refresh_selected_unit() = 0;
  virtual bool owner_simulates_here() = 0;
  virtual void flags_changed(u16 unit, u8 bits) = 0;
};

// `mask` has an `activation_bit`. Nothing is told when the byte does not change.
void change(u8& activation, const u16& unit, u8 mask, bool on, Host& host);

struct ListedUnit {
  u8 owner = 0;
  u32 state_flags = 0;  // bits 6-7 are the cycle marks
};

// Every index in `indices` must lie inside `units`.
void mark_owned_selection(std::span<ListedUnit> units, std::span<const u16> indices, u8 player);
void clear_cycle_marks(std::span<ListedUnit> units);

}  // namespace zq::sim::unit_activation
