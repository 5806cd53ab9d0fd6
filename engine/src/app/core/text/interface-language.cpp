/*
 * Chooses the language of the interface and of the game's data, and answers requests for
 * translated text. `start_language` fills the program's `LanguageState`, registers hooks that
 * point into it, reads the catalogues and applies the first choice; `set_language_choice` applies
 * later ones. Applying works out the shown language and the data words, loads the translation
 * tables for those words, then publishes the result to `data::languages`. The destructor takes all
 * of this back.
 */
#include "app/core/text/interface-language.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "data/asset-files.h"
#include "data/data-layout.h"
#include "platform/locale.h"
#include "present/text/game-text.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace languages = data::languages;

// `word` is an index into `unit_words`; one past its end is ignored.
void keep_unit_text(void* context, const char* unit, std::size_t word, const char* name, const char* description) {
  LanguageState& state = *static_cast<LanguageState*>(context);
  if (word < state.unit_words.size()) state.unit_texts.add(unit, state.unit_words[word], name, description);
}

// As the game's texts are written.
const char* program_words(LanguageState& state, std::string_view text) {
  const std::string* const words = state.messages.find(text, state.shown->tag);
  if (!words) return nullptr;
  // The pointer leads into the stored set, so the encoded text outlives this call.
  return state.program_words.insert(present::encode_game_text(*words, present::game_text_settings().utf8))
      .first->c_str();
}

// The tables are asked in the order of their data words and the first hit wins; the program's own
// messages come last. `locale_translate` hands back the very pointer it was given when it has
// nothing, so pointers are compared here, not letters.
const char* translate(void* context, const char* text) {
  LanguageState& state = *static_cast<LanguageState*>(context);
  if (!text) return nullptr;
  for (const data::defs::LocaleTable& table : state.tables)
    if (const char* translated = data::defs::locale_translate(table, text); translated != text) return translated;
  return program_words(state, text);
}

// Whoever asks may keep the word, so it is one of those that stay when another language is chosen.
const char* data_word(void* context) {
  const LanguageState& state = *static_cast<const LanguageState*>(context);
  // The search is for the equal string inside `unit_words`, since `data_words` is replaced with
  // each choice. A word that isn't in that list yields null.
  const auto word = std::ranges::find(state.unit_words, state.data_words.front());
  return word == state.unit_words.end() ? nullptr : word->c_str();
}

std::vector<fs::path> catalogue_files() {
  const char* base = SDL_GetBasePath();
  std::vector<fs::path> files;
  std::error_code error;
  // A folder that can't be opened sets `error`, and the list stays empty.
  for (fs::directory_iterator entry{path_from_utf8(base ? base : "") / "languages", error}, end;
       base && !error && entry != end; entry.increment(error)) {
    if (entry->is_regular_file(error) && base::same_letters(path_to_utf8(entry->path().extension()), ".tdf"))
      files.push_back(entry->path());
  }
  // A directory is listed in no fixed order; sorting makes the catalogues load in the same order
  // on each run.
  std::sort(files.begin(), files.end());
  return files;
}

// The languages of the choice, unless the old command line named one.
struct Wanted {
  const languages::Language* shown;
  std::vector<std::string> data_words;
};
// A word from the command line goes before the choice. If it names a known language, that one is
// used; if not, the interface is English and the word itself is the only data word. Without a word
// the choice decides, with the system's language at hand, or English before that is known.
Wanted wanted_languages(const Runtime& runtime, std::string_view choice) {
  const char* word = command_line::launch_language(runtime.options.switches);
  const languages::Language* named = word ? languages::find_by_game_name(word) : nullptr;
  if (word && !named) return {&languages::english(), {word}};
  const LanguageState* state = runtime.language.get();
  const languages::Language& system = state && state->system ? *state->system : languages::english();
  const languages::Language& language = named ? *named : languages::chosen_language(choice, system);
  return {&language, languages::data_words(language)};
}

void load_tables(AssetStore& assets, LanguageState& state, const std::vector<std::string>& words) {
  // Only the first word is compared, so the tables stay when it is the same, even if the words
  // after it differ.
  if (state.loaded_word == words.front()) return;
  state.loaded_word = words.front();
  const data::defs::Files files = data::defs::asset_files(assets);
  const std::string path = data::defs::directory_name(data::defs::DataDirectory::gamedata) + "\\translate.tdf";
  state.tables.clear();
  for (const std::string& word : words) {
    // An empty word is passed over before `emplace_back` runs, so it leaves no table behind.
    if (word.empty() || data::defs::load_locale_table(files, state.tables.emplace_back(), path.c_str(), word.c_str()))
      continue;
    // A missing file is no fault and isn't told; only one that exists and fails to load is.
    if (files.exists && files.exists(files.context, path.c_str()))
      std::fprintf(stderr, "zaqmire: %s did not load in full; the texts it misses stay as they are\n", path.c_str());
  }
}

// The record must exist by now. The shown language and data words are stored first, because the
// calls below get references and pointers into the state.
void apply_language(Runtime& runtime) {
  LanguageState& state = *runtime.language.get();
  Wanted wanted = wanted_languages(runtime, state.choice);
  state.shown = wanted.shown;
  state.data_words = std::move(wanted.data_words);
  load_tables(runtime.assets, state, state.data_words);
  languages::set_unit_texts(&state.unit_texts, state.data_words);
  languages::set_interface_language(&state.catalogue, *state.shown);
}

// Gathers the data words of the known languages, plus a command line word that names none of them.
// `data_word` gives out pointers into this list and the sink numbers its words by it, so it must
// not change after the start.
void collect_unit_words(const Runtime& runtime, LanguageState& state) {
  for (const languages::Language& language : languages::known_languages())
    if (!language.data_word.empty()) state.unit_words.emplace_back(language.data_word);
  const char* word = command_line::launch_language(runtime.options.switches);
  if (word && !languages::find_by_game_name(word)) state.unit_words.emplace_back(word);
  state.unit_text_sink = {&state, state.unit_words, keep_unit_text};
}

}  // namespace

// An empty `only` reads every catalogue; otherwise just the files with exactly those names are
// read, and their failures aren't told here.
void read_interface_catalogue(languages::InterfaceText& catalogue, std::span<const std::string_view> only) {
  for (const fs::path& path : catalogue_files()) {
    if (!only.empty() && std::ranges::find(only, path_to_utf8(path.filename())) == only.end()) continue;
    std::ifstream file{path, std::ios::binary};
    std::ostringstream text;
    text << file.rdbuf();
    std::string error;
    if ((file && catalogue.add(text.str(), error)) || !only.empty()) continue;  // with all others it was told
    if (!error.empty()) error.insert(0, ": ");
    std::fprintf(stderr, "zaqmire: the interface catalogue %s was not read%s\n", path_to_utf8(path).c_str(),
                 error.c_str());
  }
}

// The hooks and texts set at the start point into this object, so they are withdrawn before its
// members go.
LanguageState::~LanguageState() {
  languages::set_unit_texts(nullptr, {});
  languages::set_unit_text_sink(nullptr);
  languages::set_translation_hooks({});
  languages::set_interface_language(nullptr, languages::english());
}

// The system's language must be known before `apply_language`, which falls back on it. The full
// catalogue is read before the named files, whose failures it has then already told.
void start_language(Runtime& runtime) {
  LanguageState& state = runtime.language.make();
  state.system = &languages::preferred_language(platform::locale::preferred_locales());
  collect_unit_words(runtime, state);
  languages::set_unit_text_sink(&state.unit_text_sink);
  languages::set_translation_hooks({&state, translate, data_word});
  read_interface_catalogue(state.catalogue);
  static constexpr std::string_view messages[] = {"messages.tdf", "orders.tdf"};
  read_interface_catalogue(state.messages, messages);
  apply_language(runtime);
}

// Needs `start_language` to have run. A repeated choice does no work.
void set_language_choice(Runtime& runtime, std::string_view choice) {
  LanguageState& state = *runtime.language.get();
  if (state.choice == choice) return;
  state.choice = choice;
  apply_language(runtime);
}

const languages::Language& shown_language(const Runtime& runtime) {
  const LanguageState* state = runtime.language.get();
  return state && state->shown ? *state->shown : languages::english();
}

// Works out the word for a choice without applying it.
std::string data_word_for(const Runtime& runtime, std::string_view choice) {
  return wanted_languages(runtime, choice).data_words.front();
}

const char* game_language(LanguageState* state) { return state ? data_word(state) : nullptr; }

// The current first data word brings the whole list with it, so the words after it still serve as
// fallbacks. Any other word is loaded alone, and null counts as an empty word.
void load_translations(LanguageState& state, AssetStore& assets, const char* word) {
  const std::string wanted = word ? word : "";
  load_tables(assets, state, wanted == state.data_words.front() ? state.data_words : std::vector{wanted});
}

// Null before the language has started, and also when neither the tables nor the messages know the
// text.
const char* game_translation(const Runtime& runtime, const char* text) {
  return runtime.language ? translate(runtime.language.get(), text) : nullptr;
}

}  // namespace zq::app
