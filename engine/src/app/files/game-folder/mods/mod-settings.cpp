/*
 * Collects the values that a mod's parameters may follow, from two sources: an INI file in one of
 * the run's folders, and the preferences stored under the mod's registry root. Both end up as
 * pairs of name and text in one Settings, in separate lists, and nothing here decides between
 * them. A missing source just leaves its list empty.
 */
#include "app/files/game-folder/mods/mod-settings.h"

#include <fstream>

#include "app/files/user-folder/user-paths.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using data::mod_profile::Settings;
using data::mod_profile::SettingValue;

constexpr std::uintmax_t longest_settings_file = 1'048'576;

// The carriage return of a Windows line end is cut at the end. A line of nothing but "\r" passes
// the first test, but then no last character is found, npos + 1 is 0, and the result is empty.
std::string_view trimmed(std::string_view text) {
  constexpr std::string_view before = " \t", after = " \t\r";
  const auto first = text.find_first_not_of(before);
  if (first == text.npos) return {};
  text.remove_prefix(first);
  return text.substr(0, text.find_last_not_of(after) + 1);
}

std::optional<std::string> settings_file_text(const fs::path& file) {
  std::error_code error;
  const auto size = fs::file_size(file, error);
  if (error || size > longest_settings_file) return {};
  std::ifstream stream{file, std::ios::binary};
  if (!stream) return {};
  std::string text(size, '\0');
  stream.read(text.data(), static_cast<std::streamsize>(size));
  text.resize(static_cast<std::size_t>(stream.gcount()));
  return text;
}

}  // namespace

// For example, "[Game]" followed by "speed = 5 ; fast" gives "Game/speed" with the value "5". A
// key that occurs twice is listed twice, in the order of the file.
std::vector<SettingValue> read_ini_settings(std::string_view text) {
  std::vector<SettingValue> values;
  std::string section;
  while (!text.empty()) {
    const std::string_view whole = text.substr(0, text.find('\n'));
    // The last line may lack its line feed; then size + 1 would reach past the end.
    text.remove_prefix(std::min(whole.size() + 1, text.size()));
    const std::string_view line = trimmed(whole);
    if (line.empty() || line.front() == ';') continue;
    if (line.front() == '[') {
      // A header without its closing bracket is ignored, and the section before it goes on.
      if (const auto end = line.find(']'); end != line.npos) section = trimmed(line.substr(1, end - 1));
      continue;
    }
    const auto equals = line.find('=');
    if (equals == line.npos || section.empty()) continue;
    const std::string_view key = trimmed(line.substr(0, equals)), value = line.substr(equals + 1);
    if (key.empty()) continue;
    values.push_back({section + "/" + std::string{key}, std::string{trimmed(value.substr(0, value.find(';')))}});
  }
  return values;
}

std::string registry_key_prefix(const data::mod_profile::ModProfile& profile) {
  const std::string& root = profile.identity.registry_root;
  return root == data::mod_profile::Identity{}.registry_root ? "" : "registry:" + root + "\\";
}

Settings mod_settings_from(const data::mod_profile::ModProfile& profile, std::optional<std::string_view> settings_file,
                           const platform::preferences::Map* preferences) {
  Settings settings;
  if (settings_file) settings.file_values = read_ini_settings(*settings_file);
  if (!preferences) return settings;
  const std::string prefix = registry_key_prefix(profile) + "Brunmark|";
  // The map is sorted, so the names with this prefix stand together: start at the first and stop
  // at the first that differs.
  for (auto entry = preferences->lower_bound(prefix); entry != preferences->end(); ++entry) {
    if (!entry->first.starts_with(prefix)) break;
    // A key that is just the prefix names no value.
    if (entry->first.size() > prefix.size()) {
      settings.registry_values.push_back({entry->first.substr(prefix.size()), entry->second});
    }
  }
  return settings;
}

Settings mod_settings_of(const data::mod_profile::ModProfile& profile, const std::vector<fs::path>& folders,
                         const platform::preferences::Map* preferences) {
  std::optional<std::string> text;
  for (const fs::path& folder : folders) {
    if (const auto file = entry_without_case(folder, profile.identity.settings_file)) {
      text = settings_file_text(*file);
      // The first folder that has the file decides, even when the file is too long or can't be
      // read; the folders below it aren't asked then.
      break;
    }
  }
  return mod_settings_from(profile, text, preferences);
}

}  // namespace zq::app
