/*
 * Resolves the names a fixture uses, actor labels and unit keys, into slots and type indices of
 * the running match, and writes whole evidence files.
 */
#include "checks/motion/motion-pass.h"

#include "app/match/setup/match-content.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

using motion_document::require, motion_document::text;

u16 MotionPass::slot_of(const Node& node, std::string_view name) const { return slots.at(text(node, name)); }

const Unit* MotionPass::unit_in(u16 slot) const {
  // The slot must lie within match.slots; type index 0 marks it empty.
  const Unit& unit = match.slots[slot].legacy;
  return unit.type_index ? &unit : nullptr;
}

u16 MotionPass::type_named(const Node& node) const {
  return sim::unit_spawn::find_type_index(match_content(runtime).type_names, text(node, "unit_key"));
}

void write_evidence(const std::filesystem::path& path, std::string_view bytes, std::string_view failure) {
  std::ofstream stream{path, std::ios::binary};
  stream << bytes;
  // Closing flushes the buffer, so a late write error shows up in the test below, as does a failed
  // open.
  stream.close();
  require(!stream.fail(), failure);
}

}  // namespace zq::app
