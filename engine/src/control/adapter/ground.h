// The ground as the player knows it: points on it, cells that are mapped or in sight, features and build sites.
#pragma once

#include "control/adapter/queries.h"

namespace zq::app::local_control {

struct Cells {
  i32 x = 0, z = 0, width = 1, height = 1;
};

enum class Known : u8 { mapped, visible };
bool known(const AdapterState& adapter, const Cells& cells, Known how);  // all of them; none outside the map is

bool on_battlefield(const World& world, i64 x, i64 z);                   // 16.16
FixedVec3 ground_point(const AdapterState& adapter, const Node* point);  // {"x", "z"} in world units

struct Feature {
  u16 type = 0;
  const FeatureDef* definition = nullptr;
  Cells footprint;
};
std::optional<Feature> feature_under(const Match& match, const FixedVec3& point);  // seen or not

struct Site {
  u16 type = 0;
  u8 facing = 0;  // one that the type can take
  Cells footprint;
  FixedVec3 point;  // on the grid; at the height of the building when it is `legal`
  bool legal = false;
};
Site build_site(const AdapterState& adapter, const Node& params);  // "type_id", "facing" and "point"

}  // namespace zq::app::local_control
