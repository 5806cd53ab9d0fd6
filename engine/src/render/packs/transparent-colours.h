// The colour of transparent pixels, which filtering mixes into a sprite's edge.
#pragma once

#include "render/scene/scene.h"

namespace kry::render {

// Gives each pixel of alpha 0 the colour of the nearest one that shows. Alpha stays as it is.
void dilate_transparent_rgb(Texture& texture);

}  // namespace kry::render
