/*
 * Judges whether the names in a mod package can be used for files on any system, and turns a
 * version into part of a folder name. `portable_name_problem` walks a path from part to part and
 * hands each one to `part_problem`, whose refusals are worded to follow the quoted part.
 * `version_folder_part` refuses nothing and repairs its input instead.
 */
#include "app/core/options/names.h"

#include <cstdio>

#include "app/core/text/text-paths.h"
#include "base/ascii.h"
#include "base/utf8.h"

namespace zq::app::mod_install {
namespace {

constexpr std::size_t longest_part = 255, longest_version = 32;
constexpr std::string_view package_ending = ".zqmod";

const char* character_problem(std::string_view part) {
  for (const char c : part) {
    if (static_cast<unsigned char>(c) < 0x20 || c == 0x7F) return " holds a control character";
    if (std::string_view{"<>:\"|?*\\"}.find(c) != std::string_view::npos) {
      return " holds a character Windows refuses in a name";
    }
  }
  return nullptr;
}

const char* part_problem(std::string_view part) {
  if (part.size() > longest_part) return " is longer than 255 bytes";
  if (!base::well_formed_utf8(part)) return " is not UTF-8";
  if (const char* problem = character_problem(part)) return problem;
  // This also refuses "." and "..", so a path that passes can't climb out of its folder.
  if (part.ends_with('.') || part.ends_with(' ')) return " ends in a dot or a space, which Windows drops";
  // The device name counts up to the first dot: "nul .txt" gives "nul ", then "nul", and is
  // refused.
  std::string_view stem = part.substr(0, part.find('.'));
  while (stem.ends_with(' ')) stem.remove_suffix(1);
  return windows_device_name(stem) ? " is a name Windows keeps for a device" : nullptr;
}

std::string trimmed(std::string text) {
  const auto first = text.find_first_not_of("-.");
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of("-.") - first + 1);
}

bool kept_in_version(char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '.' || c == '_'; }

}  // namespace

std::string portable_name_problem(std::string_view name) {
  // One trailing slash is allowed, as in "maps/"; "maps//" still fails, since an empty part is
  // left after "maps".
  if (name.ends_with('/')) name.remove_suffix(1);
  if (name.empty()) return "the path is empty";
  for (;;) {
    const std::string_view part = name.substr(0, name.find('/'));
    if (part.empty()) return "a path has an empty part";
    if (const char* problem = part_problem(part)) return "\"" + std::string{part} + "\"" + problem;
    if (part.size() == name.size()) return {};
    name.remove_prefix(part.size() + 1);
  }
}

bool windows_device_name(std::string_view name) {
  const std::string folded = base::lower(name);
  for (const char* device : {"con", "prn", "aux", "nul", "conin$", "conout$"}) {
    if (folded == device) return true;
  }
  if (!folded.starts_with("com") && !folded.starts_with("lpt")) return false;
  const std::string_view number = std::string_view{folded}.substr(3);
  if (number.size() == 1) return number[0] >= '0' && number[0] <= '9';
  // Windows also counts the superscript digits 1 to 3. Each is two bytes in UTF-8, so the test for
  // a single digit misses them.
  return number == "\u00B9" || number == "\u00B2" || number == "\u00B3";
}

// "1.0 (Beta)" becomes "1.0-beta-" in the loop, because a run of unwanted characters adds one
// hyphen, and "1.0-beta" after trimming.
std::string version_folder_part(std::string_view version) {
  std::string part;
  for (const char c : base::lower(version)) {
    if (kept_in_version(c)) {
      part += c;
    } else if (!part.ends_with('-')) {
      part += '-';
    }
  }
  part = trimmed(std::move(part));
  // The cut can leave a hyphen or a dot at the new end, so the part is trimmed again.
  if (part.size() > longest_version) part = trimmed(part.substr(0, longest_version));
  return part.empty() ? "version" : part;
}

bool names_mod_package(const std::filesystem::path& file) {
  const std::string name = path_to_utf8(file.filename());
  // The strict comparison refuses a file called just ".zqmod".
  return name.size() > package_ending.size() && base::lower(name).ends_with(package_ending);
}

void log_line(std::string_view text) {
  std::fprintf(stderr, "zaqmire: mod install: %.*s\n", static_cast<int>(text.size()), text.data());
}

}  // namespace zq::app::mod_install
