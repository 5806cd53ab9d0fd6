/*
 * Finds and sets the value of a registry entry in a profile's tree. Both functions walk the same
 * path: a hack lies under "hacks" with its whole name as the key, any other entry one map deeper
 * for each full stop. At a gap the search gives nullptr, while placing adds the maps that are
 * wanting.
 */
#include "data/mods/mod-sections.h"

#include <algorithm>

namespace zq::data::mod_profile {

const Value* find_entry_value(const Value& root, const registry::Entry& entry) {
  if (entry.kind == registry::EntryKind::hack) {
    const Value* hacks = find_member(root, "hacks");
    return hacks ? find_member(*hacks, entry.name) : nullptr;
  }
  const Value* value = &root;
  for (std::string_view rest = entry.name; value && !rest.empty();) {
    const std::size_t end = std::min(rest.find('.'), rest.size());
    value = find_member(*value, rest.substr(0, end));
    // The last part has no full stop after it, so end + 1 would pass the end; the limit leaves
    // rest empty and ends the loop.
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return value;
}

Value& place_entry_value(Value& root, const registry::Entry& entry, Value value) {
  const auto inside = [](Value& map, std::string_view name) -> Value& {
    const Value* known = find_member(map, name);
    // The cast is allowed because map itself isn't const.
    return known ? const_cast<Value&>(*known) : add_member(map, name, make_map());
  };
  if (entry.kind == registry::EntryKind::hack) {
    return add_member(inside(root, "hacks"), entry.name, std::move(value));
  }
  Value* map = &root;
  std::string_view rest = entry.name;
  for (std::size_t end = rest.find('.'); end != rest.npos; end = rest.find('.')) {
    map = &inside(*map, rest.substr(0, end));
    rest.remove_prefix(end + 1);
  }
  return add_member(*map, rest, std::move(value));
}

}  // namespace zq::data::mod_profile
