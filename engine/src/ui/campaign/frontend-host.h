// Front-end host: what the panels of campaigns ask of the program that shows them.
#pragma once

#include <span>
#include <string>
#include <utility>

#include "base/numbers.h"

namespace zq::ui::campaign {

// Built for one call of a panel. Every slot may be empty; each gets `user` first.
struct FrontendHost {
  void* user = nullptr;
  void (*sound)(void* user, const char* name) = nullptr;
  void (*cursor)(void* user, i32 number) = nullptr;
  void (*message)(void* user, const char* text, i32 wrap_width) = nullptr;
  void (*signal)(void* user, u8 value) = nullptr;  // how the panel ended
  void (*clear_selection)(void* user) = nullptr;
  void (*control_value)(void* user, const char* gadget, i32 value) = nullptr;  // 0 takes the gadget away
  void (*select_group)(void* user, const char* button) = nullptr;              // and releases the others of its group
  void (*mark_dirty)(void* user) = nullptr;
  void (*set_list)(void* user, const char* gadget, std::span<const std::string> rows) = nullptr;
  void (*set_hotkey)(void* user, const char* gadget, char key) = nullptr;
  void (*store_any_mission)(void* user, bool unlocked) = nullptr;
  const char* (*translate)(void* user, const char* text) = nullptr;  // null for none
  void (*stop_narration)(void* user) = nullptr;
  void (*play_narration)(void* user, const char* file, u32 delay) = nullptr;  // in frames of a thirtieth of a second
  void (*redraw)(void* user) = nullptr;
  void (*stage)(void* user, const char* gadget, u8 stage) = nullptr;
  void (*clear_flags)(void* user, const char* gadget, u32 bits) = nullptr;
  void (*background)(void* user, const char* picture) = nullptr;
  void (*control_y)(void* user, const char* gadget, u8 kind, i16 y) = nullptr;  // only a gadget of that kind
  void (*control_height)(void* user, const char* gadget, u8 kind, i16 height) = nullptr;
  void (*focus_list)(void* user, const char* gadget) = nullptr;  // whose rows the arrow keys choose
  void (*mission_mode)(void* user, bool any_mission) = nullptr;
};

// Calls a slot where there is one: `tell(host, &FrontendHost::cursor, 19)`.
template <class... Parameters, class... Arguments>
void tell(const FrontendHost* host, void (*FrontendHost::*slot)(void*, Parameters...), Arguments&&... arguments) {
  if (host && host->*slot) (host->*slot)(host->user, std::forward<Arguments>(arguments)...);
}

// The text itself where there is no translation.
inline const char* host_translate(const FrontendHost* host, const char* text) {
  const char* translated = host && host->translate ? host->translate(host->user, text) : nullptr;
  return translated ? translated : text;
}

}  // namespace zq::ui::campaign
