/*
 * Answers what the simulation asks for through three interfaces joined in one object. It holds
 * only a reference to the runtime, so files, scenario keys and sides are looked up anew at each
 * call. An unreadable file gives an empty answer, while a side without a commander or a map
 * without a start position ends the setup with an exception.
 */
#include "app/match/setup/match-source-hosts.h"

#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/camera/match-camera.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "assets/store/asset-store.h"
#include "data/asset-files.h"

namespace zq::app {

std::optional<std::vector<u8>> MatchSourceHosts::read(std::string_view path) {
  auto file = data::defs::try_read_or_warn(runtime.assets, path);
  if (!file) return {};
  return std::move(file->bytes);
}

i32 MatchSourceHosts::integer(std::string_view key, i32 fallback) {
  // The lookup takes a C string and a view need not end in a zero, hence the copy, which lives
  // until the call returns.
  return scenario_integer(runtime, std::string{key}.c_str(), fallback);
}

std::optional<std::string> MatchSourceHosts::text(std::string_view key) {
  return scenario_value(runtime, std::string{key}.c_str());
}

u16 MatchSourceHosts::commander_type_for_side(u8 side) {
  const auto& sides = side_table(runtime);
  if (side >= sides.count) throw std::out_of_range("player side has no commander definition");
  const std::string commander = sides.sides[side].commander;
  const u16 type = sim::unit_spawn::find_type_index(match_content(runtime).type_names, commander);
  // Index 0 is the answer for a name that is not in the catalog.
  if (!type) throw std::runtime_error("side commander is absent from unit catalog");
  return type;
}

void MatchSourceHosts::report_missing_start_position(i32 number) {
  throw std::runtime_error("selected map lacks start position " + std::to_string(number));
}

void MatchSourceHosts::set_camera_position(i32 x, i32 z, u32) { set_camera(runtime, {x, z}); }

MatchSourceHosts& match_source_hosts(Runtime& runtime) { return runtime.match_source_hosts.make(runtime); }

}  // namespace zq::app
