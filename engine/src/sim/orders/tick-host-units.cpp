// Tick host: looking units up, and the small services of a tick.
#include "base/unwritten.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

// The members below consist of a single call of `unwritten` with their qualified name, and those
// with a result depend on that call not returning. No random number is drawn and no state of the
// host changes in them.
u32 TickHost::random_bounded(u32) { unwritten("TickHost::random_bounded"); }
void TickHost::clear_weapon_target(zq::Unit&, u32) { unwritten("TickHost::clear_weapon_target"); }
void TickHost::tick_script(zq::Unit&, u32) { unwritten("TickHost::tick_script"); }
i32 TickHost::terrain_height_under(zq::Unit&) { unwritten("TickHost::terrain_height_under"); }
void TickHost::settle_on_ground(zq::Unit&) { unwritten("TickHost::settle_on_ground"); }
void TickHost::local_player_ticked(zq::Player&) { unwritten("TickHost::local_player_ticked"); }
bool TickHost::is_key_down(u32) { unwritten("TickHost::is_key_down"); }
void TickHost::select_next_viewpoint_unit() { unwritten("TickHost::select_next_viewpoint_unit"); }
void TickHost::follow_next_selected(bool) { unwritten("TickHost::follow_next_selected"); }
void TickHost::cancel_search(ground_orders::Navigation&) { unwritten("TickHost::cancel_search"); }
// The three overloads of play_sound pass the same text, so the text alone doesn't tell which was
// called; the parameter types do.
void TickHost::play_sound(ground_orders::UnitView&, u32) { unwritten("TickHost::play_sound"); }
void TickHost::wake_weapon(ground_orders::UnitView&, u32) { unwritten("TickHost::wake_weapon"); }
// A trailing return type is looked up inside the class, as parameters are, so a name that TickHost
// declares needs no prefix there. A return type written in front would be looked up outside the
// class.
auto TickHost::find_target(ground_orders::UnitView&) -> UnitView* { unwritten("TickHost::find_target"); }
bool TickHost::issue_attack(ground_orders::UnitView&, UnitView&) { unwritten("TickHost::issue_attack"); }
u32 TickHost::random(u32) { unwritten("TickHost::random"); }
// This and the next few lookups answer with references. None of them binds one to an object, so a
// caller gets no slot, view or order from these bodies.
auto TickHost::slot(const UnitView&) -> Slot& { unwritten("TickHost::slot"); }
auto TickHost::unit_view(const zq::Unit&) -> UnitView& { unwritten("TickHost::unit_view"); }
auto TickHost::ground(const UnitView&) -> ground_orders::GroundRuntime& { unwritten("TickHost::ground"); }
auto TickHost::movement_slot(const unit_movement::Unit&) -> Slot& { unwritten("TickHost::movement_slot"); }
auto TickHost::owned(Order&) -> RuntimeOrder& { unwritten("TickHost::owned"); }
u32 TickHost::unit_abilities(const zq::Unit&) const { unwritten("TickHost::unit_abilities"); }
auto TickHost::view(Slot&, ground_orders::GroundRuntime&, WeaponFlags&) -> ground_orders::UnitView {
  unwritten("TickHost::view");
}
void TickHost::script(Slot&, const char*) { unwritten("TickHost::script"); }
// Const, unlike write_flags, so it can be called on a const host.
auto TickHost::weapon_flags(const Slot&) const -> WeaponFlags { unwritten("TickHost::weapon_flags"); }
void TickHost::write_flags(Slot&, const WeaponFlags&) { unwritten("TickHost::write_flags"); }
void TickHost::before_callback() { unwritten("TickHost::before_callback"); }
void TickHost::after_callback() { unwritten("TickHost::after_callback"); }
void TickHost::release_tracked_weapons(Slot&, WeaponFlags&) { unwritten("TickHost::release_tracked_weapons"); }
void TickHost::play_sound(UnitView&, u32) { unwritten("TickHost::play_sound"); }
void TickHost::play_sound(UnitView&, u32, const char*) { unwritten("TickHost::play_sound"); }
// A free function of the namespace, hence the text without the class prefix.
zq::UnitDef& match_unit_def(Match&, const zq::Unit&) { unwritten("match_unit_def"); }

}  // namespace zq::sim::match_runtime
