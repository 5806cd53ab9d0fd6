/*
 * Answers events of the main menu: it asks the host about one button after the other, and the
 * first that was pressed decides what happens. Most choices leave a signal in
 * state.pending_signal. Sounds, messages, documents and input go through the host, and a choice
 * that can't be carried out sets no signal.
 */
#include "ui/frontend-state/main-menu.h"

namespace zq::ui::frontend_state::main_menu {
namespace {

// Without permission or a target the message is dropped silently, so a choice may fail with
// nothing shown.
void tell(Host& host, const Environment& environment, Message message) {
  if (environment.messages_allowed && environment.target) host.show_message(environment.target, message);
}

bool movie_available(Host& host, const Environment& environment) {
  if (host.application_flags() & movies_allowed) return true;
  tell(host, environment, Message::no_movies);
  return false;
}

void choose_multiplayer(State& state, Host& host, const Environment& environment) {
  host.play_sound(Sound::big_button, 0);
  host.select_cursor_animation(cursor::hourglass);
  host.prepare_multiplayer();
  const std::string path = host.resolve_resource({"maps", "multiplay", "tdf"});
  const DocumentHandle document = host.construct_document();
  if (host.load_document(document, path)) {
    state.pending_signal = signal::multiplayer;
    host.reset_after_multiplayer_selection();
  } else {
    tell(host, environment, Message::last_fault);
  }
  // Reached whether or not loading worked, so that the document is destroyed on both paths.
  host.destroy_document(document);
}

void choose_intro(State& state, Host& host, const Environment& environment) {
  host.play_sound(Sound::small_button, 0);
  if (!movie_available(host, environment)) return;
  host.select_cursor_animation(cursor::hourglass);
  // A negative key state means that the key is down. It is read before the input is drained.
  state.intro_shift_held = host.shift_key_state() < 0;
  host.drain_input();
  host.check_frontend_integrity();
  state.state = at::intro;
  host.check_frontend_integrity();
  // Unlike the other choices, the intro changes state.state here and sets both signals.
  state.signal = state.pending_signal = signal::entered;
}

}  // namespace

void handle_event(State& state, const Event& event, Host& host) {
  const Environment environment = host.environment();
  if (event.code == menu_left) return host.release_sparks();
  const auto pressed = [&](Button button) { return host.button_result(event.menu, button); };
  if (pressed(Button::single_player)) {
    host.play_sound(Sound::big_button, 0);
    host.select_cursor_animation(cursor::hourglass);
    state.pending_signal = signal::single_player;
  } else if (pressed(Button::multiplayer)) {
    choose_multiplayer(state, host, environment);
  } else if (pressed(Button::intro)) {
    choose_intro(state, host, environment);
  } else if (pressed(Button::exit)) {
    host.play_sound(Sound::exit, 0);
    host.select_cursor_animation(cursor::hourglass);
    state.pending_signal = signal::exit;
  } else if (pressed(Button::credits)) {
    host.play_sound(Sound::small_button, 0);
    if (!movie_available(host, environment)) return;
    host.select_cursor_animation(cursor::hourglass);
    state.pending_signal = signal::credits;
  } else {
    host.default_event(event.menu);
  }
}

}  // namespace zq::ui::frontend_state::main_menu
