// Preloaded into the game: a gamepad and a touch screen below SDL 2, moved by lines from the socket $HANDS_SOCKET.
//
// Each line is answered by "ok" or "no REASON". The line "look" is answered when the game has seen what came before it.
#include <SDL2/SDL.h>
#include <dlfcn.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>

namespace {

using namespace std::chrono_literals;
using std::runtime_error;

constexpr SDL_TouchID touch_screen = 4711;
constexpr auto patience = 20s;  // for a game that loads a battle on a busy machine

// Counted up by the thread that pumps events and read by the one that serves the socket, hence
// atomic.
std::atomic<unsigned> looks = 0;  // of the game at its events

template <class F>
F* real(const char* name) {
  // RTLD_NEXT finds the definition behind this library, which is SDL's. A plain call by name would
  // come back to the replacement below.
  return reinterpret_cast<F*>(dlsym(RTLD_NEXT, name));
}

// Asks once per millisecond. The condition comes before the clock, so one that is already met
// never fails; the text of the exception becomes the answer to the line.
template <class Condition>
void await(Condition&& met, const char* otherwise) {
  const auto end = std::chrono::steady_clock::now() + patience;
  while (!met()) {
    if (std::chrono::steady_clock::now() > end) throw runtime_error(otherwise);
    std::this_thread::sleep_for(1ms);
  }
}

void await_game() {
  const unsigned now = looks;
  // One look may have been under way when the line arrived, so only the second surely began after
  // it. The unsigned difference also holds when the counter wraps: from 4294967295 to 1 is 2.
  await([now] { return looks - now >= 2; }, "the game has not looked at its events for 20 seconds");
}

// --- The pad ---

SDL_GameController* pad = nullptr;

constexpr std::pair<std::string_view, SDL_GameControllerButton> buttons[] = {
    {"a", SDL_CONTROLLER_BUTTON_A},
    {"b", SDL_CONTROLLER_BUTTON_B},
    {"x", SDL_CONTROLLER_BUTTON_X},
    {"y", SDL_CONTROLLER_BUTTON_Y},
    {"view", SDL_CONTROLLER_BUTTON_BACK},
    {"guide", SDL_CONTROLLER_BUTTON_GUIDE},
    {"menu", SDL_CONTROLLER_BUTTON_START},
    {"ls", SDL_CONTROLLER_BUTTON_LEFTSTICK},
    {"rs", SDL_CONTROLLER_BUTTON_RIGHTSTICK},
    {"lb", SDL_CONTROLLER_BUTTON_LEFTSHOULDER},
    {"rb", SDL_CONTROLLER_BUTTON_RIGHTSHOULDER},
    {"up", SDL_CONTROLLER_BUTTON_DPAD_UP},
    {"down", SDL_CONTROLLER_BUTTON_DPAD_DOWN},
    {"left", SDL_CONTROLLER_BUTTON_DPAD_LEFT},
    {"right", SDL_CONTROLLER_BUTTON_DPAD_RIGHT}};
constexpr std::pair<std::string_view, SDL_GameControllerAxis> axes[] = {
    {"lx", SDL_CONTROLLER_AXIS_LEFTX},       {"ly", SDL_CONTROLLER_AXIS_LEFTY},
    {"rx", SDL_CONTROLLER_AXIS_RIGHTX},      {"ry", SDL_CONTROLLER_AXIS_RIGHTY},
    {"lt", SDL_CONTROLLER_AXIS_TRIGGERLEFT}, {"rt", SDL_CONTROLLER_AXIS_TRIGGERRIGHT}};

template <class Value, std::size_t size>
Value named(const std::string& name, const std::pair<std::string_view, Value> (&all)[size]) {
  for (const auto& [known, value] : all)
    if (known == name) return value;
  throw runtime_error("a pad has no " + name);
}

SDL_GameController* plugged() {
  if (!pad) throw runtime_error("no pad is plugged in");
  return pad;
}

// A press that ended between two looks of a slow game would be none. The device below numbers buttons in its own way.
void press_button(SDL_GameControllerButton button, bool down) {
  static unsigned pressed_at = 0;
  // Waits until the counter has left the value it had at the last press or release: after a press
  // at 41, the release waits for a look that makes it 42. All buttons share this one value.
  if (!down) await([] { return looks != pressed_at; }, "the game has not looked at its events for 20 seconds");
  pressed_at = looks;
  const auto bind = SDL_GameControllerGetBindForButton(plugged(), button);
  SDL_Joystick* device = SDL_GameControllerGetJoystick(pad);
  if (bind.bindType == SDL_CONTROLLER_BINDTYPE_BUTTON) SDL_JoystickSetVirtualButton(device, bind.value.button, down);
  if (bind.bindType != SDL_CONTROLLER_BINDTYPE_HAT) return;  // as which the D-pad is
  // A hat holds its four directions as bits of one value, so the other directions must be kept.
  // With up (1) held, pressing right (2) sets 3, and releasing up then leaves 2.
  const int mask = bind.value.hat.hat_mask, others = SDL_JoystickGetHat(device, bind.value.hat.hat) & ~mask;
  SDL_JoystickSetVirtualHat(device, bind.value.hat.hat, Uint8(down ? others | mask : others));
}

void move_axis(SDL_GameControllerAxis axis, double value) {
  // SDL numbers the two triggers after the four stick axes, so one comparison is enough.
  const bool trigger = axis >= SDL_CONTROLLER_AXIS_TRIGGERLEFT;  // at rest at the lower end
  // A trigger's 0 to 1 is spread over the device's whole range: 0 gives -32767, 0.5 gives 0 and 1
  // gives 32767. Sticks already run from -1 to 1.
  const double place = trigger ? value * 2 - 1 : value;
  const auto bind = SDL_GameControllerGetBindForAxis(plugged(), axis);
  SDL_JoystickSetVirtualAxis(SDL_GameControllerGetJoystick(pad), bind.value.axis,
                             Sint16(std::clamp(place, -1.0, 1.0) * 32767));
}

void plug(const std::string& kind) {
  if (pad) throw runtime_error("a pad is plugged in already");
  // The device can only be opened as a controller once the game has initialised that part of SDL.
  await([] { return SDL_WasInit(SDL_INIT_GAMECONTROLLER) != 0; }, "the game does not ask for pads");
  SDL_VirtualJoystickDesc description{};
  description.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
  description.type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;
  description.naxes = std::size(axes);
  description.nbuttons = std::size(buttons);
  description.nhats = 1;
  // Any word but "playstation" gives the second identity. The ids and the name must change
  // together, since a game may recognise a pad by either.
  description.vendor_id = kind == "playstation" ? 0x054c : 0x045e;
  description.product_id = kind == "playstation" ? 0x0ce6 : 0x028e;
  description.name = kind == "playstation" ? "DualSense Wireless Controller" : "Xbox 360 Controller";
  SDL_LockJoysticks();  // so that the game finds the triggers at rest
  const int device = SDL_JoystickAttachVirtualEx(&description);
  if (device >= 0) pad = SDL_GameControllerOpen(device);
  if (pad) {
    // A new axis stands at 0, which for a trigger would mean half pulled. `move_axis` needs `pad`,
    // so this follows the opening; SDL lets the same thread take its lock again.
    move_axis(SDL_CONTROLLER_AXIS_TRIGGERLEFT, 0);
    move_axis(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 0);
  }
  SDL_UnlockJoysticks();
  // Thrown only after the unlocking, or the game would hang at its next use of the joysticks.
  if (!pad) throw runtime_error(SDL_GetError());
}

void unplug() {
  // Detaching takes a device index, which shifts as devices come and go. The instance id stays the
  // same, so the index is looked up by it.
  const SDL_JoystickID id = SDL_JoystickInstanceID(SDL_GameControllerGetJoystick(plugged()));
  SDL_LockJoysticks();
  for (int device = 0; device < SDL_NumJoysticks(); ++device)
    if (SDL_JoystickGetDeviceInstanceID(device) == id) SDL_JoystickDetachVirtual(device);
  SDL_UnlockJoysticks();
  // Sets `pad` to null, so later lines are refused by `plugged` and a new pad can be plugged in.
  SDL_GameControllerClose(std::exchange(pad, nullptr));
}

// --- Fingers ---

struct Place {
  // Fractions of the window's width and height, as SDL's finger events carry them.
  float x, y;
};
std::map<int, Place> fingers;                                         // which lie on the glass
// The game's calls read this while the socket's thread sets it, hence atomic. The variable only
// has to exist; its value doesn't matter.
std::atomic<bool> has_glass = std::getenv("HANDS_TOUCH") != nullptr;  // else from the first finger on

SDL_Window* window_of_game() {
  constexpr Uint32 most_windows = 64;
  // SDL gives later windows higher ids, so counting down finds the newest one that is shown.
  for (Uint32 id = most_windows; id > 0; --id)
    if (SDL_Window* window = SDL_GetWindowFromID(id); window && SDL_GetWindowFlags(window) & SDL_WINDOW_SHOWN)
      return window;
  throw runtime_error("the game has no window");
}

void move_finger(int finger, const std::string& act, float x, float y) {
  const bool down = act == "down";
  // "down" needs a finger that is not on the glass, and each other act needs one that is. A word
  // other than "down" and "up" counts as a movement.
  if (down == fingers.contains(finger)) throw runtime_error(down ? "this finger is down already" : "it is not down");
  SDL_Window* window = window_of_game();
  int width = 0, height = 0;
  SDL_GetWindowSize(window, &width, &height);
  // The line gives pixels: 320 in a window 1280 wide becomes 0.25. A finger going down starts
  // where it lands, so its dx and dy are 0; moved on to 480, it stands at 0.375 with a dx of
  // 0.125.
  const Place before = down ? Place{x / width, y / height} : fingers[finger];
  // A lifted finger stays at its last place, so "up" needs no coordinates.
  const Place now = act == "up" ? before : Place{x / width, y / height};

  // Set before the event is pushed, so the game finds a touch device when it handles the event.
  has_glass = true;
  SDL_Event event{};
  event.type = down ? SDL_FINGERDOWN : act == "up" ? SDL_FINGERUP : SDL_FINGERMOTION;
  event.tfinger.touchId = touch_screen;
  event.tfinger.fingerId = finger;
  event.tfinger.x = now.x;
  event.tfinger.y = now.y;
  event.tfinger.dx = now.x - before.x;
  event.tfinger.dy = now.y - before.y;
  event.tfinger.pressure = act == "up" ? 0 : 1;
  event.tfinger.windowID = SDL_GetWindowID(window);
  SDL_PushEvent(&event);
  if (act == "up") {
    fingers.erase(finger);
  } else {
    fingers[finger] = now;
  }
}

// --- The lines ---

template <class T>
T next(std::istream& line) {
  T value{};
  // Fails for a missing word as well as for one that can't be read as a `T`.
  if (!(line >> value)) throw runtime_error("something is missing");
  return value;
}

void carry_out(std::istringstream line) {
  const auto what = next<std::string>(line);
  if (what == "plug") {
    plug(next<std::string>(line));
  } else if (what == "unplug") {
    unplug();
  } else if (what == "button") {
    const auto button = named(next<std::string>(line), buttons);
    // Any word but "down" releases the button.
    press_button(button, next<std::string>(line) == "down");
  } else if (what == "axis") {
    const auto axis = named(next<std::string>(line), axes);
    move_axis(axis, next<double>(line));
  } else if (what == "finger") {
    const int finger = next<int>(line);
    const auto act = next<std::string>(line);
    const bool up = act == "up";
    // The two reads happen in this order, x before y.
    const float x = up ? 0 : next<float>(line), y = up ? 0 : next<float>(line);
    move_finger(finger, act, x, y);
  } else if (what == "look") {
    await_game();
  } else {
    throw runtime_error("hands can't " + what);
  }
}

std::string answer_to(const std::string& line) {
  // A refused line costs only its own answer: the connection and the thread go on.
  try {
    carry_out(std::istringstream{line});
    return "ok\n";
  } catch (const std::exception& error) {
    return std::string{"no "} + error.what() + "\n";
  }
}

// Serves one client at a time on a single thread, so the pad and the fingers need no lock. They
// outlast the connection: the next client finds the pad still plugged in.
void serve(int listener) {
  for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client)) {
    std::string line;
    // Reads byte by byte up to a newline; a last line without one is dropped when the client
    // leaves.
    for (char sign; read(client, &sign, 1) == 1;) {
      if (sign != '\n') {
        line += sign;
        continue;
      }
      const std::string answer = answer_to(std::exchange(line, {}));
      // Without MSG_NOSIGNAL, a client that left before its answer would end the game with
      // SIGPIPE.
      if (send(client, answer.data(), answer.size(), MSG_NOSIGNAL) < 0) break;
    }
  }
}

void listen_for_lines() {
  const char* path = std::getenv("HANDS_SOCKET");
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  // The path must fit with its closing zero, hence `>=`. Without a usable path nobody listens, and
  // the calls below still work.
  if (!path || std::strlen(path) >= sizeof address.sun_path) return;
  std::strcpy(address.sun_path, path);
  // A socket file left by an earlier run would make `bind` fail.
  unlink(path);
  // Closed on exec, so that programs the game starts don't hold the listener open.
  const int listener = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  if (bind(listener, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 && listen(listener, 4) == 0)
    std::thread{serve, listener}.detach();
}

}  // namespace

// --- What the game calls in place of SDL's own ---

// The first call tells the game from the programs it starts, which inherit this library.
extern "C" void SDL_PumpEvents() {
  // Initialised once, on the first pump, even if several threads call.
  static const bool listening = (listen_for_lines(), true);
  static const auto pump = real<void()>("SDL_PumpEvents");
  pump();
  // Counted after the pump, so a look means that the events up to then have been collected.
  looks += listening;
}

extern "C" int SDL_GetNumTouchDevices() {
  static const auto count = real<int()>("SDL_GetNumTouchDevices");
  // The added glass comes after the real devices: with two of them the count is 3 and the glass
  // has index 2, which `SDL_GetTouchDevice` relies on.
  return count() + has_glass;
}
extern "C" SDL_TouchID SDL_GetTouchDevice(int index) {
  static const auto device = real<SDL_TouchID(int)>("SDL_GetTouchDevice");
  return has_glass && index == SDL_GetNumTouchDevices() - 1 ? touch_screen : device(index);
}
extern "C" SDL_TouchDeviceType SDL_GetTouchDeviceType(SDL_TouchID id) {
  static const auto type = real<SDL_TouchDeviceType(SDL_TouchID)>("SDL_GetTouchDeviceType");
  // The made-up id is answered here, as SDL itself knows no such device.
  return id == touch_screen ? SDL_TOUCH_DEVICE_DIRECT : type(id);
}
