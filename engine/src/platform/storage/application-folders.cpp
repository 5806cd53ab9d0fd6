/*
 * Builds the paths of the data folder and the player's folder from a base folder and a component
 * name. The two names are plain globals that the path functions read without a lock, so they must
 * be set before other threads start; while one is empty, the built-in name applies. A small parser
 * finds the documents folder in the text of a user-dirs file.
 */
#include "platform/storage/application-folders.h"

#include <cstdio>
#include <stdexcept>
#include <string>

namespace zq::platform::preferences {
namespace {

namespace fs = std::filesystem;

constexpr char maker_folder[] = "Halvek";
constexpr char default_component[] = "Zaqmire";
constexpr char earlier_apple_component[] = "com.halvek.zaqmire";

std::string application_data_component;
std::string application_user_component;

bool single_component(std::string_view name) {
  // The explicit length keeps the closing NUL as a fourth separator. An empty name passes, because
  // it stands for the default.
  constexpr std::string_view separators{"/\\:\0", 4};
  return name != "." && name != ".." && name.find_first_of(separators) == name.npos;
}

// Takes `wanted` away from the front of `text`, if it is there.
bool take(std::string_view& text, std::string_view wanted) {
  if (!text.starts_with(wanted)) return false;
  text.remove_prefix(wanted.size());
  return true;
}

void skip_spaces(std::string_view& text) {
  while (take(text, " ") || take(text, "\t")) {
  }
}

// Up to the closing quote; nothing when there is none.
std::optional<std::string> quoted_rest(std::string_view text) {
  std::string value;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '"') return value;
    // A backslash makes the next character plain text, so a\"b" gives a"b.
    if (text[i] == '\\' && i + 1 < text.size()) ++i;
    value += text[i];
  }
  return std::nullopt;
}

std::optional<fs::path> documents_line(std::string_view line, const fs::path& home) {
  skip_spaces(line);
  if (!take(line, "XDG_DOCUMENTS_DIR")) return std::nullopt;
  skip_spaces(line);
  if (!take(line, "=")) return std::nullopt;
  skip_spaces(line);
  if (!take(line, "\"")) return std::nullopt;
  const bool below_home = take(line, "$HOME/");
  // Only "$HOME/..." and absolute paths count; "Documents" or "$HOME" without a slash gives
  // nothing.
  if (!below_home && !line.starts_with('/')) return std::nullopt;
  const auto folder = quoted_rest(line);
  if (!folder) return std::nullopt;
  if (!below_home) return fs::path{*folder};
  // From "$HOME//Docs" the rest is "/Docs"; without relative_path() the join would drop the home
  // folder and give "/Docs".
  return folder->empty() ? home : home / fs::path{*folder}.relative_path();
}

}  // namespace

void set_application_folders(std::string_view data_folder, std::string_view user_folder) {
  // Both names are checked before either is stored, so a refusal changes nothing.
  if (!single_component(data_folder) || !single_component(user_folder)) {
    throw std::invalid_argument("application folder names must be single path components");
  }
  application_data_component = data_folder;
  application_user_component = user_folder;
}

fs::path default_file() { return data_directory() / default_file_name; }

fs::path default_user_folder() {
  return documents_directory() /
         (application_user_component.empty() ? default_component : application_user_component.c_str());
}

// Not called by the engine.
fs::path windows_data_directory(const fs::path& base) {
  if (!application_data_component.empty()) return base / application_data_component;
  return base / maker_folder / default_component;
}

fs::path freedesktop_data_directory(const fs::path& base) {
  return base / (application_data_component.empty() ? default_component : application_data_component.c_str());
}

// Not called by the engine.
fs::path apple_data_directory(const fs::path& base) {
  if (!application_data_component.empty()) return base / application_data_component;
  const fs::path current = base / application_identifier;
  const fs::path earlier = base / earlier_apple_component;
  std::error_code error;
  // When the look itself fails, the present name is used and nothing is renamed.
  if (fs::exists(current, error) || error) return current;
  if (!fs::is_directory(earlier, error)) return current;
  fs::rename(earlier, current, error);
  std::error_code unreadable;
  // The rename may fail because another process did it first; then the new folder exists and is
  // the right answer. A separate error variable keeps the rename's reason for the message.
  if (!error || fs::exists(current, unreadable)) return current;
  std::fprintf(stderr, "cannot rename %s to %s: %s; using it under its earlier name\n", earlier.string().c_str(),
               current.string().c_str(), error.message().c_str());
  return earlier;
}

std::optional<fs::path> xdg_documents_directory(std::string_view text, const fs::path& home) {
  std::optional<fs::path> found;
  while (!text.empty()) {
    std::string_view line = text.substr(0, text.find('\n'));
    // Takes the line with its newline; the last line may have none, and min() then stops at the
    // end of the text.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    // A later valid line replaces an earlier one, while a malformed line leaves the earlier result
    // standing.
    if (auto folder = documents_line(line, home)) found = std::move(folder);
  }
  return found;
}

}  // namespace zq::platform::preferences
