// File types on Windows: six values in the user's part of the registry. Written so that any system can test it.
#include <exception>

#include "base/ascii.h"
#include "base/text-paths.h"
#include "platform/storage/file-types.h"

namespace zq::platform::file_types {
namespace {

struct RegistryValue {
  std::string key;   // below HKEY_CURRENT_USER
  std::string name;  // empty: the key's default value
  std::string data;
};

std::string place_of(const RegistryValue& value) {
  return "HKEY_CURRENT_USER\\" + value.key + " " + (value.name.empty() ? "(Default)" : value.name);
}

bool separator(char c) { return c == '\\' || c == '/'; }

// Takes a drive with a separator, such as `C:\a`, or two separators followed by something else,
// such as `\\server`. `C:ab` and `\ab` fail, since both still depend on the current folder or
// drive.
bool absolute_on_windows(std::string_view path) {
  if (path.size() < 3) return false;
  const char drive = base::lower(path[0]);
  const bool on_drive = drive >= 'a' && drive <= 'z' && path[1] == ':' && separator(path[2]);
  return on_drive || (separator(path[0]) && separator(path[1]) && !separator(path[2]));
}

bool in_temporary_folder(const std::string& program, const WindowsHost& host) {
  if (host.temporary_folder.empty()) return false;
  std::string folder = host.folded(host.temporary_folder);
  // The closing separator keeps neighbours out: with the folder `c:\temp`, `c:\temporary\z.exe`
  // must not match.
  if (!folder.empty() && !folder.ends_with('\\')) folder += '\\';
  const std::string path = host.folded(program);
  return path.size() > folder.size() && path.starts_with(folder);
}

// The extension's key points to the program id, and the id's own key holds the type name, icon and
// command. Under OpenWithProgids the id is the name of a value whose data stays empty.
std::vector<RegistryValue> wanted_values(const std::filesystem::path& program, const std::string& classes) {
  const std::string extension = classes + "\\." + std::string(mod_extension);
  const std::string id{mod_program_id};
  const std::string type = classes + "\\" + id;
  return {{extension, "", id},
          {extension, "Content Type", std::string(mod_mime_type)},
          {extension + "\\OpenWithProgids", id, ""},
          {type, "", std::string(mod_type_name)},
          {type + "\\DefaultIcon", "", default_icon(program)},
          {type + "\\shell\\open\\command", "", open_command(program)}};
}

void write_values(const std::vector<RegistryValue>& values, const WindowsHost& host, Registration& result) {
  for (const auto& value : values) {
    // An answer of nullopt differs even from empty data, so the OpenWithProgids entry is not
    // mistaken for present.
    if (host.read_text(value.key, value.name) == value.data) continue;
    const std::string reason = host.write_text(value.key, value.name, value.data);
    if (!reason.empty()) {
      result.error = "cannot write " + place_of(value) + ": " + reason;
      // Stops at the first failure. Values written before it stay, and so does `changed`, so
      // `attempt` can still tell the shell about them.
      return;
    }
    result.changed = true;
    result.lines.push_back("wrote " + place_of(value));
  }
}

Registration attempt(const std::filesystem::path& program, const Places& places, const WindowsHost& host) {
  Registration result{.attempted = true};
  const std::string path = base::path_to_utf8(program);
  if (!absolute_on_windows(path)) {
    result.error = "the program's path " + path + " is not absolute";
    return result;
  }
  // A skip is reported as a line and not as an error, and nothing is written.
  if (in_temporary_folder(path, host)) {
    result.lines.push_back("skipped: " + path + " lies in the temporary folder " + host.temporary_folder);
    return result;
  }
  write_values(wanted_values(program, places.classes_key), host, result);
  if (result.changed && places.notify_shell) {
    host.tell_shell();
    result.lines.push_back("told the shell the file types changed");
  }
  return result;
}

}  // namespace

std::string open_command(const std::filesystem::path& program) {
  // Both paths are quoted so that spaces don't split them; the shell puts the opened file in place
  // of %1.
  return "\"" + base::path_to_utf8(program) + "\" --install-mod \"%1\"";
}

// The number after the comma is the icon's index in the program file, so 0 takes the first.
std::string default_icon(const std::filesystem::path& program) { return base::path_to_utf8(program) + ",0"; }

// Not called by the engine.
Registration register_windows(const std::filesystem::path& program, const Places& places, const WindowsHost& host) {
  try {
    return attempt(program, places, host);
  } catch (const std::exception& e) {
    return {.attempted = true, .error = std::string("the file types could not be registered: ") + e.what()};
  }
}

}  // namespace zq::platform::file_types
