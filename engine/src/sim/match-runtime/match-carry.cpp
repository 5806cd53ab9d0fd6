/*
 * Takes the calls about carried units, activation, self-destruction and selection, and passes the
 * bare name of each function to `unwritten`. None of them calls another or touches a member of the
 * match, so no order of calls matters here.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

bool Match::carry_link_accepted(u16, u16) { unwritten("carry_link_accepted"); }
void Match::set_carry_link(u16, u16, i8, u8) { unwritten("set_carry_link"); }
void Match::apply_carry_link(u16, u16, i8, u8) { unwritten("apply_carry_link"); }
void Match::link_carried_unit(u16, u16, i8, u8) { unwritten("link_carried_unit"); }
void Match::attachment_local_update(u16, u16) { unwritten("attachment_local_update"); }
void Match::install_be_carried(u16) { unwritten("install_be_carried"); }
void Match::finalize_attachment(u16) { unwritten("finalize_attachment"); }
void Match::script_attach_unit(u16, i32, i32, i32) { unwritten("script_attach_unit"); }
void Match::script_drop_unit(u16, i32) { unwritten("script_drop_unit"); }
void Match::toggle_activation(u16, u8) { unwritten("toggle_activation"); }
// The list is not looked at first, so an empty one takes the same path as a full one.
void Match::toggle_self_destruct(std::span<const u16>) { unwritten("toggle_self_destruct"); }
u32 Match::self_destruct_remaining(u16) const { unwritten("self_destruct_remaining"); }
bool Match::selectable(u16) const { unwritten("selectable"); }

}  // namespace zq::sim::match_runtime
