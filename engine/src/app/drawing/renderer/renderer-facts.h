// Renderer facts: the texture limit that really holds, and the line that tells a player's log about the renderer.
#pragma once

#include <string>
#include <string_view>

#include "platform/graphics/render-probe.h"

namespace zq::app {

// The longest side of a texture, 0 for any. Some drivers report a number that their card does not hold.
u32 corrected_texture_limit(const platform::render_probe::AdapterFacts& facts);

// The adapter's name stays unread when the environment names a driver, unless it is asked for.
platform::render_probe::AdapterFacts describe_game_renderer(SDL_Renderer* renderer, bool read_adapter);

std::string stats_adapter_name(const platform::render_probe::AdapterFacts& facts);
std::string graphics_log_line(const platform::render_probe::AdapterFacts& facts, std::string_view tier);
// One line of the log about graphics, out at once: the next step may be the last one.
void log_graphics(std::string_view line);

}  // namespace zq::app
