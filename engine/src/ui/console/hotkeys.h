// Console hotkeys: single keys that do the console's work, and the numbered names of what they capture.
#pragma once

#include <string>
#include <string_view>

#include "ui/console/console.h"

namespace zq::ui::console {

enum class Hotkey : u8 {
  damage_bars,
  // After the passphrase.
  repeat_line,
  film,
  debug_keys,
  // While the debug keys are on.
  fill_stores,
  kill_hovered_unit,
  info_words,
  next_debug_grid
};

using FileFound = void (*)(void* context, const char* name);

// Each function may be missing.
struct HotkeyHost {
  void* user = nullptr;
  void (*list_files)(void* user, const char* pattern, FileFound found, void* context) = nullptr;
  void (*begin_film)(void* user, const std::string& folder) = nullptr;
};

void hotkey_dispatch(Console& console, const HotkeyHost& host, Hotkey key);

// folder\PREFIX0001.extension, or with the number after the highest that is there.
std::string next_indexed_file_name(const HotkeyHost& host, std::string_view folder, std::string_view prefix,
                                   std::string_view extension);

}  // namespace zq::ui::console
