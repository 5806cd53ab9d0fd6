// Squads: numbered groups of units, and selecting units by what they are.
#pragma once

#include <functional>

#include "base/numbers.h"

struct SDL_KeyboardEvent;
namespace zq {
struct Unit;
struct UnitDef;
}  // namespace zq

namespace zq::app {

class Runtime;

i32 squad_from_key(const SDL_KeyboardEvent& key);  // 1 to 9, else 0
void assign_squad(Runtime&, i32 squad);
void select_squad(Runtime&, i32 squad, bool additive);  // the same one again centres the view on it
void select_units_matching(Runtime&, const std::function<bool(const Unit&, const UnitDef&)>& wanted);

}  // namespace zq::app
