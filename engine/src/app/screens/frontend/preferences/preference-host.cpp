/*
 * Holds the preferences in memory as texts by key and writes them back to one file. Loading fills
 * the store; after that reads and writes touch only the map, and a write that alters something
 * sets the changed flag. A flush saves only while that flag is set, and merges with the file on
 * disk by comparing the values with the snapshot in known. Loading has to come first, because it
 * sets the path that every save uses.
 */
#include "app/screens/frontend/preferences/preference-host.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <stdexcept>
#include <utility>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/files/game-folder/game-directory.h"
#include "app/files/game-folder/mods/mod-settings.h"
#include "app/screens/settings/settings-state.h"
#include "base/ascii.h"
#include "data/mods/mod-profile.h"
#include "platform/storage/files.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using platform::preferences::Map;

constexpr char earlier_file[] = "zaqmire.ini";
// Checked twice in load_earlier(): against the size on disk before opening, and against the bytes
// really read.
constexpr std::size_t most_earlier_bytes = 1'048'576;

// Each mod that names a place of its own has its own values.
std::string key_prefix(const Options& options) {
  const auto* profile = options.mod_profile.get();
  return profile ? registry_key_prefix(*profile) : "";
}

// An exact key wins. Only with a mod profile does a slower search by base::same_letters follow,
// which takes the first match in the map's order. write() knows exact keys only, so it adds an
// entry of its own beside one spelled differently, and that entry is found first from then on.
Map::const_iterator find(const Runtime& runtime, const Map& values, const std::string& key) {
  const auto exact = values.find(key);
  if (exact != values.end() || !runtime.options.mod_profile) return exact;
  return std::find_if(values.begin(), values.end(),
                      [&](const auto& entry) { return base::same_letters(entry.first, key); });
}

// "key=value", one a line; of equal keys the last counts.
Map parse_earlier(std::string_view text) {
  Map values;
  while (!text.empty()) {
    std::string_view line = text.substr(0, text.find('\n'));
    // The last line may lack its line break: for "a=1" the line has 3 characters, and min(4, 3)
    // keeps the cut within the text.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    const auto equals = line.find('=');
    // Lines without "=" or without a key are skipped. Only the first "=" divides, so "a=b=c" gives
    // the key "a" the value "b=c".
    if (equals == line.npos || equals == 0) continue;
    values[std::string(line.substr(0, equals))] = line.substr(equals + 1);
  }
  return values;
}

Map load_earlier(const fs::path& file) {
  std::error_code error;
  // With an error code this does not throw: a file that is missing or cannot be looked up counts
  // as no earlier settings.
  if (!fs::is_regular_file(file, error)) return {};
  if (fs::file_size(file) > most_earlier_bytes) throw std::runtime_error("legacy preferences exceed size limit");
  std::FILE* stream = platform::open_file(file, "rb");
  if (!stream) throw std::runtime_error("cannot read legacy preferences");
  // One byte more than allowed, so that a file that has grown since the size check shows itself by
  // filling it.
  std::string text(most_earlier_bytes + 1, '\0');
  text.resize(std::fread(text.data(), 1, text.size(), stream));
  // Asked before the stream is closed, and thrown only afterwards, so that a failed read does not
  // leave the file open.
  const bool failed = std::ferror(stream) != 0;
  std::fclose(stream);
  if (failed) throw std::runtime_error("cannot finish reading legacy preferences");
  if (text.size() > most_earlier_bytes) throw std::runtime_error("legacy preferences grew beyond size limit");
  return parse_earlier(text);
}

// What a mod wants to find in the preferences, unless the player has it already.
bool add_seeds(const Runtime& runtime, Map& values) {
  if (!runtime.options.mod_profile) return false;
  const std::size_t before = values.size();
  for (const auto& seed : runtime.options.mod_profile->registry_seeds) {
    const std::string key = preference_key(runtime.options, general_preferences, seed.name);
    // Goes through find(), so a player's value in another spelling also keeps the seed out.
    if (find(runtime, values, key) == values.end()) values[key] = seed.value;
  }
  return values.size() > before;
}

bool holds_password(const Map& values) {
  // The ending matches in every section and under every mod prefix.
  return std::any_of(values.begin(), values.end(),
                     [](const auto& entry) { return entry.first.ends_with("|Password") && !entry.second.empty(); });
}

// Another copy of the game may have written since: of its values only those are replaced that this run has changed.
Map values_to_write(const PreferenceStore& store) {
  if (!fs::exists(store.file)) return store.values;
  Map result;
  try {
    result = platform::preferences::load(store.file);
  } catch (const std::exception&) {  // damaged meanwhile
    return store.values;
  }
  // A key in known but no longer in values was removed by this run, so it goes from the file too.
  // Keys that only another copy wrote are not in known and stay.
  for (const auto& [key, value] : store.known)
    if (!store.values.contains(key)) result.erase(key);
  // Say known has A=1 and B=2, this run set A=5, and the file now holds A=1, B=7 and C=3. A
  // differs from known and is written; B does not, so the result is A=5, B=7, C=3.
  for (const auto& [key, value] : store.values) {
    const auto known = store.known.find(key);
    if (known == store.known.end() || known->second != value) result[key] = value;
  }
  return result;
}

// A password lies only in a file that nobody but its owner can read.
void save(PreferenceStore& store) {
  const Map values = values_to_write(store);
  if (holds_password(values)) {
    // An empty file first, so that there is something to restrict before the password's text is
    // written.
    if (!fs::exists(store.file)) platform::preferences::save(store.file, {});
    std::error_code unsupported;  // by the disk; the password is the player's own all the same
    fs::permissions(store.file, fs::perms::owner_read | fs::perms::owner_write, unsupported);
  }
  platform::preferences::save(store.file, values);
  // Not the merged map: a key that only another copy wrote would then be in known but not in
  // values, and the next save would erase it. A failed save throws before this line, so its
  // differences still count next time.
  store.known = store.values;
}

void write(Runtime& runtime, std::string_view section, std::string_view name, std::string text) {
  PreferenceStore& store = runtime.preferences.make();
  // The added flag matters for empty texts: writing "" to a key that did not exist is still a
  // change.
  const auto [entry, added] = store.values.try_emplace(preference_key(runtime.options, section, name));
  if (!added && entry->second == text) return;
  entry->second = std::move(text);
  store.changed = true;
}

}  // namespace

void load_preference_file(Runtime& runtime) {
  const Options& options = runtime.options;
  PreferenceStore& store = runtime.preferences.make();
  store.file = preference_file(options.preferences_file);
  // The earlier file is considered only when the default path is in use and nothing lies there.
  // Setting known along with values means that nothing just loaded counts as changed.
  if (fs::exists(store.file) || store.file != platform::preferences::default_file()) {
    store.values = store.known = platform::preferences::load(store.file);
  } else if (auto earlier = load_earlier(options.game_dir / earlier_file); !earlier.empty()) {
    store.values = std::move(earlier);
    save(store);
  }
  if (add_seeds(runtime, store.values)) store.changed = true;
}

void remember_chosen_game(PreferenceStore& store, const Options& options) {
  const fs::path& folder = options.remember_game_dir;
  if (folder.empty()) return;
  try {
    remember_game_directory(store.values, folder);
    // Saves at once, whatever the changed flag says. A failure is only printed, so the start goes
    // on.
    save(store);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: the chosen game directory is not remembered: %s\n", error.what());
  }
}

std::string preference_key(const Options& options, std::string_view section, std::string_view name) {
  return key_prefix(options).append(section).append("|").append(name);
}

void write_preference_file(PreferenceStore* store) {
  if (!store || !store->changed) return;
  // When this throws, the changed flag stays set and the next flush tries again.
  save(*store);
  store->changed = store->failure_told = false;
}

void flush_preferences(Runtime& runtime) {
  try {
    write_preference_file(runtime.preferences.get());
  } catch (const std::exception& error) {
    // Other screens save as they are left, and a message would go along into the match. The next time tells. So does
    // the settings dialog, which saves as it closes.
    const RunState& state = runtime.state;
    if (state.screen != Screen::main_menu && state.screen != Screen::match && !state.quit) return;
    if (engine_settings_state(runtime).dialog && !state.quit) return;
    // The exchange returns the old flag and sets it, so repeated failures give one message until a
    // save succeeds and clears it.
    if (!std::exchange(runtime.preferences.make().failure_told, true)) report_failed_save(runtime, error.what());
  }
}

std::optional<std::string> read_preference_text(const Runtime& runtime, std::string_view section,
                                                std::string_view name) {
  const PreferenceStore* store = runtime.preferences.get();
  if (!store) return std::nullopt;
  const auto found = find(runtime, store->values, preference_key(runtime.options, section, name));
  if (found == store->values.end()) return std::nullopt;
  return found->second;
}

std::optional<u32> read_preference_number(const Runtime& runtime, std::string_view section, std::string_view name) {
  const auto text = read_preference_text(runtime, section, name);
  if (!text || text->empty()) return std::nullopt;
  u32 value = 0;
  const auto [end, error] = std::from_chars(text->data(), text->data() + text->size(), value);
  // The whole text must be a decimal number that fits: "12a", "-1", " 5" and "4294967296" all give
  // nothing.
  if (error != std::errc{} || end != text->data() + text->size()) return std::nullopt;
  return value;
}

void write_preference_number(Runtime& runtime, std::string_view section, std::string_view name, u32 value) {
  write(runtime, section, name, std::to_string(value));
}

void write_preference_text(Runtime& runtime, std::string_view section, std::string_view name, std::string_view text) {
  write(runtime, section, name, std::string(text));
}

}  // namespace zq::app
