// Events: a queue of our own. What SDL 2 reports is translated into it; what the program pushes keeps every field.
#include <algorithm>
#include <deque>
#include <list>
#include <mutex>
#include <utility>
#include <vector>

#include "layer.h"

namespace {

// Holds the program's SDL 3 event queue and fills it from SDL 2. SDL_PumpEvents and
// SDL_WaitEventTimeout read SDL 2's events and hand them to translate, whose helpers build SDL 3
// events. These, like the ones a program pushes, enter through put, which stamps them, shows them
// to the watches and stores them. SDL_PollEvent takes from the front and pumps only when the queue
// is empty. One Queue serves all threads; put and keep_text take its lock themselves, so their
// callers must not hold it.
struct Watch {
  SDL_EventFilter filter;
  void* user;
};
struct Queue {
  std::mutex lock;
  std::deque<SDL_Event> events;
  std::vector<Watch> watches;
  // A list, because its strings stay where they are while others are added or dropped; the
  // pointers in queued events depend on that.
  std::list<std::string> texts;  // what dropped and typed texts point to, newest last
  Uint32 wake = 0;               // SDL 2's event that only ends a wait
  // In SDL 2's milliseconds.
  Uint32 looked = 0;           // when it last read what the system tells
  // The largest value stands for "not reading now": an ordinary timestamp is below it, so
  // time_of_finger then keeps the event's own time.
  Uint32 looking_since = ~0u;  // while it does
};
// Allocated once and never destroyed, so the queue can still be used while static objects are
// being torn down at exit.
Queue& queue() {
  static auto* all = new Queue;
  return *all;
}

constexpr std::size_t most_events = 65535;
constexpr std::size_t most_texts = 4096;
// SDL 2's renderer moves finger events into its viewport and cuts them at its edges. It doesn't know them under these
// numbers, which SDL 2 leaves unused.
constexpr Uint32 finger_disguise = 0x80;

// Copies the text and returns a pointer that holds until most_texts newer ones have come or
// forget_events runs. Null becomes an empty string.
const char* keep_text(const char* text) {
  auto& all = queue();
  std::lock_guard guard{all.lock};
  all.texts.emplace_back(text ? text : "");
  if (all.texts.size() > most_texts) all.texts.pop_front();
  return all.texts.back().c_str();
}

// Watches run without the lock: they may push again.
bool put(SDL_Event event) {
  // The event is a copy, so a watch may change what gets queued without touching the caller's
  // event. The list of watches is copied too, so a watch may add or remove watches while the loop
  // runs. What a filter returns is ignored.
  auto& all = queue();
  std::vector<Watch> watches;
  {
    std::lock_guard guard{all.lock};
    watches = all.watches;
  }
  // Zero means "not dated yet". Events that come with a time, such as fingers or those a program
  // has stamped, keep it.
  if (!event.common.timestamp) event.common.timestamp = SDL_GetTicksNS();
  for (const Watch& watch : watches) watch.filter(watch.user, &event);
  std::lock_guard guard{all.lock};
  // Checked after the watches have run, so they see even an event that is then turned away.
  if (all.events.size() >= most_events) return layer::failed("Event queue is full");
  all.events.push_back(event);
  return true;
}

SDL_Event fresh(Uint32 type) {
  SDL_Event event{};
  event.type = type;
  return event;
}

void translate_window(const sdl2::SDL_WindowEvent& from) {
  const auto push = [&](SDL_EventType type) { layer::push_window_event(type, from.windowID, from.data1, from.data2); };
  switch (from.event) {
    case sdl2::SDL_WINDOWEVENT_SHOWN:
      return push(SDL_EVENT_WINDOW_SHOWN);
    case sdl2::SDL_WINDOWEVENT_HIDDEN:
      return push(SDL_EVENT_WINDOW_HIDDEN);
    case sdl2::SDL_WINDOWEVENT_EXPOSED:
      return push(SDL_EVENT_WINDOW_EXPOSED);
    case sdl2::SDL_WINDOWEVENT_MOVED:
      return push(SDL_EVENT_WINDOW_MOVED);
    // One SDL 2 event becomes two: the size in window units, then the size in pixels. On a display
    // scaled by 2, 800 by 600 may be followed by 1600 by 1200. If the window is already gone, the
    // second repeats the first one's numbers.
    case sdl2::SDL_WINDOWEVENT_SIZE_CHANGED: {
      push(SDL_EVENT_WINDOW_RESIZED);
      int w = from.data1, h = from.data2;
      if (auto* window = sdl2::SDL_GetWindowFromID(from.windowID)) sdl2::SDL_GetWindowSizeInPixels(window, &w, &h);
      return layer::push_window_event(SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED, from.windowID, w, h);
    }
    case sdl2::SDL_WINDOWEVENT_MINIMIZED:
      return push(SDL_EVENT_WINDOW_MINIMIZED);
    case sdl2::SDL_WINDOWEVENT_MAXIMIZED:
      return push(SDL_EVENT_WINDOW_MAXIMIZED);
    case sdl2::SDL_WINDOWEVENT_RESTORED:
      return push(SDL_EVENT_WINDOW_RESTORED);
    case sdl2::SDL_WINDOWEVENT_ENTER:
      return push(SDL_EVENT_WINDOW_MOUSE_ENTER);
    case sdl2::SDL_WINDOWEVENT_LEAVE:
      return push(SDL_EVENT_WINDOW_MOUSE_LEAVE);
    case sdl2::SDL_WINDOWEVENT_FOCUS_GAINED:
      return push(SDL_EVENT_WINDOW_FOCUS_GAINED);
    case sdl2::SDL_WINDOWEVENT_FOCUS_LOST:
      return push(SDL_EVENT_WINDOW_FOCUS_LOST);
    case sdl2::SDL_WINDOWEVENT_CLOSE:
      return push(SDL_EVENT_WINDOW_CLOSE_REQUESTED);
    case sdl2::SDL_WINDOWEVENT_ICCPROF_CHANGED:
      return push(SDL_EVENT_WINDOW_ICCPROF_CHANGED);
    case sdl2::SDL_WINDOWEVENT_DISPLAY_CHANGED:
      // SDL 2 counts displays from 0, while 0 is no valid display ID in SDL 3; so index 0 becomes
      // 1.
      return layer::push_window_event(SDL_EVENT_WINDOW_DISPLAY_CHANGED, from.windowID, from.data1 + 1);
    default:
      return;  // "resized" comes only for some changes; "size changed" always does
  }
}

void translate_key(const sdl2::SDL_KeyboardEvent& from) {
  SDL_Event event = fresh(from.type == sdl2::SDL_KEYDOWN ? SDL_EVENT_KEY_DOWN : SDL_EVENT_KEY_UP);
  event.key.windowID = from.windowID;
  event.key.scancode = SDL_Scancode(from.keysym.scancode);
  // The scancode goes over unchanged, but the key code may be replaced, so that shortcuts work
  // under layouts without Latin letters.
  event.key.key = layer::latin_key(event.key.scancode, SDL_Keycode(from.keysym.sym));
  event.key.mod = SDL_Keymod(from.keysym.mod);
  event.key.down = from.state == 1;
  event.key.repeat = from.repeat != 0;
  put(event);
}

void translate_mouse(const sdl2::SDL_Event& from) {
  if (from.type == sdl2::SDL_MOUSEMOTION) {
    SDL_Event event = fresh(SDL_EVENT_MOUSE_MOTION);
    const auto& m = from.motion;
    // Filled in the order of the struct's fields; the second zero is the timestamp, which put
    // fills in.
    event.motion = {SDL_EVENT_MOUSE_MOTION, 0, 0, m.windowID, m.which, m.state, float(m.x), float(m.y), float(m.xrel),
                    float(m.yrel)};
    put(event);
  } else if (from.type == sdl2::SDL_MOUSEWHEEL) {
    SDL_Event event = fresh(SDL_EVENT_MOUSE_WHEEL);
    const auto& w = from.wheel;
    event.wheel.windowID = w.windowID;
    event.wheel.which = w.which;
    // SDL 2 gives both the exact and the whole-step scroll amounts. The fractions go to x and y,
    // the steps to integer_x and integer_y.
    event.wheel.x = w.preciseX;
    event.wheel.y = w.preciseY;
    event.wheel.direction = SDL_MouseWheelDirection(w.direction);
    event.wheel.mouse_x = float(w.mouseX);
    event.wheel.mouse_y = float(w.mouseY);
    event.wheel.integer_x = w.x;
    event.wheel.integer_y = w.y;
    put(event);
  } else {
    // translate passes on only motion, wheel and the two button types, so what is left here is a
    // button.
    const auto& b = from.button;
    SDL_Event event =
        fresh(from.type == sdl2::SDL_MOUSEBUTTONDOWN ? SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EVENT_MOUSE_BUTTON_UP);
    event.button.windowID = b.windowID;
    event.button.which = b.which;
    event.button.button = b.button;
    event.button.down = b.state == 1;
    event.button.clicks = b.clicks;
    event.button.x = float(b.x);
    event.button.y = float(b.y);
    put(event);
  }
}

// So that a slow program doesn't take a tap for a long press. SDL 2 dates what the system tells by when it reads it:
// a finger that it finds lifted then may have been so ever since the last look, and has surely lain until then.
Uint64 time_of_finger(const sdl2::SDL_TouchFingerEvent& from) {
  const auto& all = queue();
  // Only lifts read by a running SDL_PumpEvents count as late. With the last look at 1000, this
  // one begun at 1500 and the lift stamped 1501, the finger is dated back to 1000. Touches and
  // motions keep their own time.
  const bool read_late = from.type == sdl2::SDL_FINGERUP && from.timestamp >= all.looking_since;
  // Subtracted as 32-bit numbers before widening, so the age stays right when SDL 2's millisecond
  // counter wraps around.
  const Uint64 age = Uint64(sdl2::SDL_GetTicks() - (read_late ? all.looked : from.timestamp)) * 1'000'000;
  const Uint64 now = SDL_GetTicksNS();
  // The two clocks need not start together; an age that reaches back before this clock's zero
  // would wrap below it, so the present is used instead.
  return age < now ? now - age : now;
}

void translate_finger(const sdl2::SDL_TouchFingerEvent& from) {
  const auto type = from.type == sdl2::SDL_FINGERDOWN ? SDL_EVENT_FINGER_DOWN
                    : from.type == sdl2::SDL_FINGERUP ? SDL_EVENT_FINGER_UP
                                                      : SDL_EVENT_FINGER_MOTION;
  SDL_Event event = fresh(type);
  event.tfinger = {type,
                   0,
                   0,
                   SDL_TouchID(from.touchId),
                   SDL_FingerID(from.fingerId),
                   from.x,
                   from.y,
                   from.dx,
                   from.dy,
                   from.pressure,
                   from.windowID};
  // Set before put, which would otherwise stamp the finger with the present.
  event.common.timestamp = time_of_finger(from);
  put(event);
}

void translate_drop(sdl2::SDL_DropEvent& from) {
  const auto type = from.type == sdl2::SDL_DROPFILE    ? SDL_EVENT_DROP_FILE
                    : from.type == sdl2::SDL_DROPTEXT  ? SDL_EVENT_DROP_TEXT
                    : from.type == sdl2::SDL_DROPBEGIN ? SDL_EVENT_DROP_BEGIN
                                                       : SDL_EVENT_DROP_COMPLETE;
  SDL_Event event = fresh(type);
  event.drop.windowID = from.windowID;
  // SDL 2 leaves the string to whoever receives the event, so it is copied and then freed here.
  // Events without a string, such as begin and complete, keep a null data pointer.
  if (from.file) {
    event.drop.data = keep_text(from.file);
    sdl2::SDL_free(from.file);
  }
  put(event);
}

bool is_finger(Uint32 type) { return type >= sdl2::SDL_FINGERDOWN && type <= sdl2::SDL_FINGERMOTION; }

// Every event of SDL 2 comes through here.
void translate(sdl2::SDL_Event& from) {
  // Comes first, so that an event the pads have taken is not translated a second time.
  if (layer::take_controller_event(from)) return;
  // Undoes shield_fingers: 0x780 becomes 0x700, a finger going down, again. For types below 0x80
  // the unsigned subtraction wraps to a huge number, which is_finger rejects. Fingers that were
  // queued before the filter was set arrive undisguised and pass as they are.
  if (is_finger(from.type - finger_disguise)) from.type -= finger_disguise;
  switch (from.type) {
    case sdl2::SDL_QUIT:
    case sdl2::SDL_APP_TERMINATING:
    case sdl2::SDL_APP_LOWMEMORY:
    case sdl2::SDL_APP_WILLENTERBACKGROUND:
    case sdl2::SDL_APP_DIDENTERBACKGROUND:
    case sdl2::SDL_APP_WILLENTERFOREGROUND:
    case sdl2::SDL_APP_DIDENTERFOREGROUND:
    case sdl2::SDL_LOCALECHANGED:
      // These types have the same numbers in SDL 2 and SDL 3, so the type is passed on as it is.
      put(fresh(from.type));
      return;
    case sdl2::SDL_CLIPBOARDUPDATE:
      put(fresh(SDL_EVENT_CLIPBOARD_UPDATE));
      return;
    case sdl2::SDL_WINDOWEVENT:
      return translate_window(from.window);
    case sdl2::SDL_KEYDOWN:
    case sdl2::SDL_KEYUP:
      return translate_key(from.key);
    case sdl2::SDL_TEXTINPUT: {
      SDL_Event event = fresh(SDL_EVENT_TEXT_INPUT);
      event.text.windowID = from.text.windowID;
      event.text.text = keep_text(from.text.text);
      put(event);
      return;
    }
    case sdl2::SDL_TEXTEDITING: {
      SDL_Event event = fresh(SDL_EVENT_TEXT_EDITING);
      event.edit.windowID = from.edit.windowID;
      event.edit.text = keep_text(from.edit.text);
      event.edit.start = from.edit.start;
      event.edit.length = from.edit.length;
      put(event);
      return;
    }
    case sdl2::SDL_MOUSEMOTION:
    case sdl2::SDL_MOUSEBUTTONDOWN:
    case sdl2::SDL_MOUSEBUTTONUP:
    case sdl2::SDL_MOUSEWHEEL:
      return translate_mouse(from);
    case sdl2::SDL_FINGERDOWN:
    case sdl2::SDL_FINGERUP:
    case sdl2::SDL_FINGERMOTION:
      return translate_finger(from.tfinger);
    case sdl2::SDL_DROPFILE:
    case sdl2::SDL_DROPTEXT:
    case sdl2::SDL_DROPBEGIN:
    case sdl2::SDL_DROPCOMPLETE:
      return translate_drop(from.drop);
    case sdl2::SDL_AUDIODEVICEREMOVED:  // SDL 2 tells only of devices that are open
      put(fresh(SDL_EVENT_AUDIO_DEVICE_REMOVED));
      return;
    case sdl2::SDL_RENDER_TARGETS_RESET:
      put(fresh(SDL_EVENT_RENDER_TARGETS_RESET));
      return;
    case sdl2::SDL_RENDER_DEVICE_RESET:
      put(fresh(SDL_EVENT_RENDER_DEVICE_RESET));
      return;
    // Whatever has no counterpart above is dropped. The event that wake pushes ends here too: it
    // has done its work by ending the wait.
    default:
      return;
  }
}

// Ends a wait that another thread is in.
void wake() {
  auto& all = queue();
  if (!sdl2::SDL_WasInit(SDL_INIT_EVENTS)) return;
  {
    std::lock_guard guard{all.lock};
    // Registered with SDL 2 on first use and kept. This number comes from SDL 2's own range, not
    // from the SDL_RegisterEvents below.
    if (!all.wake) all.wake = sdl2::SDL_RegisterEvents(1);
  }
  sdl2::SDL_Event event{};
  event.type = all.wake;
  sdl2::SDL_PushEvent(&event);
}

bool take(SDL_Event* event) {
  auto& all = queue();
  std::lock_guard guard{all.lock};
  if (all.events.empty()) return false;
  // With null the event stays in the queue, and the answer only says that there is one.
  if (event) {
    *event = all.events.front();
    all.events.pop_front();
  }
  return true;
}

}  // namespace

namespace layer {

void push_window_event(SDL_EventType type, SDL_WindowID window, int data1, int data2) {
  SDL_Event event = fresh(type);
  event.window.windowID = window;
  event.window.data1 = data1;
  event.window.data2 = data2;
  put(event);
}

void shield_fingers() {
  // A filter that is already there is left alone, so calling this again does no harm.
  if (sdl2::SDL_GetEventFilter(nullptr, nullptr)) return;  // setting it anew would empty the queue
  // SDL 2 runs its filter before its event watches, through which the renderer sees events, so the
  // renderer meets only the disguised types. Returning 1 keeps the event.
  sdl2::SDL_SetEventFilter(
      [](void*, sdl2::SDL_Event* event) {
        if (is_finger(event->type)) event->type += finger_disguise;
        return 1;
      },
      nullptr);
}

SDL_Keycode latin_key(SDL_Scancode place, SDL_Keycode key) {
  if (key == SDLK_SCANCODE_MASK) key = accent_key(place);  // a key without a code
  // By their places from that of A on; the one that US keyboards lack is left out.
  constexpr char us_keys[] = "abcdefghijklmnopqrstuvwxyz1234567890\r\x1b\b\t -=[]\\\0;'`,./";
  const auto foreign = [](SDL_Keycode code) { return code >= 0x370 && code < 0x110000; };  // Greek, and all after it
  // A place before that of A wraps to a huge index and fails the next test. Q, scancode 20, gives
  // 16, and us_keys[16] is 'q'.
  const auto at = std::size_t(place) - SDL_SCANCODE_A;
  if (at >= sizeof us_keys || !us_keys[at]) return key;
  // The key at A's place speaks for the whole layout, since digits and punctuation don't reveal
  // it. Under a Russian layout it is above 0x370, so Q's place gives 'q'; a German ö is 0xF6 and
  // is kept. A letter place that itself writes a foreign letter is replaced in any case.
  const bool non_latin = foreign(SDL_Keycode(sdl2::SDL_GetKeyFromScancode(sdl2::SDL_SCANCODE_A))) ||
                         (place <= SDL_SCANCODE_Z && foreign(key));
  return non_latin ? SDL_Keycode(us_keys[at]) : key;
}

// Also ends the life of the texts that events already handed out point to. The next wake registers
// its number anew.
void forget_events() {
  auto& all = queue();
  std::lock_guard guard{all.lock};
  all.events.clear();
  all.texts.clear();
  all.watches.clear();
  all.wake = 0;
}

}  // namespace layer

void SDL_PumpEvents() {
  if (sdl2::SDL_WasInit(SDL_INIT_EVENTS)) {
    auto& all = queue();
    // Set before SDL 2 reads the system, so that events read by this pump are stamped at or after
    // it. It must stay set until the loop has translated them, as time_of_finger compares against
    // it.
    all.looking_since = sdl2::SDL_GetTicks();
    sdl2::SDL_PumpEvents();
    sdl2::SDL_Event event;
    while (sdl2::SDL_PeepEvents(&event, 1, sdl2::SDL_GETEVENT, sdl2::SDL_FIRSTEVENT, sdl2::SDL_LASTEVENT) > 0)
      translate(event);
    // The start of this look, not its end, becomes the last look: a finger may be lifted while the
    // loop still runs.
    all.looked = std::exchange(all.looking_since, ~0u);
  }
  layer::pump_gamepads();
}

int SDL_PeepEvents(SDL_Event* events, int count, SDL_EventAction action, Uint32 first, Uint32 last) {
  // Must return before the lock below is taken, as put locks the same mutex, which is not
  // recursive. Stops at the first event that doesn't fit and returns how many went in. It doesn't
  // wake a waiting thread; SDL_PushEvent does.
  if (action == SDL_ADDEVENT) {
    int added = 0;
    for (; added < count; ++added)
      if (!put(events[added])) break;
    return added;
  }
  auto& all = queue();
  std::lock_guard guard{all.lock};
  int found = 0;
  // Without an array this counts all matches, whatever count says, and removes nothing;
  // SDL_HasEvent relies on that. Both ends of the range belong to it.
  for (auto at = all.events.begin(); at != all.events.end() && (!events || found < count);) {
    if (at->type < first || at->type > last) {
      ++at;
      continue;
    }
    if (events) events[found] = *at;
    ++found;
    at = events && action == SDL_GETEVENT ? all.events.erase(at) : at + 1;
  }
  return found;
}

bool SDL_HasEvent(Uint32 type) { return SDL_PeepEvents(nullptr, 0, SDL_PEEKEVENT, type, type) > 0; }
void SDL_FlushEvent(Uint32 type) { SDL_FlushEvents(type, type); }
void SDL_FlushEvents(Uint32 first, Uint32 last) {
  auto& all = queue();
  std::lock_guard guard{all.lock};
  std::erase_if(all.events, [=](const SDL_Event& event) { return event.type >= first && event.type <= last; });
}

bool SDL_PollEvent(SDL_Event* event) {
  // What is queued goes out first, so a program's polling loop drains one batch before the system
  // is read again.
  if (take(event)) return true;
  SDL_PumpEvents();
  return take(event);
}
bool SDL_WaitEvent(SDL_Event* event) { return SDL_WaitEventTimeout(event, -1); }
bool SDL_WaitEventTimeout(SDL_Event* event, Sint32 milliseconds) {
  const Uint64 end = SDL_GetTicksNS() + Uint64(std::max(milliseconds, 0)) * 1'000'000;
  for (;;) {
    if (SDL_PollEvent(event)) return true;
    const Uint64 now = SDL_GetTicksNS();
    if (milliseconds >= 0 && now >= end) return false;
    // An endless wait is cut into seconds, so that changes on virtual pads, which wake nobody, are
    // still found by the next poll. A timed one is rounded up: 1.5 ms left gives 2. Rounded down,
    // the last fraction would give 0 and the loop would spin.
    const int rest = milliseconds < 0 ? 1000 : int((end - now + 999'999) / 1'000'000);
    sdl2::SDL_Event from;
    const bool came = sdl2::SDL_WaitEventTimeout(&from, rest);
    // SDL 2 has watched the system during the wait. Without this, a finger lifted later could be
    // dated back to before the wait.
    queue().looked = sdl2::SDL_GetTicks();
    if (came) translate(from);
  }
}
bool SDL_PushEvent(SDL_Event* event) {
  if (!put(*event)) return false;
  // Only after the event is queued: a woken thread polls at once and must find it.
  wake();
  return true;
}

bool SDL_AddEventWatch(SDL_EventFilter filter, void* user) {
  auto& all = queue();
  std::lock_guard guard{all.lock};
  // The same pair may be added twice; it then runs twice for each event, and SDL_RemoveEventWatch
  // takes off one at a time.
  all.watches.push_back({filter, user});
  return true;
}
void SDL_RemoveEventWatch(SDL_EventFilter filter, void* user) {
  auto& all = queue();
  std::lock_guard guard{all.lock};
  const auto at = std::find_if(all.watches.begin(), all.watches.end(),
                               [=](const Watch& watch) { return watch.filter == filter && watch.user == user; });
  if (at != all.watches.end()) all.watches.erase(at);
}

Uint32 SDL_RegisterEvents(int count) {
  static std::mutex lock;
  static Uint32 next = SDL_EVENT_USER;
  std::lock_guard guard{lock};
  // Returns 0 when the range is used up or count isn't positive. Starting from 0x8000, a call for
  // 3 returns 0x8000 and the next one returns 0x8003.
  if (count <= 0 || next + Uint32(count) > SDL_EVENT_LAST) return 0;
  next += Uint32(count);
  return next - Uint32(count);
}
