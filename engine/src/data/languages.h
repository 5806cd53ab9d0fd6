// Languages: those of the interface, its texts, and the names of units in them.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/numbers.h"

namespace zq {
struct UnitDef;
}
namespace zq::data::defs {
struct UnitTextSink;
}

namespace zq::data::languages {

struct Language {
  std::string_view tag;          // two letters
  std::string_view native_name;  // in itself
  std::string_view english_name;
  std::string_view game_name;  // before the keys of unit files
  std::string_view data_word;  // in the game's tables
  bool drawable = true;        // can the interface's fonts write it?
  // Where texts are looked for, best first: the language itself, as none of these has a relative.
  std::span<const Language> fallbacks() const { return {this, 1}; }
};

std::span<const Language> known_languages();  // English first; they live for the whole run
const Language& english();
const Language* find_by_tag(std::string_view tag);
const Language* find_by_game_name(std::string_view word);  // also by its name in itself
bool drawable(const Language& language);
// Of locale tags such as "de-AT", best first; English when none is known.
const Language& preferred_language(std::span<const std::string> locales);
const Language& chosen_language(std::string_view choice, const Language& otherwise);
// Under which words the game's data may hold the language's texts, best first.
std::vector<std::string> data_words(const Language& language, std::string_view custom_word = {});

// --- The interface ---

// The texts that stand in the interface's files, by their English form.
class InterfaceText {
 public:
  static constexpr std::size_t max_file_bytes = 4u << 20;

  // Texts that are there already stay.
  bool add(std::string_view file, std::string& error);
  const std::string* find(std::string_view text, std::string_view tag) const;

 private:
  struct Hash {
    using is_transparent = void;
    std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>{}(text); }
  };
  std::unordered_map<std::string, std::map<std::string, std::string, std::less<>>, Hash, std::equal_to<>> texts_;
};

// `texts` outlives its use; null for none.
void set_interface_language(const InterfaceText* texts, const Language& language);
// The text in the interface's language, or the text itself.
std::string_view interface_text(std::string_view text);

// --- Units ---

class UnitTexts {
 public:
  struct Names {
    std::string name, description;
  };
  void add(std::string_view unit, std::string_view data_word, std::string_view name, std::string_view description);
  const Names* find(std::string_view unit, std::string_view data_word) const;

 private:
  std::map<std::string, Names, std::less<>> names_;  // by word and unit, in lower case
};

void set_unit_texts(const UnitTexts* texts, std::vector<std::string> data_words);
void set_unit_text_sink(const defs::UnitTextSink* sink);
const defs::UnitTextSink* unit_text_sink();  // for those who read unit files
// In the first of the data words that has it, else as the unit's definition has it.
std::string_view unit_display_name(const UnitDef& unit);
std::string_view unit_display_name(std::string_view unit, std::string_view otherwise);
std::string_view unit_display_description(const UnitDef& unit);

// --- The game's own texts, and what the program says among them ---

struct TranslationHooks {
  void* context = nullptr;
  const char* (*translate)(void* context, const char* text) = nullptr;  // null for none
  const char* (*data_word)(void* context) = nullptr;
};
void set_translation_hooks(const TranslationHooks& hooks);  // empty ones take them back
const TranslationHooks& translation_hooks();
// The first argument is not looked at, so that the function fits where a hook is asked for.
const char* installed_translation(void*, const char* text);
std::string translated(const std::string& text);  // itself where there is no translation
const char* installed_word();                     // may be empty
// "bitmaps/logo.pcx" is "bitmaps-German/logo.pcx" in German. None for a name without a folder.
std::optional<std::string> language_folder_path(std::string_view name);

}  // namespace zq::data::languages
