// Building the `Runtime`, and taking it down in the right order.
#include <SDL3/SDL.h>

#include <cstdio>

#include "app/controls/input/window-menu.h"
#include "app/core/clocks/loading-phase.h"
#include "app/core/options/options.h"
#include "app/core/runtime/run-modes.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/interface-language.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/output/window/session-display.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/view-settings.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/main-menu-screen.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-set-up.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/notices/start-notices.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/text/game-text.h"
#include "app/sound/sounds.h"
#include "sim/match-runtime/match.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::app {

// Borrowed objects belong to the caller and are left alone. The renderer goes before the window
// that it draws into, and SDL itself is quit last, and only if it was started for this object.
SdlObjects::~SdlObjects() {
  if (!borrowed) {
    if (renderer) SDL_DestroyRenderer(renderer);
    if (window) SDL_DestroyWindow(window);
  }
  if (initialized) SDL_Quit();
}

// Uses `call_hook`, which hands the error back, and not `call_hook_or_raise`: an exception that
// leaves a destructor would end the program at once. A failed hook is therefore only printed.
ExtensionRelease::~ExtensionRelease() {
  HookError error;
  call_hook(runtime.extension, &Extension::release_runtime, error, runtime);
  if (error.set) std::fprintf(stderr, "zaqmire: extension hook %s: %s\n", "release_runtime", error.message.c_str());
}

namespace {

// Comes before all other loading. The extension's startup hook runs last here, so it finds the
// display started and the web links chosen.
void set_up(Runtime& runtime) {
  const LoadingPhase phase{"runtime.setup"};
  start_session_display(runtime);
  choose_web_links(runtime.web_links.make(), runtime.options);
  call_hook_or_raise(runtime.extension, &Extension::startup, runtime);
}

void load_front_end(Runtime& runtime) {
  const LoadingPhase phase{"runtime.frontend"};
  // Has to stay ahead of `load_all_sounds`, since the check of the audio routing wants its turn
  // before there is any sound.
  if (runtime.options.check_audio_routing) run_modes().before_any_sound(runtime.options);
  load_all_sounds(runtime);
  register_screens(runtime);
  // Extensions are told only once the sounds are loaded and the screens registered, but before the
  // preference file is read.
  call_hook_or_raise(runtime.extension, &Extension::ready, runtime);
  load_preference_file(runtime);
  start_user_folder(runtime);
}

// The inner blocks end the maps phase and the language phase before the next one begins, while
// `runtime.catalogs` lasts over all of them. The sides phase needs no block, as it runs to the end
// of the function.
void load_catalogues(Runtime& runtime) {
  const LoadingPhase phase{"runtime.catalogs"};
  load_logo_textures(frontend_view(runtime), runtime.assets);
  {
    const LoadingPhase maps{"runtime.maps"};
    discover_first_map(runtime);
  }
  {
    const LoadingPhase language{"runtime.language"};
    start_language(runtime);
  }
  const LoadingPhase sides{"runtime.sides"};
  load_side_table(frontend_session(runtime), runtime.sides.make(), runtime.assets);
  require_side_files(runtime);
}

}  // namespace

// Does all the loading, so a `Runtime` that exists is ready to run. If a step throws, the
// destructor below does not run, only those of the members already built; whatever a step acquires
// must therefore be released by a member.
Runtime::Runtime(Options options_given, AssetStore& asset_store, const Extension& extensions, SDL_Window* window,
                 SDL_Renderer* renderer, RendererHost* host)
    : given_options(std::make_unique<Options>(std::move(options_given))), assets(asset_store), extension(extensions) {
  // Both must be given to be used; a window without a renderer, or the reverse, is ignored, and so
  // is `host` then. `borrowed` keeps `SdlObjects` from destroying what the caller still owns.
  if (window && renderer) {
    sdl.window = window;
    sdl.renderer = renderer;
    sdl.borrowed = true;
    if (host) take_renderer_names(*this, host);
  }
  unit_sound_catalog(*this);  // a game whose catalogue is damaged is refused now, not in its first match
  set_up(*this);
  load_front_end(*this);
  load_catalogues(*this);

  load_frontend_preferences(*this);
  load_engine_settings(*this);
  load_view_settings(*this);
  install_game_text_hooks(*this);
  start_presentation_pack(*this);
  apply_saved_gamma(*this);
  apply_saved_volumes(*this);
  start_frontend(*this);
  // Must stay the last step: any failure above throws past it, so a game that could not be started
  // is never remembered as the chosen one.
  remember_chosen_game(*preferences.get(), options);  // now that it has proved itself
}

// Dialogs outlive a program that starts anew, but not what they know of it.
Runtime::~Runtime() {
  // The dialogs are reset first, and then the host is replaced by an empty one, so that nothing of
  // this `Runtime` is called after it is gone.
  ui::frontend_dialogs::reset_dialogs();
  ui::frontend_dialogs::dialogs_bind_host({});
}

}  // namespace zq::app
