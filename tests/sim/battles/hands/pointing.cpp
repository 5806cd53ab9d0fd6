// Pointing: buttons that go down and up over map and radar, and whom a ray from the pointer hits.
#include <vector>

#include "sim/battles/hands/hands.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/selection/gameplay-input.h"
#include "view/picking.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::test {

// Sets the pointer's state in the view, presses and releases buttons by step number, and then
// casts rays along one row of the screen, noting each answer. The state must be set first, as the
// button calls read it from the view. The camera is the one that select_by_hand has left there in
// the same tick.
void point_by_hand(Field& field, u32 step) {
  namespace input = sim::gameplay_input;
  WorldView& view = field.view;
  const bool right = step % 2, forced = step % 4 > 1;
  view.interface_mode = static_cast<i32>(step / 7 % 2);
  view.key_state = step % 5 == 0 ? 8 : 0;
  input::set_pointer_command(view, step % 11 == 0 ? input::OrderCommand::attack : input::OrderCommand::click);
  input::set_pointer_area(view, step % 3 == 0, step % 3 == 1);
  field.note({input::can_start_radar_scroll(view, right, forced)});
  if (step % 8 < 2) field.note({static_cast<i64>(input::right_press(view))});
  if (step % 8 == 3) field.note({input::start_left_radar_scroll(view)});
  if (step % 8 == 4) field.note({input::start_radar_scroll(view, right, forced)});
  if (step % 8 > 5) field.note({input::end_radar_scroll(view, right)});
  field.note({input::pointer_flags(view)});

  std::vector<input::PickUnit> units;
  for (const zq::Unit& unit : field.match.state.units) {
    const auto* const posed = unit.type_index != 0 ? field.match.instance(unit.index) : nullptr;
    // A unit without an instance is left out, as its model is needed for the hit test.
    if (posed) units.push_back({unit.index, unit.x, unit.y, unit.z, {}, posed->model.model.get()});
  }
  const input::Camera camera{view.camera_x, view.camera_z};
  // At step 60 the row is at 140, and x goes from 140 to 680 by 20.
  for (i32 x = 140; x < 700; x += 20) {
    for (const u16 hit : input::hit_candidates(units, camera, {x, 130 + static_cast<i32>(step % 50)}))
      field.note({x, hit});
  }
}

}  // namespace zq::test
