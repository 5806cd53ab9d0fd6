// The preferences file, and the front end's way to its values.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/numbers.h"
#include "platform/storage/preferences.h"

namespace zq::app {

class Runtime;
struct Options;

constexpr std::string_view general_preferences = "Brunmark";  // the section of nearly all values

struct PreferenceStore {
  std::filesystem::path file;
  platform::preferences::Map values;
  platform::preferences::Map known;            // as this run last read or wrote them
  bool changed = false, failure_told = false;  // since it was written
};

// Once, before anything reads a value. Takes over the settings of an earlier release when there is no file yet.
void load_preference_file(Runtime&);
void remember_chosen_game(PreferenceStore&, const Options&);  // its folder, for later starts
void write_preference_file(PreferenceStore*);                 // if something has changed; throws when it cannot
void flush_preferences(Runtime&);  // the same, but a failure is told, once, and the game goes on

std::string preference_key(const Options&, std::string_view section, std::string_view name);  // as the file has it

// Nothing when there is no such value, or none of that kind.
std::optional<u32> read_preference_number(const Runtime&, std::string_view section, std::string_view name);
std::optional<std::string> read_preference_text(const Runtime&, std::string_view section, std::string_view name);
void write_preference_number(Runtime&, std::string_view section, std::string_view name, u32 value);
void write_preference_text(Runtime&, std::string_view section, std::string_view name, std::string_view text);

}  // namespace zq::app
