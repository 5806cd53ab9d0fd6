/*
 * Keeps sets of unit types as bit masks, 32 types to a word, and finds them by name or by a number
 * counted from 1. A name becomes a lower-case key that leads to a category in the registry's
 * deque, and a new name takes the next number. The width of a mask has to be set before the first
 * category is added, since each new category sizes its bits by it.
 */
#include "data/definitions/categories.h"

#include <algorithm>

#include "base/ascii.h"

namespace zq::data::defs {
namespace {

constexpr std::size_t max_registry_words = 16u << 20;  // 64 MiB of masks

}  // namespace

bool category_mask_contains(const CategoryMask& mask, u32 type) {
  return type / 32 < mask.words.size() && mask.words[type / 32] >> (type % 32) & 1;
}

void category_mask_set(const CategoryMask& mask, u32 type) {
  if (type / 32 < mask.words.size()) mask.words[type / 32] |= 1u << (type % 32);
}

CategoryMask category_mask_over(CategoryMaskStorage& storage, u32 types) {
  // The sum is made in 64 bits so that rounding up can't overflow: 33 types give 64 / 32 = 2
  // words. Types beyond the storage get no bit.
  const std::size_t words = std::min<std::size_t>((u64{types} + 31) / 32, std::size(storage.words));
  std::fill_n(storage.words, words, 0);
  return {{storage.words, words}};
}

bool category_registry_set_mask_types(CategoryRegistry& registry, u32 types) {
  // Refused once a category exists, because its bits already have the old width.
  if (!registry.categories.empty() || types < 1 || types > max_category_types) return false;
  registry.words = (types + 31) / 32;
  return true;
}

const CategoryMask* category_registry_find_or_add(CategoryRegistry& registry, std::string_view name) {
  return category_registry_at(registry, category_registry_place(registry, name));
}

u32 category_registry_place(CategoryRegistry& registry, std::string_view name) {
  const std::string key = base::lower(name);
  if (const auto known = registry.by_name.find(key); known != registry.by_name.end()) return known->second->place;
  // Each category is charged its words and one more, so the limit holds even while the width is 0.
  // With 65,536 types a category costs 2,049, which leaves room for 8,188 of them.
  if ((registry.categories.size() + 1) * (registry.words + 1) > max_registry_words) return 0;
  // Growing a deque at its end doesn't move its elements, so the pointers in `by_name` and the
  // masks handed out earlier stay valid.
  auto& category = registry.categories.emplace_back();
  category.name = name;
  category.bits.resize(registry.words);
  category.mask.words = category.bits;
  category.place = static_cast<u32>(registry.categories.size());
  registry.by_name.emplace(key, &category);
  return category.place;
}

const CategoryMask* category_registry_at(const CategoryRegistry& registry, u32 place) {
  return place && place <= registry.categories.size() ? &registry.categories[place - 1].mask : nullptr;
}

const CategoryMask* category_registry_find(const CategoryRegistry& registry, std::string_view name) {
  const auto known = registry.by_name.find(base::lower(name));
  return known == registry.by_name.end() ? nullptr : &known->second->mask;
}

}  // namespace zq::data::defs
