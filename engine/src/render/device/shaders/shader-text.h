// The one text that all the renderer's programs are compiled from.
#pragma once

#include <string_view>

namespace kry::render::d3d11 {

std::string_view shader_text();

}  // namespace kry::render::d3d11
