// Screen rendering: a screen of the front end as a picture, from its background to the rings of the focus.
#pragma once

#include <span>

#include "present/world/viewport.h"
#include "ui/frontend-renderer/screen-resources.h"

namespace zq::ui::frontend_renderer {

using present::world_renderer::Surface;

// Where the picture has the panel: at its place on the screen, or in its corner, to be laid over another screen.
enum class PanelPicture : u8 { in_place, alone };

// `surface` takes the size of the background. Throws std::runtime_error for resources that don't fit together.
void render_screen_into(Surface& surface, const ScreenResources& screen, std::span<const ButtonPresentation> buttons,
                        std::span<const ListPresentation> lists, PanelPicture picture = PanelPicture::in_place);
// The gadgets alone, over what the surface already shows.
void render_gadgets_onto(Surface& surface, const ScreenResources& screen, std::span<const ButtonPresentation> buttons,
                         std::span<const ListPresentation> lists, PanelPicture picture = PanelPicture::in_place);

}  // namespace zq::ui::frontend_renderer
