/*
 * Translates between the key a player presses and the key the game asks for. remap goes from the
 * pressed key to the command's own key and rewrites events; physical_key goes the other way and
 * serves polls and labels. named_key and place_of convert between a place on this keyboard and the
 * name used in profiles. The profile in use sits behind a mutex, while the modifiers of the event
 * in hand are kept per thread.
 */
#include "ui/controls/keyboard-profile.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "base/ascii.h"
#include "data/languages.h"

namespace kry::controls {
namespace {

// The mutex isn't recursive: code that holds it must not call current_profile or set_profile,
// which lock it again.
struct Current {
  std::mutex lock;
  Profile profile = defaults();
};
Current& current() {
  static Current one;
  return one;
}

thread_local std::optional<SDL_Keymod> event_modifiers;

std::optional<std::size_t> command_of(SDL_Scancode own_key) {
  const auto found = std::ranges::find(commands(), own_key, &Command::scancode);
  if (found == commands().end()) return {};
  return static_cast<std::size_t>(found - commands().begin());
}

// Some keyboards write them with Shift only.
bool is_digit(SDL_Scancode place) { return place >= SDL_SCANCODE_1 && place <= SDL_SCANCODE_0; }

bool remappable(const SDL_Event& event) {
  return (event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP) && !(event.key.mod & SDL_KMOD_GUI);
}

bool complete(const Profile& profile) { return profile.keys.size() == commands().size(); }

}  // namespace

Profile defaults() {
  Profile profile;
  for (const Command& command : commands()) profile.keys.push_back(command.scancode);
  return profile;
}

std::optional<std::string> validate(const Profile& profile) {
  if (!complete(profile)) return "Binding count does not match this controls version";
  for (std::size_t i = 0; i < profile.keys.size(); ++i) {
    if (!command_of(profile.keys[i])) return "The binding uses a reserved or unsupported key";
    // assigned_to finds the first holder, so the second use of a key answers a smaller index than
    // its own.
    if (assigned_to(profile, profile.keys[i]) != i) return "Two command families use the same physical key";
  }
  return {};
}

std::optional<std::size_t> assigned_to(const Profile& profile, SDL_Scancode key) {
  const auto found = std::ranges::find(profile.keys, key);
  if (found == profile.keys.end()) return {};
  return static_cast<std::size_t>(found - profile.keys.begin());
}

bool assign(Profile& profile, std::size_t command, SDL_Scancode key, bool swap, std::string& error) {
  error = validate(profile).value_or("");
  if (!error.empty()) return false;
  const auto holder = assigned_to(profile, key);
  if (command >= profile.keys.size() || !holder) {
    error = "Unsupported command or key";
  } else if (*holder != command && !swap) {
    using zq::data::languages::interface_text;
    error = std::string{interface_text("Already assigned to")} + ' ' +
            std::string{interface_text(commands()[*holder].label)};
  } else {
    // In a valid profile each command key is in use once, so exchanging two entries keeps it
    // valid. For the key that the command already has, the entry is swapped with itself and
    // nothing changes.
    std::swap(profile.keys[command], profile.keys[*holder]);
  }
  return error.empty();
}

SDL_Scancode named_key(SDL_Scancode place, SDL_Keycode label) {
  if (is_digit(place)) return place;
  if (label == SDLK_PLUS) return SDL_SCANCODE_EQUALS;  // on American keyboards they share a key
  const auto found = std::ranges::find(commands(), label, &Command::keycode);
  return found == commands().end() ? place : found->scancode;
}

SDL_Scancode place_of(SDL_Scancode named) {
  const auto command = command_of(named);
  if (!command || is_digit(named)) return named;
  // What takes a modifier, as the backslash of a German keyboard does, is on no key of its own.
  const auto plain_key = [](SDL_Keycode key) {
    SDL_Keymod modifiers = SDL_KMOD_NONE;
    const SDL_Scancode place = SDL_GetScancodeFromKey(key, &modifiers);
    return modifiers == SDL_KMOD_NONE ? place : SDL_SCANCODE_UNKNOWN;
  };
  SDL_Scancode place = plain_key(commands()[*command].keycode);
  if (place == SDL_SCANCODE_UNKNOWN && named == SDL_SCANCODE_EQUALS) place = plain_key(SDLK_PLUS);
  // A label found on the digit row is no use: named_key answers with the digit there, so a press
  // would not lead back to this key.
  return place == SDL_SCANCODE_UNKNOWN || is_digit(place) ? named : place;
}

std::string key_label(SDL_Scancode named) {
  const SDL_Scancode place = place_of(named);
  const SDL_Keycode key = SDL_GetKeyFromScancode(place, SDL_KMOD_NONE, false);
  // Goes there and back: the keyboard's own label is shown only if named_key leads from the place
  // found to the same name. Otherwise SDL's name for the scancode is used.
  const bool labelled = !is_digit(named) && named_key(place, key) == named;  // some keyboards lack that key
  const char* label = labelled ? SDL_GetKeyName(key) : "";
  if (!label || !*label) label = SDL_GetScancodeName(named);
  return label && *label ? label : "Key " + std::to_string(named);
}

SDL_Scancode physical_key(const Profile& profile, SDL_Scancode own_key) {
  const auto command = command_of(own_key);
  return command && complete(profile) ? profile.keys[*command] : own_key;
}

// If the commands of A and B have exchanged keys, pressing B finds the command of A, and the event
// becomes an A. A key that hasn't moved or has no command leaves the event alone.
bool remap(SDL_Event& event, const Profile& profile, bool enabled) {
  if (!enabled || !remappable(event) || !complete(profile)) return false;
  const SDL_Scancode key = named_key(event.key.scancode, event.key.key);
  const auto command = assigned_to(profile, key);
  if (!command || commands()[*command].scancode == key) return false;
  event.key.scancode = commands()[*command].scancode;
  event.key.key = commands()[*command].keycode;
  return true;
}

Profile current_profile() {
  const std::lock_guard guard{current().lock};
  return current().profile;
}

bool set_profile(const Profile& profile, std::string& error) {
  error = validate(profile).value_or("");
  if (!error.empty()) return false;
  const std::lock_guard guard{current().lock};
  current().profile = profile;
  return true;
}

// The outer scope's modifiers are put aside and cleared even if this event is no key, and the
// destructor brings them back. That works only if the scopes of a thread end in reverse order.
EventScope::EventScope(SDL_Event& event, bool enabled)
    : event_(event), original_(event), outer_modifiers_(std::exchange(event_modifiers, std::nullopt)) {
  if (!enabled || !remappable(event)) return;
  event_modifiers = event.key.mod;
  const std::lock_guard guard{current().lock};
  rewritten_ = remap(event, current().profile, true);
}

EventScope::~EventScope() {
  if (rewritten_) event_ = original_;
  event_modifiers = outer_modifiers_;
}

// With Caps Lock and Shift held while the event says Ctrl, the answer is Caps Lock and Ctrl: locks
// come from held, the rest from the event.
SDL_Keymod effective_modifiers(SDL_Keymod held) {
  constexpr SDL_Keymod pressed_keys = SDL_KMOD_SHIFT | SDL_KMOD_CTRL | SDL_KMOD_ALT | SDL_KMOD_GUI;  // not the locks
  return event_modifiers ? static_cast<SDL_Keymod>((held & ~pressed_keys) | (*event_modifiers & pressed_keys)) : held;
}

bool key_down(SDL_Scancode key, bool enabled) {
  if (enabled && !(SDL_GetModState() & SDL_KMOD_GUI)) {
    const std::lock_guard guard{current().lock};
    key = place_of(physical_key(current().profile, key));
  }
  int count = 0;
  const bool* held = SDL_GetKeyboardState(&count);
  return held && key > 0 && key < count && held[key];
}

// Keycodes of letters are their lower-case characters, hence the lowering. A character without a
// command comes back as given; a key whose label is longer than one byte, such as Space, gives 0.
char moved_letter(char own) {
  const char key = zq::base::lower(own);
  const auto command = std::ranges::find(commands(), static_cast<SDL_Keycode>(key), &Command::keycode);
  if (command == commands().end()) return own;
  const std::string label = key_label(physical_key(current_profile(), command->scancode));
  return label.size() == 1 ? label[0] : '\0';
}

}  // namespace kry::controls
