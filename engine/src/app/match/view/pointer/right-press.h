// A right press that pulls the map along, or becomes an order when it is released where it began.
#pragma once

#include <optional>

#include "base/numbers.h"

union SDL_Event;

namespace zq {
struct FixedVec3;
}

namespace zq::app {

class Runtime;

bool begin_match_right_drag(Runtime&, f32 x, f32 y);
void cancel_match_right_drag(Runtime&);
bool follow_match_right_drag(Runtime&, const SDL_Event& event);  // true when it took the event

// With a ground point it is an order there, else at what lies under the pointer.
void handle_match_right_press(Runtime&, f32 x, f32 y, std::optional<bool> queue,
                              const std::optional<FixedVec3>& ground);

}  // namespace zq::app
