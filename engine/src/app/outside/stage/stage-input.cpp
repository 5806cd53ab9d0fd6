/*
 * Turns the words of a stage line into hand-made SDL events and feeds them to the program's own
 * event handling, so a scripted click or key is handled as input. Clicks and keys go through
 * dispatch, which also passes on a request to quit; pointer motion and text go straight to
 * handle_sdl_event. Each action reads and checks its words before it sends anything, and prints
 * its "stage:" line only after it has succeeded.
 */
#include "app/outside/stage/stage-input.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "app/controls/input/dispatch.h"
#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/runtime/runtime.h"
#include "app/match/console/chat-line.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/settings-state.h"
#include "ui/engine-settings/dialog/pages.h"

namespace zq::app {
namespace stage_input {
namespace {

// SDL mouse events have no field for modifiers, so a handler can learn of Shift only from SDL's
// global state. The old state is read before the constructor's body changes it, and comes back on
// every way out, exceptions included. A copy would restore it a second time, hence none is
// allowed.
struct HeldModifiers {
  SDL_Keymod before = SDL_GetModState();
  explicit HeldModifiers(SDL_Keymod more) { SDL_SetModState(static_cast<SDL_Keymod>(before | more)); }
  HeldModifiers(const HeldModifiers&) = delete;
  HeldModifiers& operator=(const HeldModifiers&) = delete;
  ~HeldModifiers() { SDL_SetModState(before); }
};

// The relative motion stays zero; only the position is told.
SDL_Event motion(f32 x, f32 y) {
  SDL_Event event{};
  event.type = SDL_EVENT_MOUSE_MOTION;
  event.motion.x = x;
  event.motion.y = y;
  return event;
}

SDL_Event button(const Click& click, bool down) {
  SDL_Event event{};
  event.type = down ? SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EVENT_MOUSE_BUTTON_UP;
  event.button.button = SDL_BUTTON_LEFT;
  event.button.down = down;
  event.button.clicks = 1;
  event.button.x = click.x;
  event.button.y = click.y;
  return event;
}

}  // namespace

// "5 7" gives a plain click and "5 7 Shift" one with left Shift. "5 7 Ctrl" and "5 7 Shift 9" both
// fail, so a mistyped line doesn't pass as a plain click.
Click parse_click(const StageCall& call) {
  constexpr const char* usage = ": click takes X Y [Shift]";
  Click click;
  call.read(usage, click.x, click.y);
  std::string word;
  if (!(call.arguments >> word)) return click;
  if (word != "Shift") call.fail(": click modifier must be Shift");
  if (call.arguments >> word) call.fail(usage);
  click.modifiers = SDL_KMOD_LSHIFT;
  return click;
}

void dispatch_click(const Click& click, const std::function<void(SDL_Event&)>& sink) {
  const HeldModifiers held{click.modifiers};
  // The loop copies each event because the sink takes a reference it may write to, and the
  // elements of the list are const.
  for (SDL_Event event : {motion(click.x, click.y), button(click, true), button(click, false)}) sink(event);
}

}  // namespace stage_input

namespace {

// Cuts the prefixes off the front of the key and returns them combined. Passes repeat until one
// finds nothing, so their order is free: "Ctrl+Shift+A" loses "Ctrl+" in the first pass, "Shift+"
// in the second, and the third ends with "A". Case matters.
SDL_Keymod take_prefixes(std::string_view& key) {
  constexpr struct {
    std::string_view prefix;
    SDL_Keymod modifier;
  } known[] = {
      {"Alt+", SDL_KMOD_LALT}, {"Shift+", SDL_KMOD_LSHIFT}, {"Ctrl+", SDL_KMOD_LCTRL}, {"Cmd+", SDL_KMOD_LGUI}};
  SDL_Keymod modifiers = SDL_KMOD_NONE;
  for (bool found = true; found;) {
    found = false;
    for (const auto& [prefix, modifier] : known) {
      if (!key.starts_with(prefix)) continue;
      key.remove_prefix(prefix.size());
      modifiers = static_cast<SDL_Keymod>(modifiers | modifier);
      found = true;
    }
  }
  return modifiers;
}

void dispatch(Runtime& runtime, SDL_Event& event) {
  bool running = true;
  dispatch_event(runtime, event, running);
  // The flag is local to this call, so the wish to end has to be carried over to the state, where
  // the main loop sees it.
  if (!running) runtime.state.quit = true;
}

// Sends the key down and then up. The modifiers travel in the events themselves; unlike for a
// click, SDL's global state stays as it is.
void press(Runtime& runtime, SDL_Keycode key, SDL_Keymod modifiers) {
  for (const bool down : {true, false}) {
    SDL_Event event{};
    event.type = down ? SDL_EVENT_KEY_DOWN : SDL_EVENT_KEY_UP;
    event.key.key = key;
    event.key.scancode = SDL_GetScancodeFromKey(key, nullptr);
    event.key.mod = modifiers;
    event.key.down = down;
    dispatch(runtime, event);
  }
}

void type(Runtime& runtime, const std::string& text) {
  SDL_Event event{};
  event.type = SDL_EVENT_TEXT_INPUT;
  // The event only borrows the characters, so the text must outlive the handling of it. It goes as
  // one event, however long it is.
  event.text.text = text.c_str();
  bool running = true;
  handle_sdl_event(runtime, event, running);
}

}  // namespace

void move_stage_pointer(const StageCall& call) {
  f32 x = 0, y = 0;
  call.read(": pointer takes X Y", x, y);
  SDL_Event event = stage_input::motion(x, y);
  bool running = true;
  handle_sdl_event(call.runtime, event, running);
  std::printf("stage: pointer %g %g\n", static_cast<f64>(x), static_cast<f64>(y));
}

void click_stage_pointer(const StageCall& call) {
  const stage_input::Click click = stage_input::parse_click(call);
  stage_input::dispatch_click(click, [&call](SDL_Event& event) { dispatch(call.runtime, event); });
  std::printf("stage: click %g %g%s\n", static_cast<f64>(click.x), static_cast<f64>(click.y),
              click.modifiers ? " Shift" : "");
}

void press_stage_key(const StageCall& call) {
  // The whole rest of the line is the key, since SDL has names with blanks such as "Left Shift".
  // It must stay alive and uncut: the view points into it, and the messages show it with its
  // prefixes.
  const std::string whole = call.rest();
  std::string_view name = whole;
  const SDL_Keymod modifiers = take_prefixes(name);
  const SDL_Keycode key = SDL_GetKeyFromName(std::string{name}.c_str());
  if (key == SDLK_UNKNOWN) call.fail(": no key " + whole);
  press(call.runtime, key, modifiers);
  std::printf("stage: key %s\n", whole.c_str());
}

// Leaves the text standing in the open line; no Enter follows, unlike in enter_console_text.
void type_into_chat(const StageCall& call) {
  const std::string text = call.rest();
  open_chat_line(call.runtime);
  if (!chat_open(call.runtime)) call.fail(": the chat line did not open");
  type(call.runtime, text);
  std::printf("stage: type %s\n", text.c_str());
}

void enter_console_text(Runtime& runtime, const std::string& text) {
  press(runtime, SDLK_RETURN, SDL_KMOD_NONE);
  // Checked before typing, as the text would otherwise go to whatever else takes input. These
  // errors carry no file and line, because callers without a stage line may come here too.
  if (!chat_open(runtime)) throw std::runtime_error("console check: Enter did not open the chat line");
  type(runtime, text);
  press(runtime, SDLK_RETURN, SDL_KMOD_NONE);
  if (chat_open(runtime)) throw std::runtime_error("console check: Enter did not submit the chat line");
}

void enter_console_line(const StageCall& call) {
  const std::string text = call.rest();
  enter_console_text(call.runtime, text);
  std::printf("stage: console %s\n", text.c_str());
}

void open_settings_section(const StageCall& call) {
  using namespace ui::engine_settings;
  const std::string section = call.rest();
  // The list depends on the devices in use at this moment, so a section found with touch or a
  // controller active may be missing without them, and the line then fails.
  const auto pages = dialog_pages(DialogKind::engine,
                                  {.touch = touch_controls_active(call.runtime), .controller = pad_used(call.runtime)});
  const auto page = std::find_if(pages.begin(), pages.end(), [&](Page one) { return page_name(one) == section; });
  if (page == pages.end()) call.fail(": the settings have no section " + section);
  engine_settings_state(call.runtime).last_page = *page;
  open_engine_settings_in_match(call.runtime, DialogKind::engine);
  if (!engine_settings_dialog(call.runtime)) call.fail(": the settings dialog did not open");
  std::printf("stage: settings %s\n", section.c_str());
}

}  // namespace zq::app
