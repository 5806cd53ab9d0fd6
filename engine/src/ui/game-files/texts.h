// Texts of the game-files screen: translated sentences, sizes, times and lists.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ui/game-files/screen-model.h"

namespace zq::ui::game_files {

std::string tr(std::string_view text);  // in the interface's language

// Translates a sentence and fills its places: "{size} free" with {"size", "2 GB"}. Values are taken as they are.
using Values = std::initializer_list<std::pair<std::string_view, std::string>>;
std::string fill(std::string_view sentence, Values values);

std::string join_and(const std::vector<std::string>& list);  // "a, b and c"
std::string join_or(const std::vector<std::string>& list);

std::string size_text(u64 bytes, bool precise = false);
std::string time_left_text(std::optional<u32> seconds);
std::string platform_word(const Model& model, PlatformWord word);

std::string demo_size();                           // of the data in its installer
std::string space_warning(const Model& model);     // for files that don't fit
std::string nested_name(std::string_view folder);  // "Games › Brunmark"

// What an installation holds, in a sentence. `demo`: it is played from the data of the demo.
std::string ready_text(const PartsPresent& present, bool demo);
std::string summary_text(const PartsPresent& present, u32 mods, bool demo);  // the same for a row: "3.1c · music"

}  // namespace zq::ui::game_files
