// Match source hosts: what the match asks of the program: files, the map's description, and where players start.
#pragma once

#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::app {

class Runtime;

struct MatchSourceHosts final : sim::unit_spawn::AssetReader,
                                sim::scenario::DefinitionHost,
                                sim::unit_spawn::StartHost {
  explicit MatchSourceHosts(Runtime& owner) : runtime(owner) {}

  std::optional<std::vector<u8>> read(std::string_view path) override;

  i32 integer(std::string_view key, i32 fallback) override;
  std::optional<std::string> text(std::string_view key) override;

  // These throw for a side without a commander and for a map without the position.
  u16 commander_type_for_side(u8 side) override;
  void report_missing_start_position(i32 number) override;
  void set_camera_position(i32 x, i32 z, u32 flags) override;

  Runtime& runtime;
};

MatchSourceHosts& match_source_hosts(Runtime&);

}  // namespace zq::app
