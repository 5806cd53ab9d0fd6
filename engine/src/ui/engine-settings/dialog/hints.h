// Hints: the lines below a setting's label, and why a setting is locked.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "ui/engine-settings/dialog/dialog.h"

namespace zq::ui::engine_settings {

using TextWidth = std::function<i32(std::string_view)>;  // pixels

std::string translated(std::string_view text);  // into the interface's language

Lock lock_of(const Locks& locks, Setting setting);
Locks shown_locks(const Dialog& dialog);  // with those that follow from the draft

std::size_t hint_line_count(const Dialog& dialog, Setting setting);  // 1 to 4

struct Hint {
  std::string text;         // in the interface's language
  bool emphasised = false;  // a warning
};
// What is too long for `width` loses its beginning, where it is a folder.
Hint shown_hint(const Dialog& dialog, Setting setting, std::size_t line, i32 width, const TextWidth& measure);

std::string path_tail(std::string_view path, i32 width, const TextWidth& measure);
// By characters, not by width. Prefers the space behind a "›" of a chain of menus.
std::vector<std::string> break_lines(std::string_view text, std::size_t line_characters, std::size_t lines);

// Below the list of mods: where they come from, or in place of its second line the notice.
inline constexpr std::string_view mods_folders_text = "Lists the mods in the game folder's mods folder and";
std::string mods_folder_line(const Dialog& dialog);

std::string_view acceleration_text(const AccelerationStatus& status, std::size_t line);  // English

}  // namespace zq::ui::engine_settings
