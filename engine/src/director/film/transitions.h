// Transitions: the frames in which one shot gives way to the next.
#pragma once

#include <span>

#include "formats/documents/director-script.h"

namespace zq::media::director {

// Frame `step` of `count`. All three pictures are packed red, green and blue.
// False, with nothing written, when the step, the kind or a picture's size is wrong.
bool blend_transition(formats::zqscript::TransitionKind kind, u32 step, u32 count, std::span<const u8> outgoing,
                      std::span<const u8> incoming, u32 width, u32 height, std::span<u8> output);

u32 checkerboard_cell(u32 height);  // pixels a side

}  // namespace zq::media::director
