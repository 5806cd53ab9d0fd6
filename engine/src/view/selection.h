// Selection: which of the player's units are selected, by box, by kind, by squad or one after another.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "base/numbers.h"
#include "sim/match-runtime/match-listeners.h"
#include "view/world-view.h"

namespace zq::data::defs {
// Offers the operations that change, search and step through a player's selected units, together
// with the records they share. The selection itself lives in flags on the units, while WorldView
// holds the camera, the pointer and the refresh bit. The caller lends the rest: buffers for what
// is on the screen, sets of unit types, and callbacks for sound, camera and visibility.
// collect_visible_units has to fill the lists before the functions that take them as const can
// answer for the current view.
struct CategoryRegistry;
}

namespace zq::sim::selection {

// The position is in the same screen pixels as the pointer, since unit_under_pointer subtracts one
// from the other.
struct MinimapDot {
  u16 unit = 0;
  i32 x = 0, y = 0;
};

// Right and bottom belong to the rectangle. One made from a drag may have its sides swapped, so
// compare with the smaller and the greater side.
struct ScreenRect {
  i32 left = 0, top = 0, right = 0, bottom = 0;
};

// The spans own nothing, so the caller's buffers must outlive them. The number of valid entries in
// units is kept in WorldView::visible_count, that of picks in pick_count; both can exceed the span
// and are cut when read.
struct VisibleLists {
  std::span<u16> units;
  std::span<MinimapDot> picks;
  u32 pick_count = 0;
  std::array<i32, 4> minimap_rect{};
};

// Each may be absent.
struct Hooks {
  void* user = nullptr;
  // Asked only about units that the viewing player does not own; without it those are never
  // listed.
  bool (*unit_visible)(void* user, World&, const Player& viewer, const Unit&) = nullptr;
  // Without it no unit on the battlefield can be hit; the minimap does not need it.
  bool (*pointer_hits_unit)(void* user, World&, const Unit&, i32 x, i32 y) = nullptr;
  void (*announce)(void* user, Unit&, data::UnitAnnouncementCategory event) = nullptr;
  void (*interface_sound)(void* user, const char* name) = nullptr;
  void (*selection_changed)(void* user) = nullptr;
  void (*selection_cleared)(void* user) = nullptr;
  void (*center_view)(void* user, const FixedVec3& position, bool flag) = nullptr;
  void (*stop_tracking)(void* user) = nullptr;
  // Has to store the squad number itself, as assign_squad writes nothing to the unit.
  void (*assign)(void* user, Unit&, i32 squad) = nullptr;
  // Receives the flat projection in x and y and may overwrite it; false keeps the unit out of the
  // box.
  bool (*project_unit)(void* user, const Unit&, i32& x, i32& y) = nullptr;
};

using TypeMask = std::span<const u32>;  // a bit for each unit type
using TypeBits = std::array<u32, 2048>;

// Each set takes 2048 words of 4 bytes, so the three make 24576 bytes: pass them by reference.
struct ShortcutSets {
  TypeBits mobile_combat{}, constructors{}, factories{};
};

// The cycling functions take this by reference, so the caller should keep one from call to call.
struct IdleCycle {
  i32 constructor = 0, factory = 0;
};

struct ShortcutHooks {
  void* user = nullptr;
  i32 (*current_order)(void* user, const Unit&) = nullptr;  // kind of the first order, below 0 none
};

enum class DragFilter : u8 { none, mobile_combat, constructors, factories };

// Keeps the view in step with what the rules do to the selection.
match_runtime::SelectionHook selection_listener(WorldView& view);

ScreenRect game_view_rect(const WorldView& view);
void collect_visible_units(WorldView& view, VisibleLists& lists, const Hooks& hooks);
bool unit_listed(const WorldView& view, const VisibleLists& lists, u16 unit);
i32 mark_visible_local(WorldView& view, const VisibleLists& lists);
void clear_selection(World& world, const Hooks& hooks);
void select_all(WorldView& view, const Hooks& hooks);
void select_matching_types(WorldView& view, const Hooks& hooks, u32 type_count);
void apply_type_mask_selection(WorldView& view, TypeMask mask, bool add, const Hooks& hooks);
void select_visible_units(WorldView& view, const VisibleLists& lists, const Hooks& hooks);
void clear_cycle_marks(World& world);
Unit* next_selected_unit(World& world, Unit* current, bool backward);
void follow_next_selected(World& world, bool backward);
// Answers whether any of the player's units is selected afterwards.
bool select_units_in_box(WorldView& view, const VisibleLists& lists, bool toggle, const Hooks& hooks,
                         const std::optional<ScreenRect>& rectangle = {});
void select_cursor_unit(WorldView& view, const VisibleLists& lists, bool toggle, const Hooks& hooks);
u16 unit_under_pointer(WorldView& view, const VisibleLists& lists, const Hooks& hooks);
Unit* next_unmarked_unit(World& world);
void cycle_next_unit(WorldView& view, const VisibleLists& lists, const Hooks& hooks);
void find_commander(WorldView& view, bool select, const Hooks& hooks);
void follow_commander(World& world, const data::defs::CategoryRegistry& categories);
void select_next_viewpoint_unit(WorldView& view, const Hooks& hooks);
void assign_squad(World& world, i32 squad, const Hooks& hooks);
bool select_squad(WorldView& view, i32 squad, bool add, TypeMask mask, const Hooks& hooks);
bool squad_has_type(const World& world, i32 squad, TypeMask mask);
bool squad_has_armed_unit(const World& world, i32 squad);
void build_shortcut_sets(const World& world, const data::defs::CategoryRegistry& categories, u32 type_count,
                         ShortcutSets& sets);
u32 select_selected_types_on_screen(WorldView& view, const VisibleLists& lists, u32 type_count, const Hooks& hooks);
u32 select_mobile_combat_on_screen(WorldView& view, const VisibleLists& lists, const ShortcutSets& sets,
                                   const Hooks& hooks);
Unit* cycle_idle_constructor(WorldView& view, const ShortcutSets& sets, IdleCycle& cycle, const Hooks& hooks,
                             const ShortcutHooks& shortcut_hooks);
Unit* cycle_idle_factory(WorldView& view, const ShortcutSets& sets, IdleCycle& cycle, const Hooks& hooks,
                         const ShortcutHooks& shortcut_hooks);
u32 filter_box_selection(World& world, const ShortcutSets& sets, DragFilter filter);

}  // namespace zq::sim::selection
