/*
 * Tells the player which content the game lacks and offers a link to the website.
 * show_missing_content picks the text and show_linked_notice opens the box, whose callback runs
 * once the player has chosen: it opens the link or sets `return_due`. run_pending_notice_return
 * later takes that flag and brings back the main menu. Links pass through the function that
 * choose_web_links stores in the shared WebLinkState; until it has been called, open_web_link does
 * nothing.
 */
#include "app/screens/notices/start-notices.h"

#include <SDL3/SDL.h>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/files/user-folder/player-folder.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "base/enum-rows.h"
#include "data/languages.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

constexpr std::string_view website = "https://zaqmire.example/";

constexpr base::EnumRow<MissingContent, const char*> missing_texts[] = {
    {MissingContent::skirmish_maps, "This game includes no skirmish maps, so skirmish is not available."},
    {MissingContent::multiplayer_maps, "This game includes no multiplayer maps, so multiplayer is not available."},
    {MissingContent::further_missions, "Campaign complete. This game includes no further missions."}};
// Stops the build when a row is out of the order of the enum.
static_assert(base::rows_in_order(missing_texts));

}  // namespace

void choose_web_links(WebLinkState& state, const Options& options) {
  if (unwatched_run(options)) {
    // Keeps a reference to the state it is stored in, so that state must stay where it is for as
    // long as the function is used. Answering true keeps an error out of the status text.
    state.open = [&state](const std::string& url) {
      state.noted.push_back(url);
      return true;
    };
  } else {
    state.open = [](const std::string& url) { return SDL_OpenURL(url.c_str()); };
  }
}

void open_web_link(const WebLinkState* links, RunState& state, std::string_view url) {
  const std::string text{url};
  if (!links || !links->open || links->open(text)) return;
  state.status_text = "cannot open " + text + ": " + SDL_GetError();
}

std::string web_link_caption(std::string_view url) {
  // Takes off one scheme at most, and below one closing slash; a path after the host stays in the
  // caption.
  for (const std::string_view scheme : {"https://", "http://"}) {
    if (url.starts_with(scheme)) {
      url.remove_prefix(scheme.size());
      break;
    }
  }
  if (url.ends_with('/')) url.remove_suffix(1);
  return "Go to " + std::string{url};
}

void show_linked_notice(Runtime& runtime, const char* text, bool returns) {
  const std::string shown = ui::frontend_dialogs::own_text(text);
  const auto chosen = [&runtime, returns](ui::frontend_dialogs::NoticeChoice choice) {
    if (choice == ui::frontend_dialogs::NoticeChoice::action) {
      open_web_link(runtime.web_links.get(), runtime.state, website);
    } else if (returns) {
      runtime.web_links.make().return_due = true;
    }
  };
  // When the box cannot open, the plain message carries the text alone, without the link and
  // without the callback that asks for the return.
  if (!ui::frontend_dialogs::open_notice(screen_context(runtime), shown, web_link_caption(website), chosen)) {
    show_frontend_message(runtime, shown, 320);
  }
}

void show_missing_content(Runtime& runtime, MissingContent missing) {
  std::string text{data::languages::interface_text(base::said_of(missing_texts, missing))};
  // Maps may seem to be missing because one could not be read, so that reason is added for the two
  // kinds that concern maps.
  if (missing != MissingContent::further_missions) {
    const std::string why = unreadable_map(runtime.assets);
    if (!why.empty()) text += "\n\n" + why;
  }
  show_linked_notice(runtime, text.c_str(), true);
}

void run_pending_notice_return(Runtime& runtime) {
  WebLinkState* state = runtime.web_links.get();
  // The flag is cleared before the screen is looked at, so a request made on the main menu does
  // not linger and fire on a later screen.
  if (!state || !std::exchange(state->return_due, false) || runtime.state.screen == Screen::main_menu) return;
  FrontendSession& session = frontend_session(runtime);
  set_frontend_state(session.state, frontend_hosts(runtime), front::at::main_menu);
  set_app_mode(runtime, front::app_mode::front_end);
  run_frontend_states(runtime);
}

}  // namespace zq::app
