/*
 * Reads the sound files of the game's data, in the language's variant where there is one. Names of
 * voices go into a table in which their position serves as their number, while the sounds
 * themselves are only passed on through callbacks. Each load clears both before it reads anything,
 * so a failed one doesn't bring the earlier content back.
 */
#include "data/definitions/sounds.h"

#include "base/ascii.h"
#include "data/data-layout.h"
#include "data/definitions/files.h"
#include "formats/tdf.h"

namespace zq::data::defs {
namespace {

namespace tdf = formats::tdf;

constexpr std::string_view event_keys[] = {
    "select", "underattack", "activate", "deactivate", "ok",     "arrived", "cant",           "unitcomplete",
    "build",  "repair",      "working",  "load",       "unload", "cloak",   "uncloak",        "capture",
    "count5", "count4",      "count3",   "count2",     "count1", "count0",  "canceldestruct",
};
// The position of a key is its number less 1, so the order matters as much as the count.
static_assert(std::size(event_keys) == 23);

constexpr std::size_t longest_sound_name = 32;
constexpr std::size_t longest_category_name = 63;

bool load_gamedata(const Files& files, const char* word, std::string_view name, tdf::OwnedDocument& document) {
  char path[256];
  build_variant_path(files, path, sizeof path, directory_name(DataDirectory::gamedata), name, "TDF", word);
  return load_tdf_file(files, path, document);
}

}  // namespace

// Not called by the engine.
std::span<const std::string_view> sound_event_keys() { return event_keys; }

void sound_category_table_free(SoundCategoryTable& categories) { categories = {}; }

u16 sound_category_index(const SoundCategoryTable& categories, std::string_view name) {
  // The search stops short of 0xFFFF, so a found index can't be taken for the answer that means
  // unknown.
  for (std::size_t i = 0; i < categories.names.size() && i < 0xFFFF; ++i) {
    if (base::same_letters(categories.names[i], name)) return static_cast<u16>(i);
  }
  return 0xFFFF;
}

bool load_all_sounds(const Files& files, const char* word, const SoundCallbacks& sounds,
                     SoundCategoryTable& categories) {
  if (sounds.clear) sounds.clear(sounds.context);
  categories.names.clear();
  tdf::OwnedDocument voices;
  // Without this file the categories stay empty and the load goes on; only the file of sounds
  // decides the result.
  if (load_gamedata(files, word, "sound", voices)) {
    for (u32 i = 0; i < voices.root.child_count; ++i) {
      categories.names.emplace_back(std::string_view(voices.root.children[i]->name).substr(0, longest_category_name));
    }
  }

  tdf::OwnedDocument document;
  if (!load_gamedata(files, word, "allsound", document)) return false;
  // Without an `add` callback the blocks are skipped, and the answer is still true once the file
  // has been read.
  for (u32 i = 0; sounds.add && i < document.root.child_count; ++i) {
    const tdf::Block* block = document.root.children[i];
    // Both strings last for one turn of the loop, so `add` must copy what it wants to keep.
    const std::string name{std::string_view(block->name).substr(0, longest_sound_name)};
    const std::string file{tdf::find_text(block, "sound")};
    if (!file.empty()) sounds.add(sounds.context, name.c_str(), file.c_str());
  }
  return true;
}

}  // namespace zq::data::defs
