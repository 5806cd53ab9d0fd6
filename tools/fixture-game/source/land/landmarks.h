// Landmarks: the shape in the land that each small map is named after.
#pragma once

#include <string>

#include "land/worlds.h"

namespace fixture {

inline constexpr int small_cells = 128;  // along a side of most small maps
inline constexpr int junction_cells = 176;

using Shape = std::function<float(float x, float z, float height)>;

// Has the last word on each height of the map of that name. `starts` keep their dry and even ground.
Shape landmark_of(const std::string& map, const std::vector<Spot>& starts);

// Where the steel floor of the Junction is worn by traffic: 1 in the middle of a road, 0 beside it.
float junction_road(float x, float z);

}  // namespace fixture
