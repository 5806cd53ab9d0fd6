// The model of a kind of unit, before any match.
#pragma once

namespace zq {
struct UnitDef;
}
namespace zq::data::defs {
struct Files;
}

namespace zq::sim::unit_spawn {

// Whether there is one that a match can load, or it wouldn't start.
bool has_model(const data::defs::Files& files, const UnitDef& unit);

}  // namespace zq::sim::unit_spawn
