// The check of the front end's keys on the single player menu: where the focus goes, and how it and quick keys are
// marked.
#pragma once

#include <array>
#include <span>

#include "present/world/viewport.h"
#include "ui/display-layout/match-layout.h"

namespace zq::app {

class Runtime;

void check_frontend_keyboard(Runtime&);  // leaves that menu as it was; throws at the first fault

// How many pixels of `focused` aren't those of `unfocused` with six lit rings around `control`, as far as `clip` goes.
u64 differing_focus(const present::world_renderer::Surface& focused, const present::world_renderer::Surface& unfocused,
                    const ui::display_layout::Rect& control, const ui::display_layout::Rect& clip,
                    const std::array<u8, 1024>& palette, std::span<const u8> light, u64& ring_pixels);

}  // namespace zq::app
