// Sound definitions: the game's sounds by name, and the voices that units may have.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::data::defs {

struct Files;

// What units have to say, in the order of their numbers from 1.
std::span<const std::string_view> sound_event_keys();

struct SoundCategoryTable {
  std::vector<std::string> names;  // at most 63 characters each
};
void sound_category_table_free(SoundCategoryTable& categories);
u16 sound_category_index(const SoundCategoryTable& categories, std::string_view name);  // 0xFFFF when unknown

struct SoundCallbacks {
  void* context = nullptr;
  void (*clear)(void* context) = nullptr;
  void (*add)(void* context, const char* name, const char* file) = nullptr;
};

// Calls `clear` once and `add` for each sound, and fills the categories. False when the sounds can't be read.
bool load_all_sounds(const Files& files, const char* word, const SoundCallbacks& sounds,
                     SoundCategoryTable& categories);

}  // namespace zq::data::defs
