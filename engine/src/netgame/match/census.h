// Census: what all machines of a match must agree on once its traffic has settled. Their digests never do.
#pragma once

#include <string>

namespace zq {
struct World;
}

namespace zq::netgame::match {

// A line for each seat, living unit and feature.
std::string census(const World& world);
// Empty when they are equal; else the first lines in which they differ.
std::string census_difference(const std::string& one, const std::string& other);

}  // namespace zq::netgame::match
