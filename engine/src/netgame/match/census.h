// Census: what all machines of a match must agree on once its traffic has settled. Their digests never do.
#pragma once

#include <string>

namespace zq {
struct FeatureDef;
struct MapPlot;
struct World;
}  // namespace zq

namespace zq::netgame::match {

// A line for each seat, living unit and feature.
std::string census(const World& world);
// Empty when they are equal; else the first lines in which they differ.
std::string census_difference(const std::string& one, const std::string& other);

// Machines stop at different ticks, so a tree that burns or falls counts as what will be left of it. Null for nothing.
const FeatureDef* settled_feature(const World& world, const MapPlot& plot);

}  // namespace zq::netgame::match
