/*
 * Passes a press to the skirmish screen's handler and turns an exception from it into a message,
 * with the setup screen built anew behind it.
 */
#include "app/mods/start-gaps.h"

#include <cstdio>
#include <exception>
#include <string>

#include "app/frontend/frontend-hosts.h"
#include "app/frontend/frontend-services.h"
#include "app/frontend/frontend-session.h"
#include "app/runtime/runtime.h"
#include "app/view/match-entry.h"

namespace zq::app {

void tell_incomplete_mod(Runtime&) {}
bool refuse_incomplete_mod_start(Runtime&, bool) { return false; }

bool start_skirmish_from_setup(Runtime& runtime, const ui::frontend_state::main_menu::Event& event) {
  FrontendSession& session = frontend_session(runtime);
  FrontendHosts& hosts = frontend_hosts(runtime);
  try {
    return front::skirmish_ui::handle_event(session.state, session.skirmish, session.preferences, session.skirmish_ui,
                                            event, hosts);
  } catch (const std::exception& error) {
    const std::string text = std::string{"Skirmish start failed: "} + error.what();
    std::fprintf(stderr, "zaqmire: %s\n", text.c_str());
    // The handler may have thrown after the match was made, so a half-started one is left before
    // the setup screen is rebuilt on the same session state.
    if (runtime.match) leave_match(runtime);
    setup(session.state, session.skirmish, session.preferences, session.skirmish_ui, hosts);
    show_frontend_message(runtime, text, 320);
    return false;
  }
}

}  // namespace zq::app
