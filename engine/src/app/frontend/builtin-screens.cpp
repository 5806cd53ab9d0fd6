/*
 * Describes the map selection screen to the registry that the caller passes in: its id and name,
 * and its layout, palette and sprite files.
 */
#include "app/frontend/builtin-screens.h"

#include "app/frontend/screen-registry.h"

namespace zq::app {

void register_builtin_screens(ScreenRegistry& registry) {
  screen_register(registry, {.id = Screen::map_selection,
                             .name = "map_selection",
                             .layout = "selmap.gui",
                             .palette = "palettes/guipal.pal",
                             .sprites = "anims/skirmish.gaf",
                             .shared_sprites = "anims/commongui.gaf"});
}

}  // namespace zq::app
