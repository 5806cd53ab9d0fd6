// Interface language: which language the program speaks, and what it makes of the game's own texts.
#pragma once

#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/definitions/locale.h"
#include "data/definitions/units.h"
#include "data/languages.h"

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;

struct LanguageState {
  const data::languages::Language* system = nullptr;
  std::string choice = "system";  // of the player: that, or the tag of a language
  const data::languages::Language* shown = nullptr;

  data::languages::InterfaceText catalogue;  // the program's own texts
  data::languages::InterfaceText messages;   // those of them that it says where the game's own may come first
  std::vector<std::string> unit_words;       // languages whose unit texts are collected
  data::languages::UnitTexts unit_texts;
  data::defs::UnitTextSink unit_text_sink;

  // The game's translations: the first table that knows a text wins.
  std::vector<std::string> data_words{"English"};
  std::optional<std::string> loaded_word;
  std::vector<data::defs::LocaleTable> tables;
  std::set<std::string> program_words;  // of the messages, as the game's texts are written; whoever asked may keep them

  LanguageState() = default;
  LanguageState(const LanguageState&) = delete;
  LanguageState& operator=(const LanguageState&) = delete;
  ~LanguageState();  // takes back what it has lent to others
};

// The files beside the program: all of them, or those with these names.
void read_interface_catalogue(data::languages::InterfaceText& catalogue, std::span<const std::string_view> only = {});

void start_language(Runtime&);
void set_language_choice(Runtime&, std::string_view choice);
const data::languages::Language& shown_language(const Runtime&);
std::string data_word_for(const Runtime&, std::string_view choice);
const char* game_language(LanguageState*);  // as the game's files name it; null for none
void load_translations(LanguageState&, AssetStore&,
                       const char* word);                        // that language's alone, until the choice changes
const char* game_translation(const Runtime&, const char* text);  // null when there is none

}  // namespace zq::app
