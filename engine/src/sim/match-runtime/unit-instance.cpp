/*
 * Builds the host that a unit's script talks to, and defines the members of UnitHost and
 * UnitInstance. The constructor does the real work here: it ties one slot to the pool, the world
 * and the shared services. The other members, apart from the defaulted destructor, pass their own
 * name to `unwritten` and nothing more.
 */
#include "sim/match-runtime/unit-instance.h"

#include "base/unwritten.h"
#include "sim/match-runtime/match-inputs.h"

namespace zq::sim::match_runtime {

// The ModelHost base is built from the instance before any member is set. `slots` is a span and
// owns nothing, so the array behind it has to outlive its use here; `slot` is the one unit that
// this host speaks for.
UnitHost::UnitHost(model_runtime::Instance& instance, unit_spawn::Slot& slot, std::span<unit_spawn::Slot> slots,
                   zq::World& world, UnitValueHost& values, Effects& effects, SharedRandom& random)
    : ModelHost(instance),
      slot_(slot),
      slots_(slots),
      world_(world),
      values_(values),
      effects_(effects),
      random_(random) {}
// Because the destructor is declared by hand, the class gets no implicit move operations.
UnitInstance::~UnitInstance() = default;
void UnitHost::emit_sfx(u32, i32) { unwritten("emit_sfx"); }
void UnitHost::explode(u32, i32) { unwritten("explode"); }
i32 UnitHost::get_unit_value(i32, i32, i32, i32, i32) { unwritten("get_unit_value"); }
void UnitHost::set_unit_value(i32, i32) { unwritten("set_unit_value"); }
void UnitHost::attach_unit(i32, i32, i32) { unwritten("attach_unit"); }
void UnitHost::drop_unit(i32) { unwritten("drop_unit"); }
void UnitHost::ignored_piece_op(u32, u32, u32) { unwritten("ignored_piece_op"); }
void UnitHost::dont_shadow(u32) { unwritten("dont_shadow"); }
i32 UnitHost::is_carrying_unit(u32) { unwritten("is_carrying_unit"); }
i32 UnitHost::carrier_unit_id() { unwritten("carrier_unit_id"); }
i32 UnitHost::random_bounded(u32) { unwritten("random_bounded"); }
bool UnitInstance::create() { unwritten("create"); }
void UnitInstance::tick(i32) { unwritten("tick"); }
i32 UnitInstance::query_weapon_piece(u8) { unwritten("query_weapon_piece"); }
FixedVec3 UnitInstance::query_weapon_world(u8) { unwritten("query_weapon_world"); }
FixedVec3 UnitInstance::aim_from_world(u8) { unwritten("aim_from_world"); }
FixedVec3 UnitInstance::query_nano_world() { unwritten("query_nano_world"); }
FixedVec3 UnitInstance::sweet_spot_world() { unwritten("sweet_spot_world"); }
FixedVec3 UnitInstance::piece_world(i32) { unwritten("piece_world"); }
FixedVec3 UnitInstance::piece_box_center(u32) { unwritten("piece_box_center"); }
void UnitInstance::set_max_reload_time(i32) { unwritten("set_max_reload_time"); }
model_runtime::RotationWords UnitInstance::piece_attitude(u32) const { unwritten("piece_attitude"); }
model_runtime::RotationWords UnitInstance::rotation_words() const { unwritten("rotation_words"); }
void UnitInstance::note(std::string_view, std::string_view) { unwritten("note"); }

}  // namespace zq::sim::match_runtime
