/*
 * Turns a keyboard profile into text entries, one for each command plus a format mark, and back
 * again. Reading throws at the first entry it can't accept, and load_profile turns that into a
 * message for the caller. Saving validates before it touches the file.
 */
#include "ui/controls/keyboard-file.h"

#include <charconv>
#include <stdexcept>

#include "platform/storage/preferences.h"

namespace kry::controls {
namespace {

namespace preferences = zq::platform::preferences;

std::string entry_of(const Command& command) { return "binding." + std::string{command.id}; }

[[noreturn]] void refuse(const std::string& what) {
  throw std::runtime_error("Saved controls " + what + ". Built-in bindings are active.");
}

Profile profile_of(const preferences::Map& entries) {
  if (entries.empty()) return defaults();
  const auto format = entries.find("format");
  if (format == entries.end() || format->second != "1") refuse("use an unsupported format");
  Profile profile;
  for (const Command& command : commands()) {
    const auto entry = entries.find(entry_of(command));
    if (entry == entries.end()) refuse("are incomplete");
    const char* const end = entry->second.data() + entry->second.size();
    int key = 0;
    // The error code of from_chars needs no look: for empty text or a number too large for int,
    // key stays 0 and fails the range check. Text such as "30x" stops short of the end and is
    // refused too.
    if (std::from_chars(entry->second.data(), end, key).ptr != end || key < 1 || key > 511) {
      refuse("contain an unsupported key");
    }
    profile.keys.push_back(static_cast<SDL_Scancode>(key));
  }
  // Catches what the range check lets through: a key that no command owns, or one used twice.
  if (const auto fault = validate(profile)) throw std::runtime_error(*fault);
  return profile;
}

}  // namespace

bool load_profile(const std::filesystem::path& path, Profile& profile, std::string& error) {
  profile = defaults();
  error.clear();
  try {
    profile = profile_of(preferences::load(path));
    return true;
  } catch (const std::exception& failure) {
    error = failure.what();
    return false;
  }
}

bool save_profile(const std::filesystem::path& path, const Profile& profile, std::string& error) {
  error = validate(profile).value_or("");
  if (!error.empty()) return false;
  preferences::Map entries{{"format", "1"}};
  for (std::size_t i = 0; i < profile.keys.size(); ++i)
    entries[entry_of(commands()[i])] = std::to_string(profile.keys[i]);
  try {
    preferences::save(path, entries);
    return true;
  } catch (const std::exception& failure) {
    error = failure.what();
    return false;
  }
}

}  // namespace kry::controls
