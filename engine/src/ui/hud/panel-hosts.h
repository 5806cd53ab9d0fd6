// Panel hosts: what the rules of the side column's panels ask of the program.
//
// Each host is a table of functions, filled for one call. Any of them may be missing: then a gadget isn't there, a
// question is answered with no, and what was to be done is left out.
#pragma once

#include <span>

#include "data/definitions/units.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {

// Calls a host's function, or answers `otherwise`.
template <class R, class... Declared, class... Given>
R ask(R otherwise, R (*function)(void*, Declared...), void* user, Given... given) {
  return function ? function(user, given...) : otherwise;
}
template <class... Declared, class... Given>
void tell(void (*function)(void*, Declared...), void* user, Given... given) {
  if (function) function(user, given...);
}

// The gadgets of the open panel, by their places in it.
struct PanelControls {
  void* user_data = nullptr;
  i32 (*find)(void*, const char* name) = nullptr;  // -1: absent
  void (*set_state)(void*, i32 gadget, i32 value) = nullptr;
  void (*set_value)(void*, i32 gadget, i32 value) = nullptr;
  void (*disable)(void*, i32 gadget) = nullptr;
  void (*set_lit)(void*, i32 gadget, bool lit) = nullptr;
  i32 (*get_value)(void*, i32 gadget) = nullptr;
  const char* (*get_text)(void*, i32 gadget) = nullptr;
  void (*set_text)(void*, i32 gadget, const char* text) = nullptr;
  void (*focus)(void*, i32 gadget) = nullptr;
  void (*set_active)(void*, i32 gadget, i32 active) = nullptr;
  void (*set_disabled)(void*, i32 gadget, bool disabled) = nullptr;
  void (*rename)(void*, i32 gadget, const char* name) = nullptr;
};

struct PanelLoader {
  void* user_data = nullptr;
  bool (*close_panel)(void*) = nullptr;
  bool (*is_showing)(void*, const char* name) = nullptr;
  bool (*load)(void*, const char* name, const Unit* unit, i32 argument) = nullptr;  // false: no such layout
  std::span<const data::defs::DownloadMenu> downloads;
  void (*link_download)(void*, i32 gadget, const char* unit_name) = nullptr;
  void (*after_links)(void*) = nullptr;
  bool (*page_exists)(void*, const char* name) = nullptr;
  void (*after_load)(void*, const Unit& unit) = nullptr;
  void (*page_chosen)(void*) = nullptr;
};

struct HudEvents {
  void* user_data = nullptr;
  void (*play)(void*, const char* sound) = nullptr;
  void (*state_order)(void*, const char* name, i32 value) = nullptr;  // to all selected units of the player
};

// Units and their kinds by number. Number 0 is none in both.
struct UnitTable {
  std::span<Unit> units;
  std::span<const UnitDef> definitions;

  Unit* unit(u32 number) const { return number != 0 && number < units.size() ? &units[number] : nullptr; }
  const UnitDef* definition(u32 type) const {
    return type != 0 && type < definitions.size() ? &definitions[type] : nullptr;
  }
};

struct BuildPanelHost {
  void* user_data = nullptr;
  u16 (*type_index)(void*, const char* name) = nullptr;  // 0: no such kind of unit
  bool (*press_order_button)(void*, const char* name) = nullptr;
  bool (*queue_modifier)(void*) = nullptr;
  void (*change_queue)(void*, const char* name, const Unit& unit, i32 amount) = nullptr;
  bool (*refresh_wanted)(void*, const Unit& unit) = nullptr;
  void (*refresh)(void*, const Unit& unit) = nullptr;
  bool mobile_builders_place = false;  // everything that a mobile builder builds is placed, not only structures
  i32 batch = 5;                       // builds of one click with the modifier held
};

}  // namespace zq::ui::hud
