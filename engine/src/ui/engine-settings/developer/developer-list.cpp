/*
 * Groups the standard hacks by area for the developer page and supplies their state from the
 * profile. Hacks are named by their index in standard_hacks throughout, so the sorted groups and
 * the states can be used together.
 */
#include "ui/engine-settings/developer/developer-list.h"

#include <algorithm>

#include "base/ascii.h"

namespace zq::ui::engine_settings {
namespace {

using data::mod_profile::HackState;
using data::mod_profile::standard_hacks;

std::vector<HackArea> gathered_areas() {
  std::vector<HackArea> areas;
  const auto hacks = standard_hacks();
  for (std::size_t i = 0; i < hacks.size(); ++i) {
    const std::string_view key = hacks[i]->area_key;
    auto area = std::find_if(areas.begin(), areas.end(), [key](const HackArea& known) { return known.key == key; });
    // An area comes into being with its first hack, so none is ever empty.
    if (area == areas.end()) area = areas.insert(areas.end(), {key, data::mod_profile::registry::area_title(key), {}});
    area->hacks.push_back(i);
  }
  std::stable_sort(areas.begin(), areas.end(),
                   [](const HackArea& a, const HackArea& b) { return title_before(a.title, b.title); });
  for (HackArea& area : areas) {
    std::stable_sort(area.hacks.begin(), area.hacks.end(),
                     [&hacks](std::size_t a, std::size_t b) { return title_before(hacks[a]->title, hacks[b]->title); });
  }
  return areas;
}

}  // namespace

std::span<const HackArea> developer_areas() {
  // Built on the first call and then kept, so spans of it stay valid.
  static const std::vector<HackArea> areas = gathered_areas();
  return areas;
}

bool title_before(std::string_view a, std::string_view b) {
  const auto [x, y] = std::mismatch(a.begin(), a.end(), b.begin(), b.end(),
                                    [](char p, char q) { return base::lower(p) == base::lower(q); });
  // Compared as unsigned bytes, so that those above 0x7F come after ASCII even where char is
  // signed.
  if (x != a.end() && y != b.end()) return static_cast<u8>(base::lower(*x)) < static_cast<u8>(base::lower(*y));
  // "Ab" comes before "abc" for being shorter, and "AB" before "ab" by its bytes.
  return a.size() != b.size() ? a.size() < b.size() : a < b;
}

const HackState& profile_state(const DeveloperList& list, std::size_t hack) {
  static const std::vector<HackState> base = data::mod_profile::base_hack_states();
  // Falls back to the base state while the list holds no profile state for this hack. The index
  // must be that of a standard hack.
  return hack < list.profile_states.size() ? list.profile_states[hack] : base[hack];
}

}  // namespace zq::ui::engine_settings
