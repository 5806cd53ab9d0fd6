// File types: the desktop opens mod packages with this program.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::platform::file_types {

inline constexpr std::string_view mod_extension = "zqmod";
inline constexpr std::string_view mod_program_id = "Zaqmire.Mod";
inline constexpr std::string_view mod_mime_type = "application/x-zqmod";
inline constexpr std::string_view mod_type_name = "Zaqmire mod";

struct Places {
  std::filesystem::path extra_folder{};           // Linux: in place of the user's data home
  std::string classes_key = "Software\\Classes";  // Windows: below HKEY_CURRENT_USER
  bool extra_flag = true;                         // Linux: the desktop's own programs may be run
  bool notify_shell = true;                       // tell the desktop when something has changed
  u32 extra_limit = 5000;                         // Linux: milliseconds that each of those programs has
};

struct Registration {
  bool attempted = false;
  bool changed = false;              // something was written
  std::vector<std::string> lines{};  // what happened, in order
  std::string error{};               // empty when nothing failed
};

// `icon` is a PNG picture. Touches only what differs from what is wanted.
Registration register_mod_file_type(const std::filesystem::path& program, std::span<const u8> icon,
                                    const Places& places = {});
std::optional<std::filesystem::path> running_executable();

// What the registration on Windows needs of the system. Texts are UTF-8.
struct WindowsHost {
  std::function<std::optional<std::string>(const std::string& key, const std::string& name)> read_text;
  // Answers the system's reason when it cannot write, else an empty text.
  std::function<std::string(const std::string& key, const std::string& name, const std::string& text)> write_text;
  std::string temporary_folder;                                // empty when there is none
  std::function<std::string(const std::string& path)> folded;  // one form for all ways to write a path
  std::function<void()> tell_shell;
};
Registration register_windows(const std::filesystem::path& program, const Places& places, const WindowsHost& host);
Registration register_freedesktop(const std::filesystem::path& program, std::span<const u8> icon, const Places& places);

std::string open_command(const std::filesystem::path& program);
std::string default_icon(const std::filesystem::path& program);

// One argument of the "Exec" key; empty when the text cannot be one.
std::string desktop_exec_argument(std::string_view text);
std::string desktop_entry(const std::filesystem::path& program);  // empty when the path cannot be written
std::string mime_package();

}  // namespace zq::platform::file_types
