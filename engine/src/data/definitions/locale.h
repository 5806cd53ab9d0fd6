// Locale table: the game's own translations of its English texts into one language.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

namespace zq::data::defs {

struct Files;

struct LocaleTable {
  std::string word;  // the language, as the game's data calls it
  std::unordered_map<std::string, std::string> texts;
};

void locale_table_init(LocaleTable& table);
void locale_table_free(LocaleTable& table);

// Reads the file once for each word. Answers whether the table holds that language now.
bool load_locale_table(const Files& files, LocaleTable& table, const char* path, const char* word);

// The translation, or the very same pointer when there is none.
const char* locale_translate(const LocaleTable& table, const char* text);

}  // namespace zq::data::defs
