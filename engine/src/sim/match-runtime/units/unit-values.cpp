// Unit values: what a script reads and sets of its unit, answered by the match.
#include "sim/match-runtime/units/script-instance.h"
#include "sim/models/scripts/unit-script.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::sim::match_runtime {

namespace {

// Carries the host and the slot through the single `void*` that the script services pass back.
struct Asking {
  UnitValueHost& host;
  unit_spawn::Slot& slot;
};

Asking& asking(void* user) { return *static_cast<Asking*>(user); }

// The lambdas capture nothing and reach host and slot through `user`. The result keeps the address
// of `user`, so it must not be used after that object is gone.
unit_script::UnitValueServices services(Asking& user) {
  unit_script::UnitValueServices result;
  result.user = &user;
  result.piece_position = [](void* u, World&, Unit&, i32 piece) {
    return asking(u).host.piece_world_position(asking(u).slot, piece);
  };
  // The declared return type widens the `u16` direction, so it arrives as 0 to 65535 and never
  // negative.
  result.direction = [](void* u, i32 x, i32 z) -> i32 { return asking(u).host.direction_to(x, z); };
  result.distance = [](void* u, i32 x, i32 z) { return asking(u).host.distance(x, z); };
  result.ground_height = [](void* u, World&, i32 x, i32 z) { return asking(u).host.sample_terrain_height(x, z); };
  result.set_state_flag = [](void* u, Unit&, u32 kind, bool on) {
    // The cast keeps only the low eight bits of `kind` as the mask.
    asking(u).host.set_activation(asking(u).slot, static_cast<u8>(kind), on);
  };
  // Scripts may send any number; everything but 0 opens the yard.
  result.set_yard = [](void* u, Unit&, i32 value) { asking(u).host.set_yard_open(asking(u).slot, value != 0); };
  result.rules = user.host.value_rules;
  return result;
}

}  // namespace

i32 get_unit_value(zq::World& world, unit_spawn::Slot& slot, std::span<unit_spawn::Slot>, i32 code, i32 a, i32 b,
                   UnitValueHost& host) {
  // Lives on the stack until the call returns, which is as long as the services need it.
  Asking user{host, slot};
  return unit_script::unit_script_get_value(world, slot.legacy, code, a, b, services(user));
}

// Takes no world, unlike reading a value: setting needs only the slot's unit and the services.
void set_unit_value(unit_spawn::Slot& slot, i32 code, i32 value, UnitValueHost& host) {
  Asking user{host, slot};
  unit_script::unit_script_set_value(slot.legacy, code, value, services(user));
}

}  // namespace zq::sim::match_runtime
