// Screen rendering: a screen of the front end as a picture, from its background to the rings of the focus.
#pragma once

#include <span>

#include "present/world/viewport.h"
#include "ui/frontend-renderer/screen-resources.h"

namespace zq::ui::frontend_renderer {

using present::world_renderer::Surface;

// `surface` takes the size of the background. Throws std::runtime_error for resources that don't fit together.
void render_screen_into(Surface& surface, const ScreenResources& screen, std::span<const ButtonPresentation> buttons,
                        std::span<const ListPresentation> lists);

}  // namespace zq::ui::frontend_renderer
