// Unit files: who a unit is, and whether it can be played.
#pragma once

#include <string_view>

namespace zq {
struct UnitDef;
}
namespace zq::data::defs {
struct Files;
struct UnitHeaderSources;
}  // namespace zq::data::defs

namespace zq::app {

// Of a unit that can't be played the record stays unavailable, and the error stream is told why.
void read_unit_header(const data::defs::Files& files, std::string_view name,
                      const data::defs::UnitHeaderSources& sources, UnitDef& record);

}  // namespace zq::app
