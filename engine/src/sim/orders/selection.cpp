// Selection: boxes, kinds, squads and cycling.
#include "sim/orders/selection.h"

#include "base/unwritten.h"

namespace zq::sim::selection {

// Each function in this namespace hands its own name to unwritten and does nothing else, so the
// string has to follow when a function is renamed. Those that declare a result have no return
// statement and rely on unwritten not coming back, since running off their end would be undefined.
ScreenRect game_view_rect(const World&) { unwritten("game_view_rect"); }
void collect_visible_units(World&, VisibleLists&, const Hooks&) { unwritten("collect_visible_units"); }
bool unit_listed(const World&, const VisibleLists&, u16) { unwritten("unit_listed"); }
i32 mark_visible_local(World&, const VisibleLists&) { unwritten("mark_visible_local"); }
void clear_selection(World&, const Hooks&) { unwritten("clear_selection"); }
void select_all(World&, const Hooks&) { unwritten("select_all"); }
void select_matching_types(World&, const Hooks&, u32) { unwritten("select_matching_types"); }
void apply_type_mask_selection(World&, TypeMask, bool, const Hooks&) { unwritten("apply_type_mask_selection"); }
void select_visible_units(World&, const VisibleLists&, const Hooks&) { unwritten("select_visible_units"); }
void clear_cycle_marks(World&) { unwritten("clear_cycle_marks"); }
Unit* next_selected_unit(World&, Unit*, bool) { unwritten("next_selected_unit"); }
void follow_next_selected(World&, bool) { unwritten("follow_next_selected"); }
bool select_units_in_box(World&, const VisibleLists&, bool, const Hooks&, const std::optional<ScreenRect>&) {
  unwritten("select_units_in_box");
}
void select_cursor_unit(World&, const VisibleLists&, bool, const Hooks&) { unwritten("select_cursor_unit"); }
u16 unit_under_pointer(World&, const VisibleLists&, const Hooks&) { unwritten("unit_under_pointer"); }
Unit* next_unmarked_unit(World&) { unwritten("next_unmarked_unit"); }
void cycle_next_unit(World&, const VisibleLists&, const Hooks&) { unwritten("cycle_next_unit"); }
void find_commander(World&, bool, const Hooks&) { unwritten("find_commander"); }
void follow_commander(World&, const data::defs::CategoryRegistry&) { unwritten("follow_commander"); }
void select_next_viewpoint_unit(World&, const Hooks&) { unwritten("select_next_viewpoint_unit"); }
void assign_squad(World&, i32, const Hooks&) { unwritten("assign_squad"); }
bool select_squad(World&, i32, bool, TypeMask, const Hooks&) { unwritten("select_squad"); }
bool squad_has_type(const World&, i32, TypeMask) { unwritten("squad_has_type"); }
bool squad_has_armed_unit(const World&, i32) { unwritten("squad_has_armed_unit"); }
void build_shortcut_sets(const World&, const data::defs::CategoryRegistry&, u32, ShortcutSets&) {
  unwritten("build_shortcut_sets");
}
u32 select_selected_types_on_screen(World&, const VisibleLists&, u32, const Hooks&) {
  unwritten("select_selected_types_on_screen");
}
u32 select_mobile_combat_on_screen(World&, const VisibleLists&, const ShortcutSets&, const Hooks&) {
  unwritten("select_mobile_combat_on_screen");
}
Unit* cycle_idle_constructor(World&, const ShortcutSets&, IdleCycle&, const Hooks&, const ShortcutHooks&) {
  unwritten("cycle_idle_constructor");
}
Unit* cycle_idle_factory(World&, const ShortcutSets&, IdleCycle&, const Hooks&, const ShortcutHooks&) {
  unwritten("cycle_idle_factory");
}
u32 filter_box_selection(World&, const ShortcutSets&, DragFilter) { unwritten("filter_box_selection"); }

}  // namespace zq::sim::selection
