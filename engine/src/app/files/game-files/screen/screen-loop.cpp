// The loop of the game-files screen: events, workers and pictures.
#include <algorithm>
#include <cmath>

#include "app/drawing/renderer/renderer-host.h"
#include "app/files/game-files/screen/language-dialog.h"
#include "app/files/game-files/screen/screen-state.h"
#include "app/files/game-files/sheet-painter.h"

namespace zq::app {

using game_files::RunPhase;
using game_files::ScanPhase;
using State = GameFilesScreen::State;
using ui::game_files::Control;
using ui::game_files::Key;

namespace {

// The waits in milliseconds: a frame for a pass hook or the start stage, longer while a picker is
// open, longest while a worker or moving values need a look now and then.
constexpr i32 frame_ms = 16, picker_ms = 100, worker_ms = 250;

// The type is registered on the first call and then shared by the sender and `handle_event`.
Uint32 wake_event() {
  static const Uint32 type = SDL_RegisterEvents(1);
  return type;
}

// Held down, a key that presses buttons would also answer the question that it has opened.
std::optional<Key> press_of(const SDL_KeyboardEvent& key, Key meaning) {
  return key.repeat ? std::nullopt : std::optional{meaning};
}

// Only the keys that press buttons ignore repeats; Tab and the scrolling keys go on while they are
// held.
std::optional<Key> key_of(const SDL_KeyboardEvent& key) {
  switch (key.key) {
    case SDLK_TAB:
      return key.mod & SDL_KMOD_SHIFT ? Key::previous : Key::next;
    case SDLK_RETURN:
    case SDLK_KP_ENTER:
      return press_of(key, Key::activate);
    case SDLK_PERIOD:
      return key.mod & SDL_KMOD_GUI ? std::optional{Key::back} : std::nullopt;
    case SDLK_ESCAPE:
      return Key::back;
    case SDLK_UP:
      return Key::scroll_up;
    case SDLK_DOWN:
      return Key::scroll_down;
    case SDLK_PAGEUP:
      return Key::page_up;
    case SDLK_PAGEDOWN:
      return Key::page_down;
    case SDLK_SPACE:
      return press_of(key, Key::activate_focus);
    default:
      return {};
  }
}

bool in_start_stage(const GameFilesScreenRequest& request) {
  return request.renderer_host && request.renderer_host->start_stage_open();
}

}  // namespace

// Carries no data: the event ends the wait in `pass`, and `handle_event` marks the picture as
// dirty. SDL lets any thread push events, so a picker may answer from its own.
void wake_game_files_screen() {
  SDL_Event event{};
  event.type = wake_event();
  SDL_PushEvent(&event);
}

void State::pass() {
  SDL_Event event;
  // A picture that is due means no waiting at all; -1 waits until an event comes, which is why
  // picker answers and returns to the foreground send a wake event.
  const i32 wait = dirty ? 0 : request.pass_hook ? frame_ms : player_wait_ms().value_or(-1);
  for (bool more = SDL_WaitEventTimeout(&event, wait); more; more = SDL_PollEvent(&event)) {
    handle_event(event);
    // Events behind the one that settled the result stay in the queue.
    if (result) return;
  }
  deliver_picker_answer();
  poll_scan();
  poll_run();
  // Follows `poll_run`, so that a restart which `take_stop` has just asked for is seen in the same
  // pass.
  take_return();
  dirty |= window.refresh_viewport();
  // `dirty` paints at once, `animating` only when 250 ms have passed since the last picture.
  const bool due = dirty || (animating && SDL_GetTicks() - last_paint >= worker_ms);
  if (due) repaint();
  // While the start stage is open, each pass presents, even without a new picture.
  if (due || in_start_stage(request)) present();
  if (request.pass_hook) request.pass_hook(facade);
  if (quit_asked) result = GameFilesResult::quit;
}

// No value means that nothing needs watching and the loop may sleep until an event. The shortest
// need is asked first.
std::optional<i32> State::player_wait_ms() const {
  if (in_start_stage(request)) return frame_ms;
  if (picker) return picker_ms;
  const bool working = (scan && scan_view.phase == ScanPhase::looking) || (run && run_view.phase < RunPhase::checked);
  return working || animating ? std::optional{worker_ms} : std::nullopt;
}

// --- Input ---

void State::handle_event(const SDL_Event& event) {
  if (event.type == SDL_EVENT_QUIT || event.type == SDL_EVENT_WINDOW_CLOSE_REQUESTED) {
    result = GameFilesResult::quit;
    return;
  }
  const auto key = event.type == SDL_EVENT_KEY_DOWN ? key_of(event.key) : std::nullopt;
  // The pointer is shown key events too, so it misses nothing; events that neither of the two
  // takes may still concern the window.
  const auto input = pointer.take(event, window.viewport());
  if (!key && !input) {
    dirty |= window.take_window_event(event.type) || event.type == wake_event();
    return;
  }
  const Step step = model.step;
  const auto sheet = model.sheet;
  key ? take_outcome(ui::game_files::press_key(model, interaction, layout, *key)) : take_pointer(*input);
  // A second click or key that waits in the queue must not meet buttons that are gone.
  if (model.step != step || model.sheet != sheet) lay_out_now();
}

void State::take_pointer(const PointerInput& input) {
  const auto under_pointer = [&] {
    // The reach is given in points and scaled to the layout: 10 points at a scale of 2 would be
    // 20.
    return hit_test(layout.sheet, input.point(),
                    static_cast<i32>(std::lround(finger_reach_points * layout.sheet.scale)));
  };
  switch (input.kind) {
    case PointerInput::Kind::down:
      press.emplace(input);
      return take_outcome(press_down(interaction, layout, under_pointer()));
    case PointerInput::Kind::move: {
      const i32 points = press ? press->move_to(input.y, layout.sheet) : 0;
      if (!press || !press->dragging()) return;
      // A drag is no click: releasing over no control takes the press back before the sheet
      // scrolls.
      take_outcome(press_up(model, interaction, layout, {}));
      return take_outcome(scroll(model, layout, static_cast<f32>(points)));
    }
    case PointerInput::Kind::up:
    case PointerInput::Kind::cancelled: {
      press.reset();
      // A button counts only when the press ends on the control where it began; a cancelled press
      // ends on none.
      const bool on_it = input.kind == PointerInput::Kind::up && under_pointer() == interaction.pressed;
      return take_outcome(press_up(model, interaction, layout, on_it ? interaction.pressed : Control{}));
    }
    case PointerInput::Kind::wheel:
      return take_outcome(scroll(model, layout, -input.notches * wheel_notch_points));
  }
}

// Devices tell of these moments only here: a program that goes away may not come to its queue any more.
bool State::lifecycle_watch(void* state, SDL_Event* event) {
  // SDL runs a watch on the thread that adds the event. The flags below have no lock, so only the
  // main thread may touch them.
  if (!SDL_IsMainThread()) return true;
  State& screen = *static_cast<State*>(state);
  const bool leaves = event->type == SDL_EVENT_WILL_ENTER_BACKGROUND || event->type == SDL_EVENT_DID_ENTER_BACKGROUND;
  // Two events announce leaving. `active` lets only the first one through, so the copy's phase is
  // noted once.
  if (leaves && screen.active) {
    screen.active = false;
    screen.copying_when_away = screen.run && screen.run_view.phase == RunPhase::copying;
  } else if (event->type == SDL_EVENT_DID_ENTER_FOREGROUND && !screen.active) {
    // Only flags are set here; `take_return` acts on them in the pass that the wake event brings
    // about.
    screen.active = screen.came_back = screen.dirty = true;
    wake_game_files_screen();
  }
  return true;
}

// --- Pictures ---

void State::lay_out_now() { layout = lay_out(model, window.viewport(), game_files_measure(window.fonts())); }

void State::repaint() {
  lay_out_now();
  // Needs the fresh layout, since it marks the controls in that very sheet.
  mark_interaction(layout.sheet, interaction);
  window.paint(layout.sheet);
  dirty = animating = false;
  last_paint = SDL_GetTicks();
}

void State::present() {
  // Nothing is presented in the background, and only a frame that was really presented is noted.
  if (active && window.present() && request.renderer_host) request.renderer_host->note_presented_frame();
}

void State::open_language() {
  if (!language) return;
  // The dialog lies over what the canvas holds, so the canvas is brought up to date first.
  repaint();
  language_open = true;
  GameFilesLanguageRequest asked{window, *language, request.preferences_file, [this] { present(); }};
  if (request.pass_hook) {
    asked.tick = [this] {
      request.pass_hook(facade);
      // Cancels the dialog when the hook has asked to quit; `pass` then turns `quit_asked` into
      // the result.
      return !quit_asked;
    };
  }
  run_game_files_language_dialog(asked);
  language_open = false;
  pointer = {};  // the dialog may have taken the end of a press
  press.reset();
  take_platform_words();
  dirty = true;
}

}  // namespace zq::app
