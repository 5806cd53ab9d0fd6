// Categories: named sets of unit types, such as all that fly.
#pragma once

#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/numbers.h"

namespace zq::data::defs {

constexpr std::size_t max_category_types = 65'536;

// One bit for each unit type. What lies beyond the mask is never in the set.
struct CategoryMask {
  std::span<u32> words;
};
bool category_mask_contains(const CategoryMask& mask, u32 type);
void category_mask_set(const CategoryMask& mask, u32 type);

// Room for the widest mask, kept by the caller.
struct CategoryMaskStorage {
  u32 words[max_category_types / 32];
};
CategoryMask category_mask_over(CategoryMaskStorage& storage, u32 types);  // an empty set

struct CategoryRegistry {
  struct Category {
    std::string name;
    std::vector<u32> bits;
    CategoryMask mask;  // over `bits`
    u32 place = 0;      // counted from 1
  };
  std::deque<Category> categories;                     // stay where they are
  std::unordered_map<std::string, Category*> by_name;  // in lower case
  u32 words = 0;                                       // of each mask

  CategoryRegistry() = default;
  CategoryRegistry(CategoryRegistry&&) = default;
  CategoryRegistry& operator=(CategoryRegistry&&) = default;
};

// Once, while the registry is empty: 1 to 65,536 types.
bool category_registry_set_mask_types(CategoryRegistry& registry, u32 types);
// Null only when the registry holds as many categories as it can.
const CategoryMask* category_registry_find_or_add(CategoryRegistry& registry, std::string_view name);
const CategoryMask* category_registry_find(const CategoryRegistry& registry, std::string_view name);
// Categories by number: place + 1, 0 for none.
u32 category_registry_place(CategoryRegistry& registry, std::string_view name);  // adds a new one
const CategoryMask* category_registry_at(const CategoryRegistry& registry, u32 place);

}  // namespace zq::data::defs
