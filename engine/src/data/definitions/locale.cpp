/*
 * Loads the translations for one language and looks texts up in them. The word is stored only
 * after the file has been read, so a failed load leaves an empty table and the next call tries
 * again.
 */
#include "data/definitions/locale.h"

#include "base/ascii.h"
#include "data/definitions/files.h"
#include "formats/tdf.h"

namespace zq::data::defs {

namespace tdf = formats::tdf;

// Not called by the engine.
void locale_table_init(LocaleTable& table) { table = {}; }
// Not called by the engine.
void locale_table_free(LocaleTable& table) { table = {}; }

bool load_locale_table(const Files& files, LocaleTable& table, const char* path, const char* word) {
  if (!word || !*word) return false;
  if (base::same_letters(table.word, word)) return true;
  table = {};
  tdf::OwnedDocument document;
  if (!load_tdf_file(files, path, document)) return false;
  for (u32 i = 0; i < document.root.child_count; ++i) {
    const tdf::Block* text = document.root.children[i];
    // A text without this language gets no entry, so looking it up returns the original. Of two
    // sections with the same name, the first one stays.
    if (const char* translation = tdf::find_value(text, word)) table.texts.emplace(text->name, translation);
  }
  table.word = word;
  return true;
}

const char* locale_translate(const LocaleTable& table, const char* text) {
  if (!text) return text;
  const auto known = table.texts.find(text);
  return known == table.texts.end() ? text : known->second.c_str();
}

}  // namespace zq::data::defs
