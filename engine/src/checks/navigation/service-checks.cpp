/*
 * Tries the services and hooks offered to extensions, first on the main menu and then across a
 * match started from the skirmish menu. `ServiceCheck` keeps the real hooks and screen registry,
 * and the functions named `probe_` take their places and record calls in the one shared `probe`.
 * The functions named `try_` send an event or call a service, then read those counts to see
 * whether it was passed on, put off until `apply_screen_request`, or refused. The counts run on
 * within one check, so a `try_` function relies on what ran before it.
 */
#include "checks/navigation/service-checks.h"

#include <SDL3/SDL.h>

#include "app/controls/input/dispatch.h"
#include "app/core/runtime/runtime.h"
#include "app/match/menus/match-menus.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/runtime-services.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/sound/sounds.h"
#include "base/scoped-value.h"
#include "checks/front-end/screen-driver.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "ui/dialogs/dialog-input.h"

namespace zq::app {
namespace {

using ui::frontend_state::Query;
using ui::frontend_state::Step;

// All hooks of the table share one `user_data`, which stays that of the real extensions.
struct Probe {
  // The answer that the probe gives to a close request: true means that the extension has dealt
  // with it and the run goes on.
  bool close_answer = false;
  i32 close_requests = 0, frontend_entries = 0, matches_left = 0, setup_runs = 0;
  // What the launch is said to have given; null stands for nothing given. The pointers are
  // borrowed, so the text must live as long as a hook may read them.
  const char *nickname = nullptr, *game_name = nullptr, *return_label = nullptr;
  u32 query_answer = 0;
  // The real setup step of the main menu, which the probe runs after counting.
  StepBinding setup;
  // The hook that was in place before the probe. It must be set before `probe_match_event` is
  // installed, as that calls it without asking.
  decltype(Extension::match_event) next_match_event;
} probe;

bool probe_close_requested(void*, Runtime&) {
  ++probe.close_requests;
  return probe.close_answer;
}

void probe_frontend_entry(void*, FrontendEntry& entry) {
  ++probe.frontend_entries;
  entry = {probe.game_name, probe.nickname};
}

const char* probe_return_label(void*) { return probe.return_label; }

// Adds 1 for a match that is left and 0 for other events. All events go on to the real hook with
// the `user` pointer that belongs to it.
void probe_match_event(void* user, Runtime& runtime, MatchEvent event) {
  probe.matches_left += event == MatchEvent::left;
  probe.next_match_event(user, runtime, event);
}

// The binding's own pointer is ignored in favour of the one in `probe.setup`, so the real step
// gets its own context and the menu is really set up.
void probe_setup_step(const ScreenContext& context, void*) {
  ++probe.setup_runs;
  probe.setup.callback(context, probe.setup.user);
}

// Answers 0 when the context lacks the runtime or the services, so that an incomplete context
// shows up as a wrong answer.
u32 probe_query(const ScreenContext& context, void*) {
  return context.runtime && context.services ? probe.query_answer : 0;
}

// Hooks and registry are the probes' while it lives, and no wish to quit outlives it.
class ServiceCheck : public ScreenDriver {
 public:
  // The scoped values are given the present value twice: as the thing to keep and as the value to
  // begin with. Nothing changes until a check replaces a part, and the kept copy comes back at the
  // end.
  ServiceCheck(Runtime& program, std::string topic)
      : ScreenDriver(program, std::move(topic)),
        services(*screen_context(program).services),
        hooks_(program.extension, program.extension),
        steps_(program.screens.steps, program.screens.steps),
        queries_(program.screens.query_count, program.screens.query_count) {
    const StepBinding* setup = step_find(runtime.screens, Step::set_up_main_menu);
    require(setup, "the main menu's setup step has no binding");
    probe = {};
    // Has to be a copy. `probe_setup` overwrites the callback in the registry, and a mere pointer
    // to that binding would make the probe call itself without end.
    probe.setup = *setup;
  }
  ~ServiceCheck() { forget_requests(); }

  // Takes back whatever the checks asked for, with the exit code and message, so that a quit made
  // for a test does not end the real run. It also serves between two tries, to begin the next from
  // a clean state.
  void forget_requests() const {
    RunState& state = runtime.state;
    state.quit = state.quit_requested = state.frontend_run_requested = false;
    state.exit_code = 0;
    state.quit_message.clear();
  }

  // Only the callback is exchanged; step and user pointer stay as they are. Changes go into the
  // live registry and are undone with `steps_`.
  void probe_setup() const {
    for (StepBinding& binding : runtime.screens.steps)
      if (binding.step == Step::set_up_main_menu) binding.callback = probe_setup_step;
  }

  // Sends a bare event of the given type. The handler reports the end of the run by clearing the
  // flag, so true means that the run goes on.
  bool runs_on_after(u32 type) const {
    SDL_Event event{};
    event.type = type;
    bool still_running = true;
    handle_sdl_event(runtime, event, still_running);
    return still_running;
  }

  bool on(Screen screen) const { return runtime.state.screen == screen; }
  bool quitting() const { return runtime.state.quit; }

  const RuntimeServices& services;

 private:
  base::ScopedValue<Extension> hooks_;
  base::ScopedValue<decltype(ScreenRegistry::steps)> steps_;
  base::ScopedValue<u32> queries_;
};

// --- On the main menu ---

// Loads the preferences anew from what they were.
struct KeptPreferences {
  Runtime& runtime;
  // Copied from `runtime`, which therefore has to be declared before it.
  const PreferenceStore kept = runtime.preferences.make();

  // The values go back first, because the load step fills the session from them. `changed` is set
  // last, so that whatever the load does to it is overwritten.
  ~KeptPreferences() {
    PreferenceStore& store = runtime.preferences.make();
    store.values = kept.values;
    run_frontend_step(runtime, Step::load_preferences);
    store.changed = kept.changed;
  }
};

// On the main menu an answered request keeps the run going and a declined one ends it. The count
// tells whether the hook was asked: 1 after the first request and 2 after the second.
void try_close_requests(const ServiceCheck& check) {
  Runtime& runtime = check.runtime;
  runtime.extension.close_requested = probe_close_requested;
  probe.close_answer = true;
  check.require(check.runs_on_after(SDL_EVENT_WINDOW_CLOSE_REQUESTED) && !check.quitting() &&
                    check.on(Screen::main_menu) && probe.close_requests == 1,
                "a close request the extension answered ended the run");
  probe.close_answer = false;
  check.require(!check.runs_on_after(SDL_EVENT_WINDOW_CLOSE_REQUESTED) && probe.close_requests == 2,
                "a close request the extension declined did not end the run on the main menu");
  // Without a window the system's quit must end the run unasked, so the count stays at 2. With a
  // window this part is left out.
  if (!runtime.sdl.window) {
    check.require(!check.runs_on_after(SDL_EVENT_QUIT) && probe.close_requests == 2,
                  "the system's quit without a window was offered to the extension");
  }
  runtime.extension.close_requested = {};
  check.require(!check.runs_on_after(SDL_EVENT_WINDOW_CLOSE_REQUESTED),
                "a close request without the hook did not end the run");
}

// The service may only note the wish, as it is called from inside a screen's callback; the run
// ends when `apply_screen_request` handles it. The status is 5, so that it cannot be mistaken for
// the 0 of an ordinary end.
void try_quit(const ServiceCheck& check) {
  constexpr i32 status = 5;
  Runtime& runtime = check.runtime;
  check.services.quit(&runtime, "the reason the screen service check gives quit", status);
  check.require(!check.quitting(), "quit ended the run inside the callback");
  apply_screen_request(runtime);
  check.require(check.quitting() && runtime.state.exit_code == status && check.on(Screen::main_menu) &&
                    !runtime.state.quit_requested,
                "quit did not end the run with its status");
  check.forget_requests();
}

// Needs the headless run that the caller sets up, in which the alternate route has to stay silent.
// A null name is sent down the same route and must leave no loop either.
void try_sounds(const ServiceCheck& check) {
  Runtime& runtime = check.runtime;
  const Sounds& heard = sounds(runtime);
  check.services.stop_sounds(&runtime);
  check.require(!heard.player.has_loop() && !heard.player.playing(), "stop_sounds left a sound playing");
  check.services.play_sound_alternate(&runtime, "BGM");
  check.services.play_sound_alternate(&runtime, nullptr);
  check.require(!heard.player.has_loop(), "the alternate route played in a headless run");
}

// Three readings of one count: 0 after the requests shows that they are put off, 1 after applying
// shows that two of them make a single pass, and still 1 after applying again shows that the
// request was used up.
void try_frontend_pass(const ServiceCheck& check) {
  Runtime& runtime = check.runtime;
  check.probe_setup();
  check.services.set_frontend_state(&runtime, ui::frontend_state::at::main_menu);
  check.services.set_frontend_signal(&runtime, 0);
  check.services.run_frontend(&runtime);
  check.services.run_frontend(&runtime);
  check.require(probe.setup_runs == 0, "run_frontend ran the dispatcher at once");
  apply_screen_request(runtime);
  check.require(probe.setup_runs == 1 && !runtime.state.frontend_run_requested && check.on(Screen::main_menu),
                "two requests did not make one pass that set the main menu up again");
  apply_screen_request(runtime);
  check.require(probe.setup_runs == 1, "a frontend pass ran without a request");
}

// Asks the same query before and after binding it. The first answer must be 0, which also proves
// that nobody else has bound the number; the second must be the probe's value, which is not 0 and
// so differs from the unbound case.
void try_query(const ServiceCheck& check) {
  constexpr auto nobodys = static_cast<Query>(767);
  Runtime& runtime = check.runtime;
  const auto answer = [&] { return frontend_hosts(runtime).query(nobodys, frontend_session(runtime).state); };
  probe.query_answer = 24'301;
  check.require(answer() == 0, "an unbound query did not answer 0");
  // The check keeps the registry's query count and puts it back when it ends, so this binding does
  // not stay.
  check.require(query_register(runtime.screens, nobodys, probe_query, nullptr), "the probe query was not registered");
  check.require(answer() == probe.query_answer, "a bound query did not answer the dispatcher");
}

void try_nicknames(const ServiceCheck& check) {
  Runtime& runtime = check.runtime;
  const auto& preferences = frontend_session(runtime).preferences;
  // Loads the preferences again with the given nickname and answers a copy of what the session
  // then holds.
  const auto nickname_after = [&](const char* given) {
    probe.nickname = given;
    run_frontend_step(runtime, Step::load_preferences);
    return preferences.nickname;
  };
  runtime.extension.frontend_entry = probe_frontend_entry;
  probe.game_name = "Room";
  // The load runs in the first operand, and `&&` goes from left to right, so the game name and the
  // count are read after it.
  check.require(
      nickname_after("Visitor") == "Visitor" && preferences.game_name == "Room" && probe.frontend_entries == 1,
      "the preferences load did not take the launch's nickname and game name once");
  // The name has 20 characters, and the first 16 are "NicknameOfTwenty".
  check.require(nickname_after("NicknameOfTwentyChar") == "NicknameOfTwenty", "a long nickname was not cut to 16");
  // Put in the store after the long name, so that the two loads below have a known name to fall
  // back on. Null and an empty text must both lead to it.
  write_preference_text(runtime, general_preferences, "Nickname", "Stored");
  check.require(nickname_after(nullptr) == "Stored" && preferences.game_name == "Room",
                "a launch without a nickname did not keep the stored one");
  check.require(nickname_after("") == "Stored", "an empty nickname replaced the stored one");
}

// --- In a match ---

constexpr std::size_t kept_label_length = 31;

// The hook is given another label first, yet "Portal" must still be there: the match start took a
// copy and does not ask again. Taking the label anew cuts 40 letters to 31. That label in turn
// outlasts the null given to the hook, until the next take empties it. The pointer is set to null
// before `long_label` goes.
void try_return_label(const ServiceCheck& check) {
  Runtime& runtime = check.runtime;
  const std::string long_label(40, 'L');
  probe.return_label = long_label.c_str();
  check.require(return_label(runtime) == "Portal", "the match start did not keep the return label");
  take_return_label(runtime);
  probe.return_label = nullptr;
  check.require(return_label(runtime).size() == kept_label_length, "a long label was not cut to the menus' length");
  take_return_label(runtime);
  check.require(return_label(runtime).empty(), "no label left one kept");
}

// In a match neither answer ends the run. An answered request must leave no menu and no further
// dialog, while a declined one opens the question YESORNO. Escape then closes it, so that the next
// try begins without a menu.
void try_close_requests_in_match(const ServiceCheck& check) {
  Runtime& runtime = check.runtime;
  const auto dialogs = ui::frontend_dialogs::dialog_count();
  runtime.extension.close_requested = probe_close_requested;
  probe.close_answer = true;
  check.require(check.runs_on_after(SDL_EVENT_WINDOW_CLOSE_REQUESTED) && !check.quitting() &&
                    !match_menu_shown(runtime) && ui::frontend_dialogs::dialog_count() == dialogs &&
                    probe.close_requests == 1,
                "a close request the extension answered asked in the match");
  probe.close_answer = false;
  check.require(check.runs_on_after(SDL_EVENT_WINDOW_CLOSE_REQUESTED) && match_menu_shown(runtime) &&
                    top_panel_is("YESORNO") && probe.close_requests == 2,
                "a close request the extension declined did not ask to surrender");
  press_check_key(runtime, SDLK_ESCAPE);
  release_check_key(runtime, SDLK_ESCAPE);
  check.require(!match_menu_shown(runtime), "Escape did not close the surrender confirmation");
}

// In the state of the main menu, where a pass would set that up.
void try_frontend_pass_in_match(const ServiceCheck& check) {
  Runtime& runtime = check.runtime;
  ui::frontend_state::State& state = frontend_session(runtime).state;
  // The services below write into the front end's state, so the whole of it is kept and put back
  // when the try ends.
  const base::ScopedValue kept{state, state};
  check.probe_setup();
  check.services.set_frontend_state(&runtime, ui::frontend_state::at::main_menu);
  check.services.set_frontend_signal(&runtime, 0);
  check.services.run_frontend(&runtime);
  apply_screen_request(runtime);
  // The request must be dropped and not saved up: the flag is cleared though no setup ran, or else
  // the pass would come as soon as the match is left.
  check.require(probe.setup_runs == 0 && !runtime.state.frontend_run_requested && check.on(Screen::match),
                "a frontend pass ran in a match");
}

// Quits with the preferences open over the match. The callback itself must leave the match
// standing; applying the request then leaves it, which the hook sees exactly once, and ends the
// run with status 7. No message is given this time.
void try_quit_in_match(const ServiceCheck& check) {
  constexpr i32 status = 7;
  Runtime& runtime = check.runtime;
  show_match_pause_menu(runtime);
  activate_pause_gadget(runtime, "PREFS");
  check.require(engine_settings_dialog(runtime), "PREFS did not open the preferences over the match");
  check.services.quit(&runtime, nullptr, status);
  check.require(runtime.match && !check.quitting() && probe.matches_left == 0,
                "quit left the match inside the callback");
  apply_screen_request(runtime);
  check.require(check.quitting() && runtime.state.exit_code == status && !runtime.match && probe.matches_left == 1,
                "quit in a match did not leave it before ending the run");
  // Leaving the match must also close what lay over it, as the preferences and the pause menu
  // would otherwise still be open when another match starts.
  check.require(!engine_settings_dialog(runtime) && !match_menu_shown(runtime),
                "the preferences open as the match went stayed open for the next match");
}

}  // namespace

void check_screen_services(Runtime& runtime) {
  const KeptPreferences preferences{runtime};  // goes last, when the real hooks are back
  const ServiceCheck check{runtime, "screen service check"};
  check.require(check.on(Screen::main_menu) && !runtime.match, "needs the main menu with no match");
  try_close_requests(check);
  try_quit(check);
  try_sounds(check);
  try_frontend_pass(check);
  try_query(check);
  try_nicknames(check);
  check.tell(
      "close requests answered and declined, quit's status, sound stops, one frontend pass for two requests, a query "
      "binding and the launch's nickname");
}

// Starts on the skirmish menu, enters a match with the probes in place and ends on that menu
// again. The quit comes last among the tries, because it takes the match away from the others.
void check_launch_services(Runtime& runtime) {
  const ServiceCheck check{runtime, "launch service check"};
  check.require(check.on(Screen::skirmish), "needs the skirmish menu");
  // The real hook is read before the probe replaces it. The probes have to be in place before
  // Start is pressed, since the return label is taken as the match begins.
  probe.next_match_event = runtime.extension.match_event;
  probe.return_label = "Portal";
  runtime.extension.return_label = probe_return_label;
  runtime.extension.match_event = probe_match_event;
  exercise_click(runtime, "Start");
  check.require(check.on(Screen::match) && runtime.match, "Start did not enter a match");
  try_return_label(check);
  try_close_requests_in_match(check);
  try_frontend_pass_in_match(check);
  try_quit_in_match(check);
  // The last try has left the match and set the wish to quit. Both are tidied up here, so that the
  // caller can go on from the skirmish menu.
  check.forget_requests();
  return_to_skirmish_menu(runtime);
  check.tell(joined("the return label kept at the match start and cut to ", kept_label_length,
                    " characters, close requests in the match, no frontend pass there, and quit leaving the match "
                    "first with its preferences"));
}

}  // namespace zq::app
