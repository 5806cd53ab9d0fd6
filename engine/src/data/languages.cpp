/*
 * Holds one record for the whole program of the language, texts and hooks in use, and answers
 * look-ups from it. The set functions fill the record; the display functions read it and give back
 * the caller's own text where no translation is found. Interface texts are looked up by language
 * tag, unit texts by data word. Text tables and the sink are kept as pointers, so their owners
 * must keep them alive until others are set, while the data words and the hooks struct are copied
 * in.
 */
#include "data/languages.h"

#include <algorithm>

#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "data/text-keys.h"

namespace zq::data::languages {
namespace {

namespace tdf = formats::tdf;

// English has to stay in the first place: english() and the initial interface language both take
// it from there.
constexpr Language languages[] = {
    {"en", "English", "English", "English", "English"},  {"de", "Deutsch", "German", "German", "German"},
    {"es", "Español", "Spanish", "Spanish", "Spanish"},  {"fr", "Français", "French", "French", "French"},
    {"it", "Italiano", "Italian", "Italian", "Italian"},
};

// What the program has installed. It changes only while no one else reads.
struct Installed {
  const InterfaceText* interface_texts = nullptr;
  // Never null, as it starts at English and is set from a reference; interface_text relies on this
  // and doesn't test it.
  const Language* interface_language = &languages[0];
  const UnitTexts* unit_texts = nullptr;
  // Best first. With no words, names_of finds nothing and units show the names of their own
  // definitions.
  std::vector<std::string> unit_words;
  const defs::UnitTextSink* unit_sink = nullptr;
  TranslationHooks hooks;
};
// Built at the first call, so it is ready even for code that runs before main. The language guards
// that first construction between threads, but not later writes.
Installed& installed() {
  static Installed state;
  return state;
}

// Brings spellings of a tag to one form: "de_AT" becomes "de-at".
std::string normalised_tag(std::string_view tag) {
  std::string result = base::lower(tag);
  std::replace(result.begin(), result.end(), '_', '-');
  return result;
}

// The line break keeps the two parts apart, so that "ab" with "c" and "a" with "bc" give different
// keys. Unit "ABC" with word "German" gives "german", a line break and "abc".
std::string unit_key(std::string_view unit, std::string_view word) {
  return base::lower(word) + "\n" + base::lower(unit);
}

// An entry whose wanted field is empty is passed over for the next word. So a unit can have its
// name from one word and its description from another.
const UnitTexts::Names* names_of(std::string_view unit, std::string UnitTexts::Names::*wanted) {
  const Installed& state = installed();
  for (const std::string& word : state.unit_words) {
    const UnitTexts::Names* names = state.unit_texts ? state.unit_texts->find(unit, word) : nullptr;
    if (names && !(names->*wanted).empty()) return names;
  }
  return nullptr;
}

}  // namespace

std::span<const Language> known_languages() { return languages; }
const Language& english() { return languages[0]; }
bool drawable(const Language& language) { return language.drawable; }

// Compares the whole tag, so "de" is found but "de-AT" is not; preferred_language cuts off the
// region first.
const Language* find_by_tag(std::string_view tag) {
  const auto* found = std::find_if(std::begin(languages), std::end(languages),
                                   [&](const Language& language) { return base::same_letters(language.tag, tag); });
  return found == std::end(languages) ? nullptr : found;
}

const Language* find_by_game_name(std::string_view word) {
  const auto* found = std::find_if(std::begin(languages), std::end(languages), [&](const Language& language) {
    return base::same_letters(language.game_name, word) || base::same_letters(language.native_name, word);
  });
  return found == std::end(languages) ? nullptr : found;
}

const Language& preferred_language(std::span<const std::string> locales) {
  for (const std::string& locale : locales) {
    // Keeps what stands before the first separator: "de_AT.UTF-8" gives "de". Without a separator
    // the position is npos and substr takes the whole string.
    const Language* language = find_by_tag(std::string_view(locale).substr(0, locale.find_first_of("-_.@")));
    if (language) return *language;
  }
  return english();
}

// An unknown tag and a language that can't be drawn both lead to `otherwise`. It is returned by
// reference, so it must outlive the use of the result.
const Language& chosen_language(std::string_view choice, const Language& otherwise) {
  const Language* language = find_by_tag(choice);
  return language && drawable(*language) ? *language : otherwise;
}

std::vector<std::string> data_words(const Language& language, std::string_view custom_word) {
  // A custom word stands alone: the language's own word is not added behind it.
  if (!custom_word.empty()) return {std::string(custom_word)};
  std::vector<std::string> words;
  for (const Language& fallback : language.fallbacks()) {
    const bool foreign_english = &fallback == &english() && &language != &english();
    if (!fallback.data_word.empty() && !foreign_english) words.emplace_back(fallback.data_word);
  }
  return words;
}

// --- The interface ---

bool InterfaceText::add(std::string_view file, std::string& error) {
  // Tested before parsing, so that an oversized file costs no work. A file of exactly 4,194,304
  // bytes is still taken.
  if (file.size() > max_file_bytes) {
    error = "the catalogue file is larger than " + std::to_string(max_file_bytes) + " bytes";
    return false;
  }
  tdf::OwnedDocument document;
  tdf::ParseError fault;
  // Nothing has been added yet, so a file with a fault leaves the catalogue as it was.
  if (!document.parse(file, &fault)) {
    error = tdf::describe(fault);
    return false;
  }
  for (u32 i = 0; i < document.root.child_count; ++i) {
    const tdf::Block* text = document.root.children[i];
    auto& translations = texts_[text->name];
    for (u32 j = 0; j < text->property_count; ++j) {
      const std::string_view value = tdf::find_text(text, text->properties[j].key);
      // Empty values are left out, so that find reports them as missing and the caller's text is
      // shown instead of a blank. emplace keeps the first entry: after "de_AT", a "de-at" for the
      // same text changes nothing.
      if (!value.empty()) translations.emplace(normalised_tag(text->properties[j].key), value);
    }
  }
  return true;
}

const std::string* InterfaceText::find(std::string_view text, std::string_view tag) const {
  // "Quit  " is looked up as its first 3 + 1 = 4 characters. For a text of blanks alone, npos + 1
  // wraps to 0 and the key is empty.
  const auto translations =
      texts_.find(text.substr(0, text.find_last_not_of(' ') + 1));  // names have no blanks at their ends
  if (translations == texts_.end()) return nullptr;
  // The tag is compared as it stands, while add stored it normalised, so callers must pass lower
  // case with hyphens, as the tags in the table above are.
  const auto found = translations->second.find(tag);
  return found == translations->second.end() ? nullptr : &found->second;
}

void set_interface_language(const InterfaceText* texts, const Language& language) {
  installed().interface_texts = texts;
  installed().interface_language = &language;
}

// The result points into the catalogue or at the caller's own text, so `text` must live as long as
// the result is used.
std::string_view interface_text(std::string_view text) {
  const Installed& state = installed();
  if (!state.interface_texts) return text;
  for (const Language& language : state.interface_language->fallbacks()) {
    if (const std::string* found = state.interface_texts->find(text, language.tag)) return *found;
  }
  return text;
}

// --- Units ---

void UnitTexts::add(std::string_view unit, std::string_view data_word, std::string_view name,
                    std::string_view description) {
  // Replaces an earlier entry whole, even with an empty name or description, unlike
  // InterfaceText::add, where the first stays.
  names_[unit_key(unit, data_word)] = {std::string(name), std::string(description)};
}

const UnitTexts::Names* UnitTexts::find(std::string_view unit, std::string_view data_word) const {
  const auto found = names_.find(unit_key(unit, data_word));
  return found == names_.end() ? nullptr : &found->second;
}

void set_unit_texts(const UnitTexts* texts, std::vector<std::string> data_words) {
  installed().unit_texts = texts;
  installed().unit_words = std::move(data_words);
}

void set_unit_text_sink(const defs::UnitTextSink* sink) { installed().unit_sink = sink; }
const defs::UnitTextSink* unit_text_sink() { return installed().unit_sink; }

// The result points into the installed texts or is `otherwise` itself; neither is copied.
std::string_view unit_display_name(std::string_view unit, std::string_view otherwise) {
  const UnitTexts::Names* names = names_of(unit, &UnitTexts::Names::name);
  return names ? std::string_view(names->name) : otherwise;
}

std::string_view unit_display_name(const UnitDef& unit) {
  return unit_display_name(defs::text_of(unit.unit_name), defs::text_of(unit.name));
}

std::string_view unit_display_description(const UnitDef& unit) {
  // Looked up apart from the name, so a unit may show a translated name beside its original
  // description.
  const UnitTexts::Names* names = names_of(defs::text_of(unit.unit_name), &UnitTexts::Names::description);
  return names ? std::string_view(names->description) : defs::text_of(unit.description);
}

// --- The game's own texts ---

void set_translation_hooks(const TranslationHooks& hooks) { installed().hooks = hooks; }
// Not called by the engine.
const TranslationHooks& translation_hooks() { return installed().hooks; }

const char* installed_translation(void*, const char* text) {
  const TranslationHooks& hooks = installed().hooks;
  // Null means no translation, whether the text is null, no hook is set or the hook knows none.
  return text && hooks.translate ? hooks.translate(hooks.context, text) : nullptr;
}

// Returns a copy, so the result doesn't depend on how long the hook keeps its text.
std::string translated(const std::string& text) {
  const char* known = installed_translation(nullptr, text.c_str());
  return known ? known : text;
}

const char* installed_word() {
  const TranslationHooks& hooks = installed().hooks;
  const char* word = hooks.data_word ? hooks.data_word(hooks.context) : nullptr;
  // Never null, because language_folder_path makes a string_view of it, which a null pointer
  // doesn't allow.
  return word ? word : "";
}

std::optional<std::string> language_folder_path(std::string_view name) {
  const std::string_view word = installed_word();
  // The last slash of either kind counts, so the word goes to the innermost folder:
  // "anims/guis/x.gaf" is cut at 10 and becomes "anims/guis-German/x.gaf". A slash at 0 has no
  // folder name before it to extend.
  const std::size_t slash = name.find_last_of("/\\");
  if (word.empty() || slash == name.npos || slash == 0) return std::nullopt;
  return std::string(name.substr(0, slash)).append("-").append(word).append(name.substr(slash));
}

}  // namespace zq::data::languages
