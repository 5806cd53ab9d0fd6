#include "app/screens/frontend/menu-language.h"

#include "app/core/runtime/runtime.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-loading.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::app {

using ui::frontend_multiplayer::multiplayer_host;
using ui::frontend_multiplayer::MultiplayerScreen;

// Texts are translated when a screen is loaded, and the pictures behind screens may have words on them, too.
void translate_open_menu(Runtime& runtime) {
  FrontendView& view = frontend_view(runtime);
  if (view.resources.layout.empty()) return;  // the program is still starting
  frontend_session(runtime).background_cache = {};
  view.backgrounds.clear();
  switch (const Screen screen = runtime.state.screen) {
    case Screen::main_menu:
    case Screen::single_player:
    case Screen::new_campaign:
    case Screen::any_mission:
      return load(runtime, screen);
    case Screen::skirmish:
      return run_frontend_step(runtime, front::Step::set_up_skirmish);
    case Screen::map_selection:
      close_map_modal(runtime);  // the skirmish below it changes, too
      frontend_hosts(runtime).open_map_selection();
      return;
    default:  // later multiplayer screens have players and games that would be lost
      if (screen == multiplayer_screen && multiplayer_host().screen == MultiplayerScreen::providers)
        load(runtime, screen);
  }
}

}  // namespace zq::app
